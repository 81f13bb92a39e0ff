#include "menu/widgets/frame.h"

#include "platform/toolkit/data.h"
#include "platform/toolkit/display.h"

namespace {

constexpr int RADIUS = 12;
constexpr int TITLE_HEIGHT = 21;
constexpr int ALL_CORNERS = 15, LOWER_CORNERS = 12;

void fillRounded(const ZafRegionStruct& region, int corners)
{
    ZafDisplay* display = ZafWindowObject::display;
    display->SetBackground(GetColor(COLOR_FRAME));
    display->SetForeground(GetColor(COLOR_FRAME));
    RoundedRect(region, display, RADIUS, corners);
}

}  // namespace

CYMFrame::CYMFrame(int left, int top, int width, int height, const char* title, EFont font)
    : ZafGroup(left, top, width, height, title), m_font(font)
{
    SetBackgroundColor(GetColor(COLOR_FRAME));
}

// What shows beside the round corners: the frame around this one, or the page.
void CYMFrame::DrawBehind(const ZafRegionStruct& region, int linesAbove)
{
    const bool isInFrame = dynamic_cast<CYMFrame*>(Parent()) != nullptr;
    DrawGround(*this, region, GetColor(isInFrame ? COLOR_FRAME : COLOR_PAGE), linesAbove);
}

ZafEventType CYMFrame::Draw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    DrawBehind(region, 0);
    fillRounded(region, HasTitle() ? LOWER_CORNERS : ALL_CORNERS);
    EndDraw();
    return code;
}

ZafEventType CYMFrame::DrawFrame(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDrawFrame();
    if (HasTitle()) {
        DrawBackground(region, code);
        ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
        palette.fore = ZAF_CLR_WHITE;
        palette.font = GetFont(m_font);
        display->SetPalette(palette);
        display->Text(region.left, region.top, region.right, region.top + TITLE_HEIGHT, Text(), -1, hzCenter, vtCenter);
    }
    EndDraw();
    return code;
}

ZafEventType CYMFrame::DrawBackground(ZafRegionStruct& region, ZafEventType code)
{
    // The corner of a titled frame stands for that of its client area.
    DrawBehind(region, HasTitle() ? TITLE_HEIGHT : 0);
    fillRounded(region, ALL_CORNERS);
    return code;
}
