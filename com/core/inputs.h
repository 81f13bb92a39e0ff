// The video inputs that exist, in the order in which a step goes through them.

#pragma once

#include "com/core/types.h"

std::span<const TVideoInputNumber> inputList();  // the plain ones first, then the signals inside the M/Es

// The place in the list, -1 when it isn't there. Of a plain number only the first byte counts.
int GetInputListIndex(TVideoInputNumber number);

// These are no inputs, but a crosspoint may hold them. On a panel, a key that has one shifts its row to that level.
inline constexpr u8 TO_SECOND_LEVEL = 0xF9, TO_THIRD_LEVEL = 0xFA;
constexpr bool isSpecialInput(TVideoInputNumber number)
{
    return number.input == TO_SECOND_LEVEL || number.input == TO_THIRD_LEVEL;
}

// The M/E whose own output comes back as this input; 0xFF: none.
u8 GetMeOfInput(u8 input);
