// The levers of panels.

#pragma once

#include <cstdlib>

namespace peer {

// Panels tell where a lever stands only when it moves. This is the end from which it has come when it is heard for the
// first time: the upper one when it has come as far from there as the transition is. A lever that stands at an end has
// come all the way from the other one, unless the transition is half way and the lever may have gone back.
inline int startOfLever(int position, int progress = 0)
{
    constexpr int UPPER_END = 0x7FFF, CLOSE = UPPER_END / 8;
    const bool isFromUpperEnd = position == 0 && progress == 0;
    return isFromUpperEnd || (position != UPPER_END && std::abs(UPPER_END - position - progress) < CLOSE) ? UPPER_END : 0;
}

}  // namespace peer
