#include "com/core/video_standard.h"

#include <algorithm>
#include <iterator>

static constexpr EVideoStandard vs(u32 code) { return static_cast<EVideoStandard>(code); }

// clang-format off
static constexpr VideoStandard TABLE[] = {
    {vs(0x00),  1,    1,    1,  1, 1,    1,    {1, 1, 1, 1, 1},       45, "Automatic"},
    {vs(0x01),  720,  575,  50, 2, 864,  625,  {8, 321, 9, 322, 32},  50, "720x625_50i"},
    {vs(0x02),  720,  486,  59, 2, 858,  525,  {9, 272, 11, 274, 26}, 60, "720x525_59i"},
    {vs(0x102), 720,  486,  59, 2, 858,  525,  {9, 272, 11, 274, 26}, 60, "720x525_59iLB"},
    {vs(0x25),  1280, 720,  50, 1, 1980, 750,  {6, 6, 8, 8, 350},     50, "1280x720_50p"},
    {vs(0x26),  1280, 720,  59, 1, 1650, 750,  {6, 6, 8, 8, 185},     60, "1280x720_59p"},
    {vs(0x24),  1280, 720,  60, 1, 1650, 750,  {6, 6, 8, 8, 185},     60, "1280x720_60p"},
    {vs(0xAE),  1920, 1080, 47, 1, 2750, 1125, {6, 6, 8, 570, 735},   48, "1920x1080_23p"},
    {vs(0xAC),  1920, 1080, 48, 1, 2750, 1125, {6, 6, 8, 570, 735},   48, "1920x1080_24p"},
    {vs(0xCE),  1920, 1080, 47, 2, 2750, 1125, {6, 6, 8, 570, 735},   48, "1920x1080_23sF"},
    {vs(0xCC),  1920, 1080, 48, 2, 2750, 1125, {6, 6, 8, 570, 735},   48, "1920x1080_24sF"},
    {vs(0x2D),  1920, 1080, 50, 1, 2640, 1125, {6, 6, 8, 570, 680},   50, "1920x1080_25p"},
    {vs(0x0D),  1920, 1080, 50, 2, 2640, 1125, {6, 568, 8, 570, 680}, 50, "1920x1080_50i"},
    {vs(0x2E),  1920, 1080, 59, 1, 2200, 1125, {6, 6, 8, 570, 460},   60, "1920x1080_29p"},
    {vs(0x2C),  1920, 1080, 60, 1, 2200, 1125, {6, 6, 8, 570, 460},   60, "1920x1080_30p"},
    {vs(0x0E),  1920, 1080, 59, 2, 2200, 1125, {6, 568, 8, 570, 460}, 60, "1920x1080_59i"},
    {vs(0x0C),  1920, 1080, 60, 2, 2200, 1125, {6, 568, 8, 570, 460}, 60, "1920x1080_60i"},
    {vs(0x0A),  1920, 1080, 59, 2, 2200, 1125, {6, 568, 8, 570, 460}, 60, "1920x1035_59i"},
    {vs(0x08),  1920, 1080, 60, 2, 2200, 1125, {6, 568, 8, 570, 460}, 60, "1920x1035_60i"},
    {vs(0x4D),  1920, 1080, 50, 2, 2640, 1125, {6, 6, 8, 570, 680},   50, "1920x1080_25sF"},
    {vs(0x4E),  1920, 1080, 59, 2, 2200, 1125, {6, 6, 8, 570, 460},   60, "1920x1080_29sF"},
    {vs(0x4C),  1920, 1080, 60, 2, 2200, 1125, {6, 6, 8, 570, 460},   60, "1920x1080_30sF"},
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
    return row != nullptr ? static_cast<int>(row - TABLE) : -1;
}

EVideoStandard GetVideoStandardFromIndex(int index)
{
    return index >= 0 && index < std::ssize(TABLE) ? TABLE[index].code : VS_AUTOMATIC;
}

bool VideoStandardIsSD(EVideoStandard standard)
{
    return standard == VS_625 || standard == VS_525 || standard == VS_525_ENHANCED;
}
