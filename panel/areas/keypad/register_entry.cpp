#include "panel/areas/keypad/register_entry.h"

#include "com/core/database.h"
#include "com/logs/error_log.h"
#include "com/system/mainframe_misc.h"
#include "panel/areas/keypad/keypad_steps.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/printed.h"

#include <algorithm>

static constexpr int SECOND = 200;
static constexpr int ANY_TYPE = -1;
static constexpr const char* TYPES[] = {"REG ", "SNAP", "TL  ", "ATL "};

// --- the table -----------------------------------------------------------------------------------------------------

static constexpr RegisterEntry::State SAME = RegisterEntry::STATES;

const KeypadStep<RegisterEntry> RegisterEntry::STEPS[] = {
    // clang-format off
    {DIGIT,  in(IDLE, TYPED),                              Layout::both,         TYPED,         &RegisterEntry::typeRegister},
    {DIGIT,  in(ASKED),                                    Layout::both,         TYPED,         &RegisterEntry::typeAndSelect},
    {DIGIT,  in(CLEAR_CONFIRM, CLEAR_ASKED),               Layout::both,         CLEAR_CONFIRM, &RegisterEntry::typeAndSelect},
    {DIGIT,  in(STORE_CONFIRM, STORE_TYPED, STORE_ASKED),  Layout::both,         STORE_TYPED,   &RegisterEntry::typeToStore},
    {DIGIT,  in(EDIT_CONFIRM, EDIT_TYPED, EDIT_ASKED),     Layout::both,         EDIT_TYPED,    &RegisterEntry::typeAndSelect},
    {DIGIT,  in(EDITING),                                  Layout::both,         SAME,          &RegisterEntry::editStep},
    {DIGIT,  in(STEP),                                     Layout::both,         SAME,          &RegisterEntry::typeStep},
    {DIGIT,  in(HOLD_TIME, STEP_DURATION),                 Layout::both,         SAME,          &RegisterEntry::typeTime},
    {DIGIT,  in(STEP_TYPE),                                Layout::both,         SAME,          &RegisterEntry::typeType},
    {DIGIT,  in(LOOP_COUNT),                               Layout::both,         SAME,          &RegisterEntry::typeLoops},
    {DIGIT,  in(EFFECT_DURATION),                          Layout::both,         SAME,          &RegisterEntry::typeEffectDuration},
    {DIGIT,  in(DURATION),                                 Layout::both,         SAME,          &RegisterEntry::typeDuration},
    {DIGIT,  in(GET, PUT),                                 Layout::both,         SAME,          &RegisterEntry::typeOther},

    {CLEAR,  in(DURATION),                                 Layout::standard,     SAME,          &RegisterEntry::clearDuration},
    {CLEAR,  in(IDLE),                                     Layout::standard,     CLEAR_CONFIRM, nullptr,                       &RegisterEntry::isStopped},
    {CLEAR,  in(CLEAR_CONFIRM, CLEAR_ASKED),               Layout::standard,     IDLE,          nullptr,                       &RegisterEntry::isStopped},
    {CLEAR,  in(TYPED),                                    Layout::standard,     ASKED,         &RegisterEntry::beginNumber,   &RegisterEntry::isStopped},
    {CLEAR,  in(ASKED),                                    Layout::standard,     CLEAR_ASKED,   &RegisterEntry::beginNumber,   &RegisterEntry::isStopped},
    {CLEAR,  in(EDIT_CONFIRM, EDIT_ASKED),                 Layout::standard,     SAME,          &RegisterEntry::takeFree,      &RegisterEntry::isStopped},
    {CLEAR,  in(EDIT_TYPED),                               Layout::standard,     EDIT_ASKED,    &RegisterEntry::beginNumber,   &RegisterEntry::isStopped},
    {CLEAR,  in(EDITING),                                  Layout::standard,     SAME,          &RegisterEntry::clearStep},
    {CLEAR,  in(STEP, HOLD_TIME, STEP_DURATION, STEP_TYPE, LOOP_COUNT), Layout::standard, SAME, &RegisterEntry::clearValue},
    {CLEAR,  in(STORE_CONFIRM, STORE_ASKED),               Layout::standard,     SAME,          &RegisterEntry::takeFree,      &RegisterEntry::isStopped},
    {CLEAR,  in(STORE_TYPED),                              Layout::standard,     STORE_ASKED,   &RegisterEntry::beginNumber,   &RegisterEntry::isStopped},
    {CLEAR,  in(IDLE, TYPED, EDITING),                     Layout::americanized, SAME,          &RegisterEntry::undoEdit},
    {CLEAR,  in(STORE_CONFIRM, STORE_ASKED),               Layout::americanized, SAME,          &RegisterEntry::storeInFree},
    {CLEAR,  in(GET),                                      Layout::americanized, SAME,          &RegisterEntry::askToDelete},
    {CLEAR,  in(PUT),                                      Layout::americanized, SAME,          &RegisterEntry::chooseFree},
    {CLEAR,  in(LEAVE_CONFIRM),                            Layout::americanized, SAME,          &RegisterEntry::discardEdit},
    {CLEAR,  in(EFFECT_DURATION),                          Layout::americanized, SAME,          &RegisterEntry::clearValue},

    {ENTER,  in(IDLE, TYPED),                              Layout::both,         IDLE,          &RegisterEntry::takeRegister},
    {ENTER,  in(ASKED),                                    Layout::both,         SAME,          &RegisterEntry::nextUsed},
    {ENTER,  in(CLEAR_CONFIRM),                            Layout::both,         CLEARING,      &RegisterEntry::clear},
    {ENTER,  in(STORE_CONFIRM, STORE_TYPED),               Layout::both,         SAME,          &RegisterEntry::store},
    {ENTER,  in(DURATION),                                 Layout::both,         SAME,          &RegisterEntry::takeDuration},
    {ENTER,  in(GET, PUT),                                 Layout::both,         SAME,          &RegisterEntry::copy},
    {ENTER,  in(EDIT_CONFIRM, EDIT_TYPED),                 Layout::both,         SAME,          &RegisterEntry::beginEdit},
    {ENTER,  in(EDITING),                                  Layout::both,         SAME,          &RegisterEntry::toEnd},
    {ENTER,  in(STEP),                                     Layout::both,         EDITING,       &RegisterEntry::takeStep},
    {ENTER,  in(HOLD_TIME),                                Layout::both,         EDITING,       &RegisterEntry::takeHold},
    {ENTER,  in(STEP_DURATION, STEP_TYPE),                 Layout::both,         SAME,          &RegisterEntry::takeTransition},
    {ENTER,  in(LOOP_COUNT),                               Layout::both,         EDITING,       &RegisterEntry::takeLoops},
    {ENTER,  in(CANCEL_CONFIRM),                           Layout::both,         SAME,          &RegisterEntry::discardEdit},
    {ENTER,  in(LEAVE_CONFIRM),                            Layout::both,         SAME,          &RegisterEntry::leaveEdit},
    {ENTER,  in(EFFECT_DURATION),                          Layout::both,         EDITING,       &RegisterEntry::takeEffectDuration},

    {STORE,  in(STORE_CONFIRM, STORE_TYPED, STORE_ASKED),  Layout::both,         IDLE},
    {STORE,  in(CLEAR_CONFIRM, CLEAR_ASKED, EDIT_CONFIRM, EDIT_TYPED, EDIT_ASKED), Layout::both, IDLE, nullptr,          &RegisterEntry::mayAsk},
    {STORE,  in(IDLE, TYPED),                              Layout::both,         STORE_CONFIRM, nullptr,                       &RegisterEntry::mayAsk},
    {STORE,  in(ASKED),                                    Layout::both,         STORE_ASKED,   nullptr,                       &RegisterEntry::mayAsk},
    {STORE,  in(EDITING),                                  Layout::standard,     SAME,          &RegisterEntry::insertHere},

    {EDIT,   in(EDIT_CONFIRM, EDIT_TYPED, EDIT_ASKED),     Layout::standard,     IDLE},
    {EDIT,   in(CLEAR_CONFIRM, CLEAR_ASKED, STORE_CONFIRM, STORE_TYPED, STORE_ASKED), Layout::standard, IDLE, nullptr,   &RegisterEntry::mayAsk},
    {EDIT,   in(IDLE, TYPED),                              Layout::standard,     EDIT_CONFIRM,  nullptr,                       &RegisterEntry::mayAsk},
    {EDIT,   in(ASKED),                                    Layout::standard,     EDIT_ASKED,    nullptr,                       &RegisterEntry::mayAsk},
    {EDIT,   in(EDITING, ATL_EDITING),                     Layout::standard,     SAME,          &RegisterEntry::leaveEdit},
    {EDIT,   (1u << STATES) - 1,                           Layout::americanized, SAME,          &RegisterEntry::beginEdit,     &RegisterEntry::mayEdit},
    {EDIT,   in(EDITING, ATL_EDITING),                     Layout::americanized, SAME,          &RegisterEntry::askToLeave},

    {BANK,        in(IDLE, TYPED, ASKED),                  Layout::both,         SAME,          &RegisterEntry::pressBank},
    {BANK_DIGIT,  in(IDLE, TYPED, ASKED),                  Layout::both,         SAME,          &RegisterEntry::enterBank},
    {BANK_NUMBER, in(IDLE, TYPED, ASKED),                  Layout::both,         SAME,          &RegisterEntry::chooseBank},
    {BANK,        in(EDITING),                             Layout::standard,     SAME,          &RegisterEntry::holdClipboard},
    {BANK_DIGIT,  in(EDITING),                             Layout::standard,     SAME,          &RegisterEntry::editStep},
    {BANK_NUMBER, in(EDITING),                             Layout::both,         SAME,          &RegisterEntry::holdClipboard},
    {BANK_NUMBER, in(STEP),                                Layout::both,         SAME,          &RegisterEntry::nextInserted},

    {UNDO,   in(IDLE, TYPED),                              Layout::both,         IDLE,          &RegisterEntry::undoRecall,    &RegisterEntry::isStopped},
    {UNDO,   in(ASKED),                                    Layout::both,         SAME,          &RegisterEntry::undo},
    {UNDO,   in(CLEAR_ASKED, STORE_ASKED, EDIT_ASKED),     Layout::both,         ASKED,         &RegisterEntry::undo},
    {UNDO,   in(CLEAR_CONFIRM, STORE_CONFIRM, STORE_TYPED, EDIT_CONFIRM, EDIT_TYPED), Layout::both, IDLE,          &RegisterEntry::undo},
    {UNDO,   in(DURATION),                                 Layout::both,         SAME,          &RegisterEntry::dropDuration},
    {UNDO,   in(EDITING, ATL_EDITING),                     Layout::both,         CANCEL_CONFIRM},
    {UNDO,   in(STEP, HOLD_TIME, STEP_DURATION, STEP_TYPE, LOOP_COUNT), Layout::both, EDITING},
    {UNDO,   in(CANCEL_CONFIRM),                           Layout::both,         SAME,          &RegisterEntry::goToRest},
    {COPY,   in(IDLE, TYPED),                              Layout::both,         PUT,           &RegisterEntry::beginCopy},
    {COPY,   in(GET, PUT),                                 Layout::both,         IDLE,          &RegisterEntry::endCopy},
    {COPY,   in(LEAVE_CONFIRM),                            Layout::both,         SAME,          &RegisterEntry::discardEdit},

    {CUT,    in(IDLE, TYPED, CLEAR_CONFIRM, STORE_CONFIRM, STORE_TYPED, EDIT_CONFIRM, EDIT_TYPED), Layout::both, SAME, &RegisterEntry::cut},
    {CUT,    in(ASKED, CLEAR_ASKED, STORE_ASKED, EDIT_ASKED),         Layout::both,         IDLE},
    {CUT,    in(EDITING),                                  Layout::americanized, SAME,          &RegisterEntry::cutFromEdit,   &RegisterEntry::leavesAtOnce},
    {AUTO,   in(IDLE, TYPED, CLEAR_CONFIRM, STORE_CONFIRM, STORE_TYPED, EDIT_CONFIRM, EDIT_TYPED), Layout::standard, SAME, &RegisterEntry::cut},
    {AUTO,   in(ASKED, CLEAR_ASKED, STORE_ASKED, EDIT_ASKED),         Layout::standard,     IDLE},
    {AUTO,   (1u << STATES) - 1,                           Layout::americanized, SAME,          &RegisterEntry::toggleShift},

    {TIME,   in(IDLE, TYPED, EDITING),                              Layout::both,         DURATION,      &RegisterEntry::beginDuration, &RegisterEntry::mayTime},
    {TIME,   in(DURATION),                                 Layout::both,         SAME,          &RegisterEntry::showSpace},
    // clang-format on
};

