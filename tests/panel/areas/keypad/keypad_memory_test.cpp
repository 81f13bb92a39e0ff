// How an operator keeps pictures in the registers of a memory and brings them back, with the keypad of a row.

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/system/system.h"
#include "com/tally/gpi.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/model.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

using Pad = CExtraGroup;

// Commands to this object appear in the expected texts as PP_MEMO.
constexpr TCmdDestObj MEMORY{CD_PP, CMemo::INSTANCE};

// The parameter is the panel's model. GetParam() hands it to PanelStory, so a TEST_P of this class
// has to hold on a panel with one line as well as on one with two.
class Registers : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Registers() : PanelStory(GetParam()) {}

    // The underlying bool lets work() write the layout straight into americanizedTMem: standard is
    // false, americanized is true.
    enum Layout : bool { standard, americanized };
    // Hides the work() of PanelStory. The layout is set before the keypad enters the memory mode,
    // and the commands sent by then are thrown away, so the first takeCommands() of a story holds
    // what its own keys caused.
    void work(Layout layout, const std::function<void(peer::Mainframe&)>& story)
    {
        PanelStory::work([&](peer::Mainframe& mainframe) {
            CSystem::GetInstance()->record<TSystemEnvironment>().americanizedTMem = layout;
            Pad::GetInstance(0)->enter(Pad::ME_MEMORY);
            look();
            mainframe.takeCommands();
            story(mainframe);
        });
    }

    // The second line begins at the display of key 4. On a model without it nothing is compared,
    // so callers put what a single line shows into their check of line(), mostly with
    // hasTwoLines().
    void expectSecondLine(const std::string& expected) const
    {
        constexpr int WITH_TWO_LINES = 31;
        look();
        if (model == WITH_TWO_LINES) {
            EXPECT_EQ(line(padKey(4)), expected);
        }
    }
    // Some panels show keys that are off in a colour.
    static bool isOn(int number) { return Pad::GetInstance(0)->GetLamp(number, Pad::ME_MEMORY) != Dark; }
    // Long enough for a passing message to give way: in AreStoredWhenTheMainframeSaysSo one such
    // wait brings the error, and the next takes it away.
    static void second() { taskDelay(200); }
};
INSTANTIATE_TEST_SUITE_P(On, Registers, testing::Values(16, 31));

}  // namespace

TEST_P(Registers, KeepAPictureAndBringItBack)
{
    // Standard layout: STORE comes first and asks for a number, the digits follow, and Enter
    // sends.
    work(standard, [&](peer::Mainframe& mainframe) {
        press(programKey(2));
        type({Pad::STORE});
        EXPECT_EQ(line(), "STOR? 00");
        EXPECT_TRUE(isOn(Pad::STORE));
        type({1, 2});
        EXPECT_EQ(line(), "STOR? 12");
        // Drops what STORE and the digits may have sent, so that the next check sees the command
        // of Enter alone.
        mainframe.takeCommands();
        type({Pad::ENTER});
        // The register goes out as one byte in hex: 1 and 2 make 12, which is 0c.
        EXPECT_EQ(mainframe.takeCommands(), "event PP_MEMO 4: 0c fe ff 00\n");
        // The end of the word STORED. It passes, so it is polled for up to 50 ticks instead of
        // being read once after a wait.
        EXPECT_TRUE(waitFor(50, [] { return text(padKey(3)) == "ORED"; }));
        second();
        EXPECT_EQ(line(), "SNAP  12");
        EXPECT_FALSE(isOn(Pad::STORE));

        // Another source on program, so that a recall of register 12 can be told by key 2 being
        // lit again.
        press(programKey(5));
        look();
        EXPECT_TRUE(isLit(programKey(5)));
        type({1, 2, Pad::CUT});
        look();
        EXPECT_TRUE(isLit(programKey(2)));
        // Undo brings back the picture from before the recall, which had source 5.
        type({Pad::UNDO});
        look();
        EXPECT_TRUE(isLit(programKey(5)));
    });
}

struct RegistersOfEachRow : PanelStory {
    RegistersOfEachRow() : PanelStory(31) {}
};

