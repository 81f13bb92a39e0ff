#pragma once

#include "platform/kernel/numbers.h"

#include <atomic>

namespace kernel {

// Wakes one thread. A signal that comes before the wait is kept; several count as one.
class Signal {
public:
    void set();
    void wait() { waitUntil(never); }
    bool waitUntil(s64 deadline);  // nanoseconds of the monotonic clock; false when the time is over

    static constexpr s64 never = INT64_MAX;

private:
    enum : u32 { Clear, Set, Asleep };
    std::atomic<u32> state{Clear};
};

s64 monotonic();  // nanoseconds

}  // namespace kernel
