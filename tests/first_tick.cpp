// After 124 days the tick no longer fits a signed number of 32 bits, after 248 days it begins anew. So that no test needs
// to think of it, each has its own first tick, which follows from its name: the board has just started, or one of the
// two is at hand, some ticks or a minute away. `TICK=0 ./test -R NAME` chooses another one.
#include "platform/kernel/host.h"

#include <cstdlib>
#include <gtest/gtest.h>
#include <string>

namespace {

constexpr s64 BORDERS[] = {s64{1} << 31, s64{1} << 32};

s64 firstTickOf(const std::string& test)
{
    if (const char* const wanted = std::getenv("TICK"))
        return std::atoll(wanted);
    unsigned number = 0;
    for (const char letter : test)
        number = number * 31 + static_cast<u8>(letter);
    constexpr unsigned KINDS = std::size(BORDERS) + 1, DISTANCES = 14;
    const unsigned kind = number % KINDS, distance = number / KINDS % DISTANCES;
    return kind < std::size(BORDERS) ? BORDERS[kind] - (s64{1} << distance) : 0;
}

class FirstTick final : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo& test) override
    {
        kernel::startAt(firstTickOf(std::string(test.test_suite_name()) + '.' + test.name()));
    }
};

[[maybe_unused]] const bool isThere = [] {
    testing::UnitTest::GetInstance()->listeners().Append(new FirstTick);
    return true;
}();

}  // namespace
