/*
 * Answers questions about video standards from one constant table: the row for a code, its
 * position, and the code at a position. Lookups by code share one linear search. A standard's
 * index is simply its row's place in TABLE, so inserting or moving a row changes the index of
 * others.
 */
#include "com/core/video_standard.h"

#include <algorithm>
#include <iterator>

// The enumeration names just four codes; its fixed type u32 lets the other rows hold theirs too.
static constexpr EVideoStandard vs(u32 code) { return static_cast<EVideoStandard>(code); }

// clang-format off
static constexpr VideoStandard TABLE[] = {
    {vs(0x00),  1,    1,    1,  45, "Automatic"},
    {vs(0x01),  720,  575,  50, 50, "720x625_50i"},
    {vs(0x02),  720,  486,  59, 60, "720x525_59i"},
    {vs(0x102), 720,  486,  59, 60, "720x525_59iLB"},
    {vs(0x25),  1280, 720,  50, 50, "1280x720_50p"},
    {vs(0x26),  1280, 720,  59, 60, "1280x720_59p"},
    {vs(0x24),  1280, 720,  60, 60, "1280x720_60p"},
    {vs(0xAE),  1920, 1080, 47, 48, "1920x1080_23p"},
    {vs(0xAC),  1920, 1080, 48, 48, "1920x1080_24p"},
    {vs(0xCE),  1920, 1080, 47, 48, "1920x1080_23sF"},
    {vs(0xCC),  1920, 1080, 48, 48, "1920x1080_24sF"},
    {vs(0x2D),  1920, 1080, 50, 50, "1920x1080_25p"},
    {vs(0x0D),  1920, 1080, 50, 50, "1920x1080_50i"},
    {vs(0x2E),  1920, 1080, 59, 60, "1920x1080_29p"},
    {vs(0x2C),  1920, 1080, 60, 60, "1920x1080_30p"},
    {vs(0x0E),  1920, 1080, 59, 60, "1920x1080_59i"},
    {vs(0x0C),  1920, 1080, 60, 60, "1920x1080_60i"},
    {vs(0x0A),  1920, 1080, 59, 60, "1920x1035_59i"},
    {vs(0x08),  1920, 1080, 60, 60, "1920x1035_60i"},
    {vs(0x4D),  1920, 1080, 50, 50, "1920x1080_25sF"},
    {vs(0x4E),  1920, 1080, 59, 60, "1920x1080_29sF"},
    {vs(0x4C),  1920, 1080, 60, 60, "1920x1080_30sF"},
};
// clang-format on

std::span<const VideoStandard> VideoStandardTable() { return TABLE; }

const VideoStandard* findVideoStandard(EVideoStandard standard)
{
    const auto row = std::ranges::find(TABLE, standard, &VideoStandard::code);
    return row != std::end(TABLE) ? row : nullptr;
}

int GetIndexFromVideoStandard(EVideoStandard standard)
{
    const VideoStandard* const row = findVideoStandard(standard);
    // 0x25 stands in the fifth row and so gives 4.
    return row != nullptr ? static_cast<int>(row - TABLE) : -1;
}

EVideoStandard GetVideoStandardFromIndex(int index)
{
    // An index outside the table, -1 included, gives the same code as row 0, so a caller can't
    // tell them apart.
    return index >= 0 && index < std::ssize(TABLE) ? TABLE[index].code : VS_AUTOMATIC;
}

bool VideoStandardIsSD(EVideoStandard standard)
{
    return standard == VS_625 || standard == VS_525 || standard == VS_525_ENHANCED;
}
