// What the operator does with an effect on its timeline, and what the mainframe makes of it.
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/effects/timelines.h"
#include "menu/controls/menu_page.h"
#include "menu/params/worked_on.h"
#include "panel/areas/positioner/targets.h"
#include "panel/state/panel_state.h"
#include "platform/graphics/screen.h"
#include "tests/menu/look.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/running_menu.h"

#include <sstream>

namespace {

using Channel = CTECommonVidObj;
constexpr TCmdDestObj MASTER{CD_ME1, CTEMaster::INSTANCE};

// Fixture for the tests that run against the mainframe peer. A value is written through place(),
// keyframes are made by touching buttons, and place() is read again to see what the effect has at
// the cursor.
class Timelines : public RunningMenu {
protected:
    // The parameter names the channel and the value, but no ME. The tests call workOn first.
    static CYMParameter place()
    {
        return CYMParameter({.type = MOT_TECHAN, .kw = Channel::TargetParams, .co = 0xA1, .index = Channel::LOCATE_X});
    }
    static void choose(const char* menu, const char* what)
    {
        hand::touch(menu);
        hand::touch(what);
    }
    // The line belongs to the timelines object in the database, so each call shows its present
    // state and nothing is copied here.
    static const std::vector<double>& keyframes()
    {
        const CTimelinesVidObj* const timelines = CDataBase::GetInstance()->GetEntry(CTimelinesVidObj::ADDRESS);
        return *timelines->getProjectedKFLine(CD_ME1);
    }
};

}  // namespace

TEST_F(Timelines, AnEffectIsMadeChangedAndRun)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::ME, CD_ME1);
        open(MID_DPM);
        hand::touch("Timeline");
        EXPECT_EQ(title(), "ME1 DPM - Timeline");

        // The value is set before the insert, so that the new keyframe holds it: the three
        // keyframes get X = 0, 1 and 2.
        for (const double at : {0.0, 1.0, 2.0}) {
            place().SetFloatValue(at);
            look();
            choose("Insert", "Insert\nAfter");
        }
        EXPECT_EQ(keyframes(), (std::vector<double>{0, 300, 600}));
        // Keyframes are numbered from 1 here: number 1 is the one at time 0 with X = 0.
        choose("Go to", "Keyframe\nNo.");
        dial("1");
        EXPECT_EQ(place().GetFloatValue(), 0);

        place().SetFloatValue(5);  // the last two take what changes against the first
        look();
        // Throws away what was sent so far, so that the comparison below sees the command of
        // Modify alone.
        mainframe.takeCommands();
        choose("Modify", "Modify\nRange R.");
        dial("2");
        EXPECT_TRUE(hand::sees("Numpad - Modify range relative from 2 to ...")) << hand::screen();
        dial("3");
        // After the leading 03 come the two ends of the range as 16 bits each, low byte first: 2
        // is 02 00 and 3 is 03 00.
        EXPECT_EQ(mainframe.takeCommands(), "set ME1_TE_MASTER1 28 = 03 02 00 03 00\n");

        hand::touch("Play");
        // Keyframe 1 went from 0 to 5, which is +5. Keyframe 3 had 2, so the run has to end at 7.
        EXPECT_TRUE(waitFor(600, [] { return place().GetFloatValue() == 7; })) << place().GetFloatValue();
        choose("Go to", "Keyframe\nNo.");
        dial("2");
        choose("Insert", "Insert\nPause");
        // Keyframe 2 had 1 and got the same +5. The pause that was just inserted leaves the value
        // alone.
        EXPECT_EQ(place().GetFloatValue(), 6);
        EXPECT_LOOK("effect_timeline");
    });
}

TEST_F(Timelines, KnobsAndPositionerWorkOnWhatIsShown)
{
    operate([](peer::Mainframe&) {
        constexpr int POSITION = 0x5C01, CLICKS = 3;
        // Asks the panel state anew at each call, since the delegation changes with the page and
        // with the chosen key.
        const auto moved = [] { return positioner::target(panelState().chosen.positionerDelegation); };
        workOn(Last::ME, CD_ME1);
        open(MID_DPM_TIMELINE);
        // Two inserts give keyframes at 0 and 300. That is where the upper limit for the cursor
        // below comes from.
        for (int i = 0; i < 2; ++i)
            choose("Insert", "Insert\nAfter");
        hand::touch("Begin");
        for (int turn = 0; turn < 2; ++turn) {  // the first step of a digipot doesn't count
            electronics::frontPanel().turn(POSITION, CLICKS);
            look();
        }
        const CYMParameter cursor({MOT_TEMASTER, CTEMaster::EditCursorTime});
        // The knob has to leave the cursor between the keyframes, so neither end is allowed.
        EXPECT_GT(cursor.GetFloatValue(), 0);
        EXPECT_LT(cursor.GetFloatValue(), 300);

        hand::touch("Trans-\nform");
        EXPECT_EQ(moved().object, (TCmdDestObj{CD_ME1, 0xA1}));
        // Kept before the key changes, to show that the positioner goes to another channel but
        // stays on its value.
        const u8 option = moved().option;
        screen::tap(40, 60);  // the edit gang
        hand::touch("Key 3");
        hand::touch("OK");
        EXPECT_EQ(moved().object, (TCmdDestObj{CD_ME1, 0xA3}));
        EXPECT_EQ(moved().option, option) << "the same value";
    });
}

