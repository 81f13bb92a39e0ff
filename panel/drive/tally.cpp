// What is on air lights the lamps beside the buses, and the logo.

#include "com/tally/tally.h"

#include "panel/areas/on_air.h"

#include <algorithm>

namespace {

struct Place {
    int source, first, last;  // on air when one of these bits is set
};

// In each M/E, counted from the first bit of its block.
constexpr Place OF_MES[] = {
    {0x65, 0x00, 0x01}, {0x01, 0x04, 0x04}, {0x02, 0x05, 0x05}, {0x03, 0x0A, 0x0B}, {0x5E, 0x06, 0x06},
    {0x04, 0x0C, 0x0D}, {0x5F, 0x07, 0x07}, {0x05, 0x0E, 0x0F}, {0x60, 0x08, 0x08}, {0x06, 0x10, 0x11},
    {0x61, 0x09, 0x09},
};
constexpr int FURTHER_OUTPUTS[] = {0x14, 0x15, 0x16, 0x19};  // they count for the M/E as a whole, too

constexpr Place OF_PROGRAM[] = {
    {0x08, 0x48, 0x49}, {0x62, 0x48, 0x49}, {0x09, 0x4B, 0x4C}, {0x63, 0x4B, 0x4C}, {0x0A, 0x4E, 0x4F},
    {0x64, 0x4E, 0x4F},
};

// Rows of places and bits that run side by side.
constexpr struct {
    int source, bit, count, step = 1;
} OF_SWITCHER[] = {
    {0x10, TALLY_AUX + 1, 47}, {0x3F, TALLY_AUX_48, 1}, {0x40, 0xF1, 1},           {0x58, 0xE0, 6},
    {0x41, 0xF3, 2, 2},        {0x4D, 0x112, 3, 0x40},  {0x43, 0xB0, 4},           {0x47, TALLY_RECORDER, 6},
    {0x50, 0xDA, 4, 0x40},     {0x54, 0xDB, 4, 0x40},
};

// The logo is lit while something of the programme is seen, whichever way it goes out.
constexpr struct {
    int first, last;
} OF_LOGO[] = {
    {0xC1, 0xC1},   {0xC4, 0xC8},   {0xCA, 0xD1},   {0xDA, 0xDB},   {0x48, 0x49},   {0x4B, 0x4C},
    {0x4E, 0x4F},   {0x104, 0x105}, {0x10A, 0x111}, {0x144, 0x145}, {0x14A, 0x151}, {0x184, 0x185},
    {0x18A, 0x191}, {0x81, 0xA6},   {0xF1, 0xF1},   {0xF3, 0xF3},   {0xF5, 0xF5},   {0x112, 0x112},
    {0x152, 0x152}, {0x192, 0x192},
};

bool isAnyOnAir(const CTally& tally, int first, int last)
{
    for (int bit = first; bit <= last; ++bit)
        if (tally.isOnAir(bit))
            return true;
    return false;
}

}  // namespace

void CTally::drive(const CVideoObjectMsg& msg)
{
    if (address.co != 0 || (msg.kw != 0 && msg.kw != TallyOut))
        return;
    for (int me = CD_PP; me <= CD_HALF_ME; ++me) {
        const int block = tallyBlockOf(me);
        for (const auto& [source, first, last] : OF_MES)
            onAirSource(me, source).isOnAir = isAnyOnAir(*this, block + first, block + last);
        for (const int output : FURTHER_OUTPUTS)
            onAirSource(me, 0x65).isOnAir |= me != CD_HALF_ME && isOnAir(block + output);
    }
    onAirSource(CD_PP, 0x01).isOnAir |= isOnAir(tallyBlockOf(CD_PP) + TALLY_OUTPUT_B);
    for (const auto& [source, first, last] : OF_PROGRAM)
        onAirSource(CD_PP, source).isOnAir = isAnyOnAir(*this, first, last);
    for (const auto& [source, bit, count, step] : OF_SWITCHER)
        for (int i = 0; i < count; ++i)
            onAirSource(OF_ALL_MES, source + i).isOnAir = isOnAir(bit + i * step);
    isLogoOnAir = std::ranges::any_of(
        OF_LOGO, [this](const auto& bits) { return isAnyOnAir(*this, bits.first, bits.last); });
}
