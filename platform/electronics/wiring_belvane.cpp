// Belvane panels. A lamp's wire is colour group << 8 | place in it, 0 to 31; a whole group changes its colour at once.
// So the keys of a bus row fill the groups of that row, and keypad keys that show colours of their own have one with
// four channels. Keys have wires of their own.
#include "platform/electronics/wirer.h"

#include <algorithm>

namespace electronics {

namespace {

// The other groups have no lamps.
constexpr ColourOffsets firstGroups(std::initializer_list<ColourOffsets::value_type> groups)
{
    // Groups that aren't listed keep -1 as their own colour, which is how the wirer and
    // colourGroups() know that they don't exist.
    ColourOffsets result;
    result.fill({-1, -1, -1, -1});
    std::ranges::copy(groups, result.begin());
    return result;
}

// clang-format off
constexpr ColourOffsets COLOURS_1 = firstGroups({
    {144, 148, -1, -1}, {152, 156, -1, -1}, {136, 140, -1, -1}, {128, 132, -1, -1}, {164, -1, -1, -1},
    {180, 168, 172, 176}, {160, -1, -1, -1}, {0, -1, -1, -1}, {184, -1, -1, -1}, {56, -1, -1, -1},
});
// The position in the list is the group's number, which PANELS refers to. Group 20, for example,
// is the one with four channels that the effect keys of model 30 use, so a group put in before it
// would shift them.
constexpr ColourOffsets COLOURS_2 = firstGroups({
    {304, 308, -1, -1}, {312, 316, -1, -1}, {296, 300, -1, -1}, {288, 292, -1, -1}, {272, 276, -1, -1},
    {280, 284, -1, -1}, {264, 268, -1, -1}, {0, -1, -1, -1}, {176, 180, -1, -1}, {184, 188, -1, -1},
    {168, 172, -1, -1}, {160, 164, -1, -1}, {144, 148, -1, -1}, {152, 156, -1, -1}, {136, 140, -1, -1},
    {128, 132, -1, -1}, {192, -1, -1, -1}, {196, -1, -1, -1}, {200, -1, -1, -1}, {384, -1, -1, -1},
    {404, 392, 396, 400}, {388, -1, -1, -1}, {256, 260, -1, -1}, {56, -1, -1, -1},
});
// These 37 groups fill the table. One more needs a larger ColourOffsets and larger arrays in
// BelvaneWirer.
constexpr ColourOffsets COLOURS_3 = firstGroups({
    {592, 596, -1, -1}, {600, 604, -1, -1}, {584, 588, -1, -1}, {576, 580, -1, -1}, {560, 564, -1, -1},
    {568, 572, -1, -1}, {552, 556, -1, -1}, {0, -1, -1, -1}, {544, 548, -1, -1}, {528, 532, -1, -1},
    {536, 540, -1, -1}, {520, 524, -1, -1}, {512, 516, -1, -1}, {336, 340, -1, -1}, {344, 348, -1, -1},
    {328, 332, -1, -1}, {320, 324, -1, -1}, {304, 308, -1, -1}, {312, 316, -1, -1}, {384, -1, -1, -1},
    {404, 392, 396, 400}, {388, -1, -1, -1}, {296, 300, -1, -1}, {288, 292, -1, -1}, {272, 276, -1, -1},
    {280, 284, -1, -1}, {264, 268, -1, -1}, {256, 260, -1, -1}, {136, -1, -1, -1}, {188, 176, 180, 184},
    {132, -1, -1, -1}, {172, 160, 164, 168}, {128, -1, -1, -1}, {156, 144, 148, 152}, {200, -1, -1, -1},
    {196, -1, -1, -1}, {192, -1, -1, -1},
});

// Two groups for the keys of one bus, used in this order; -1 where there is no second one.
struct OnAirGroups {
    // Index into Wiring::onAirGroups, counted as in FIRST_ON_AIR.
    int onAirLamp;
    s8 groups[2];
};
// One display, the length of its lines, and the section whose texts or names it shows.
struct DisplayUse {
    int display, length, section;
};
// The order of sections and displays matters: both are used up from the front, so moving an entry
// changes the wires of those after it.
struct Panel {
    int model, boards;
    // Wiring keeps a pointer to this table, so it has to be one that lives as long as the program.
    const ColourOffsets& colours;
    std::vector<OnAirGroups> onAir;
    // Indexed by the highest four bits of the address, so there must be an entry for each of the
    // four rows.
    std::vector<u8> effectGroups;  // by row: those of the keypad keys that show effects
    std::vector<SectionSize> sections;
    std::vector<DisplayUse> displays;
    std::vector<Address> digipots, faders;
};
constexpr Address NONE = NO_CONTROL;

// PANELS copies this list and the next one when it is initialised, so both must stand above it.
const std::vector<Address> MENU_DIGIPOTS{0x5C00, 0x5C01, 0x5C02, 0x5C03};
// The position is the number of the input: the three digipots of section 0x02 are inputs 13 to 15,
// and the gap before them has to be kept.
const std::vector<Address> MORE_DIGIPOTS{0x5C00, 0x5C01, 0x5C02, 0x5C03, NONE, NONE, NONE, NONE, NONE, NONE, NONE, NONE,
                                         NONE, 0x0202, 0x0201, 0x0200};

const Panel PANELS[] = {
    {26, 2, COLOURS_1,
     {{0, {0, -1}}, {1, {1, -1}}, {2, {2, -1}}},
     {5, 0, 0, 0},
     {{0x00, 256, 0}, {0x01, 132, 64}, {0x02, 36, 0}, {0x03, 44, 8}, {0x57, 12, 12}, {0x5C, 12, 0}},
     {{0, 16, 0x57}, {16, 40, 0x01}, {17, 16, 0x03}},
     MENU_DIGIPOTS, {0x0100, 0x5702, 0x5700, 0x5701}},
    {30, 4, COLOURS_2,
     {{0, {0, 8}}, {1, {1, 9}}, {2, {2, 10}}, {11, {4, 12}}, {12, {5, 13}}, {13, {6, 14}}},
     {20, 0, 0, 0},
     {{0x00, 256, 168}, {0x01, 132, 64}, {0x02, 36, 0}, {0x03, 44, 8}, {0x30, 256, 168}, {0x31, 132, 64},
      {0x57, 12, 12}, {0x5B, 36, 0}, {0x5C, 12, 0}},
     {{0, 16, 0x57}, {16, 40, 0x01}, {17, 40, 0x31}, {48, 16, 0x03},
      {24, 32, 0x30}, {26, 32, 0x30}, {40, 32, 0x30}, {42, 32, 0x30},
      {25, 32, 0x00}, {27, 32, 0x00}, {41, 32, 0x00}, {43, 32, 0x00}},
     MENU_DIGIPOTS, {0x3100, 0x5702, 0x5700, 0x5701, 0x0100}},
    {31, 5, COLOURS_3,
     {{0, {0, 13}}, {1, {1, 14}}, {2, {2, 15}}, {7, {9, 24}}, {8, {10, 25}}, {9, {11, 26}},
      {11, {4, 17}}, {12, {5, 18}}, {13, {6, 22}}},
     {20, 29, 31, 33},
     {{0x00, 256, 168}, {0x01, 132, 64}, {0x02, 36, 0}, {0x03, 44, 8}, {0x20, 256, 168}, {0x21, 132, 64}, {0x23, 44, 8},
      {0x30, 256, 168}, {0x31, 132, 64}, {0x33, 44, 8}, {0x57, 12, 12}, {0x5B, 36, 0}, {0x5C, 12, 0}},
     {{0, 16, 0x57}, {16, 40, 0x01}, {17, 16, 0x03}, {18, 40, 0x21}, {19, 16, 0x23}, {20, 40, 0x31}, {21, 16, 0x33},
      {40, 64, 0x00}, {72, 64, 0x00}, {41, 64, 0x30}, {73, 64, 0x30}, {42, 64, 0x20}, {74, 64, 0x20}},
     MORE_DIGIPOTS, {0x3100, 0x2100, 0x0100, 0x5702, 0x5700, 0x5701}},
};
// clang-format on

constexpr int PLACES = 32;  // in a colour group
// Limits what input() hands out and sets the size of wiring.keys: 1280 for the five boards of
// model 31.
constexpr int INPUTS_OF_BOARD = 256;

// Hands out places by counting up and takes nothing back, so one object serves for one panel only.
class BelvaneWirer final : public Wirer {
public:
    // Needs wiring.colours to be set already. Collects the groups that neither a bus nor the
    // effect keys claim: on model 26 these are 3, 4, 6, 7, 8 and 9.
    BelvaneWirer(const Panel& newPanel, const Wiring& newWiring) : panel(newPanel), wiring(newWiring)
    {
        for (int group = 0; group < int(free.size()); group++)
            if (wiring.colours->at(group)[0] >= 0 && !isTaken(group))
                free[freeGroups++] = group;
    }

