// How an operator records what he does as a macro, plays it from the keypad and from keys to which it is attached, and
// what becomes of a macro that is too long, damaged or never ends.

#include "com/core/database.h"
#include "com/logs/error_log.h"
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_attachments.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

#include <algorithm>

namespace {

using Pad = CExtraGroup;

constexpr char HEAD[] = "#UPK\nBeginHeader\nFile=key00.upk\nName=LONG\nVersion=1.0\nEndHeader\n";

constexpr char LOG[] = "/ramdisk/error.log";

CMaKEMemo& macros() { return *CMaKEMemo::GetInstance(); }

// Every test runs twice, with 16 and with 31 handed to PanelStory. A panel may lack the MACROS key
// or the menu, so a story has to ask what is there before it relies on it.
class Macros : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Macros() : PanelStory(GetParam()) {}

    // Hides PanelStory::work so that each story begins on the macro page of the keypad. What the
    // panel sent until then is thrown away, or it would be counted with the commands of the story.
    // A second call in the same test finds the macros and attachments that the first one left.
    void work(const std::function<void(peer::Mainframe&)>& story)
    {
        PanelStory::work([&](peer::Mainframe& mainframe) {
            Pad::GetInstance(0)->enter(Pad::MACROS);
            look();
            mainframe.takeCommands();
            story(mainframe);
        });
    }

    // Numbers count from one here and are typed as two digits, so 12 becomes 1, 2. The methods of
    // CMaKEMemo count from zero: macro 12 is 11 there. The actions also take effect while they are
    // recorded, so the last program key pressed in them is lit afterwards.
    static void record(int number, const std::function<void()>& actions)
    {
        type({number / 10, number % 10, Pad::STORE, Pad::ENTER});
        actions();
        type({Pad::STORE});
    }
    // In panels with a menu the keys that record and delete ask for it together. On others the key row has a key for
    // each tenth of a second.
    static void enterPause(int tenths)
    {
        constexpr Address RECORD = 0xBC, DELETE = 0xBD, MACRO = 0xEE, INSERT_PAUSE = 0xA1, FIRST = 0x80;
        if (!hasMenuPanel()) {
            if (panelState().maKE(0).isOn == 0)
                press(MACRO);
            hold(INSERT_PAUSE);
            // The key for one tenth is the first of the row, hence the minus one: 15 tenths give
            // 0x80 + 14 = 0x8E. INSERT_PAUSE has to be down meanwhile, as the same key otherwise
            // does its usual work.
            press(static_cast<Address>(FIRST + tenths - 1));
            return release(INSERT_PAUSE);
        }
        hold(RECORD);
        press(DELETE);
        release(RECORD);
        EXPECT_EQ(line(), "Ins Pause: 00.0s");
        // Seconds and tenths are typed as one digit each: 15 becomes 1 and 5, a pause of 1.5
        // seconds. This holds for up to 99 tenths.
        type({tenths / 10, tenths % 10, Pad::ENTER});
    }
    static Lamp lamp(int number) { return Pad::GetInstance(0)->GetLamp(number, Pad::MACROS); }
    // Reads the program from the database, so a test can tell where a macro ended without looking
    // at the lamps.
    static u32 program()
    {
        const CCrossbar* const crossbar = CDataBase::GetInstance()->GetEntry({CD_PP, 1});
        return static_cast<u32>(crossbar->value(CCrossbar::SetProgram));
    }
    // The file of the first macro.
    static void give(const std::string& commands)
    {
        io::writeWhole("/appdisk/upk/key00.upk", HEAD + commands);
        macros().InitButtons();
    }
};
INSTANTIATE_TEST_SUITE_P(On, Macros, testing::Values(16, 31));

}  // namespace

