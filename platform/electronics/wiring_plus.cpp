// Plus panels. A lamp's wire is bit << 12 | 0x800 without a key | chain << 8 | group << 4 | word. A key lies where its
// lamp does, only that the groups of eight words run the other way.
#include "platform/electronics/wirer.h"

#include <algorithm>

namespace electronics {

namespace {

// Also the order of the columns in SECTIONS. LAYOUTS is their number and must stay last.
enum Layout { PXBL, PXAL, PXAS, PXCLX, PXCLX_AUX, PXBLX, JMK, LAYOUTS };

// The switch for the extended aux row matters only on models 18 and 19. Of the known Plus models,
// 24 and 25 reach the default.
Layout layoutOf(int model, int dil)
{
    switch (model) {
    case 18:
    case 19:
        return dil & EXTENDED_AUX_SWITCH ? PXCLX_AUX : PXCLX;
    case 20:
        return PXBLX;
    case 21:
        return PXBL;
    case 22:
    case 23:
        return PXAL;
    case 28:
        return JMK;
    default:
        return PXAS;
    }
}

// Left at zero, it says that the layout doesn't have the section.
struct Size {
    int lamps = 0, displays = 0;
};
// The rows of SECTIONS are wired from top to bottom, so their order decides which wires a section
// gets.
struct SectionSizes {
    u8 id;
    Size byLayout[LAYOUTS];
};

// clang-format off
constexpr SectionSizes SECTIONS[] = {
    //      PXBL        PXAL        PXAS        PXCLX       PXCLX_AUX   PXBLX       JMK
    {0x00, {{256, 166}, {256, 166}, {256, 166}, {256, 166}, {256, 166}, {256, 166}, {256, 166}}},
    {0x01, {{64, 6},    {64, 6},    {84, 6},    {84, 6},    {84, 6},    {84, 6},    {64, 6}}},
    {0x02, {{29, 3},    {29, 3},    {},         {29, 3},    {29, 3},    {29, 3},    {}}},
    {0x03, {{37, 4},    {37, 4},    {37, 4},    {37, 4},    {37, 4},    {37, 4},    {37, 4}}},
    {0x04, {{32, 3},    {32, 3},    {48, 3},    {44, 4},    {44, 4},    {44, 4},    {32, 0}}},
    {0x10, {{},         {},         {},         {256, 166}, {256, 166}, {},         {}}},
    {0x11, {{},         {},         {},         {108, 6},   {108, 6},   {},         {}}},
    {0x12, {{},         {},         {},         {29, 3},    {29, 3},    {},         {}}},
    {0x13, {{},         {},         {},         {25, 4},    {25, 4},    {},         {}}},
    {0x20, {{256, 166}, {},         {},         {256, 166}, {256, 166}, {256, 166}, {}}},
    {0x21, {{64, 6},    {},         {},         {108, 6},   {108, 6},   {108, 6},   {}}},
    {0x22, {{29, 3},    {},         {},         {29, 3},    {29, 3},    {29, 3},    {}}},
    {0x23, {{25, 4},    {},         {},         {25, 4},    {25, 4},    {25, 4},    {}}},
    {0x30, {{256, 166}, {256, 166}, {256, 32},  {256, 166}, {256, 166}, {256, 166}, {256, 166}}},
    {0x31, {{64, 6},    {64, 6},    {84, 6},    {108, 6},   {108, 6},   {108, 6},   {64, 6}}},
    {0x32, {{29, 3},    {29, 3},    {},         {29, 3},    {29, 3},    {29, 3},    {}}},
    {0x33, {{25, 4},    {25, 4},    {},         {25, 4},    {25, 4},    {25, 4},    {}}},
    {0x40, {{256, 32},  {256, 32},  {256, 32},  {256, 32},  {256, 81},  {256, 81},  {}}},
    {0x54, {{64, 4},    {64, 4},    {},         {64, 4},    {64, 4},    {64, 4},    {}}},
    {0x55, {{2, 0},     {2, 0},     {2, 0},     {2, 0},     {2, 0},     {2, 0},     {2, 0}}},
    {0x56, {{20, 2},    {20, 2},    {},         {20, 2},    {20, 2},    {20, 2},    {20, 0}}},
    {0x57, {{21, 4},    {21, 4},    {},         {21, 12},   {21, 12},   {21, 4},    {21, 0}}},
    {0x58, {{49, 0},    {49, 0},    {49, 0},    {49, 0},    {49, 0},    {49, 0},    {}}},
    {0x59, {{},         {},         {},         {11, 2},    {11, 2},    {},         {}}},
    {0x5A, {{2, 0},     {2, 0},     {2, 0},     {4, 0},     {4, 0},     {2, 0},     {}}},
    {0x5B, {{24, 0},    {24, 0},    {24, 0},    {},         {24, 0},    {24, 0},    {24, 0}}},
    {0x60, {{37, 0},    {25, 0},    {28, 0},    {49, 0},    {49, 0},    {37, 0},    {25, 0}}},
    {0x61, {{},         {5, 0},     {},         {},         {},         {},         {5, 0}}},
    {0x62, {{6, 0},     {},         {6, 0},     {7, 0},     {7, 0},     {7, 0},     {}}},
};
// clang-format on

constexpr int WIRES_IN_CHAIN = 1024;
// Each display takes four addresses, so 64 of them fill the low byte and the memory's number
// stands above it.
constexpr int DISPLAYS_IN_MEMORY = 64;

// The displays' memories, by bus and choice: those of board X first, then those of board Y or Z.
constexpr int MAIN_MEMORIES[] = {0x0000, 0x0100, 0x0200, 0x1000, 0x1100, 0x1200};
// With the six memories above there is room for 640 displays, or 384 where only the first board
// has any.
constexpr int MORE_MEMORIES[] = {0x0000, 0x0100, 0x1000, 0x1100};
// Bits above those of the memories, so adding them can't run into a memory's number.
constexpr int BOARD_Y = 0x4000, BOARD_Z = 0x8000;

// Ignores the addresses and just counts, so the order of the calls alone decides which wire a
// control gets.
class PlusWirer final : public Wirer {
public:
    explicit PlusWirer(Layout newLayout) : layout(newLayout) {}