// While the shell traces the memory, each key tells what it finds. Engineers know the keys by these names.
void RegisterEntry::trace(const char* action, int number) const
{
    constexpr u32 KEYPAD = 0x8000;
    if (!memory().traces(KEYPAD))
        return;
    const std::string key = number == NO_NUMBER ? "" : printed("%d ", number);
    DebugPrint("State %02x, opmode %d, reg %c%02d, action %sCMemo::%s\n", state(), now().operationMode,
               isBankMode ? 'B' : ' ', index, key.c_str(), action);
}

void RegisterEntry::trace(Key key, int number) const
{
    static constexpr const char* ACTIONS[] = {"DbNum",  "DbBankNumSet", "DbClear",   "DbEnter", "DbStore",
                                              "DbEdit", "DbBank",       "DbBankNum", "DbUndo",  "DbPutGet",
                                              "DbCut",  "DbAuto",       "DbTransDur"};
    const bool hasNumber = key == DIGIT || key == BANK_DIGIT || key == BANK_NUMBER;
    trace(ACTIONS[key], hasNumber ? number : NO_NUMBER);
}

void RegisterEntry::press(Key key, int number)
{
    trace(key, number);
    const State before = state();
    if (before != last)
        go(before);
    if (key == ENTER || key == EDIT) {
        pressedAt = ticksUp();
        isUsed = true;
    }
    if (isShift && (key == STORE || key == CUT))
        return key == STORE ? protect() : toggleEffectDissolve();
    const bool isShiftKey = key == AUTO && isAmericanizedMemory();
    if (before == MEMORY_SPACE && !isShiftKey) {  // any other key ends what is only shown
        go(IDLE);
    } else if (const auto* const step = stepFor(STEPS, *this, key, before); step != nullptr) {
        if (step->next != SAME)
            go(step->next);
        if (step->act != nullptr)
            (this->*step->act)(number);
    }
    if (key == DIGIT || key == ENTER || key == COPY)
        isShift = false;
    if (key == ENTER)
        beginNumber();
}