// What stands in the popups is told to the mainframe in other numbers.
TEST(Timeline, CommandsOfKeyframes)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        workOn(Last::ME, CD_ME1);
        menu.open(MID_DPM_SHOW_TIMELINE);
        const float cursor = 600;
        // The report carries the float as its raw bytes. 600 is 00 00 16 44 here, and these four
        // bytes come back in the cases of Cut, Copy and Paste.
        std::vector<u8> bytes(sizeof cursor);
        std::memcpy(bytes.data(), &cursor, sizeof cursor);
        menu.report(MASTER, CTEMaster::EditCursorTime, bytes);
        // Empties the list of sent commands, so that the first case is compared with its own
        // command only.
        menu.sent();
        // The numbers in typed are divided by blanks, and an empty sent means that nothing may go
        // out. Fractions are cut off: 2.9 goes as 02 00 and 12.7 as 0c 00. 70000 doesn't fit into
        // 16 bits and ends the dialog without a command. Previous Keyframe is -1, thus ff ff. Cut
        // and Copy have the cursor in the first float, Paste in the second. A typed duration of
        // 100 goes as 300, which is 00 00 96 43.
        const struct {
            const char *button, *choice, *typed, *sent;
        } cases[]{
            {"Modify", "Modify\nKeyframe", "", "1/a0.1c(1) 00"},
            {"Modify", "Modify\nAll Abs.", "", "1/a0.1c(1) 02"},
            {"Modify", "Modify\nAll Rel.", "", "1/a0.1c(1) 01"},
            {"Modify", "Modify\nRange A.", "3 7", "1/a0.1c(1) 04 03 00 07 00"},
            {"Modify", "Modify\nRange R.", "2.9 7", "1/a0.1c(1) 03 02 00 07 00"},
            {"Modify", "Modify\nRange R.", "70000", ""},
            {"Insert", "Insert\nBefore", "", "1/a0.17(7)"},
            {"Insert", "Insert\nAfter", "", "1/a0.18(7)"},
            {"Insert", "Insert\nPause", "", "1/a0.23(7) 01"},
            {"Edit Misc", "Delete\nKeyframe", "", "1/a0.1d(7) 00"},
            {"Edit Misc", "Delete\nPause", "", "1/a0.23(7) 00"},
            {"Edit Misc", "Cut", "", "1/a0.1f(1) 02 00 00 00 16 44 00 00 00 00"},
            {"Edit Misc", "Copy", "", "1/a0.1f(1) 01 00 00 00 16 44 00 00 00 00"},
            {"Edit Misc", "Paste\nBefore", "", "1/a0.1f(1) 08 00 00 00 00 00 00 00 16 44"},
            {"Edit Misc", "Paste\nAfter", "", "1/a0.1f(1) 04 00 00 00 00 00 00 00 16 44"},
            {"Duration/\nStartTime", "Keyfrm\nDuration", "100", "1/a0.21(1) 00 00 96 43"},
            {"Duration/\nStartTime", "Timeline\nDuration", "100", "1/a0.19(1) 00 00 96 43"},
            {"Duration/\nStartTime", "Start\nTime", "100", "1/a0.1b(1) 00 00 96 43"},
            {"Go to", "Previous\nKeyframe", "", "1/a0.31(2) ff ff"},
            {"Go to", "Next\nKeyframe", "", "1/a0.31(2) 01 00"},
            {"Go to", "Keyframe\nNo.", "12.7", "1/a0.31(1) 0c 00"},
        };
        for (const auto& [button, choice, typed, sent] : cases) {
            menu.tap(button);
            menu.touch(choice);
            std::istringstream numbers(typed);
            // Reading by blanks makes one dial call for each number and none for an empty string,
            // so choices without a numpad need no case of their own.
            for (std::string number; numbers >> number;)
                menu.dial(number);
            EXPECT_EQ(menu.sent(), sent) << choice << ' ' << typed;
            taskDelay(60);
        }
        // The popup is opened while the effect runs and used after it has stopped. The choice must
        // still give the same command as in the table.
        menu.report(MASTER, CTEMaster::TapeMotion, {CTEMaster::PLAY});
        menu.tap("Insert");
        menu.report(MASTER, CTEMaster::TapeMotion, {CTEMaster::STOP});  // at its end
        menu.touch("Insert\nPause");
        EXPECT_EQ(menu.sent(), "1/a0.23(7) 01");
        taskDelay(60);
        // The answer is arranged before the buttons are touched, because the question comes up
        // within the touch on Delete All.
        menu.meanwhile([] { hand::touch("Cancel"); });
        menu.tap("Edit Misc");
        menu.touch("Delete\nAll");
        EXPECT_EQ(menu.sent(), "");
        taskDelay(60);
        menu.meanwhile([] { hand::touch("OK"); });
        menu.tap("Edit Misc");
        menu.touch("Delete\nAll");
        // Delete All differs from Delete Keyframe only in its last byte, 03 instead of 00.
        EXPECT_EQ(menu.sent(), "1/a0.1d(7) 03");

        // A locked timeline refuses whatever would change it. Go to only moves the cursor and
        // stays usable.
        menu.report(MASTER, CTEMaster::Lock, {0, 1});
        for (const char* button : {"Modify", "Insert", "Edit Misc", "Duration/\nStartTime"})
            EXPECT_FALSE(hand::canTouch(button)) << button;
        EXPECT_TRUE(hand::canTouch("Go to"));
        menu.tap("Direct\nMode");
        for (const char* button : {"Modify\nKeyframe", "Insert\nAfter", "Delete\nKeyframe", "Keyfrm\nDuration"})
            EXPECT_FALSE(hand::canTouch(button)) << button;
        // The mode outlives the page, so it is switched off again for the tests that follow.
        menu.tap("Direct\nMode");
    });
}

