// An effect on its timeline: the keyframes of its channels, how it runs and how it is edited.
#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/effects/timelines.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/menu_page.h"
#include "menu/controls/timeline_bar.h"
#include "menu/pages/effects/channels.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/effects/keyframes.h"
#include "menu/pages/pages.h"
#include "menu/widgets/drawing.h"
#include "panel/settings/control_panel.h"

#include <bit>
#include <utility>

namespace {

// The timeline is drawn from a snapshot. timelineNow() gathers it from the effects' master, the
// timelines in the database and two parameters made by ofMenu() for zoom and scroll, and
// fillChannels() adds the rows of the channels. CYMPCDPMTimelineBar takes a new snapshot at each
// update and redraws only when it differs. The bar and the run buttons sit on s_timeline, and the
// popup and direct pages build on that, differing in how keyframes are edited.
constexpr Parm ofMenu(u8 kw) { return {MOT_CPOPERAT, kw}; }

// --- the drawing ---

using Line = CTimelinesVidObj::Timeline;

std::vector<Timeline::Trigger> pausesIn(const CTimelineDataView& line)
{
    constexpr u8 PAUSE = 3;
    std::vector<Timeline::Trigger> pauses;
    for (const CViewTLTriggerNode& trigger : line.triggers)
        if (trigger.action == PAUSE)
            pauses.push_back({trigger.timeKey, "P"});
    return pauses;
}

// A row for each keyer, and one for the global object of the first of them that is in the effect.
void fillChannels(Timeline& timeline, const CTEMaster& effects, const CTimelinesVidObj& lines, u8 me)
{
    constexpr const char* NAMES[]{"1", "2", "3", "4", "G"};
    const TEffectEditing& editing = effects.editing();
    const unsigned inEffect = editing.enableMask & 0xF;
    for (int i = 0; auto& channel : timeline.channels) {
        const bool isGlobal = i == CHANNELS;
        // The lowest set bit is the first keyer in the effect: a mask of 0110 gives countr_zero 1,
        // so the level is FIRST_GLOBAL + 1. An empty mask gives 32, the width of unsigned, so the
        // level is checked against LEVELS before it is cast down to u8.
        const int level = isGlobal ? CTimelinesVidObj::FIRST_GLOBAL + std::countr_zero(inEffect)
                                   : CTimelinesVidObj::FIRST_CHANNEL + i;
        // A keyer has its own bit in the low half of the mask, while any of the four high bits
        // marks the global row.
        const bool isDelegated = (editing.delegateMask & (isGlobal ? 0xF0 : 1 << i)) != 0;
        channel.name = NAMES[i];
        channel.isVisible = isGlobal || (inEffect >> i & 1) != 0;
        channel.color = isDelegated ? ZAF_CLR_BLACK : ZAF_CLR_DARKGRAY;
        channel.activeColor = isDelegated ? ZAF_CLR_LIGHTRED : ZAF_CLR_DARKGRAY;
        // Counted before the continue below, or a channel without a line would leave its name and
        // bits to the next one.
        ++i;
        const Line line =
            level < CTimelinesVidObj::LEVELS ? lines.getTimelineData(me, static_cast<u8>(level)) : nullptr;
        if (!line)
            continue;
        // Positions go by level, as the lines do, not by row: the global row takes that of the
        // chosen global object.
        channel.position = editing.positions[level];
        channel.keyframes = line->keyframes;
        channel.triggers = pausesIn(*line);
    }
}

Timeline timelineNow()
{
    Timeline timeline;
    const u8 me = workedOn(Last::ME);
    const CTEMaster* const effects = masterNow();
    const CTimelinesVidObj* const lines = CDataBase::GetInstance()->GetEntry(CTimelinesVidObj::ADDRESS);
    const Line line = lines ? lines->getTimelineData(me, CTimelinesVidObj::MASTER) : nullptr;
    if (!effects || !line)
        return timeline;
    timeline.effect = effects->record<TEffectMaster>().mEffectNumber;
    timeline.cursor = effects->editing().editCursorTime;
    timeline.zoom = CYMParameter(ofMenu(CMpControlPanel::YMenuDPMZoom)).GetFloatValue();
    timeline.offset = CYMParameter(ofMenu(CMpControlPanel::YMenuDPMOffset)).GetFloatValue();
    timeline.keyframes = *lines->getProjectedKFLine(me);
    // The last keyframe is taken as the end, so the keyframes must be in order of time. When there
    // is none, or the last lies before the start, start and end keep their defaults.
    if (!timeline.keyframes.empty() && timeline.keyframes.back() >= line->startTime) {
        timeline.start = line->startTime;
        timeline.end = timeline.keyframes.back();
    }
    // The cursor may stand outside the keyframes, so the range is widened to hold it: 0 to 100
    // with the cursor at 120 becomes 0 to 120.
    timeline.start = std::min(timeline.start, timeline.cursor);
    timeline.end = std::max(timeline.end, timeline.cursor);
    fillChannels(timeline, *effects, *lines, me);
    return timeline;
}

// Draws from its own copy: Now() hands out what update() last found, so the drawing between two
// updates agrees with itself.
class CYMPCDPMTimelineBar : public CYMTimelineBar, public Shown {
public:
    CYMPCDPMTimelineBar(const Control& newControl, CYMMOMenu& newPage)
        : CYMTimelineBar(newControl.place.x, newControl.place.y, newControl.place.width, newControl.place.height,
                         GetColor(COLOR_FRAME)),
          Shown(newControl, newPage)
    {
    }
    void update() override
    {
        Timeline now = timelineNow();
        if (now == shown)
            return;
        shown = std::move(now);
        Event(S_REDISPLAY);
    }

private:
    Timeline Now() const override { return shown; }
    // It is drawn so already.
    void SetOffset(double offset) override
    {
        // Kept here first, so that the next update() reads the same offset back and finds no
        // difference. The cast matches timelineNow(), which reads the parameter as a float.
        shown.offset = static_cast<float>(offset);
        CYMParameter(ofMenu(CMpControlPanel::YMenuDPMOffset)).SetFloatValue(offset);
    }
    void apply(const Look&) override {}

