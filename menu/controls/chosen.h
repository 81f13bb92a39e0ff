// Which one of many the operator looks at: the usual one, until he touches another. That stays his, whatever others do,
// until he turns to something else.
//
//     Chosen one([] { return memory.word(); }, onPreset);
//     int registerNow() { return one.keep(); }
//     one.touch(7);  // the operator has touched the seventh
#pragma once

#include "panel/state/missed.h"

#include <utility>

class Chosen {
public:
    Chosen(u32 (*newOfWhat)(), int (*newUsual)()) : ofWhat(newOfWhat), usual(newUsual) {}

    // It goes along when another one becomes the usual one, as long as he has touched none, and again when his own has.
    int follow()
    {
        const u32 now = ofWhat();
        const int present = usual();
        const bool isElsewhere = std::exchange(whole, now) != now;
        const bool isLed = std::exchange(before, present) != present && (!isTouched || present == number);
        if (isElsewhere || isLed) {
            isTouched = false;
            ledAt = std::exchange(number, present) != present ? ticksUp() : ledAt;
        }
        return number;
    }
    // It stays as he has found it.
    int keep()
    {
        follow();
        isTouched = true;
        return number;
    }

    void touch(int newNumber)
    {
        keep();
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
    int number = 0, before = 0;
    bool isTouched = false;
    s64 ledAt = LONG_AGO;
};
