#pragma once

// What joins the kernel to the host, for `platform/`, the program, the peers and tests.
//
// Host threads (window, console, sockets, serial ports) are no tasks. They hand their news over with
// kernel::interrupt, and the kernel lets it in between two tasks. They make no other kernel call but kernel::stop.

#include "platform/kernel/kernel.h"

#include <chrono>
#include <functional>
#include <string>
#include <string_view>
#include <thread>

namespace kernel {

struct Setup {
    bool simulated = false;  // time stands still while a task can run, and jumps when all wait
    int clockRate = 200;     // ticks per second
    int patienceMs = 30000;  // simulated: host time without any news after which the run ends with ERROR
};

// Runs `first` as the task "tShell" (priority 1) and answers its result. All other tasks are then ended, the newest
// first. Objects made and tasks spawned before belong to the run and start with it.
int run(const Setup& setup, std::function<int()> first);

// Ends the run from any task, handler or host thread; `run` answers `result`. Doesn't return to a task.
void stop(int result);

// Lets `handler` in at interrupt level, now or with the n-th tick. What may be called there: semGive of a binary or
// counting semaphore, semTake, msgQReceive and msgQSend with NO_WAIT, eventSend, wdStart, wdCancel, logMsg, and all
// calls that never change hands.
void interrupt(std::function<void()> handler, int ticks = 0);

bool atInterrupt();
bool simulated();

// The next runs begin as if the board had been up for so many ticks.
void startAt(s64 ticksUp);

// Starts a thread that is no task. It may run on all cores, while tasks keep to one.
std::thread hostThread(std::function<void()> body);

// The caller gives the processor back while one lives.
class HostWork {
public:
    HostWork();
    ~HostWork();
    HostWork(const HostWork&) = delete;
    HostWork& operator=(const HostWork&) = delete;

private:
    bool away;
};

// For host calls that take time but end by themselves: in real time other tasks run meanwhile. `call` touches nothing
// but its own arguments and buffers. In simulated time, under taskLock and under intLock it keeps the processor.
template <class F>
auto hostCall(F&& call)
{
    HostWork work;
    return call();
}

// Returns when all other tasks wait; in simulated time no tick passes.
void settle();

s64 now();  // nanoseconds since the start of the run, real or simulated

// Whole ticks, rounded down, but at least 1 when the time is not 0.
int ticksOf(std::chrono::microseconds time);

// How the kernel reaches files and console, entered by `platform/io`.
struct Services {
    void (*print)(int stream, std::string_view text) = nullptr;  // stream 1 output, 2 errors
    void (*log)(std::string_view text) = nullptr;                // where logMsg goes
    std::string (*hostPath)(const char* path) = nullptr;         // of a board path
};
void serve(const Services& services);

}  // namespace kernel
