#pragma once

#include "menu/widgets/drawing.h"
#include "platform/toolkit/controls.h"

/// Shows a text on a background of its own, with a frame if wanted, and fits it into its width. With a cursor it is the
/// entry field of keyboard and keypads.
class CYMLabel : public ZafPrompt {
public:
    enum EBorderType { BORDER_THIN, BORDER_CLOSED, BORDER_LEFT, BORDER_MIDDLE, BORDER_RIGHT };

    /// A bordered one is white.
    CYMLabel(int left, int top, int width, EFont font, const char* text, bool border, std::uint8_t fgColor,
             std::uint8_t bgColor, ZafHzJustify hzJustify, bool wrap);
    ZafWindowObject* Duplicate() override;

    virtual void SetHeight(int height);
    virtual void SetFgColor(std::uint8_t color);
    virtual void SetBgColor(std::uint8_t color);
    virtual void SetBorderOn(bool on);
    virtual void SetBorderType(EBorderType type);
    /// Index of the character under the cursor; the text's length: behind it; -1: no cursor.
    virtual void SetCursorPos(int position, std::uint8_t redraw);
    /// Shows the whole text as selected.
    virtual void SetSelectionOn(std::uint8_t on, std::uint8_t redraw);
    virtual std::uint8_t GetSelectionOn() { return m_selectionOn; }

    ZafEventType ClassDraw(const ZafEventStruct& event, ZafEventType code) override;
    ZafEventType DrawBorder(ZafRegionStruct& region, ZafEventType code) override;

protected:
    /// What does not fit is gone from the label's text afterwards.
    virtual void DrawLabel(ZafRegionStruct region);

private:
    void DrawFitted(const ZafRegionStruct& region, ZafPaletteStruct palette);
    void DrawEntry(const ZafRegionStruct& region);

    EFont m_font;
    EBorderType m_borderType = BORDER_THIN;
    int m_cursor = -1;
    std::uint8_t m_fgColor, m_bgColor;
    bool m_selectionOn = false, m_borderOn, m_wrap;
    ZafHzJustify m_hzJustify;
};
