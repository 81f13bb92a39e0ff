/*
 * Turns the steps of the edited sequence into text, and the operator's changes into commands for
 * the mainframe. The text comes from a table indexed by step type, whose rows call the small
 * formatters above it. Steps are looked up in the memory of the moment and are not written there:
 * a change leaves as an index, an operation and the step's data, and becomes visible when the
 * mainframe has told the steps again. A macro takes the same way, each of its recorded commands
 * being wrapped into a step of its own.
 */
#include "menu/pages/memory/sequence.h"

#include "com/network/addresses.h"
#include "com/settings/mainframe_environment.h"
#include "menu/pages/memory/pbus_dialog.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"

#include <cmath>

// --- as the operator reads it --------------------------------------------------------------------------------------

namespace {

// What a kind of step is called on buttons, and the line that describes one. Without a line the name does.
struct StepKind {
    const char* name;
    std::string (*describe)(const SequenceStep&) = nullptr;
};

// Cuts the text at 127 characters. The values pass through C varargs, so they have to be plain
// numbers and pointers that fit the form; the `+ 0` and the casts at the calls see to that.
template <class... Values>
std::string print(const char* form, Values... values)
{
    char text[128];
    std::snprintf(text, sizeof text, form, values...);
    return text;
}

std::string keyframe(const SequenceStep& step)
{
    // The times shown come from two steps: the hold time from this one, the transition time from
    // its transition. -1 tells that there is none.
    const SequenceStep* const transition = transitionOf(step);
    return print("KF %d hold time: %d trans time: %d %s", step.objectIdentity + 0, static_cast<int>(step.holdTime),
                 transition ? static_cast<int>(transition->duration) : -1,
                 transition && transition->seqObjType == S_LINEAR_STEP ? "s-lin" : "lin");
}

std::string recall(const char* form, const SequenceStep& step)
{
    // Without a memory the name stays empty, and the line still shows the number.
    const CMemo* const memory = memoryNow();
    const std::string name(memory ? nameOf(memory->registerAt(step.objectIdentity)) : "");
    return print(form, step.objectIdentity + 0, name.c_str());
}

std::string output(const SequenceStep& step)
{
    // The difference to a range's first identity is added to its first number, and the range
    // counts if the result lies inside it. Identity 165 fails the first range, as 165 is above 64,
    // and fits the second: 165 - 160 + 65 = 70, "GPO 70". Identity 70 ends up in the last: 70 - 65
    // + 1 = 6, "T-GPI 6".
    for (const auto& [name, first, last, identity] : CONTACTS)
        if (const int number = step.objectIdentity - identity + first; number >= first && number <= last)
            return print("Trigger %s %d", name, number);
    return "Trigger GPI/O ???";
}

std::string machineOf(u16 identity)
{
    // A row covers `count` consecutive values of co from `first` on; `number` is what the first of
    // them is called. Forms without %d ignore the number they are given.
    struct Machines {
        TCmdDestObj first;
        int count;
        const char* form;
        int number = 1;
    };
    static constexpr Machines ALL[]{
        {{CD_RECORDER, 1}, 4, "MP %d"},   {{CD_RECORDER, 0x10}, 6, "RR Ch %d"}, {{CD_DVE, 1}, 2, "DVE %d"},
        {{CD_DVE, 0x10}, 4, "DVx %d"},    {{CD_DVE, 0x18}, 1, "DVx G"},         {{CD_PP, 0xA0}, 1, "DPM PP"},
        {{CD_ME1, 0xA0}, 1, "DPM ME1"},   {{CD_ME2, 0xA0}, 1, "DPM ME2"},       {{CD_ME3, 0xA0}, 1, "DPM ME3"},
        {{CD_PP, 0x0E}, 1, "E-Mem PP"},   {{CD_ME1, 0x0E}, 1, "E-Mem ME1"},     {{CD_ME2, 0x0E}, 1, "E-Mem ME2"},
        {{CD_ME3, 0x0E}, 1, "E-Mem ME3"}, {{CD_HALF_ME, 0x0E}, 1, "E-Mem MEh"},
    };
    // The identity packs the destination: cd in the low byte, co in the high byte. A recorder with
    // co 0x12 misses the row for 1 to 4 and hits the one from 0x10: 0x12 - 0x10 + 1 = 3, "RR Ch
    // 3".
    const u8 cd = static_cast<u8>(identity), co = static_cast<u8>(identity >> 8);
    for (const auto& [first, count, form, number] : ALL)
        if (first.cd == cd && co >= first.co && co < first.co + count)
            return print(form, co - first.co + number);
    // Reached when no row fits, so the rows for a single E-Mem have to be tried first.
    return cd <= CD_HALF_ME || cd == CD_MASTER_MEMORY ? "Master E-Mem" : "???";
}

std::string motionOf(const SequenceStep& step)
{
    static constexpr const char* NAMES[]{"Stop", "Play",   "",        "",       "Jog",     "Step",
                                         "",     "Cue In", "Cue Out", "Record", "Rev Play"};
    // The same time field carries a speed, a direction or a position, depending on the motion.
    const TBinaryTime& time = step.absoluteTime;
    switch (step.tmc) {
    case TMC_VARIABLE:
        // 65536 reads as 100 %, 32768 as 50 %. lround returns a long, hence %ld.
        return print("Var Speed %ld %%", std::lround(time.Speed() / 655.36));
    case TMC_WIND:
        // A wind has its direction in the hours: 0 is backwards, 99 forwards, and other values are
        // a shuttle.
        return time.hours == 0 ? "Rewind" : time.hours == 99 ? "FFwd" : "Shuttle";
    case TMC_GO_TO:
        // Two fields make a frame: field 49 is shown as frame 24.
        return print("Go to %02d:%02d:%02d.%02d", time.hours, time.minutes, time.seconds, time.fields / 2);
    case TMC_RECORD_CLIP:
        return "Record";
    default:
        return step.tmc < std::size(NAMES) ? NAMES[step.tmc] : "???";
    }
}

std::string timeOfDay(const SequenceStep& step)
{
    const auto [hours, minutes, seconds, fields] = step.absoluteTime;
    return print("Wait for time of day %02d:%02d:%02d:%02d", hours, minutes, seconds, fields / 2);
}

std::string pBus(const SequenceStep& step)
{
    // For this type of step loopCount is no count: it tells which P-Bus order is meant.
    return step.loopCount == PBusOrder::RECALLS    ? print("Recall P-Bus register %d", step.objectIdentity + 0)
           : step.loopCount == PBusOrder::TRIGGERS ? print("Trigger P-Bus register %d", step.objectIdentity + 0)
                                                   : "???";
}

// clang-format off
constexpr StepKind KINDS[STEP_TYPES]{
    {"???",       [](const SequenceStep&) { return std::string(); }},
    {"Start",     [](const SequenceStep&) { return std::string("-------- Start --------"); }},
    {"End",       [](const SequenceStep&) { return std::string("--------  End  --------"); }},
    {"Keyframe",  keyframe},
    {"Snapshot",  [](const SequenceStep& step) { return recall("Recall snapshot %d (%s)", step); }},
    {"ext. TL",   [](const SequenceStep& step) { return recall("Recall timeline %d (%s)", step); }},
    {"Loop St",   [](const SequenceStep& step) { return print("Loop begin, loop count %d", step.loopCount); }},
    {"Loop End",  [](const SequenceStep& step) { return print("Loop end, loop count %d", step.loopCount); }},
    {"Transi",    [](const SequenceStep&) { return std::string("Transition"); }},
    {"Traj Lin"},
    {"Traj SC",   [](const SequenceStep&) { return std::string("Traj S Curv"); }},
    {"Traj Sm",   [](const SequenceStep&) { return std::string("Traj Smooth"); }},
    {"Trig GPO",  output},
    {"Wait GPI",  [](const SequenceStep& step) { return print("Wait for GPI %d", step.objectIdentity + 0); }},
    {"Wait Usr",  [](const SequenceStep&) { return std::string("Wait for User Continue"); }},
    {"Hold",      [](const SequenceStep& step) { return print("Hold %d frames", static_cast<int>(step.duration)); }},
    {"Wait TOD",  timeOfDay},
    {"Wait MT",   [](const SequenceStep&) { return std::string("Wait MstTr"); }},
    {"Trk Frm",   [](const SequenceStep&) { return std::string("Trk Frame"); }},
    {"Trig TMC",  [](const SequenceStep& step) { return "Trigger " + machineOf(step.objectIdentity) + " " + motionOf(step); }},
    {"Wait TC",   [](const SequenceStep&) { return std::string("Wait TimeCode"); }},
    {"Trig Mac",  [](const SequenceStep& step) { return print("Trigger macro %d", step.objectIdentity + 1); }},
    {"Trig PBus", pBus},
    {"Trig Cmd",  [](const SequenceStep&) { return std::string("Trigger CMD"); }},
};
// clang-format on

}  // namespace

