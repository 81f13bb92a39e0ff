/*
 * Shows a sequence as marks along a time axis and keeps the cursor in view. drawnSequence()
 * gathers the memory's steps and the panel's state into one value, with times in frames. update()
 * compares that value with the one shown last and asks for a redraw when they differ. Draw() then
 * paints from the stored value through a Drawing that lives for one pass. The passes must keep
 * their order, as later ones cover what earlier ones left outside the axis.
 */
#include "menu/pages/memory/timeline.h"

#include "menu/controls/timeline_bar.h"
#include "menu/widgets/drawing.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/toolkit/display.h"

#include <algorithm>

// --- what is drawn -------------------------------------------------------------------------------------------------

namespace {

using Part = DrawnSequence::Part;

// The zoom and the place in view are those of all timelines. They count as effects do, 300 in a second.
double ticksOfFrame() { return 300.0 / framesPerSecond(); }
constexpr Parm placeInView{MOT_CPOPERAT, CMpControlPanel::YMenuDPMOffset};

// Makes one part for each step, so an index into the parts is also the index of the step; select()
// and drawnSequence() rely on this. The end step is included, an empty one is not.
std::vector<Part> partsOf(const CMemo& memory)
{
    constexpr s64 LONGEST = 1 << 30;
    std::vector<Part> parts;
    // loop points into this vector, and a push_back that had to grow it would leave the pointer
    // dangling. Hence the room for the steps is taken beforehand.
    parts.reserve(static_cast<std::size_t>(memory.countSteps()));
    Part* loop = nullptr;  // the last one
    s64 now = 0;
    for (int index = 0;; ++index) {
        const SequenceStep& step = memory.stepAt(index);
        if (step.seqObjType == NO_STEP)
            return parts;
        // Cut so that the sum stays within 2^30 and fits an int. If now is 10 short of that, a
        // step of 25 frames gets 10, and those after it get 0.
        const auto length = static_cast<int>(std::min(s64{step.holdTime} + step.duration, LONGEST - now));
        // Until now the loop had the length of its own step; here it gets the way from its begin
        // to its end. A begin at 50 and an end at 200 make 150.
        if (step.seqObjType == LOOP_END && loop)
            loop->length = static_cast<int>(now) - loop->start;
        parts.push_back({step.seqObjType, static_cast<int>(now), length, step.loopCount});
        if (step.seqObjType == LOOP_BEGIN)
            loop = &parts.back();
        now += length;
        if (step.seqObjType == END_STEP)
            return parts;
    }
}

// In a loop the time goes on, and the cursor goes back to its begin: as often as it is counted.
int drawnAt(int time, const std::vector<Part>& parts)
{
    // Earlier loops are folded first, so that later ones are compared with a time that already
    // fits the drawn axis.
    for (const Part& part : parts) {
        if (part.type != LOOP_BEGIN)
            continue;
        // Parts are in order of time, so no later loop can have begun either.
        if (time <= part.start)
            break;
        // An endless loop wraps by remainder: with start 100 and length 50, time 230 is drawn at
        // 130. A length of 0 must not reach the division. While editing, the time is left as it
        // is.
        if (part.loops == 0 && !isEdited())
            time = part.length > 0 ? (time - part.start) % part.length + part.start : time;
        // Takes off one pass less than the count. For start 100, length 50 and 3 loops, 230
        // becomes 180 and then 130, inside the loop; 270 becomes 170, which is 20 behind its end.
        // A time just at the end stays there.
        for (int passed = 1; passed < part.loops && time > part.end(); ++passed)
            time -= part.length;
    }
    return time;
}

// A transition is marked with its keyframe, and a loop from its begin to its end.
void select(std::vector<Part>& parts, const SequenceStep& current)
{
    int selected = keyframeOf(current).seqObjIndex;
    // From the end of a loop the search goes back to the nearest begin, whose part spans the whole
    // loop. It stops at index 0 if there is none.
    while (current.seqObjType == LOOP_END && selected > 0 &&
           parts[static_cast<std::size_t>(selected)].type != LOOP_BEGIN)
        --selected;
    // A transition follows its keyframe in American memory and precedes it otherwise. With
    // keyframe 4 selected, transition 5 is marked in the first case and transition 3 in the
    // second.
    const int direction = isAmericanMemory() ? -1 : 1;
    int index = 0;
    for (Part& part : parts) {
        part.isSelected = index + (isTransition(part.type) ? direction : 0) == selected;
        ++index;
    }
}

}  // namespace

