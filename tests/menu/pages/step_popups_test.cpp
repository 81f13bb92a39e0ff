// What the operator makes of a sequence with the popups below it.
#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/system/system.h"
#include "com/tally/gpo.h"
#include "menu/params/worked_on.h"
#include "panel/memory/macros.h"
#include "tests/menu/look.h"
#include "tests/menu/pages/running_menu.h"
#include "tests/ticks.h"

#include <sstream>

namespace {

// The commands to this memory are those listed as ME1_MEMO in the expected texts.
constexpr TCmdDestObj MEMORY{CD_ME1, CMemo::INSTANCE};

// The tests open a register with edit(), put the cursor on a step with goTo() and press their way
// through the popups with through(). What the menu sent is then taken with changes() and compared
// as text. Because taking also empties the list, a call whose result is ignored marks where the
// next comparison begins.
class StepPopups : public RunningMenu {
protected:
    // The texts are touched in the given order, and each has to be on the screen when its turn
    // comes; digits are keys of the number pad.
    static void through(std::initializer_list<const char*> texts)
    {
        for (const char* const text : texts)
            hand::touch(text);
    }
    // Begins with the sequence of an empty register.
    static void edit()
    {
        workOn(Last::ME, CD_ME1);
        workOn(Last::MEMORY, CMemo::INSTANCE);
        open(MID_EMEM_SAVE_RECALL);
        through({" 3", "Edit", "Show\nText"});
    }
    static void goTo(peer::Mainframe& mainframe, u16 step)
    {
        // The cursor is moved at the mainframe and not by a touch, so the menu learns of it as it
        // would if somebody else had moved it.
        mainframe.set(MEMORY, CMemo::CursorIndex, step);
        taskDelay(SECOND / 2 + 20);  // a popup for the other step closes by itself, and he sees what lies below
    }
    // What the memory was told since, without questions.
    static std::string changes(peer::Mainframe& mainframe)
    {
        // Nearly all changes to a sequence begin with this, so it is cut off: "event ME1_MEMO 33:
        // 01 00 01 0e" becomes "01 00 01 0e". Other lines, such as those beginning with "set
        // ME1_MEMO", stay whole.
        constexpr std::string_view STEP = "event ME1_MEMO 33: ";
        std::istringstream all(commandsTo(mainframe));
        std::string changes;
        // Several commands are joined by " | ", and the result is empty if there were none, which
        // is how a test states that nothing may be sent.
        for (std::string line; std::getline(all, line);)
            changes += (changes.empty() ? "" : " | ") + (line.starts_with(STEP) ? line.substr(STEP.size()) : line);
        return changes;
    }

    // One way through the popups and what changes() must return after it.
    struct Case {
        // An initializer_list doesn't own its elements. The tables of cases are static constexpr,
        // so the lists within them last as long as the tables.
        std::initializer_list<const char*> touches;
        const char* command;
    };
    static void insertEach(peer::Mainframe& mainframe, std::initializer_list<Case> cases)
    {
        for (const auto& [touches, command] : cases) {
            // Whatever the case before has inserted, the next one starts at step 1 again. That is
            // why the expected commands begin with 01 00.
            goTo(mainframe, 1);
            // Drops what moving the cursor has caused.
            changes(mainframe);
            hand::touch("Insert\nMisc");
            through(touches);
            // The last touch names the case in a failure, so a case needs at least one touch.
            EXPECT_EQ(changes(mainframe), command) << *(touches.end() - 1) << "\n" << hand::screen();
        }
    }
};

}  // namespace

