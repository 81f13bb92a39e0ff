// A picture of the panel: its sections as they lie on the desk, with names, keys and lamps as they are now.
#include "platform/electronics/front_panel.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <cairo/cairo.h>

using electronics::Address;
using electronics::Kind;

namespace {

constexpr int KEY_WIDTH = 32, KEY_HEIGHT = 22, DISPLAY_HEIGHT = 15, GAP = 3, BLOCK_GAP = 26;
constexpr Address NOTHING = 0xFFFF;

struct Line {
    Kind kind;
    std::vector<Address> controls;  // NOTHING leaves a place free
};
using Block = std::vector<Line>;

struct Size {
    int width = 0, height = 0;
};

int heightOf(Kind kind) { return kind == Kind::display ? DISPLAY_HEIGHT : KEY_HEIGHT; }

Size sizeOf(const Block& block)
{
    Size result;
    for (const Line& line : block) {
        result.width = std::max(result.width, int(line.controls.size()) * (KEY_WIDTH + GAP));
        result.height += heightOf(line.kind) + GAP;
    }
    return result;
}

// --- what lies where ---------------------------------------------------------------------------------------------

/// Sections from top to bottom and from left to right.
const std::vector<std::vector<int>> DESK{{0x40, 0x54, 0x5B, 0x5A, 0x5C},
                                         {0x10, 0x12, 0x11, 0x13, 0x59},
                                         {0x20, 0x22, 0x21, 0x23, 0x56, 0x55},
                                         {0x30, 0x32, 0x31, 0x33, 0x58},
                                         {0x00, 0x02, 0x01, 0x03, 0x04, 0x57}};

bool isBusRow(int section) { return section < 0x40 && section % 16 == 0; }

/// The keys of each bus, and the names above them, stand in columns. All others stand side by side.
void layOut(Block& block, int section, Kind kind, const std::vector<Address>& all)
{
    constexpr int COLUMNS = 0x23, DISTANCE = 0x40;
    const std::size_t perLine = isBusRow(section) ? COLUMNS : section == 0x40 ? 32 : 8;
    Line others{kind, {}};
    int bus = -1;
    for (const Address address : all) {
        const int number = address & 0xFF, column = number % DISTANCE;
        if (address >> 8 != section)
            continue;
        if (isBusRow(section) && column < COLUMNS) {
            if (std::exchange(bus, number / DISTANCE) != number / DISTANCE)
                block.push_back({kind, {}});
            block.back().controls.resize(std::size_t(column), NOTHING);
            block.back().controls.push_back(address);
            continue;
        }
        if (others.controls.size() == perLine)
            block.push_back(std::exchange(others, {kind, {}}));
        others.controls.push_back(address);
    }
    if (!others.controls.empty())
        block.push_back(std::move(others));
}

// --- drawing -----------------------------------------------------------------------------------------------------

void fill(cairo_t* cairo, int x, int y, int height, double red, double green, double blue)
{
    cairo_set_source_rgb(cairo, red, green, blue);
    cairo_rectangle(cairo, x, y, KEY_WIDTH, height);
    cairo_fill(cairo);
}

void drawDisplay(cairo_t* cairo, int x, int y, Address display)
{
    std::string text = electronics::frontPanel().text(display);
    std::ranges::replace_if(
        text, [](char letter) { return letter < ' ' || letter > '~'; }, '?');
    fill(cairo, x, y, DISPLAY_HEIGHT, 0.04, 0.10, 0.07);
    cairo_set_source_rgb(cairo, 0.55, 0.95, 0.45);
    cairo_move_to(cairo, x + 2, y + DISPLAY_HEIGHT - 4);
    cairo_show_text(cairo, text.c_str());
}

void drawKey(cairo_t* cairo, int x, int y, Address key)
{
    const electronics::Light light = electronics::frontPanel().lamp(key);
    const double glow = 0.16 + electronics::frontPanel().lowLight(key) / 60.0, own = light.own / 255.0;
    const auto mixed = [&](double share, int part) { return std::min(1.0, glow + own * share + part / 255.0); };
    fill(cairo, x, y, KEY_HEIGHT, mixed(0.84, light.red), mixed(0.62, light.green), mixed(0.10, light.blue));
    if (electronics::frontPanel().isHeld(key)) {
        cairo_set_source_rgb(cairo, 1, 1, 1);
        cairo_rectangle(cairo, x + 1, y + 1, KEY_WIDTH - 2, KEY_HEIGHT - 2);
        cairo_stroke(cairo);
    }
}

void draw(cairo_t* cairo, int section, const Block& block, int left, int top)
{
    cairo_set_source_rgb(cairo, 0.8, 0.8, 0.8);
    cairo_move_to(cairo, left, top - 5);
    cairo_show_text(cairo, electronics::sectionName(section).c_str());
    for (const Line& line : block) {
        int x = left;
        for (const Address address : line.controls) {
            if (address != NOTHING)
                line.kind == Kind::display ? drawDisplay(cairo, x, top, address) : drawKey(cairo, x, top, address);
            x += KEY_WIDTH + GAP;
        }
        top += heightOf(line.kind) + GAP;
    }
}

bool save(const char* file)
{
    const auto keys = electronics::frontPanel().fitted(Kind::key);
    const auto displays = electronics::frontPanel().fitted(Kind::display);
    struct Placed {
        int section, x, y;
        Block block;
    };
    std::vector<Placed> all;
    Size desk{BLOCK_GAP, BLOCK_GAP};
    for (const std::vector<int>& row : DESK) {
        int x = BLOCK_GAP, height = 0;
        for (const int section : row) {
            Block block;
            layOut(block, section, Kind::display, displays);
            layOut(block, section, Kind::key, keys);
            if (block.empty())
                continue;
            const Size size = sizeOf(block);
            all.push_back({section, x, desk.height, std::move(block)});
            x += size.width + BLOCK_GAP;
            height = std::max(height, size.height);
        }
        desk.width = std::max(desk.width, x);
        desk.height += height ? height + BLOCK_GAP : 0;
    }
    cairo_surface_t* const surface = cairo_image_surface_create(CAIRO_FORMAT_RGB24, desk.width, desk.height);
    cairo_t* const cairo = cairo_create(surface);
    cairo_set_source_rgb(cairo, 0.30, 0.31, 0.33);
    cairo_paint(cairo);
    cairo_select_font_face(cairo, "monospace", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, 11);
    for (const auto& [section, x, y, block] : all)
        draw(cairo, section, block, x, y);
    const bool isWritten = cairo_surface_write_to_png(surface, file) == CAIRO_STATUS_SUCCESS;
    cairo_destroy(cairo);
    cairo_surface_destroy(surface);
    return isWritten;
}

void picture(const char* file)
{
    if (!file || !save(file))
        printErr("picture: can't write %s\n", file ? file : "without a file name, like picture \"panel.png\"");
}
SHELL_COMMAND(picture);

}  // namespace
