/*
 * Asks the operator for what a step of a sequence needs and passes the answered step on through
 * Draft::Finish(). ask() looks the type up in TYPES and calls that row's function. A plain value
 * takes one question, while a machine leads from family to machine to motion, and some motions ask
 * for a time or speed at the end. The step travels by value in a Draft, so an answer goes into a
 * copy and a cancelled question leaves nothing behind. Present choices are found in the same
 * tables that fill the popups.
 */
#include "menu/pages/memory/step_questions.h"

#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/memory/pbus_dialog.h"
#include "menu/params/times.h"
#include "panel/memory/macros.h"

#include <cmath>

// Notes the register shown and the index and type of the step when the question is put, and
// compares them again at each call of the result. Without a step the numbers are zeros, so a
// question asked without one holds while there is still none. Other fields are not compared: a
// step of the same type at the same index passes.
Question::MakesSense whileAtCursor()
{
    const auto seen = [] {
        const SequenceStep* const step = currentStep();
        // Adding 0 turns the fields into int, so that std::array can deduce one element type.
        return step ? std::array{shownSequence(), step->seqObjIndex + 0, step->seqObjType + 0} : std::array<int, 3>{};
    };
    return [seen, before = seen()] { return seen() == before; };
}

namespace {

// --- numbers, times and lists --------------------------------------------------------------------------------------

template <class Set>
void askNumberOf(const Draft& draft, const char* title, double present, int decimals, const NumberRange& range, Set set)
{
    const auto take = [draft, set](double typed) {
        Draft next = draft;
        set(next.step, typed);
        next.Finish();
    };
    askNumber(title, present, decimals, range, take, draft.makesSense);
}

// The dialog takes and gives the time as one unsigned number, so it is converted on the way in and
// back. How the digits are stored is left to set, because a time of day and a Go To time are made
// with different arguments.
template <class Set>
void askTimeOf(const Draft& draft, const char* title, const TBinaryTime& present, Set set)
{
    const auto take = [draft, set](unsigned timecode) {
        Draft next = draft;
        set(next.step, bcdOf(timecode));
        next.Finish();
    };
    askTime(title, timecodeOf(present), take, draft.makesSense);
}

void askOneOf(Draft draft, const char* title, const Choices& all)
{
    const auto chosen = pick(title, all, draft.step.objectIdentity);
    // A cancelled dialog gives no value, and nothing is sent.
    if (!chosen)
        return;
    draft.step.objectIdentity = static_cast<u16>(*chosen);
    draft.Finish();
}

void askRegister(const Draft& draft, const char* title)
{
    askNumberOf(draft, title, draft.step.objectIdentity, 0, {.high = REGISTERS - 1, .areNames = true},
                [](SequenceStep& step, double number) { step.objectIdentity = static_cast<u16>(number); });
}

// A new step starts from 2 loops, a changed one from its own count. 255 is the most that the u8
// holds, so the cast loses nothing.
void askLoops(const Draft& draft, const char* title)
{
    constexpr int USUAL = 2;
    askNumberOf(draft, title, draft.kind == Draft::NEW ? USUAL : draft.step.loopCount, 0, {.high = 255},
                [](SequenceStep& step, double loops) { step.loopCount = static_cast<u8>(loops); });
}

void askFrames(const Draft& draft, const char* title)
{
    askNumberOf(draft, title, draft.step.duration, 0, FRAMES,
                [](SequenceStep& step, double frames) { step.duration = static_cast<u32>(frames); });
}

void askTimeOfDay(const Draft& draft, const char* title)
{
    askTimeOf(draft, title, draft.step.absoluteTime,
              [](SequenceStep& step, const TBinaryTime::Bcd& time) { step.absoluteTime = TBinaryTime::of(time); });
}

void askOutput(const Draft& draft, const char* title)
{
    Choices all;
    // Numbers begin at 1 even where a row begins at 0, but identities still count from the row's
    // first: a row from 0 to 3 with identity 16 offers 1, 2 and 3 as 17, 18 and 19.
    for (const auto& [name, first, last, identity] : CONTACTS)
        for (int number = std::max(first, 1); number <= last; ++number)
            all.Add(name + (' ' + std::to_string(number)), "", identity + number - first);
    askOneOf(draft, title, all);
}

void askInput(const Draft& draft, const char* title)
{
    constexpr int INPUTS = 32;
    Choices all;
    for (int number = 1; number <= INPUTS; ++number)
        all.Add("GPI " + std::to_string(number), "", number);
    Draft input = draft;
    // The low byte alone is matched with the offered 1 to 32, so 0x0105 shows GPI 5 as present.
    // The answer replaces the whole number, high byte included.
    input.step.objectIdentity = static_cast<u16>(draft.step.objectIdentity & 0xFF);
    askOneOf(input, title, all);
}

// --- the P-Bus -----------------------------------------------------------------------------------------------------

void askOrder(Draft draft, PBusOrder::Kind kind)
{
    CYMPBusSelectDlg dialog({kind, draft.step.objectIdentity, draft.step.tmc});
    if (dialog.Control() != S_DLG_OK)
        return;
    // The kind of order is kept in loopCount, and askPBus() reads it back from there, so both must
    // change together.
    draft.step.loopCount = kind;
    draft.step.objectIdentity = dialog.order().number;
    draft.step.tmc = dialog.order().machines;
    draft.Finish();
}

// A changed step keeps its kind and goes straight to the dialog; a new one is asked for the kind
// first. The title stays unnamed because the row in TYPES gives none and the pointer is null.
void askPBus(const Draft& draft, const char*)
{
    const auto askKind = [draft](int kind) {
        if (kind == PBusOrder::RECALLS || kind == PBusOrder::TRIGGERS)
            askOrder(draft, static_cast<PBusOrder::Kind>(kind));
    };
    if (draft.kind == Draft::CHANGED)
        return askKind(draft.step.loopCount);
    Choices kinds;
    kinds.Add("Register", "Reg", PBusOrder::RECALLS);
    kinds.Add("Trigger", "Trig", PBusOrder::TRIGGERS);
    askChoice(draft.touched, {draft.title("trigger PBus"), kinds}, askKind, draft.makesSense);
}

// --- machines: which one, and how it moves -------------------------------------------------------------------------

struct FamilyRow {
    const char *text, *shortText, *title;
};
// In the order of Family, because a row is found by family - EXTERNAL_DVE. The assertion below
// catches a missing row but not two swapped ones.
constexpr FamilyRow FAMILIES[]{
    {"Extern.\nDVE", "ExtDVE", "trigger DVE ..."},
    {"DPM", "DPM", "trigger DPM ..."},
    {"Media\nPlayer", "MP", "trigger Media Player"},
    {"RAM\nRecorder", "RAMRec", "trigger RAM Recorder"},
};
static_assert(std::size(FAMILIES) == FAMILIES_END - EXTERNAL_DVE);

struct Machine {
    int family;
    TCmdDestObj address;
    const char *text, *name;
    bool isOnlyHD = false;
};
// Popups answer with the position in this table, while a step stores the address word. Rows may
// therefore move, but steps that hold an address no longer listed are not found by placeOf().
constexpr Machine MACHINES[]{
    {EXTERNAL_DVE, {CD_DVE, 1}, "DVE 1", "DVE 1"},
    {EXTERNAL_DVE, {CD_DVE, 2}, "DVE 2", "DVE 2"},
    {DPM, {CD_PP, 0xA0}, "DPM PP", "DPM PP"},
    {DPM, {CD_ME1, 0xA0}, "DPM ME1", "DPM ME1"},
    {DPM, {CD_ME2, 0xA0}, "DPM ME2", "DPM ME2"},
    {DPM, {CD_ME3, 0xA0}, "DPM ME3", "DPM ME3"},
    {PLAYER, {CD_RECORDER, 1}, "MP 1", "Media Player 1"},
    {PLAYER, {CD_RECORDER, 2}, "MP 2", "Media Player 2"},
    {PLAYER, {CD_RECORDER, 3}, "MP 3", "Media Player 3"},
    {PLAYER, {CD_RECORDER, 4}, "MP 4", "Media Player 4"},
    {RECORDER, {CD_RECORDER, 0x10}, "RAM Rec\nChan 1", "RAMRec Ch 1"},
    {RECORDER, {CD_RECORDER, 0x11}, "RAM Rec\nChan 2", "RAMRec Ch 2"},
    {RECORDER, {CD_RECORDER, 0x12}, "RAM Rec\nChan 3", "RAMRec Ch 3"},
    {RECORDER, {CD_RECORDER, 0x13}, "RAM Rec\nChan 4", "RAMRec Ch 4"},
    {RECORDER, {CD_RECORDER, 0x14}, "RAM Rec\nChan 5", "RAMRec Ch 5", true},
    {RECORDER, {CD_RECORDER, 0x15}, "RAM Rec\nChan 6", "RAMRec Ch 6", true},
};
int placeOf(u16 machine)
{
    const auto found =
        std::ranges::find_if(MACHINES, [&](const Machine& each) { return each.address.word() == machine; });
    return found == std::end(MACHINES) ? -1 : static_cast<int>(found - MACHINES);
}

// Bits count from EXTERNAL_DVE: 1, 2, 4 and 8 for the four families, which makes ALL 15 and
// WITH_CLIPS 12.
constexpr u8 of(std::initializer_list<Family> families)
{
    u8 bits = 0;
    for (const Family family : families)
        bits |= static_cast<u8>(1 << (family - EXTERNAL_DVE));
    return bits;
}
constexpr u8 ALL = of({EXTERNAL_DVE, DPM, PLAYER, RECORDER}), WITH_CLIPS = of({PLAYER, RECORDER});

struct Motion {
    const char* text;
    int line;
    StepMotion code;
    u8 families = ALL;  // that can do it, a bit each
    TBinaryTime time = {};
};
// Rewind and Fast Forward share a code and differ in their time. The two rows named Rec belong to
// different families, so a popup shows one of them at most.
constexpr Motion MOTIONS[]{
    {"Rewind", 0, TMC_WIND},
    {"Play\nReverse", 0, TMC_REVERSE, of({EXTERNAL_DVE, DPM})},
    {"Stop", 0, TMC_STOP},
    {"Play", 0, TMC_PLAY},
    {"Fast\nForward", 0, TMC_WIND, ALL, {99, 99, 99, 2 * 99}},
    {"Rec", 1, TMC_RECORD, of({PLAYER})},
    {"Rec", 1, TMC_RECORD_CLIP, of({RECORDER})},
    {"Cue In", 1, TMC_CUE_IN, WITH_CLIPS},
    {"Cue Out", 1, TMC_CUE_OUT, WITH_CLIPS},
    {"Go To", 1, TMC_GO_TO, WITH_CLIPS},
    {"Variable", 1, TMC_VARIABLE, WITH_CLIPS},
};

// For winding the hours decide: 0 finds Rewind, 99 finds Fast Forward, another value nothing. The
// other motions are found by code whatever their time is.
int motionOf(const SequenceStep& step)
{
    const auto isOfStep = [&](const Motion& motion) {
        return motion.code == step.tmc && (step.tmc != TMC_WIND || motion.time.hours == step.absoluteTime.hours);
    };
    const auto found = std::ranges::find_if(MOTIONS, isOfStep);
    return found == std::end(MOTIONS) ? -1 : static_cast<int>(found - MOTIONS);
}

// A speed stands in the digits of a time: 50:01:00:00 is 100 %.
constexpr int STANDS = 50'000'000, MOST = 99'999'999;
constexpr NumberRange SPEEDS{-STANDS / 100., (MOST - STANDS) / 100.};
void setSpeed(SequenceStep& step, double percent)
{
    // What was typed has the precision of a float: 33.3 must not become 33.29.
    const double hundredths = std::trunc(std::round(percent * 1000) / 10);
    // Each part of the time takes two digits, and the last is doubled because it counts fields.
    // 33.3 % is 3330 hundredths, so 50'003'330 becomes 50:00:33:30 with 60 fields. The clamp keeps
    // the number from 0 to eight digits.
    const int digits = static_cast<int>(std::clamp<double>(STANDS + hundredths, 0, MOST));
    step.absoluteTime = {digits / 1'000'000, digits / 10'000 % 100, digits / 100 % 100, 2 * (digits % 100)};
}
double percentOf(const TBinaryTime& speed) { return speed.Speed() / 655.36; }

// A step that moved otherwise has no time or speed that could be offered.
void takeMotion(Draft draft, const Motion& motion)
{
    const bool isOther = draft.kind == Draft::NEW || draft.step.tmc != motion.code;
    // Saved before the next lines overwrite code and time.
    const TBinaryTime before = isOther ? TBinaryTime() : draft.step.absoluteTime;
    draft.step.tmc = motion.code;
    // Final for motions that ask nothing more; Go To and Variable replace it with the answer.
    draft.step.absoluteTime = motion.time;
    switch (motion.code) {
    case TMC_GO_TO:
        return askTimeOf(draft, "Go to time code", before, [](SequenceStep& step, const TBinaryTime::Bcd& time) {
            step.absoluteTime = TBinaryTime::of(time, TBinaryTime::allBits);
        });
    case TMC_VARIABLE:
        return askNumberOf(draft, "Set variable speed in %", isOther ? 100 : percentOf(before), 2, SPEEDS, setSpeed);
    default:
        return draft.Finish();
    }
}

void askMotion(Draft draft, int place)
{
    const Machine& machine = MACHINES[place];
    Choices motions;
    // Entries carry their index in MOTIONS, so the answer finds its row although others were
    // skipped. For a RECORDER the mask is shifted by 3: the player's Rec has mask 4 and gives 0,
    // Cue In has 12 and gives 1.
    for (int number = 0; number < std::ssize(MOTIONS); ++number)
        if (MOTIONS[number].families >> (machine.family - EXTERNAL_DVE) & 1)
            motions.Add(MOTIONS[number].text, "", number, MOTIONS[number].line);
    const int present = draft.kind == Draft::NEW ? -1 : motionOf(draft.step);
    draft.step.objectIdentity = machine.address.word();
    askChoice(
        draft.touched, {draft.title("trigger ") + machine.name, motions, present},
        [draft](int motion) { takeMotion(draft, MOTIONS[motion]); }, draft.makesSense);
}

void askFamily(const Draft& draft, const char*)
{
    const int place = placeOf(draft.step.objectIdentity);
    Choices families;
    for (int family = EXTERNAL_DVE; const FamilyRow& row : FAMILIES)
        families.Add(row.text, row.shortText, family++);
    askChoice(
        draft.touched, {draft.title("trigger ..."), families, place < 0 ? -1 : MACHINES[place].family},
        [draft](int family) { askMachine(draft, family); }, draft.makesSense);
}

// --- all types -----------------------------------------------------------------------------------------------------

struct TypeRow {
    u8 type;
    void (*ask)(const Draft& draft, const char* title);
    const char* titles[2] = {};  // of a changed step, and of a new one
};
// clang-format off
constexpr TypeRow TYPES[]{
    {SNAPSHOT_STEP,  askRegister,  {"Modify snapshot number",       "Insert snapshot number"}},
    {TIMELINE_STEP,  askRegister,  {"Modify timeline number",       "Insert timeline number"}},
    {LOOP_BEGIN,     askLoops,     {"Modify loop count",            "Insert # of loops (0 for infinite)"}},
    {LOOP_END,       askLoops,     {"Modify loop count",            "Insert # of loops (0 for infinite)"}},
    {GPO_STEP,       askOutput,    {"Select GPI/O",                 "Select GPI/O"}},
    {GPI_STEP,       askInput,     {"Select GPI",                   "Select GPI"}},
    {HOLD_STEP,      askFrames,    {"Modify wait number of frames", "Wait for number of frames"}},
    {WAIT_FOR_TIME,  askTimeOfDay, {"Modify wait for Time Of Day",  "Wait for Time Of Day"}},
    {TRANSPORT_STEP, askFamily},
    {MACRO_STEP,     askMacro,     {"Modify trigger macro number",  "Trigger macro number"}},
    {PBUS_STEP,      askPBus},
};
// clang-format on

const TypeRow* rowOf(u8 type)
{
    const auto found = std::ranges::find(TYPES, type, &TypeRow::type);
    return found == std::end(TYPES) ? nullptr : found;
}

}  // namespace

bool hasQuestions(u8 type) { return rowOf(type) != nullptr; }

void ask(const Draft& draft)
{
    // Kind is a bool: CHANGED takes the first title, NEW the second.
    if (const TypeRow* const row = rowOf(draft.step.seqObjType))
        row->ask(draft, row->titles[draft.kind]);
    else
        draft.Finish();
}

// family must lie from EXTERNAL_DVE up to but not including FAMILIES_END, as it also picks the
// title. Recorder channels 5 and 6 are offered just on an HD mainframe.
void askMachine(const Draft& draft, int family)
{
    Choices machines;
    for (int place = 0; place < std::ssize(MACHINES); ++place)
        if (MACHINES[place].family == family && (isHDMainframe() || !MACHINES[place].isOnlyHD))
            machines.Add(MACHINES[place].text, "", place);
    const int present = draft.kind == Draft::NEW ? -1 : placeOf(draft.step.objectIdentity);
    askChoice(
        draft.touched, {draft.title(FAMILIES[family - EXTERNAL_DVE].title), machines, present},
        [draft](int place) { askMotion(draft, place); }, draft.makesSense);
}

void askMacro(const Draft& draft, const char* title)
{
    const CMaKEMemo& macros = *CMaKEMemo::GetInstance();
    Choices all;
    // The step counts macros from 0, the text from 1: macro 0 reads "01 - " and its name. Empty
    // macros are left out.
    for (int macro = 0; macro < CMaKEMemo::MACROS; ++macro) {
        char number[20];
        std::snprintf(number, sizeof number, "%02d - ", macro + 1);
        if (macros.GetMacroSize(macro) != 0)
            all.Add(number + std::string(macros.GetMaKEMemoName(macro)), "", macro);
    }
    askOneOf(draft, title, all);
}