// The snapshot begins a sequence that starts a player, waits for the operator and goes on to a keyframe.
TEST_F(StepPopups, MakeASequenceOfASnapshot)
{
    operate([](peer::Mainframe&) {
        workOn(Last::ME, CD_ME1);
        workOn(Last::MEMORY, CMemo::INSTANCE);
        open(MID_EMEM_SAVE_RECALL);
        // Stores register 7 first, so that the snapshot step inserted below has something to
        // recall.
        through({" 7", "Store", "OK"});
        edit();
        hand::touch("Insert\nMisc");
        EXPECT_LOOK("insert_step");
        through({"Snapsht", "7", "OK", "Insert\nMisc", "Trigger", "Media\nPlayer", "MP 1"});
        EXPECT_LOOK("insert_trigger");
        through({"Play", "Insert\nMisc", "Wait", "User\n(Pause)"});
        // Each keyframe goes in before the end, after the steps that are there already, so the
        // order of the touches is the order in which the sequence runs.
        through({"Insert\nMisc", "Current\nKeyframe", "Insert\nMisc", "Current\nKeyframe", "Insert\nMisc",
                 "Current\nKeyframe"});
        for (const char* const line : {"Recall snapshot 7", "Trigger MP 1 Play", "Wait for User Continue", "KF 3 "})
            EXPECT_TRUE(hand::sees(line)) << line << " isn't in\n" << hand::screen();
        // Selects keyframe 2 in the list first, because the popups work on the step at the cursor.
        through({"KF 2 ", "Duration\nMisc", "Keyfrm\nDuration", "5", "0", "OK"});
        EXPECT_TRUE(hand::sees("KF 2 hold time: 0 trans time: 50")) << hand::screen();
        through({"KF 3 ", "Edit\nMisc", "Delete\nKeyframe"});
        EXPECT_FALSE(hand::sees("KF 3 ")) << hand::screen();

        through({"Save\nRecall", "Save /\nDiscard", "Save\nChanges", "Cut"});
        // Gives the sequence time to get past the snapshot and the trigger to the wait, where it
        // stays until Resume is touched.
        taskDelay(100);
        const CVideoObject* const player = CDataBase::GetInstance()->GetEntryVideoObject({CD_RECORDER, 1});
        constexpr int PLAYS = 1;
        EXPECT_EQ(player->value(CVqVtrDev::TapeMotion), PLAYS);
        EXPECT_TRUE(hand::sees("Resume")) << "it waits for the operator, but shows\n" << hand::screen();
        hand::touch("Resume");
        // The 50 frames set for keyframe 2 take 400 ticks at 8 ticks a frame, so 600 are enough to
        // reach the end.
        taskDelay(600);
        EXPECT_TRUE(hand::sees("Cut")) << "the sequence has ended: " << hand::screen();
    });
}

// The contacts that the operator chose are those that the mainframe closes and waits for.
TEST_F(StepPopups, MeanTheContactsThatAreNamed)
{
    operate([](peer::Mainframe&) {
        edit();
        // The wait of 50 frames stands before the trigger, so the output closes about 400 ticks
        // after the cut, when the loop below is already looking.
        through({"Insert\nMisc", "Current\nKeyframe", "Insert\nMisc", "Wait", "Number\nof frames", "5", "0", "OK"});
        through({"Insert\nMisc", "Trigger", "GPO", "GPO 3", "OK"});
        through({"Insert\nMisc", "Wait", "GPI", "GPI 2", "OK"});
        through({"Save\nRecall", "Save /\nDiscard", "Save\nChanges", "Cut"});
        constexpr u8 OUTPUTS = 8;
        int closed = 0;
        // Looks at all eight outputs in each tick, so that a short closure is noticed too, and
        // gives up after 800 ticks. If none closes, closed stays 0 and the comparison with 3
        // fails.
        for (int tick = 0; closed == 0 && tick < 800; ++tick, taskDelay(1))
            for (u8 number = 1; number <= OUTPUTS; ++number) {
                const CGPO* const output = CDataBase::GetInstance()->GetEntry({CD_GPO, number});
                closed = output->record<TGPO>().status != 0 ? number : closed;
            }
        EXPECT_EQ(closed, 3) << hand::screen();
        look();
        const CMemo* const memory = CDataBase::GetInstance()->GetEntry(MEMORY);
        // Past the trigger the sequence stands at its last wait. The memory counts the contacts
        // from one, as the buttons do.
        EXPECT_EQ(memory->record<TMemoState>().waitGpi, 2);
    });
}