TEST(Timeline, OpensAsItWasLeft)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        // Looks the button up at each call, because a pointer kept from before would not follow a
        // change of page.
        const auto isDirect = [&] { return dynamic_cast<const Shown*>(menu.find("Direct\nMode"))->look.pressed; };
        menu.open(MID_DPM_TIMELINE);
        EXPECT_NE(menu.find("Edit Misc"), nullptr);
        EXPECT_FALSE(isDirect());
        menu.tap("Direct\nMode");
        EXPECT_TRUE(isDirect());
        menu.sent();
        // In direct mode the choices are buttons of the page itself, so each tap sends at once and
        // no popup comes first.
        menu.tap("Delete\nKeyframe");
        menu.tap("Modify\nKeyframe");
        menu.tap("Insert\nAfter");
        menu.tap("Keyfrm\nDuration");
        menu.dial("100");
        EXPECT_EQ(menu.sent(), "0/a0.1d(7) 00 | 0/a0.1c(7) 00 | 0/a0.18(7) | 0/a0.21(1) 00 00 96 43");
        // Leaving for another page and coming back must not reset the mode.
        menu.tap("Trans-\nform");
        menu.tap("Timeline");
        EXPECT_TRUE(isDirect());
        menu.tap("Direct\nMode");
        EXPECT_NE(menu.find("Edit Misc"), nullptr);
    });
}

TEST(Timeline, DelegatesChannelsAndRunsOne)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        constexpr TCmdDestObj EFFECTS{CD_PP, CTEMaster::INSTANCE};
        // Starts with no channel delegated, so that the gang sent below comes from the touches
        // alone.
        menu.report(EFFECTS, CTEMaster::Delegate, {0, 0});
        menu.open(MID_DPM_SHOW_TIMELINE);
        menu.tap("Key 1");
        menu.touch("Key 3");
        EXPECT_EQ(menu.sent(), "") << "not before OK";
        menu.touch("OK");
        // The channels are bits: Key 1 is bit 0 and Key 3 is bit 2, together 05. The menu then
        // works on the one touched last, 0xA3.
        EXPECT_EQ(menu.done(), "0/a0.28(1) 05 00");
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xA3);
        menu.tap("Play");
        EXPECT_EQ(menu.sent(), "0/a3.41(1) 01");

        // Bit 1 alone is the second channel, 0xA2.
        menu.report(EFFECTS, CTEMaster::Delegate, {2, 0});
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xA2) << "somebody else has delegated it";
        // Enable 6 has bits 1 and 2, so keyers 2 and 3 are in the effect and keyer 2 is the first.
        // Delegating 0xF0 thus leads to 0xB2.
        menu.report(EFFECTS, CTEMaster::Enable, {6, 0});
        menu.report(EFFECTS, CTEMaster::Delegate, {0xF0, 0});
        EXPECT_EQ(workedOn(Last::TRANSFORM_CHANNEL), 0xB2) << "the global object of the first keyer in the effect";
        menu.tap("Pause");
        // The command goes to 0xA2 although the menu works on 0xB2.
        EXPECT_EQ(menu.sent(), "0/a2.41(1) 0a") << "the first keyer in the effect";
        // Without a keyer in the effect there is nothing that Pause could be sent to.
        menu.report(EFFECTS, CTEMaster::Enable, {0, 0});
        EXPECT_FALSE(hand::canTouch("Pause"));
    });
}