TEST_F(RegistersOfEachRow, AreAskedForOnBothRowsWithoutFastCopy)
{
    // Added to a key's number, this gives the same key on the second keypad, which is instance 2.
    constexpr Address OTHER_ROW = 0x2300;
    work([&](peer::Mainframe&) {
        panelState().personal->fastCopyEnabled = 0;
        for (const int row : {0, 2})
            Pad::GetInstance(row)->enter(Pad::ME_MEMORY);
        // The first STORE is still down when the second is pressed. With fast copy off, the two
        // don't act as a pair: both rows ask for a number of their own.
        hold(padKey(Pad::STORE));
        press(OTHER_ROW + Pad::STORE);
        release(padKey(Pad::STORE));
        EXPECT_EQ(line(), "STOR? 00");
        EXPECT_EQ(line(OTHER_ROW), "STOR? 00");
    });
}

struct RegistersOfTheMenuPanel : PanelStory {
    RegistersOfTheMenuPanel() : PanelStory(30) {}  // which has one keypad
};

TEST_F(RegistersOfTheMenuPanel, AreThoseOfItsMe)
{
    work([&](peer::Mainframe& mainframe) {
        // The delegation of the menu decides whose memory this keypad works on, hence ME2_MEMO in
        // the command below.
        CAutoDelegation::DelegateToYMenu({CD_ME2});
        Pad::GetInstance(0)->enter(Pad::ME_MEMORY);
        look();
        type({Pad::STORE, 1, 2, Pad::ENTER});
        // The log wasn't emptied after the set-up, so just its end is compared.
        EXPECT_TRUE(mainframe.takeCommands().ends_with("event ME2_MEMO 4: 0c fe ff 00\n"));
        DelegateME(0, CD_ME1);
        EXPECT_EQ(Pad::GetInstance(0)->GetMyCD(), CD_ME2) << "whatever the first row shows";

        // Opens the duration of M/E 2 on the keypad. Delegating the menu to M/E 1 afterwards must
        // not close it.
        Pad::GetInstance(0)->SetTransDur(Pad::durationOf(CD_ME2, 0));
        CAutoDelegation::DelegateToYMenu({CD_ME1});
        EXPECT_EQ(Pad::GetInstance(0)->mode(), Pad::DURATION) << "it is that of M/E 2 still";
    });
}

// With the keys that are left to do it, the mainframe's answer ends the question, and nothing else.
TEST_P(Registers, AreStoredWhenTheMainframeSaysSo)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        // This handler takes the store command in place of the mainframe and does nothing with it,
        // so no answer comes that could end the question.
        mainframe.on(MEMORY, CMemo::StoreSnapshot, [](const CVideoObjectMsg&) { return true; });
        type({Pad::STORE, 5, Pad::ENTER});
        EXPECT_EQ(line(), "STOR? 05");
        second();
        // Without an answer the keypad reports an error after a while, then asks again with number
        // 05 kept, so the operator can press Enter once more.
        EXPECT_EQ(line(), "STORE 05   ERROR");
        second();
        EXPECT_EQ(line(), "STOR? 05");
        EXPECT_TRUE(isOn(Pad::STORE));
        // STORE pressed again takes the question back. The line says REG and not SNAP, as register
        // 05 holds no picture.
        type({Pad::STORE});
        EXPECT_EQ(line(), "REG   05");
        EXPECT_FALSE(isOn(Pad::STORE));
    });
}

TEST_P(Registers, AreStoredWhileTheOperatorWaits)
{
    constexpr int TICKS_EACH_WAY = 75;
    work(standard, [&](peer::Mainframe& mainframe) {
        // Equal limits make the delay fixed: 75 ticks there and 75 back, so the answer takes at
        // least 150. The wait for STORED below allows 200.
        lan.leastDelayTicks = lan.mostDelayTicks = TICKS_EACH_WAY;
        net::lanSimulate(lan);
        type({Pad::STORE, 5, Pad::ENTER});
        EXPECT_TRUE(waitFor(200, [] { return line().ends_with("05  STORED"); })) << line();
        mainframe.takeCommands();
        // The digit begins a new number after the store: 7 is selected, not 57. The command is on
        // its way for 75 ticks, so the log is read after 150.
        type({7});
        taskDelay(2 * TICKS_EACH_WAY);
        EXPECT_EQ(mainframe.takeCommands(), "set PP_MEMO 1 = 01 07\n");
    });
}

