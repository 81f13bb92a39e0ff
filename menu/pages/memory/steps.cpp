// The sequence of the register that is edited: as a list, or drawn. In direct mode each button changes the step at the
// cursor at once; otherwise it offers what there is to do.
#include "com/core/timecode.h"
#include "menu/pages/memory/sequence.h"
#include "menu/pages/memory/step_popups.h"
#include "menu/pages/memory/timeline.h"
#include "menu/pages/pages.h"
#include "panel/settings/control_panel.h"

#include <algorithm>

namespace {

enum Layout { direct = 1, offering = 2 };
bool isDirect = false;  // on both pages, until the menu ends

constexpr Behaviour switchesMode{
    .show = [](Look& button, const Control&) { button.pressed = isDirect; },
    .press = [](const Control&) { isDirect = !isDirect; },
};

// --- the buttons of the direct mode ---

// Their texts name the step.
constexpr Behaviour ofStep{.show = [](Look& button, const Control& control) {
    const SequenceStep* const step = currentStep();
    button.text = std::string(control.text) + "\n" + nameOfStep(step ? step->seqObjType : u8{NO_STEP});
    // Or-ed in, so that a button already disabled for another reason stays so.
    button.disabled |= isSequenceLocked();
}};
constexpr Behaviour modifies{.show = ofStep.show, .press = modifyStep};
constexpr Behaviour setsDuration{
    .show = [](Look& button, const Control&) { button.disabled |= isSequenceLocked(); },
    .press = [](const Control&) { setKeyframeDuration(); },
};
constexpr Behaviour inserts{
    .show = setsDuration.show,
    .press =
        [](const Control&) {
            // Zero in all but the type, so the new keyframe starts without duration or hold time.
            // The side on which it is put must match the texts of the two Insert buttons below.
            SequenceStep keyframe{};
            keyframe.seqObjType = KEYFRAME;
            insertStep(keyframe, isAmericanMemory() ? AFTER : BEFORE);
        },
};
constexpr Behaviour deletes{
    .show = ofStep.show,
    .press =
        [](const Control&) {
            // Looked up again at the press; without a step at the cursor nothing is deleted.
            if (const SequenceStep* const step = currentStep())
                deleteStep(step->seqObjIndex);
        },
};

// --- the list. Transitions have no line of their own ---

struct Row {
    int step;
    u32 frames;  // from the begin to the end of its transition
};
std::vector<Row> rows;  // as many as 4096: made once after each change, when the table counts them

// Fills rows as a side effect, and the cells read them afterwards. A line's time is taken after
// the step's own duration and before its hold time. A keyframe held for 10 frames, a transition of
// 25 and another keyframe give lines at 0 and 35.
int countRows()
{
    rows.clear();
    const CMemo* const memory = memoryNow();
    u32 frames = 0;
    for (int index = 0; memory && index < memory->countSteps(); ++index) {
        const SequenceStep& step = memory->stepAt(index);
        frames += step.duration;
        // A smooth step gets a line even if it counts as a transition.
        if (!isTransition(step.seqObjType) || step.seqObjType == SMOOTH_STEP)
            rows.push_back({index, frames});
        frames += step.holdTime;
        // The end step still has its line; whatever the memory holds behind it is not listed.
        if (step.seqObjType == END_STEP)
            break;
    }
    return static_cast<int>(rows.size());
}

// A line's value is the index of its step, not its row, because transitions leave gaps: if step 1
// is a transition, row 1 gives 2. A row past the end gives -1.
constexpr Lines steps{
    .count = countRows,
    .at = [](int row) { return Line{.value = row < std::ssize(rows) ? rows[static_cast<std::size_t>(row)].step : -1}; },
};

// On a transition the line of its keyframe is marked, since the transition itself may have none.
// Without a step it is the first.
int selectedStep()
{
    const SequenceStep* const step = currentStep();
    return step ? keyframeOf(*step).seqObjIndex + 0 : 0;
}

constexpr Behaviour movesCursor{
    .show = [](Look& table, const Control&) { table.value = selectedStep(); },
    .choose =
        [](const Control&, int index) {
            const CMemo* const memory = memoryNow();
            // Without a memory the mode reads as CUT, which lets no move through.
            const u8 mode = memory ? memory->record<TMemoState>().operationMode : u8{CMemo::CUT};
            // The cursor is moved in STOP and EDIT alone. The comparison keeps the table from
            // sending the step that is selected anyway. The index is followed by its upper part:
            // 300 goes with 1.
            if ((mode == CMemo::STOP || mode == CMemo::EDIT) && index != selectedStep())
                tellMemory(AC_SET_ABSOLUTE, CMemo::CursorIndex, index, index >> 8);
        },
};
constexpr Behaviour startTime{.show = [](Look& cell, const Control& control) {
    // countRows() adds rows by rising step, which this binary search needs. Beyond the last row
    // the time is zero. Frames are doubled into fields here and halved again for the text, so 35
    // go in as 70.
    const auto row = std::ranges::lower_bound(rows, control.line, {}, &Row::step);
    const TBinaryTime time(row != rows.end() ? static_cast<int>(2 * row->frames) : 0);
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d:%02d", time.minutes, time.seconds, time.fields / 2);
    cell.text = text;
}};
constexpr Behaviour description{.show = [](Look& cell, const Control& control) {
    const CMemo* const memory = memoryNow();
    cell.text = memory ? describe(memory->stepAt(control.line)) : "";
}};

// --- both pages ---

constexpr Behaviour onlyTurned{.press = [](const Control&) {}};

void askForSteps()
{
    constexpr int ALL = 4095;
    // Also sent when another register is selected, since its steps are then needed.
    tellMemory(AC_EVENT, CMemo::SeqObjectRequest, ALL, ALL >> 8, 0, 0);
}

void showProgram()
{
    askForSteps();
    showProgramRegister();
}

// A function, because the mode can change while a page is open.
int layout() { return isDirect ? int{direct} : int{offering}; }

// clang-format off
const Page editing{
    .base = &CYMenuEditEMemTimelineTabs,
    .about = [] { return std::to_string(shownSequence()); },
    .receive = {{memory(CMemo::Select), askForSteps}},
    .controls = {
        toggle({275, 408}, "Direct\nMode", {}).as(switchesMode),
        event({5, 325}, "Modify", memory(CMemo::SequenceObject)).on(direct).as(modifies),
        event({95, 325}, "Insert\nBefore", memory(CMemo::SequenceObject)).on(direct).as(inserts).when(isStandardMemory),
        event({95, 325}, "Insert\nAfter", memory(CMemo::SequenceObject)).on(direct).as(inserts).when(isAmericanMemory),
        event({185, 325}, "Delete", memory(CMemo::SequenceObject)).on(direct).as(deletes),
        event({275, 325}, "Keyfrm\nDuration", memory(CMemo::SequenceObject)).on(direct).as(setsDuration),
        list({5, 325}, "Modify\nMisc", "", memory(CMemo::SequenceObject)).on(offering).as(modifiesSteps),
        list({95, 325}, "Insert\nMisc", "", memory(CMemo::SequenceObject)).on(offering).as(insertsSteps),
        list({185, 325}, "Edit\nMisc", "", memory(CMemo::SequenceObject)).on(offering).as(deletesSteps),
        list({275, 325}, "Duration\nMisc", "", memory(CMemo::SequenceObject)).on(offering).as(setsDurations),
        event({470, 325}, "Undo", memory(CMemo::UndoEdit)).when(isAmericanMemory),
        digipot(0, "Steps", memory(CMemo::CursorTime)).as(onlyTurned),
    },
};

}  // namespace

const Page CYMenuEditEMemShowText{
    .id = MID_EMEM_SHOW_TEXT,
    .base = &editing,
    .layout = layout,
    .asks = showProgram,
    .controls = {
        {frame({10, 42, 525, 273}, ""), {
            {table({10, 10, 505, 253}, steps).as(movesCursor).turnedBy(-1), {
                label({0, 0, 100}, "").as(startTime),
                label({100, 0, 335}, "").as(description),
            }},
        }},
    },
};

// Scroll turns the same parameter that the display sets when it follows the cursor, so either can
// move the view.
const Page CYMenuEditEMemShowTimeline{
    .id = MID_EMEM_SHOW_TIMELINE,
    .base = &editing,
    .layout = layout,
    .asks = showProgram,
    .controls = {
        {frame({10, 42, 525, 273}, ""), {own<CYMEMemDisplay>({10, 5, 505, 263})}},
        digipot(1, "Zoom", {MOT_CPOPERAT, CMpControlPanel::YMenuDPMZoom}),
        digipot(2, "Scroll", {MOT_CPOPERAT, CMpControlPanel::YMenuDPMOffset}),
    },
};
// clang-format on
