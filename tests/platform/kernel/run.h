#pragma once

#include "platform/kernel/host.h"
#include "platform/kernel/job.h"

#include <functional>
#include <string>

// A run in simulated time whose first task is `body`.
inline int simulate(const std::function<void()>& body)
{
    return kernel::run({.simulated = true, .patienceMs = 10000}, [&] {
        body();
        return 0;
    });
}

// Since the run began.
inline s64 ticksPassed() { return kernel::now() / 5'000'000; }

// A task from a function object.
inline int start(const char* name, int priority, std::function<void()> body)
{
    return taskSpawnJob(name, priority, 10000, std::move(body));
}

// Adds a letter to a trace when it is destroyed.
struct Mark {
    ~Mark() { trace += letter; }
    std::string& trace;
    char letter;
};
