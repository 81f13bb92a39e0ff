#pragma once

#include "menu/widgets/drawing.h"
#include "platform/toolkit/window.h"

// Groups controls on a page: an area with round corners, with a title strip if it has a title.
class CYMFrame : public ZafGroup {
public:
    CYMFrame(int left, int top, int width, int height, const char* title, EFont font);

    ZafEventType Draw(const ZafEventStruct& event, ZafEventType code) override;
    ZafEventType DrawFrame(const ZafEventStruct& event, ZafEventType code) override;
    ZafEventType DrawBackground(ZafRegionStruct& region, ZafEventType code) override;

private:
    bool HasTitle() const { return *Text() != 0; }
    void DrawBehind(const ZafRegionStruct& region, int linesAbove);

    EFont m_font;
};