TEST_P(Macros, RepeatWhatTheOperatorDid)
{
    work([&](peer::Mainframe& mainframe) {
        type({Pad::STORE});
        EXPECT_EQ(line(), "Record? 01");
        type({Pad::ENTER});
        EXPECT_EQ(line(), "Recording 01");
        EXPECT_EQ(lamp(Pad::STORE), Fast);
        mainframe.takeCommands();
        press(programKey(2));
        press(programKey(5));
        const std::string recorded = mainframe.takeCommands();
        type({Pad::STORE});
        EXPECT_EQ(line(), "Macro 01");
        EXPECT_EQ(lamp(Pad::STORE), Dark);
        EXPECT_EQ(macros().GetMaKEMemoName(0), "MK01");

        // The recording has left program 5 on. Another program must be chosen first, or the lamp
        // of key 5 would prove nothing about the macro.
        press(programKey(1));
        mainframe.takeCommands();
        type({Pad::CUT});
        look();
        EXPECT_EQ(mainframe.takeCommands(), recorded);
        EXPECT_TRUE(isLit(programKey(5)));
    });
    // The panel is switched off and on.
    work([&](peer::Mainframe& mainframe) {
        EXPECT_EQ(line(), "Macro 01");
        type({Pad::CUT});
        look();
        EXPECT_EQ(std::ranges::count(mainframe.takeCommands(), '\n'), 4);
        EXPECT_TRUE(isLit(programKey(5)));
    });
}

TEST_P(Macros, PlayFromTheKeyToWhichTheyAreAttached)
{
    constexpr int TWO_SECONDS = 400;
    constexpr Address SHIFT = 0xEA;
    // Presses key 7 in the given play mode and returns how many lines of commands came of it.
    // Earlier commands are dropped first, so the count belongs to this press.
    const auto play = [&](int mode, peer::Mainframe& mainframe) {
        panelState().personal->maKEMemoAttachmentPlayMode = static_cast<u8>(mode);
        mainframe.takeCommands();
        press(programKey(7));
        look();
        const std::string commands = mainframe.takeCommands();
        return std::ranges::count(commands, '\n');
    };
    // Macro 12 chooses program 3 and is attached to key 7. In mode 0 the key does its own work and
    // gives the usual number of lines. Mode 1 plays the macro first and then the key, so there are
    // twice as many and 7 is on at the end. Mode 2 plays the macro instead of the key: the usual
    // number again, but 3 is on.
    const auto playsInAllWays = [&](peer::Mainframe& mainframe) {
        const auto alone = play(0, mainframe);
        EXPECT_TRUE(isLit(programKey(7)));
        EXPECT_EQ(play(1, mainframe), 2 * alone);
        EXPECT_TRUE(isLit(programKey(7))) << "the macro came before";
        EXPECT_EQ(play(2, mainframe), alone);
        EXPECT_TRUE(isLit(programKey(3)));
    };
    work([&](peer::Mainframe& mainframe) {
        record(12, [] { press(programKey(3)); });
        Address macro = padKey(Pad::MACROS_KEY);
        if (const auto fitted = frontPanel().fitted(electronics::Kind::key);
            std::ranges::find(fitted, macro) == fitted.end()) {
            CXBarPPGroup::GetInstance(0)->SetMaKEMemoAuxDelegation(Destination::MACROS);
            // Without a MACROS key the macros are laid on the key row, and the key of macro 12
            // itself is held. It is the one at offset 11 behind the first 32 - sources keys: with
            // 16 sources that would be 0x80 + 16 + 11 = 0x9B.
            macro = static_cast<Address>(0x80 + 32 - panelKeys().sources + 11);
        }
        // The macro key goes down first and both stay down for 400 ticks, which attaches the macro
        // to key 7. Recording has already made 12 the chosen macro.
        hold(macro);
        hold(programKey(7));
        taskDelay(TWO_SECONDS);
        release(programKey(7));
        release(macro);
        taskDelay(200);  // both keys have flashed
        playsInAllWays(mainframe);
    });
    // Pressed once more, the key stops what it plays.
    const auto stopsHalfway = [] {
        panelState().personal->maKEMemoAttachmentPlayMode = 2;
        press(programKey(1));
        press(programKey(7));
        look();
        EXPECT_TRUE(isLit(programKey(2)));
        EXPECT_EQ(macros().GetPlayButtonNo(), 11);
        press(programKey(7));
        EXPECT_EQ(macros().GetPlayButtonNo(), CMaKEMemo::NONE);
        taskDelay(TWO_SECONDS);
        EXPECT_TRUE(isLit(programKey(2)));
    };
    work([&](peer::Mainframe& mainframe) {
        // Nothing is attached again here: the attachment has outlived the restart. It also stays
        // when macro 12 is recorded anew below, so key 7 plays the new contents.
        playsInAllWays(mainframe);
        record(12, [] {
            press(programKey(2));
            enterPause(15);
            press(programKey(5));
        });
        stopsHalfway();
    });
    work([&](peer::Mainframe& mainframe) {
        stopsHalfway();

        // The menu shows which keys have macros, and takes them off.
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::ShowButtonAttachments,
                              u8{1});
        EXPECT_TRUE(blinks(programKey(7)));
        EXPECT_FALSE(blinks(programKey(6)));
        panelState().personal->shiftButtonsPerBusRow = 0;
        panelState().personal->momentaryMode = 1;
        // The attachment belongs to what the key stands for and not to the key alone. While SHIFT
        // is held key 7 stands for another source, and it must stop blinking until SHIFT is
        // released.
        hold(SHIFT);
        look();
        EXPECT_FALSE(blinks(programKey(7))) << "it stands for another source";
        release(SHIFT);
        look();
        EXPECT_TRUE(blinks(programKey(7)));
        CCommandSender().Send(TO_SELF, AC_EVENT, CMpMaKEMemo::ADDRESS, CMpMaKEMemo::AttachmentClearAll);
        look();
        EXPECT_FALSE(blinks(programKey(7)));
        // Mode 2 would play the macro instead of the key. As nothing is attached any more, the key
        // does its own work and 7 is on.
        play(2, mainframe);
        EXPECT_TRUE(isLit(programKey(7)));
    });
}

