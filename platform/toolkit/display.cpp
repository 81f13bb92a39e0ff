// Each BeginDraw puts a state on a stack: where the object lies and which pixels may change. Colours and font belong to
// that state too, so no object draws with another one's.
#include "platform/toolkit/display.h"

#include "platform/graphics/draw.h"
#include "platform/toolkit/data.h"

#include <algorithm>
#include <climits>

namespace {

// Entries 0 to 15 are the base palette. 254 is kept back as the request to pick an entry and 255
// as transparent, so the search of AddColor ends at 253.
constexpr int FIRST_FREE = 16, LAST_FREE = 253;  // palette entries that the menus' own colours take
constexpr u8 PICK = 254;

constexpr u8 BASE_PALETTE[16][3]{
    {0, 0, 0},     {0, 0, 128},     {0, 128, 0},     {0, 128, 128},   {128, 0, 0}, {128, 0, 128},
    {128, 128, 0}, {192, 192, 192}, {128, 128, 128}, {0, 0, 255},     {0, 255, 0}, {0, 255, 255},
    {255, 0, 0},   {255, 0, 255},   {255, 255, 0},   {255, 255, 255},
};

// The numbers carry over unchanged because both kinds include their right and bottom edges.
ugl_rect rect(const ZafRegionStruct& region) { return {region.left, region.top, region.right, region.bottom}; }

// Null becomes the empty text, and a length beyond the end is cut to what there is: "Save" with 2
// gives "Sa", with -1 or 9 all of it. The view only borrows the characters, so `text` must outlive
// it.
std::string_view textOf(const char* text, int length)
{
    const std::string_view whole = text ? text : "";
    return length < 0 ? whole : whole.substr(0, static_cast<std::size_t>(length));
}

}  // namespace

struct ZafScreenDisplay::State {
    draw::Canvas canvas;  // its bitmap is filled in when drawing
    ZafPaletteStruct palette;
};

// m_own has to be declared before m_bitmap, which is initialised from it. The empty braces leave
// all palette entries black and not taken.
ZafScreenDisplay::ZafScreenDisplay(ugl_device* device)
    : m_device(device),
      m_gc(uglGcCreate(device)),
      m_own(std::make_unique<ugl_bitmap>(640, 480)),
      m_bitmap(m_own.get()),
      m_palette{}
{
    for (std::size_t entry = 0; entry < std::size(BASE_PALETTE); ++entry)
        m_palette[entry] = {BASE_PALETTE[entry][0], BASE_PALETTE[entry][1], BASE_PALETTE[entry][2], true};
    // Handle 0 is also what FontOf falls back to when a palette names a handle that was never
    // added.
    AddFont(0, "Helvetica", 14, 0, 0, 0);
    AddFont(1, "Helvetica", 12, 0, 0, 0);
    // The bottom state covers the whole bitmap. Pop leaves it in place, so Top has something to
    // answer outside of any drawing too, for instance when only TextSize is asked.
    const ugl_rect all{0, 0, m_own->width - 1, m_own->height - 1};
    m_states.push_back({{nullptr, 0, 0, all, all}, {}});
}

ZafScreenDisplay::~ZafScreenDisplay() { uglGcDestroy(m_gc); }

// The caller owns the result; the display keeps no pointer to it until SetDrawBitmap.
ugl_bitmap* ZafScreenDisplay::CreateOSBitmap(int width, int height) { return new ugl_bitmap(width, height); }

// The new one goes on with what the old one shows.
void ZafScreenDisplay::SetDrawBitmap(ugl_bitmap* bitmap)
{
    // Null goes back to the display's own bitmap.
    ugl_bitmap* const next = bitmap ? bitmap : m_own.get();
    const ugl_rect all{0, 0, next->width - 1, next->height - 1};
    if (next != m_bitmap)
        draw::bitmap({next, 0, 0, all, all}, 0, 0, *m_bitmap, all);
    // States that are already pushed need no update, since Top writes the current bitmap into them
    // at each use.
    m_bitmap = next;
}

void ZafScreenDisplay::Show()
{
    if (m_bitmap == m_own.get())
        uglBitmapBlt(m_gc, m_bitmap, 0, 0, m_bitmap->width - 1, m_bitmap->height - 1, UGL_DISPLAY, 0, 0);
}

// --- where and how ---

void ZafScreenDisplay::Push(const ZafPositionStruct& origin, const ZafRegionStruct& area,
                            const ZafRegionStruct& visible)
{
    // `visible` is taken as it is and not cut by the state below, so the caller must have limited
    // it to the parents' visible part already.
    m_states.push_back({{nullptr, origin.column, origin.line, rect(visible), rect(area)}, {}});
}