DrawnSequence drawnSequence()
{
    const TPanelStatic& panel = panelState().now;
    // The panel's offset is in ticks: at 25 frames a second a frame has 12, so 600 ticks are 50
    // frames.
    DrawnSequence drawn{.zoom = panel.dpmZoom, .offset = panel.dpmOffset / ticksOfFrame()};
    const CMemo* const memory = memoryNow();
    // Zoom and offset are kept even without a memory; the rest stays at its defaults.
    if (!memory)
        return drawn;
    const TMemoState& state = memory->record<TMemoState>();
    drawn.number = isEdited() ? state.prstRegisterIndex : state.pgmRegisterIndex;
    drawn.parts = partsOf(*memory);
    std::vector<Part>& parts = drawn.parts;
    drawn.cursor = drawnAt(std::bit_cast<TBinaryTime>(state.cursorTime).Fields() / 2, parts);
    // The axis reaches at least to the cursor, even when that has run past the last step.
    drawn.end = std::max(parts.empty() ? 0 : parts.back().end(), drawn.cursor);
    const SequenceStep* const current = currentStep();
    // The cursor's step may lie beyond the parts, and select() indexes them with it.
    if (current && current->seqObjIndex < parts.size()) {
        select(parts, *current);
        drawn.current = describe(keyframeOf(*current));
    }
    for (std::size_t index = 0; index < parts.size(); ++index) {
        if (!isKeyframe(parts[index].type))
            continue;
        ++drawn.keyframes;
        // When edited, keyframes up to the cursor's step count, but not one at index 0: with
        // keyframes at 0, 2 and 4 and the cursor on 2 this gives 1 of 3. Otherwise those count
        // that begin no later than the cursor.
        drawn.keyframe +=
            isEdited() ? index > 0 && current && index <= current->seqObjIndex : parts[index].start <= drawn.cursor;
    }
    const auto total = std::bit_cast<TBinaryTime>(state.totalTime);
    char text[32];
    std::snprintf(text, sizeof text, "ED: %02d:%02d:%02d %s", total.minutes, total.seconds, total.fields / 2,
                  state.effectDuration != 0 ? "F" : "N");
    drawn.duration = text;
    return drawn;
}

// --- drawing -------------------------------------------------------------------------------------------------------

class CYMEMemDisplay::Drawing {
public:
    // Keeps a reference to newDrawn, which must outlive the drawing. visible is the number of
    // frames in view: a sequence of 500 at zoom 2 shows 250, and a zoom of 0 shows it whole. It is
    // computed from drawn, so drawn must stay declared before it.
    Drawing(const DrawnSequence& newDrawn, const ZafRegionStruct& newRegion, const ZafPaletteStruct& newText,
            u8 newBack)
        : drawn(newDrawn),
          region(newRegion),
          visible(drawn.zoom > 0 ? (drawn.end - drawn.start) / drawn.zoom : drawn.end - drawn.start),
          back(newBack),
          title(newText),
          label(newText)
    {
        title.fore = label.fore = ZAF_CLR_WHITE;
        title.back = back;
        title.font = GetFont(FONT_14);
        label.back = ZAF_CLR_RED;
        label.font = GetFont(FONT_10);
    }

    void Cursor() const
    {
        display->SetForeground(ZAF_CLR_YELLOW);
        if (const int x = Column(drawn.cursor); x >= First() && x <= Last())
            display->Line(x, region.top + 32, x, region.bottom, LINE);
    }

    void Parts()
    {
        for (const Part& part : drawn.parts) {
            // A loop that began left of the view is still drawn while its end is in view, because
            // its length spans all of it.
            if (part.end() < drawn.offset)
                continue;
            // Parts come in order of time, so the first one right of the view ends the work.
            if (part.start > drawn.offset + visible || part.type == END_STEP)
                return;
            const u8 color = part.isSelected ? ZAF_CLR_LIGHTRED : ZAF_CLR_BLACK;
            display->SetForeground(color);
            const int from = Column(part.start), to = Column(part.end());
            switch (part.type) {
            case KEYFRAME:
            case SNAPSHOT_STEP:
                // Without a hold time both ends are the same, and Keyframe() draws a single bar.
                Keyframe(from, part.length > 0 ? to : from);
                break;
            case LOOP_BEGIN:
                Loop(part, from, to);
                break;
            case TRANSITION_STEP:
            case LINEAR_STEP:
            case S_LINEAR_STEP:
            case SMOOTH_STEP:
                display->Line(from, Row() + ROW, to, Row() + ROW, LINE);
                break;
            case GPO_STEP:
            case TRANSPORT_STEP:
            case MACRO_STEP:
            case PBUS_STEP:
            case COMMAND_STEP:
                Stack(part, from, to, TRIGGER);
                break;
            case GPI_STEP:
            case WAIT_FOR_USER:
            case HOLD_STEP:
            case WAIT_FOR_TIME:
                Stack(part, from, to, WAIT);
                break;
            default:
                break;
            }
        }
    }