// An expected command has the index of the step, low byte first, then what is to be done (01
// inserts before it), the type of the step and the values of this type.
TEST_F(StepPopups, InsertEachTypeOfStep)
{
    // Numbers of frames are binary, 50 being 32, but times are sent as the digits typed: 12 34 56
    // 07. A speed has its digits around 50000000 in hundredths of a percent: 12.5 gives 50001250
    // and -12.7 gives 49998730. A loop count of 300 doesn't fit in its byte and becomes ff, while
    // a loop begin without a number gets 2.
    static constexpr auto CASES = {
        Case{{"Current\nKeyframe"}, "01 00 01 03 00 00 00 00 00 00"},
        Case{{"Snapsht", "7", "OK"}, "01 00 01 04 00 00 00 00 07 00"},
        Case{{"Snapsht", "1", "0", "0", "OK"}, ""},  // there are only 99
        Case{{"Timeline", "4", "OK"}, "01 00 01 05 00 00 00 00 04 00"},
        Case{{"Wait", "GPI", "GPI 2", "OK"}, "01 00 01 0d 02 00"},
        Case{{"Wait", "User\n(Pause)"}, "01 00 01 0e"},
        Case{{"Wait", "Time of\nDay", "1", "2", "3", "4", "5", "6", "0", "7", "OK"}, "01 00 01 10 12 34 56 07"},
        Case{{"Wait", "Number\nof frames", "5", "0", "OK"}, "01 00 01 0f 32 00 00 00"},
        Case{{"Loop", "Begin", "OK"}, "01 00 01 06 02"},
        Case{{"Loop", "End", "3", "0", "0", "OK"}, "01 00 01 07 ff"},
        Case{{"Trigger", "GPO", "GPO 3", "OK"}, "01 00 01 0c 03 00"},
        Case{{"Trigger", "DPM", "DPM ME1", "Fast\nForward"}, "01 00 01 13 03 00 00 00 99 99 99 99 01 a0"},
        Case{{"Trigger", "Extern.\nDVE", "DVE 1", "Rewind"}, "01 00 01 13 03 00 00 00 00 00 00 00 13 01"},
        Case{{"Trigger", "RAM\nRecorder", "RAM Rec\nChan 6", "Rec"}, "01 00 01 13 11 00 00 00 00 00 00 00 1d 15"},
        Case{{"Trigger", "Media\nPlayer", "MP 2", "Go To", "1", "0", "0", "0", "0", "0", "0", "OK"},
             "01 00 01 13 06 00 00 00 01 00 00 00 1d 02"},
        Case{{"Trigger", "Media\nPlayer", "MP 1", "Variable", "1", "2", ".", "5", "OK"},
             "01 00 01 13 02 00 00 00 50 00 12 50 1d 01"},
        Case{{"Trigger", "Media\nPlayer", "MP 1", "Variable", "1", "2", ".", "7", "+/-", "OK"},
             "01 00 01 13 02 00 00 00 49 99 87 30 1d 01"},
        Case{{"Trigger", "PBus", "Register", "2", "Modify", "OK"}, "01 00 01 16 04 00 00 00 01 00 00"},
        Case{{"Trigger", "Macro", "04 - MK04", "OK"}, "01 00 01 15 03 00"},
        Case{{"Trigger", "Macro", "Cancel"}, ""},
    };
    operate([](peer::Mainframe& mainframe) {
        // The recorder runs on macro 3 while edit() works, so that there is a macro to choose. The
        // list counts from one and shows it as 04, whereas the command carries 03 00.
        CMaKEMemo::GetInstance()->ActivateRecorder(3, CMaKEMemo::BEGIN);
        edit();
        CMaKEMemo::GetInstance()->ActivateRecorder(3, CMaKEMemo::END);
        insertEach(mainframe, CASES);
    });
}

