// Which one of many the operator looks at: the usual one, until he touches another. That holds until `ofWhat` answers
// something else.
//
//     Chosen one([] { return memory.word(); }, onPreset);
//     int registerNow() { return one.now(); }
//     one.touch(7);  // the operator has touched the seventh
#pragma once

#include "platform/toolkit/missed.h"

#include <utility>

class Chosen {
public:
    Chosen(u32 (*newOfWhat)(), int (*newUsual)()) : ofWhat(newOfWhat), usual(newUsual) {}

    int now()
    {
        if (const u32 present = ofWhat(); std::exchange(whole, present) != present)
            if (const int before = std::exchange(number, usual()); before != number)
                ledAt = ticksUp();
        return number;
    }
    void touch(int newNumber)
    {
        now();
        number = newNumber;
        ledAt = LONG_AGO;
    }
    void begin() { whole = NOTHING; }                    // with the usual one
    bool isMissed() const { return ::isMissed(ledAt); }  // it has gone along just now

private:
    static constexpr u32 NOTHING = ~u32{0};

    u32 (*const ofWhat)();
    int (*const usual)();
    u32 whole = NOTHING;
    int number = 0;
    s64 ledAt = LONG_AGO;
};
