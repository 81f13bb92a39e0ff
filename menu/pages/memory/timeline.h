// A sequence, drawn: keyframes stand on a time axis with what leads from one to the next, loops below them, triggers and
// waits above.
#pragma once

#include "menu/controls/menu_page.h"
#include "menu/pages/memory/sequence.h"

// What is drawn. Times are in frames, as steps have them. A loop is drawn once: the cursor comes back in it.
struct DrawnSequence {
    struct Part {
        u8 type = NO_STEP;
        int start = 0, length = 0;  // of a loop's begin: until its end
        int loops = 0;              // 0: without end
        bool isSelected = false;    // it belongs to the step at the cursor
        int end() const { return start + length; }
        bool operator==(const Part&) const = default;
    };
    int number = -1;  // of the register
    int start = 0, end = 0, cursor = -1;
    double zoom = 1, offset = 0;      // the part that is in view
    int keyframe = 0, keyframes = 0;  // the one that the cursor has reached, and all
    std::vector<Part> parts = {};
    std::string current = {}, duration = {};

    bool operator==(const DrawnSequence&) const = default;
};
DrawnSequence drawnSequence();

class CYMEMemDisplay : public ZafWindowObject, public Shown {
public:
    CYMEMemDisplay(const Control& newControl, CYMMOMenu& newPage);

    void update() override;
    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;

private:
    class Drawing;
    void apply(const Look&) override {}

    DrawnSequence shown;
};
