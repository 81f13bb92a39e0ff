// The transport of a recorder's channel, as the pages for playing and recording have it.
#pragma once

#include "menu/pages/ramrec/ramrec.h"

// clang-format off
enum Motion {
    STOP, PLAY, PLAY_REVERSE, TO_END, TO_BEGIN, STILL, VARIABLE_SPEED = 8, RECORD, STEP_FORWARD = 14, STEP_BACK, DELAY, RECORD_NEW,
    TRIM_OUTER, TRIM_INNER,
};
// clang-format on
constexpr Control motion(Bounds place, const char* text, Motion how)
{
    return choice(place, text, how, {MOT_RAMREC, CVqVtrDev::TapeMotion}).as(how == RECORD_NEW ? toWholeGang : toGang);
}

// The tabs, and the keys that wind and play.
extern const Page CYMenuEditRamRecTransport;
