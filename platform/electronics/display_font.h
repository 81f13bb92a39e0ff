// The font of the panel's graphic displays, in ISO 8859-1. It has no grey levels: every dot of a display is on or off.
#pragma once

#include "platform/kernel/numbers.h"

#include <array>

// A display shows each character in a cell of this many dots.
inline constexpr int CELL_WIDTH = 9, CELL_HEIGHT = 12;

// The lines of each character from the top of its cell down. Their rightmost dot is the lowest bit.
using DisplayLines = std::array<std::array<u16, CELL_HEIGHT>, 256>;
const DisplayLines& displayLines();