// Where an entry ends.
RegisterEntry::State RegisterEntry::rest() const
{
    const TMemoState& state = now();
    const bool isAtl = state.operationMode == CMemo::ATL || state.prstRegisterType == ATL_REGISTER;
    return state.operationMode != CMemo::EDIT && state.operationMode != CMemo::ATL ? IDLE
           : isAtl                                                                 ? ATL_EDITING
                                                                                   : EDITING;
}

void RegisterEntry::go(State next)
{
    last = next;
    since = ticksUp();
}

RegisterEntry::State RegisterEntry::state() const
{
    const s64 ticks = ticksSince(since);
    if (last == CLEARING && ticks >= SECOND)
        return CLEAR_CONFIRM;
    if (last == STORING && ticks >= SECOND)
        return STORE_CONFIRM;
    return last == MEMORY_SPACE && ticks >= 10 * SECOND ? IDLE : last;
}

// --- the memory ----------------------------------------------------------------------------------------------------

RegisterEntry* registerEntry(TCmdDestObj memory)
{
    static std::array<RegisterEntry, 6> all;
    const bool isOfMe = memory.cd <= CD_HALF_ME && memory.co == CMemo::INSTANCE;
    if ((!isOfMe && memory.cd != CD_MASTER_MEMORY) || CDataBase::GetInstance()->GetEntryMsgTarget(memory) == nullptr)
        return nullptr;
    RegisterEntry& entry = all[isOfMe ? memory.cd : all.size() - 1];
    entry.address = memory;
    return &entry;
}

