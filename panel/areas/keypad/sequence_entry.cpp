// The sequence of a timeline register, as it is edited on the keypad: the digits move a cursor and change the steps
// around it.

#include "panel/areas/keypad/register_entry.h"

#include "com/core/shared_numbers.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad_steps.h"
#include "panel/state/panel_state.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/printed.h"

#include <algorithm>

static constexpr int MOST_LOOPS = 255;  // that a step holds

// --- functions of the digits ---------------------------------------------------------------------------------------

struct RegisterEntry::Function {
    u8 digit;
    void (RegisterEntry::*plain[2])();  // in the standard and in the americanized layout
    void (RegisterEntry::*shifted)();   // only the americanized one has a shift
};

const RegisterEntry::Function RegisterEntry::FUNCTIONS[] = {
    // clang-format off
    {0, {&RegisterEntry::insertLoop,        &RegisterEntry::insertLoop},        &RegisterEntry::insertLoop},
    {1, {&RegisterEntry::toPrevious,        &RegisterEntry::toPrevious},        &RegisterEntry::toFirst},
    {2, {&RegisterEntry::toggleView,        &RegisterEntry::toggleView},        &RegisterEntry::setView},
    {3, {&RegisterEntry::toNext,            &RegisterEntry::toNext},            &RegisterEntry::toLast},
    {4, {&RegisterEntry::beginHold,         &RegisterEntry::beginHold},         &RegisterEntry::copyStep},
    {5, {&RegisterEntry::beginStepDuration, &RegisterEntry::beginStepDuration}, &RegisterEntry::beginEffectDuration},
    {6, {&RegisterEntry::beginType,         &RegisterEntry::beginType},         &RegisterEntry::pasteAfter},
    {7, {&RegisterEntry::insertOrPaste,     &RegisterEntry::insertAfter},       &RegisterEntry::insertKeyframe},
    {8, {&RegisterEntry::changeStep,        &RegisterEntry::changeStep},        &RegisterEntry::changeAll},
    {9, {&RegisterEntry::removeStep,        &RegisterEntry::cutStep},           &RegisterEntry::deleteStep},
    // clang-format on
};

void RegisterEntry::editStep(int digit)
{
    isUsed = true;
    const Function& function = FUNCTIONS[digit];
    (this->*(isShift ? function.shifted : function.plain[isAmericanizedMemory()]))();
}

// --- into the sequence and out of it -------------------------------------------------------------------------------

void RegisterEntry::setMode(u8 mode) { send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::Operation, mode); }

void RegisterEntry::beginEdit(int)
{
    if (shown().deleteProtection != 0)
        return notify("LOCKED", 1, 400);
    select();
    setMode(CMemo::EDIT);
    CAutoDelegation::DelegateToYMenu({address.cd, address.co, MID_EMEM_SHOW});
}

bool RegisterEntry::leavesAtOnce() const { return panelState().personal->askEditModeLeaveAMM == 0; }

void RegisterEntry::askToLeave(int) { leavesAtOnce() ? setMode(CMemo::STOP) : go(LEAVE_CONFIRM); }

void RegisterEntry::cutFromEdit(int) { cut(0); }

bool RegisterEntry::isInSequence() const
{
    return (last >= EDITING && last <= ATL_EDITING) || last == CANCEL_CONFIRM || last >= LEAVE_CONFIRM;
}

// The keypad edits as long as the mainframe does. What is typed meanwhile goes on when the mainframe only says so again;
// an open duration ends with the operator's own Edit.
void RegisterEntry::followEdit(u8 kw)
{
    constexpr int AROUND_CURSOR = 4;
    const bool wasEditing = isInSequence(), isTiming = last == DURATION && !isAnswerDue(),
               isTyping = !isAtRest() && (wasEditing || isTiming);
    const State next = rest();
    if ((kw == 0 || kw == CMemo::Operation) && (next == IDLE ? wasEditing : !isTyping)) {
        go(next);
        beginNumber();
        if (kw != 0 && next == EDITING && !wasEditing)
            memory().requestSteps(0, AROUND_CURSOR);
    }
    if ((kw == 0 || kw == CMemo::CursorIndex) && rest() != IDLE)  // another panel may have moved it before
        memory().requestSteps(std::max(cursor() - (cursor() < 2 ? 1 : 2), 0), AROUND_CURSOR);
}

