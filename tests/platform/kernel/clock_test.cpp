/*
 * Checks the kernel's ticks, time-outs and timers, in simulated time in the first two tests and
 * against the host's clock in the last. Tasks, timers and interrupts either compare tick counts on
 * the spot or add a letter to one shared trace, whose final order shows who ran before whom. The
 * trace outlives a run, so it is cleared before use.
 */
#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

#include <chrono>
#include <semaphore>

namespace {

std::string trace;

// Has the shape of a timer's handler and of a task's entry alike, so it can be passed to wdStart
// and taskSpawn. The letter travels in the argument.
int mark(Arg letter)
{
    trace += static_cast<char>(letter);
    return 0;
}

}  // namespace

TEST(KernelClock, WaitsEndOnTheirTick)
{
    simulate([] {
        const SEM_ID gate = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        int seen = 0;
        // At priority 0 it goes before the other tasks on each tick, so it must find the count
        // raised by exactly one.
        const int everyTick = start("everyTick", 0, [&] {
            for (u32 last = tickGet(); taskDelay(1) == OK; ++seen)
                EXPECT_EQ(tickGet(), ++last);
        });
        taskDelay(7);
        EXPECT_EQ(semTake(gate, 13), ERROR);
        EXPECT_EQ(ticksPassed(), 20);

        // A semaphore given by a timer reaches a task whose time-out falls on the same tick.
        static SEM_ID given;
        // A lambda turned into a plain function pointer can't capture, so the handle goes through
        // a static.
        given = gate;
        const WDOG_ID timer = wdCreate();
        start("sameTick", 50, [&] { EXPECT_EQ(semTake(gate, 5), OK); });
        // The task has to be waiting before the timer starts, so that both 5-tick spans end on the
        // same tick.
        kernel::settle();
        wdStart(
            timer, 5, +[](Arg) { return semGive(given); }, 0);
        taskDelay(6);

        taskDelete(everyTick);
        // 7 + 13 + 6 ticks have passed. The task is ended before tickSet, as a jump in the count
        // would break its comparison.
        EXPECT_EQ(seen, 26);

        const s64 begin = ticksUp();
        tickSet(0xfffffffe);
        taskDelay(4);
        // The count wraps: 0xfffffffe, 0xffffffff, 0, 1, 2.
        EXPECT_EQ(tickGet(), 2u);
        EXPECT_EQ(ticksSince(begin), 4) << "whatever the tick is set to";
        EXPECT_EQ(ticksSince(ticksUp() + 5), 0);
        // 26 + 4 ticks of 5 ms make 150 ms. Ten more at 1000 a second bring it to 160 ms.
        EXPECT_EQ(kernel::now(), 30 * 5'000'000);
        sysClkRateSet(1000);
        taskDelay(10);
        EXPECT_EQ(kernel::now(), 160'000'000);
        // Parts of a tick are dropped, but a span shorter than one tick still counts as one.
        EXPECT_EQ(kernel::ticksOf(std::chrono::microseconds(1999)), 1);
        EXPECT_EQ(kernel::ticksOf(std::chrono::microseconds(1)), 1);
        EXPECT_EQ(kernel::ticksOf(std::chrono::seconds(3)), 3000);
    });
}

TEST(KernelClock, TimersRunOnceInTheOrderTheyWereStarted)
{
    trace.clear();
    simulate([] {
        const WDOG_ID first = wdCreate();
        const WDOG_ID second = wdCreate();
        const WDOG_ID third = wdCreate();
        wdStart(first, 3, mark, 'x');
        wdStart(second, 2, mark, 'b');
        kernel::interrupt([] { mark('c'); }, 2);
        // Starting it again replaces the earlier start, so its 'x' never comes, and it now queues
        // behind 'b' and 'c', which are due on the same tick.
        wdStart(first, 2, mark, 'd');  // anew
        wdStart(third, 2, mark, 'x');
        wdCancel(third);
        static int ticks;
        ticks = 0;
        sysClkConnect(
            +[](Arg step) { ticks += static_cast<int>(step); }, 2);
        start("woken", 100, [] {
            taskDelay(2);
            mark('e');
        });
        mark('a');
        taskDelay(100);
        EXPECT_EQ(ticks, 200);
        sysClkConnect(usrClock, 0);
        taskDelay(100);
        EXPECT_EQ(ticks, 200);

        wdStart(
            first, 1,
            +[](Arg) {
                EXPECT_TRUE(kernel::atInterrupt());
                EXPECT_EQ(taskIdSelf(), 0);
                EXPECT_EQ(taskDelay(1), ERROR);
                EXPECT_EQ(errno, KERNEL_AT_INTERRUPT);
                EXPECT_EQ(taskSpawn("none", 1, 0, 1000, mark), ERROR);
                return mark('f');
            },
            0);
        // The handler's failed calls set errno, and the interrupted task must still find its own
        // value.
        errno = 5;
        taskDelay(1);
        EXPECT_EQ(errno, 5);
    });
    EXPECT_EQ(trace, "abcdef");
}

TEST(KernelClock, RealTicksPassWhileATaskWorksForTheHost)
{
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begin = Clock::now();
    const int ticks = kernel::run({}, [] {
        const s64 first = ticksUp();
        start("everyTick", 0, [] {
            for (u32 last = tickGet(); taskDelay(1) == OK;)
                EXPECT_EQ(tickGet(), ++last);  // also when they come late: nothing goes before it
        });
        const SEM_ID done = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        std::binary_semaphore copied(0);
        const int copy = start("copy", 50, [&] {
            errno = 7;
            const int answer = kernel::hostCall([&] {
                copied.acquire();
                return 3;
            });
            EXPECT_EQ(answer, 3);
            EXPECT_EQ(errno, 7);
            semGive(done);
        });
        taskDelay(50);
        char status[12];
        taskStatusString(copy, status);
        // The host call keeps only its own task waiting: 50 ticks have passed meanwhile. The call
        // can't return before the release below.
        EXPECT_STREQ(status, "PEND");
        copied.release();
        semTake(done, WAIT_FOREVER);
        return static_cast<int>(ticksSince(first));
    });
    EXPECT_GE(ticks, 50);
    // Ticks may come late but not early, so the host's clock must show at least 5 ms for each.
    EXPECT_GE(Clock::now() - begin, ticks * std::chrono::milliseconds(5));
}