CMemo& RegisterEntry::memory() const
{
    CMemo* const found = CDataBase::GetInstance()->GetEntry(address);
    return *found;
}

bool RegisterEntry::isAtRest() const
{
    return last == IDLE || last == EDITING || last == ATL_EDITING || last == MEMORY_SPACE ||
           (last == TYPED && !isNumberTyped);  // it was done at once, or another register runs
}

// A number is about what its register holds. In a sequence, a value is about the step at the cursor. At rest, the digits
// of a bank are about its ten.
std::string RegisterEntry::about() const
{
    const auto content = [this](int number) {
        const TRegisterListEntry& entry = memory().registerAt(number);
        return std::to_string(entry.registerType) + std::string(nameOf(entry));
    };
    if (isAtRest())
        return isBankMode && rest() == IDLE ? printed("bank %d", bank()) : "";
    switch (state()) {
    case CLEARING:
    case STORING:
        return "";
    case STEP:
    case HOLD_TIME:
    case STEP_DURATION:
    case STEP_TYPE:
    case LOOP_COUNT:
        return printed("step %d of %d", cursor(), now().numSeqObjects + 0);
    case CANCEL_CONFIRM:
    case LEAVE_CONFIRM:
    case EFFECT_DURATION:
        return "sequence";
    case DURATION:  // what was typed stands for itself
        return isTyped ? "typed" : std::to_string(now().autoTime + 0);
    case GET:
    case PUT:
        return content(index) + '/' + content(copied);
    default:
        return content(index);
    }
}

void RegisterEntry::end()
{
    if (last == GET || last == PUT)
        index = copied;
    go(rest());
    isShift = isDelete = false;
    beginNumber();
}

// A register runs now, or is edited, that didn't before. A number that was typed to be recalled may be just that one. A
// question about a register goes on while others run, and so does that number while a snapshot does: it runs for a moment
// alone, when it is recalled or stored.
bool RegisterEntry::isLedAnew()
{
    const bool isRun = memory().isRunning();
    const u8 leads = isRun ? now().pgmRegisterIndex : rest() != IDLE ? now().prstRegisterIndex : NOBODY;
    const bool isAnew = std::exchange(leader, leads) != leads && (leads != NOBODY || isInSequence());
    const bool isCut = isRun && now().operationMode == CMemo::CUT;
    return isAnew && (last == TYPED ? leads != index && !isCut : !isRun || (leads == index && last != DURATION));
}