    Timeline shown;
};

// --- run ---

// The global object runs with the first keyer in the effect.
u8 runningChannel() { return keyNow() != 0 ? workedOn(Last::TRANSFORM_CHANNEL) : firstChannelInEffect(); }
// runningChannel is passed as a function, not as a value, so the channel isn't fixed when the page
// is built.
constexpr Control run(s16 x, const char* text, CTEMaster::Motion motion)
{
    return choice({x, 5, 70}, text, motion, master(CTEMaster::TapeMotion)).as(runs<runningChannel>);
}

}  // namespace

// clang-format off
const Page CYMenuEditTETimelineTabs{
    .base = &CYMenuEditTETabs,
    .title = "Timeline",
    .controls = {
        tab({458, 408}, "Show\nTimeline", MID_DPM_SHOW_TIMELINE),
        tab({548, 408}, "Save\nRecall", MID_DPM_SAVE_RECALL),
    },
};

// It has no id and serves as the base of the two pages below. Zoom and Scroll turn the parameters
// that timelineNow() reads, so a turn reaches the bar with its next update(); Scroll is also what
// SetOffset() writes.
static const Page s_timeline{
    .base = &CYMenuEditTETimelineTabs,
    .opened = showTimeline,
    .led = showTimeline,
    .receive = {{master(CTEMaster::Delegate), followTimeline}},
    .controls = {
        {frame({10, 8, 100, 100}, "Delegation"), {own<CYMTEDelegateButton>({5, 4})}},
        {frame({115, 8, 80, 100}, "Holdmark"), {popup({5, 4, 70}, "Holdmark Mode", master(CTEMaster::HoldmarkMode))}},
        actions({200, 50, 70}, "Go to", s_popupGoto).as(goesToKeyframe),
        {frame({275, 45, 360, 80}, ""), {
            run(5, "Begin", CTEMaster::REWIND),
            run(75, "Rev\nPlay", CTEMaster::REVERSE_PLAY),
            run(145, "Pause", CTEMaster::PAUSE),
            run(215, "Play", CTEMaster::PLAY),
            run(285, "End", CTEMaster::FAST_FORWARD),
        }},
        {frame({10, 135, 525, 180}, ""), {own<CYMPCDPMTimelineBar>({10, 5, 505, 170})}},
        toggle({420, 325}, "Constant\nDuration", master(CTEMaster::ConstantDuration)),
        digipot(1, "Eff. Pos", master(CTEMaster::EditCursorTime)),
        digipot(2, "Zoom", ofMenu(CMpControlPanel::YMenuDPMZoom)),
        digipot(3, "Scroll", ofMenu(CMpControlPanel::YMenuDPMOffset)),
    },
};

// Direct Mode has no parameter: the mode is simply which of the two pages is open, and the toggle
// opens the other one.
const Page CYMenuEditTETimelinePopup{
    .id = MID_DPM_SHOW_TIMELINE_NORMAL,
    .base = &s_timeline,
    .controls = {
        list({20, 325}, "Modify", "Modify", {}).as(modifiesKeyframes),
        list({120, 325}, "Insert", "Insert", {}).as(insertsKeyframes),
        list({220, 325}, "Edit Misc", "Edit Misc", {}).as(editsKeyframes),
        list({320, 325}, "Duration/\nStartTime", "Duration / Start Time", {}).as(setsTimes),
        toggle({365, 408}, "Direct\nMode", {}).as(opensOther<MID_DPM_SHOW_TIMELINE_DIRECT, false>),
    },
};

// These buttons take the places of the popup page's lists, but each is bound to a parameter of the
// master instead of opening a list.
const Page CYMenuEditTETimelineDirect{
    .id = MID_DPM_SHOW_TIMELINE_DIRECT,
    .base = &s_timeline,
    .controls = {
        event({20, 325}, "Modify\nKeyframe", master(CTEMaster::Modify)).as(changesEffect),
        event({120, 325}, "Insert\nAfter", master(CTEMaster::InsertAfter)).as(changesEffect),
        event({220, 325}, "Delete\nKeyframe", master(CTEMaster::DeleteKeyframe)).as(changesEffect),
        event({320, 325}, "Keyfrm\nDuration", master(CTEMaster::KeyframeDuration)).as(setsKeyframeDuration),
        toggle({365, 408}, "Direct\nMode", {}).as(opensOther<MID_DPM_SHOW_TIMELINE_NORMAL, true>),
    },
};
