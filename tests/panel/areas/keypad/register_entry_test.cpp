// The keypad of the memories, held against the table of what each key does in each state.

#include "tests/panel/areas/keypad/keypad_cells.h"

#include "com/core/database.h"
#include "com/system/system.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

#include <algorithm>

namespace {

constexpr TCmdDestObj MEMORY{CD_PP, CMemo::INSTANCE};
constexpr u8 REGISTER = 12;

// The stories press keys on the RegisterEntry itself and not on the panel. A story calls listen()
// first, which also builds the sequence, then bring() to reach a state, and then takeSent() to
// drop what the way there has sent, so that what remains comes from the key under test.
class KeypadCells : public PanelStory {
protected:
    KeypadCells() : PanelStory(31) {}

    // This setting belongs to the whole system and stays until the next call. bring() therefore
    // sets it anew each time, whatever the state before it needed.
    static void layout(Layouts wanted)
    {
        CSystem::GetInstance()->record<TSystemEnvironment>().americanizedTMem = wanted == AMERICANIZED;
    }
    static CMemo& memory() { return *static_cast<CMemo*>(CDataBase::GetInstance()->GetEntry(MEMORY)); }
    static RegisterEntry& entry() { return *registerEntry(MEMORY); }
    // Each key is pressed with the number 1, so DIGIT means the digit 1 and BANK_NUMBER the first
    // bank key. Other numbers need a direct call of press().
    static void type(std::initializer_list<Entry::Key> keys)
    {
        for (const Entry::Key key : keys)
            entry().press(key, 1);
    }

    // Start, keyframe, transition, keyframe, transition, keyframe, loop, end.
    static void makeSequence()
    {
        // The place in this list is the number of the step, and the cursors in the stories refer
        // to it: 1, 3 and 5 are keyframes, 6 is the loop and 7 the end. setMode() states the
        // length of 8 by itself and has to change with the list.
        static constexpr u8 TYPES[] = {START_STEP,  KEYFRAME, LINEAR_STEP, KEYFRAME,
                                       LINEAR_STEP, KEYFRAME, LOOP_BEGIN,  END_STEP};
        u16 number = 0;
        for (const u8 step : TYPES) {
            CCommandSender sender;
            sender.New(AC_ANSWER, MEMORY, CMemo::SequenceObject);
            sender.Append(Stored<u16>(number++));
            sender.Append(u8{0});
            sender.Append(step);
            // What follows the type depends on it, and the order is part of the message: a
            // keyframe's u32 comes before its u16, a transition has the u32 alone, a loop one
            // byte, start and end nothing.
            if (step == KEYFRAME || step == LINEAR_STEP)
                sender.Append(Stored<u32>(25));
            if (step == KEYFRAME)
                sender.Append(Stored<u16>(1));
            if (step == LOOP_BEGIN)
                sender.Append(u8{3});
            // Sent to the panel itself, the answer fills its model as if the mainframe had been
            // asked for the step.
            sender.DoSend(TO_SELF);
        }
        registersOf(MEMORY)[REGISTER].registerType = SNAPSHOT;
        // A second snapshot beside REGISTER, in another bank, for the stories that need one to
        // move to.
        registersOf(MEMORY)[47].registerType = SNAPSHOT;
    }

    // The record is written directly, so the entry has to be told through follow() that the
    // operation has changed. The default cursor 3 is the keyframe in the middle, with steps on
    // both sides.
    static void setMode(u8 mode, s16 cursor = 3)
    {
        TMemoState& state = memory().record<TMemoState>();
        state.operationMode = mode;
        state.numSeqObjects = 8;
        state.seqObjectIndex = cursor;
        entry().follow(CMemo::Operation);
    }

