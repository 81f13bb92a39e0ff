#include "menu/widgets/button.h"

#include "menu/widgets/text.h"
#include "platform/io/io.h"
#include "platform/toolkit/display.h"

#include <utility>

namespace {

constexpr int MARGIN = 3;        // left and right of the caption
constexpr int LEAST_MARGIN = 2;  // before it loses letters
constexpr int BESIDE = 4;        // between the button's own picture and the caption

bool isTall(EFont font) { return font == FONT_FIXED_18 || font == FONT_18; }

int countLines(const ZafStringData& text)
{
    const std::string_view characters = text.Text();
    return 1 + static_cast<int>(std::count(characters.begin(), characters.end(), '\n'));
}

// Keeps that many lines.
void keepLines(ZafStringData& text, int lines)
{
    const char* const begin = text.Text();
    for (const char* next = begin; *next; ++next)
        if (*next == '\n' && --lines == 0)
            return text.Remove(static_cast<int>(next - begin), text.Length());
}

}  // namespace

CYMButtonBase::CYMButtonBase(int left, int top, int width, int height, ZafStringData* text, long value,
                             ZafBitmapData* bitmap, EFont font)
    : ZafButton(left, top, width, height, text, bitmap), m_font(font)
{
    if (value) {
        SetValue(value);
        SetSendMessageWhenSelected(true);
    } else {
        SetUserFunction(Callback);
    }
    SetTextColor(ZAF_CLR_WHITE);
}

long CYMButtonBase::Callback(ZafWindowObject* object, ZafEventStruct&, long code)
{
    auto* button = dynamic_cast<CYMButtonBase*>(object);
    if (!button)
        io::printf("CYMButtonBase::Callback: received callback event from non-button\n");
    else if (code == L_SELECT)
        button->ButtonPressed();
    return 0;
}

void CYMButtonBase::SetPressedState(EPressedState state)
{
    SetSelectOnDownClick(state != PRESSED_BY_FINGER);
    if (std::exchange(m_pressedState, state) != state)
        Event(S_REDISPLAY);
}

void CYMButtonBase::SetBottomText(const char* text)
{
    if (std::exchange(m_bottomText, text) != text)
        Event(S_REDISPLAY);
}

ZafWindowObject::Words CYMButtonBase::InWords() const
{
    return {Text() ? Text() : "", m_bottomText, IsPressed(), TextColor() == ZAF_CLR_YELLOW};
}

bool CYMButtonBase::IsPressed() const
{
    return m_pressedState == PRESSED_BY_FINGER ? Depressed() : m_pressedState == PRESSED;
}

ZafEventType CYMButtonBase::Draw(const ZafEventStruct&, ZafEventType code)
{
    ZafRegionStruct region = BeginDraw();
    DrawBackground(region, code);
    if (code == S_REDISPLAY) {
        const bool pressed = IsPressed();
        if (const ZafBitmapStruct* background = GetBgdBitmap(pressed))
            DrawFitted(region, display, *background);
        if (pressed && ButtonType() != 4) {
            // The caption goes down with the key.
            ++region.left, ++region.right;
            ++region.top, ++region.bottom;
        }
        DrawChildren(region);
        region.bottom += GetLabelOffsetBottom();
        DrawCaption(region);
    }
    EndDraw();
    return code;
}

void CYMButtonBase::DrawCaption(ZafRegionStruct region)
{
    ZafPaletteStruct palette = Palette(ZAF_PM_TEXT, PaletteState());
    palette.fore = TextColor();
    palette.font = GetFont(m_font);
    display->SetPalette(palette);

    ZafStringData caption(Text());
    const int room = region.Width() - 2 * MARGIN;
    if (countLines(caption) == 1)
        WrapText(&caption, room, display, true);
    if (!m_bottomText.empty()) {
        keepLines(caption, isTall(m_font) ? 2 : 3);
        caption.Insert(caption.Length(), ("\n" + m_bottomText).c_str());
    }
    int width = 0, height = 0;
    CalcTextSize(&caption, width, height, display);
    if ((width > room || height > region.Height()) && m_font == FONT_18) {
        palette.font = GetFont(FONT_14);  // rather smaller than cut off
        display->SetPalette(palette);
    }
    CutText(&caption, region.Width() - 2 * LEAST_MARGIN, display);
    CalcTextSize(&caption, width, height, display);

    const ZafBitmapData* own = BitmapData();
    ZafRegionStruct text{1, 1, width, height};
    ZafRegionStruct picture{1, 1, own ? own->Bitmap().width : 0, own ? own->Bitmap().height : 0};
    if (ButtonType() == 4 && HzJustify() == hzLeft)
        region.left += 4;
    ComputeDrawRegions(region, picture, text, BESIDE);
    if (own)
        display->Bitmap(picture.left, picture.top, own->Bitmap());
    if (countLines(caption) > 1)
        DrawLines(*display, text, caption.Text(), hzCenter);
    else
        display->Text(text.left, text.top, text.right, text.bottom, caption.Text(), -1, hzCenter, vtCenter,
                      HotKeyIndex(), false);
}

ZafEventType CYMButtonBase::DrawBackground(ZafRegionStruct& region, ZafEventType code)
{
    DrawGround(*this, region, Parent() ? Parent()->BackgroundColor() : GetColor(COLOR_PAGE));
    return code;
}

// --- the standard button ---

namespace {

struct Size {
    int width, height;
};
constexpr Size s_size[]{{70, 70}, {90, 70}};

struct Pictures {
    ZafBitmapStruct* released;
    ZafBitmapStruct* pressed;
    ZafBitmapStruct* disabled;
};

const Pictures& picturesOf(int type, int size)
{
    static const auto pictures = [] {
        std::array<std::array<Pictures, 2>, 4> all;
        const auto read = [](const std::string& name) { return ReadBMPFromFile((name + ".bmp").c_str(), 1); };
        for (int each = 0; each < 4; ++each)
            for (int width = 0; width < 2; ++width) {
                const std::string family = "ybutton" + std::to_string(each), last = std::to_string(width);
                all[each][width] = {read(family + "00" + last), read(family + "10" + last), read(family + "d" + last)};
            }
        return all;
    }();
    return pictures[type][size];
}

}  // namespace

CYMButton::CYMButton(int left, int top, ZafStringData* text, long value, ZafBitmapData* bitmap, EButtonType type,
                     EButtonSize size, EFont font)
    : CYMButtonBase(left, top, s_size[size].width, s_size[size].height, text, value, bitmap, font),
      m_type(type),
      m_size(size)
{
}

CYMButton::CYMButton(int left, int top, int width, int height, EFont font)
    : CYMButtonBase(left, top, width, height, nullptr, 0, nullptr, font), m_type(TYPE_PLAIN), m_size(SIZE_90)
{
}

ZafBitmapStruct* CYMButton::GetBgdBitmap(bool pressed)
{
    const Pictures& pictures = picturesOf(m_type, m_size);
    return Disabled() ? pictures.disabled : pressed ? pictures.pressed : pictures.released;
}
