// The operator edits the sequence of a register on the touch screen: as a list, and drawn.
#include "com/model/crossbar.h"
#include "menu/pages/memory/timeline.h"
#include "menu/params/worked_on.h"
#include "menu/runtime/command.h"
#include "panel/areas/auto_delegation.h"
#include "panel/memory/macros.h"
#include "tests/menu/look.h"
#include "tests/menu/pages/running_menu.h"

namespace {

// The fixture runs its stories on the sequence of register 3 in the memory of M/E 1. A test calls
// edit() once to open the list, then insert() and goTo() build the sequence through the menu's own
// functions while hand::touch() presses the buttons. Both helpers end with look(), so what a test
// reads afterwards follows the change. Step indexes count from the start step, which is 0.
class Sequences : public RunningMenu {
protected:
    // Opens the memory of M/E 1 and edits register 3 as a list.
    static void edit()
    {
        workOn(Last::ME, CD_ME1);
        open(MID_EMEM_ME);
        hand::touch(" 3");
        hand::touch("Edit");
        hand::touch("Show\nText");
        hand::touch("Direct\nMode");
    }
    static void insert(StepType type, u32 frames = 0, u16 identity = 0, u8 loops = 0)
    {
        // Fields that aren't set here stay zero. A hold step keeps its frames in duration, other
        // types in holdTime: insert(HOLD_STEP, 50) sets duration, insert(KEYFRAME, 25) sets
        // holdTime.
        SequenceStep step{};
        step.seqObjType = type;
        (type == HOLD_STEP ? step.duration : step.holdTime) = frames;
        step.objectIdentity = identity;
        step.loopCount = loops;
        // The cursor stays with the step it stood on, which moves back by what was inserted.
        // Successive calls therefore line up in the order of the calls.
        insertStep(step, BEFORE);
        look();
    }
    static void setAutoTime(int frames)
    {
        // The tests with known times call this before they insert keyframes: with 50, a new
        // transition lasts 50 frames, and the total in KeepTheirTimesBetweenOtherSteps rests on
        // that.
        CYMParameter({.type = MOT_EMEM, .kw = CMemo::AutoTime, .co = CMemo::INSTANCE, .cd = CD_ME1})
            .SetIntValue(frames);
    }
    static void goTo(int step)
    {
        tellMemory(AC_SET_ABSOLUTE, CMemo::CursorIndex, step, 0);
        look();
    }
};

}  // namespace

TEST_F(Sequences, AreEditedStepByStep)
{
    operate([](peer::Mainframe& mainframe) {
        edit();
        EXPECT_EQ(title(), "ME1 E-Mem - Timeline");
        EXPECT_TRUE(hand::sees("-------- Start --------")) << hand::screen();
        EXPECT_TRUE(hand::sees("--------  End  --------"));
        EXPECT_TRUE(hand::canTouch("Delete\nEnd"));
        // Drops what opening the list has sent, so that the comparison below starts with the first
        // insertion.
        mainframe.takeCommands();
        for (int keyframe = 0; keyframe < 3; ++keyframe)
            hand::touch("Insert\nBefore");
        // The first two bytes are the index of the step, low byte first. It goes 1, 2, 4 because a
        // keyframe after another one brings a transition along: after the second insertion the
        // list is start, keyframe, transition, keyframe, end, and the end has moved to 4.
        EXPECT_EQ(commandsTo(mainframe), "event ME1_MEMO 33: 01 00 01 03 00 00 00 00 00 00\n"
                                         "event ME1_MEMO 33: 02 00 01 03 00 00 00 00 00 00\n"
                                         "event ME1_MEMO 33: 04 00 01 03 00 00 00 00 00 00\n");
        EXPECT_TRUE(hand::sees("KF 3 hold time: 0")) << hand::screen();
        hand::touch("KF 2 hold time");
        // Keyframe 2 is step 3, since keyframe 1 and the transition stand at 1 and 2.
        EXPECT_EQ(commandsTo(mainframe), "set ME1_MEMO 36 = 3\n");
        EXPECT_TRUE(hand::canTouch("Delete\nKeyframe")) << hand::screen();
        EXPECT_LOOK("sequence_text");
        hand::touch("Delete\nKeyframe");
        EXPECT_EQ(commandsTo(mainframe), "event ME1_MEMO 33: 03 00 03\n");
        // The keyframes are numbered by their place, so the former third one is now KF 2.
        EXPECT_FALSE(hand::sees("KF 3"));
    });
}

