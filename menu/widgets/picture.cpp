#include "menu/widgets/picture.h"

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
        DrawBlackBorder(region, display, m_borderType, false);
    EndDraw();
    return code;
}
