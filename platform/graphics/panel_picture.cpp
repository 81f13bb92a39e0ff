/*
 * Paints the laid-out panel into a cairo image and afterwards repaints only the controls that look
 * different. The constructor paints the desk and the empty plates; names and controls appear with
 * the first update(). Each update() reads the look of every caption and control from the panel,
 * compares it with the one remembered at the same index, and draws where they differ. The indices
 * stay right because the layout never changes. All drawing is in layout pixels, as the cairo
 * context itself is scaled.
 */
#include "platform/graphics/panel_picture.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

using electronics::FADER_END;
using electronics::JOYSTICK_X;
using electronics::JOYSTICK_Y;
using electronics::JOYSTICK_Z;
using electronics::Kind;

namespace panel {

namespace {

struct Colour {
    double red, green, blue;
};
constexpr Colour DESK{0.13, 0.14, 0.15}, PLATE{0.21, 0.22, 0.235}, PLATE_EDGE{0.30, 0.31, 0.33},
    PRINT{0.78, 0.79, 0.80};
constexpr Colour KEY{0.33, 0.34, 0.355}, LAMP{0.12, 0.12, 0.12}, GLASS{0.04, 0.09, 0.06}, GLOWING{0.58, 0.96, 0.48};
constexpr Colour KNOB{0.10, 0.10, 0.11}, SLOT{0.07, 0.07, 0.08}, METAL{0.70, 0.71, 0.72}, HAND{1, 1, 1};
constexpr Colour OWN_LIGHT{1.00, 0.74, 0.16}, DARK_PRINT{0.08, 0.07, 0.05};

void use(cairo_t* cairo, const Colour& colour) { cairo_set_source_rgb(cairo, colour.red, colour.green, colour.blue); }

void trace(cairo_t* cairo, const Box& box, double radius)
{
    // With y pointing down, cairo's angles grow clockwise and -QUARTER is the top. The arcs go
    // round from the top right corner, and cairo joins them with the straight sides.
    constexpr double QUARTER = std::numbers::pi / 2;
    const double left = box.x + radius, right = box.right() - radius, top = box.y + radius,
                 bottom = box.bottom() - radius;
    cairo_new_sub_path(cairo);
    cairo_arc(cairo, right, top, radius, -QUARTER, 0);
    cairo_arc(cairo, right, bottom, radius, 0, QUARTER);
    cairo_arc(cairo, left, bottom, radius, QUARTER, 2 * QUARTER);
    cairo_arc(cairo, left, top, radius, 2 * QUARTER, 3 * QUARTER);
    cairo_close_path(cairo);
}

void fill(cairo_t* cairo, const Box& box, double radius, const Colour& colour)
{
    use(cairo, colour);
    trace(cairo, box, radius);
    cairo_fill(cairo);
}

enum class Face { print, caption, display };

void choose(cairo_t* cairo, Face face)
{
    const bool isDisplay = face == Face::display;
    cairo_select_font_face(cairo, isDisplay ? "Liberation Mono" : "Liberation Sans Narrow", CAIRO_FONT_SLANT_NORMAL,
                           isDisplay ? CAIRO_FONT_WEIGHT_BOLD : CAIRO_FONT_WEIGHT_NORMAL);
    cairo_set_font_size(cairo, face == Face::print ? 7.5 : 10);
}

double widthOf(cairo_t* cairo, const std::string& text)
{
    cairo_text_extents_t size;
    cairo_text_extents(cairo, text.c_str(), &size);
    return size.x_advance;
}

// The text stands in the middle of the box. It gets narrower where it would not fit.
void print(cairo_t* cairo, const Box& box, const std::string& text)
{
    // A text 40 wide in a box of 25 is drawn at 24 / 40 = 0.6 of its width. The inner max keeps an
    // empty text from dividing by zero.
    const double width = widthOf(cairo, text), narrowed = std::min(1.0, (box.width - 1) / std::max(width, 1.0));
    cairo_font_extents_t font;
    cairo_font_extents(cairo, &font);
    cairo_save(cairo);
    // This centres ascent and descent together: in a height of 18, with 9 and 3, the baseline is
    // at 12 and the text reaches from 3 to 15.
    cairo_translate(cairo, box.x + (box.width - width * narrowed) / 2,
                    box.y + (box.height + font.ascent - font.descent) / 2);
    cairo_scale(cairo, narrowed, 1);
    cairo_move_to(cairo, 0, 0);
    cairo_show_text(cairo, text.c_str());
    cairo_restore(cairo);
}

// On two lines when one is too short, cut where the longer one becomes as short as it can be.
void printName(cairo_t* cairo, const Box& box, const std::string& name)
{
    choose(cairo, Face::print);
    std::size_t best = name.npos;
    double shortest = widthOf(cairo, name);
    // Cuts are tried only while the name is too wide. At 5 pixels a letter, KEY FILL ON is 55
    // wide; cut at its first blank the longer part has 35, at the second 40, so in a box of 25 the
    // first cut stays and print() narrows the rest.
    for (std::size_t cut = name.find(' '); shortest > box.width - 2 && cut != name.npos; cut = name.find(' ', cut + 1))
        if (const double longer = std::max(widthOf(cairo, name.substr(0, cut)), widthOf(cairo, name.substr(cut + 1)));
            best == name.npos || longer < shortest) {
            best = cut;
            shortest = longer;
        }
    if (best == name.npos)
        return print(cairo, box, name);
    const int half = box.height / 2;
    print(cairo, {box.x, box.y + 1, box.width, half}, name.substr(0, best));
    print(cairo, {box.x, box.y + half - 1, box.width, half}, name.substr(best + 1));
}

// A lamp shines through what it lies under.
Colour lit(const Colour& dark, const electronics::Light& light, int lowLight)
{
    const double own = light.own / 255.0, low = lowLight / 80.0;
    // own fades the dark colour over to OWN_LIGHT; the low light and the coloured light are added
    // on top. A red of 0.33 becomes 1.00 with own at 255, or 0.33 + 0.2 = 0.53 with own at 0 and a
    // red light of 51.
    const auto mixed = [=](double unlit, double colour, int part) {
        return std::min(1.0, unlit * (1 - own) + colour * own + low + part / 255.0);
    };
    return {mixed(dark.red, OWN_LIGHT.red, light.red), mixed(dark.green, OWN_LIGHT.green, light.green),
            mixed(dark.blue, OWN_LIGHT.blue, light.blue)};
}

void drawKnob(cairo_t* cairo, const Box& box, const std::string& name, int clicks)
{
    constexpr int CLICKS_AROUND = 24, MARK = 4;
    const double radius = box.width / 2.0 - 1, x = box.x + box.width / 2.0, y = box.y + box.height / 2.0;
    for (const auto& [size, colour] : {std::pair(radius, METAL), {radius - 1, KNOB}}) {
        use(cairo, colour);
        cairo_arc(cairo, x, y, size, 0, 2 * std::numbers::pi);
        cairo_fill(cairo);
    }
    use(cairo, PRINT);
    printName(cairo, {box.x + MARK, box.y, box.width - 2 * MARK, box.height}, name);
    // Clockwise from the top: 6 clicks are a quarter turn, so across is 1, up is 0 and the mark is
    // at the right. up is subtracted below because y points down.
    const double angle = 2 * std::numbers::pi * clicks / CLICKS_AROUND, across = std::sin(angle), up = std::cos(angle);
    cairo_set_line_width(cairo, 2);
    cairo_move_to(cairo, x + across * radius, y - up * radius);
    cairo_line_to(cairo, x + across * (radius - MARK), y - up * (radius - MARK));
    cairo_stroke(cairo);
}

}  // namespace

// The members are made in the order in which the class declares them: the image needs the size of
// desk, and cairo draws on the image. They go in reverse, cairo before its image.
Picture::Picture(const electronics::FrontPanel& newPanel, double scale)
    : panel(newPanel),
      desk(layOut(newPanel)),
      enlarged(scale),
      image(cairo_image_surface_create(CAIRO_FORMAT_RGB24, int(std::ceil(desk.width * scale)),
                                       int(std::ceil(desk.height * scale))),
            cairo_surface_destroy),
      cairo(cairo_create(image.get()), cairo_destroy)
{
    cairo_scale(cairo.get(), scale, scale);
    drawBackground();
}

// Done only once: draw() later restores just the plain plate under a control.
void Picture::drawBackground()
{
    cairo_t* const on = cairo.get();
    use(on, DESK);
    cairo_paint(on);
    for (const Box& plate : desk.plates) {
        fill(on, plate, 4, PLATE);
        use(on, PLATE_EDGE);
        cairo_set_line_width(on, 1);
        trace(on, plate, 4);
        cairo_stroke(on);
    }
}

// A source key needs no name where the display above it says the same.
std::string Picture::nameOn(const Control& control) const
{
    const std::string name = panel.name(control.kind, control.address);
    const std::string above = control.display != Control::NO_DISPLAY ? panel.text(control.display) : "";
    // Blanks at the end of the display do not count. If it is all blank, find_last_not_of() gives
    // npos, npos + 1 is 0, and nothing is left to compare.
    return above.substr(0, above.find_last_not_of(' ') + 1) == name ? "" : name;
}

// Whatever drawOnPlate() shows of the panel's state must be in the look, or update() would not
// notice a change of it.
Picture::Look Picture::lookAt(const Control& control) const
{
    const electronics::Address address = control.address;
    switch (control.kind) {
    case Kind::key:
    case Kind::lamp:
        return {.light = panel.lamp(address),
                .lowLight = panel.lowLight(address),
                .isHeld = panel.isHeld(address),
                .text = nameOn(control)};
    case Kind::display:
        return {.text = panel.text(address)};
    case Kind::digipot:
        return {.position = panel.turned(address), .text = nameOn(control)};
    case Kind::fader:
        if (address == JOYSTICK_Y)  // is drawn with the first
            return {};
        // The first axis carries the position of the second too, so a move of either one draws the
        // knob again.
        return {.position = panel.position(address), .height = address == JOYSTICK_X ? panel.position(JOYSTICK_Y) : 0};
    case Kind::section:
        return {.text = electronics::sectionName(panel, address >> 8)};
    default:
        return {.text = nameOn(control)};
    }
}

bool Picture::update()
{
    const bool isFirst = shown.empty();
    // The panel's counter spares all comparisons when it stands still. The first time must go on
    // even if it equals the 0 that changes starts with.
    if (const unsigned before = std::exchange(changes, panel.changes()); before == changes && !isFirst)
        return false;
    shown.resize(desk.captions.size() + desk.controls.size());
    bool isChanged = false;
    std::size_t at = 0;
    for (const auto* const some : {&desk.captions, &desk.controls})
        for (const Control& each : *some) {
            Look look = lookAt(each);
            // The first time everything is drawn, also what looks just like the empty Look that
            // resize() put into shown, such as a dark lamp without a name.
            if (isFirst || look != shown[at]) {
                draw(each, look);
                isChanged = true;
            }
            shown[at++] = std::move(look);
        }
    // Whoever uses surface() may read the pixels directly, so cairo must have finished its
    // drawing.
    cairo_surface_flush(image.get());
    return isChanged;
}

// On whole pixels of its own, so that nothing is left of what it looked like before.
void Picture::draw(const Control& control, const Look& look)
{
    // It lies in the same box as the first axis, so clearing that box here would wipe the knob
    // away.
    if (control.kind == Kind::fader && control.address == JOYSTICK_Y)
        return;  // is drawn with the first
    cairo_t* const on = cairo.get();
    const Box& box = control.box;
    // At a scale of 1.5, place 5 would be at 7.5 and goes to pixel 8. A border within a pixel
    // would blend the new colour with the old one.
    const auto onPixel = [this](int place) { return std::round(place * enlarged) / enlarged; };
    const double left = onPixel(box.x), top = onPixel(box.y);
    cairo_save(on);
    cairo_rectangle(on, left, top, onPixel(box.right()) - left, onPixel(box.bottom()) - top);
    cairo_clip(on);
    use(on, PLATE);
    cairo_paint(on);
    drawOnPlate(control, look);
    cairo_restore(on);
}

void Picture::drawOnPlate(const Control& control, const Look& look)
{
    cairo_t* const on = cairo.get();
    const Box& box = control.box;
    const auto drawCap = [&](const Box& cap) {
        fill(on, cap, 2, METAL);
        fill(on, {cap.x + 1, cap.y + cap.height / 2, cap.width - 2, 1}, 0, KNOB);
    };
    // length is the box less the cap, so that at FADER_END the cap still ends inside the box.
    const auto along = [](int position, int length) { return position * length / FADER_END; };
    switch (control.kind) {
    case Kind::key: {
        const Colour colour = lit(KEY, look.light, look.lowLight);
        fill(on, box, 2, colour);
        // An unlit key sums to 1.025 and gets light print; with its own light in full it sums to
        // 1.90 and gets dark print.
        use(on, colour.red + colour.green + colour.blue > 1.35 ? DARK_PRINT : PRINT);
        printName(on, box, look.text);
        if (look.isHeld) {
            use(on, HAND);
            cairo_set_line_width(on, 1.5);
            trace(on, {box.x + 1, box.y + 1, box.width - 2, box.height - 2}, 1.5);
            cairo_stroke(on);
        }
        break;
    }
    case Kind::lamp:
        fill(on, box, 1, lit(LAMP, look.light, look.lowLight));
        break;
    case Kind::display: {
        std::string text = look.text;
        // Cairo expects UTF-8, and a broken sequence would put the context into an error state in
        // which it draws no more. Bytes above 127 are caught whether char is signed or not.
        std::ranges::replace_if(
            text, [](char letter) { return letter < ' ' || letter > '~'; }, '?');
        fill(on, box, 0, GLASS);
        use(on, GLOWING);
        choose(on, Face::display);
        print(on, box, text);
        break;
    }
    case Kind::digipot:
        drawKnob(on, box, look.text, look.position);
        break;
    case Kind::section:
        choose(on, Face::caption);
        use(on, PRINT);
        cairo_move_to(on, box.x + 1, box.y + 9.5);
        cairo_show_text(on, look.text.c_str());
        break;
    case Kind::line:
        use(on, PRINT);
        printName(on, box, look.text);
        break;
    default:
        fill(on, box, 3, SLOT);
        // Positions grow upwards while y grows downwards, hence the differences from FADER_END. On
        // a pad of 84 the knob has 84 - 20 = 64 pixels to go.
        if (control.address == JOYSTICK_X)
            drawKnob(on,
                     {box.x + along(look.position, box.width - STICK),
                      box.y + along(FADER_END - look.height, box.height - STICK), STICK, STICK},
                     "", 0);
        else if (control.address == JOYSTICK_Z)
            drawCap({box.x + along(look.position, box.width - CAP), box.y, CAP, box.height});
        else
            drawCap({box.x, box.y + along(FADER_END - look.position, box.height - CAP), box.width, CAP});
    }
}

}  // namespace panel