void RegisterEntry::follow(u8 kw)
{
    const bool isOfLeader = kw == 0 || kw == CMemo::Select || kw == CMemo::Operation;
    if (isOfLeader && (isLedAnew() || kw == 0))
        takeBack();
    if (kw == CMemo::Space)
        isSpaceKnown = true;
    const bool isEmpty = shown().registerType == EMPTY_REGISTER;
    if (kw == CMemo::Dir && this->state() == (isEmpty ? CLEARING : STORING)) {
        constexpr int SHORTLY = SECOND * 240 / 1000;
        notify(printed(isEmpty ? "%s %c%02d DELETED" : "%s %c%02d  STORED",
                       TYPES[std::min<u8>(shown().registerType, ATL_REGISTER)], bankLetter(), index),
               0, SHORTLY);
        go(IDLE);
    }
    followEdit(kw);
    if (isOfLeader && isAtRest())
        showLeader(kw);
}

// What runs leads the keypad; so does what is edited.
void RegisterEntry::showLeader(u8 kw)
{
    if (leader != NOBODY)
        index = leader;
    else if (kw == 0)
        index = now().pgmRegisterIndex;
}

void RegisterEntry::select() { send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, CMemo::Select, u8{CMemo::PRESET}, index); }
void RegisterEntry::recall()
{
    send(TO_MAINFRAME_AND_MACRO, AC_EVENT, CMemo::RecallSnapshot, index, u8{0xFE}, u8{0xFF});
}
void RegisterEntry::operate(u8 mode) { send(TO_MAINFRAME_AND_MACRO, AC_EVENT, CMemo::Operation, mode); }
void RegisterEntry::goOn()
{
    trace("DbContinue");
    send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, CMemo::Pause, u8{0}, u8{0});
    foreseen().waitStatus = 0;
}

void RegisterEntry::notify(std::string text, int line, int ticks)
{
    notice = {std::move(text), line, ticksUp() + ticks};
}

// --- numbers -------------------------------------------------------------------------------------------------------

void RegisterEntry::beginNumber(int)
{
    digitsLeft = 0;
    isNumberTyped = false;
}

// A third digit begins a new number.
void RegisterEntry::typeNumber(int digit)
{
    if (isBankMode) {
        beginNumber();
        index = static_cast<u8>(index / 10 * 10 + digit);
    } else if (isStopped() || isAmericanizedMemory()) {
        index = static_cast<u8>((digitsLeft != 0 ? index % 10 * 10 : 0) + digit);
        digitsLeft ^= 1;
        isNumberTyped = true;
    }
}

void RegisterEntry::typeRegister(int digit)
{
    if (isBankMode && isShift) {
        index = static_cast<u8>(digit * 10 + index % 10);
        return;
    }
    typeNumber(digit);
    if (isBankMode)
        recall();
    else if (isStopped())
        select();
}

void RegisterEntry::typeAndSelect(int digit)
{
    typeNumber(digit);
    select();
}

// In a bank, one digit of the americanized layout is enough to store.
void RegisterEntry::typeToStore(int digit)
{
    if (!isBankMode || !isAmericanizedMemory())
        return typeAndSelect(digit);
    index = static_cast<u8>(isShift ? digit * 10 + index % 10 : index / 10 * 10 + digit);
    if (!isShift)
        store(0);
}

// The first digit names a register of the same ten.
void RegisterEntry::typeOther(int digit)
{
    isDelete = false;
    index = static_cast<u8>((std::exchange(digitsLeft, u8{1}) != 0 ? index % 10 : index / 10) * 10 + digit);
}

// False: there is no such register.
bool RegisterEntry::addProgram()
{
    const int sum = index + (isShift ? now().pgmRegisterIndex : 0);
    if (sum >= REGISTERS)
        return false;
    index = static_cast<u8>(sum);
    return true;
}

// The next register of a type, or of any but the empty one. In a bank of the standard layout only its ten count.
int RegisterEntry::find(int from, int type) const
{
    const bool isInBank = isBankMode && !isAmericanizedMemory();
    const int count = isInBank ? 10 : REGISTERS, first = isInBank ? index / 10 * 10 : 0;
    for (int i = 1; i <= count; ++i) {
        const int candidate = first + ((from - first + i) % count + count) % count;
        const u8 found = memory().registerAt(candidate).registerType;
        if (type == ANY_TYPE ? found != EMPTY_REGISTER : found == type)
            return candidate;
    }
    return -1;
}

