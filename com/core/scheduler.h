// Jobs that run after a number of ticks, once or again and again: blinking lamps, pulses, the steps of a macro. They
// run in PActivity under the model mutex, and may start and stop jobs themselves.
//
//     scheduler->ScheduleAfter(20, &job, {this, &CGPO::endPulse});

#pragma once

#include "com/core/callback.h"

#include <vector>

using JobHandle = Arg;  // 0: no job. The number of a job that has ended is not given to another one

class CTickScheduler : public CObject {
public:
    enum FirstRun : int { AT_ONCE, AFTER_PERIOD };

    static CTickScheduler* GetInstance(int elements = 20);
    static int DeleteInstance();

    // 0, and the handle (if the caller wants one) is set; or -1, and nothing was scheduled. With 0 ticks a job runs
    // with the next tick, or in this one when a job asks for it.
    int ScheduleAfter(u32 ticks, JobHandle* handle, Callback call, Arg p1 = 0, Arg p2 = 0, Arg p3 = 0);
    int RunBlink(u32 ticks, JobHandle* handle, FirstRun first, Callback call, Arg p1 = 0, Arg p2 = 0, Arg p3 = 0);

    int StopBlink(JobHandle* handle);  // any job. 0 also when the handle is empty; -1 for a job that has ended

    void Execute(Arg, Arg, Arg);

    const char* GetName() const override { return "SCHEDULER"; }
    bool OnShowState() override;

private:
    struct Job {
        enum State : int { WAITING, RUNNING, CANCELLED };

        JobHandle handle = 0;
        u32 started = 0;
        u32 ticks = 0;
        bool isPeriodic = false;
        State state = WAITING;
        Callback call = {};
        Arg parameters[3] = {};
    };

    explicit CTickScheduler(int elements);
    int add(Job job, JobHandle* handle);
    Job* find(JobHandle handle);

    std::vector<Job> jobs;  // in the order of scheduling; removed only after the walk
    JobHandle lastHandle = 0;
    std::size_t mostJobs = 0;
};