// A key plays another macro, and another one can't be recorded: what the operator has chosen before still counts.
TEST_P(Macros, StayThoseThatTheOperatorHasChosen)
{
    constexpr int TWO_SECONDS = 400;
    const auto say = [](u8 kw, auto... values) {
        CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpMaKEMemo::ADDRESS, kw, static_cast<u8>(values)...);
    };
    work([&](peer::Mainframe&) {
        record(1, [] { press(programKey(2)); });
        record(2, [] { press(programKey(3)); });
        const int size = macros().GetMacroSize(1);
        say(CMpMaKEMemo::Record, 1, 1);
        say(CMpMaKEMemo::Record, 2, 1);
        say(CMpMaKEMemo::RecordPause, 10);
        // Index 1 is macro 2, which was asked for while another recording was going on. Had that
        // request been taken up, the pause would have made macro 2 longer.
        EXPECT_EQ(macros().GetMacroSize(1), size) << "the pause belongs to the one that is being recorded";
        say(CMpMaKEMemo::Record, 1, 0);

        const TDelegation object = panelRouter().worksOn(programKey(7));
        CMaKEMemoAttachment& attachments = *CMaKEMemoAttachment::GetInstance();
        // Index 0 is macro 1. So key 7 plays macro 1 at first, while the operator chooses macro 2
        // on the keypad afterwards.
        attachments.InsertAttachment(programKey(7), object, 0, CMaKEMemoAttachment::BEFORE);
        panelState().personal->maKEMemoAttachmentPlayMode = 1;
        type({0, 2});
        panelRouter().EvaluateButton(padKey(Pad::MACROS_KEY), true);  // also where it isn't fitted
        hold(programKey(7));
        // The keypad shows the macro that the key plays, not the 02 that was typed. This must not
        // change the choice, as the keys are still being held to attach it.
        EXPECT_EQ(line(), "Macro 01");
        taskDelay(TWO_SECONDS);
        release(programKey(7));
        panelRouter().EvaluateButton(padKey(Pad::MACROS_KEY), false);
        taskDelay(TWO_SECONDS);
        panelState().personal->maKEMemoAttachmentPlayMode = 2;
        press(programKey(7));
        // Index 1 is macro 2: holding the keys has attached the macro that was typed, in place of
        // macro 1 that was played and shown meanwhile.
        EXPECT_EQ(macros().GetLastPlayButtonNo(), 1);
    });
}