void RegisterEntry::nextUsed(int)
{
    if (const int next = find(index, ANY_TYPE); next >= 0) {
        index = static_cast<u8>(next);
        go(IDLE);
    }
}

void RegisterEntry::chooseFree(int)
{
    if (const int free = find(index - 1, EMPTY_REGISTER); free >= 0)
        index = static_cast<u8>(free);
    else
        notify("ERR: no free reg", 0, 2 * SECOND);
}

void RegisterEntry::takeFree(int)
{
    chooseFree(0);
    if (shown().registerType != EMPTY_REGISTER)
        return;
    select();
    go(last == STORE_CONFIRM || last == STORE_ASKED ? STORE_TYPED : EDIT_TYPED);
}

void RegisterEntry::storeInFree(int)
{
    chooseFree(0);
    if (shown().registerType != EMPTY_REGISTER)
        return go(IDLE);
    select();
    isShift = false;
    store(0);
}

// --- banks ---------------------------------------------------------------------------------------------------------

void RegisterEntry::pressBank(int) { chooseBank(index / 10); }

// Bank itself has left the bank already if it was this one.
void RegisterEntry::enterBank(int number)
{
    isBankMode = false;
    chooseBank(number);
}

void RegisterEntry::chooseBank(int number)
{
    if (now().operationMode > CMemo::AUTO)
        return;
    isBankMode = !isBankMode || index / 10 != number;
    if (isBankMode)
        index = static_cast<u8>(number * 10 + index % 10);
    if (isStopped())
        select();
}

// --- registers -----------------------------------------------------------------------------------------------------

void RegisterEntry::takeRegister(int)
{
    constexpr u8 UNTIL_USER = 1, UNTIL_USER_TOO = 8;
    const TMemoState& state = now();
    if (state.waitStatus != 0 && !isStopped() && state.operationMode != CMemo::EDIT &&
        (state.waitForWhat == UNTIL_USER || state.waitForWhat == UNTIL_USER_TOO))
        return goOnWith();
    if (!isStopped())
        return;
    if (isAmericanizedMemory()) {
        if (addProgram())
            recall();
        return;
    }
    nextUsed(0);
    if (shown().registerType != EMPTY_REGISTER)
        isBankMode ? recall() : select();
}

// A memory that waits for the operator goes on, or with another register if he has chosen one.
void RegisterEntry::goOnWith()
{
    const bool isSame = now().pgmRegisterIndex == index;
    if (!isAmericanizedMemory() || (isSame && !isShift))
        return goOn();
    if (isSame)
        return operate(CMemo::AUTO);
    if (!addProgram())
        return;
    operate(CMemo::STOP);
    select();
    operate(CMemo::CUT);
}

void RegisterEntry::clear(int) { send(TO_MAINFRAME, AC_EVENT, CMemo::Delete, index); }

void RegisterEntry::store(int)
{
    if (!addProgram())
        return;
    if (shown().deleteProtection != 0) {
        notify("LOCKED", 1, 2 * SECOND);
        return go(IDLE);
    }
    go(STORING);
    send(TO_MAINFRAME, AC_EVENT, CMemo::StoreSnapshot, index, u8{0xFE}, u8{0xFF}, u8{0});
}

void RegisterEntry::protect()
{
    isShift = false;
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DeleteProtect, index, u8{shown().deleteProtection == 0});
}

void RegisterEntry::toggleEffectDissolve()
{
    isShift = false;
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::EffectDissolve, u8{now().effectDissolve == 0});
}

// While it runs nothing is stored; the americanized layout stores even then.
bool RegisterEntry::mayAsk() const
{
    const u8 mode = now().operationMode;
    return mode == CMemo::STOP || mode == CMemo::EDIT || mode == CMemo::ATL ||
           (isAmericanizedMemory() && (mode == CMemo::CUT || mode == CMemo::AUTO));
}

void RegisterEntry::undo(int) { send(TO_MAINFRAME_AND_MACRO, AC_EVENT, CMemo::Undo); }
void RegisterEntry::undoRecall(int)
{
    beginNumber();
    undo(0);
}
void RegisterEntry::undoEdit(int) { send(TO_MAINFRAME, AC_EVENT, CMemo::UndoEdit); }

// --- copies --------------------------------------------------------------------------------------------------------

void RegisterEntry::beginCopy(int)
{
    if (isShift)
        go(GET);
    copied = index;
    endCopy(0);
}

// The keypad shows again where it began, which the memory has as its preset still.
void RegisterEntry::endCopy(int)
{
    index = copied;
    isDelete = false;
    beginNumber();
}

