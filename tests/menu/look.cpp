/*
 * Judges the screen by a stored PNG and puts the result into words. `looksLike` takes the present
 * screen, has `load` read the stored picture, and hands both field by field to `difference`; only
 * the worst field counts. When the pictures don't match, the present screen is saved in the
 * working directory and the message names that file.
 */
#include "tests/menu/look.h"

#include "platform/graphics/screen.h"
#include "tests/places.h"

#include <cairo.h>
#include <cstdlib>
#include <filesystem>

namespace {

// Fields of this size are compared by their mean colour: a letter that moves by a pixel hardly changes it, a missing
// word, frame or state does.
constexpr int FIELD = 16;
constexpr int TOLERANCE = 14;  // of 255, for the worst field

screen::Picture load(const std::string& file)
{
    screen::Picture picture;
    cairo_surface_t* surface = cairo_image_surface_create_from_png(file.c_str());
    if (cairo_surface_status(surface) == CAIRO_STATUS_SUCCESS) {
        picture.width = cairo_image_surface_get_width(surface);
        picture.height = cairo_image_surface_get_height(surface);
        for (int y = 0; y < picture.height; ++y) {
            const unsigned char* pixel =
                cairo_image_surface_get_data(surface) + y * cairo_image_surface_get_stride(surface);
            // Rows are a stride apart, which may exceed four bytes per pixel. On a little-endian
            // machine the bytes are blue, green, red and a fourth that is skipped.
            for (int x = 0; x < picture.width; ++x, pixel += 4)
                picture.rgb.insert(picture.rgb.end(), {pixel[2], pixel[1], pixel[0]});
        }
    }
    cairo_surface_destroy(surface);
    return picture;
}

// Largest difference of the three mean colours of a field.
int difference(const screen::Picture& a, const screen::Picture& b, int left, int top)
{
    int sums[3]{};
    for (int y = top; y < top + FIELD; ++y)
        for (int x = left; x < left + FIELD; ++x)
            for (int part = 0; part < 3; ++part) {
                const std::size_t at = static_cast<std::size_t>(y * a.width + x) * 3 + part;
                sums[part] += a.rgb[at] - b.rgb[at];
            }
    // The differences were summed with their signs, so darker and lighter pixels of a field cancel
    // out. If all 256 pixels are 15 off, the sum is 3840 and the answer 15, just above the
    // tolerance.
    return std::max({std::abs(sums[0]), std::abs(sums[1]), std::abs(sums[2])}) / (FIELD * FIELD);
}

}  // namespace

bool looksLike(const std::string& name, std::string& text)
{
    const screen::Picture shown = screen::picture(), wanted = load(std::string(LOOKS) + "/" + name + ".png");
    int worst = 0;
    // An unreadable file gives an empty picture, which fails here and leaves `text` empty.
    if (wanted.rgb.size() == shown.rgb.size())
        for (int y = 0; y < shown.height; y += FIELD)
            for (int x = 0; x < shown.width; x += FIELD)
                if (const int found = difference(shown, wanted, x, y); found > worst) {
                    worst = found;
                    text = "differs by " + std::to_string(found) + " at " + std::to_string(x) + "," + std::to_string(y);
                }
    if (wanted.rgb.size() == shown.rgb.size() && worst <= TOLERANCE)
        return true;
    const std::string file = std::filesystem::absolute(name + ".png").string();
    screen::save(shown, file);
    text += (text.empty() ? "there is no picture to compare with" : "") + std::string("; the present look is ") + file +
            ", which takes its place in " + LOOKS + " when it is right";
    return false;
}