// --- the cursor ----------------------------------------------------------------------------------------------------

template <class... Values>
void RegisterEntry::tellStep(int step, u8 operation, const Values&... values)
{
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::SequenceObject, static_cast<u16>(step), operation, values...);
}

void RegisterEntry::moveTo(int step)
{
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::CursorIndex, static_cast<u16>(step));
}
void RegisterEntry::toPrevious()
{
    if (cursor() <= 1)
        return;
    moveTo(cursor() - 1);
    const bool isBehindTransition = isKeyframe(memory().stepAt(cursor()).seqObjType);  // where no cursor stands
    foreseen().seqObjectIndex = static_cast<s16>(std::max(cursor() - (isBehindTransition ? 2 : 1), 1));
}
void RegisterEntry::toFirst()
{
    if (cursor() > 1)
        moveTo(1);
}
void RegisterEntry::toNext()
{
    if (!isBeforeEnd())
        return;
    moveTo(cursor() + 1);
    foreseen().seqObjectIndex = static_cast<s16>(cursor() + 1);
}
void RegisterEntry::toLast()
{
    if (isBeforeEnd())
        moveTo(now().numSeqObjects - 1);
}

int RegisterEntry::transition() const
{
    const u8 type = memory().stepAt(cursor()).seqObjType;
    const int found = isTransition(type) ? cursor()
                      : isKeyframe(type) ? cursor() + (isAmericanizedMemory() ? 1 : -1)
                                         : -1;
    return isTransition(memory().stepAt(found).seqObjType) ? found : -1;
}

int RegisterEntry::keyframe() const
{
    const u8 type = memory().stepAt(cursor()).seqObjType;
    return isTransition(type)                                               ? cursor() + 1
           : isKeyframe(type) || type == TIMELINE_STEP || type == HOLD_STEP ? cursor()
                                                                            : -1;
}

// --- steps ---------------------------------------------------------------------------------------------------------

void RegisterEntry::insertKeyframe() { tellStep(cursor(), INSERT_STEP, u8{KEYFRAME}, u32{0}, u16{0}); }
void RegisterEntry::insertAfter() { tellStep(cursor(), INSERT_AFTER, u8{KEYFRAME}, u32{0}, u16{0}); }
void RegisterEntry::insertLoop()
{
    tellStep(cursor(), INSERT_STEP, u8{now().loop != 0 ? LOOP_END : LOOP_BEGIN}, u8{0});
}
void RegisterEntry::deleteStep() { tellStep(cursor(), DELETE_STEP); }
void RegisterEntry::pasteAfter() { tellStep(cursor(), PASTE_AFTER, u8{0}); }

void RegisterEntry::copyStep()
{
    tellStep(NOWHERE, CUT_STEP, u8{0});
    tellStep(cursor(), COPY_STEP, u8{0});
}
void RegisterEntry::cutStep()
{
    tellStep(NOWHERE, CUT_STEP, u8{0});
    tellStep(cursor(), CUT_STEP, u8{0});
}

void RegisterEntry::insertOrPaste()
{
    if (clipboard == NO_CLIPBOARD)
        insertKeyframe();
    else
        tellStep(cursor(), PASTE_BEFORE, clipboard);
}

void RegisterEntry::removeStep()
{
    if (clipboard == NO_CLIPBOARD)
        deleteStep();
    else
        tellStep(cursor(), CUT_STEP, clipboard);
}

void RegisterEntry::clearStep(int)
{
    isUsed = true;
    if (clipboard == NO_CLIPBOARD)
        toFirst();
    else
        tellStep(NOWHERE, CUT_STEP, clipboard);
}

