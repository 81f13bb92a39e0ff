#pragma once

#include "menu/widgets/drawing.h"
#include "platform/toolkit/controls.h"

// Shows a picture in a fixed place. With borders open at their sides, several in a row read as one framed strip.
class CYMBitmap : public ZafBitmap {
public:
    // The picture comes with SetBitmapData.
    CYMBitmap(int left, int top, int width, int height);
    ZafWindowObject* Duplicate() override;

    void SetBorderOn(bool on);
    void SetBorderType(EBorderType type);

    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

private:
    EBorderType m_borderType = BORDER_CLOSED;
    bool m_borderOn = false;
};
