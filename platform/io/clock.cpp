#include "platform/io/device.h"

#include "platform/kernel/host.h"

namespace io {
namespace {

constexpr time_t TEST_DATE = 1'700'000'000;  // 14 November 2023, 22:13:20 UTC
time_t moved = 0;

// The machine's date when the kernel's clock began; it isn't asked again, so that nobody's setting it moves the board.
time_t begin()
{
    static const time_t date = ::time(nullptr) - time_t(kernel::now() / 1'000'000'000);
    return kernel::simulated() ? TEST_DATE : date;
}

time_t unmoved() { return begin() + time_t(kernel::now() / 1'000'000'000); }

}  // namespace

time_t time(time_t* result)
{
    const time_t date = unmoved() + moved;
    if (result)
        *result = date;
    return date;
}

void timeSet(time_t date) { moved = date - unmoved(); }

}  // namespace io
