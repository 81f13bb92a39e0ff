// Drawing into bitmaps: plain functions on a canvas, which says where the drawing lies and what it may change.
#pragma once

#include "platform/graphics/font.h"
#include "platform/graphics/graphics.h"

#include <span>
#include <string_view>

namespace draw {

using Color = int;                 // 5 bits red, 6 green, 5 blue
inline constexpr Color NONE = -1;  // draws nothing, so that what was there remains

constexpr Color color(int red, int green, int blue)
{
    return (red & 0xF8) << 8 | (green & 0xFC) << 3 | (blue & 0xF8) >> 3;
}

// Red, green and blue of a pixel, 0 to 255 each.
constexpr std::array<u8, 3> partsOf(Color color)
{
    const int red = color >> 11 & 31, green = color >> 5 & 63, blue = color & 31;
    return {static_cast<u8>(red << 3 | red >> 2), static_cast<u8>(green << 2 | green >> 4),
            static_cast<u8>(blue << 3 | blue >> 2)};
}

struct Canvas {
    ugl_bitmap* bitmap;
    int x = 0, y = 0;  // place of the drawing's (0, 0) in the bitmap
    ugl_rect clip;     // pixels of the bitmap that may change
    ugl_rect bounds;   // lines that would cross its edge are moved inside; pixels of the bitmap
};

// Lines and borders are drawn in `fore`, areas are filled with `back`.
struct Pen {
    Color fore = 0, back = NONE;
    bool dotted = false;   // lines: 4 pixels on, 4 off
    bool checked = false;  // areas of rectangles: fore and back by turns, pixel by pixel
};

// A line or border of width w covers (w - 1) / 2 pixels before its coordinate and w / 2 after it, at its ends too;
// width 0 draws none.

void rectangle(const Canvas& canvas, const ugl_rect& box, const Pen& pen, int width, bool fill);
void line(const Canvas& canvas, int x1, int y1, int x2, int y2, const Pen& pen, int width);
// The sector from `start` to `end` of the ellipse in the box, in degrees counter-clockwise from 3 o'clock.
void ellipse(const Canvas& canvas, const ugl_rect& box, int start, int end, const Pen& pen, int width, bool fill);
// `xy` holds column and line of each point in turn; a closed one has a line from the last to the first.
void polygon(const Canvas& canvas, std::span<const int> xy, const Pen& pen, int width, bool fill, bool closed);
// One line of text, its top left corner at (x, y).
void text(const Canvas& canvas, int x, int y, std::string_view text, const ugl_font& font, Color color);
// Puts a part of a picture at (x, y), without its transparent pixels.
void bitmap(const Canvas& canvas, int x, int y, const ugl_bitmap& picture, const ugl_rect& part);

// The common part; empty when right < left or bottom < top.
ugl_rect common(const ugl_rect& a, const ugl_rect& b);
inline bool empty(const ugl_rect& area) { return area.right < area.left || area.bottom < area.top; }

}  // namespace draw
