// The sequences of timeline registers: how they are edited, and how they run.

#include "peers/mainframe/memories.h"

#include <algorithm>

namespace peer {

static bool isFrame(const SequenceStep& one)
{
    const u8 type = one.step.seqObjType;
    return type == KEYFRAME || type == SNAPSHOT_STEP || type == TIMELINE_STEP;
}
static bool isBetween(const SequenceStep& one) { return isTransition(one.step.seqObjType); }

static SequenceStep stepOf(StepType type)
{
    SequenceStep made;
    made.step.seqObjType = type;
    return made;
}

// --- editing -------------------------------------------------------------------------------------------------------

void Memory::edit()
{
    const Register& source = own.registers[state().prstRegisterIndex];
    own.edited = source.sequence.empty() ? Sequence{stepOf(START_STEP), stepOf(END_STEP)} : source.sequence;
    own.beforeEdit = *own.edited;
    state().seqObjectIndex = 1;
    setMode(CMemo::EDIT);
    tellSequence();
}

void Memory::endEdit(Edit edit)
{
    const u8 number = state().prstRegisterIndex;
    Register& target = own.registers[number];
    if (edit == isKept && std::ranges::any_of(*own.edited, isFrame)) {
        target.sequence = *own.edited;
        target.entry.registerType = TIMELINE;
        tell(number);
        countSpace();
    }
    own.edited.reset();
    setMode(CMemo::STOP);
}

void Memory::undoEdit()
{
    if (!isEditing())
        return;
    std::swap(*own.edited, own.beforeEdit);
    tellSequence();
}

// Two frames that follow each other have one transition between them, and keyframes are numbered.
void Memory::arrange()
{
    Sequence& all = *own.edited;
    const auto cursor = std::min<std::size_t>(state().seqObjectIndex, all.size() - 1);
    const auto before = std::count_if(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(cursor),
                                      [](const SequenceStep& one) { return !isBetween(one); });
    Sequence arranged;
    u16 number = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (isBetween(all[i]))
            continue;
        if (!arranged.empty() && isFrame(arranged.back()) && isFrame(all[i])) {
            const bool hasOne = isBetween(all[i - 1]);
            arranged.push_back(hasOne ? all[i - 1] : stepOf(LINEAR_STEP));
            if (!hasOne)
                arranged.back().step.duration = static_cast<u32>(state().autoTime);
        }
        arranged.push_back(all[i]);
        if (all[i].step.seqObjType == KEYFRAME)
            arranged.back().step.objectIdentity = ++number;
    }
    all = std::move(arranged);
    std::ptrdiff_t passed = 0;
    std::size_t place = 0;
    while (place + 1 < all.size() && (passed < before || isBetween(all[place])))
        passed += !isBetween(all[place++]);
    state().seqObjectIndex = static_cast<s16>(std::max<std::size_t>(place, 1));
}

void Memory::change(const TSequenceObjectTriggerCmdName& step, u8 operation, u8 clipboard)
{
    Sequence& all = *own.edited;
    auto& kept = own.clipboards[clipboard % own.clipboards.size()];
    if (step.seqObjIndex == NOWHERE) {
        if (operation == CUT_STEP)
            kept.reset();
        return;
    }
    const std::size_t place = step.seqObjIndex;
    if (place == 0 || place >= all.size())
        return;
    const auto at = all.begin() + static_cast<std::ptrdiff_t>(place);
    const bool isLast = place + 1 == all.size();
    const Sequence before = all;
    SequenceStep changed{step, step.seqObjType == KEYFRAME ? now() : Contents{}};
    switch (operation) {
    case INSERT_STEP:
        all.insert(at, changed);
        state().seqObjectIndex = static_cast<s16>(state().seqObjectIndex + 1);
        break;
    case INSERT_AFTER:
        all.insert(isLast ? at : at + 1, changed);
        state().seqObjectIndex = static_cast<s16>(state().seqObjectIndex + 1);
        break;
    case CHANGE_STEP:
        if (!isLast)
            *at = changed;
        break;
    case CHANGE_STEP_VALUE:
        if (!isLast) {
            changed.contents = at->contents;
            *at = changed;
        }
        break;
    case COPY_STEP:
    case CUT_STEP:
        if (!isLast)
            kept = *at;
        if (operation == COPY_STEP)
            return;
        [[fallthrough]];
    case DELETE_STEP:
        if (!isLast)
            all.erase(at);
        break;
    case PASTE_BEFORE:
    case PASTE_AFTER:
        if (kept.has_value())
            all.insert(operation == PASTE_BEFORE || isLast ? at : at + 1, *kept);
        break;
    default:
        return;
    }
    own.beforeEdit = before;
    arrange();
    tellSequence();
}