TEST_P(Registers, AreRecalledByTheirBank)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        type({Pad::STORE, 4, 7, Pad::ENTER});
        look();
        // BANK held with 4 chooses the tens. The bank stays chosen after the release, as the lamp
        // shows.
        hold(padKey(Pad::BANK));
        type({4});
        release(padKey(Pad::BANK));
        EXPECT_TRUE(isOn(Pad::BANK));
        mainframe.takeCommands();
        // In a bank one digit is a whole number and recalls at once, without CUT: 4 * 10 + 7 = 47,
        // which is 2f.
        type({7});
        EXPECT_EQ(mainframe.takeCommands(), "event PP_MEMO 3: 2f fe ff\n");
        EXPECT_EQ(line(), "SNAP B47");
        EXPECT_TRUE(isOn(7));
        // BANK leaves the bank, but the register stays selected: the B goes, 47 remains.
        type({Pad::BANK});
        EXPECT_EQ(line(), "SNAP  47");
    });
}

TEST_P(Registers, StayWhenTheyAreProtected)
{
    work(americanized, [&](peer::Mainframe& mainframe) {
        // In the americanized layout the number comes before STORE.
        type({5, Pad::STORE, Pad::ENTER});
        second();
        EXPECT_EQ(line(), "SNAP  05");
        // AUTO works as the shift key here. A shifted STORE locks the register, which the L in the
        // line tells.
        type({Pad::AUTO, Pad::STORE});  // shifted
        EXPECT_EQ(line(), "SNAPL 05");
        mainframe.takeCommands();
        type({Pad::STORE, Pad::ENTER});
        // The panel itself refuses: nothing is sent to the mainframe.
        EXPECT_EQ(mainframe.takeCommands(), "");
        look();
        // With a single line, LOCKED takes the place of the register for a while. With two, the
        // register stays in view and the second line has the message.
        EXPECT_EQ(line(), hasTwoLines() ? "SNAPL 05" : "LOCKED");
        expectSecondLine("LOCKED");
        second();
        second();
        EXPECT_EQ(line(), "SNAPL 05");
        expectSecondLine("");
    });
}