TEST_F(StepPopups, ChangeTheStepAtTheCursor)
{
    // A case with the step that the cursor has to be on before its touches.
    struct Change {
        u16 step;
        Case change;
    };
    // The cases run one after another on the same sequence, so each finds what those before have
    // changed, and the delete stands last because it shifts the steps after it. The path chosen at
    // keyframe step 3 goes to the transition before it, step 2. The effect duration of 1200 is
    // sent as the digits of a time, 00 00 12 00, but the 25 frames after it in binary, as 19. A
    // speed left untyped is 100 %, 50 01 00 00.
    static constexpr auto CASES = {
        Change{1, {{"Modify\nMisc", "Modify\nKeyframe"}, "01 00 02 03 00 00 00 00 01 00"}},
        Change{5, {{"Modify\nMisc", "Modify\nSnapshot", "9", "OK"}, "05 00 04 04 00 00 00 00 09 00"}},
        Change{7, {{"Modify\nMisc", "Modify\nLoop St", "5", "OK"}, "07 00 04 06 05"}},
        Change{6,
               {{"Modify\nMisc", "Modify\nTrig TMC", "Media\nPlayer", "MP 3", "Play"},
                "06 00 04 13 01 00 00 00 00 00 00 00 1d 03"}},
        // What a motion of another kind had is no time and no speed.
        Change{6,
               {{"Modify\nMisc", "Modify\nTrig TMC", "Media\nPlayer", "MP 3", "Variable", "OK"},
                "06 00 04 13 02 00 00 00 50 01 00 00 1d 03"}},
        Change{6,
               {{"Modify\nMisc", "Modify\nTrig TMC", "Media\nPlayer", "MP 3", "Go To", "OK"},
                "06 00 04 13 06 00 00 00 00 00 00 00 1d 03"}},
        Change{3, {{"Modify\nMisc", "Modify\nPath", "S-Linear"}, "02 00 04 0a 00 00 00 00"}},
        Change{3, {{"Duration\nMisc", "Keyfrm\nDuration", "5", "0", "OK"}, "03 00 04 08 32 00 00 00"}},
        Change{3, {{"Duration\nMisc", "Hold\nTime", "8", "OK"}, "03 00 02 03 08 00 00 00 02 00"}},
        Change{7, {{"Duration\nMisc", "Hold\nTime"}, ""}},  // a loop has none
        Change{7, {{"Duration\nMisc", "Effect\nDuration", "1", "2", "0", "0", "OK"}, "set ME1_MEMO 53 = 00 00 12 00"}},
        Change{7, {{"Duration\nMisc", "Eff Dis\nDuration", "2", "5", "OK"}, "01 00 04 08 19 00 00 00"}},
        Change{3,
               {{"Modify\nMisc", "Modify\nAll", "Trans\nDuration", "2", "5", "OK"},
                "event ME1_MEMO 7: ff 01 05 ff ff 19 00 ff ff 00 00 ff ff ff"}},
        Change{3,
               {{"Modify\nMisc", "Modify\nAll", "Keyframe\nParams", "Analog\nrelative", "All\nsel", "Close"},
                "event ME1_MEMO 7: ff 03 04 ff ff ff ff ff ff 00 00 ff ff ff | "
                "event ME1_MEMO 7: ff 03 01 ff ff ff ff ff ff 00 00 ff ff ff"}},
        Change{3, {{"Edit\nMisc", "Copy"}, "set ME1_MEMO 33 = ff ff 05 00 | set ME1_MEMO 33 = 03 00 06 00"}},
        Change{3, {{"Edit\nMisc", "Paste"}, "set ME1_MEMO 33 = 03 00 07 00"}},
        Change{2, {{"Edit\nMisc", "Delete\nKeyframe"}, "02 00 03"}},
    };
    operate([](peer::Mainframe& mainframe) {
        edit();
        // Each step is inserted at index 1 and pushes the others back, so the list is written from
        // last to first. The result has keyframes at 1 and 3, the snapshot at 5, the trigger at 6
        // and the loop begin at 7, the indexes that the cases use.
        const std::initializer_list<const char*> STEPS[]{{"Loop", "Begin", "OK"},
                                                         {"Trigger", "Media\nPlayer", "MP 2", "Cue In"},
                                                         {"Snapsht", "7", "OK"},
                                                         {"Current\nKeyframe"},
                                                         {"Current\nKeyframe"}};
        for (const auto& step : STEPS) {
            goTo(mainframe, 1);
            hand::touch("Insert\nMisc");
            through(step);
        }
        for (const auto& [step, change] : CASES) {
            goTo(mainframe, step);
            // Moving the cursor isn't part of the case, so what was sent until now is dropped.
            changes(mainframe);
            through(change.touches);
            EXPECT_EQ(changes(mainframe), change.command) << *(change.touches.end() - 1) << "\n" << hand::screen();
        }
    });
}

