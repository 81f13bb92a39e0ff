// A section is made of lines of controls, from left to right. Only what the panel has takes room, so a panel with fewer
// keys has no gaps.
#include "platform/graphics/panel_layout.h"

#include "platform/electronics/controls.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

using electronics::Address;
using electronics::Kind;
using electronics::withoutRow;
using enum electronics::Section;

namespace panel {

namespace {

// A cell is a control with the gap after it: a key is 25 pixels wide in its 27, a lamp 7 in its 9,
// so three lamps take the room of one key.
constexpr int CELL = 27, GAP = 2, LAMP = CELL / 3;
constexpr int EDGE = 12, PLATE = 5, TITLE = 14, LINE_NAME = 34, BETWEEN = 8;

// The sections of the panel's rows stand in columns, the aux row above them. All other sections follow to the right,
// from top to bottom.
constexpr int ROWS[][4] = {{AUX, DSK, MACHINES, MATTE},
                           {0x10, 0x12, 0x11, 0x13},
                           {0x20, 0x22, 0x21, 0x23},
                           {0x30, 0x32, 0x31, 0x33},
                           {0x00, 0x02, 0x01, 0x03}};
constexpr int OTHERS[] = {DELEGATION, MENU, WIPE, MASK, POSITIONER, FADE_TO_BLACK, DIAGNOSIS};

// Unlike widthOf(), this leaves out the gap; endLine() adds one gap under the whole line.
int heightOf(Kind kind)
{
    return kind == Kind::lamp ? 6 : kind == Kind::display ? 13 : kind == Kind::digipot ? 26 : 18;
}
int widthOf(Kind kind) { return kind == Kind::lamp ? LAMP : CELL; }

bool hasSources(int section) { return withoutRow(section) == BUSES || section == AUX; }

// --- one section ---

// What a section consists of, placed as if it were the only one.
struct Plate {
    int section = 0;
    Box box{};
    std::vector<Control> lines{}, controls{};
};

// One builder makes all sections, one after another. build() sets plate, left, x, y and lowest
// anew, while height and firstKey are back at their start values after each endLine().
class Builder {
public:
    explicit Builder(const electronics::FrontPanel& newPanel) : panel(newPanel)
    {
        // Keys come first because the test for lamps looks them up: a lamp with the address of a
        // fitted key gets no place of its own.
        for (const Kind kind : {Kind::key, Kind::lamp, Kind::display, Kind::digipot, Kind::fader})
            for (const Address address : panel.fitted(kind))
                if (kind != Kind::lamp || !fitted[Kind::key].contains(address))  // a key shows its own lamp
                    fitted[kind].insert(address);
    }

    // The lines are placed first, then the joystick or lever to their right, since its place
    // depends on widest() and the length of a lever on y.
    Plate build(int section)
    {
        plate = {section};
        x = left = PLATE + (hasSources(section) || section == DELEGATION ? LINE_NAME : 0);
        y = lowest = TITLE;
        // Sorted by number, so the lines come in order however the table lists them. Entries with
        // the same number continue one line.
        std::map<int, std::vector<electronics::Controls>> lines;
        for (const electronics::Controls& some : electronics::controls())
            if (some.place == panel.placeOf(section))
                lines[some.line].push_back(some);
        for (const auto& [number, line] : lines) {
            for (const electronics::Controls& some : line)
                add(some);
            endLine();
        }
        if (section == POSITIONER)
            addJoystick();
        else
            addLever();
        // widest() and y count a gap after the last control, which is taken off again. With one
        // key and no line names, the key's box goes from 5 to 30, widest() is 32, and the plate is
        // 32 + 5 - 2 = 35 wide, with 5 pixels free on each side.
        if (!plate.controls.empty())
            plate.box = {0, 0, widest() + PLATE - GAP, std::max(y, lowest) + PLATE - GAP};
        return std::move(plate);
    }

private:
    Address addressOf(int number) const { return Address(plate.section << 8 | number); }

    void add(const electronics::Controls& some)
    {
        for (int number = some.first; number <= some.last; number += some.step)
            if (fitted[some.kind].contains(addressOf(number)) && !isBesideLever(some.kind, number)) {
                // These displays do not close up when one is lacking: number 0x12 stands in column
                // 2, at left + 54.
                if (some.kind == Kind::display && withoutRow(plate.section) == TRANSITION)
                    x = left + columnAboveKey(number) * CELL;
                const Box box{x, y, widthOf(some.kind) - GAP, heightOf(some.kind)};
                plate.controls.push_back({some.kind, addressOf(number), box, displayOf(some.kind, number)});
                x += widthOf(some.kind);
                height = std::max(height, box.height);
                if (some.kind == Kind::key && firstKey < 0)
                    firstKey = some.first;
            }
    }