// Even standards run at 30 frames, odd ones at 25.
int framesPerSecond() { return GetCurrentStandard() % 2 == 0 ? 30 : 25; }

const char* nameOfStep(u8 type) { return type < STEP_TYPES ? KINDS[type].name : ""; }

std::string describe(const SequenceStep& step)
{
    // The type is the index into KINDS, so its rows have to stay in the order of the step types,
    // and a type from outside must not get past here.
    if (step.seqObjType >= STEP_TYPES)
        return "???";
    const StepKind& kind = KINDS[step.seqObjType];
    return kind.describe ? kind.describe(step) : kind.name;
}

// --- the step at the cursor ----------------------------------------------------------------------------------------

static const SequenceStep& stepAt(int index)
{
    // Static, because a reference to it is returned. It has to count as NO_STEP, or the walk in
    // transitionOf would not end when there is no memory.
    static constexpr SequenceStep none{};
    const CMemo* const memory = memoryNow();
    return memory ? memory->stepAt(index) : none;
}

const SequenceStep* currentStep()
{
    const CMemo* const memory = memoryNow();
    // This points at the memory's own entry, not at a copy. Whoever changes a step copies it
    // first, and whoever waits for an answer asks for the step again.
    const SequenceStep* const step = memory ? &memory->stepAt(memory->record<TMemoState>().seqObjectIndex) : nullptr;
    return step && step->seqObjType != NO_STEP ? step : nullptr;
}

