// What an operator types on a row's keypad, and how it comes back to what it showed before.

#include "panel/areas/keypad/keypad.h"

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/model/transition.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/model.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Pad = CExtraGroup;

// Pressing this key opens the entry of a duration, and its light tells whether that entry is still
// open.
constexpr Address DSK_1_DURATION = 0x0403;

// The parameter goes straight to PanelStory, so each story of this fixture runs once with 16 and
// once with 20. OnlyKeypad inherits keypad() but has a list of its own: a story written for one of
// the two fixtures doesn't run with the numbers of the other.
class Keypad : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Keypad() : PanelStory(GetParam()) {}

    static Pad& keypad() { return *Pad::GetInstance(0); }
};
INSTANTIATE_TEST_SUITE_P(On, Keypad, testing::Values(16, 20));

class OnlyKeypad : public Keypad {};
INSTANTIATE_TEST_SUITE_P(On, OnlyKeypad, testing::Values(24, 25, 28, 30));

struct KeypadInEachRow : PanelStory {
    KeypadInEachRow() : PanelStory(31) {}
};

}  // namespace

TEST_P(Keypad, EntersADurationDigitByDigit)
{
    work([&](peer::Mainframe& mainframe) {
        // The mainframe holds 50 before the first digit, so that there is something to replace: 2
        // gives 2 and not 502, and then 5 gives 2 * 10 + 5 = 25.
        mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::AutoTime, u8{VC_KEY_1}, s16(50));
        press(DSK_1_DURATION);
        EXPECT_EQ(line(), "TD P/P DSK1   50");
        EXPECT_TRUE(isLit(DSK_1_DURATION) && isLit(padKey(Pad::ENTER)));
        type({2});
        EXPECT_EQ(line(), "TD P/P DSK1    2");
        type({5});
        // Each digit sends the whole number typed so far, without waiting for Enter. Reading the
        // commands also empties them, so the next check sees just the 0 that Clear sends.
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 10[3] = 2\nset PP_TRANSI 10[3] = 25\n");
        EXPECT_EQ(line(), "TD P/P DSK1   25");
        type({Pad::CLEAR});
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 10[3] = 0\n");
        type({Pad::ENTER});
        look();
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
        EXPECT_FALSE(isLit(DSK_1_DURATION));
    });
}

TEST_P(Keypad, CountsOnFromTheDigitsThatWereTyped)
{
    work([&](peer::Mainframe& mainframe) {
        press(DSK_1_DURATION);
        type({2});
        // A 50 arrives between the two digits. Counting on from what the model holds now would
        // make 505 of it; the 5 has to join the 2 that was typed, which gives 25.
        mainframe.set({CD_PP, CTransi::INSTANCE}, CTransi::AutoTime, u8{VC_KEY_1}, s16(50));  // by another panel
        type({5});
        EXPECT_EQ(mainframe.takeCommands(), "set PP_TRANSI 10[3] = 2\nset PP_TRANSI 10[3] = 25\n");
    });
}

TEST_P(Keypad, TypesAPauseOfUpTo25SecondsAndAHalf)
{
    work([&](peer::Mainframe&) {
        keypad().SetMaKEMemoPause(true);
        // Clear comes first, so no case counts on from the digits of the one before it.
        const auto typed = [&](std::initializer_list<int> digits) {
            type({Pad::CLEAR});
            type(digits);
            return line();
        };
        EXPECT_EQ(typed({}), "Ins Pause: 00.0s");
        // The number counts tenths of a second and ends at 255. A digit that would pass this drops
        // the leading one: 256 becomes 56, shown as 05.6, and 307 becomes 07, shown as 00.7.
        EXPECT_EQ(typed({2, 5, 5}), "Ins Pause: 25.5s");
        EXPECT_EQ(typed({2, 5, 6}), "Ins Pause: 05.6s");
        EXPECT_EQ(typed({3, 0, 7}), "Ins Pause: 00.7s");
        type({Pad::ENTER});
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
    });
}

TEST_P(Keypad, ClosesADurationWhenItsRowShowsAnotherMe)
{
    work([&](peer::Mainframe&) {
        press(DSK_1_DURATION);
        // Row 0 is delegated to the M/E that the duration belongs to, which must not close the
        // entry. Turning it to ME2 does.
        DelegateME(0, CD_PP);
        EXPECT_EQ(keypad().mode(), Pad::DURATION);
        DelegateME(0, CD_ME2);
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
    });
}

