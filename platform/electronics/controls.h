// The controls of all panels: where each lies, which panels have it, and whether a satellite panel may take it over.
// What a control does and what it is called is not known here: its section says so (`panel/areas`), and the panel shows
// it.
#pragma once

#include "platform/electronics/front_panel.h"

#include <span>

namespace electronics {

// What the numbers of a section mean. Most sections are a place themselves; the bus rows of the panel are of two kinds,
// and so is its aux row.
enum Place : u8 { KEY_ROW = BUSES, ME_ROW = 0x10, EXTENDED_AUX = 0x80 };

// In which rows of the panel a satellite panel may take over a key. The output of an M/E is nothing for its own row.
enum class Satellites : u8 { none, all, firstRow, otherRows, notItsOwn };

// Controls of one kind whose numbers follow each other. Those of one line lie side by side, in the order of the table.
struct Controls {
    u8 place, line;
    Kind kind;
    u8 first, last;
    Satellites satellites = Satellites::none;
    u16 models = 0xFFFF;  // a bit for each, from model 16 on; those whose section is shorter lack it all the same
    u8 step = 1;          // 2: every other number

    constexpr bool has(int number) const { return first <= number && number <= last && (number - first) % step == 0; }
};
std::span<const Controls> controls();

bool IsButtonRemoteDelegateable(Address key);  // by a satellite panel

}  // namespace electronics
