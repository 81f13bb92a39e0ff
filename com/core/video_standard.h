// The video standards of the switcher: a raster, a rate and a way of scanning. It runs in one at a time.

#pragma once

#include "platform/kernel/numbers.h"

#include <span>
#include <string_view>

enum EVideoStandard : u32 {
    VS_AUTOMATIC = 0,
    VS_625 = 0x01,
    VS_525 = 0x02,
    VS_525_ENHANCED = 0x102,  // with picture in part of the vertical blanking
};

struct VideoStandard {
    EVideoStandard code;
    u16 pixels, lines;  // that are seen
    u8 rate;            // in hertz: 47 stands for 47.95, 59 for 59.94
    u8 timecodeFields;  // a second
    std::string_view name;
};

std::span<const VideoStandard> VideoStandardTable();
const VideoStandard* findVideoStandard(EVideoStandard standard);  // null: the table doesn't have it

int GetIndexFromVideoStandard(EVideoStandard standard);  // -1: the table doesn't have it
EVideoStandard GetVideoStandardFromIndex(int index);

bool VideoStandardIsSD(EVideoStandard standard);
