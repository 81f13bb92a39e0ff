/*
 * Puts up the popups with which the operator inserts, modifies, deletes and times the steps of a
 * sequence. Constant lists of choices are turned into offers when a button is pressed, and the
 * value of the answer leads to a further list, to questions about a step, or straight to a
 * command. Answers arrive in callbacks, which mostly look up the step at the cursor again rather
 * than keep a pointer to it. The commands themselves are left to the sequence functions, except
 * for changes to all keyframes and the effect duration, which are sent from here.
 */
#include "menu/pages/memory/step_popups.h"

#include "menu/pages/memory/step_questions.h"
#include "menu/params/times.h"
#include "menu/runtime/command.h"
#include "menu/widgets/dialog.h"
#include "platform/kernel/kernel.h"

namespace {

// The elements end with an empty one, whose text is null; a list without it would be read past its
// end.
struct List {
    const char* title;
    const CYMPopupElement* elements;  // "%s" in a text is the step at the cursor
};

// Has to run when the button is pressed, as the texts name the step that is at the cursor by then.
// Only the first "%s" of a text is replaced.
Offer offerOf(const List& list)
{
    const SequenceStep* const step = currentStep();
    Offer offer{list.title};
    for (const CYMPopupElement* each = list.elements; each->text; ++each) {
        std::string text = each->text;
        if (const std::size_t place = text.find("%s"); place != text.npos)
            text.replace(place, 2, nameOfStep(step ? step->seqObjType : u8{NO_STEP}));
        offer.choices.Add(text, each->shortText, each->value, each->line);
    }
    return offer;
}

// `then` receives the value of the chosen element, not its position in the list.
void askWhich(const Control& touched, const List& list, Question::Then then)
{
    askChoice(touched, offerOf(list), std::move(then), whileAtCursor());
}

// --- a new step ----------------------------------------------------------------------------------------------------

// Beside the types of steps and the families of machines, a list has other lists.
enum More : u8 { LISTS = FAMILIES_END, WAITS = LISTS, LOOPS, TRIGGERS, COMMANDS };
// In each element the third entry is the line it stands on and the fourth the value that is handed
// on. Here the value decides what follows: a type of step, or from LISTS on another list.
constexpr CYMPopupElement s_popupInsert[]{
    {"Current\nKeyframe", "KF", 0, KEYFRAME},
    {"Snapsht", "Snap", 0, SNAPSHOT_STEP},
    {"Timeline", "TL", 0, TIMELINE_STEP},
    {"Wait", "Wait", 1, WAITS},
    {"Loop", "Loop", 1, LOOPS},
    {"Trigger", "Trig", 1, TRIGGERS},
    {"Macro", "Macr", 1, COMMANDS},
    {},
};
// "Number of frames" becomes a hold, the same type of step that a pause in a macro turns into.
constexpr CYMPopupElement s_popupInsertWait[]{
    {"GPI", "GPI", 0, GPI_STEP},
    {"User\n(Pause)", "User", 0, WAIT_FOR_USER},
    {"Time of\nDay", "TOD", 0, WAIT_FOR_TIME},
    {"Number\nof frames", "Hold", 0, HOLD_STEP},
    {},
};
constexpr CYMPopupElement s_popupInsertBeginEnd[]{
    {"Begin", "Begin", 0, LOOP_BEGIN},
    {"End", "End", 0, LOOP_END},
    {},
};
// The first four are families of machines, which share one type of step; the others are types
// themselves. "Macro" inserts one step that triggers a macro, unlike the "Macro" of the first
// list, which spreads its commands over several steps.
constexpr CYMPopupElement s_popupInsertTrigger[]{
    {"Extern.\nDVE", "ExtDVE", 0, EXTERNAL_DVE},
    {"DPM", "DPM", 0, DPM},
    {"Media\nPlayer", "MP", 0, PLAYER},
    {"RAM\nRecorder", "RAMRec", 0, RECORDER},
    {"PBus", "PBus", 1, PBUS_STEP},
    {"GPO", "GPO", 1, GPO_STEP},
    {"Macro", "Macro", 1, MACRO_STEP},
    {},
};
// In the order of WAITS, LOOPS and TRIGGERS, as it is indexed with chosen - LISTS: LOOPS gives 1.
// COMMANDS has no entry here.
constexpr List FURTHER[]{
    {"Insert Wait for ...", s_popupInsertWait},
    {"Insert Loop ...", s_popupInsertBeginEnd},
    {"Insert trigger ...", s_popupInsertTrigger},
};

// The values are those of Side, and askPlace casts them back.
constexpr CYMPopupElement s_popupInsertBeforeAfter[]{{"Before", "Before", 0, BEFORE}, {"After", "After", 0, AFTER}, {}};
constexpr CYMPopupElement s_popupInsertThisNext[]{
    {"This KF", "This KF", 0, BEFORE}, {"Next KF", "Next KF", 0, AFTER}, {}};

// The americanized way is to ask where the step goes: triggers belong to a keyframe.
template <class Insert>
void askPlace(const Control& touched, bool isTrigger, const Insert& insert)
{
    // Otherwise there is no question: the step goes in front of the one at the cursor at once.
    if (!isAmericanMemory())
        return insert(BEFORE);
    const List places =
        isTrigger ? List{"Insert on ...", s_popupInsertThisNext} : List{"Insert ...", s_popupInsertBeforeAfter};
    // `insert` is captured by value, so that it is still there when the answer comes.
    askWhich(touched, places, [insert](int side) { insert(static_cast<Side>(side)); });
}

void insertNew(const Control& touched, int chosen)
{
    // The families are numbered from EXTERNAL_DVE on, above the types of steps. They all become a
    // transport step, and the family itself is passed on to askMachine.
    const bool isMachine = chosen >= EXTERNAL_DVE;
    const u8 type = isMachine ? u8{TRANSPORT_STEP} : static_cast<u8>(chosen);
    // Gets the step once its questions are answered. The control is held by reference, so it has
    // to outlive the whole chain of popups.
    const auto finish = [&touched, type](const SequenceStep& step) {
        // These two go before the step at the cursor even in an americanized memory, where the
        // others ask for the place.
        if (type == WAIT_FOR_USER || type == WAIT_FOR_TIME)
            return insertStep(step, BEFORE);
        const bool isTrigger = type == TRANSPORT_STEP || type == PBUS_STEP || type == GPO_STEP || type == MACRO_STEP;
        askPlace(touched, isTrigger, [step](Side side) { insertStep(step, side); });
    };
    Draft draft{touched, Draft::NEW, {}, finish};
    draft.step.seqObjType = type;
    isMachine ? askMachine(draft, chosen) : ask(draft);
}

// The commands of a macro become steps, one after the other.
void insertCommands(const Control& touched)
{
    // The draft merely carries the answer: its objectIdentity is the macro's number, and the step
    // itself is not inserted.
    const auto finish = [&touched](const SequenceStep& step) {
        constexpr bool IS_TRIGGER = true;
        const int macro = step.objectIdentity;
        askPlace(touched, IS_TRIGGER, [macro](Side side) { insertMacro(macro, side); });
    };
    askMacro({touched, Draft::NEW, {}, finish}, "Insert macro number");
}

void askWhatToInsert(const Control& touched, const List& list)
{
    askWhich(touched, list, [&touched](int chosen) {
        // Has to be tested first: COMMANDS is above LISTS too, but FURTHER has no list for it.
        if (chosen == COMMANDS)
            insertCommands(touched);
        else if (chosen >= LISTS)
            askWhatToInsert(touched, FURTHER[chosen - LISTS]);
        else
            insertNew(touched, chosen);
    });
}

// --- all keyframes -------------------------------------------------------------------------------------------------

struct ForAll {
    // NOWHERE and 0xFF mark what isn't named. Stage and mode have no such mark and are sent with
    // these defaults.
    u8 stage = 3, mode = 0;
    u16 transitionTime = NOWHERE, holdTime = NOWHERE;
    u8 path = 0xFF;
};
// What isn't named stays as it is.
void changeAll(const ForAll& change)
{
    // The order and the width of each put are the format of the message, so the constants must
    // keep their types: ANY is one byte, FIRST and LAST are two. Together the last two span the
    // whole range of indices.
    constexpr u8 ANY = 0xFF;
    constexpr u16 FIRST = 0, LAST = 0xFFFF;
    CYMCommand(AC_EVENT, CYMParameter(memory(CMemo::ModifyAllKeyframes)).GetAddress(), CMemo::ModifyAllKeyframes)
        .put(ANY)
        .put(change.stage)
        .put(change.mode)
        .put(ANY)
        .put(ANY)
        .put(change.transitionTime)
        .put(change.holdTime)
        .put(FIRST)
        .put(LAST)
        .put(change.path)
        .Send(TO_MAINFRAME_AND_MACRO);
}

// `time` selects the member of ForAll that the answer goes to, so that one function serves both
// transition and hold times.
void askTimeForAll(const char* title, u16 ForAll::*time)
{
    // The highest entry stays one below NOWHERE, which would mean that the time is left alone.
    askNumber(title, 0, 0, {.high = NOWHERE - 1}, [time](double frames) {
        ForAll change{.stage = 1, .mode = 5};
        change.*time = static_cast<u16>(frames);
        changeAll(change);
    });
}

// The values are types of steps: a path is changed by giving the transition another type.
constexpr CYMPopupElement s_popupModifyPath[]{
    {"Linear", "Linear", 0, TRANSITION_STEP},
    {"S-Linear", "S-Linear", 0, S_LINEAR_STEP},
    {},
};

struct Parameters {
    u8 stage, mode;
};
// Indexed by the values of the popup below, so both have to be changed together: "Analog absolute"
// has the value 2 and sends stage 3, mode 3.
constexpr Parameters PARAMETERS[]{{0, 0}, {3, 4}, {3, 3}, {1, 2}, {3, 1}};
constexpr CYMPopupElement s_popupModifyAllKFParams[]{
    {"Set as\nKF ref", "Set as\nKF ref", 0, 0},
    {"Analog\nrelative", "Analog\nrelative", 0, 1},
    {"Analog\nabsolute", "Analog\nabsolute", 0, 2},
    {"Sel\nmatches", "Sel\nmatches", 1, 3},
    {"All\nsel", "All\nsel", 1, 4},
    {},
};

enum OfAll { ABSOLUTE, TRANSITION_TIME, PATH, HOLD_TIME, KEYFRAME_PARAMETERS };
constexpr CYMPopupElement s_popupModifyAll[]{
    {"All\nAbsolute", "All\nAbsolute", 0, ABSOLUTE},
    {"Trans\nDuration", "Trans\nDuration", 1, TRANSITION_TIME},
    {"Path", "Path", 1, PATH},
    {"Hold\nTime", "Hold\nTime", 1, HOLD_TIME},
    {"Keyframe\nParams", "Keyframe\nParams", 2, KEYFRAME_PARAMETERS},
    {},
};

void modifyAll(const Control& touched, int what)
{
    switch (what) {
    case ABSOLUTE:
        // Nothing is named, so times and paths stay, and the default stage and mode go out.
        return changeAll({});
    case TRANSITION_TIME:
        return askTimeForAll("Trans Dur for all keyframes", &ForAll::transitionTime);
    case HOLD_TIME:
        return askTimeForAll("Hold Time for all keyframes", &ForAll::holdTime);
    case PATH:
        return askWhich(touched, {"Modify All Paths", s_popupModifyPath},
                        [](int path) { changeAll({.path = static_cast<u8>(path)}); });
    default:
        // Built here instead of through askWhich, which makes its own offer and leaves no chance
        // to set `stays`.
        Offer parameters = offerOf({"Keyframe Params", s_popupModifyAllKFParams});
        parameters.stays = true;
        return askChoice(touched, parameters,
                         [](int row) { changeAll({.stage = PARAMETERS[row].stage, .mode = PARAMETERS[row].mode}); });
    }
}

// --- the step at the cursor ----------------------------------------------------------------------------------------

const SequenceStep* transitionNow()
{
    const SequenceStep* const step = currentStep();
    return step ? transitionOf(*step) : nullptr;
}

void modifyPath(const Control& touched)
{
    const SequenceStep* const transition = transitionNow();
    if (!transition)
        return;
    Offer paths = offerOf({"Modify Path", s_popupModifyPath});
    // Only these two are on offer, so a transition of any other type is shown as linear.
    paths.present = transition->seqObjType == S_LINEAR_STEP ? S_LINEAR_STEP : TRANSITION_STEP;
    const auto change = [](int path) {
        // Looked up again, because the steps may have been told anew while the popup was open. The
        // copy keeps its index and duration; just the type changes.
        const SequenceStep* const now = transitionNow();
        if (!now)
            return;
        SequenceStep changed = *now;
        changed.seqObjType = static_cast<u8>(path);
        changeStep(changed);
    };
    askChoice(touched, paths, change, whileAtCursor());
}

enum Modified { THE_STEP, ALL, ITS_PATH };
constexpr CYMPopupElement s_popupModify[]{
    {"Modify\n%s", "Mod Obj", 0, THE_STEP},
    {"Modify\nAll", "Mod All", 0, ALL},
    {"Modify\nPath", "Mod Path", 0, ITS_PATH},
    {},
};

// A keyframe counts as well, since its path is that of the transition belonging to it.
bool hasPath(u8 type) { return isKeyframe(type) || isTransition(type); }

void modify(const Control& touched)
{
    const SequenceStep* const step = currentStep();
    Offer offer = offerOf({"Modify Misc", s_popupModify});
    // Without a step, or with one that has no path, the choice is withheld; the other two remain.
    if (!step || !hasPath(step->seqObjType))
        offer.withheld = {ITS_PATH};
    const auto go = [&touched](int what) {
        if (what == ALL)
            askWhich(touched, {"Modify All", s_popupModifyAll}, [&touched](int ofAll) { modifyAll(touched, ofAll); });
        else
            what == THE_STEP ? modifyStep(touched) : modifyPath(touched);
    };
    askChoice(touched, offer, go, whileAtCursor());
}

// --- durations -----------------------------------------------------------------------------------------------------

void setHoldTime()
{
    const SequenceStep* const step = currentStep();
    const u8 type = step ? step->seqObjType : u8{NO_STEP};
    // This also catches the missing step, so `step` can be used below.
    if (type != KEYFRAME && type != SNAPSHOT_STEP && type != TIMELINE_STEP)
        return;  // it has none
    const auto change = [](double frames) {
        SequenceStep held = *currentStep();
        held.holdTime = static_cast<u32>(frames);
        // Sent as a whole with CHANGE_STEP, while the duration of a transition goes out with
        // CHANGE_STEP_VALUE.
        changeStep(held, CHANGE_STEP);
    };
    askNumber("Set hold time", step->holdTime, 0, FRAMES, change, whileAtCursor());
}

void setEffectDuration()
{
    const CMemo* const now = memoryNow();
    if (!now)
        return;
    // The duration is held as the four bytes of a binary time. The dialog works with a timecode,
    // and the mainframe gets it back in BCD, so reading and sending use different encodings.
    const auto duration = std::bit_cast<TBinaryTime>(u32{now->record<TMemoState>().effectDuration});
    askTime("Modify TL Dur (0 for Natural)", timecodeOf(duration), [](unsigned timecode) {
        CYMParameter(memory(CMemo::EffectDuration)).Send(AC_SET_ABSOLUTE, CMemo::EffectDuration, bcdOf(timecode));
    });
}

// The sequence dissolves into its first keyframe.
void setDissolveDuration()
{
    constexpr int FIRST = 1;
    const CMemo* const now = memoryNow();
    if (!now)
        return;
    askNumber("Set eff diss duration", now->stepAt(FIRST).duration, 0, FRAMES, [](double frames) {
        // A fresh step is enough: the index tells changeStep where it goes, and the cursor plays
        // no part.
        SequenceStep transition{};
        transition.seqObjIndex = u16{FIRST};
        transition.seqObjType = TRANSITION_STEP;
        transition.duration = static_cast<u32>(frames);
        changeStep(transition);
    });
}

enum Duration { OF_KEYFRAME, OF_HOLD, OF_EFFECT, OF_DISSOLVE };
constexpr CYMPopupElement s_popupDuration[]{
    {"Keyfrm\nDuration", "KF Dur", 0, OF_KEYFRAME},
    {"Hold\nTime", "HldTim", 0, OF_HOLD},
    {"Effect\nDuration", "Eff Dur", 0, OF_EFFECT},
    {"Eff Dis\nDuration", "Eff Dis", 0, OF_DISSOLVE},
    {},
};
// In the order of Duration, whose values are the indices.
constexpr void (*SET_DURATION[])() = {setKeyframeDuration, setHoldTime, setEffectDuration, setDissolveDuration};

// --- deleting, and the clipboard -----------------------------------------------------------------------------------

// The last one first, so that the others keep their numbers. The mainframe needs pauses, in which somebody may go on to
// another register.
void deleteAll()
{
    constexpr int MOST = 4095, TOGETHER = 16, PAUSE_TICKS = 80;
    const CMemo* const all = memoryNow();
    // Counts up to the end mark, or to the first empty entry. With steps 1 to 40 `end` becomes 41,
    // and the loop below deletes 40 down to 1, pausing after 32 and 16. Step 0 stays. Without a
    // memory `end` remains 1 and nothing is deleted.
    int end = 1;
    while (all && end < MOST && all->stepAt(end).seqObjType != END_STEP && all->stepAt(end).seqObjType != NO_STEP)
        ++end;
    // Remembers the register shown at the start and is asked before each deletion: the commands
    // name just an index, so going on after a switch would delete steps of the other register.
    const auto isTheSame = [before = shownSequence()] { return shownSequence() == before; };
    for (int index = end - 1; index > 0 && isTheSame(); --index) {
        deleteStep(index);
        if (index % TOGETHER == 0)
            taskDelay(PAUSE_TICKS);
    }
}

enum Edit { DELETE_IT, DELETE_ALL, CUT, COPY, PASTE, PASTE_BEHIND };
constexpr CYMPopupElement s_popupDelete[]{
    {"Delete\n%s", "Del Obj", 0, DELETE_IT},
    {"Delete\nAll", "Del All", 0, DELETE_ALL},
    {"Cut", "Cut", 1, CUT},
    {"Copy", "Copy", 1, COPY},
    {"Paste", "Paste", 1, PASTE},
    {},
};
// clang-format off
constexpr CYMPopupElement s_popupDeleteAM[]{
    // The first four are shared with the list above, so changing their order there changes it here
    // too.
    s_popupDelete[0], s_popupDelete[1], s_popupDelete[2], s_popupDelete[3],
    {"Paste\nBefore", "Paste B", 1, PASTE},
    {"Paste\nAfter", "Paste A", 1, PASTE_BEHIND},
    {},
};
// clang-format on

void edit(int how)
{
    const SequenceStep* const step = currentStep();
    // Comes before the check for a step, as deleting all doesn't need one at the cursor.
    if (how == DELETE_ALL) {
        if (confirm("Do you really want to delete all keyframes?"))
            deleteAll();
        return;
    }
    if (!step)
        return;
    const u16 index = step->seqObjIndex;
    if (how == DELETE_IT)
        return deleteStep(index);
    // Has to precede the actual cut or copy, which would otherwise meet what the clipboard still
    // holds.
    if (how == CUT || how == COPY)
        useClipboard(CUT_STEP, NOWHERE);  // empties it
    // Indexed from CUT on: PASTE is 4 and CUT is 2, which gives entry 2, PASTE_BEFORE. The order
    // has to follow Edit.
    constexpr StepOperation OPERATIONS[]{CUT_STEP, COPY_STEP, PASTE_BEFORE, PASTE_AFTER};
    useClipboard(OPERATIONS[how - CUT], index);
}

void lock(Look& button, const Control&) { button.disabled = isSequenceLocked(); }

}  // namespace