void RegisterEntry::copy(int)
{
    if (std::exchange(isDelete, false)) {
        if (memory().registerAt(copied).deleteProtection != 0)
            notify("LOCKED", 1, 2 * SECOND);
        else
            send(TO_MAINFRAME, AC_EVENT, CMemo::Delete, copied);
    } else if (addProgram()) {
        const bool isPut = last == PUT;
        send(TO_MAINFRAME, AC_EVENT, CMemo::Copy, isPut ? copied : index, isPut ? index : copied);
    }
    endCopy(0);
    go(IDLE);
}

// --- how it runs ---------------------------------------------------------------------------------------------------

void RegisterEntry::cut(int isAuto)
{
    constexpr u8 PAUSED = 4, AGAIN = 7, PLAY = 1, PLAY_BACK = 2, HALT = 10;
    const TMemoState& state = now();
    const u8 mode = state.operationMode;
    const bool isOther = index != state.pgmRegisterIndex;
    beginNumber();
    if (isStopped() || (last == TYPED && index != state.prstRegisterIndex))
        select();
    go(IDLE);
    if (state.waitStatus != 0 && state.waitForWhat != PAUSED && isAuto == 0 && memory().isRunning()) {
        if (!isAmericanizedMemory() || !isOther)
            return goOn();
        operate(CMemo::STOP);
        select();
        return operate(CMemo::CUT);
    }
    if (mode > CMemo::FADE || mode == 3)
        return;
    if (mode != CMemo::STOP && isAuto == 0) {
        const bool isHalted = state.waitForWhat == PAUSED || state.transport.tmcState != 0;
        return send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, CMemo::TapeMotion,
                    isHalted             ? HALT
                    : state.reverse != 0 ? PLAY_BACK
                                         : PLAY);
    }
    if (mode != CMemo::STOP && mode != CMemo::EDIT)
        return operate(CMemo::STOP);
    const bool isAgain = isAmericanizedMemory() && state.autoRun == 0 && !isOther;
    operate(isAuto != 0 ? u8{CMemo::AUTO} : isAgain ? AGAIN : u8{CMemo::CUT});
}

bool RegisterEntry::mayTime() const { return isStopped() || now().operationMode == CMemo::EDIT; }

void RegisterEntry::beginDuration(int)
{
    duration = durationBefore = now().autoTime;
    digitsLeft = 4;
    isTyped = false;
}

void RegisterEntry::typeDuration(int digit)
{
    isTyped = true;
    duration = (digitsLeft == 4 ? 0 : duration) * 10 + digit;
    if (--digitsLeft == 0)
        return press(ENTER);
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::AutoTime, static_cast<u16>(duration));
}

void RegisterEntry::clearDuration(int)
{
    isTyped = true;
    digitsLeft = 4;
    duration = 0;
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::AutoTime, u16{0});
}

void RegisterEntry::takeDuration(int)
{
    constexpr int LONGEST = 9999;
    duration = std::min(duration + (isShift ? durationBefore : 0), LONGEST);
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::AutoTime, static_cast<u16>(duration));
    go(rest());
}

void RegisterEntry::dropDuration(int)
{
    go(rest());
    beginNumber();
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::AutoTime, static_cast<u16>(durationBefore));
}

void RegisterEntry::showSpace(int)
{
    beginNumber();
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::AutoTime, static_cast<u16>(duration));
    if (now().operationMode == CMemo::EDIT)
        return go(EDITING);
    go(MEMORY_SPACE);
    isSpaceKnown = false;
    send(TO_MAINFRAME, AC_READ, CMemo::Space);
}

// --- keys that do the same in each state ---------------------------------------------------------------------------

void RegisterEntry::relocate()
{
    trace("DbReloc");
    if (state() == MEMORY_SPACE)
        return go(IDLE);
    if (address.cd == CD_MASTER_MEMORY && isStopped() && state() <= CLEAR_ASKED)
        send(TO_MAINFRAME, AC_INCREMENT, CMemo::Relocate, u8{1});
}

void RegisterEntry::recallLast()
{
    trace("DbRecall99");
    send(TO_MAINFRAME, AC_EVENT, CMemo::RecallSnapshot, u8{REGISTERS - 1}, u8{0xFF}, u8{0xFF});
}

void RegisterEntry::recallUserPreset()
{
    trace("DbUserPreset");
    constexpr u8 USER_PRESET = 1, ALL = 0xFF;
    const bool isOfAll = address.cd == CD_MASTER_MEMORY;
    CCommandSender().Send(TO_MAINFRAME, AC_EVENT, CMFMisc::ADDRESS, CMFMisc::Reset, USER_PRESET,
                          isOfAll ? ALL : address.cd, isOfAll ? address.co : u8{0});
}