void RegisterEntry::changeStep()
{
    const TSequenceObjectTriggerCmdName& step = memory().stepAt(cursor());
    if (clipboard != NO_CLIPBOARD && !isAmericanizedMemory() && isBeforeEnd())
        return tellStep(NOWHERE, COPY_STEP, clipboard);
    switch (step.seqObjType) {
    case LOOP_BEGIN:
    case LOOP_END:
        return beginValue(LOOP_COUNT, 3, step.loopCount);
    case SNAPSHOT_STEP:
    case TIMELINE_STEP:
    case GPO_STEP:
    case GPI_STEP:
        stepOperation = CHANGE_STEP;
        stepType = step.seqObjType;
        stepHold = step.holdTime;
        return beginValue(STEP, 2, step.objectIdentity);
    default:
        if (const int frame = keyframe(); frame >= 0) {
            const auto& changed = memory().stepAt(frame);
            tellStep(frame, CHANGE_STEP, u8{KEYFRAME}, changed.holdTime, changed.objectIdentity);
        }
    }
}

void RegisterEntry::changeAll()
{
    constexpr u8 NONE = 0xFF, WHOLE_SEQUENCE = 3;
    send(TO_MAINFRAME, AC_EVENT, CMemo::ModifyAllKeyframes, NONE, WHOLE_SEQUENCE, u8{0}, NONE, NONE, u16{NOWHERE},
         u16{NOWHERE}, u16{0}, u16{NOWHERE}, NONE);
}

void RegisterEntry::toggleView() { send(TO_MAINFRAME, AC_INCREMENT, CMemo::View, now().show); }
void RegisterEntry::setView()
{
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::View, u8{now().show == 0});
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::View, now().show);
}

// --- clipboards: the bank that is held names one -------------------------------------------------------------------

void RegisterEntry::holdClipboard(int number)
{
    clipboard = static_cast<u8>(number);
    pressedAt = ticksUp();
    isUsed = false;
}

// Enter and Edit tell how long a press of this operator is. A bank that was held no longer than three, and for nothing
// else, inserts a step.
void RegisterEntry::release(Key key, int number)
{
    trace(key, number);
    const s64 ticks = ticksSince(pressedAt);
    if (key == ENTER || key == EDIT) {
        if (ticks < 10 * shortPress)
            shortPress = (shortPress + ticks) / 2;
        return;
    }
    const bool wasHeld = std::exchange(clipboard, NO_CLIPBOARD) != NO_CLIPBOARD;
    if (wasHeld && key == BANK_NUMBER && !isUsed && ticks <= 3 * shortPress && state() == EDITING)
        beginInsert(number);
}

static constexpr u8 INSERTED[] = {GPO_STEP, SNAPSHOT_STEP, TIMELINE_STEP};

void RegisterEntry::beginInsert(int number)
{
    if (number >= std::ssize(INSERTED))
        return;
    stepOperation = INSERT_STEP;
    stepType = INSERTED[number];
    stepHold = 0;
    beginValue(STEP, 2, number == 0 ? 0 : std::max(find(0, number == 1 ? SNAPSHOT : TIMELINE), 0));
}

void RegisterEntry::nextInserted(int number)
{
    if (number >= std::ssize(INSERTED))
        return;
    if (number == 0 && stepOperation == INSERT_STEP && (stepType == GPO_STEP || stepType == GPI_STEP))
        stepType = stepType == GPO_STEP ? GPI_STEP : GPO_STEP;
    const bool isNext = (number == 1 && stepType == SNAPSHOT_STEP) || (number == 2 && stepType == TIMELINE_STEP);
    if (const int next = find(value, number == 1 ? SNAPSHOT : TIMELINE); isNext && next >= 0)
        value = next;
    digitsLeft = 2;
    isTyped = false;
}

// --- values --------------------------------------------------------------------------------------------------------