// --- panels --------------------------------------------------------------------------------------------------------

void Memory::tellSequence()
{
    const auto count = static_cast<u16>(own.edited->size());
    state().numSeqObjects = static_cast<s16>(count);
    const auto cursor = static_cast<u16>(state().seqObjectIndex);
    mainframe.tell(object, CMemo::TotalObjects, std::array{static_cast<u8>(count), static_cast<u8>(count >> 8)});
    mainframe.tell(object, CMemo::CursorIndex, std::array{static_cast<u8>(cursor), static_cast<u8>(cursor >> 8)});
    tellSteps(0, count);
}

void Memory::tellSteps(std::size_t first, std::size_t count)
{
    constexpr u8 NO_OPERATION = 0;
    const Sequence& all = isEditing() ? *own.edited : own.registers[state().pgmRegisterIndex].sequence;
    for (std::size_t i = first; i < std::min(first + count, all.size()); ++i) {
        const TSequenceObjectTriggerCmdName& step = all[i].step;
        std::array<u8, 32> bytes;
        Writer data(bytes);
        data.put(static_cast<u16>(i));
        data.put(NO_OPERATION);
        data.put(step.seqObjType);
        switch (step.seqObjType) {
        case KEYFRAME:
        case SNAPSHOT_STEP:
        case TIMELINE_STEP:
            data.put(step.holdTime);
            data.put(step.objectIdentity);
            break;
        case LOOP_BEGIN:
        case LOOP_END:
            data.put(step.loopCount);
            break;
        case GPO_STEP:
        case GPI_STEP:
        case MACRO_STEP:
            data.put(step.objectIdentity);
            break;
        case TRANSITION_STEP:
        case LINEAR_STEP:
        case S_LINEAR_STEP:
        case SMOOTH_STEP:
        case HOLD_STEP:
            data.put(step.duration);
            if (step.seqObjType == SMOOTH_STEP)
                for (const auto part : {step.tension, step.bias, step.continuity, step.weight})
                    data.put(part);
            break;
        case START_STEP:
        case END_STEP:
        case WAIT_FOR_USER:
            break;
        default:
            continue;  // of times, transports and commands nothing is run here
        }
        mainframe.tell(object, CMemo::SequenceObject, data.written());
    }
}

// --- running -------------------------------------------------------------------------------------------------------

void Memory::wait(u8 reason)
{
    state().waitForWhat = reason;
    state().waitStatus = reason != 0;
    mainframe.tell(object, CMemo::Pause, std::array<u8, 6>{reason, 0, 0, 0, 0, 1});
}

void Memory::goOn()
{
    if (state().waitStatus == 0)
        return;
    wait(0);
    play(own.run, static_cast<std::size_t>(state().seqObjectIndex) + 1, 0);
}

void Memory::play(int run, std::size_t place, int loops)
{
    constexpr u8 UNTIL_USER = 1;
    constexpr int TICKS_OF_FRAME = 8;
    const Sequence& all = own.registers[state().pgmRegisterIndex].sequence;
    if (own.run != run)
        return;
    if (place >= all.size() || all[place].step.seqObjType == END_STEP)
        return stop();
    const SequenceStep& one = all[place];
    u32 frames = isBetween(one) || one.step.seqObjType == HOLD_STEP ? one.step.duration : one.step.holdTime;
    std::size_t next = place + 1;
    switch (one.step.seqObjType) {
    case KEYFRAME:
        replaceAll(mainframe, one.contents);
        break;
    case SNAPSHOT_STEP:
        if (const Register* const source = at(one.step.objectIdentity))
            replaceAll(mainframe, source->contents);
        break;
    case LOOP_END:
        if (++loops < one.step.loopCount)
            while (next > 1 && all[next - 1].step.seqObjType != LOOP_BEGIN)
                --next;
        else
            loops = 0;
        break;
    case WAIT_FOR_USER:
        state().seqObjectIndex = static_cast<s16>(place);
        return wait(UNTIL_USER);
    default:
        break;
    }
    const auto goOn = [&mainframe = mainframe, object = object, run, next, loops] {
        Memory(mainframe, object).play(run, next, loops);
    };
    frames = std::min<u32>(frames, 9999);
    mainframe.after(std::max(static_cast<int>(frames) * TICKS_OF_FRAME, 1), goOn);
}

}  // namespace peer