void modifyStep(const Control& touched)
{
    // A keyframe is sent without questions. Other steps are asked about with a copy as the draft,
    // which keeps the index that changeStep needs. Types without questions are left alone.
    const SequenceStep* const step = currentStep();
    if (step && step->seqObjType == KEYFRAME)
        changeStep(*step, CHANGE_STEP);  // becomes what is seen now
    else if (step && hasQuestions(step->seqObjType))
        ask({touched, Draft::CHANGED, *step, [](const SequenceStep& changed) { changeStep(changed); }});
}

void setKeyframeDuration()
{
    // Without a transition no question appears. The answer goes through changeTransition, which
    // finds the step at the cursor by itself, so the pointer isn't needed later.
    if (const SequenceStep* const transition = transitionNow())
        askNumber(
            "Set keyframe duration", transition->duration, 0, FRAMES,
            [](double frames) { changeTransition(static_cast<u32>(frames)); }, whileAtCursor());
}

// The lock takes effect through the look of the button: `show` disables it, and the functions
// behind `press` don't check again.
const Behaviour modifiesSteps{.show = lock, .press = modify};
// clang-format off
const Behaviour insertsSteps{
    .show = lock,
    .press = [](const Control& touched) { askWhatToInsert(touched, {"Insert Misc", s_popupInsert}); },
};
// clang-format on
const Behaviour deletesSteps{
    .show = lock,
    .press =
        [](const Control& touched) {
            // Chosen at each press, because the kind of memory may differ from one press to the
            // next.
            askWhich(touched, {"Edit Misc", isAmericanMemory() ? s_popupDeleteAM : s_popupDelete}, edit);
        },
};
const Behaviour setsDurations{
    .show = lock,
    .press =
        [](const Control& touched) {
            askWhich(touched, {"Duration Misc", s_popupDuration}, [](int which) { SET_DURATION[which](); });
        },
};