void RegisterEntry::beginValue(State next, int digits, int first)
{
    go(next);
    digitsLeft = static_cast<u8>(digits);
    value = first;
    isTyped = false;
}

void RegisterEntry::typeValue(int digit, int wrapsAt)
{
    value = ((std::exchange(isTyped, true) ? value : 0) * 10 + digit) % wrapsAt;
    --digitsLeft;
}

void RegisterEntry::typeStep(int digit) { digitsLeft == 0 ? press(ENTER) : typeValue(digit, 100); }
void RegisterEntry::typeLoops(int digit)
{
    if (digitsLeft == 0)
        return press(ENTER);
    typeValue(digit, 1000);
    value = std::min(value, MOST_LOOPS);
}

void RegisterEntry::typeTime(int digit)
{
    typeValue(digit, 10000);
    if (digitsLeft == 0)
        press(ENTER);
}

// Two kinds take turns.
void RegisterEntry::typeType(int digit)
{
    constexpr int NEXT_KIND = 6;
    if (digit == NEXT_KIND)
        value = value == LINEAR_STEP ? S_LINEAR_STEP : LINEAR_STEP;
}

void RegisterEntry::clearValue(int)
{
    if (last == EFFECT_DURATION)
        return beginEffectDuration();
    static constexpr u8 DIGITS[] = {2, 4, 4, 0, 3};
    beginValue(last, DIGITS[last - STEP], last == STEP_TYPE ? LINEAR_STEP : 0);
    time = {};
}

// The step may not be told yet, or there is none: then the digits that follow are still meant for its value, and not for
// the sequence.
void RegisterEntry::beginHold()
{
    const auto& frame = memory().stepAt(keyframe());
    beginValue(HOLD_TIME, 4, static_cast<int>(frame.seqObjType == HOLD_STEP ? frame.duration : frame.holdTime));
}
void RegisterEntry::beginStepDuration()
{
    beginValue(STEP_DURATION, 4, static_cast<int>(memory().stepAt(transition()).duration));
}
void RegisterEntry::beginType()
{
    beginValue(STEP_TYPE, 0, std::max<int>(memory().stepAt(transition()).seqObjType, LINEAR_STEP));
}

void RegisterEntry::takeStep(int)
{
    const auto identity = static_cast<u16>(value);
    const u32 hold = stepHold + (isShift ? memory().stepAt(cursor()).holdTime + 0 : 0);
    if (stepType == SNAPSHOT_STEP || stepType == TIMELINE_STEP)
        tellStep(cursor(), stepOperation, stepType, hold, identity);
    else
        tellStep(cursor(), stepOperation, stepType, identity);
}

void RegisterEntry::takeHold(int)
{
    const int frame = keyframe();
    const auto& step = memory().stepAt(frame);
    const u32 hold = static_cast<u32>(value) + (isShift ? step.holdTime + 0 : 0);
    if (frame >= 0)
        tellStep(frame, CHANGE_STEP_VALUE, step.seqObjType, hold, step.objectIdentity);
}

void RegisterEntry::takeTransition(int)
{
    const bool isTime = last == STEP_DURATION;
    const int changed = transition();
    const auto& step = memory().stepAt(changed);
    const u8 type = isTime ? step.seqObjType : static_cast<u8>(value);
    const u32 length = isTime ? static_cast<u32>(value) + (isShift ? step.duration + 0 : 0) : step.duration + 0;
    go(EDITING);
    if (changed >= 0 && type == SMOOTH_STEP)
        tellStep(changed, CHANGE_STEP_VALUE, type, length, step.tension, step.bias, step.continuity, step.weight);
    else if (changed >= 0)
        tellStep(changed, CHANGE_STEP_VALUE, type, length);
}

void RegisterEntry::takeLoops(int)
{
    const auto& step = memory().stepAt(cursor());
    const int loops = value + (isShift ? step.loopCount : 0);
    tellStep(cursor(), CHANGE_STEP_VALUE, step.seqObjType, static_cast<u8>(std::min(loops, MOST_LOOPS)));
}

