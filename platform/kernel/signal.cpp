#include "platform/kernel/signal.h"

#include <cerrno>
#include <ctime>
#include <linux/futex.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace kernel {

constexpr s64 second = 1'000'000'000;

// The woken thread may free this object before the second step: the host then finds nobody at the address.
void Signal::set()
{
    if (state.exchange(Set, std::memory_order_acq_rel) == Asleep)
        syscall(SYS_futex, &state, FUTEX_WAKE_PRIVATE, 1, nullptr, nullptr, 0);
}

bool Signal::waitUntil(s64 deadline)
{
    const timespec time{.tv_sec = deadline / second, .tv_nsec = deadline % second};
    const int error = errno;
    bool late = false;
    for (;;) {
        u32 expected = Clear;
        if (!state.compare_exchange_strong(expected, Asleep, std::memory_order_acq_rel) && expected == Set) {
            state.exchange(Clear, std::memory_order_acq_rel);  // sees what the last of several signals was given for
            errno = error;
            return true;
        }
        if (late && state.compare_exchange_strong(expected = Asleep, Clear, std::memory_order_acq_rel)) {
            errno = error;
            return false;
        }
        const long result = syscall(SYS_futex, &state, FUTEX_WAIT_BITSET_PRIVATE, Asleep,
                                    deadline == never ? nullptr : &time, nullptr, FUTEX_BITSET_MATCH_ANY);
        late = result != 0 && errno == ETIMEDOUT;
    }
}

s64 monotonic()
{
    timespec time;
    clock_gettime(CLOCK_MONOTONIC, &time);
    return time.tv_sec * second + time.tv_nsec;
}

}  // namespace kernel
