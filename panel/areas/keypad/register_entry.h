// What an operator does with the registers of an effects memory on a keypad: he types a number, recalls, stores, clears,
// copies, and enters durations. The keypads that show the same memory work on the same entry.
//
// An entry is always in one state, and a table says what each key does in it. Lamps and lines are read from the state
// and from the memory. The mainframe ends what was asked of it: a register is stored when the list of registers says so,
// and when it doesn't within a second, the operator is asked again.

#pragma once

#include "com/memory/memory.h"
#include "com/messages/command.h"
#include "panel/areas/keypad/entry.h"

template <class Entry>
struct KeypadStep;

class RegisterEntry final : public KeypadEntry {
public:
    // clang-format off
    enum State : u8 {
        IDLE, TYPED, ASKED,                        // a register to be recalled
        CLEAR_CONFIRM, CLEAR_ASKED, CLEARING,
        STORE_CONFIRM, STORE_TYPED, STORE_ASKED, STORING,
        EDIT_CONFIRM, EDIT_TYPED, EDIT_ASKED, EDITING, STEP, HOLD_TIME, STEP_DURATION, STEP_TYPE, LOOP_COUNT, ATL_EDITING,
        MEMORY_SPACE, DURATION, CANCEL_CONFIRM,
        GET, PUT,                                  // copies from another register, and to one
        LEAVE_CONFIRM, EFFECT_DURATION,
        STATES
    };
    enum Key : u8 { DIGIT, BANK_DIGIT, CLEAR, ENTER, STORE, EDIT, BANK, BANK_NUMBER, UNDO, COPY, CUT, AUTO, TIME };
    // clang-format on

    void press(Key key, int number = 0);    // a digit, or the number of a bank
    void release(Key key, int number = 0);  // of Enter, Edit, Bank and the banks

    std::string about() const override;
    void end() override;

    // --- keys that do the same in each state ---

    void relocate();
    void recallLast();  // register 99
    void recallUserPreset();
    void inhibit(CMemo::Kw crosspoints);
    void toggleAutoRecall();
    void include(u8 me);          // the registers control this M/E, or no longer; while relocating: where to
    void includeMisc(int group);  // 4 or 5

    // --- for lamps and lines ---

    State state() const;
    std::string line(int number) const;  // 0 or 1, up to 16 characters
    std::string onlyLine() const;        // of a keypad without a second one
    int bank() const { return isBankMode ? index / 10 : -1; }
    bool isShifted() const { return isShift; }
    u8 current() const { return index; }  // the register that the keypad shows

    void follow(u8 kw);  // the mainframe has told the memory something new of this

private:
    friend RegisterEntry* registerEntry(TCmdDestObj memory);
    static const KeypadStep<RegisterEntry> STEPS[];
    struct Function;
    static const Function FUNCTIONS[];

    CMemo& memory() const;
    const TMemoState& now() const { return memory().record<TMemoState>(); }
    // Two keys pressed quickly are two steps, also when the mainframe takes its time: the second one must neither move the
    // cursor to the same place again, nor end a wait that nobody has seen. So these two are as its answer will have them.
    TMemoState& foreseen() { return memory().record<TMemoState>(); }
    const TRegisterListEntry& shown() const { return memory().registerAt(index); }
    template <class... Values>
    void send(SendOptions way, EArgClass how, u8 kw, const Values&... values)
    {
        if (kw != CMemo::Select && kw != CMemo::AutoTime && kw != CMemo::DeleteProtect)  // which exchange no entry
            expectAnswer();
        CCommandSender().Send(way, how, address, kw, values...);
    }

    // --- conditions ---

    bool isAtRest() const;  // nothing is typed or asked
    bool isStopped() const { return now().operationMode == CMemo::STOP; }
    bool mayAsk() const;
    bool mayTime() const;
    bool mayEdit() const { return now().operationMode != CMemo::EDIT; }
    bool leavesAtOnce() const;

    // --- what keys do ---