TEST_P(Registers, AreRecalledAndStoredWithOneKeyInTheAmericanizedLayout)
{
    work(americanized, [&](peer::Mainframe& mainframe) {
        press(programKey(2));
        // With BANK on, the digit completes the number, so this store needs no Enter.
        type({Pad::BANK, Pad::STORE, 3});
        second();
        EXPECT_EQ(line(), "SNAP B03");
        press(programKey(5));
        // BANK is still on from the store, so this press turns it off. The 3 then just selects,
        // and Enter recalls. In a bank the digit itself would have recalled.
        type({Pad::BANK, 3});
        mainframe.takeCommands();
        type({Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "event PP_MEMO 3: 03 fe ff\n");
        look();
        EXPECT_TRUE(isLit(programKey(2)));

        // The second UNDO gives up the copy to 09, and the line returns to register 03.
        type({Pad::UNDO, 9, Pad::UNDO});
        EXPECT_EQ(line(), "SNAP  03") << "nothing is copied";
        type({Pad::UNDO, 8});
        EXPECT_EQ(line(), hasTwoLines() ? "REG   08" : "PUT 03 to 08") << "what Enter does";
        expectSecondLine("PUT 03 to 08");
        EXPECT_TRUE(isOn(Pad::UNDO));
        mainframe.takeCommands();
        // The source comes first and the target second: 03 is copied to 08.
        type({Pad::ENTER});
        EXPECT_EQ(mainframe.takeCommands(), "event PP_MEMO 45: 03 08\n");
        // Register 08 was REG before and is SNAP now, so the copy has arrived.
        type({8});
        EXPECT_EQ(line(), "SNAP  08");
        // Deleting is asked for as well: the register is still a SNAP until Enter, and a REG
        // afterwards.
        type({Pad::AUTO, Pad::UNDO, Pad::CLEAR});
        EXPECT_EQ(line(), hasTwoLines() ? "SNAP  08" : "DELETE 08");
        expectSecondLine("DELETE 08");
        type({Pad::ENTER});
        second();
        EXPECT_EQ(line(), "REG   08");
    });
}

TEST_P(Registers, ShowOnAllKeysThatRunThemThatTheyWait)
{
    work(standard, [&](peer::Mainframe&) {
        // Lets the crossbar's extra keys work the memory, so that the transition keys of this row
        // have its lamps.
        panelState().environment->xbarMemoEnabled[0] = panelState().chosen.xBarExtra[0] = 1;
        const auto* const transition = CTransiGroup::GetInstance(0);
        // A setting decides which of the two transition keys cuts, and the test follows it.
        const int cut = panelState().environment->cutRight != 0 ? CTransiGroup::RIGHT : CTransiGroup::LEFT;
        const CMemo* const memory = CDataBase::GetInstance()->GetEntry(MEMORY);
        // The state is written directly, without a register that runs, so the lamps are checked
        // for the two modes alone.
        TMemoState& state = memory->record<TMemoState>();
        for (const u8 mode : {CMemo::CUT, CMemo::ATL}) {
            state.operationMode = mode;
            state.waitStatus = 1;
            look();
            EXPECT_EQ(Pad::GetInstance(0)->GetLamp(Pad::CUT, Pad::ME_MEMORY), Slow);
            EXPECT_EQ(transition->GetLamp(cut, CTransiGroup::ME_MEMORY), Slow);
        }
    });
}

TEST_P(Registers, DissolveInTheTimeThatWasTyped)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        press(programKey(2));
        type({Pad::STORE, 1, Pad::ENTER});
        press(programKey(5));
        mainframe.takeCommands();
        // A digit sends the number as it stands so far: first 5, then 5 * 10 + 0 = 50.
        type({Pad::DURATION_KEY, 5, 0});
        EXPECT_EQ(mainframe.takeCommands(), "set PP_MEMO 24 = 5\nset PP_MEMO 24 = 50\n");
        EXPECT_EQ(line(), "Transition    50");
        // Enter closes the duration, and only then is 1 the number of a register again.
        type({Pad::ENTER, 1, Pad::AUTO});
        EXPECT_EQ(line().substr(0, 8), "DISSOLVE");
        EXPECT_TRUE(isOn(Pad::AUTO));
        second();
        second();
        second();
        EXPECT_EQ(line(), "SNAP  01");
        EXPECT_TRUE(isLit(programKey(2)));
    });
}