    u16 lamp(Address address, bool hasKey) override
    {
        // Up to 35 keys of a bus, 0 to 0x22, go to the groups of that bus. Key 0x3045 is in row 3
        // on its second bus, so it takes on-air entry 11 + 1 = 12, which on model 30 means groups
        // 5 and 13. If these are full or missing the lamp gets no wire, as a free group would not
        // change colour with the bus.
        const int row = address >> 12, number = address & 0xFF;
        if (hasKey && (address & 0x0F00) == 0 && row < 4 && number % 0x40 <= 0x22 && number < 0xC0) {
            const auto& groups = wiring.onAirGroups[FIRST_ON_AIR[row] + number / 0x40];
            return next(groups);
        }
        // At most 19 keys of a keypad show effects, so the 32 places of one group are enough for
        // them.
        if (hasKey && showsEffect(address))
            return next(std::span(&panel.effectGroups[row], 1));
        return next(std::span(free).first(freeGroups));
    }

    u16 display(Address address) override
    {
        // A section may have several displays, and the next one is begun when this one is full. A
        // display has two lines of cells that are four characters wide, hence length / 2 cells in
        // all.
        for (const auto& [index, length, section] : panel.displays)
            if (section == address >> 8 && cells[index] < length / 2) {
                // Cell 13 of display 17 with lines of 40 has 10 columns to a line, so it is column
                // 3 of the second line: 0x1000 | 0x100 | 0x80 | 12 = 0x118C.
                const int cell = cells[index]++, columns = length / 4;
                return u16(index / 16 << 12 | index % 16 << 8 | cell / columns << 7 | cell % columns * 4);
            }
        return NO_WIRE;
    }
    // Inputs are numbered in the order in which wireSections() asks; the limit keeps them inside
    // wiring.keys.
    int input(Address) override { return inputs < panel.boards * INPUTS_OF_BOARD ? inputs++ : -1; }

private:
    // Row 0 has three numbers and the next rows four each, as in the on-air strips of Plus panels.
    static constexpr int FIRST_ON_AIR[] = {0, 3, 7, 11};  // the on-air lamp of each row's first bus

