// The display is a bitmap in memory: what was last copied to it. Tests read it, a window may show it.
#include "platform/graphics/draw.h"
#include "platform/graphics/screen.h"
#include "platform/graphics/window.h"

#include <cairo.h>
#include <cstring>
#include <utility>

struct ugl_device {};
struct ugl_gc {
    int batches = 0;
};

namespace {

using screen::HEIGHT;
using screen::WIDTH;

// What was copied last: the same again is no work.
struct Copy {
    u64 version = 0;
    ugl_rect part{};
    int x = 0, y = 0;

    bool operator==(const Copy&) const = default;
};

struct Display {
    ugl_bitmap shown{WIDTH, HEIGHT};
    Copy last;
    bool changed = false;
    unsigned copies = 0;
};

Display& display()
{
    static Display only;
    return only;
}

bool differs(const ugl_bitmap& source, const ugl_rect& part, int x, int y)
{
    const ugl_bitmap& shown = display().shown;
    if (!source.mask.empty() || x < 0 || y < 0 || x + part.right - part.left >= WIDTH ||
        y + part.bottom - part.top >= HEIGHT)
        return true;
    const std::size_t bytes = static_cast<std::size_t>(part.right - part.left + 1) * 2;
    for (int row = part.top; row <= part.bottom; ++row)
        if (std::memcmp(source.row(row) + part.left, shown.row(y + row - part.top) + x, bytes) != 0)
            return true;
    return false;
}

void publish()
{
    if (!std::exchange(display().changed, false))
        return;
    ++display().copies;
    screen::present(display().shown);
}

// 1 border, 0 inside, anything else transparent.
constexpr std::string_view POINTER[]{
    "1           ", "11          ", "101         ", "1001        ", "10001       ", "100001      ", "1000001     ",
    "10000001    ", "100000001   ", "1000000001  ", "10000000001 ", "100000011111", "1000100001  ", "1001 10001  ",
    "101  10001  ", "11    10001 ", "1     10001 ", "       101  ", "        1   ",
};

ugl_bitmap pointerImage()
{
    ugl_bitmap image(static_cast<int>(POINTER[0].size()), static_cast<int>(std::size(POINTER)));
    for (int y = 0; y < image.height; ++y)
        for (int x = 0; x < image.width; ++x) {
            const char dot = POINTER[y][static_cast<std::size_t>(x)];
            image.row(y)[x] = dot == '0' ? 0xFFFF : 0;
            if (dot == ' ')
                image.clear(x, y);
        }
    return image;
}

}  // namespace

ugl_device* uglPcBiosDevCreate(u32, u32, u32) { return new ugl_device; }

int uglGraphicsDevDestroy(ugl_device* device)
{
    delete device;
    return device ? 0 : -1;
}

int uglModeSet(ugl_device* device, const ugl_mode* mode)
{
    return device && mode && mode->width == WIDTH && mode->height == HEIGHT && mode->depth == 16 ? 0 : -1;
}

ugl_gc* uglGcCreate(ugl_device* device) { return device ? new ugl_gc : nullptr; }

int uglGcDestroy(ugl_gc* gc)
{
    delete gc;
    return gc ? 0 : -1;
}

int uglBatchStart(ugl_gc* gc)
{
    if (!gc)
        return -1;
    ++gc->batches;
    return 0;
}

int uglBatchEnd(ugl_gc* gc)
{
    if (!gc || gc->batches == 0)
        return -1;
    if (--gc->batches == 0)
        publish();
    return 0;
}

int uglBitmapBlt(ugl_gc* gc, ugl_bitmap* source, int left, int top, int right, int bottom, ugl_bitmap* destination,
                 int x, int y)
{
    if (!gc || !source)
        return -1;
    const ugl_rect wanted{left, top, right, bottom};
    ugl_bitmap& target = destination ? *destination : display().shown;
    const ugl_rect whole{0, 0, target.width - 1, target.height - 1};
    if (!destination) {
        const Copy copy{source->version, wanted, x, y};
        const ugl_rect part = draw::common(wanted, {0, 0, source->width - 1, source->height - 1});
        if (draw::empty(part) || copy == std::exchange(display().last, copy) ||
            !differs(*source, part, x + part.left - left, y + part.top - top))
            return 0;
        display().changed = true;
    }
    draw::bitmap({&target, 0, 0, whole, whole}, x, y, *source, wanted);
    if (!destination && gc->batches == 0)
        publish();
    return 0;
}

int uglCursorImageGet(ugl_device* device, ugl_bitmap** image)
{
    static ugl_bitmap arrow = pointerImage();
    if (!device || !image)
        return -1;
    *image = &arrow;
    return 0;
}

int uglCursorOff(ugl_device* device) { return device ? 0 : -1; }

namespace screen {

Picture picture()
{
    const ugl_bitmap& shown = display().shown;
    Picture result{shown.width, shown.height, {}};
    result.rgb.reserve(static_cast<std::size_t>(shown.width) * shown.height * 3);
    for (int y = 0; y < shown.height; ++y)
        for (int x = 0; x < shown.width; ++x)
            for (const u8 part : draw::partsOf(shown.row(y)[x]))
                result.rgb.push_back(part);
    return result;
}

unsigned copies() { return display().copies; }

void presentAgain() { present(display().shown); }

bool save(const Picture& picture, const std::string& hostPath)
{
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, picture.width, picture.height);
    unsigned char* pixels = cairo_image_surface_get_data(surface);
    const int stride = cairo_image_surface_get_stride(surface);
    const u8* rgb = picture.rgb.data();
    for (int y = 0; y < picture.height && pixels; ++y)
        for (int x = 0; x < picture.width; ++x, rgb += 3) {
            const u32 pixel = static_cast<u32>(rgb[0] << 16 | rgb[1] << 8 | rgb[2]);
            std::memcpy(pixels + y * stride + x * 4, &pixel, 4);
        }
    cairo_surface_mark_dirty(surface);
    const bool written = cairo_surface_write_to_png(surface, hostPath.c_str()) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(surface);
    return written;
}

}  // namespace screen