TEST_P(Macros, WaitAndAreStoppedHalfway)
{
    work([&](peer::Mainframe& mainframe) {
        record(1, [] {
            press(programKey(2));
            enterPause(15);
            press(programKey(5));
        });
        press(programKey(1));
        type({Pad::CUT});
        look();
        EXPECT_TRUE(isLit(programKey(2)));
        EXPECT_EQ(lamp(Pad::CUT), Slow);
        // The pause of 1.5 seconds is 300 ticks, since 400 make two seconds. After 220 it must
        // still last, and the further 80 complete it.
        taskDelay(220);
        EXPECT_TRUE(isLit(programKey(2)));
        taskDelay(80);
        look();
        EXPECT_TRUE(isLit(programKey(5)));
        EXPECT_EQ(lamp(Pad::CUT), Dark);

        type({Pad::CUT});
        look();
        // The second CUT comes during the pause and stops the macro. The 500 ticks that follow are
        // longer than the pause, so the silence shows that the rest was dropped and not merely
        // delayed.
        type({Pad::CUT});
        mainframe.takeCommands();
        taskDelay(500);
        EXPECT_EQ(mainframe.takeCommands(), "");
        EXPECT_TRUE(isLit(programKey(2)));
        EXPECT_EQ(macros().GetPlayButtonNo(), CMaKEMemo::NONE);
    });
}

TEST_P(Macros, TakeAnotherOneIntoTheirRecording)
{
    work([&](peer::Mainframe& mainframe) {
        record(1, [] { press(programKey(2)); });
        record(2, [] {
            // Plays macro 1 while macro 2 is being recorded. The look lets its commands pass
            // before key 5 is pressed, so that they come first in the recording.
            macros().Play(0);
            look();
            press(programKey(5));
        });
        mainframe.takeCommands();
        type({Pad::CUT});
        look();
        EXPECT_EQ(std::ranges::count(mainframe.takeCommands(), '\n') % 2, 0);
        std::string one, both;
        io::readWhole("/appdisk/upk/key00.upk", one);
        io::readWhole("/appdisk/upk/key01.upk", both);
        // The headers of the two files may differ, so the part before EndHeader is cut off. As
        // EndHeader itself is kept, the commands of macro 1 must stand directly behind the header
        // of macro 2 to be found.
        one.erase(0, one.find("EndHeader"));
        EXPECT_NE(both.find(one), both.npos) << both;
    });
}

// A key that is pressed meanwhile is heard in the same tick as ever.
TEST_P(Macros, PlayThousandsOfCommandsWithoutDelayingAKey)
{
    constexpr int COMMANDS = 5000, BYTES = 8;
    work([&](peer::Mainframe& mainframe) {
        std::string commands;
        for (int i = 0; i < COMMANDS; ++i)
            commands += "27 0 1 1 " + std::string(i % 2 == 0 ? "3" : "4") + " 0 0 0\n";
        give(commands);
        // Counts the ticks from the key going down until the mainframe's output tells of it, and
        // gives up at 100. Output is gathered over the ticks because the word could arrive in
        // pieces.
        const auto ticksOf = [&](int place) {
            mainframe.takeCommands();
            const std::string input = std::to_string(place);
            int ticks = 0;
            frontPanel().key(programKey(place), true);
            for (std::string all; ticks < 100 && all.find("pressed") == all.npos; ++ticks) {
                taskDelay(1);
                all += mainframe.takeCommands();
            }
            release(programKey(place));
            return ticks;
        };
        const int usual = ticksOf(7);
        macros().Play(0);
        const u32 begin = tickGet();
        EXPECT_LE(ticksOf(8), usual + 1);
        EXPECT_NE(macros().GetPlayButtonNo(), CMaKEMemo::NONE) << "the key was pressed while it played";
        EXPECT_TRUE(waitFor(400, [] { return macros().GetPlayButtonNo() == CMaKEMemo::NONE; }));
        // 5000 commands of 8 bytes are 40000 bytes, and divided by 1384 they give 28 whole ticks.
        // A macro that finished sooner would have been sent faster than this rate.
        EXPECT_GE(static_cast<int>(tickGet() - begin), COMMANDS * BYTES / 1384);
        look();
        // Key 8 was pressed in the middle, but the macro goes on after it, so its last command
        // decides the program.
        EXPECT_EQ(program(), 4u);
    });
}