bool isSequenceLocked()
{
    const CMemo* const memory = memoryNow();
    // No memory counts as locked, which also disables the buttons.
    return !memory || memory->registerAt(shownSequence()).deleteProtection != 0;
}

const SequenceStep* transitionOf(const SequenceStep& step)
{
    const int direction = isAmericanMemory() ? 1 : -1;
    // The walk starts at the step itself, so a transition finds itself. It passes over whatever
    // else lies between: from a keyframe at 4 with a wait at 3 and a transition at 2 it goes 4, 3,
    // 2. In an americanized memory it runs upwards instead.
    for (int index = step.seqObjIndex;; index += direction) {
        const SequenceStep& found = stepAt(index);
        if (found.seqObjType == NO_STEP || found.seqObjType == START_STEP || found.seqObjType == END_STEP)
            return nullptr;
        // A smooth step counts as a transition elsewhere, but here it is passed over and the
        // search goes on behind it.
        if (isTransition(found.seqObjType) && found.seqObjType != SMOOTH_STEP)
            return &found;
    }
}

const SequenceStep& keyframeOf(const SequenceStep& step)
{
    // Relies on the transition lying directly beside its keyframe: the keyframe of a transition at
    // 4 is at 5, or at 3 in an americanized memory.
    return isTransition(step.seqObjType) ? stepAt(step.seqObjIndex + (isAmericanMemory() ? -1 : 1)) : step;
}

// --- changes -------------------------------------------------------------------------------------------------------

static CYMCommand command(EArgClass argumentClass, u16 index, u8 operation)
{
    // The `::` is needed because the local variable hides the function of the same name. Index and
    // operation lead each sequence command, and what follows them depends on the operation.
    const TCmdDestObj memory = CYMParameter(::memory(CMemo::SequenceObject)).GetAddress();
    return CYMCommand(argumentClass, memory, CMemo::SequenceObject).put(index).put(operation);
}

// `index` says where the operation applies and is independent of the index inside `step`: a new
// step has none yet. Only the bytes that putStep has written are sent, not the whole buffer.
static void send(u16 index, u8 operation, const SequenceStep& step)
{
    std::array<u8, 64> bytes;
    Writer data(bytes);
    putStep(data, step);
    CYMCommand changes = command(AC_EVENT, index, operation);
    for (const u8 byte : data.written())
        changes.put(byte);
    changes.Send(TO_MAINFRAME_AND_MACRO);
}

static void insertAt(u16 index, const SequenceStep& step, Side side)
{
    send(index, side == AFTER ? INSERT_AFTER : INSERT_STEP, step);
}
void insertStep(const SequenceStep& step, Side side)
{
    // The place is taken from the cursor, not from `step`. Without a step at the cursor nothing is
    // sent.
    if (const SequenceStep* const current = currentStep())
        insertAt(current->seqObjIndex, step, side);
}