// Covers the way back: the list has to show a time and a speed as they were typed, although both
// are sent in packed form. The sign key may follow the digits, so 5, 0 and +/- mean -50.
TEST_F(StepPopups, ListWhatWasTyped)
{
    operate([](peer::Mainframe&) {
        edit();
        through({"Insert\nMisc", "Wait", "Time of\nDay", "1", "2", "3", "4", "5", "6", "0", "7", "OK"});
        through({"Insert\nMisc", "Trigger", "Media\nPlayer", "MP 1", "Variable", "5", "0", "+/-", "OK"});
        EXPECT_TRUE(hand::sees("Wait for time of day 12:34:56:07")) << hand::screen();
        EXPECT_TRUE(hand::sees("Trigger MP 1 Var Speed -50 %")) << hand::screen();
    });
}

TEST_F(StepPopups, AskForTheStepThatTheOperatorSees)
{
    operate([](peer::Mainframe& mainframe) {
        edit();
        // The list is now start, snapshot, end, which makes step 1 the snapshot and step 2 the end
        // in what follows.
        through({"Insert\nMisc", "Snapsht", "7", "OK"});
        goTo(mainframe, 1);
        hand::touch("Modify\nMisc");
        EXPECT_TRUE(hand::sees("Modify\nSnapshot")) << hand::screen();
        goTo(mainframe, 2);
        EXPECT_FALSE(hand::sees("Modify\nAll")) << "the choices were those of another step";
        hand::touch("Modify\nMisc");
        EXPECT_TRUE(hand::sees("Modify\nEnd")) << hand::screen();
        // The end has no transition, so there is no path to choose for it.
        EXPECT_FALSE(hand::canTouch("Modify\nPath"));
        hand::touch("Cancel");
        goTo(mainframe, 1);
        // The 8 is typed but not confirmed when the cursor moves on. The number pad has to close
        // with the step it was opened for.
        through({"Modify\nMisc", "Modify\nSnapshot", "8"});
        goTo(mainframe, 2);
        EXPECT_FALSE(hand::sees("OK")) << "the number was for another step";
        goTo(mainframe, 1);
        // From here to the comparison with "" popups are just opened and cancelled, and that may
        // send nothing.
        changes(mainframe);
        hand::touch("Insert\nMisc");
        hand::touch("Wait");
        hand::touch("Cancel");
        hand::touch("Insert\nMisc");
        EXPECT_TRUE(hand::sees("Snapsht")) << "each press begins anew";
        hand::touch("Cancel");
        EXPECT_EQ(changes(mainframe), "");

        // Discards the edits and locks register 0. The list can still be shown for a locked
        // register, but none of the four popups may be opened.
        through({"Save\nRecall", "Save /\nDiscard", "Discard\nChanges", " 0", "Lock\nRegister", "Show\nText"});
        for (const char* const popup : {"Modify\nMisc", "Insert\nMisc", "Edit\nMisc", "Duration\nMisc"})
            EXPECT_FALSE(hand::canTouch(popup)) << popup;
    });
}

TEST_F(StepPopups, AskWhereAStepGoesInTheAmericanizedWay)
{
    // With this setting a further popup asks for the place: After and Next KF send 08, Before and
    // This KF send 01. A wait for the user is inserted without the question, and cancelling the
    // question inserts nothing.
    static constexpr auto CASES = {
        Case{{"Current\nKeyframe", "After"}, "01 00 08 03 00 00 00 00 00 00"},
        Case{{"Snapsht", "7", "OK", "Before"}, "01 00 01 04 00 00 00 00 07 00"},
        Case{{"Trigger", "GPO", "GPO 3", "OK", "Next KF"}, "01 00 08 0c 03 00"},
        Case{{"Trigger", "DPM", "DPM PP", "Play", "This KF"}, "01 00 01 13 01 00 00 00 00 00 00 00 00 a0"},
        Case{{"Wait", "User\n(Pause)"}, "01 00 01 0e"},
        Case{{"Current\nKeyframe", "Cancel"}, ""},
    };
    operate([](peer::Mainframe& mainframe) {
        // Switched on before the page opens, so the menu knows of it when the first step is
        // inserted.
        mainframe.set({CD_SYSTEM, 1}, CSystem::SetAmericanizedTMem, u8{1});
        edit();
        insertEach(mainframe, CASES);
        // The last case was cancelled, so the cursor is still on step 1, the 01 00 of this
        // command.
        through({"Edit\nMisc", "Paste\nAfter"});
        EXPECT_EQ(changes(mainframe), "set ME1_MEMO 33 = 01 00 09 00");
    });
}