    // Over all that reaches out of the time axis.
    void Margins() const
    {
        display->SetForeground(back);
        display->SetBackground(back);
        // Ends 3 pixels before First(), as the right one begins 3 behind Last(), so lines on the
        // edge of the axis are not cut. The keyframe count is written into this margin, so Texts()
        // has to come later.
        display->Rectangle(region.left, Row() - 3, region.left + 47, region.bottom, 0, true);
        display->Rectangle(region.right - 17, Row() - 3, region.right, region.bottom, 0, true);
    }

    void Texts() const
    {
        display->SetPalette(title);
        char text[32];
        std::snprintf(text, sizeof text, "E-MEM %02d", drawn.number);
        Write(0, 0, 80, HEAD, text);
        std::snprintf(text, sizeof text, "%d/%d", drawn.keyframe, drawn.keyframes);
        Write(region.left + 10, Row(), region.left + 45, Row() + ROW, text);
        Write(400, 0, region.right - 20, HEAD, drawn.duration.c_str());
        display->SetForeground(ZAF_CLR_BLACK);
        display->SetBackground(ZAF_CLR_WHITE);
        display->Rectangle(90, 0, 390, HEAD, 0, true);
        Write(90, 0, 390, HEAD, drawn.current.c_str());
    }

private:
    static constexpr int HEAD = 22, ROW = 20, LINE = 2;
    enum Kind { TRIGGER, WAIT };
    // Places in marks: 0 for the arrow, 1 to 8 for the levels and 9 for the circle, which makes
    // 10. Raising HIGHEST moves the circle along.
    static constexpr int HIGHEST = 8, ARROW = 0, CIRCLE = HIGHEST + 1, MARKS = CIRCLE + 1;  // between them the levels

    int First() const { return region.left + 50; }
    int Last() const { return region.right - 20; }
    int Row() const { return region.top + 200; }  // of the keyframes
    // Turns frames into pixels. With offset 100, 200 frames visible and an axis of 400 pixels,
    // time 150 lies 100 right of First(). If nothing is visible, all times fall on First() instead
    // of dividing by 0. Times out of view give columns outside the axis, which the callers or the
    // margins deal with.
    int Column(double time) const
    {
        constexpr double FAR = 10000;  // pixels: the display counts no further
        const double x = visible == 0 ? 0 : (time - drawn.offset) / visible * (Last() - First());
        return First() + static_cast<int>(std::clamp(x, -FAR, FAR));
    }
    static void Write(int left, int top, int right, int bottom, const char* text)
    {
        display->Text(left, top, right, bottom, text, -1, hzCenter, vtCenter);
    }
    // Sets the solid style again, because the other lines set none themselves.
    static void Dotted(int from, int to, int y)
    {
        display->SetLineStyle(ZAF_LINE_DOTTED);
        display->Line(from, y, to, y, 1);
        display->SetLineStyle(ZAF_LINE_SOLID);
    }

    // From the begin of its hold time to the end.
    void Keyframe(int from, int to) const
    {
        display->Line(from, Row(), from, Row() + ROW, LINE);
        if (to == from)
            return;
        Dotted(from, to, Row() + ROW / 2);
        display->Line(to, Row(), to, Row() + ROW, LINE);
    }

    void Loop(const Part& loop, int from, int to)
    {
        // Given in pixels and not through Row(), so moving the row of keyframes means changing
        // these too.
        constexpr int TOP = 223, BOTTOM = 245;
        const u8 color = loop.isSelected ? ZAF_CLR_LIGHTRED : ZAF_CLR_DARKGRAY;
        display->SetForeground(color);
        display->SetBackground(color);
        display->Line(from, TOP + 4, from, BOTTOM, LINE);
        const int arrow[]{from, TOP, from + 4, TOP + 9, from - 4, TOP + 9};
        // IsSeen() guards the filled marks alone; the lines of the loop are drawn each time.
        if (IsSeen(ARROW, {from, color}))
            display->Polygon(3, arrow, 0, true, true);
        display->Line(std::max(from, First()), BOTTOM, std::min(to, Last()), BOTTOM, LINE);
        display->Line(to, TOP, to, BOTTOM, LINE);
        // The count is part of the look, so circles at the same column with different counts are
        // both drawn.
        if (!IsSeen(CIRCLE, {to, color, loop.loops}))
            return;
        display->Ellipse(to - 8, TOP + 4, to + 8, TOP + 20, 0, 360, 0, true);
        display->SetPalette(label);
        Write(to - 8, TOP + 4, to + 8, TOP + 20, loop.loops == 0 ? "inf" : std::to_string(loop.loops).c_str());
    }

