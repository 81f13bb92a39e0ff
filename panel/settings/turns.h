// Long jobs that messages ask for, such as to save an application. Each runs in a task of its own, one after the other.

#pragma once

#include "platform/kernel/job.h"

class Turns {
public:
    // False when it can't begin, or when more are waiting than anybody needs.
    template <class Job>
    bool start(const char* name, int priority, int stackSize, Job job) const
    {
        constexpr long MOST = 4;
        if (mutex.use_count() > MOST)
            return false;
        const auto inTurn = [mutex = mutex, job = std::move(job)] {
            const Turn turn(mutex.get());
            job();
        };
        return taskSpawnJob(name, priority, stackSize, inTurn) != ERROR;
    }

private:
    struct Turn {
        explicit Turn(SEM_ID newMutex) : mutex(newMutex) { semTake(mutex, WAIT_FOREVER); }
        ~Turn() { semGive(mutex); }
        Turn(const Turn&) = delete;
        Turn& operator=(const Turn&) = delete;
        const SEM_ID mutex;
    };

    // Every job holds it, from when it is asked for until it is done.
    const std::shared_ptr<KernelSemaphore> mutex{semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE), semDelete};
};
