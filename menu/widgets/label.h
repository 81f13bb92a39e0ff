#pragma once

#include "menu/widgets/drawing.h"
#include "platform/toolkit/controls.h"

// Shows a text on a background of its own, with a frame if wanted, and fits it into its width. With a cursor it is the
// entry field of keyboard and keypads.
class CYMLabel : public ZafPrompt {
public:
    // A bordered one is white.
    CYMLabel(int left, int top, int width, EFont font, const char* text, bool border, u8 fgColor, u8 bgColor,
             ZafHzJustify hzJustify, bool wrap);
    ZafWindowObject* Duplicate() override;

    void SetHeight(int height);
    void SetFgColor(u8 color);
    void SetBgColor(u8 color);
    void SetBorderOn(bool on);
    void SetBorderType(EBorderType type);
    // Index of the character under the cursor; the text's length: behind it; -1: no cursor.
    void SetCursorPos(int position);
    // Shows the whole text as selected.
    void SetSelectionOn(bool on);
    bool GetSelectionOn() const { return m_selectionOn; }
    Words InWords() const override { return {.text = Text() ? Text() : "", .isLit = m_fgColor == ZAF_CLR_YELLOW}; }

    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;

private:
    void DrawLabel(ZafRegionStruct region);
    void DrawFitted(const ZafRegionStruct& region, ZafPaletteStruct palette);
    void DrawEntry(const ZafRegionStruct& region);

    EFont m_font;
    EBorderType m_borderType = BORDER_THIN;
    int m_cursor = -1;
    u8 m_fgColor, m_bgColor;
    bool m_selectionOn = false, m_borderOn, m_wrap;
    ZafHzJustify m_hzJustify;
};