TEST_P(Keypad, LeavesAnEntryForAnotherMode)
{
    work([&](peer::Mainframe&) {
        for (int round = 0; round < 2; ++round) {  // the key that opened it opens it again
            press(DSK_1_DURATION);
            EXPECT_EQ(keypad().mode(), Pad::DURATION);
            EXPECT_TRUE(isLit(DSK_1_DURATION));
            keypad().enter(Pad::MACROS);
            look();
            EXPECT_FALSE(isLit(DSK_1_DURATION));
        }
        // The pause is left by way of another mode and then asked for again. Had leaving it not
        // ended it, the second request would meet an open pause and end that instead of opening
        // one.
        keypad().SetMaKEMemoPause(true);
        keypad().enter(Pad::RECORDER);
        keypad().SetMaKEMemoPause(true);
        EXPECT_EQ(keypad().mode(), Pad::MACRO_PAUSE);
    });
}

TEST_P(OnlyKeypad, LeavesTheEffectsForTheHalfMe)
{
    work([&](peer::Mainframe&) {
        keypad().enter(Pad::EFFECTS);
        // The delegation is written straight into the panel state and no look() follows, so mode()
        // has to notice it by itself. With a menu panel the keypad gives up the effects, without
        // one it keeps them.
        panelState().chosen.norvexYMPDelegation = CD_HALF_ME;
        EXPECT_EQ(keypad().mode(), hasMenuPanel() ? Pad::APP_MEMORY : Pad::EFFECTS) << "it has none";
    });
}

// An entry that begins while another is open ends that one, and gives back what was there before both.
TEST_P(Keypad, ComesBackToItsLastingMode)
{
    work([&](peer::Mainframe&) {
        keypad().enter(Pad::MACROS);
        press(DSK_1_DURATION);
        const auto lendToSidePanel = [](bool isOn) {
            const ModelLock lock;
            CCommandSender().Send(TO_SELF, AC_EVENT, {CD_PANEL, 1}, CMpControlPanel::TMemoKeypadActivate, u8{isOn});
        };
        // The request comes twice because the second one finds the side panel's keys already on.
        // If it kept those as the mode to come back to, the keypad would never return to the
        // macros at the end.
        for (const int request : {1, 2}) {
            lendToSidePanel(true);
            EXPECT_EQ(keypad().mode(), Pad::SIDE_PANEL_KEYS) << "request " << request;
            EXPECT_EQ(line(), "SP NumKeypad:");
        }
        // The duration was open when the keys were lent. It has to be ended then, not merely
        // covered, or it would still be noted for row 0.
        EXPECT_EQ(panelState().chosen.transDuration[0], Pad::NO_DURATION);
        lendToSidePanel(false);
        EXPECT_EQ(keypad().mode(), Pad::MACROS);
    });
}

// The duration keys of two rows, held together, copy an M/E. That ends their entries, and nothing else.
TEST_P(Keypad, KeepsItsModeWhenAnMeIsCopied)
{
    work([&](peer::Mainframe&) {
        constexpr Address DURATION = 0x010D, OF_LAST_ROW = 0x310D;
        Pad& last = *Pad::GetInstance(3);
        panelState().personal->fastCopyEnabled = 1;
        // The last row gets a mode other than the default, so that a wrong return to APP_MEMORY
        // would show.
        last.enter(Pad::RECORDER);
        hold(DURATION);
        EXPECT_EQ(keypad().mode(), Pad::DURATION);
        press(OF_LAST_ROW);
        release(DURATION);
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
        EXPECT_EQ(last.mode(), Pad::RECORDER);
    });
}

TEST_P(OnlyKeypad, ServesTheOtherRowToo)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address DURATION = 0x310D, AUTO = 0x3110;
        // The key lies on row 3, but the entry opens on keypad 0, which is the one that line() and
        // mode() look at here.
        press(DURATION);
        EXPECT_EQ(line(), "TD ME1 AUTO  100");
        EXPECT_TRUE(isLit(DURATION));
        type({5});
        // AUTO is pressed with the entry still open. The 5 was already sent when it was typed, so
        // the transition starts with the new duration, and the entry closes without Enter.
        press(AUTO);
        EXPECT_EQ(mainframe.takeCommands(), "set ME1_TRANSI 10[0] = 5\nevent ME1_TRANSI 5: 00\n");
        look();
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
        EXPECT_FALSE(isLit(DURATION));
    });
}