    // By the shortest way. Both layouts share the states, whichever leads there.
    static void bring(Entry::State to, Layouts wanted)
    {
        TMemoState& state = memory().record<TMemoState>();
        state.pgmRegisterIndex = state.prstRegisterIndex = REGISTER;
        state.pgmRegisterType = state.prstRegisterType = SNAPSHOT;
        // A fresh entry forgets typed digits, shift and bank of the state tried before. The layout
        // goes back to STANDARD at the same time, because the keys below are chosen for it unless
        // a case switches.
        entry() = RegisterEntry{};
        layout(STANDARD);
        setMode(CMemo::STOP);
        entry().follow(0);
        // This relies on the order of the states: those from EDITING to LOOP_COUNT and those from
        // LEAVE_CONFIRM on are reached from within an edit. A state added to the enumeration has
        // to go into the right range, or its keys are pressed in the wrong mode.
        const bool isInSequence = (to >= Entry::EDITING && to <= Entry::LOOP_COUNT) || to == Entry::CANCEL_CONFIRM ||
                                  to >= Entry::LEAVE_CONFIRM;
        if (isInSequence)
            setMode(CMemo::EDIT, to == Entry::LOOP_COUNT ? 6 : 3);
        switch (to) {
        case Entry::TYPED:
            type({Entry::DIGIT});
            break;
        case Entry::ASKED:
            type({Entry::DIGIT, Entry::CLEAR});
            break;
        case Entry::CLEAR_CONFIRM:
            type({Entry::CLEAR});
            break;
        case Entry::CLEAR_ASKED:
            type({Entry::DIGIT, Entry::CLEAR, Entry::CLEAR});
            break;
        case Entry::CLEARING:
            type({Entry::CLEAR, Entry::ENTER});
            break;
        case Entry::STORE_CONFIRM:
            type({Entry::STORE});
            break;
        case Entry::STORE_TYPED:
            type({Entry::STORE, Entry::DIGIT});
            break;
        case Entry::STORE_ASKED:
            type({Entry::STORE, Entry::DIGIT, Entry::CLEAR});
            break;
        case Entry::STORING:
            type({Entry::STORE, Entry::ENTER});
            break;
        case Entry::EDIT_CONFIRM:
            type({Entry::EDIT});
            break;
        case Entry::EDIT_TYPED:
            type({Entry::EDIT, Entry::DIGIT});
            break;
        case Entry::EDIT_ASKED:
            type({Entry::EDIT, Entry::DIGIT, Entry::CLEAR});
            break;
        // The insertion begins when a bank key is released after a short press, so press and
        // release are both needed.
        case Entry::STEP:
            entry().press(Entry::BANK_NUMBER, 1);
            entry().release(Entry::BANK_NUMBER, 1);
            break;
        // While a sequence is edited, the digits are functions: 4 opens the hold time, 5 the
        // duration, 6 the type and 8 the loop count of the step.
        case Entry::HOLD_TIME:
            entry().press(Entry::DIGIT, 4);
            break;
        case Entry::STEP_DURATION:
            entry().press(Entry::DIGIT, 5);
            break;
        case Entry::STEP_TYPE:
            entry().press(Entry::DIGIT, 6);
            break;
        case Entry::LOOP_COUNT:
            entry().press(Entry::DIGIT, 8);
            break;
        case Entry::ATL_EDITING:
            setMode(CMemo::ATL);
            break;
        case Entry::MEMORY_SPACE:
            // The first press opens the duration, as in the case below, and the second goes on
            // from there to the free memory.
            type({Entry::TIME, Entry::TIME});
            break;
        case Entry::DURATION:
            type({Entry::TIME});
            break;
        case Entry::CANCEL_CONFIRM:
            type({Entry::UNDO});
            break;
        // In this layout AUTO serves as a shift for the next key, so it has to come before COPY
        // here.
        case Entry::GET:
            layout(AMERICANIZED);
            type({Entry::AUTO, Entry::COPY});
            break;
        case Entry::PUT:
            type({Entry::COPY});
            break;
        case Entry::LEAVE_CONFIRM:
            layout(AMERICANIZED);
            type({Entry::EDIT});
            break;
        case Entry::EFFECT_DURATION:
            layout(AMERICANIZED);
            type({Entry::AUTO});
            entry().press(Entry::DIGIT, 5);
            break;
        // IDLE and EDITING need no key: the modes set above have led there already.
        default:
            break;
        }
        // This comes last because some cases had to switch the layout to get to their state. The
        // key under test is then pressed in the layout that the caller wants.
        layout(wanted);
    }

