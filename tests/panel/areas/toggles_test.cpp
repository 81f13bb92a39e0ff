// What is switched on and off again leaves the panel as it was: a key that is lit by one press and dark after the next
// has changed nothing else by then, whatever was pressed before. An operator who looks at another M/E for a moment counts
// on it.
//
//     ./test -R Toggles                                     a short run on each model of panel
//     ROUNDS=5000 SEED=7 ./test -R Toggles/31               a long one

#include "com/core/tasks.h"
#include "panel/hardware/router.h"
#include "panel/state/fields.h"
#include "panel/state/panel_state.h"
#include "tests/panel/random_hands.h"

#include <regex>
#include <sstream>

namespace {

// Other sections and the menu go where the first press has led them, and stay there.
constexpr const char* FOLLOWS =
    "(ymenu|Mask|Matte|Wipe|Aux|LastAux|Positioner|numPad|TransDur|halfMEOri).*|norvexYMPDelegation|KeyPPDelegation.*|"
    "XBar(Key|PPMaKE|ME.MaKE).*Level.*";
// These are one of several, and lead to the first one when they are pressed once more.
constexpr const char* ONE_OF_SEVERAL = "|PP|M/E .|(SHOW )?(KEY )?(2ND|3RD)|LEVEL .|USER|IN|OUT|GO TO|DUR.*";

class Toggles : public RandomHands, public testing::WithParamInterface<int> {
protected:
    Toggles() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1))) {}

    static std::string differences(const TControlPanel& before)
    {
        const auto bytesOf = [](const TControlPanel& all) { return reinterpret_cast<const u8*>(&all); };
        const u8 *const old = bytesOf(before), *const now = bytesOf(panelState().chosen);
        std::ostringstream text;
        for (std::size_t i = 0; i < panelFields().size(); ++i)
            if (old[i] != now[i] && !std::regex_match(std::string(panelFields()[i].name), std::regex(FOLLOWS)))
                text << panelFields()[i].name << ": " << int{old[i]} << ", now " << int{now[i]} << '\n';
        return text.str();
    }
    static std::string nameOf(Address key)
    {
        const ModelLock model;
        panelRouter().drawNames();
        std::ostringstream text;
        text << "0x" << std::hex << key << ' ' << electronics::sectionName(frontPanel(), key >> 8) << ": "
             << frontPanel().name(electronics::Kind::key, key);
        return text.str();
    }
};
INSTANTIATE_TEST_SUITE_P(On, Toggles, testing::Values(16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 28, 30, 31));

}  // namespace

TEST_P(Toggles, LeadBackToWhatWasThereBefore)
{
    constexpr int SHORT_RUN = 60, TOUCHES = 4;
    work([&](peer::Mainframe&) {
        lookAround();
        std::string steps;
        for (int round = 0; round < setting("ROUNDS", SHORT_RUN) && !HasFailure(); ++round) {
            steps.clear();
            for (unsigned touches = chance() % TOUCHES; touches > 0; --touches) {
                const Address other = any(keys);
                steps += nameOf(other) + '\n';
                press(other);
            }
            const Address key = any(keys);
            const std::string name = nameOf(key);
            look();
            const TControlPanel before = panelState().chosen;
            const bool wasLit = isLit(key);
            press(key);
            look();
            const bool isOn =
                !wasLit && isLit(key) &&
                !std::regex_match(frontPanel().name(electronics::Kind::key, key), std::regex(ONE_OF_SEVERAL));
            press(key);
            look();
            if (isOn && !isLit(key)) {
                EXPECT_EQ(differences(before), "") << name << "\nafter\n" << steps;
            }
        }
    });
}