TEST_F(Sequences, TakeOverAMacro)
{
    constexpr int MACRO = 7, ONE_AND_A_HALF_SECONDS = 15;
    operate([](peer::Mainframe& mainframe) {
        edit();
        CMaKEMemo& macros = *CMaKEMemo::GetInstance();
        macros.ActivateRecorder(MACRO, CMaKEMemo::BEGIN);
        // Between BEGIN and END the macro gets a command for the mainframe, a pause and a command
        // for the panel, one for each kind of step that it has to be turned into.
        macros.Record(MACRO, CYMCommand(AC_SET_ABSOLUTE, {CD_ME1, 1}, 1).put(u32{5}).GetRawCommand());
        macros.InsertPause(MACRO, ONE_AND_A_HALF_SECONDS);
        macros.Record(MACRO, CYMCommand(AC_SET_ABSOLUTE, {CD_PANEL, 1}, 0x34).put(u8{1}).GetRawCommand());
        macros.ActivateRecorder(MACRO, CMaKEMemo::END);
        // An empty macro would insert nothing, and the comparisons below would then fail for a
        // misleading reason.
        ASSERT_GT(macros.GetMacroSize(MACRO), 0);
        mainframe.takeCommands();
        insertMacro(MACRO, BEFORE);
        look();
        EXPECT_EQ(commandsTo(mainframe),
                  "event ME1_MEMO 33: 01 00 01 17 05 45 76 65 6e 74 7f 00 00 01 17 4f 00 0a 00 08 00 27 01 01 01 05 00 "
                  "00 00\n"
                  "event ME1_MEMO 33: 02 00 01 0f 26 00 00 00\n"
                  "event ME1_MEMO 33: 03 00 01 17 05 45 76 65 6e 74 00 00 00 00 00 00 02 07 00 05 00 24 21 01 34 01\n");
        const CMemo& memory = *memoryNow();
        EXPECT_EQ(memory.stepAt(1).seqObjType, COMMAND_STEP);
        // The pause is given in tenths of a second: 15 are 1.5 seconds, or 37.5 frames at 25 a
        // second, rounded up to 38, the 26 in the second command above.
        EXPECT_EQ(describe(memory.stepAt(2)), "Hold 38 frames");
        EXPECT_EQ(memory.stepAt(3).seqObjType, COMMAND_STEP);
        EXPECT_EQ(memory.stepAt(3).destination, 2) << "the panel's own command";
        EXPECT_EQ(memory.stepAt(4).seqObjType, END_STEP);

        constexpr TCmdDestObj CROSSBAR{CD_ME1, 1};
        hand::touch("Insert\nBefore");  // with its keyframe the sequence is kept
        // Neither recording the command nor taking it over may carry it out. The crossbar gets 5
        // when the sequence runs, after the cut below.
        EXPECT_NE(mainframe.unit(CROSSBAR).value(CCrossbar::SetProgram), 5u);
        CYMCommand(AC_EVENT, {CD_ME1, CMemo::INSTANCE}, CMemo::Operation).put(u8{CMemo::CUT}).Send(TO_MAINFRAME);
        EXPECT_TRUE(waitFor(1000, [&] { return mainframe.unit(CROSSBAR).value(CCrossbar::SetProgram) == 5; }));
    });
}

