// The sequences of timeline registers: how they are edited, and how they run.

#include "peers/mainframe/memories.h"

#include "com/core/database.h"
#include "com/system/system.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "panel/memory/macro_object.h"
#include "peers/mainframe/behaviour.h"
#include "peers/mainframe/contacts.h"
#include "peers/mainframe/machines.h"
#include "platform/io/io.h"

#include <algorithm>
#include <bit>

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

// What a register has that was never edited.
static const Sequence& emptySequence()
{
    static const Sequence all{stepOf(START_STEP), stepOf(END_STEP)};
    return all;
}

const Sequence& Memory::shown() const
{
    if (isEditing())
        return *own.edited;
    const Sequence& onProgram = own.registers[state().pgmRegisterIndex].sequence;
    return onProgram.empty() ? emptySequence() : onProgram;
}

// --- loops and times -----------------------------------------------------------------------------------------------

namespace {

// No loop lies in another one, and both its ends have the count of the begin. 0: it runs until it is stopped.
struct Loop {
    std::size_t begin, end;
    u8 count;
    u32 rounds() const { return std::max<u32>(count, 1); }
};

}  // namespace

static std::optional<Loop> loopAround(const Sequence& all, std::size_t step)
{
    const auto type = [&all](std::size_t place) { return all[place].step.seqObjType; };
    std::size_t begin = step, end = step;
    while (begin > 0 && type(begin) != LOOP_BEGIN && (begin == step || type(begin) != LOOP_END))
        --begin;
    while (end + 1 < all.size() && type(end) != LOOP_END && (end == step || type(end) != LOOP_BEGIN))
        ++end;
    if (type(begin) != LOOP_BEGIN || type(end) != LOOP_END)
        return {};
    return Loop{begin, end, all[begin].step.loopCount};
}

static u32 lengthOf(const SequenceStep& one) { return one.step.holdTime + one.step.duration; }

// The frames before each step, and before the end: a loop that has ended has run as often as it is counted.
static std::vector<u32> timesOf(const Sequence& all)
{
    std::vector<u32> times;
    u32 frames = 0;
    for (std::size_t i = 0; i < all.size(); ++i) {
        times.push_back(frames);
        frames += lengthOf(all[i]);
        if (all[i].step.seqObjType != LOOP_END)
            continue;
        if (const auto loop = loopAround(all, i))
            frames += (loop->rounds() - 1) * (frames - times[loop->begin]);
    }
    times.push_back(frames);
    return times;
}

// --- editing -------------------------------------------------------------------------------------------------------

void Memory::edit()
{
    interrupt();
    const Register& source = own.registers[state().prstRegisterIndex];
    own.edited = source.sequence.empty() ? emptySequence() : source.sequence;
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
    tellSequence();
}

void Memory::undoEdit()
{
    if (!isEditing())
        return;
    std::swap(*own.edited, own.beforeEdit);
    tellSequence();
}

// It belongs to the frame after it, or to the one before it.
static bool isTransitionAfterFrame(Mainframe& mainframe)
{
    return mainframe.unit(CSystem::ADDRESS).record<TSystemEnvironment>().americanizedTMem != 0;
}

// From one frame to the next there is one transition, wherever it stands among the steps between them; the sequence may
// dissolve into its first one. Keyframes are numbered.
void Memory::arrange()
{
    Sequence& all = *own.edited;
    const auto cursor = std::min<std::size_t>(state().seqObjectIndex, all.size() - 1);
    const auto before = std::count_if(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(cursor),
                                      [](const SequenceStep& one) { return !isBetween(one); });
    const bool isFirstKept = isTransitionAfterFrame(mainframe);
    Sequence arranged;
    u16 number = 0;
    bool isAfterFrame = false;
    std::size_t transition = 0;  // that has come since the last frame; 0: none
    const auto dropTransition = [&] {
        if (transition != 0)
            arranged.erase(arranged.begin() + static_cast<std::ptrdiff_t>(transition));
        transition = 0;
    };
    for (const SequenceStep& one : all) {
        if (isBetween(one)) {
            if (transition != 0 && isFirstKept)
                continue;
            dropTransition();
            transition = arranged.size();
        } else if (isFrame(one)) {
            if (isAfterFrame && transition == 0) {
                arranged.push_back(stepOf(LINEAR_STEP));
                arranged.back().step.duration = static_cast<u32>(state().autoTime);
            }
            isAfterFrame = true;
            transition = 0;
        }
        arranged.push_back(one);
        if (one.step.seqObjType == KEYFRAME)
            arranged.back().step.objectIdentity = ++number;
    }
    dropTransition();
    for (std::size_t i = 0; i < arranged.size(); ++i)
        if (arranged[i].step.seqObjType == LOOP_END)
            if (const auto loop = loopAround(arranged, i))
                arranged[i].step.loopCount = loop->count;
    all = std::move(arranged);
    std::ptrdiff_t passed = 0;
    std::size_t place = 0;
    while (place + 1 < all.size() && (passed < before || isBetween(all[place])))
        passed += !isBetween(all[place++]);
    state().seqObjectIndex = static_cast<s16>(std::max<std::size_t>(place, 1));
}

