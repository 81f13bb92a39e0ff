// VQ70 panels. A lamp's wire is bit << 12 | x << 8 | y << 4 | z; the lamp's address decides in which of three blocks of
// words it lies. Keys have wires of their own.
#include "platform/electronics/wirer.h"

namespace electronics {

namespace {

// clang-format off
constexpr SectionSize SECTIONS[] = {
    {0x00, 256, 166}, {0x01, 33, 6}, {0x02, 27, 3}, {0x03, 31, 4}, {0x04, 31, 3},
    {0x10, 256, 166}, {0x11, 33, 6}, {0x12, 27, 3}, {0x13, 25, 4},
    {0x20, 256, 166}, {0x21, 33, 6}, {0x22, 27, 3}, {0x23, 25, 4},
    {0x30, 256, 166}, {0x31, 33, 6}, {0x32, 27, 3}, {0x33, 25, 4},
    {0x40, 256, 32}, {0x54, 21, 4}, {0x55, 2, 0}, {0x56, 8, 2}, {0x57, 4, 4}, {0x58, 49, 0}, {0x59, 11, 2},
    {0x5A, 2, 0}, {0x60, 36, 0}, {0x61, 15, 0}, {0x62, 7, 0},
};
// clang-format on

struct Block {
    int columns, rows;
};
constexpr Block BLOCKS[] = {{1, 2}, {1, 3}, {2, 5}};

constexpr int INPUTS = 1920;
constexpr int DISPLAYS_IN_MEMORY = 64;
constexpr int MEMORIES = 12;  // two banks with two ports each, in three blocks

class Vq70Wirer final : public Wirer {
public:
    u16 lamp(Address address, bool) override
    {
        const int block = vq70Block(address);
        const auto [columns, rows] = BLOCKS[block];
        const int wire = lamps[block]++, bit = wire % 16, z = wire / 16 % 8, y = wire / 128 % rows;
        const int x = wire / 128 / rows;
        return x < columns ? u16(bit << 12 | x << 8 | y << 4 | z) : NO_WIRE;
    }
    u16 display(Address) override
    {
        const int memory = displays / DISPLAYS_IN_MEMORY, cell = displays % DISPLAYS_IN_MEMORY * 4;
        displays++;
        return memory < MEMORIES ? u16(memory / 4 << 14 | (memory & 2) << 11 | (memory & 1) << 8 | cell) : NO_WIRE;
    }
    int input(Address) override { return inputs < INPUTS ? inputs++ : -1; }

private:
    int lamps[3] = {}, displays = 0, inputs = 0;
};

}  // namespace

int vq70Block(unsigned lamp)
{
    const unsigned section = lamp >> 8;
    if (section == 0x40 || section == 0x58 || section == 0x62)
        return 0;
    return (lamp < 0x6000 && (lamp & 0x0F38) == 0) || section == 0x61 ? 1 : 2;
}

int vq70LampWord(unsigned lamp, u16 wire)
{
    constexpr int BASES[] = {0x70, 0x60, 0x20};
    const int x = wire >> 8 & 0x0F, y = wire >> 4 & 0x0F, z = wire & 0x0F;
    return BASES[vq70Block(lamp)] + 8 * (5 * x - y) - z + 7;
}

void wireVq70(Wiring& wiring, int dil)
{
    wiring.keys.assign(INPUTS, NO_CONTROL);
    wiring.digipots = {0x1200, 0x1201, 0x1202, 0x5900, 0x5901,     0x5902, 0x5903, 0x2200, 0x2201, 0x5600, 0x2202,
                       0x5601, 0x5602, 0x5701, 0x5700, NO_CONTROL, 0x3200, 0x3201, 0x3202, 0x0200, 0x0201, 0x0202};
    wiring.faders = {0x1100, 0x2100, 0x3100, 0x0100, 0x5400};
    Vq70Wirer wirer;
    wireSections(wiring, SECTIONS, dil, wirer);
}

}  // namespace electronics