// Whatever its other rows and the menu turn to.
TEST_P(OnlyKeypad, KeepsADurationWhileTheRowShowsItsMe)
{
    work([&](peer::Mainframe&) {
        press(0x310D);
        // The duration was opened from row 3. Row 0 and the menu may therefore turn to ME2 without
        // closing it; it ends when row 3 itself does.
        DelegateME(0, CD_ME2);
        CAutoDelegation::DelegateToYMenu({CD_ME2});
        EXPECT_EQ(line(), "TD ME1 AUTO  100");
        DelegateME(3, CD_ME2);
        EXPECT_EQ(keypad().mode(), Pad::APP_MEMORY);
    });
}

// A keypad's own duration key asks whose duration it shall be, whatever is open. The same one once more closes it.
TEST_F(KeypadInEachRow, AsksForADurationAndStartsNothing)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr Address AUTO = 0x0110, OF_KEYER = 0x0161, TO_BLACK = 0x0169;
        // A key opens its duration and closes it when pressed again, except for the fifth step:
        // AUTO is left open there, so TO_BLACK has to take over an entry that belongs to another
        // key.
        const struct {
            Address key;
            const char* line;
        } steps[] = {{AUTO, "TD P/P AUTO"}, {AUTO, "REG   00"},       {OF_KEYER, "TD P/P DSK1"}, {OF_KEYER, "REG   00"},
                     {AUTO, "TD P/P AUTO"}, {TO_BLACK, "TD P/P FTB"}, {TO_BLACK, "REG   00"}};
        hold(padKey(Pad::DURATION_KEY));
        for (const auto& [key, shown] : steps) {
            press(key);
            EXPECT_TRUE(line().starts_with(shown)) << line();
        }
        // The duration key was held all the time, so AUTO and TO_BLACK must have chosen a duration
        // and started no transition.
        EXPECT_EQ(mainframe.takeCommands(), "");
    });
}

// The panel takes one pause at a time. Asked for on another row, the entry ends where it is open.
TEST_F(KeypadInEachRow, KeepsItsModeWhenThePauseOfAnotherRowEnds)
{
    work([&](peer::Mainframe&) {
        Pad &second = *Pad::GetInstance(2), &last = *Pad::GetInstance(3);
        // The two rows get different lasting modes, so that giving back the mode of the wrong row
        // would show.
        last.enter(Pad::PLAYERS);
        second.enter(Pad::MACROS);
        second.SetMaKEMemoPause(true);
        EXPECT_EQ(second.mode(), Pad::MACRO_PAUSE);
        last.SetMaKEMemoPause(true);
        EXPECT_EQ(last.mode(), Pad::PLAYERS);
        EXPECT_EQ(second.mode(), Pad::MACROS);
        last.SetMaKEMemoPause(true);
        EXPECT_EQ(last.mode(), Pad::MACRO_PAUSE);
    });
}

// Those of a gang that it hasn't made since the start: another keypad has, or this one before.
TEST_F(KeypadInEachRow, StepsToTheChannelsOfAGang)
{
    setup.type = 0x84;
    work([&](peer::Mainframe&) {
        for (const int channel : {2, 3})
            panelState().SetGangMode(CMachineControlGroup::FIRST_CHANNEL + channel, true);
        std::string shown;
        for (int presses = 0; presses < 4; ++presses) {
            press(padKey(Pad::RECORDER_KEY));
            // The first two characters name the channel. The third press reaches C3, which is in
            // the gang, and the fourth stays there.
            shown += line().substr(0, 2);
        }
        EXPECT_EQ(shown, "C1C2C3C3");
        hold(padKey(Pad::RECORDER_KEY));
        look();
        // The ganged channels are offsets 2 and 3 from the first one, which are the keys 3 and 4.
        EXPECT_TRUE(!isLit(padKey(1)) && isLit(padKey(3)) && isLit(padKey(4)));
        release(padKey(Pad::RECORDER_KEY));
    });
}