// --- the whole effect's duration -----------------------------------------------------------------------------------

void RegisterEntry::beginEffectDuration()
{
    const auto now = std::bit_cast<TBinaryTime>(u32{this->now().effectDuration});
    const bool isCleared = last == EFFECT_DURATION;
    go(EFFECT_DURATION);
    digitsLeft = 8;
    const int parts[] = {now.hours, now.minutes, now.seconds, now.fields / 2};
    for (std::size_t i = 0; i < time.size(); ++i)
        time[i] = static_cast<u8>(isCleared ? 0 : i % 2 == 0 ? parts[i / 2] / 10 : parts[i / 2] % 10);
}

void RegisterEntry::typeEffectDuration(int digit)
{
    if (digitsLeft == 8)
        time = {};
    std::shift_left(time.begin(), time.end(), 1);
    time.back() = static_cast<u8>(digit);
    if (--digitsLeft == 0)
        press(ENTER);
}

void RegisterEntry::takeEffectDuration(int)
{
    const auto part = [&](std::size_t place) { return time[place] * 10 + time[place + 1]; };
    const TBinaryTime typed(part(0), std::min(part(2), 59), std::min(part(4), 59), part(6) * 2);
    send(TO_MAINFRAME, AC_SET_ABSOLUTE, CMemo::EffectDuration, typed.bcd());
}

// --- lines ---------------------------------------------------------------------------------------------------------

// Five characters of a step; in place of a transition, those of its neighbour.
std::string RegisterEntry::stepText(int number, int direction) const
{
    const auto& step = memory().stepAt(number);
    const std::string name = SeqObjTypeName(step);
    switch (step.seqObjType) {
    case KEYFRAME:
        return printed("%.2s%3d", name.c_str(), step.objectIdentity + 0);
    case SNAPSHOT_STEP:
    case TIMELINE_STEP:
        return printed("%.3s%02d", name.c_str(), step.objectIdentity + 0);
    case MACRO_STEP:
        return printed("%.3s%2d", name.c_str(), step.objectIdentity + 0);
    default:
        return !isTransition(step.seqObjType) ? name : direction != 0 ? stepText(number + direction, 0) : "";
    }
}

std::string RegisterEntry::editLine(State state) const
{
    const auto& frame = memory().stepAt(keyframe());
    const int number = frame.objectIdentity;
    const std::string name = frame.seqObjType == SNAPSHOT_STEP   ? printed("SN %02d", number)
                             : frame.seqObjType == TIMELINE_STEP ? printed("TL %02d", number)
                             : frame.seqObjType == HOLD_STEP     ? "     "
                                                                 : printed("KF%3d", number);
    switch (state) {
    case EDITING:
        return printed("E %02d %.5s %.5s", index, stepText(cursor() - 1, -1).c_str(), stepText(cursor(), 1).c_str());
    case STEP: {
        TSequenceObjectTriggerCmdName step{};
        step.seqObjType = stepType;
        return printed("%.3s %.5s %02d", stepOperation == INSERT_STEP ? "INS" : "   ", SeqObjTypeName(step).c_str(),
                       value);
    }
    case HOLD_TIME:
        return frame.seqObjType == NO_STEP ? "" : name + printed("  Hold %4d", value);
    case STEP_DURATION:
        return name + printed(" Trans %4d", value);
    case STEP_TYPE:
        return name + printed(" %.10s", TransTypeName(static_cast<u8>(value)));
    case LOOP_COUNT:
        return printed("Loop count %03d ?", value);
    case ATL_EDITING:
        return printed("ATL edit reg: %02d", index);
    case LEAVE_CONFIRM:
        return "Enter to save or";
    default:
        return printed("EffD %d%d:%d%d:%d%d:%d%d", time[0], time[1], time[2], time[3], time[4], time[5], time[6],
                       time[7]);
    }
}