// Whatever lies between two keyframes, their transition stays; and wherever the cursor is set, it is drawn at its step.
TEST_F(Sequences, KeepTheirTimesBetweenOtherSteps)
{
    operate([](peer::Mainframe&) {
        constexpr u8 ONCE = 1, TWICE = 2, THREE_TIMES = 3;
        const auto steps = [] {
            std::string all;
            for (int i = 0; i < memoryNow()->countSteps(); ++i)
                all += std::string(nameOfStep(memoryNow()->stepAt(i).seqObjType)) + ", ";
            return all;
        };
        setAutoTime(50);
        edit();
        // Gives start, keyframe, transition, keyframe, transition, keyframe, end. The 25 frames of
        // hold belong to the second keyframe, at step 3.
        for (const u32 hold : {0, 25, 0})
            insert(KEYFRAME, hold);
        goTo(3);
        insert(GPO_STEP, 0, 1);
        insert(LOOP_BEGIN, 0, 0, THREE_TIMES);
        EXPECT_EQ(steps(), "Start, Keyframe, Traj Lin, Trig GPO, Loop St, Keyframe, Traj Lin, Keyframe, End, ");
        ASSERT_NE(transitionOf(*currentStep()), nullptr);
        // The cursor is on the second keyframe, now step 5. Its transition is found at 2, past the
        // loop begin at 4 and the trigger at 3.
        EXPECT_EQ(transitionOf(*currentStep())->seqObjIndex, 2);
        changeTransition(30);
        look();
        EXPECT_EQ(memoryNow()->stepAt(2).duration, 30u);

        // Both ends of a loop have one count, whichever is changed.
        goTo(8);
        insert(LOOP_END, 0, 0, ONCE);
        insert(KEYFRAME);
        // The end was inserted with ONCE but took over the count of its begin at step 4. Below,
        // the change goes the other way, from the end to the begin.
        EXPECT_EQ(memoryNow()->stepAt(8).loopCount, THREE_TIMES);
        SequenceStep end = memoryNow()->stepAt(8);
        end.loopCount = TWICE;
        changeStep(end, CHANGE_STEP_VALUE);
        look();
        EXPECT_EQ(memoryNow()->stepAt(4).loopCount, TWICE);

        // Steps 2, 6 and 9 are left out because they are the transitions; the start, 0, is left
        // out too.
        for (const int step : {1, 3, 4, 5, 7, 8, 10, 11}) {
            goTo(step);
            const DrawnSequence drawn = drawnSequence();
            EXPECT_EQ(drawn.cursor, drawn.parts[static_cast<std::size_t>(step)].start) << step;
        }
        // A reference, not a copy: the loops below read the cursor time and the mode from it while
        // the sequence runs.
        const TMemoState& state = memoryNow()->record<TMemoState>();
        // Times are counted in fields, two to a frame.
        const auto frames = [](u32 time) { return std::bit_cast<TBinaryTime>(time).Fields() / 2; };
        // 30 frames lead to the loop. Each pass holds 25 and moves for 50, and going back to its
        // begin costs nothing. With the last transition of 50 that makes 30 + 150 + 50 = 230.
        const int whole = 30 + TWICE * (25 + 50) + 50;
        EXPECT_EQ(frames(state.totalTime), whole);

        // It runs as long, to and fro, and goes on from a pause within the loop.
        hand::touch("Save\nRecall");
        hand::touch("Save /\nDiscard");
        hand::touch("Save\nChanges");
        for (const u8 isReverse : {0, 1}) {
            constexpr int TICKS_OF_FRAME = 8, IN_LOOP = 80, PAUSE = 10;
            tellMemory(AC_SET_ABSOLUTE, CMemo::Reverse, isReverse);
            tellMemory(AC_EVENT, CMemo::RecallSnapshot, 3, 0xFE, 0xFF);
            for (int frame = 1; frame < whole; ++frame) {
                taskDelay(TICKS_OF_FRAME);
                // Backwards the time counts down from the total: at frame 80 it is near 150. Both
                // 80 and 150 lie within the loop, which reaches from 30 to 180.
                ASSERT_NEAR(frames(state.cursorTime), isReverse != 0 ? whole - frame : frame, 12) << frame;
                if (frame != IN_LOOP)
                    continue;
                // The same command pauses and resumes. The 200 ticks between are 25 frames that
                // the counter leaves out, so a sequence that ran on would miss the tolerance of
                // 12.
                tellMemory(AC_SET_ABSOLUTE, CMemo::TapeMotion, PAUSE);
                taskDelay(200);
                tellMemory(AC_SET_ABSOLUTE, CMemo::TapeMotion, PAUSE);
            }
            // Allows for the same 12 frames of lag before the sequence must have stopped.
            taskDelay(12 * TICKS_OF_FRAME);
            EXPECT_EQ(state.operationMode, CMemo::STOP);
        }

        // What comes after it on program has no steps.
        hand::touch(" 5");
        hand::touch("Store");
        hand::touch("OK");
        hand::touch("Show\nText");
        EXPECT_EQ(steps(), "Start, End, ");
    });
}

TEST_F(Sequences, AreDrawn)
{
    operate([](peer::Mainframe&) {
        setAutoTime(50);
        edit();
        insert(KEYFRAME);
        insert(KEYFRAME, 25);
        insert(LOOP_BEGIN, 0, 0, 3);
        insert(KEYFRAME);
        insert(KEYFRAME);
        insert(LOOP_END, 0, 0, 3);
        insert(MACRO_STEP, 0, 4);
        insert(GPO_STEP, 0, 1);
        insert(HOLD_STEP, 50);
        insert(KEYFRAME);
        // Puts the cursor on the end of the loop before the view changes, so the drawing is
        // compared with its cursor there.
        hand::touch("Loop end");
        hand::touch("Show\nTimeline");
        EXPECT_TRUE(hand::sees("Steps"));
        EXPECT_LOOK("sequence_timeline");
        open(MID_HOME);
        CAutoDelegation::DelegateToYMenu({CD_ME1, CMemo::INSTANCE, MID_EMEM_SHOW});  // as the keypad does
        look();
        EXPECT_TRUE(hand::sees("Zoom")) << hand::screen();
        hand::touch("Save\nRecall");
        hand::touch("Save /\nDiscard");
        hand::touch("Save\nChanges");
        hand::touch("Define\nMemo");
        hand::touch("Timeline");
        EXPECT_TRUE(hand::canTouch("Cut")) << "the page that was shown last";
        hand::touch(" 3");
        hand::touch("Cut");
        hand::touch("Show\nTimeline");
        EXPECT_EQ(drawnSequence().keyframes, 5);
        const int before = drawnSequence().cursor;
        // The cursor is drawn in frames: 50 frames of 8 ticks must move it by about 50.
        taskDelay(50 * 8);
        EXPECT_NEAR(drawnSequence().cursor, before + 50, 5) << "it moves on with the time";
    });
}
