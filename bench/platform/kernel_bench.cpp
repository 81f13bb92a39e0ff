/*
 * Measures what the kernel's semaphores, queues, delays and tasks cost, first as single
 * operations, then as whole boards of tasks. Each benchmark goes through `shell`, which runs a
 * kernel with the given body as its task, in simulated time unless told otherwise. Where the loop
 * is inside the body, the kernel's start and end are not measured; where it goes round `shell`,
 * they are. Bodies are plain functions without captures, so what they share with the tasks they
 * spawn is global and must be created before the spawn.
 */
#include "platform/kernel/host.h"

#include <benchmark/benchmark.h>

#include <ctime>

namespace {

SEM_ID ping, pong;
MSG_Q_ID queue;

int shell(benchmark::State& state, int (*body)(benchmark::State&), bool simulated = true)
{
    return kernel::run({.simulated = simulated}, [&] { return body(state); });
}

void echo()
{
    while (semTake(ping, WAIT_FOREVER) == OK)
        semGive(pong);
}

// Two hands of the processor a round.
void handOver(benchmark::State& state)
{
    shell(
        state,
        [](benchmark::State& rounds) {
            ping = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
            pong = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
            taskSpawn("echo", 100, 0, 10000, echo);
            for (auto _ : rounds) {
                semGive(ping);
                semTake(pong, WAIT_FOREVER);
            }
            rounds.SetItemsProcessed(2 * rounds.iterations());
            return 0;
        },
        state.range(0) == 0);
}
// The argument 0 runs in simulated time and 1 in real time, as `shell` gets the result of range(0)
// == 0.
BENCHMARK(handOver)->ArgName("realTime")->Arg(0)->Arg(1)->UseRealTime();

void takeFree(benchmark::State& state)
{
    shell(
        state,
        [](benchmark::State& rounds) {
            const SEM_ID mutex = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
            for (auto _ : rounds) {
                // No other task wants this mutex, so the take never has to wait.
                semTake(mutex, WAIT_FOREVER);
                semGive(mutex);
            }
            return 0;
        },
        state.range(0) == 0);
}
BENCHMARK(takeFree)->ArgName("realTime")->Arg(0)->Arg(1)->UseRealTime();

void receiveAll()
{
    char message[64];
    while (msgQReceive(queue, message, sizeof message, WAIT_FOREVER) != ERROR) {
    }
}

void messageHop(benchmark::State& state)
{
    shell(state, [](benchmark::State& rounds) {
        queue = msgQCreate(128, 64, MSG_Q_FIFO);
        // Priority 0 is the highest, so the receiver can run as soon as a message is there. The
        // sender doesn't wait for room in the queue of 128.
        taskSpawn("receiver", 0, 0, 10000, receiveAll);
        const char message[64] = {};
        for (auto _ : rounds)
            msgQSend(queue, message, sizeof message, NO_WAIT, MSG_PRI_NORMAL);
        return 0;
    });
}
BENCHMARK(messageHop)->UseRealTime();

void sleepLong()
{
    // At 200 ticks a second this is almost six days, so the sleepers stay asleep while the ticks
    // are measured.
    while (taskDelay(100'000'000) == OK) {
    }
}

void tickWithSleepers(benchmark::State& state)
{
    shell(state, [](benchmark::State& rounds) {
        for (int i = 0; i < 30; ++i)
            taskSpawn("sleeper", 100, 0, 10000, sleepLong);
        for (auto _ : rounds)
            taskDelay(1);
        return 0;
    });
}
BENCHMARK(tickWithSleepers)->UseRealTime();

void work(int ticks)
{
    while (taskDelay(ticks) == OK) {
    }
}

// An idle board: one task looks round at every tick, thirty a few times a second.
void idleMinute(benchmark::State& state)
{
    for (auto _ : state)
        shell(state, [](benchmark::State&) {
            taskSpawn("PActivity", 110, 0, 30000, work, 1);
            // The periods go from 200 to 490 ticks, or 1 to 2.45 seconds, which spreads the wakes
            // over different ticks.
            for (int i = 0; i < 30; ++i)
                taskSpawn("service", 150, 0, 10000, work, 200 + 10 * i);
            // 12,000 ticks are a minute of the board. In simulated time nobody waits for it, so a
            // round takes as long as the work does.
            return taskDelay(60 * 200);
        });
}
BENCHMARK(idleMinute)->Unit(benchmark::kMillisecond)->UseRealTime();

// A busy one: five tasks at every tick.
void busyMinute(benchmark::State& state)
{
    for (auto _ : state)
        shell(state, [](benchmark::State&) {
            // Each task wakes about 12,000 times, which makes some 60,000 wakes a round.
            for (int i = 0; i < 5; ++i)
                taskSpawn("busy", 110 + i, 0, 30000, work, 1);
            return taskDelay(60 * 200);
        });
}
BENCHMARK(busyMinute)->Unit(benchmark::kMillisecond)->UseRealTime();

void startAndEnd(benchmark::State& state)
{
    for (auto _ : state)
        shell(state, [](benchmark::State&) {
            for (int i = 0; i < 30; ++i)
                taskSpawn("task", 100, 0, 10000, sleepLong);
            // Lets the thirty tasks run until they sleep; otherwise the body could return before
            // they had begun.
            kernel::settle();
            return 0;
        });
}
BENCHMARK(startAndEnd)->Unit(benchmark::kMillisecond)->UseRealTime();

// The share of a core that a board without work needs in real time.
void idleBoard(benchmark::State& state)
{
    std::timespec begin{}, end{};
    for (auto _ : state) {
        // This clock counts the processor time of all threads of the process, so the start and end
        // of the kernel are included.
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &begin);
        shell(
            state,
            [](benchmark::State&) {
                taskSpawn("PActivity", 110, 0, 30000, work, 1);
                for (int i = 0; i < 30; ++i)
                    taskSpawn("service", 150, 0, 10000, work, 200 + 10 * i);
                // 200 ticks are one second of real time, so the seconds used, times 100, are the
                // percentage: 0.02 s would be 2 %.
                return taskDelay(200);
            },
            false);
        clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &end);
    }
    state.counters["percentOfCore"] = 100 * (static_cast<double>(end.tv_sec - begin.tv_sec) +
                                             1e-9 * static_cast<double>(end.tv_nsec - begin.tv_nsec));
}
// One round is enough, as it lasts a second and the counter is worked out from the last round
// alone.
BENCHMARK(idleBoard)->Iterations(1)->UseRealTime();

}  // namespace