// Two keyframes and the transition between them become a register that runs.
TEST_P(Registers, HoldASequenceThatIsEditedOnTheKeypad)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        // While a register is edited, the digit keys are these commands, and become digits again
        // where a number is asked for.
        constexpr int LOOP = 0, BACK = 1, VIEW = 2, FORTH = 3, HOLD = 4, INSERT = 7, CHANGE = 8, REMOVE = 9;
        type({Pad::EDIT, 6});
        EXPECT_EQ(line(), "EDIT? 06");
        type({Pad::ENTER});
        // The line names what lies on both sides of the place of editing. An empty sequence has
        // nothing between Start and End.
        EXPECT_EQ(line(), "E 06 Start   End");
        EXPECT_TRUE(isOn(Pad::EDIT));
        press(programKey(2));
        // Inserting puts the present picture at this place and moves on behind it, so after two
        // keyframes the line reads KF 2 and End.
        type({INSERT});
        press(programKey(5));
        type({INSERT});
        EXPECT_EQ(line(), "E 06 KF  2   End");
        // Two steps back, from the place before End to that before KF 1. Program shows the
        // keyframe to the right of the place.
        type({BACK, BACK});
        EXPECT_EQ(line(), "E 06 Start KF  1");
        EXPECT_TRUE(isLit(programKey(2)));
        press(programKey(3));
        type({VIEW, VIEW});
        EXPECT_TRUE(isLit(programKey(2))) << "the keyframe is back";
        type({FORTH});
        EXPECT_EQ(line(), "E 06 KF  1 KF  2");
        EXPECT_TRUE(isLit(programKey(5)));
        // The register on program is deleted behind the keypad's back. The edit must go on
        // undisturbed.
        const auto program = static_cast<u8>(CDataBase::GetInstance()->GetEntryMsgTarget(MEMORY)->value(CMemo::Select));
        CCommandSender().Send(TO_MAINFRAME, AC_EVENT, MEMORY, CMemo::Delete, program);
        EXPECT_EQ(line(), "E 06 KF  1 KF  2") << "though there is nothing on program any more";
        mainframe.takeCommands();
        // Four digits complete the number, so it goes out without Enter: 0025 is 25, the byte 19.
        type({HOLD, 0, 0, 2, 5});
        EXPECT_TRUE(mainframe.takeCommands().starts_with("set PP_MEMO 33 = 03 00 04 03 19 00 00 00 02 00\n"));
        type({LOOP});
        EXPECT_TRUE(isOn(LOOP)) << "it has no end yet";
        EXPECT_EQ(line(), "E 06 Loop  KF  2");
        // BACK puts the Loop to the right, where CHANGE acts on it. The 684 that was typed is cut
        // to 255.
        type({BACK, CHANGE, 6, 8, 4});
        EXPECT_EQ(line(), "Loop count 255 ?") << "a step holds no more";
        type({Pad::ENTER, FORTH});
        EXPECT_EQ(line(), "E 06 Loop  KF  2");
        // The same key that opened the loop closes it, here behind KF 2.
        type({FORTH, LOOP});
        EXPECT_FALSE(isOn(LOOP));
        EXPECT_EQ(line(), "E 06 ELoop   End");
        // Takes both loop marks out: one step back has ELoop to the right, two more have Loop
        // there.
        type({BACK, REMOVE, BACK, BACK, REMOVE});
        type({Pad::EDIT});
        EXPECT_EQ(line(), "TL    06");
        EXPECT_FALSE(isOn(Pad::EDIT));

        press(programKey(1));
        type({6, Pad::CUT});
        look();
        // Either keyframe may be showing by now, depending on how far the run has come.
        EXPECT_TRUE(isLit(programKey(2)) || isLit(programKey(5)));
        EXPECT_TRUE(isOn(Pad::CUT));
        // CUT pauses a running sequence, and the next CUT lets it go on to the last keyframe.
        type({Pad::CUT});
        EXPECT_EQ(line(), "TL   06Pause");
        type({Pad::CUT});
        second();
        second();
        EXPECT_TRUE(isLit(programKey(5)));
        EXPECT_FALSE(isOn(Pad::CUT));
    });
}

