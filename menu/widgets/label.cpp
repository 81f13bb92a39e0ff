#include "menu/widgets/label.h"

#include "menu/widgets/text.h"
#include "platform/toolkit/display.h"

#include <utility>

static constexpr int LEAST_TEXT_HEIGHT = 21;

CYMLabel::CYMLabel(int left, int top, int width, EFont font, const char* text, bool border, u8 fgColor, u8 bgColor,
                   ZafHzJustify hzJustify, bool wrap)
    : ZafPrompt(left, top, width, text),
      m_font(font),
      m_fgColor(fgColor),
      m_bgColor(border ? ZAF_CLR_WHITE : bgColor),
      m_borderOn(border),
      m_wrap(wrap),
      m_hzJustify(hzJustify)
{
    SetVtJustify(vtTop);
}

ZafWindowObject* CYMLabel::Duplicate() { return new CYMLabel(*this); }

void CYMLabel::SetHeight(int height)
{
    ZafRegionStruct region = Region();
    region.bottom = region.top + height;
    SetRegion(region);
}

// Labels are set after every change of the switcher: the same value again asks for no drawing.
void CYMLabel::SetFgColor(u8 color)
{
    if (std::exchange(m_fgColor, color) != color)
        Event(S_REDISPLAY);
}

void CYMLabel::SetBgColor(u8 color)
{
    if (std::exchange(m_bgColor, color) != color)
        Event(S_REDISPLAY);
}

void CYMLabel::SetBorderOn(bool on)
{
    if (std::exchange(m_borderOn, on) != on)
        Event(S_REDISPLAY);
}

void CYMLabel::SetBorderType(EBorderType type)
{
    if (std::exchange(m_borderType, type) != type)
        Event(S_REDISPLAY);
}

void CYMLabel::SetCursorPos(int position)
{
    if (std::exchange(m_cursor, position) != position)
        Event(S_REDISPLAY);
}

void CYMLabel::SetSelectionOn(bool on)
{
    if (std::exchange(m_selectionOn, on) != on)
        Event(S_REDISPLAY);
}

ZafEventType CYMLabel::ClassDraw(const ZafEventStruct&, ZafEventType code)
{
    const ZafRegionStruct region = BeginDraw();
    DrawLabel(region);
    EndDraw();
    return code;
}

void CYMLabel::DrawLabel(ZafRegionStruct region)
{
    constexpr int CELL_MARGIN = 6;
    const ZafRegionStruct cell = region;
    display->SetBackground(m_bgColor);
    if (m_borderOn)
        region = DrawBlackBorder(region, display, m_borderType, true);
    else
        display->Rectangle(region.left, region.top, region.right, region.bottom, 0, true);
    if (!StringData()->Text() || Disabled())
        return;
    if (m_borderType != BORDER_THIN)  // in a row the text stays where it is, whether the row has its frame or not
        region = {cell.left + CELL_MARGIN, cell.top, cell.right - CELL_MARGIN, cell.bottom};
    ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
    palette.fore = m_fgColor;
    palette.back = m_bgColor;
    palette.font = GetFont(m_font);
    display->SetPalette(palette);
    if (m_cursor < 0 || m_cursor > StringData()->Length())
        DrawFitted(region, palette);
    else
        DrawEntry(region);
}

void CYMLabel::DrawFitted(const ZafRegionStruct& region, ZafPaletteStruct palette)
{
    ZafStringData text(Text());
    const bool isOneLine = std::string_view(text.Text()).find('\n') == std::string_view::npos;
    // A long text gets more lines where there is room for them, else smaller letters, and only then loses its end.
    if (isOneLine && m_wrap && region.Height() >= 2 * display->TextSize("").Height())
        WrapText(&text, region.Width(), display, false);
    int width = 0, height = 0;
    for (const EFont smaller : {FONT_14, FONT_10}) {
        CalcTextSize(&text, width, height, display);
        if (width <= region.Width() || m_font <= smaller)
            continue;
        palette.font = GetFont(smaller);
        display->SetPalette(palette);
    }
    CutText(&text, region.Width(), display);
    CalcTextSize(&text, width, height, display);
    const int room = std::max({region.Height(), height, LEAST_TEXT_HEIGHT});
    ZafRegionStruct area{region.left, region.top, region.right, region.top + room - 1};

    const std::string_view shown = text.Text();
    if (shown.find('\n') == shown.npos)
        display->Text(area.left, area.top, area.right, area.bottom, text.Text(), -1, m_hzJustify, VtJustify());
    else
        DrawLines(*display, area, text.Text(), m_hzJustify);
}

void CYMLabel::DrawEntry(const ZafRegionStruct& region)
{
    // The text scrolls so that the cursor stays in sight.
    std::string shown = Text();
    std::size_t cursor = static_cast<std::size_t>(m_cursor);
    while (!shown.empty() && WidthOf(*display, shown) > region.Width()) {
        if (cursor > 0) {
            shown.erase(0, 1);
            --cursor;
        } else {
            shown.pop_back();
        }
    }
    std::string under = " ";
    if (cursor < shown.size())
        std::swap(under[0], shown[cursor]);

    const int top = region.top + 2, bottom = region.bottom - 2;
    const int width = WidthOf(*display, shown), left = region.left + (region.Width() - width) / 2;
    if (m_selectionOn && width > 0) {
        display->SetForeground(ZAF_CLR_WHITE);
        display->SetBackground(ZAF_CLR_BLUE);
        display->Text(left, top, left + width - 1, bottom, shown.c_str(), -1, hzCenter, vtCenter, -1, true);
    } else {
        display->Text(region.left, top, region.right, bottom, shown.c_str(), -1, hzCenter, vtCenter);
    }
    const int cell = left + WidthOf(*display, std::string_view(shown).substr(0, cursor));
    display->SetForeground(ZAF_CLR_WHITE);
    display->SetBackground(m_fgColor);
    display->Text(cell, top, cell + WidthOf(*display, under) - 1, bottom, under.c_str(), -1, hzCenter, vtCenter, -1,
                  true);
}