void RegisterEntry::inhibit(CMemo::Kw crosspoints)
{
    trace(crosspoints == CMemo::KeyXptDisable ? "DbKeyXptDisable" : "DbBgdXptDisable");
    send(TO_MAINFRAME, AC_INCREMENT, crosspoints,
         crosspoints == CMemo::KeyXptDisable ? now().keyXptDisable : now().bgdXptDisable);
}

void RegisterEntry::toggleAutoRecall()
{
    trace("DbAutoRecall");
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DefMemoAutoRecall, u8{now().defMemoAutoRecall == 0});
}

void RegisterEntry::include(u8 me)
{
    trace("DbMe", me);
    constexpr u8 ALL = 0xFF;
    const TMemoState& state = now();
    if (address.cd == CD_MASTER_MEMORY && state.relocate != 0)
        return send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DefineRelocation, state.relocation[0], me);
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DefineRelocation, me, state.relocation[1]);
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DefineMemo, me, ALL, u8{(state.defineMemoGroups >> me & 1) == 0});
}

void RegisterEntry::includeMisc(int group)
{
    trace("DbMisc", group);
    if (now().relocate == 0)
        send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::DefineMemo, u8{CD_LOG_OUTMAP}, static_cast<u8>(group),
             u8{(now().defineMemoGroups >> group & 1) == 0});
}

// --- the lines -----------------------------------------------------------------------------------------------------

std::string RegisterEntry::registerLine() const
{
    static constexpr const char* WAITS[] = {"Wait", "Wait User", "Wait Hold", "Wait  GPI", "Pause", "Wait  TOD"};
    const TMemoState& state = now();
    const TRegisterListEntry& entry = shown();
    const char* const type = TYPES[std::min<u8>(entry.registerType, ATL_REGISTER)];
    if (state.operationMode == CMemo::AUTO && state.countdown > 0)
        return printed("DISSOLVE    %4d", state.countdown + 0);
    if (this->state() <= TYPED && state.waitStatus != 0 && !isStopped())
        return printed("%s%c%02d%s", type, bankLetter(), index,
                       WAITS[state.waitForWhat < std::size(WAITS) ? state.waitForWhat : 0]);
    return printed("%s%c%c%02d", type, entry.deleteProtection != 0 ? 'L' : ' ', bankLetter(), index) +
           std::string(nameOf(entry));
}

std::string RegisterEntry::line(int number) const
{
    // What is asked for, before the register if there is one already.
    static constexpr std::string_view QUESTIONS[STATES] = {
        "",         "",      "REG ????", "CLR? ", "CLR ????", "CLR? ", "STOR?", "STOR?",
        "STOR????", "STOR?", "EDIT?",    "EDIT?", "EDIT????", "",      "",      "",
        "",         "",      "",         "",      "",         "",      "CNCL?",
    };
    if (ticksUp() < notice.end && notice.line == number)
        return notice.text;
    const State state = this->state();
    if (number != 0)
        return state == LEAVE_CONFIRM ? "Undo to discard"
               : state == PUT         ? printed("PUT %02d to %02d", copied, index)
               : state != GET         ? ""
               : isDelete             ? printed("DELETE %02d", copied)
                                      : printed("GET %02d from %02d", copied, index);
    const s64 ticks = ticksSince(since);
    if ((last == STORING || last == CLEARING) && ticks >= SECOND && ticks < 2 * SECOND)
        return printed(last == STORING ? "STORE %02d   ERROR" : "CLEAR %02d   ERROR", index);
    if (state == DURATION)
        return printed("Transition  %4d", std::clamp(duration, 0, 9999));
    if (state == MEMORY_SPACE) {
        const u32 total = now().space[0], used = now().space[1];
        return !isSpaceKnown   ? "GET MEMORY INFO "
               : used >= total ? "No free memory  "
                               : printed("Free memory: %2d%%", static_cast<int>(u64{total - used} * 100 / total));
    }
    const std::string_view question = QUESTIONS[state];
    if (question.empty())
        return state <= TYPED || state == GET || state == PUT ? registerLine() : editLine(state);
    if (question.ends_with("????"))
        return std::string(question);
    return printed("%s%c%02d", question.data(), bankLetter(), index) + std::string(nameOf(shown()));
}

// A copy or a deletion stands there alone, since Enter carries it out; so does why a key did nothing.
std::string RegisterEntry::onlyLine() const
{
    const bool isCopying = state() == GET || state() == PUT;
    return line(ticksUp() < notice.end ? notice.line : int{isCopying});
}