// A sequence waits until a contact of the studio closes: one of the mainframe, or of the panel.
TEST_P(Registers, WaitForAContact)
{
    constexpr int INSERT = 7;
    // Marks a contact as one of the panel: its contact 2 has the number 0x82.
    constexpr u8 OF_PANEL = 0x80;
    const auto close = [](u8 kind, int number) {
        if (kind == OF_PANEL) {
            // Contacts count from 1 and bits from 0, so contact 2 is 1 << 1. The look between
            // closing and opening gives the panel time to notice it.
            board::contacts(1 << (number - 1));
            look();
            return board::contacts(0);
        }
        CCommandSender().Send(TO_MAINFRAME, AC_EVENT, {CD_GPI, static_cast<u8>(number)}, CGPI::Trigger);
    };
    work(standard, [&](peer::Mainframe&) {
        CGPI* const contact = CDataBase::GetInstance()->GetEntry({CD_GPI, OF_PANEL + 2});
        contact->record<TGPI>().enabled = 1;
        type({Pad::EDIT, 6, Pad::ENTER});
        look();
        press(programKey(2));
        type({INSERT});
        look();
        type({Pad::BANK_0, Pad::BANK_0});  // an output, or rather an input
        EXPECT_EQ(line(), "INS GPI   00");
        // Contact 1 is typed here, but the loop below replaces it with contact 2 of either kind,
        // so that closing contact 1 can prove to have no effect.
        type({0, 1});
        EXPECT_EQ(line(), "INS GPI   01");
        type({Pad::ENTER});
        look();
        press(programKey(5));
        type({INSERT, Pad::EDIT});
        look();
        for (const u8 kind : {u8{0}, OF_PANEL}) {
            type({Pad::EDIT, 6, Pad::ENTER});
            look();
            const CMemo* const memory = CDataBase::GetInstance()->GetEntry(MEMORY);
            u16 step = 0;
            // The limit ends the search if the sequence has no GPI step.
            while (memory->stepAt(step).seqObjType != GPI_STEP && step < 9)
                ++step;
            CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, MEMORY, CMemo::SequenceObject, step, u8{CHANGE_STEP},
                                  u8{GPI_STEP}, static_cast<u16>(kind + 2));
            type({Pad::EDIT});
            look();
            press(programKey(1));
            type({6, Pad::CUT});
            second();
            EXPECT_TRUE(isLit(programKey(2)));
            EXPECT_EQ(line(), "TL   06Wait  GPI");
            EXPECT_EQ(Pad::GetInstance(0)->GetLamp(Pad::CUT, Pad::ME_MEMORY), Slow);
            close(kind, 1);
            look();
            EXPECT_TRUE(isLit(programKey(2))) << "it is another one";
            close(kind, 2);
            look();
            EXPECT_TRUE(isLit(programKey(5)));
            second();
            EXPECT_EQ(line(), "TL    06");
        }
    });
}

TEST_P(Registers, StartAndWindMachines)
{
    constexpr int INSERT = 7;
    constexpr TCmdDestObj PLAYER{CD_RECORDER, 1};
    constexpr u32 NO_TIME = 0, HALF_SPEED = 0x00500050;  // as digits: 5000.5000
    work(standard, [&](peer::Mainframe&) {
        const CVideoObject* const player = CDataBase::GetInstance()->GetEntryVideoObject(PLAYER);
        const auto position = [&] {
            TBinaryTime::Bcd time{};
            dynamic_cast<const CVqVtrDev&>(*player).GetTimecode(time);
            return TBinaryTime::of(time).Fields();
        };
        const auto speed = [&] { return dynamic_cast<const CVqVtrDev&>(*player).transport().vtrState.speed + 0; };
        // Measured once for all cases. Their order matters: the first plays the tape away from
        // here, so that the second has something to wind back.
        const int beginning = position();
        const struct {
            StepMotion function;
            u32 time;
            u8 motion;
            bool isBeyond;
            s32 speed;
        } cases[] = {
            {TMC_PLAY, NO_TIME, TAPE_PLAY, true, 0x10000},
            {TMC_WIND, NO_TIME, TAPE_STILL, false, 0},
            {TMC_VARIABLE, HALF_SPEED, TAPE_VARIABLE, true, 0x8000},
        };
        int number = 5;
        for (const auto& [function, time, motion, isBeyond, itsSpeed] : cases) {
            // Counted up before use, so the three cases get registers 6, 7 and 8 and don't run
            // each other's steps.
            type({Pad::EDIT, ++number, Pad::ENTER});
            look();
            type({INSERT});
            look();
            CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, MEMORY, CMemo::SequenceObject, u16{1}, u8{INSERT_STEP},
                                  u8{TRANSPORT_STEP}, u32{function}, time, static_cast<u16>(PLAYER.word()));
            look();
            type({Pad::EDIT});
            look();
            type({number, Pad::CUT});
            second();
            // Variable motion at half speed is 0x8000, half of the 0x10000 of play. After winding,
            // the tape stands still and is not beyond its beginning.
            EXPECT_EQ(player->value(CVqVtrDev::TapeMotion), motion);
            EXPECT_EQ(position() > beginning, isBeyond) << position();
            EXPECT_EQ(speed(), itsSpeed);
        }
    });
}