void ZafScreenDisplay::Pop()
{
    if (m_states.size() > 1)
        m_states.pop_back();
}

// The reference points into the vector and is void after the next Push or Pop.
ZafScreenDisplay::State& ZafScreenDisplay::Top()
{
    m_states.back().canvas.bitmap = m_bitmap;
    return m_states.back();
}

void ZafScreenDisplay::SetPalette(const ZafPaletteStruct& palette) { Top().palette = palette; }
// The mono colour is ignored, here and for the background.
void ZafScreenDisplay::SetForeground(u8 color, u8) { Top().palette.fore = color; }
void ZafScreenDisplay::SetBackground(u8 color, u8) { Top().palette.back = color; }
void ZafScreenDisplay::SetLineStyle(int line) { Top().palette.line = line; }

void ZafScreenDisplay::SetClipRegion(const ZafRegionStruct& region)
{
    draw::Canvas& canvas = Top().canvas;
    // The region comes in the object's coordinates, the canvas holds those of the screen. With the
    // origin at column 100, columns 0 to 49 become 100 to 149; if the clip ended at 120 before,
    // 100 to 120 remain. Since it is cut with the old one, a second call can't widen it again:
    // only Pop brings the wider region back.
    const ugl_rect place{region.left + canvas.x, region.top + canvas.y, region.right + canvas.x,
                         region.bottom + canvas.y};
    canvas.clip = draw::common(canvas.clip, place);
    canvas.bounds = draw::common(canvas.bounds, place);
}

// --- colours and fonts ---

signed char ZafScreenDisplay::AddFont(signed char font, const char* family, int pixels, int weight, int, int)
{
    // Only weight 1 asks for bold; slant and pitch have no effect.
    const ugl_font* found = family ? uglFontFind(family, pixels, weight == 1) : nullptr;
    const std::size_t handle = font < 0 ? m_fonts.size() : static_cast<std::size_t>(font);
    // Handles travel as signed char, so 127 is the last one. A failed call leaves the fonts as
    // they were.
    if (!found || handle > SCHAR_MAX)
        return -1;
    // A gap is filled with the new font, so that FontOf never meets a null pointer: with two
    // fonts, adding handle 5 sets 2 to 5, and the next picked handle is 6.
    if (handle >= m_fonts.size())
        m_fonts.resize(handle + 1, found);
    m_fonts[handle] = found;
    return static_cast<signed char>(handle);
}

u8 ZafScreenDisplay::AddColor(u8 color, int red, int green, int blue)
{
    const Entry wanted{static_cast<u8>(red), static_cast<u8>(green), static_cast<u8>(blue), true};
    // Any colour but 254 names its entry directly and replaces it, even if it is taken.
    std::size_t entry = color;
    if (color == PICK) {
        entry = FIRST_FREE;
        // Equal colours are not looked for: asking twice for the same one takes two entries.
        while (entry <= LAST_FREE && m_palette[entry].taken)
            ++entry;
        // With no entry left nothing is stored, and the caller shares the entry with the smallest
        // squared distance. From (255, 0, 0) to (250, 10, 0) that is 25 + 100 = 125. The base
        // colours take part, 254 and 255 don't.
        if (entry > LAST_FREE) {
            const auto distance = [&](const Entry& other) {
                const int r = other.red - wanted.red, g = other.green - wanted.green, b = other.blue - wanted.blue;
                return r * r + g * g + b * b;
            };
            const auto nearest =
                std::ranges::min_element(m_palette.begin(), m_palette.begin() + LAST_FREE + 1, {}, distance);
            return static_cast<u8>(nearest - m_palette.begin());
        }
    }
    if (m_palette[entry].taken)
        ++m_paletteVersion;  // bitmaps with the old colour are converted anew
    m_palette[entry] = wanted;
    return static_cast<u8>(entry);
}

void ZafScreenDisplay::ColorInfo(u8 color, int& red, int& green, int& blue)
{
    // An entry that was never set answers black.
    red = m_palette[color].red;
    green = m_palette[color].green;
    blue = m_palette[color].blue;
}

int ZafScreenDisplay::ColorOf(u8 color) const
{
    // Looked up at each drawing, so a changed entry shows with the next one. Converted bitmaps
    // hold finished colours instead, which is why they need the palette version.
    const Entry& entry = m_palette[color];
    return color == ZAF_CLR_BACKGROUND ? draw::NONE : draw::color(entry.red, entry.green, entry.blue);
}

// --- drawing ---

namespace {

draw::Pen penOf(const ZafPaletteStruct& palette, draw::Color fore, draw::Color back)
{
    return {fore, back, palette.line == ZAF_LINE_DOTTED, palette.fill == 1};
}

// 0 passes through and stays "no border".
int lineWidth(int width) { return width == -1 ? 1 : width; }

}  // namespace

