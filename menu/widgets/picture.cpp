#include "menu/widgets/picture.h"

#include "menu/widgets/drawing.h"
#include "platform/toolkit/display.h"

CYMBitmap::CYMBitmap(int left, int top, int width, int height) : ZafBitmap(left, top, width, height)
{
    SetBackgroundColor(GetColor(COLOR_PAGE));
}

ZafWindowObject* CYMBitmap::Duplicate() { return new CYMBitmap(*this); }

void CYMBitmap::SetBorderOn(bool on)
{
    m_borderOn = on;
    Event(S_REDISPLAY);
}

void CYMBitmap::SetBorderType(EBorderType type)
{
    m_borderType = type;
    Event(S_REDISPLAY);
}

ZafEventType CYMBitmap::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    DrawBackground(region, code);
    if (BitmapData()) {
        display->SetClipRegion(region);
        display->Bitmap(region.left, region.top, BitmapData()->Bitmap());
    }
    if (m_borderOn)
        DrawBorder(region, code);
    EndDraw();
    return code;
}

ZafEventType CYMBitmap::DrawBorder(ZafRegionStruct& region, ZafEventType code)
{
    constexpr int WIDTH = 4;
    const int left = region.left, top = region.top, right = region.right - 1, bottom = region.bottom - 1;
    display->SetForeground(ZAF_CLR_BLACK);
    if (m_borderType == BORDER_CLOSED) {
        display->Rectangle(left, top, right, bottom, WIDTH, false);
        region = {left + WIDTH, top + WIDTH, region.right - WIDTH, region.bottom - WIDTH};
        return code;
    }
    if (m_borderType == BORDER_LEFT)
        display->Line(left, top, left, bottom, WIDTH);
    display->Line(left, top, right, top, WIDTH);
    display->Line(left, bottom, right, bottom, WIDTH);
    if (m_borderType == BORDER_RIGHT)
        display->Line(right, top, right, bottom, WIDTH);
    return code;
}