    static constexpr int NO_NUMBER = -1;
    void trace(Key key, int number) const;
    void trace(const char* action, int number = NO_NUMBER) const;
    void go(State next);
    void beginNumber(int = 0);
    State rest() const;  // where an entry ends: in the sequence while that is edited
    void typeNumber(int digit);
    void typeRegister(int digit);
    void typeAndSelect(int digit);
    void typeToStore(int digit);
    void typeOther(int digit);
    void typeDuration(int digit);
    void clearDuration(int);
    void takeFree(int);
    void storeInFree(int);
    void chooseFree(int);
    void askToDelete(int) { isDelete = true; }
    void undoEdit(int);
    void takeRegister(int);
    void goOnWith();
    void nextUsed(int);
    void clear(int);
    void store(int);
    void protect();
    void toggleEffectDissolve();
    void copy(int);
    void takeDuration(int);
    void beginDuration(int);
    void showSpace(int);
    void dropDuration(int);
    void undo(int);
    void undoRecall(int);
    void pressBank(int);
    void enterBank(int number);
    void chooseBank(int number);
    void beginCopy(int);
    void endCopy(int);
    void cut(int isAuto);
    void toggleShift(int) { isShift = !isShift; }

    // --- what keys do while a sequence is edited: sequence_entry.cpp ---

    void beginEdit(int);
    void leaveEdit(int) { setMode(CMemo::STOP); }
    void goToRest(int) { go(rest()); }
    void askToLeave(int);
    void discardEdit(int) { setMode(DISCARD); }
    void cutFromEdit(int);
    void setMode(u8 mode);
    bool isInSequence() const;
    void followEdit(u8 kw);

    void editStep(int digit);
    void insertLoop();
    void toPrevious();
    void toFirst();
    void toNext();
    void toLast();
    void toEnd(int) { toLast(); }
    void clearStep(int);
    void toggleView();
    void setView();
    void beginHold();
    void copyStep();
    void beginStepDuration();
    void beginEffectDuration();
    void beginType();
    void pasteAfter();
    void insertOrPaste();
    void insertAfter();
    void insertKeyframe();
    void insertHere(int) { insertKeyframe(); }
    void changeStep();
    void changeAll();
    void deleteStep();
    void cutStep();
    void removeStep();

    void holdClipboard(int number);
    void beginInsert(int bankNumber);
    void nextInserted(int bankNumber);
    void typeStep(int digit);
    void typeTime(int digit);
    void typeType(int digit);
    void typeLoops(int digit);
    void typeEffectDuration(int digit);
    void clearValue(int);
    void takeStep(int);
    void takeHold(int);
    void takeTransition(int);
    void takeLoops(int);
    void takeEffectDuration(int);

    int cursor() const { return now().seqObjectIndex; }
    bool isBeforeEnd() const { return cursor() < now().numSeqObjects - 1; }
    void moveTo(int step);
    int transition() const;  // the step at the cursor or beside it; -1: there is none
    int keyframe() const;
    void beginValue(State next, int digits, int value = 0);
    void typeValue(int digit, int wrapsAt);
    template <class... Values>
    void tellStep(int step, u8 operation, const Values&... values);
    std::string stepText(int step, int direction) const;
    std::string editLine(State state) const;

    bool isLedAnew();
    void showLeader(u8 kw);
    void select();
    void recall();
    void operate(u8 mode);
    void goOn();
    bool addProgram();
    int find(int from, int type) const;
    void notify(std::string text, int line, int ticks);
    std::string registerLine() const;
    char bankLetter() const { return isBankMode ? 'B' : ' '; }

    struct Notice {
        std::string text;
        int line = 0;
        s64 end = 0;
    };

    TCmdDestObj address{};
    State last = IDLE;
    s64 since = 0;  // the tick at which it came into this state
    Notice notice;
    u8 index = 0;  // the register that the lines show and that all keys take. Its tens are the bank
    u8 digitsLeft = 0;
    bool isNumberTyped = false;  // it waits for the key that does something with it
    static constexpr u8 NOBODY = 0xFF;
    u8 leader = NOBODY;  // the register that runs, or is edited
    bool isBankMode = false, isShift = false, isDelete = false, isSpaceKnown = false;
    u8 copied = 0;                         // the register from which a copy began
    int duration = 0, durationBefore = 0;  // as it is typed, and at first

    static constexpr u8 NO_CLIPBOARD = 0xFF, DISCARD = 3;
    u8 clipboard = NO_CLIPBOARD;  // that is held
    s64 pressedAt = 0;
    bool isUsed = false;   // another key was pressed while a bank was held
    s64 shortPress = 100;  // the mean length of one
    int value = 0;
    bool isTyped = false;  // the first digit begins a new value
    u8 stepOperation = 0, stepType = 0;
    u32 stepHold = 0;
    std::array<u8, 8> time{};  // as it is typed
};

RegisterEntry* registerEntry(TCmdDestObj memory);  // null: it is no memory
