// Which one of many the operator looks at: the usual one, until he chooses another. That holds as long as what he has
// seen then is the same.
//
//     int& registerNow() { static Chosen one; return one.in(memory.word(), onPreset); }
//     registerNow() = 7;  // he has touched the seventh
#pragma once

#include "platform/kernel/numbers.h"

#include <utility>

class Chosen {
public:
    int& in(u32 seenNow, int usual)
    {
        if (std::exchange(seen, seenNow) != seenNow)
            number = usual;
        return number;
    }

private:
    u32 seen = ~u32{0};
    int number = 0;
};
