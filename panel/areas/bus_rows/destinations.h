// What the key row of a program/preset section can choose the source of, besides keyers. The panel remembers the
// number.

#pragma once

#include "com/core/types.h"

struct Destination {
    enum Number : int {
        MACROS = 0,  // none: the keys play macros
        AUX_1 = 1,
        RECORDER_1 = 0x3C,
        LAST_RECORDER = 0x41,
        UTILITY_1 = 0x45,  // four of each, for program/preset and M/E 1 to 3
        UTILITY_2 = 0x49,
        COUNT = 104
    };

    TCmdDestObj object = {0xFF, 0xFF};
    u8 kw = 0;
    int assignment = 0;  // which inputs the keys stand for; 0: they count the inputs of a router
    std::array<char, 5> name = {};
};

const Destination& destinationOf(int number);
int destinationNumber(TCmdDestObj object, u8 kw = 0);  // -1: there is none
