/*
 * Runs small task programs through kernel::run and checks its result, once in simulated time with
 * two tasks that alternate over a semaphore, and once with the default settings.
 */
#include "platform/kernel/host.h"

#include <gtest/gtest.h>

TEST(Smoke, RunsTasks)
{
    std::string trace;
    // Static because the task functions capture nothing: the unary plus makes them plain function
    // pointers.
    static std::string* out;
    out = &trace;
    static SEM_ID gate;
    const int result = kernel::run({.simulated = true}, [] {
        gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        taskSpawn(
            "a", 10, 0, 10000, +[] {
                for (int i = 0; i < 3; ++i) {
                    taskDelay(10);
                    *out += 'a';
                    semGive(gate);
                }
            });
        taskSpawn(
            "b", 20, 0, 10000, +[] {
                for (int i = 0; i < 3; ++i) {
                    semTake(gate, WAIT_FOREVER);
                    *out += 'b';
                }
            });
        // Far longer than the 30 ticks the tasks need.
        taskDelay(12000);
        EXPECT_EQ(tickGet(), 12000u);
        return 7;
    });
    EXPECT_EQ(result, 7);
    EXPECT_EQ(trace, "ababab");
}
TEST(Smoke, RealTime)
{
    EXPECT_EQ(kernel::run({},
                          [] {
                              taskDelay(20);
                              return 3;
                          }),
              3);
}