    // Triggers and waits at the same place stand above each other. There is room for eight; all others lie on the last.
    void Stack(const Part& part, int from, int to, Kind kind)
    {
        // Parts of one column follow each other, so a new column starts again at the bottom. A
        // zoomed out view brings more steps into one column and makes higher stacks.
        if (from != column) {
            column = from;
            level = 0;
            isAnySelected = false;
        }
        level = std::min(level + 1, HIGHEST);
        // Once a selected mark lies on the last level, those drawn over it stay in its color, or
        // the selection would be hidden.
        isAnySelected |= level == HIGHEST && part.isSelected;
        const u8 color = part.isSelected || isAnySelected ? ZAF_CLR_LIGHTRED : ZAF_CLR_RED;
        // Level 1 stands 20 pixels above the row, level 8 stands 160 above it.
        const int y = Row() - ROW * level;
        display->SetForeground(color);
        display->SetBackground(color);
        if (part.length > 0) {
            Dotted(from, to, y + 9);
            display->Line(to, y + 9, to, Row() + ROW, LINE);
        }
        if (!IsSeen(level, {from, color, kind}))
            return;
        // A trigger points up and a wait points down. The number sits lower in the first, where
        // the triangle is wide.
        const int up[]{from - 1, y, from + 8, y + 18, from - 10, y + 18},
            down[]{from - 9, y, from + 9, y, from, y + 18};
        display->Polygon(3, kind == TRIGGER ? up : down, 1, true, true);
        display->SetPalette(label);
        const std::string number = level == HIGHEST ? "..." : std::to_string(level);
        display->Text(from - 30, y + (kind == TRIGGER ? 4 : -1), from + 30, y + 12, number.c_str(), -1, hzCenter,
                      vtTop);
    }

    // A long sequence has more marks than the axis has pixels: one that lies on its like, or a pixel beside it, is left
    // out.
    struct Mark {
        // Far enough from column 0 that the first mark on the axis always counts as new.
        int column = -2;
        u8 color = 0;
        int look = 0;
    };
    bool IsSeen(int place, const Mark& mark)
    {
        // Compares with the last mark drawn, not the last one asked about, so a dense run thins
        // out: of columns 10, 11 and 12 the middle one is skipped. The call also records the mark,
        // so it belongs directly before the drawing.
        Mark& last = marks[place];
        const bool isSeen =
            std::abs(mark.column - last.column) > 1 || mark.color != last.color || mark.look != last.look;
        if (isSeen)
            last = mark;
        return isSeen;
    }

    const DrawnSequence& drawn;
    const ZafRegionStruct region;
    const double visible;
    const u8 back;
    ZafPaletteStruct title, label;
    int column = -1, level = 0;  // of the last trigger or wait
    bool isAnySelected = false;  // of those on the highest level
    Mark marks[MARKS];           // the last of each kind
};

CYMEMemDisplay::CYMEMemDisplay(const Control& newControl, CYMMOMenu& newPage)
    : ZafWindowObject(newControl.place.x, newControl.place.y, newControl.place.width, newControl.place.height),
      Shown(newControl, newPage)
{
    SetBackgroundColor(GetColor(COLOR_FRAME));
}

void CYMEMemDisplay::update()
{
    // Static, so it outlasts the window and is shared by all displays of this class.
    static double lastCursor = CYMTimelineBar::NOWHERE;
    DrawnSequence now = drawnSequence();
    const Timeline axis{.start = now.start + 0.0,
                        .end = now.end + 0.0,
                        .cursor = now.cursor + 0.0,
                        .zoom = now.zoom,
                        .offset = now.offset};
    // The new offset goes into now for this redraw and, in ticks, into the common parameter, from
    // which later calls and the Scroll control take it.
    if (const double followed = CYMTimelineBar::FollowCursor(axis, lastCursor); followed != now.offset) {
        now.offset = followed;
        CYMParameter(placeInView).SetFloatValue(followed * ticksOfFrame());
    }
    // Spares the redraw if nothing visible changed. The new value is stored before the event,
    // because Draw() reads shown.
    if (now == shown)
        return;
    shown = std::move(now);
    Event(S_REDISPLAY);
}

ZafEventType CYMEMemDisplay::Draw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    display->SetBackground(BackgroundColor());
    display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
    Drawing drawing(shown, region, Palette(ZAF_PM_TEXT, PaletteState()), BackgroundColor());
    // The cursor comes first, so marks lie over it. Stacks and lines may run past the axis, and
    // the margins cover them there before the texts are written.
    drawing.Cursor();
    drawing.Parts();
    drawing.Margins();
    drawing.Texts();
    EndDraw();
    return code;
}
