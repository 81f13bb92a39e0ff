#pragma once

#include "platform/toolkit/window.h"

class ZafRepeater;

// The bar of a table or text box, made for a finger: at its right edge, 71 pixels wide, with arrows and a thumb of
// that size. Added to its window it scrolls it, and shows where that stands then.
class CYMScrollBar : public ZafWindow {
public:
    CYMScrollBar();
    ~CYMScrollBar() override;

    ZafEventType Event(const ZafEventStruct& event) override;
    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

    // Scrolls by that much, at most to the end.
    void Scroll(long change);

private:
    struct Track {
        int top, thumb, travel;  // the thumb moves by `travel` pixels
    };
    Track Rail() const;
    int ThumbTop() const;

    void Resize();
    void Press(const ZafPositionStruct& position);
    void Drag(const ZafPositionStruct& position);
    void TurnPage();

    ZafScrollStruct m_scroll;
    ZafPositionStruct m_finger;
    std::unique_ptr<ZafRepeater> m_timer;  // while a finger beside the thumb turns pages
    int m_direction = 1;                   // of these pages
    int m_grip = -1;                       // pixels from the thumb's top to the finger that drags it
};
