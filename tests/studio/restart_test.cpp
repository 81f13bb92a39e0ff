// What an operator has chosen on the panel is still chosen after a restart: each control works on what it worked on.
//
//     SEED=7 ./test -R Restart      another operator

#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/hardware/section.h"
#include "tests/panel/random_hands.h"
#include "tests/studio/outliving.h"
#include "tests/ticks.h"

#include <fstream>
#include <sstream>

namespace {

class Restart : public RandomHands, public testing::WithParamInterface<int> {
protected:
    Restart() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1))) {}

    std::string choices() const;

    const std::string kept = folder + "/mainframe.kept", seen = folder + "/seen.txt";
};

// A keypad does, and the positioner of a panel with a menu: it follows the menu's M/E.
bool beginsAnew(Address control)
{
    const int section = electronics::withoutRow(control >> 8);
    return section == electronics::KEYPAD || (section == electronics::POSITIONER && hasMenuPanel());
}

std::string Restart::choices() const
{
    std::ostringstream all;
    all << std::hex;
    const auto tell = [&](const std::vector<Address>& controls) {
        for (const Address control : controls)
            if (!beginsAnew(control)) {
                const TDelegation works = panelRouter().GetGroupFromLogAddr(control)->worksOn(control & 0xFF);
                all << "0x" << control << " works on " << int{works.cd} << ',' << int{works.co} << '\n';
            }
    };
    tell(keys);
    tell(digipots);
    return all.str();
}

INSTANTIATE_TEST_SUITE_P(On, Restart, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(Restart, KeepsWhatWasChosen)
{
    constexpr int TOUCHES = 400;
    work([&](peer::Mainframe& mainframe) {
        lookAround();
        for (int i = 0; i < TOUCHES; ++i) {
            touch();
            taskDelay(static_cast<int>(chance() % 12));
        }
        calm(mainframe);
        keep(mainframe, kept);
        std::ofstream(seen) << choices();
    });
    start([&](peer::Mainframe& mainframe) {
        goOn(mainframe, kept);
        ASSERT_TRUE(mainframe.waitForPanel(MINUTE));
        lookAround();
        look();
        std::stringstream before;
        before << std::ifstream(seen).rdbuf();
        EXPECT_EQ(choices(), before.str());
    });
}
