// On panels without a menu the key row has no keys that choose a keyer: it goes with the keyer section. So it selects
// sources for the keyer whose key is lit there, whatever the operator, the installation and the mainframe have done.
//
//     ROUNDS=5000 SEED=7 ./test -R ServedKeyer              a long one

#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "tests/panel/random_hands.h"

#include <sstream>

namespace {

// Each case runs for one of the panel types listed below. The seed comes from the setting SEED, or
// is 1 without it, so a failing run can be repeated with the same number.
class ServedKeyer : public RandomHands, public testing::WithParamInterface<int> {
protected:
    ServedKeyer() : RandomHands(GetParam(), static_cast<unsigned>(setting("SEED", 1))) { setup.type = 0x04; }

    std::string change(peer::Mainframe& mainframe);  // answers what it was
    static std::string disagreement();

    // The bound is included: upTo(7) gives 0 to 7. The result is a byte, so a bound above 255
    // would be cut off.
    u8 upTo(unsigned most) { return static_cast<u8>(chance() % (most + 1)); }
    // Sends the panel a command addressed to itself instead of writing the environment's fields,
    // so the change takes the path of a command.
    static void install(u8 kw, auto... values)
    {
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpCpEnvironment::ADDRESS, kw, values...);
    }
};
INSTANTIATE_TEST_SUITE_P(On, ServedKeyer, testing::Values(16, 19, 21, 23));

std::string ServedKeyer::change(peer::Mainframe& mainframe)
{
    // All four are drawn in every round, in this order and whether or not the case uses them.
    // Moving or dropping a draw changes the whole story that a seed tells.
    const u8 place = upTo(7), value = upTo(23), me = upTo(CD_ME3), isOn = upTo(1);
    std::ostringstream what;
    // Of the twelve outcomes 0 to 4 change a setting or the mainframe, and the other seven press a
    // key.
    switch (chance() % 12) {
    case 0:
        install(CMpCpEnvironment::DskDelegation, place, value);
        what << "DSK key " << int{place} << " stands for " << int{value};
        break;
    case 1:
        install(CMpCpEnvironment::EnableDskDelegation, isOn);
        what << "DSK delegation " << int{isOn};
        break;
    case 2:
        mainframe.set({me, CTransi::INSTANCE}, CTransi::Key4NonReturn, isOn);
        what << "key 4 of M/E " << int{me} << ": " << int{isOn};
        break;
    case 3:
        // Bit 0 is forced on, so the row is never left without an M/E. The check follows the new
        // mask, since it has to work with it.
        panelState().application->meDelEnableMask = static_cast<u32>(chance() | 1);
        CMpControlPanel::find()->CheckMEDelegation();
        what << "M/Es of the row: " << (panelState().application->meDelEnableMask & 0x1F);
        break;
    case 4:
        // The type is written before the restart, so that the mainframe comes back with it. With
        // me at 0 it has one M/E.
        mainframe.hardware[HardwareOptions::MF_TYPE] = static_cast<u8>(1 + me);
        mainframe.restart();
        taskDelay(100);
        EXPECT_TRUE(mainframe.waitForPanel(6000));
        what << "a mainframe with " << 1 + me << " M/Es";
        break;
    default:
        const Address key = any(keys);
        what << "press 0x" << std::hex << key << ' ' << frontPanel().name(electronics::Kind::key, key);
        press(key);
    }
    // Every case ends with a look, as the comparison that follows reads lamps.
    look();
    return what.str() + '\n';
}

// Takes the keyer that the row's key works on as the reference and holds the keyer section against
// it. An empty answer means that they agree; otherwise there is a line for each difference.
std::string ServedKeyer::disagreement()
{
    const CKeyGroup& keyers = *CKeyGroup::GetInstance(0);
    const TCmdDestObj served = CXBarPPGroup::GetInstance(0)->worksOn(electronics::Kind::key, 0x80 + 20).address();
    std::ostringstream text;
    const auto compare = [&](const char* what, TCmdDestObj keyer) {
        if (keyer != served)
            text << what << ' ' << int{keyer.cd} << '/' << int{keyer.co} << ", the row serves " << int{served.cd} << '/'
                 << int{served.co} << '\n';
    };
    compare("the section works on", keyers.worksOn(electronics::Kind::key, CKeyGroup::KEY_BUS).address());
    // Choice keys without a button give a negative number and are passed over, and so are dark
    // ones. If none is lit, the comparison of the section's bus key stands alone.
    for (int key = CKeyGroup::FIRST_CHOICE; key <= CKeyGroup::LAST_CHOICE; ++key)
        if (const int button = keyers.buttonOf(key); button >= 0 && isLit(static_cast<Address>(keyers.address(key))))
            compare("lit is the key of", keyers.keyerOn(button));
    return text.str();
}

}  // namespace

TEST_P(ServedKeyer, IsTheOneThatTheKeyerSectionShows)
{
    constexpr int SHORT_RUN = 150;
    work([&](peer::Mainframe& mainframe) {
        constexpr Range chooseKeyers{0x0214, 0x0219}, chooseMEs{0x5B00, 0x5B03}, nextTransition{0x0103, 0x0107};
        constexpr Address MACRO_KEY = 0xEE;
        lookAround();
        // Leaves the random hand the keys that choose keyers, M/Es and the next transition, and
        // the macro key, so that few presses are spent on keys without a bearing on the
        // delegation.
        std::erase_if(keys, [&](Address key) {
            return !chooseKeyers.has(key) && !chooseMEs.has(key) && !nextTransition.has(key) && key != MACRO_KEY;
        });
        std::string story;
        // Stops at the first failure, so the story ends with the change that brought it about.
        for (int round = 0; round < setting("ROUNDS", SHORT_RUN) && !HasFailure(); ++round) {
            story += change(mainframe);
            // While this is on, the two are not compared, but the change has been made and stays
            // in the story.
            const std::string fault = panelState().maKE(0).isOn == 0 ? disagreement() : "";
            // Shows the last 600 characters: a story of 1000 starts at 400, a shorter one is shown
            // whole.
            EXPECT_EQ(fault, "") << story.substr(story.size() < 600 ? 0 : story.size() - 600);
        }
    });
}
