#include "platform/graphics/draw.h"
#include "platform/graphics/graphics.h"

#include <algorithm>

ugl_bitmap::ugl_bitmap(int columns, int rows)
    : width(std::max(columns, 0)),
      height(std::max(rows, 0)),
      stride((width + 1) & ~1),  // the drawing library wants rows of whole 32-bit words
      pixels(static_cast<std::size_t>(stride) * height)
{
    changed();
}

void ugl_bitmap::changed()
{
    static u64 last = 0;
    version = ++last;
}

void ugl_bitmap::clear(int x, int y)
{
    if (x < 0 || y < 0 || x >= width || y >= height)
        return;
    if (mask.empty())
        mask.assign(pixels.size(), 1);
    mask[static_cast<std::size_t>(y) * stride + x] = 0;
    changed();
}

namespace draw {

ugl_rect common(const ugl_rect& a, const ugl_rect& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

void bitmap(const Canvas& canvas, int x, int y, const ugl_bitmap& picture, const ugl_rect& part)
{
    ugl_bitmap& target = *canvas.bitmap;
    const ugl_rect wanted = common(part, {0, 0, picture.width - 1, picture.height - 1});
    // How far a pixel of the picture moves to its place in the target.
    const int right = canvas.x + x - part.left;
    const int down = canvas.y + y - part.top;
    const ugl_rect area = common(common(canvas.clip, {0, 0, target.width - 1, target.height - 1}),
                                 {wanted.left + right, wanted.top + down, wanted.right + right, wanted.bottom + down});
    if (empty(area))
        return;
    const int columns = area.right - area.left + 1;
    for (int row = area.top; row <= area.bottom; ++row) {
        const u16* from = picture.row(row - down) + area.left - right;
        u16* to = target.row(row) + area.left;
        if (picture.mask.empty()) {
            std::copy_n(from, columns, to);
            continue;
        }
        const u8* opaque = picture.maskRow(row - down) + area.left - right;
        for (int column = 0; column < columns; ++column)
            to[column] = opaque[column] ? from[column] : to[column];
    }
    target.changed();
}

}  // namespace draw
