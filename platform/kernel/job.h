// A task that owns what it works on, so that nothing is left behind when it is ended before it has run.

#pragma once

#include "platform/kernel/kernel.h"

#include <memory>

namespace kernel {

int spawnOwner(const char* name, int priority, int stackSize, std::shared_ptr<void> job, void (*run)(void* job));

}  // namespace kernel

// Starts `job` as a task and answers its id, or ERROR. It is destroyed with the task, and with it all that it holds.
template <class Job>
int taskSpawnJob(const char* name, int priority, int stackSize, Job job)
{
    return kernel::spawnOwner(name, priority, stackSize, std::make_shared<Job>(std::move(job)),
                              [](void* own) { (*static_cast<Job*>(own))(); });
}
