#pragma once

#include <atomic>
#include <cstdint>

namespace kernel {

// Wakes one thread. A signal that comes before the wait is kept; several count as one.
class Signal {
public:
    void set();
    void wait() { waitUntil(never); }
    bool waitUntil(std::int64_t deadline);  // nanoseconds of the monotonic clock; false when the time is over

    static constexpr std::int64_t never = INT64_MAX;

private:
    enum : std::uint32_t { Clear, Set, Asleep };
    std::atomic<std::uint32_t> state{Clear};
};

std::int64_t monotonic();  // nanoseconds

}  // namespace kernel
