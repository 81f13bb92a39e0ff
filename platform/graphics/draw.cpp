// Level and upright lines, rectangles and lines one pixel wide are drawn pixel by pixel, exactly and fast. What has
// curves or wide slanted lines goes through Cairo, which smooths it.
#include "platform/graphics/draw.h"

#include <cairo.h>
#include <cmath>
#include <numbers>

namespace draw {
namespace {

constexpr int DASH = 4;

struct Band {
    int from, to;
};

// The pixels that a line of that width covers across its direction, moved inside where it would cross an edge.
Band band(int at, int width, int low, int high)
{
    Band covered{at - (width - 1) / 2, at + width / 2};
    if (covered.from < low && covered.to >= low)
        covered = {low, low + width - 1};
    else if (covered.to > high && covered.from <= high)
        covered = {high - width + 1, high};
    return covered;
}

ugl_rect drawable(const Canvas& canvas)
{
    return common(canvas.clip, {0, 0, canvas.bitmap->width - 1, canvas.bitmap->height - 1});
}

ugl_rect placed(const Canvas& canvas, const ugl_rect& box)
{
    return {box.left + canvas.x, box.top + canvas.y, box.right + canvas.x, box.bottom + canvas.y};
}

// Fills an area of the bitmap.
void fill(const Canvas& canvas, const ugl_rect& area, Color color)
{
    const ugl_rect visible = common(area, drawable(canvas));
    if (color == NONE || empty(visible))
        return;
    for (int y = visible.top; y <= visible.bottom; ++y)
        std::fill_n(canvas.bitmap->row(y) + visible.left, visible.right - visible.left + 1, static_cast<u16>(color));
    canvas.bitmap->changed();
}

void fillChecked(const Canvas& canvas, const ugl_rect& area, const Pen& pen)
{
    const ugl_rect visible = common(area, drawable(canvas));
    for (int y = visible.top; y <= visible.bottom; ++y)
        for (int x = visible.left; x <= visible.right; ++x)
            if (const Color color = (x - canvas.x + y - canvas.y) & 1 ? pen.fore : pen.back; color != NONE)
                canvas.bitmap->row(y)[x] = static_cast<u16>(color);
    canvas.bitmap->changed();
}

enum class Direction { level, upright };

// A line is an area of the bitmap. The direction tells which way its dots follow each other.
void stroke(const Canvas& canvas, const ugl_rect& area, const Pen& pen, Direction direction)
{
    if (!pen.dotted)
        return fill(canvas, area, pen.fore);
    const bool across = direction == Direction::level;
    const int begin = across ? area.left : area.top;
    const int end = across ? area.right : area.bottom;
    for (int at = begin; at <= end; at += 2 * DASH) {
        const int last = std::min(at + DASH - 1, end);
        fill(canvas, across ? ugl_rect{at, area.top, last, area.bottom} : ugl_rect{area.left, at, area.right, last},
             pen.fore);
    }
}

// A slanted line one pixel wide, with one pixel for each step along its longer direction.
void thinLine(const Canvas& canvas, int x1, int y1, int x2, int y2, const Pen& pen)
{
    const ugl_rect visible = drawable(canvas);
    const int steps = std::max(std::abs(x2 - x1), std::abs(y2 - y1));
    for (int step = 0; step <= steps; ++step) {
        if (pen.dotted && step / DASH % 2)
            continue;
        // Rounded to the nearest pixel; the same line drawn in parts gives the same pixels.
        const int x = x1 + static_cast<int>(std::lround(static_cast<double>(x2 - x1) * step / steps));
        const int y = y1 + static_cast<int>(std::lround(static_cast<double>(y2 - y1) * step / steps));
        if (x >= visible.left && x <= visible.right && y >= visible.top && y <= visible.bottom)
            canvas.bitmap->row(y)[x] = static_cast<u16>(pen.fore);
    }
    canvas.bitmap->changed();
}

// A Cairo context on the canvas's bitmap, clipped, in the drawing's own coordinates.
class Path {
public:
    explicit Path(const Canvas& on) : canvas(on)
    {
        ugl_bitmap& target = *canvas.bitmap;
        surface =
            cairo_image_surface_create_for_data(reinterpret_cast<unsigned char*>(target.pixels.data()),
                                                CAIRO_FORMAT_RGB16_565, target.width, target.height, target.stride * 2);
        context = cairo_create(surface);
        const ugl_rect visible = drawable(canvas);
        cairo_rectangle(context, visible.left, visible.top, std::max(visible.right - visible.left + 1, 0),
                        std::max(visible.bottom - visible.top + 1, 0));
        cairo_clip(context);
        cairo_translate(context, canvas.x, canvas.y);
    }
    Path(const Path&) = delete;
    Path& operator=(const Path&) = delete;
    ~Path()
    {
        cairo_destroy(context);
        cairo_surface_destroy(surface);
        canvas.bitmap->changed();
    }

    operator cairo_t*() { return context; }

    void fill(Color with)
    {
        if (with == NONE)
            return;
        source(with);
        cairo_fill_preserve(context);
    }

    void stroke(const Pen& pen, int width)
    {
        if (pen.fore == NONE || width <= 0)
            return;
        const double dashes[]{DASH, DASH};
        source(pen.fore);
        cairo_set_line_width(context, width);
        cairo_set_dash(context, dashes, pen.dotted ? 2 : 0, 0);
        cairo_stroke_preserve(context);
    }

private:
    void source(Color with)
    {
        const auto [red, green, blue] = partsOf(with);
        cairo_set_source_rgb(context, red / 255.0, green / 255.0, blue / 255.0);
    }