// What was changed since one keyframe goes into all.
TEST_P(Registers, TakeAChangeIntoAllKeyframes)
{
    work(americanized, [&](peer::Mainframe&) {
        constexpr int INSERT = 7, CHANGE = 8;
        type({6, Pad::EDIT});
        look();
        for (const int place : {2, 5, 3}) {
            press(programKey(place));
            type({Pad::AUTO, INSERT});  // shifted
            look();
        }
        type({1});
        look();
        // Source 7 is the change. The shifted CHANGE has to put it into the three keyframes, which
        // had 2, 5 and 3.
        press(programKey(7));
        type({Pad::AUTO, CHANGE});
        look();
        type({Pad::EDIT});
        look();
        // Source 1 on program, so that a lit key 7 can come from the run alone.
        press(programKey(1));
        type({Pad::ENTER});
        look();
        // Looks three times, 60 ticks apart, to catch the run at different moments. An unchanged
        // keyframe would darken key 7.
        for (int i = 0; i < 3; ++i) {
            EXPECT_TRUE(isLit(programKey(7)));
            taskDelay(60);
        }
    });
}

TEST_P(Registers, StayAsTheyWereWhenAnEditIsDiscarded)
{
    work(americanized, [&](peer::Mainframe&) {
        // With this setting EDIT doesn't leave the edit at once but asks whether to save.
        panelState().personal->askEditModeLeaveAMM = 1;
        constexpr int INSERT = 7;
        type({6, Pad::EDIT});
        look();
        type({INSERT, Pad::EDIT});
        EXPECT_EQ(line(), "Enter to save or");
        expectSecondLine("Undo to discard");
        // CLEAR discards here too, though the line names Undo. REG tells that the inserted
        // keyframe wasn't stored.
        type({Pad::CLEAR});
        EXPECT_EQ(line(), "REG   06");
    });
}

TEST_P(Registers, RunWhatWasEditedWhenTheOperatorCuts)
{
    work(americanized, [&](peer::Mainframe&) {
        constexpr int INSERT = 7;
        // Without the question, CUT ends the edit, keeps what was inserted and runs it in one go.
        panelState().personal->askEditModeLeaveAMM = 0;
        type({3, Pad::EDIT});
        look();
        type({INSERT, INSERT});
        EXPECT_TRUE(isOn(Pad::EDIT));
        type({Pad::CUT});
        look();
        EXPECT_FALSE(isOn(Pad::EDIT));
        EXPECT_TRUE(line().starts_with("TL    03")) << line();
    });
}

// The mainframe loads the registers of one memory after the other, and each time it has a new list.
TEST_P(Registers, BearTheNamesThatTheMainframeToldLast)
{
    work(standard, [&](peer::Mainframe& mainframe) {
        // In ticks, and short, so that the second list is announced while the first may still be
        // on its way.
        constexpr int TRANSFER_BEGINS = 10;
        std::string list;
        ASSERT_EQ(io::readWhole("reglst.bin", list), OK);
        // Counted from the end of the file, so the size of what precedes the entries needn't be
        // known.
        const std::size_t first = list.size() - 6 * REGISTERS * sizeof(TRegisterListEntry);
        for (const char* name : {"News", "Weather"}) {
            list[first + offsetof(TRegisterListEntry, registerType)] = SNAPSHOT;
            // Writes the letters without a closing zero. That works in this order, as Weather
            // covers all of News; the other way round Newsher would be left.
            list.replace(first + offsetof(TRegisterListEntry, normName), std::strlen(name), name);
            mainframe.files["reglst.bin"] = list;
            mainframe.tellPanel(mainframe.panelAddresses().front(), MEMORY, CMemo::InitRegisterList, {});
            taskDelay(TRANSFER_BEGINS);
        }
        // The name told last has to win, however the two transfers overlap.
        EXPECT_TRUE(waitFor(2000, [] { return line() == "SNAP  00Weather"; })) << line();
    });
}