TEST_P(Macros, EndWhereTheirFileIsDamaged)
{
    struct Case {
        const char *commands, *report;
        u32 program;
    };
    static constexpr Case CASES[] = {
        {"27 0 1 1 3 0 0 0\n27 0 1 1 4 0 0 0\n", "", 4},
        {"27 0 1 1 3 0 0 0\n0\n27 0 1 1 4 0 0 0\n", "", 3},
        {"27 0 1 1 3 0 0 0\n27 0 1 1\n", "macro 1 ends at line 9", 3},
        {"27 0 1 1 3 0 0 0\nhello\n27 0 1 1 4 0 0 0\n", "macro 1 ends at line 8", 3},
        {"27 0 1 1 3 0 0 0\n3f ff ff 0 1 1\n", "macro 1 ends at line", 3},
        {"27 0 1 1 3 0 0 0\n24 21 2 13 1\n27 0 1 1 4 0 0 0\n", "macro 1 ends here: it would play a macro itself", 3},
    };
    work([&](peer::Mainframe& mainframe) {
        for (const Case& each : CASES) {
            // Programs 3 and 4 may be left over from the case before, so each case starts from 1.
            // The log is begun anew for the same reason: an old report must not be found in it.
            mainframe.set({CD_PP, 1}, CCrossbar::SetProgram, u32(1));
            give(each.commands);
            io::remove(LOG);
            CErrorBox::GetInstance()->CreateNewLogFile();
            macros().Play(0);
            look();
            EXPECT_EQ(program(), each.program) << each.commands;
            EXPECT_EQ(macros().GetPlayButtonNo(), CMaKEMemo::NONE);
            EXPECT_NE(contents(LOG).find(each.report), std::string::npos) << each.report << contents(LOG);
        }
        // The last line needs no end, and what is recorded later begins a line of its own.
        static constexpr u8 FOUR[] = {0x27, 0, 1, 1, 4, 0, 0, 0};
        give("27 0 1 1 3 0 0 0");
        // The file ends without a line break. If the new command were simply added to that line,
        // it would not be read as a command of its own and the program would stay 3.
        EXPECT_EQ(macros().Record(0, FOUR), 1);
        macros().Play(0);
        look();
        EXPECT_EQ(program(), 4u);
        // Files that are empty, lack a part of the header or have no commands behind it. Such a
        // macro counts as empty: its size is 0 and Play refuses it.
        for (const char* const file : {"", "#UPK\n", "#UPK\nEndHeader\nName=LATE\n", "27 0 1 1 3 0 0 0\n"}) {
            io::writeWhole("/appdisk/upk/key00.upk", file);
            macros().InitButtons();
            EXPECT_EQ(macros().Play(0), ERROR) << file;
            EXPECT_EQ(macros().GetMacroSize(0), 0);
        }
    });
}