    // Of the displays above what changes next, panels with a menu lack the second one. Their last one has another number.
    static int columnAboveKey(int display) { return std::min(display & 0xF, 5); }

    // The key row has names of its own, the other rows share theirs.
    Address displayOf(Kind kind, int number) const
    {
        // A row takes 0x40 numbers, and only keys in its lower half can have a display. Key 0x45
        // looks for display 0x45 first, then for 0x05, which the rows share; key 0x65 is 0x25
        // within its row and gets none.
        constexpr int ROW = 0x40, NAMES = 0x20;
        if (kind == Kind::key && hasSources(plate.section) && number % ROW < NAMES)
            for (const int display : {number, number % ROW})
                if (const auto found = fitted.find(Kind::display);
                    found != fitted.end() && found->second.contains(addressOf(display)))
                    return addressOf(display);
        return Control::NO_DISPLAY;
    }

    // Controls of different heights stand on one middle.
    void endLine()
    {
        if (height == 0)
            return;
        // The controls of this line are those still at its top, as earlier ones lie higher; so
        // this must come before y moves on. A lamp of 6 beside a key of 18 goes down by (18 - 6) /
        // 2 = 6.
        for (Control& control : plate.controls)
            if (control.box.y == y)
                control.box.y += (height - control.box.height) / 2;
        if (firstKey >= 0 && left > PLATE)
            plate.lines.push_back({Kind::line, addressOf(firstKey), {PLATE, y, LINE_NAME - GAP, height}});
        firstKey = -1;
        y += height + GAP;
        lowest = y;
        x = left;
        height = 0;
    }

    int widest() const
    {
        int result = 0;
        for (const Control& control : plate.controls)
            result = std::max(result, control.box.right() + GAP);
        return result;
    }

    bool isBesideLever(Kind kind, int number) const
    {
        const int section = withoutRow(plate.section);
        return kind == Kind::lamp && (section == TRANSITION || section == MACHINES) && 0x30 <= number && number <= 0x3E;
    }

    // For what stands outside the lines. It raises lowest but leaves y alone, so the plate still
    // grows around it.
    bool addBeside(Kind kind, Address address, const Box& box)
    {
        const bool isFitted = fitted[kind].contains(address);
        if (isFitted) {
            plate.controls.push_back({kind, address, box});
            lowest = std::max(lowest, box.bottom() + GAP);
        }
        return isFitted;
    }

    void addJoystick()
    {
        constexpr int PAD = 84, KNOB_HEIGHT = 16, BELOW = 6;
        // Measured before anything is added, so that both axes get the same box and the third
        // comes right under it.
        const int beside = widest() + GAP;
        for (const Address axis : {electronics::JOYSTICK_X, electronics::JOYSTICK_Y})
            addBeside(Kind::fader, axis, {beside, TITLE, PAD, PAD});
        addBeside(Kind::fader, electronics::JOYSTICK_Z, {beside, TITLE + PAD + BELOW, PAD, KNOB_HEIGHT});
    }

    // A lever is as long as its section is high. Its lamps count from its lower end.
    void addLever()
    {
        constexpr int SHORTEST = 90, LAMPS = 15, FIRST_LAMP = 0x30;
        const int length = std::max(y - GAP - TITLE, SHORTEST), beside = widest() + GAP;
        bool hasLamps = false;
        // The second condition does not depend on the lamp: it keeps other sections out. At a
        // length of 90 each lamp has 6 pixels, so lamp 0 is at TITLE + 84 and lamp 14 at TITLE.
        for (int lamp = 0; lamp < LAMPS && isBesideLever(Kind::lamp, FIRST_LAMP); lamp++)
            hasLamps |= addBeside(Kind::lamp, addressOf(FIRST_LAMP + lamp),
                                  {beside, TITLE + length - (lamp + 1) * length / LAMPS, LAMP - GAP, 4});
        // Number 0 of a section is its lever; without that fader nothing is added. It makes room
        // at its left only if a lamp was placed.
        addBeside(Kind::fader, addressOf(0), {beside + (hasLamps ? LAMP : 0), TITLE, CELL, length});
    }

