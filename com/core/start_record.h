// How far the start has come, in kept memory: after one that came to a stop, the next tells where. With a debug level
// the steps are also traced on the console, slowly enough to be read.

#pragma once

#include "com/core/types.h"

struct StartRecord {
    static constexpr u32 COMPLETE = 0x1D19FDF7;
    using Text = std::array<char, 40>;

    Stored<u32> reserved;
    Stored<u32> completion;  // 0 while the panel starts
    Text step;               // that is under way,
    Text detail;             // the object or task it works on,
    Text further;
};
static_assert(offsetof(StartRecord, completion) == 4 && offsetof(StartRecord, step) == 8 && sizeof(StartRecord) == 128);

StartRecord& startRecord();

[[gnu::format(printf, 1, 2)]] void noteStartDetail(const char* format, ...);
[[gnu::format(printf, 2, 3)]] void traceStart(int fromDebugLevel, const char* format, ...);