    // What the mainframe hears of the memory. It does nothing of it, so no answer changes the state.
    void listen(peer::Mainframe& mainframe)
    {
        // Returning true for each of these keywords keeps the mainframe from acting on them. The
        // name of the argument class and the keyword make the text that the tables compare, such
        // as "set22", with a blank between two messages. Requests for steps are left out, since
        // they aren't what a key orders.
        for (int kw = 1; kw < 80; ++kw)
            mainframe.on(MEMORY, static_cast<u8>(kw), [this](const CVideoObjectMsg& msg) {
                static constexpr const char* HOW[] = {"", "set", "step", "read", "", "", "", "event"};
                if (msg.kw != CMemo::SeqObjectRequest)
                    sent += (sent.empty() ? "" : " ") + (HOW[msg.argumentClass] + std::to_string(msg.kw));
                return true;
            });
        panelState().personal->askEditModeLeaveAMM = 1;
        makeSequence();
    }
    // The delay gives the messages time to arrive, and taking them empties the text. The stories
    // also call this just to throw away what came before.
    std::string takeSent()
    {
        taskDelay(3);
        return std::exchange(sent, {});
    }

    std::string sent;
};

}  // namespace

TEST_F(KeypadCells, DoWhatTheTableSays)
{
    static constexpr std::pair<Entry::Key, Layouts> KEYS[] = {
        {Entry::DIGIT, BOTH}, {Entry::CLEAR, BOTH},    {Entry::ENTER, BOTH}, {Entry::STORE, BOTH},
        {Entry::EDIT, BOTH},  {Entry::UNDO, STANDARD}, {Entry::TIME, BOTH},  {Entry::COPY, AMERICANIZED},
        {Entry::CUT, BOTH},   {Entry::AUTO, STANDARD}, {Entry::BANK, BOTH},  {Entry::BANK_NUMBER, BOTH},
    };
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        int tried = 0;
        for (const auto& [key, layouts] : KEYS)
            for (const Layouts layout : {STANDARD, AMERICANIZED})
                for (int number = 0; number < Entry::STATES && (layouts & layout) != 0; ++number) {
                    const auto state = static_cast<Entry::State>(number);
                    if (key == Entry::DIGIT && state == Entry::EDITING)
                        continue;  // has a table of its own
                    // The table lists only what a key changes. Where it has no cell, the key must
                    // leave the state as it is and send nothing, and that is checked as well.
                    const auto found = std::ranges::find_if(CELLS, [&](const KeypadCell& cell) {
                        return cell.key == key && cell.state == state && (cell.layouts & layout) != 0;
                    });
                    const bool isListed = found != std::end(CELLS);
                    SCOPED_TRACE("key " + std::to_string(key) + ", layout " + std::to_string(layout) + ", state " +
                                 std::to_string(number));
                    bring(state, layout);
                    takeSent();
                    // Had bring() ended in another state, the checks below would be about the
                    // wrong cell, so the story stops here.
                    ASSERT_EQ(entry().state(), state);
                    entry().press(key, 1);
                    EXPECT_EQ(entry().state(), isListed ? found->next : state);
                    EXPECT_EQ(takeSent(), isListed ? found->sent : "");
                    ++tried;
                }
        // Nine keys are tried in both layouts and three in one, which makes 21 rounds over the
        // states. The digit is skipped in EDITING once for each layout, hence the 2. The count
        // guards against a loop that tries too little.
        EXPECT_EQ(tried, 21 * Entry::STATES - 2);
    });
}

TEST_F(KeypadCells, EditASequenceAsTheTableSays)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        for (const auto& [digit, layout, isShifted, next, commands] : EDIT_CELLS) {
            SCOPED_TRACE("digit " + std::to_string(digit) + ", layout " + std::to_string(layout) +
                         (isShifted ? ", shifted" : ""));
            bring(Entry::EDITING, layout);
            // AUTO shifts the digit that follows. Whatever it sends itself is dropped together
            // with the messages of bring().
            if (isShifted)
                type({Entry::AUTO});
            takeSent();
            entry().press(Entry::DIGIT, digit);
            EXPECT_EQ(entry().state(), next);
            EXPECT_EQ(takeSent(), commands);
        }
    });
}

