// The buses of the switcher, as the displays under monitors and the shell read their sources.

#pragma once

#include "com/core/types.h"

u32 sourceOn(TCmdDestObj object, u8 kw = 1);  // 0: there is no such object

// Of each M/E: program, preset, key and fill of each keyer, two utility buses, the mask bus.
struct BusOfMe {
    u8 co, kw;
};
inline constexpr BusOfMe BUSES_OF_ME[] = {{1, 1},    {1, 2},    {0x20, 3}, {0x20, 2}, {0x21, 3}, {0x21, 2}, {0x22, 3},
                                          {0x22, 2}, {0x23, 3}, {0x23, 2}, {0x60, 1}, {0x61, 1}, {3, 1}};

// The sources of objects whose instance codes follow each other, and those of all M/Es.
void printSources(const char* title, u8 cd, u8 firstCo, int count, u8 kw = 1);
void printSourcesOfMes(int busesOfEach);