void Memory::change(const SequenceStep& sent, u8 operation, u8 clipboard)
{
    const TSequenceObjectTriggerCmdName& step = sent.step;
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
    SequenceStep changed = sent;
    if (step.seqObjType == KEYFRAME)
        changed.contents = now();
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
        if (isTransition(step.seqObjType)) {
            changeTransition(place, step);
        } else if (!isLast) {
            changed.contents = at->contents;
            *at = changed;
        }
        if (const auto loop = loopAround(all, place); loop && step.seqObjType == LOOP_END)
            all[loop->begin].step.loopCount = step.loopCount;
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

// A transition is changed itself, or for the frame that it belongs to: its time alone then.
void Memory::changeTransition(std::size_t place, const TSequenceObjectTriggerCmdName& step)
{
    Sequence& all = *own.edited;
    const bool isAfter = isTransitionAfterFrame(mainframe);
    std::size_t found = place;
    while (found > 0 && found + 1 < all.size() && !isBetween(all[found]))
        found = isAfter ? found + 1 : found - 1;
    if (found == 0 && place == 1)
        all.insert(all.begin() + 1, SequenceStep{step, {}});
    if (!isBetween(all[found]))
        return;
    all[found].step.duration = step.duration;
    if (found == place)
        all[found].step.seqObjType = step.seqObjType;
}

// New times and types for all steps. Without any, what the operator has changed since the keyframe at the cursor, or
// the one before it, goes into all keyframes.
void Memory::changeAll(TCmdDestObj of, const ForAll& change)
{
    constexpr u8 ANY = 0xFF, SAME_TYPE = 0xFF;
    constexpr u16 SAME = 0xFFFF;
    Sequence& all = *own.edited;
    own.beforeEdit = all;
    const bool isOfPicture =
        change.transitionTime == SAME && change.holdTime == SAME && change.transitionType == SAME_TYPE;
    std::size_t cursor = std::min<std::size_t>(state().seqObjectIndex, all.size() - 1);
    while (cursor > 0 && all[cursor].step.seqObjType != KEYFRAME)
        --cursor;
    Contents changed = isOfPicture ? now() : Contents{};
    std::erase_if(changed, [&](const auto& one) {
        const auto& [touched, record] = one;
        const bool isMeant = (of.cd == ANY || of.cd == touched.cd) && (of.co == ANY || of.co == touched.co);
        const auto before = all[cursor].contents.find(touched);
        return !isMeant || before == all[cursor].contents.end() || before->second == record;
    });
    for (std::size_t i = change.first; i < all.size() && i <= change.last; ++i) {
        TSequenceObjectTriggerCmdName& step = all[i].step;
        if (isBetween(all[i]) && change.transitionTime != SAME)
            step.duration = change.transitionTime + 0u;
        if (isBetween(all[i]) && change.transitionType != SAME_TYPE)
            step.seqObjType = change.transitionType;
        if (isFrame(all[i]) && change.holdTime != SAME)
            step.holdTime = change.holdTime + 0u;
        if (step.seqObjType == KEYFRAME)
            for (const auto& [touched, record] : changed)
                all[i].contents[touched] = record;
    }
    tellSequence();
}

// --- panels --------------------------------------------------------------------------------------------------------

void Memory::tellSequence()
{
    state().numSeqObjects = static_cast<s16>(shown().size());
    mainframe.tell(object, CMemo::TotalObjects);
    moveCursor(state().seqObjectIndex);
    tellSteps(0, shown().size());
    tellLength();
}

void Memory::tellTime(u8 kw, u32 frames)
{
    const TBinaryTime time(static_cast<int>(2 * frames));
    (kw == CMemo::CursorTime ? state().cursorTime : state().totalTime) = std::bit_cast<u32>(time);
    mainframe.tell(object, kw, time.bcd());
}

void Memory::tellLength() { tellTime(CMemo::TotalTime, timesOf(shown()).back()); }

// While a loop has a begin before the cursor and no end yet, the operator is offered the end.
void Memory::tellLoop()
{
    const auto isOfLoop = [](const SequenceStep& one) {
        return one.step.seqObjType == LOOP_BEGIN || one.step.seqObjType == LOOP_END;
    };
    const auto cursor = own.edited->begin() + state().seqObjectIndex;
    const auto before = std::find_if(std::reverse_iterator(cursor), own.edited->rend(), isOfLoop);
    const auto next = std::find_if(cursor, own.edited->end(), isOfLoop);
    const bool isOpen = before != own.edited->rend() && before->step.seqObjType == LOOP_BEGIN &&
                        (next == own.edited->end() || next->step.seqObjType == LOOP_BEGIN);
    if (isOpen != (state().loop != 0)) {
        state().loop = isOpen;
        mainframe.tell(object, CMemo::Loop);
    }
}

// Between the begin and the end.
void Memory::setCursor(int index)
{
    const int last = std::max(static_cast<int>(shown().size()) - 1, 1);
    state().seqObjectIndex = static_cast<s16>(std::clamp(index, 1, last));
    mainframe.tell(object, CMemo::CursorIndex);
    if (isEditing())
        tellLoop();
}

void Memory::moveCursor(int index)
{
    setCursor(index);
    tellTime(CMemo::CursorTime, timesOf(shown())[static_cast<std::size_t>(state().seqObjectIndex + 0)]);
}

void Memory::goTo(int step)
{
    const Sequence& all = shown();
    const int last = std::max(static_cast<int>(all.size()) - 1, 0);
    const auto isPassed = [&all](int place) { return isBetween(all[static_cast<std::size_t>(place)]); };
    const bool isBack = step < state().seqObjectIndex;
    step = std::clamp(step, 0, last);
    while (isBack && step > 1 && isPassed(step))
        --step;
    while (step < last && isPassed(step))
        ++step;
    moveCursor(step);
}

void Memory::view()
{
    const std::size_t cursor = state().seqObjectIndex;
    if (!isEditing() || state().show == 0 || cursor >= own.edited->size() || !isFrame((*own.edited)[cursor]))
        return;
    if (state().pgmRegisterIndex != state().prstRegisterIndex)
        name(state().prstRegisterIndex);
    show((*own.edited)[cursor]);
}

void Memory::tellSteps(std::size_t first, std::size_t count)
{
    constexpr u8 NO_OPERATION = 0;
    const Sequence& all = shown();
    for (std::size_t i = first; i < std::min(first + count, all.size()); ++i) {
        std::array<u8, 64> bytes;
        Writer data(bytes);
        data.put(static_cast<u16>(i));
        data.put(NO_OPERATION);
        putStep(data, all[i].step);
        mainframe.tell(object, CMemo::SequenceObject, data.written());
    }
}

// --- running -------------------------------------------------------------------------------------------------------

void Memory::wait(u8 reason, const TSequenceObject& until)
{
    constexpr u8 FIRST_CONTACT = 1;
    state().waitForWhat = reason;
    state().waitStatus = reason != NO_REASON;
    state().waitGpi = std::max(static_cast<u8>(until.objectIdentity), FIRST_CONTACT);
    const auto [hours, minutes, seconds, frames] = until.absoluteTime.bcd();
    mainframe.tell(object, CMemo::Pause, std::array<u8, 6>{reason, hours, minutes, seconds, frames, state().waitGpi});
}

void Memory::contactClosed(u8 gpi)
{
    if (state().waitStatus != 0 && state().waitForWhat == UNTIL_CONTACT && state().waitGpi == gpi)
        goOn();
}

// The time of day comes once a day.
void Memory::waitForTime(const TSequenceObject& until)
{
    constexpr int DAY = 24 * 60 * 60, TICKS = 200;
    wait(UNTIL_TIME, until);
    const TBinaryTime& time = until.absoluteTime;
    const int now = static_cast<int>(io::time() % DAY), then = (time.hours * 60 + time.minutes) * 60 + time.seconds;
    mainframe.after((then - now + DAY) % DAY * TICKS, [&mainframe = mainframe, object = object, run = own.run.count] {
        Memory memory(mainframe, object);
        if (memory.own.run.count == run)
            memory.goOn();
    });
}

// An output closes, or it is as if an input had closed: of the mainframe or of the panel.
void Memory::trigger(u8 port)
{
    enum Kind { OUTPUT, INPUT, PANEL_OUTPUT, PANEL_INPUT };
    struct Ports {
        u8 first, last;
        Kind kind;
        u8 number;  // of the first one
    };
    static constexpr Ports ALL[]{{0x01, 0x40, OUTPUT, 1},          {0x41, 0x60, INPUT, 1},
                                 {0x81, 0x86, PANEL_OUTPUT, 0x81}, {0xA0, 0xBF, OUTPUT, 65},
                                 {0xC1, 0xC6, PANEL_INPUT, 0x81},  {0xE0, 0xFF, OUTPUT, 97}};
    constexpr int PULSE_TICKS = 20;
    const auto ports =
        std::ranges::find_if(ALL, [&](const Ports& each) { return port >= each.first && port <= each.last; });
    if (ports == std::end(ALL))
        return;
    const auto number = static_cast<u8>(ports->number + port - ports->first);
    const TCmdDestObj output{CD_GPO, number};
    switch (ports->kind) {
    case OUTPUT:
        setOutput(mainframe, output, true);
        return mainframe.after(PULSE_TICKS, [&mainframe = mainframe, output] { setOutput(mainframe, output, false); });
    case INPUT:
        CDataBase::GetInstance()->forEach<CMemo>(
            [&](CMemo& each) { Memory(mainframe, each.GetCmdDestObj()).contactClosed(number); });
        return;
    case PANEL_OUTPUT:
        return mainframe.ask(output, CGPO::Trigger, {});
    case PANEL_INPUT:
        return mainframe.ask({CD_GPI, number}, CGPI::Trigger, {});
    }
}

bool Memory::stands() const
{
    const u8 mode = state().operationMode;
    return (mode == CMemo::STOP || mode == CMemo::FADE) && state().transport.tmcState == TAPE_STOP;
}

void Memory::pause()
{
    if (state().waitStatus != 0 || state().transport.tmcState == TAPE_STOP)
        return;
    ++own.run.count;
    wait(PAUSED);
}

// What a pause has left of a step still comes.
void Memory::goOn()
{
    if (state().waitStatus == 0)
        return;
    ++own.run.count;
    wait(NO_REASON);
    own.run.toCome != 0 ? stay() : play(own.run.next);
}

void Memory::run(Direction direction)
{
    const u8 number = state().prstRegisterIndex;
    if (own.registers[number].entry.registerType != TIMELINE)
        return dissolve();
    interrupt();
    own.beforeRecall = {state().pgmRegisterIndex, now()};
    start(number, CMemo::FADE, direction);
}

void Memory::start(u8 number, u8 mode, Direction direction)
{
    if (isEditing())
        endEdit(isKept);
    const bool isBackwards = direction == BACKWARDS;
    beginRun(number, mode, isBackwards ? TAPE_REVERSE : TAPE_PLAY);
    own.run.isBackwards = isBackwards;
    play(isBackwards ? shown().size() - 2 : 1);
}

// From one end to the other the register on preset comes. A sequence is led through its time.
void Memory::moveLever(Lever& lever, int position)
{
    const Lever::Way way = lever.move(position, own.run.led);
    if (stands() && way.passes(own.run.led))
        lead(way.to, lever.goesUp());
    if (lever.way() != own.run.led)
        lever.beginHere();
}

void Memory::lead(int progress, bool goesUp)
{
    const bool begins = state().operationMode == CMemo::STOP;
    const u8 number = begins ? state().prstRegisterIndex : state().pgmRegisterIndex, left = state().pgmRegisterIndex;
    const Register& source = own.registers[number];
    const bool isSequence = source.entry.registerType == TIMELINE;
    if (source.entry.registerType == EMPTY_REGISTER)
        return;
    if (begins) {
        state().tBarDirection = goesUp;
        mainframe.tell(object, CMemo::TBarDirection);
    }
    if (begins && progress != 0) {
        beginRun(number, CMemo::FADE);
        if (isSequence)
            own.beforeRecall = {left, now()};
        else
            own.run.left = left;
    }
    own.run.led = progress;
    if (isSequence && progress != 0)
        showAt(static_cast<u32>(s64{timesOf(source.sequence).back()} * progress / Lever::END));
    if (progress == Lever::END && !isSequence)
        arrive();
    else if (progress == 0 || progress == Lever::END)
        stop();
}

static void command(Mainframe& mainframe, TCmdDestObj object, u8 kw, std::span<const u8> data)
{
    CVideoObjectMsg msg;
    msg.argumentClass = AC_SET_ABSOLUTE;
    msg.destination = object;
    msg.kw = kw;
    msg.data = data;
    obey(mainframe, msg);
}

// What a macro had recorded goes to the mainframe itself, or back to the panels. It may change the sequence.
static void sendCommand(Mainframe& mainframe, const SequenceStep one)
{
    constexpr u8 TO_PANEL = 2;
    std::span<const u8> left = one.command;
    for (CVideoObjectMsg msg; takeMessage(left, msg);)
        one.step.destination == TO_PANEL ? mainframe.passOn(msg) : obey(mainframe, msg);
}

// The step has the machine's address in one number, and how it moves in a code of its own.
static void drive(Mainframe& mainframe, const TSequenceObject& step)
{
    enum Place : u8 { IN, OUT, TIME };
    // clang-format off
    constexpr std::pair<StepMotion, TapeMotion> MOTIONS[] = {
        {TMC_STOP, TAPE_STOP},       {TMC_PLAY, TAPE_PLAY},       {TMC_VARIABLE, TAPE_VARIABLE},
        {TMC_WIND, TAPE_FORWARD},    {TMC_REVERSE, TAPE_REVERSE}, {TMC_RECORD, TAPE_RECORD},
        {TMC_RECORD_CLIP, TAPE_RECORD_NEW},
    };
    // clang-format on
    constexpr std::pair<StepMotion, Place> PLACES[] = {{TMC_GO_TO, TIME}, {TMC_CUE_IN, IN}, {TMC_CUE_OUT, OUT}};
    const s32 speed = std::bit_cast<TBinaryTimeSpeed>(step.absoluteTime).Speed();
    const bool isBack = step.tmc == TMC_WIND && speed < 0;
    const TCmdDestObj machine{static_cast<u8>(step.objectIdentity), static_cast<u8>(step.objectIdentity >> 8)};
    if (CDataBase::GetInstance()->GetEntryMsgTarget(machine) == nullptr)
        return;
    if (step.tmc == TMC_VARIABLE && Machine::isOne(machine))
        return Machine(mainframe, machine).vary(speed);
    for (const auto& [code, motion] : MOTIONS)
        if (code == step.tmc)
            command(mainframe, machine, CVqVtrDev::TapeMotion, std::array<u8, 1>{isBack ? TAPE_REWIND : motion});
    const auto [hours, minutes, seconds, frames] = step.absoluteTime.bcd();
    for (const auto& [code, place] : PLACES)
        if (code == step.tmc)
            command(mainframe, machine, CVqVtrDev::Goto, std::array<u8, 5>{place, hours, minutes, seconds, frames});
}

void Memory::show(const SequenceStep& frame)
{
    const Register* const source = frame.step.seqObjType == SNAPSHOT_STEP ? at(frame.step.objectIdentity) : nullptr;
    replaceAll(mainframe, recalled(source != nullptr ? source->contents : frame.contents));
}

// The frame that is due by then.
void Memory::showAt(u32 frames)
{
    const Sequence& all = shown();
    const std::vector<u32> times = timesOf(all);
    std::optional<std::size_t> due;
    for (std::size_t i = 0; i < all.size(); ++i)
        if (isFrame(all[i]) && (!due || times[i] <= frames))
            due = i;
    if (!due)
        return;
    show(all[*due]);
    moveCursor(static_cast<int>(*due));
}

// At the end of the way the next one may go back.
void Memory::end()
{
    if (state().flipFlop != 0) {
        state().reverse = state().reverse == 0;
        mainframe.tell(object, CMemo::Reverse);
    }
    stop();
}

// Where a loop ends it may go back to its begin. Backwards the two change places.
std::size_t Memory::afterLoop(std::size_t step)
{
    const auto loop = loopAround(shown(), step);
    const bool begins = !loop || step == (own.run.isBackwards ? loop->end : loop->begin);
    if (begins || (loop->count != 0 && ++own.run.rounds == loop->count)) {
        own.run.rounds = 0;
        return after(step);
    }
    return after(own.run.isBackwards ? loop->end : loop->begin);
}

// Since the begin of the sequence, whichever way it runs.
u32 Memory::timeNow() const
{
    const Sequence& all = shown();
    const MemoryRun& run = own.run;
    const std::vector<u32> times = timesOf(all);
    const u32 length = lengthOf(all[run.step]);
    u32 frames = times[run.step] + (run.isBackwards ? length - std::min(run.passed, length) : run.passed);
    if (const auto loop = loopAround(all, run.step)) {
        const u32 before = run.isBackwards ? loop->rounds() - 1 - run.rounds : run.rounds;
        frames += before * (times[loop->end] - times[loop->begin]);
    }
    return frames;
}

void Memory::play(std::size_t step)
{
    constexpr u32 LONGEST = 9999;
    const Sequence& all = shown();
    if (step >= all.size() || all[step].step.seqObjType == (own.run.isBackwards ? START_STEP : END_STEP))
        return end();
    const SequenceStep one = all[step];  // what it does may change the sequence
    const int run = own.run.count;
    own.run.step = step;
    own.run.next = after(step);
    own.run.passed = own.run.toCome = 0;
    setCursor(static_cast<int>(step));
    tellTime(CMemo::CursorTime, timeNow());
    switch (one.step.seqObjType) {
    case KEYFRAME:
    case SNAPSHOT_STEP:
        show(one);
        if (state().stopNextKFrame != 0)
            return wait(AT_KEYFRAME);
        break;
    case LOOP_BEGIN:
    case LOOP_END:
        own.run.next = afterLoop(step);
        break;
    case GPO_STEP:
        trigger(static_cast<u8>(one.step.objectIdentity));
        break;
    case MACRO_STEP:
        mainframe.ask(CMpMaKEMemo::ADDRESS, CMpMaKEMemo::Play,
                      std::array{static_cast<u8>(one.step.objectIdentity + 1)});
        break;
    case TRANSPORT_STEP:
        drive(mainframe, one.step);
        break;
    case COMMAND_STEP:
        sendCommand(mainframe, one);
        break;
    case TIMELINE_STEP:
    case PBUS_STEP:
        io::printf("mainframe: can't do this: step %d of register %d, %s %d\n", static_cast<int>(step),
                   state().pgmRegisterIndex, one.step.seqObjType == TIMELINE_STEP ? "timeline" : "P-Bus register",
                   one.step.objectIdentity + 0);
        break;
    case GPI_STEP:
    case WAIT_FOR_USER:
    case WAIT_FOR_TIMECODE:
        return wait(one.step.seqObjType == GPI_STEP        ? UNTIL_CONTACT
                    : one.step.seqObjType == WAIT_FOR_USER ? UNTIL_USER
                                                           : UNTIL_TIMECODE,
                    one.step);
    case WAIT_FOR_TIME:
        return waitForTime(one.step);
    default:
        break;
    }
    if (own.run.count != run)
        return;  // it has recalled another register
    own.run.toCome = std::min(lengthOf(one), LONGEST);
    stay();
}

// The cursor moves on with the time.
void Memory::stay()
{
    constexpr int TICKS_OF_FRAME = 8;
    constexpr u32 AT_ONCE = 5;
    const u32 now = std::min(own.run.toCome, AT_ONCE);
    const auto goOn = [&mainframe = mainframe, object = object, run = own.run.count, now] {
        Memory memory(mainframe, object);
        if (memory.own.run.count != run)
            return;
        memory.own.run.passed += now;
        memory.own.run.toCome -= now;
        if (memory.own.run.toCome == 0)
            return memory.play(memory.own.run.next);
        memory.tellTime(CMemo::CursorTime, memory.timeNow());
        memory.stay();
    };
    mainframe.after(std::max(static_cast<int>(now) * TICKS_OF_FRAME, 1), goOn);
}

}  // namespace peer