void ZafScreenDisplay::Rectangle(int left, int top, int right, int bottom, int width, bool fill)
{
    // Going through Top matters, as it also fills in the bitmap to draw on.
    const auto& [canvas, palette] = Top();
    draw::rectangle(canvas, {left, top, right, bottom}, penOf(palette, ColorOf(palette.fore), ColorOf(palette.back)),
                    lineWidth(width), fill);
}

void ZafScreenDisplay::Line(int x1, int y1, int x2, int y2, int width)
{
    const auto& [canvas, palette] = Top();
    draw::line(canvas, x1, y1, x2, y2, penOf(palette, ColorOf(palette.fore), ColorOf(palette.back)), lineWidth(width));
}

void ZafScreenDisplay::Ellipse(int left, int top, int right, int bottom, int start, int end, int width, bool fill)
{
    const auto& [canvas, palette] = Top();
    draw::ellipse(canvas, {left, top, right, bottom}, start, end,
                  penOf(palette, ColorOf(palette.fore), ColorOf(palette.back)), lineWidth(width), fill);
}

void ZafScreenDisplay::Polygon(int points, const int* xy, int width, bool fill, bool close)
{
    const auto& [canvas, palette] = Top();
    // Two numbers for each point: 4 points read 8 of them.
    draw::polygon(canvas, {xy, static_cast<std::size_t>(points) * 2},
                  penOf(palette, ColorOf(palette.fore), ColorOf(palette.back)), lineWidth(width), fill, close);
}

void ZafScreenDisplay::Text(int left, int top, int right, int bottom, const char* text, int length,
                            ZafHzJustify horizontal, ZafVtJustify vertical, int, bool fill)
{
    const auto& [canvas, palette] = Top();
    const ugl_font& font = FontOf(palette.font);
    const std::string_view shown = textOf(text, length);
    if (fill)
        Rectangle(left, top, right, bottom, 0, true);
    // The edges are inclusive, hence the + 1. In a box from 10 to 109 a text of 60 pixels leaves
    // 40 to spare: it starts at 10 on the left, at 30 centred and at 50 on the right. A text wider
    // than the box makes the spare negative, so it sticks out on the left when right-aligned and
    // on both sides when centred.
    const int spareX = right - left + 1 - font.width(shown), spareY = bottom - top + 1 - font.height;
    const int x = left + (horizontal == hzLeft ? 0 : horizontal == hzRight ? spareX : spareX / 2);
    const int y = top + (vertical == vtTop ? 0 : vertical == vtBottom ? spareY : spareY / 2);
    draw::text(canvas, x, y, shown, font, ColorOf(palette.fore));
}

ZafRegionStruct ZafScreenDisplay::TextSize(const char* text, int length)
{
    const ugl_font& font = FontOf(Top().palette.font);
    // Inclusive again: a text 60 pixels wide has its right edge at 59.
    return {0, 0, font.width(textOf(text, length)) - 1, font.height - 1};
}

void ZafScreenDisplay::Bitmap(int column, int line, const ZafBitmapStruct& bitmap, const ZafRegionStruct* part)
{
    if (!bitmap.m_shared)
        return;
    // The version in a new bitmap is 0 and the display's starts at 1. Later they differ once a
    // taken palette entry was replaced.
    if (!bitmap.m_shared->converted || bitmap.m_shared->paletteVersion != m_paletteVersion)
        Convert(bitmap);
    draw::bitmap(Top().canvas, column, line, *bitmap.m_shared->converted,
                 part ? rect(*part) : ugl_rect{0, 0, bitmap.width - 1, bitmap.height - 1});
}

void ZafScreenDisplay::ConvertToOSBitmap(ZafBitmapStruct& bitmap)
{
    if (bitmap.m_shared)
        Convert(bitmap);
}

// The result goes into the part that all copies share, so one conversion serves them all; that is
// also why a const bitmap will do.
void ZafScreenDisplay::Convert(const ZafBitmapStruct& bitmap) const
{
    auto converted = std::make_shared<ugl_bitmap>(bitmap.width, bitmap.height);
    const u8* pixel = bitmap.Pixels();
    // The pixel pointer runs on from row to row, for the rows lie without gaps. Without pixels the
    // loop is skipped.
    for (int y = 0; y < bitmap.height && pixel; ++y)
        for (int x = 0; x < bitmap.width; ++x, ++pixel)
            if (*pixel == ZAF_CLR_BACKGROUND)
                converted->clear(x, y);
            else
                converted->row(y)[x] = static_cast<u16>(ColorOf(*pixel));
    converted->changed();
    bitmap.m_shared->converted = std::move(converted);
    bitmap.m_shared->paletteVersion = m_paletteVersion;
}
