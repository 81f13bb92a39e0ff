// An effect's timeline, drawn: its keyframes above, and a row for each channel with keyframes, triggers and position.
#pragma once

#include "platform/toolkit/window.h"

#include <array>
#include <string>
#include <vector>

// What the bar shows. Times are those of the effect engine, in its own unit.
struct Timeline {
    struct Trigger {
        double time;
        std::string label;  // empty: not shown
        bool operator==(const Trigger&) const = default;
    };
    struct Channel {
        const char* name = "";
        bool isVisible = false;
        double position = 0;  // where the effect stands in it
        std::vector<double> keyframes = {};
        std::vector<Trigger> triggers = {};
        u8 color = ZAF_CLR_DARKGRAY, activeColor = ZAF_CLR_DARKGRAY;
        bool operator==(const Channel&) const = default;
    };

    int effect = -1;
    double start = 0, end = 0, cursor = -1;
    double zoom = 1, offset = 0;         // the part that is in view
    std::vector<double> keyframes = {};  // of all channels together
    std::vector<Trigger> triggers = {};
    std::array<Channel, 5> channels = {};  // four keyers and the global one

    bool operator==(const Timeline&) const = default;
    double visible() const { return zoom > 0 ? (end - start) / zoom : 0; }
};

class CYMTimelineBar : public ZafWindowObject {
public:
    CYMTimelineBar(int left, int top, int width, int height, u8 barColor);

    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

    // The offset that keeps a moved cursor in view, a tenth of the bar away from its ends. While the cursor stands
    // still the operator may look elsewhere. Each kind of timeline remembers where its own cursor was last.
    static double FollowCursor(const Timeline& timeline, double& lastCursor);
    static constexpr double NOWHERE = -2;

protected:
    // Asked at each drawing.
    virtual Timeline Now() const = 0;
    virtual void SetOffset(double offset) = 0;

private:
    class Drawing;
};
