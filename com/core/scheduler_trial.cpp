// Jobs to look at from the shell: ScheduleTest starts and stops them and prints what the scheduler makes of them.

#include "com/core/scheduler.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

namespace {

// Kept between shell commands: one test starts a job with its handle, a later one stops it through
// the same variable.
JobHandle atOnce = 0, afterPeriod = 0, tenRuns = 0, tenPlainRuns = 0;
int failures = 0;

CTickScheduler& scheduler() { return *CTickScheduler::GetInstance(); }
// Turns seconds into ticks at the current clock rate: at 100 ticks a second, seconds(5) is 500.
u32 seconds(int count) { return static_cast<u32>(count * sysClkRateGet()); }

void print(const char* name, Arg p1, Arg p2, Arg p3)
{
    io::printf("%s\t%8lx p1=%8x p2=%8x p3=%8x\n", name, 0ul, static_cast<unsigned>(p1), static_cast<unsigned>(p2),
               static_cast<unsigned>(p3));
}

void TestFunc1(Arg p1, Arg p2, Arg p3) { print("TestFunc1", p1, p2, p3); }
void TestFunc2(Arg p1, Arg p2, Arg p3) { print("TestFunc2", p1, p2, p3); }

// Stops itself after ten runs.
void runTenTimes(const char* name, JobHandle& job, int& runs)
{
    io::printf("%d ", ++runs);
    print(name, 0, 0, 0);
    // The tenth run sets the counter back, so that the next start counts from 1 again, and stops
    // the job from inside its own call.
    if (runs == 10) {
        runs = 0;
        scheduler().StopBlink(&job);
    }
}
void TestFunc3(Arg, Arg, Arg)
{
    // Each function has its own counter, so tests 30 and 40 can run side by side without mixing
    // their counts.
    static int runs = 0;
    runTenTimes("TestFunc3", tenRuns, runs);
}
void TestFunc4(Arg, Arg, Arg)
{
    static int runs = 0;
    runTenTimes("TestFunc4", tenPlainRuns, runs);
}

void TestFunc5(Arg left, Arg, Arg)
{
    print("TestFunc5", left, 0, 0);
    // The first parameter counts down: test 4 calls directly with 100, each run schedules the next
    // with one less, and the run with 0 schedules none. That makes 101 lines from 100 jobs. No
    // handle is kept, so no other test can stop the chain.
    if (left > 0 && scheduler().ScheduleAfter(10, nullptr, TestFunc5, left - 1) != OK)
        io::printf("%s: Re-Schedule failed\n", "TestFunc5");
}

void after(int delay, Callback call, int p1, int p2 = 0)
{
    // The comparison is done before the addition, so each refused job adds 1.
    failures += scheduler().ScheduleAfter(seconds(delay), nullptr, call, p1, p2) != OK;
}

void start(JobHandle& job, CTickScheduler::FirstRun first, Callback call, int p1)
{
    if (job != 0)
        io::printf(" Periodic Job already running.\n");
    else if (scheduler().RunBlink(seconds(10), &job, first, call, p1) != OK)
        io::printf(" Failed\n");
}

void stop(JobHandle& job)
{
    if (job == 0)
        io::printf(" Periodic Job was not started.\n");
    else if (scheduler().StopBlink(&job) != OK)
        io::printf(" Periodic Job not started.\n");
}

void everyFiveSeconds()
{
    for (int job = 1; job <= 25; ++job)
        after(5 * job, TestFunc1, job);
}
void everyMinute()
{
    for (int job = 1; job <= 5; ++job)
        after(60 * job, TestFunc2, job);
}
void mixed()
{
    static constexpr int SECONDS[] = {5, 60, 50, 40, 30, 20, 10};
    // Jobs fall due in another order than they were scheduled, and some together: job 1 waits 60
    // seconds, job 6 waits 10, and jobs 7, 14 and 21 all wait 5.
    for (int job = 1; job <= 25; ++job)
        after(SECONDS[job % 7], TestFunc2, job, SECONDS[job % 7]);
}

constexpr struct {
    int number;
    const char* help;
    void (*run)();
} TESTS[] = {
    {1, "25 jobs, one every 5 seconds", everyFiveSeconds},
    {2, "5 jobs, one every minute", everyMinute},
    {3, "25 jobs after 5 to 60 seconds", mixed},
    {4, "a job that schedules itself 100 times, every 10 ticks", [] { TestFunc5(100, 0, 0); }},
    {10, "start a job every 10 seconds, at once", [] { start(atOnce, CTickScheduler::AT_ONCE, TestFunc1, 999); }},
    {11, "stop it", [] { stop(atOnce); }},
    {20, "start a job every 10 seconds", [] { start(afterPeriod, CTickScheduler::AFTER_PERIOD, TestFunc1, 555); }},
    {21, "stop it", [] { stop(afterPeriod); }},
    {30, "10 runs, one every 10 seconds", [] { start(tenRuns, CTickScheduler::AT_ONCE, TestFunc3, 0); }},
    {40, "10 runs of a plain function", [] { start(tenPlainRuns, CTickScheduler::AT_ONCE, TestFunc4, 0); }},
    {41, "stop them", [] { stop(tenPlainRuns); }},
};

}  // namespace

static int ScheduleTest(int number)
{
    failures = 0;
    for (const auto& test : TESTS)
        if (test.number == number) {
            test.run();
            // Only the tests that use after() count here; the others print their failures
            // themselves.
            if (failures > 0)
                io::printf(" Failed %d times\n", failures);
            scheduler().OnShowState();
            return OK;
        }
    io::printf("%s Test Help\n", "ScheduleTest");
    for (const auto& test : TESTS)
        io::printf("%2d: %s\n", test.number, test.help);
    return OK;
}
SHELL_COMMAND(ScheduleTest);
