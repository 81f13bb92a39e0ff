// Other people work with the same mainframe, and what an operator sees may turn by itself: a question opens or ends, or a
// page goes on to another object. Whoever touches it just then means what was there before.

#pragma once

#include "platform/kernel/kernel.h"

constexpr s64 LONG_AGO = -1000;  // ticks, also for who asks when the board has just started

inline bool isMissed(s64 turnedAt)  // by an operator who touches it now
{
    constexpr int TICKS_TO_LOOK = 100;
    return ticksSince(turnedAt) < TICKS_TO_LOOK;
}