    const electronics::FrontPanel& panel;
    std::map<Kind, std::set<Address>> fitted;
    Plate plate;
    int left = 0, x = 0, y = 0, height = 0, lowest = 0;
    int firstKey = -1;  // that the line can have, fitted or not: its name is known by it
};

// --- the whole panel ---

void put(Layout& layout, const Plate& plate, int x, int y, int width, int height)
{
    const auto moved = [=](Control control) {
        control.box.x += x;
        control.box.y += y;
        return control;
    };
    layout.plates.push_back({x, y, width, height});
    layout.captions.push_back(
        {Kind::section, Address(plate.section << 8), {x + PLATE, y + 1, width - 2 * PLATE, TITLE - GAP}});
    std::ranges::transform(plate.lines, std::back_inserter(layout.captions), moved);
    std::ranges::transform(plate.controls, std::back_inserter(layout.controls), moved);
    layout.width = std::max(layout.width, x + width + EDGE);
    layout.height = std::max(layout.height, y + height + EDGE);
}

void putRows(Layout& layout, Builder& builder)
{
    // All are built before the first is put, because the width of a column is known only after its
    // last row.
    Plate plates[std::size(ROWS)][std::size(ROWS[0])];
    int widths[std::size(ROWS[0])]{};
    for (std::size_t row = 0; row < std::size(ROWS); row++)
        for (std::size_t column = 0; column < std::size(ROWS[0]); column++) {
            plates[row][column] = builder.build(ROWS[row][column]);
            widths[column] = std::max(widths[column], plates[row][column].box.width);
        }
    int y = EDGE;
    for (const auto& row : plates) {
        int x = EDGE, height = 0;
        for (const Plate& plate : row)
            height = std::max(height, plate.box.height);
        for (std::size_t column = 0; column < std::size(widths); column++) {
            // An empty section gets no plate, but its place stays free as long as its column has
            // another section.
            if (!row[column].controls.empty())
                put(layout, row[column], x, y, widths[column], height);
            x += widths[column] ? widths[column] + BETWEEN : 0;
        }
        y += height ? height + BETWEEN : 0;
    }
}

// Columns as high as the rows are together, each as wide as the widest section in it.
void putOthers(Layout& layout, Builder& builder)
{
    std::vector<Plate> others;
    int highest = layout.height - 2 * EDGE;
    for (const int section : OTHERS)
        if (Plate plate = builder.build(section); !plate.controls.empty()) {
            // If a section were higher than a column may be, the inner loop below would take none,
            // end would stay at first, and the outer loop would never finish.
            highest = std::max(highest, plate.box.height);
            others.push_back(std::move(plate));
        }
    for (std::size_t first = 0, end; first < others.size(); first = end) {
        int width = 0, height = 0, x = layout.width - EDGE + BETWEEN;
        // height already has the space after each section. With 200 to fill and sections of 90,
        // 100 and 50, it comes to 90, then 98 + 100 = 198, then 206 + 50 = 256, so the third
        // begins a new column.
        for (end = first; end < others.size() && height + others[end].box.height <= highest; end++) {
            width = std::max(width, others[end].box.width);
            height += others[end].box.height + BETWEEN;
        }
        int y = EDGE;
        for (std::size_t next = first; next < end; next++) {
            put(layout, others[next], x, y, width, others[next].box.height);
            y += others[next].box.height + BETWEEN;
        }
    }
}

}  // namespace

Layout layOut(const electronics::FrontPanel& panel)
{
    Builder builder(panel);
    Layout layout;
    // The rows must come first: the other sections start to the right of them and fill columns of
    // their height.
    putRows(layout, builder);
    putOthers(layout, builder);
    return layout;
}

const Control* Layout::at(int x, int y) const
{
    // The result points into controls, so it is valid only as long as this layout is. Captions are
    // not searched.
    const auto found = std::ranges::find_if(controls, [=](const Control& control) { return control.box.has(x, y); });
    return found != controls.end() ? &*found : nullptr;
}

std::string describe(const Control& control, const electronics::FrontPanel& panel)
{
    char address[8];
    std::snprintf(address, sizeof address, "0x%04X", control.address);
    const std::string name = panel.name(control.kind, control.address);
    return electronics::sectionName(panel, control.address >> 8) + ": " + (name.empty() ? "" : name + ' ') + address;
}

}  // namespace panel
