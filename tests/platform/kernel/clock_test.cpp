#include "tests/platform/kernel/run.h"

#include <gtest/gtest.h>

#include <chrono>
#include <random>

namespace {

std::string trace;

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
        const int everyTick = start("everyTick", 100, [&] {
            for (std::uint32_t last = tickGet(); taskDelay(1) == OK; ++seen)
                EXPECT_EQ(tickGet(), ++last);
        });
        taskDelay(7);
        EXPECT_EQ(semTake(gate, 13), ERROR);
        EXPECT_EQ(tickGet(), 20u);

        // A semaphore given by a timer reaches a task whose time-out falls on the same tick.
        static SEM_ID given;
        given = gate;
        const WDOG_ID timer = wdCreate();
        start("sameTick", 50, [&] { EXPECT_EQ(semTake(gate, 5), OK); });
        kernel::settle();
        wdStart(
            timer, 5, +[](Arg) { return semGive(given); }, 0);
        taskDelay(6);

        taskDelete(everyTick);
        EXPECT_EQ(seen, 26);

        tickSet(0xfffffffe);
        taskDelay(4);
        EXPECT_EQ(tickGet(), 2u);
        EXPECT_EQ(kernel::now(), 30 * 5'000'000);
        sysClkRateSet(1000);
        taskDelay(10);
        EXPECT_EQ(kernel::now(), 160'000'000);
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
        errno = 5;
        taskDelay(1);
        EXPECT_EQ(errno, 5);
    });
    EXPECT_EQ(trace, "abcdef");
}

// Tasks, queues and timers driven by one seed: all that happens, and when, is the same in each run.
TEST(KernelClock, TheSameSeedGivesTheSameRun)
{
    const auto runWith = [](unsigned seed) {
        std::string events;
        simulate([&] {
            std::mt19937 chance(seed);
            const MSG_Q_ID queue = msgQCreate(3, 4, MSG_Q_FIFO);
            const SEM_ID mutex = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
            const auto note = [&](int who, char what) {
                events += std::to_string(tickGet()) + what + std::to_string(who) + ' ';
            };
            const auto live = [&](int who) {
                for (;;) {
                    int message = who;
                    switch (chance() % 6) {
                    case 0:
                        taskDelay(static_cast<int>(chance() % 5));
                        break;
                    case 1:
                        note(who, msgQSend(queue, &message, 4, static_cast<int>(chance() % 4), 0) == OK ? 's' : 'S');
                        break;
                    case 2:
                        note(msgQReceive(queue, &message, 4, static_cast<int>(chance() % 4)) == 4 ? message : who, 'r');
                        break;
                    case 3:
                        semTake(mutex, WAIT_FOREVER);
                        taskDelay(static_cast<int>(chance() % 3));
                        note(who, 'm');
                        semGive(mutex);
                        break;
                    case 4:
                        kernel::interrupt([&, who] { note(who, 'i'); }, static_cast<int>(chance() % 4));
                        break;
                    default:
                        taskPrioritySet(0, 100 + static_cast<int>(chance() % 10));
                    }
                }
            };
            for (int who = 0; who < 10; ++who)
                start("random", 100 + who % 4, [&, who] { live(who); });
            for (int i = 0; i < 50; ++i) {
                taskDelay(20);
                taskRestart(taskNameToId("random") + static_cast<int>(chance() % 10));
            }
        });
        return events;
    };
    const std::string first = runWith(1);
    EXPECT_GT(first.size(), 10'000u);
    EXPECT_EQ(first, runWith(1));
    EXPECT_NE(first, runWith(2));
}

TEST(KernelClock, RealTicksPassWhileATaskWorksForTheHost)
{
    using Clock = std::chrono::steady_clock;
    const Clock::time_point begin = Clock::now();
    const int result = kernel::run({}, [] {
        int seen = 0;
        std::uint32_t last = 0;
        start("everyTick", 100, [&] {
            for (last = tickGet(); taskDelay(1) == OK; ++seen)
                EXPECT_EQ(tickGet(), ++last);  // also when they come late
        });
        const SEM_ID done = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        const int copy = start("copy", 50, [&] {
            errno = 7;
            const int answer = kernel::hostCall([] {
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
                return 3;
            });
            EXPECT_EQ(answer, 3);
            EXPECT_EQ(errno, 7);
            semGive(done);
        });
        kernel::settle();
        char status[12];
        taskStatusString(copy, status);
        EXPECT_STREQ(status, "PEND");
        semTake(done, WAIT_FOREVER);
        EXPECT_GE(seen, 9);
        taskDelay(static_cast<int>(100 - tickGet()));
        return seen;
    });
    const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - begin).count();
    EXPECT_NEAR(result, 99, 1);
    EXPECT_GE(took, 500);
    EXPECT_LT(took, 1500);
}