    // A 0 in effectGroups also counts as taken, which costs nothing because group 0 belongs to a
    // bus on these panels.
    bool isTaken(int group) const
    {
        return std::ranges::any_of(
                   panel.onAir,
                   [=](const OnAirGroups& row) { return row.groups[0] == group || row.groups[1] == group; }) ||
               std::ranges::find(panel.effectGroups, group) != panel.effectGroups.end();
    }

    // Takes the next place in the first group that has room. A group of -1 must be ruled out
    // before it is used as an index.
    template <class Groups>
    u16 next(const Groups& groups)
    {
        for (const int group : groups)
            if (group >= 0 && places[group] < PLACES)
                return u16(group << 8 | places[group]++);
        return NO_WIRE;
    }

    const Panel& panel;
    const Wiring& wiring;
    std::array<int, 37> free{}, places{};
    std::array<int, 80> cells{};
    int freeGroups = 0, inputs = 0;
};

}  // namespace

// Each model of the Belvane variant needs an entry in PANELS, because the result of the search is
// used without a check.
void wireBelvane(Wiring& wiring, int dil)
{
    const Panel& panel = *std::ranges::find(PANELS, wiring.panel.model, &Panel::model);
    // The colours and the on-air groups must be in place before wireSections() runs: the wirer's
    // constructor reads the first, lamp() the second.
    wiring.colours = &panel.colours;
    for (const auto& [lamp, groups] : panel.onAir)
        wiring.onAirGroups[lamp] = {groups[0], groups[1]};
    for (const auto& [display, length, section] : panel.displays)
        wiring.lineLengths[display] = length;
    wiring.boards = panel.boards;
    // A model 30 with the wide board has the digipot inputs of model 31.
    wiring.digipots = dil & HAS_WIDE_BOARD ? MORE_DIGIPOTS : panel.digipots;
    // The panel's own list therefore begins at input 8.
    wiring.faders.assign(8, NO_CONTROL);  // those of board 0
    wiring.faders.insert(wiring.faders.end(), panel.faders.begin(), panel.faders.end());
    // Sized before wireSections(), which writes to it by input number.
    wiring.keys.assign(panel.boards * INPUTS_OF_BOARD, NO_CONTROL);
    BelvaneWirer wirer(panel, wiring);
    wireSections(wiring, panel.sections, dil, wirer);
}

}  // namespace electronics
