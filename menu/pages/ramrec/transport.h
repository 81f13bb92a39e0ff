// The transport of a recorder's channel, as the pages for playing and recording have it.
#pragma once

#include "menu/pages/ramrec/ramrec.h"

constexpr Control motion(Bounds place, const char* text, TapeMotion how)
{
    return choice(place, text, how, {MOT_RAMREC, CVqVtrDev::TapeMotion})
        .as(how == TAPE_RECORD_NEW ? toWholeGang : toGang);
}

// The tabs, and the keys that wind and play.
extern const Page CYMenuEditRamRecTransport;