// A sequence that plays a macro which recalls the sequence would never end.
TEST_P(Macros, EndWhenTheyStartThemselves)
{
    static constexpr TCmdDestObj MEMORY{CD_PP, CMemo::INSTANCE};
    constexpr u8 SEQUENCE = 6;
    work([&](peer::Mainframe& mainframe) {
        // Looks after each command, so that the mainframe has dealt with one before the next is
        // sent. The order matters: the sequence is selected and opened for editing before steps
        // are put into it.
        const auto tell = [](EArgClass how, u8 kw, const auto&... values) {
            CCommandSender().Send(TO_MAINFRAME, how, MEMORY, kw, values...);
            look();
        };
        give("26 0 e 3 6 fe ff\n");  // recalls the sequence
        tell(AC_SET_ABSOLUTE, CMemo::Select, u8{CMemo::PRESET}, SEQUENCE);
        tell(AC_SET_ABSOLUTE, CMemo::Operation, u8{CMemo::EDIT});
        tell(AC_SET_ABSOLUTE, CMemo::SequenceObject, u16{1}, u8{INSERT_STEP}, u8{KEYFRAME}, u32{0}, u16{0});
        // The value 0 is the index of the macro written above, which closes the circle: the macro
        // recalls the sequence and the sequence plays the macro.
        tell(AC_SET_ABSOLUTE, CMemo::SequenceObject, u16{1}, u8{INSERT_STEP}, u8{MACRO_STEP}, u16{0});
        tell(AC_SET_ABSOLUTE, CMemo::Operation, u8{CMemo::STOP});
        mainframe.takeCommands();
        macros().Play(0);
        look();
        EXPECT_GT(std::ranges::count(mainframe.takeCommands(), '\n'), 2) << "it plays again and again";
        // Silence for 50 ticks counts as the end. A single look could fall between two rounds and
        // take the gap for it.
        const auto hasEnded = [&] {
            taskDelay(50);
            return mainframe.takeCommands().empty();
        };
        EXPECT_TRUE(waitFor(40, hasEnded));
        EXPECT_NE(contents(LOG).find("macros start each other without end"), std::string::npos);
        EXPECT_EQ(macros().GetPlayButtonNo(), CMaKEMemo::NONE);
        // Ending the circle must not leave the panel stuck, so an ordinary key is tried
        // afterwards.
        press(programKey(5));
        look();
        EXPECT_TRUE(isLit(programKey(5)));
    });
}

// The keypad finds its way among the macros that are there.
TEST_P(Macros, AreChosenOnTheKeypad)
{
    work([&](peer::Mainframe&) {
        const auto typed = [&](std::initializer_list<int> keys) {
            type(keys);
            return line();
        };
        // A digit pushes the older one to the left: 01 and 9 give 19, 19 and 1 give 91, 91 and 2
        // give 12. A number that doesn't exist, such as 97, leaves the choice as it was.
        EXPECT_EQ(typed({9}), "Macro 19");
        EXPECT_EQ(typed({7}), "Macro 19") << "there is no 97";
        EXPECT_EQ(typed({1}), "Macro 91");
        EXPECT_EQ(typed({2}), "Macro 12");
        EXPECT_EQ(typed({Pad::ENTER}), "Macro 01") << "there is none";
        for (const int number : {35, 42, 47})
            record(number, [] { press(programKey(2)); });
        // ENTER goes on to the next macro that has been recorded. The last recording left 47
        // chosen, so the search starts again from the front and finds 35.
        EXPECT_EQ(typed({Pad::ENTER}), "Macro 35");
        EXPECT_EQ(typed({Pad::ENTER}), "Macro 42");

        // BANK held with a digit fixes the tens. From then on one digit is enough: 2 chooses 42
        // and plays it without CUT.
        hold(padKey(Pad::BANK));
        type({4});
        release(padKey(Pad::BANK));
        EXPECT_EQ(line(), "Macro B47");
        EXPECT_EQ(lamp(Pad::BANK), Lit);
        press(programKey(1));
        EXPECT_EQ(typed({2}), "Macro B42");
        EXPECT_TRUE(isLit(programKey(2))) << "it plays at once";
        EXPECT_EQ(typed({Pad::BANK}), "Macro 42");

        EXPECT_EQ(typed({Pad::STORE, Pad::CLEAR}), "Record? 43") << "the next free one";
        EXPECT_EQ(typed({Pad::STORE, Pad::CLEAR}), "Delete? 43");
        EXPECT_EQ(lamp(Pad::CLEAR), Lit);
        EXPECT_EQ(typed({Pad::CLEAR, 4, 2, Pad::CLEAR, Pad::ENTER}), "Macro 42");
        // Indexes count from zero: 41 is macro 42, which is gone, and 46 is macro 47, which must
        // not be touched.
        EXPECT_EQ(macros().GetMacroSize(41), 0);
        EXPECT_NE(macros().GetMacroSize(46), 0);
    });
}