// The copy has to keep the seqObjIndex of the step it was made from, since that is where the
// change goes.
void changeStep(const SequenceStep& step, StepOperation how) { send(step.seqObjIndex, how, step); }

void changeTransition(u32 frames)
{
    const SequenceStep* const current = currentStep();
    if (!current)
        return;
    // The command carries the index of the step at the cursor, whatever its type, together with
    // the data of a transition. Apart from type and duration the data is zero.
    SequenceStep transition{};
    transition.seqObjType = TRANSITION_STEP;
    transition.duration = frames;
    send(current->seqObjIndex, CHANGE_STEP_VALUE, transition);
}

// Index and operation are enough here; no step data follows.
void deleteStep(int index) { command(AC_EVENT, static_cast<u16>(index), DELETE_STEP).Send(TO_MAINFRAME_AND_MACRO); }

void useClipboard(StepOperation how, u16 index)
{
    constexpr u8 OWN = 0;
    command(AC_SET_ABSOLUTE, index, how).put(OWN).Send(TO_MAINFRAME_AND_MACRO);
}

// --- macros --------------------------------------------------------------------------------------------------------

// The mainframe sends the command back: to the panel itself, or to where all other commands arrive.
static void insertCommand(std::span<const u8> message, bool isForPanel, u16 index, Side side)
{
    // The loopback address with its first octet in the lowest byte.
    constexpr u32 LOOPBACK = 0x0100007F;
    enum Destination : u8 { TO_ADDRESS, TO_PANEL = 2 };
    const auto length = static_cast<u16>(message.size());
    // The step is put together by hand instead of with putStep, because a message of varying
    // length ends it. The order and the width of each put are the format.
    CYMCommand step = command(AC_EVENT, index, side == AFTER ? INSERT_AFTER : INSERT_STEP);
    step.put(u8{COMMAND_STEP}).appendString("Event");
    step.put(isForPanel ? u32{0} : LOOPBACK).put(isForPanel ? u16{0} : MESSAGE_PORT);
    // The first length includes the field of the second one: a message of 12 bytes is announced as
    // 14, then as 12.
    step.put(isForPanel ? TO_PANEL : TO_ADDRESS).put(static_cast<u16>(length + sizeof length)).put(length);
    for (const u8 byte : message)
        step.put(byte);
    step.Send(TO_MAINFRAME_AND_MACRO);
}

// A pause of the macro becomes a hold.
static void insertRecorded(std::span<const u8> message, u16 index, Side side)
{
    const CYMCommand recorded(message);
    // Both address and keyword have to match. Any other command is kept as it was recorded, and
    // only its destination decides whether it comes back to the panel.
    if (recorded.GetDestination() != CMpMaKEMemo::ADDRESS || recorded.GetKw() != CMpMaKEMemo::RecordPause)
        return insertCommand(message, recorded.GetDestination().cd == CD_PANEL, index, side);
    constexpr int TENTHS = 10;
    SequenceStep hold{};
    hold.seqObjType = HOLD_STEP;
    // The pause is a byte in tenths of a second; adding half of ten rounds to the nearest frame.
    // 15 tenths at 25 frames: (375 + 5) / 10 = 38.
    hold.duration = static_cast<u32>((framesPerSecond() * recorded.read().take<u8>() + TENTHS / 2) / TENTHS);
    insertAt(index, hold, side);
}

void insertMacro(int macro, Side side)
{
    CMaKEMemo& macros = *CMaKEMemo::GetInstance();
    if (!macros.OpenMacroForExtraction(macro))
        return tell("Macro not found");
    const SequenceStep* const current = currentStep();
    // Each step goes next to the cursor, which has moved on with the one before.
    u16 index = current ? u16{current->seqObjIndex} : u16{0};
    // The index is counted here and not read again, as the mainframe's answers arrive later. From
    // 5 with AFTER the new steps become 6, 7, 8; with BEFORE they become 5, 6, 7 and the old step
    // moves behind them. Without a step at the cursor the macro is read to its end and nothing is
    // inserted.
    for (auto message = macros.GetNextMacroCommand(); !message.empty(); message = macros.GetNextMacroCommand())
        if (current)
            insertRecorded(message, index++, side);
}