    const Canvas& canvas;
    cairo_surface_t* surface;
    cairo_t* context;
};

}  // namespace

void rectangle(const Canvas& canvas, const ugl_rect& box, const Pen& pen, int width, bool filled)
{
    const ugl_rect area = placed(canvas, box);
    if (empty(area))
        return;
    if (filled && pen.checked)
        fillChecked(canvas, area, pen);
    else if (filled)
        fill(canvas, area, pen.back);
    if (width <= 0)
        return;
    const ugl_rect& bounds = canvas.bounds;
    const Band left = band(area.left, width, bounds.left, bounds.right);
    const Band right = band(area.right, width, bounds.left, bounds.right);
    const Band top = band(area.top, width, bounds.top, bounds.bottom);
    const Band bottom = band(area.bottom, width, bounds.top, bounds.bottom);
    stroke(canvas, {left.from, top.from, right.to, top.to}, pen, Direction::level);
    stroke(canvas, {left.from, bottom.from, right.to, bottom.to}, pen, Direction::level);
    stroke(canvas, {left.from, top.from, left.to, bottom.to}, pen, Direction::upright);
    stroke(canvas, {right.from, top.from, right.to, bottom.to}, pen, Direction::upright);
}

void line(const Canvas& canvas, int x1, int y1, int x2, int y2, const Pen& pen, int width)
{
    if (pen.fore == NONE || width <= 0)
        return;
    const ugl_rect area = placed(canvas, {std::min(x1, x2), std::min(y1, y2), std::max(x1, x2), std::max(y1, y2)});
    // Its ends are as thick as the line, so two that meet in a corner close it.
    const int before = (width - 1) / 2, behind = width / 2;
    if (y1 == y2) {
        const Band rows = band(area.top, width, canvas.bounds.top, canvas.bounds.bottom);
        stroke(canvas, {area.left - before, rows.from, area.right + behind, rows.to}, pen, Direction::level);
    } else if (x1 == x2) {
        const Band columns = band(area.left, width, canvas.bounds.left, canvas.bounds.right);
        stroke(canvas, {columns.from, area.top - before, columns.to, area.bottom + behind}, pen, Direction::upright);
    } else if (width == 1) {
        thinLine(canvas, x1 + canvas.x, y1 + canvas.y, x2 + canvas.x, y2 + canvas.y, pen);
    } else {
        Path path(canvas);
        cairo_move_to(path, x1 + 0.5, y1 + 0.5);
        cairo_line_to(path, x2 + 0.5, y2 + 0.5);
        path.stroke(pen, width);
    }
}

void ellipse(const Canvas& canvas, const ugl_rect& box, int start, int end, const Pen& pen, int width, bool filled)
{
    if (empty(box))
        return;
    const auto outline = [&](Path& path, double inset) {
        const double across = (box.right - box.left + 1) / 2.0, down = (box.bottom - box.top + 1) / 2.0;
        cairo_new_path(path);
        cairo_save(path);
        cairo_translate(path, box.left + across, box.top + down);
        cairo_scale(path, std::max(across - inset, 0.1), std::max(down - inset, 0.1));
        const double radian = std::numbers::pi / 180;
        if (end - start < 360)
            cairo_move_to(path, 0, 0);
        cairo_arc_negative(path, 0, 0, 1, -start * radian, -end * radian);
        cairo_close_path(path);
        cairo_restore(path);
    };
    Path path(canvas);
    if (filled) {
        outline(path, 0);
        path.fill(pen.back);
    }
    outline(path, width / 2.0);
    path.stroke(pen, width);
}

void polygon(const Canvas& canvas, std::span<const int> xy, const Pen& pen, int width, bool filled, bool closed)
{
    if (xy.size() < 4)
        return;
    Path path(canvas);
    for (std::size_t at = 0; at + 1 < xy.size(); at += 2)
        cairo_line_to(path, xy[at] + 0.5, xy[at + 1] + 0.5);
    if (closed)
        cairo_close_path(path);
    if (filled)
        path.fill(pen.back);
    path.stroke(pen, width);
}

void text(const Canvas& canvas, int x, int y, std::string_view text, const ugl_font& font, Color color)
{
    if (color == NONE)
        return;
    const ugl_rect visible = drawable(canvas);
    const auto blend = [](int under, int over, int coverage) { return under + (over - under) * coverage / 255; };
    int pen = canvas.x + x;
    for (const char character : text) {
        const auto code = static_cast<unsigned char>(character);
        const ugl_font::Glyph& glyph = font.glyphs[code];
        const int left = pen + glyph.left, top = canvas.y + y + glyph.top;
        const ugl_rect area = common({left, top, left + glyph.width - 1, top + glyph.height - 1}, visible);
        for (int row = area.top; row <= area.bottom; ++row) {
            const u8* coverage = &glyph.coverage[static_cast<std::size_t>(row - top) * glyph.width];
            u16* pixels = canvas.bitmap->row(row);
            for (int column = area.left; column <= area.right; ++column) {
                const int amount = coverage[column - left], under = pixels[column];
                if (amount == 0)
                    continue;
                pixels[column] = static_cast<u16>(blend(under >> 11, color >> 11, amount) << 11 |
                                                  blend(under >> 5 & 63, color >> 5 & 63, amount) << 5 |
                                                  blend(under & 31, color & 31, amount));
            }
        }
        pen += font.advance[code];
    }
    canvas.bitmap->changed();
}

}  // namespace draw