    u16 lamp(Address, bool hasKey) override
    {
        // Layout JMK has two chains, which is 2048 lamps; the others have three, which is 3072.
        if (lamps == (layout == JMK ? 2 : 3) * WIRES_IN_CHAIN)
            return NO_WIRE;
        // A chain is 8 groups of 8 words of 16 bits. Lamp 1234 is bit 2 of word 5 in group 1 of
        // chain 1: 0x2115 with a key, 0x2915 without one.
        const int wire = lamps++, bit = wire % 16, word = wire / 16 % 8, group = wire / 128 % 8, chain = wire / 1024;
        return u16(bit << 12 | (hasKey ? 0 : PLUS_NO_KEY) | chain << 8 | group << 4 | word);
    }
    u16 display(Address) override
    {
        // Display 70 is the seventh in the second memory, at 0x0118. Display 400 is past the first
        // 384 and gets 0x4040 on layout PXAL and 0x8040 on others with a second board.
        const int memory = displays / DISPLAYS_IN_MEMORY, cell = displays % DISPLAYS_IN_MEMORY * 4;
        displays++;
        if (memory < int(std::size(MAIN_MEMORIES)))
            return u16(MAIN_MEMORIES[memory] | cell);
        const int more = memory - int(std::size(MAIN_MEMORIES));
        if (layout == JMK || more >= int(std::size(MORE_MEMORIES)))
            return NO_WIRE;
        return u16((layout == PXAL ? BOARD_Y : BOARD_Z) + MORE_MEMORIES[more] + cell);
    }
    // The -1 makes wireSections() leave wiring.keys alone; wirePlus() fills it in afterwards.
    int input(Address) override { return -1; }  // where its lamp lies

private:
    const Layout layout;
    int lamps = 0, displays = 0;
};

// The position is the number of the input, and 0 marks one that isn't used. Sections that the
// layout lacks may be named here, such as 0x22 on model 22, because wireSections() clears them.
std::vector<Address> digipotsOf(int model)
{
    std::vector<Address> result{0x5600, 0x5601, 0x5602, 0x5700, 0x5701, 0x3200, 0x3201, 0x3202,
                                0x0200, 0x0201, 0x0202, 0,      0,      0,      0,      0};
    const auto add = [&](std::initializer_list<Address> more) { result.insert(result.end(), more); };
    if (model >= 24)
        return {};
    if (model <= 19)
        add({0x2201, 0x2200, 0x1202, 0x1201, 0x1200, 0x2202, 0x5900, 0x5901, 0x5902, 0x5903});
    else if (model == 20)
        add({0x2202, 0x2201, 0x2200});
    else
        add({0x2200, 0x2201, 0x2202, 0});
    return result;
}

// By input number as well, with 0 for an unused one. wireSections() doesn't check faders, so each
// layout must name only those that it has.
std::vector<Address> fadersOf(Layout layout)
{
    switch (layout) {
    case PXCLX:
    case PXCLX_AUX:
        return {0x5700, 0x5701, 0x5702, 0x5400, 0x1100, 0x3100, 0x0100, 0x2100};
    case PXBLX:
        return {0x5700, 0x5701, 0x5702, 0x5400, 0, 0x3100, 0x0100, 0x2100};
    case PXBL:
        return {0x2100, 0x3100, 0x0100, 0x5400, 0x5700, 0x5701, 0x5702, 0};
    case PXAL:
        return {0, 0x3100, 0x0100, 0x5400, 0x5700, 0x5701, 0x5702, 0};
    case JMK:
        return {0, 0x3100, 0x0100, 0, 0x5700, 0x5701, 0x5702, 0};
    default:
        return {0, 0x3100, 0x0100, 0, 0, 0, 0, 0};
    }
}

// Three lamps along each bus row that the panel has, and along the aux row.
void addOnAirStrips(Wiring& wiring, Wirer& wirer)
{
    // The position is the number of the strip: three for row 0, four for each further row, then
    // the aux row. The last of the 17 strips in Wiring isn't reached and keeps NO_WIRE.
    constexpr int SECTIONS_OF_STRIPS[] = {0x00, 0x00, 0x00, 0x10, 0x10, 0x10, 0x10, 0x20,
                                          0x20, 0x20, 0x20, 0x30, 0x30, 0x30, 0x30, 0x40};
    // A section without lamps is one that the layout lacks, which is known only after
    // wireSections(). The wires are the next ones after all other lamps and carry PLUS_NO_KEY.
    // They stand only in onAirStrips, so fitted() doesn't list them.
    for (std::size_t strip = 0; strip < std::size(SECTIONS_OF_STRIPS); strip++)
        if (!wiring.lamps.section(SECTIONS_OF_STRIPS[strip]).empty())
            for (u16& wire : wiring.onAirStrips[strip])
                wire = wirer.lamp(0, false);
}

}  // namespace

// The steps depend on each other: inputs are cleaned up before wireSections() checks the digipots,
// and strips and keys follow when the lamps have their wires.
void wirePlus(Wiring& wiring, int dil)
{
    const Layout layout = layoutOf(wiring.panel.model, dil);
    // Sections of size zero are left out, so their tables stay empty, and that is what later
    // checks for a missing section look at.
    std::vector<SectionSize> sizes;
    for (const SectionSizes& section : SECTIONS)
        if (const Size& size = section.byLayout[layout]; size.lamps)
            sizes.push_back({section.id, size.lamps, size.displays});
    wiring.digipots = digipotsOf(wiring.panel.model);
    wiring.faders = fadersOf(layout);
    // Without the joystick switch its faders become unused inputs. This has to come before the
    // zeros are replaced.
    for (Address& fader : wiring.faders)
        if (isJoystick(fader) && !(dil & JOYSTICK_SWITCH))
            fader = 0;
    // As an address, 0 would be a control of the first bus row. That section has lamps, so
    // wireSections() would let the digipot pass.
    for (std::vector<Address>* inputs : {&wiring.digipots, &wiring.faders})
        std::ranges::replace(*inputs, Address(0), NO_CONTROL);

    PlusWirer wirer(layout);
    wireSections(wiring, sizes, dil, wirer);
    addOnAirStrips(wiring, wirer);

    // Sized for three chains on each layout, since plusKeyWord() can reach word 191.
    wiring.keys.assign(3 * WIRES_IN_CHAIN, NO_CONTROL);
    // The key's input follows from its lamp: wire 0x2115 is lamp word 77 but key word 64 + 6 * 8 +
    // 5 = 117, so the key is input 117 * 16 + 2 = 1874. A key whose lamp got no wire has no input
    // either.
    for (const Address address : wiring.lamps.fitted())
        if (const u16 wire = wiring.lamps[address]; !(wire & PLUS_NO_KEY))
            wiring.keys[plusKeyWord(wire) * 16 + (wire >> 12)] = address;
}

}  // namespace electronics
