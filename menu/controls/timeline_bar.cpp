#include "menu/controls/timeline_bar.h"

#include "menu/params/times.h"
#include "menu/widgets/drawing.h"
#include "platform/toolkit/display.h"

#include <algorithm>
#include <cmath>
#include <utility>

CYMTimelineBar::CYMTimelineBar(int left, int top, int width, int height, u8 barColor)
    : ZafWindowObject(left, top, width, height)
{
    SetBackgroundColor(barColor);
}

double CYMTimelineBar::FollowCursor(const Timeline& timeline, double& lastCursor)
{
    const double cursor = timeline.cursor, visible = timeline.visible(), margin = visible / 10;
    if (std::exchange(lastCursor, cursor) == cursor)
        return timeline.offset;
    double offset = timeline.offset;
    if (cursor < offset + margin)
        offset = cursor - margin;
    else if (cursor > offset + visible - margin)
        offset = cursor + margin - visible;
    return std::max(timeline.start, std::min(offset, timeline.end - visible));
}

// One painting of the bar.
class CYMTimelineBar::Drawing {
public:
    Drawing(const Timeline& newTimeline, const ZafRegionStruct& newRegion, const ZafPaletteStruct& newText)
        : timeline(newTimeline), region(newRegion), text(newText), trigger(newText)
    {
        text.fore = trigger.fore = ZAF_CLR_WHITE;
        text.font = GetFont(FONT_14);
        trigger.back = ZAF_CLR_RED;
        trigger.font = GetFont(FONT_10);
    }

    void Header() const
    {
        constexpr int NUMBERS = 0, TIMES = 15;
        display->SetPalette(text);
        char line[16];
        std::snprintf(line, sizeof line, "E %02d:", timeline.effect);
        display->Text(4, NUMBERS, 40, NUMBERS + 12, line, -1, hzLeft, vtTop);
        const int zero = Column(0), first = timeline.keyframes.empty() ? zero : Column(timeline.keyframes[0]);
        if (std::abs(first - zero) > 5 && IsInside(zero))
            Write(zero, 30, TIMES, "0:00");
        for (std::size_t index = 0; index < timeline.keyframes.size(); ++index) {
            const int x = Column(timeline.keyframes[index]);
            if (!IsInside(x))
                continue;
            Write(x, 30, NUMBERS, std::to_string(index + 1));
            Write(x, 30, TIMES, formatTLTime(timeline.keyframes[index], true));
        }
        Triggers(timeline.triggers, 15, 10, 20, 15);
    }

    void Cursor() const
    {
        display->SetForeground(ZAF_CLR_YELLOW);
        if (const int x = Column(timeline.cursor); IsInside(x))
            display->Line(x, TOP - 3, x, region.bottom, LINE);
    }

    void Positions() const
    {
        display->SetForeground(ZAF_CLR_YELLOW);
        ForEachRow([this](const Timeline::Channel& channel, int y) {
            const int x = Column(channel.position);
            display->Line(x, y, x, y + ROW, LINE);
        });
    }

    void Keyframes() const
    {
        ForEachRow([this](const Timeline::Channel& channel, int y) {
            const std::vector<double>& times = channel.keyframes;
            for (std::size_t index = 0; index < times.size(); ++index) {
                const bool isLast = index + 1 == times.size();
                const double start = times[index], end = isLast ? start : times[index + 1];
                if (end < timeline.offset || start > timeline.offset + timeline.visible())
                    continue;
                const int x = Column(start);
                display->SetForeground(start == channel.position ? channel.activeColor : channel.color);
                display->Line(x, y, x, y + ROW, LINE);
                display->SetForeground(channel.color);
                if (!isLast)
                    display->Line(x, y + ROW, Column(end), y + ROW, LINE);
            }
            Triggers(channel.triggers, y + 3, 9, 18, y + 2);
        });
    }

    // What stands beside the rows, over all that reaches out of the time axis.
    void Margins() const
    {
        display->SetBackground(text.back);
        display->Rectangle(region.left, TOP - 3, region.left + 47, region.bottom, 0, true);
        display->Rectangle(region.right - 17, TOP - 3, region.right, region.bottom, 0, true);
        display->SetPalette(text);
        ForEachRow([this](const Timeline::Channel& channel, int y) {
            const auto& times = channel.keyframes;
            const auto passed = std::ranges::count_if(times, [this](double time) { return time <= timeline.cursor; });
            if (passed > 0 || times.size() > 1) {
                const std::string number = std::to_string(std::max<std::ptrdiff_t>(passed, 1));
                display->Text(10, y, 45, y + ROW, (number + "/" + std::to_string(times.size())).c_str(), -1, hzCenter,
                              vtCenter);
            }
            display->Text(region.right - 15, y, region.right - 5, y + ROW, channel.name, -1, hzCenter, vtCenter);
        });
    }

private:
    static constexpr int TOP = 35, ROW = 20, DISTANCE = 28, LINE = 2;

    template <class Function>
    void ForEachRow(Function draw) const
    {
        int y = TOP;
        for (const Timeline::Channel& channel : timeline.channels) {
            if (channel.isVisible)
                draw(channel, y);
            y += DISTANCE;
        }
    }

    int First() const { return region.left + 50; }
    int Last() const { return region.right - 20; }
    bool IsInside(int x) const { return x >= First() && x <= Last(); }
    int Column(double time) const
    {
        constexpr double FAR = 10000;  // pixels: the display counts no further
        const double visible = timeline.visible();
        const double x = visible == 0 ? 0 : (time - timeline.offset) / visible * (Last() - First());
        return First() + static_cast<int>(std::clamp(x, -FAR, FAR));
    }

    void Write(int x, int reach, int y, const std::string& line) const
    {
        display->Text(x - reach, y, x + reach, y + 12, line.c_str(), -1, hzCenter, vtTop);
    }

    void Triggers(const std::vector<Timeline::Trigger>& triggers, int y, int reach, int height, int label) const
    {
        for (const auto& [time, name] : triggers) {
            const int x = Column(time);
            if (name.empty() || !IsInside(x))
                continue;
            const int corners[]{x - reach, y, x + reach, y, x, y + height};
            display->SetForeground(ZAF_CLR_RED);
            display->SetBackground(ZAF_CLR_RED);
            display->Polygon(3, corners, 1, true, true);
            display->SetPalette(trigger);
            Write(x, 30, label, name);
        }
        display->SetPalette(text);
    }

    const Timeline& timeline;
    const ZafRegionStruct region;
    ZafPaletteStruct text, trigger;
};

ZafEventType CYMTimelineBar::Draw(const ZafEventStruct&, ZafEventType code)
{
    static double lastCursor = NOWHERE;
    Timeline timeline = Now();
    if (const double offset = FollowCursor(timeline, lastCursor); offset != timeline.offset) {
        SetOffset(offset);
        timeline.offset = offset;
    }
    const ZafRegionStruct region = BeginDraw();
    display->SetBackground(BackgroundColor());
    display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
    const Drawing drawing(timeline, region, Palette(ZAF_PM_TEXT, PaletteState()));
    drawing.Header();
    drawing.Cursor();
    drawing.Positions();
    drawing.Keyframes();
    drawing.Margins();
    EndDraw();
    return code;
}