TEST_F(KeypadCells, InsertASnapshotOfTheBankThatIsOn)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::IDLE, STANDARD);
        entry().press(Entry::BANK_NUMBER, 4);
        // Bank 4 is on and the preset register is 45, which is no snapshot. The next one in this
        // bank is 47; the snapshot 12 lies outside it and must not be offered.
        memory().record<TMemoState>().prstRegisterIndex = 45;
        setMode(CMemo::EDIT);
        const auto chooseNext = [] {
            entry().press(Entry::BANK_NUMBER, 1);
            entry().release(Entry::BANK_NUMBER, 1);
            return entry().line(0);
        };
        EXPECT_EQ(chooseNext(), "INS SN    47");
        EXPECT_EQ(chooseNext(), "INS SN    47") << "there is no other one";
        entry().press(Entry::DIGIT, 3);
        // The 47 was chosen, not typed, so the 3 doesn't count on from it. The same holds for the
        // 5 further down, after the bank key has been used again.
        EXPECT_EQ(entry().line(0), "INS SN    03") << "a digit begins a new number";
        EXPECT_EQ(chooseNext(), "INS SN    47");
        entry().press(Entry::DIGIT, 5);
        EXPECT_EQ(entry().line(0), "INS SN    05");
    });
}

// Whether an effect dissolves can be changed while it is edited.
TEST_F(KeypadCells, TakeAShiftedCutInEachState)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        // One state with nothing open, one inside a sequence and one with a value being entered:
        // the shifted key has to work in each without leaving it, and to use up its shift.
        for (const Entry::State state : {Entry::IDLE, Entry::EDITING, Entry::HOLD_TIME}) {
            bring(state, AMERICANIZED);
            takeSent();
            type({Entry::AUTO, Entry::CUT});
            EXPECT_EQ(takeSent(), "set52");
            EXPECT_EQ(entry().state(), state);
            EXPECT_FALSE(entry().isShifted());
        }
    });
}

// The operator may try once more, and then means the same one.
TEST_F(KeypadCells, KeepTheRegisterWhileItIsStoredOrCleared)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        for (const Entry::State state : {Entry::STORING, Entry::CLEARING}) {
            bring(state, STANDARD);
            // The program register moves to 47, and setMode() lets the entry know. Outside of
            // storing and clearing the entry may follow such a move; here it has to stay at 12.
            memory().record<TMemoState>().pgmRegisterIndex = 47;
            setMode(CMemo::CUT);
            EXPECT_EQ(entry().current(), REGISTER);
        }
    });
}

// Only presses of Enter and Edit tell what a short press is.
TEST_F(KeypadCells, InsertNothingWithABankThatWasHeldLong)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::EDITING, STANDARD);
        // The same press, released at once, would lead to STEP, as bring() uses it. After so long
        // a hold the release must leave the edit as it was.
        for (const int ticks : {900, 1000}) {
            entry().press(Entry::BANK_NUMBER, 1);
            taskDelay(ticks);
            entry().release(Entry::BANK_NUMBER, 1);
            EXPECT_EQ(entry().state(), Entry::EDITING);
        }
    });
}

// The digits of its value are no functions of the sequence.
TEST_F(KeypadCells, TakeTheValueOfAStepThatIsNotThereYet)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        for (const int digit : {4, 5, 6}) {
            bring(Entry::EDITING, STANDARD);
            setMode(CMemo::EDIT, 7);  // at the end
            takeSent();
            // The first digit opens the value and the other four belong to it. Four digits
            // complete a time, which closes by itself, while the type of a step waits for Enter.
            for (const int each : {digit, 0, 0, 2, 5})
                entry().press(Entry::DIGIT, each);
            if (digit == 6)
                type({Entry::ENTER});
            EXPECT_EQ(entry().state(), Entry::EDITING) << digit;
            EXPECT_EQ(takeSent(), "") << digit;
        }
    });
}

// Another panel may have moved the cursor before this one was switched on.
TEST_F(KeypadCells, AskForTheStepsAroundTheCursorOfAnEditThatGoesOn)
{
    work([&](peer::Mainframe& mainframe) {
        // No step has this number, so a request that never came can't pass for one that begins at
        // 0.
        int first = -1;
        mainframe.on(MEMORY, CMemo::SeqObjectRequest, [&](const CVideoObjectMsg& msg) {
            Reader data(msg.data);
            data.take<u16>();  // how many
            first = data.take<u16>();
            return true;
        });
        // The request begins two steps before the cursor, but not before the start: 6 - 2 = 4,
        // while 1 - 2 is raised to 0.
        for (const auto& [cursor, expected] : {std::pair(1, 0), std::pair(6, 4)}) {
            entry() = RegisterEntry{};
            TMemoState& state = memory().record<TMemoState>();
            state.operationMode = CMemo::EDIT;
            state.seqObjectIndex = static_cast<s16>(cursor);
            entry().follow(0);
            taskDelay(3);
            EXPECT_EQ(first, expected);
        }
    });
}

TEST_F(KeypadCells, GoOnWithAValueWhenTheMainframeTellsAgainThatItEdits)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        for (const Entry::Key key : {Entry::DIGIT, Entry::TIME}) {
            bring(Entry::EDITING, STANDARD);
            entry().press(key, 4);
            const Entry::State opened = entry().state();
            setMode(CMemo::EDIT);
            EXPECT_EQ(entry().state(), opened);
            // Without this the story would also pass if the key had opened nothing at all.
            EXPECT_NE(entry().state(), Entry::EDITING);
        }
    });
}

TEST_F(KeypadCells, BeginANewNumberAfterAnEdit)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::STEP, STANDARD);
        // Undo leaves the insertion and the mode then leaves the edit. After that 1 begins a
        // number, 2 makes it 12, and a third digit doesn't fit, so 3 begins the next one.
        type({Entry::UNDO});
        setMode(CMemo::STOP);
        std::string registers;
        for (const int digit : {1, 2, 3}) {
            entry().press(Entry::DIGIT, digit);
            registers += std::to_string(entry().current()) + ' ';
        }
        EXPECT_EQ(registers, "1 12 3 ");
    });
}

TEST_F(KeypadCells, GoOnWithANumberAfterAnUndoneQuestion)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::IDLE, STANDARD);
        type({Entry::STORE});
        entry().press(Entry::DIGIT, 4);
        type({Entry::UNDO});
        entry().press(Entry::DIGIT, 9);
        // Undo takes back the question but not the digit typed in it: 4 * 10 + 9 = 49.
        EXPECT_EQ(entry().current(), 49);
    });
}

// The mainframe says nothing yet.
TEST_F(KeypadCells, TakeTwoQuickKeysAsTwoSteps)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        TMemoState& state = memory().record<TMemoState>();
        bring(Entry::IDLE, STANDARD);
        setMode(CMemo::CUT);
        // The sequence waits, and the first Enter lets it go on. No newer wait has been reported
        // when the second one comes, so that one sends nothing.
        state.waitStatus = state.waitForWhat = 1;
        type({Entry::ENTER, Entry::ENTER});
        EXPECT_EQ(takeSent(), "set22") << "nobody has seen another wait yet";

        constexpr int PREVIOUS = 1, NEXT = 3;
        // The entry has to move the cursor in the record itself, as the answer isn't there when
        // the second press comes. Two presses of PREVIOUS thus lead from the keyframe 5 past 3 to
        // 1, instead of counting from 5 twice.
        for (const auto& [digit, reached] : {std::pair{NEXT, 5}, {PREVIOUS, 1}}) {
            bring(Entry::EDITING, STANDARD);
            setMode(CMemo::EDIT, digit == NEXT ? 3 : 5);
            for (int i = 0; i < 2; ++i)
                entry().press(Entry::DIGIT, digit);
            EXPECT_EQ(state.seqObjectIndex, reached);
        }
    });
}

TEST_F(KeypadCells, EndAnOpenDurationWithAnEdit)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::DURATION, AMERICANIZED);
        // Edit is pressed with a digit already typed into the duration. When the mainframe then
        // reports the edit, the duration must be gone, unlike a value opened within the edit,
        // which stays open at such a report.
        type({Entry::DIGIT, Entry::EDIT});
        setMode(CMemo::EDIT);
        EXPECT_EQ(entry().state(), Entry::EDITING);
        type({Entry::AUTO, Entry::COPY});
        EXPECT_FALSE(entry().isShifted()) << "it would have copied a register";
    });
}

// Only the register itself waits, not the one that it is copied to.
TEST_F(KeypadCells, NameTheRegisterOfACopyWhileASequenceWaits)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::IDLE, AMERICANIZED);
        setMode(CMemo::CUT);
        memory().record<TMemoState>().waitStatus = 1;
        EXPECT_EQ(entry().line(0), "SNAP 12Wait");
        type({Entry::COPY});
        EXPECT_EQ(entry().line(0), "SNAP  12");
    });
}

TEST_F(KeypadCells, ShowTheFreeMemoryUntilRelocateToo)
{
    work([&](peer::Mainframe& mainframe) {
        listen(mainframe);
        bring(Entry::MEMORY_SPACE, STANDARD);
        entry().relocate();
        EXPECT_EQ(entry().state(), Entry::IDLE);
    });
}
