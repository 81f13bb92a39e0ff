#include "com/core/scheduler.h"

#include "com/core/event_manager.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"

static CTickScheduler* instance = nullptr;
static u32 vTicks = 0;  // counted by the clock, whether PActivity keeps up or not

static void TickForScheduler(Arg) { ++vTicks; }

CTickScheduler* CTickScheduler::GetInstance(int elements)
{
    if (instance != nullptr)
        return instance;
    instance = new CTickScheduler(elements);
    CEventManager::GetInstance()->CallByEvent(EV_TICK, {instance, &CTickScheduler::Execute});
    sysClkUserConnect(TickForScheduler, 0);
    return instance;
}

int CTickScheduler::DeleteInstance()
{
    if (instance == nullptr) {
        SYSTEM_ERROR("Instance does not exist");
        return ERROR;
    }
    CEventManager::GetInstance()->DeleteFunction(EV_TICK, {instance, &CTickScheduler::Execute});
    sysClkConnect(usrClock, 0);
    delete std::exchange(instance, nullptr);
    return OK;
}

CTickScheduler::CTickScheduler(int elements)
{
    SetDebug(0xFFFC);
    jobs.reserve(static_cast<std::size_t>(elements));
}

// --- jobs --------------------------------------------------------------------------------------------------------

int CTickScheduler::ScheduleAfter(u32 ticks, JobHandle* handle, Callback call, Arg p1, Arg p2, Arg p3)
{
    return add({.started = vTicks, .ticks = ticks, .call = call, .parameters = {p1, p2, p3}}, handle);
}

int CTickScheduler::RunBlink(u32 ticks, JobHandle* handle, FirstRun first, Callback call, Arg p1, Arg p2, Arg p3)
{
    const u32 started = first == AT_ONCE ? vTicks - ticks : vTicks;
    return add({.started = started, .ticks = ticks, .isPeriodic = true, .call = call, .parameters = {p1, p2, p3}},
               handle);
}

int CTickScheduler::add(Job job, JobHandle* handle)
{
    if (!asserted(static_cast<bool>(job.call), "func != NULL"))
        return ERROR;
    job.handle = ++lastHandle;
    traceFrom(3, "\n%#x:%s:", vTicks, "GetFree");
    traceFrom(2, "\n%#x:%s: p=%#lx ticks=%#x", vTicks, job.isPeriodic ? "RunBlink" : "ScheduleAfter", job.handle,
              job.ticks);
    jobs.push_back(job);
    mostJobs = std::max(mostJobs, jobs.size());
    if (handle)
        *handle = job.handle;
    return OK;
}

CTickScheduler::Job* CTickScheduler::find(JobHandle handle)
{
    for (Job& job : jobs)
        if (job.handle == handle && job.state != Job::CANCELLED)
            return &job;
    return nullptr;
}

int CTickScheduler::StopBlink(JobHandle* handle)
{
    if (!asserted(handle, "jobId != NULL"))
        return ERROR;
    if (*handle == 0)
        return OK;
    Job* job = find(*handle);
    if (!job)
        return ERROR;
    job->state = Job::CANCELLED;
    traceFrom(1, "\n%#x:%s: CANCEL p=%#lx", vTicks, "StopBlink", *handle);
    *handle = 0;
    return OK;
}

// Walks by position: a job may add others, which moves the list, and stop any, which only marks them.
void CTickScheduler::Execute(Arg, Arg, Arg)
{
    for (std::size_t position = 0; position < jobs.size(); ++position) {
        if (jobs[position].state == Job::CANCELLED || vTicks - jobs[position].started < jobs[position].ticks)
            continue;
        jobs[position].state = Job::RUNNING;
        const Job running = jobs[position];
        traceFrom(1, "\n%#x:%s: EXEC p=%#lx at=%#x now=%#x tsb=%#x ticks=%#x", vTicks, "Execute", running.handle,
                  running.started, vTicks, 0u, running.ticks);
        running.call(running.parameters[0], running.parameters[1], running.parameters[2]);

        Job& job = jobs[position];
        if (job.state == Job::CANCELLED || !job.isPeriodic) {
            job.state = Job::CANCELLED;
            continue;
        }
        job.state = Job::WAITING;
        job.started += job.ticks;  // a late job keeps its phase
    }
    std::erase_if(jobs, [this](const Job& job) {
        if (job.state == Job::CANCELLED)
            traceFrom(3, "\n%#x:%s:", vTicks, "ReturnToFree");
        return job.state == Job::CANCELLED;
    });
}

bool CTickScheduler::OnShowState()
{
    io::printf("\n%s %s compiled %s %s\n", GetName(), "V1.0", __DATE__, __TIME__);
    io::printf("Allocated: %d. Scheduled: %d. MaxScheduled: %d\n", static_cast<int>(jobs.capacity()),
               static_cast<int>(jobs.size()), static_cast<int>(mostJobs));
    io::printf("OutofResourcesCounter: %d. OutofResources : %d. deleting %d\n", 0, 0, 0);
    io::printf("now = %#lx. vTicks = %#lx\n", 0ul, static_cast<unsigned long>(vTicks));
    io::printf("Job List:\nNo. %8s %8s P E T\n", "started", "ticks");
    int number = 0;
    for (const Job& job : jobs) {
        io::printf("%2d. %8x %8x %1d %1d ", number++, job.started, job.ticks, job.isPeriodic, job.state);
        io::printf("F %10s p1=%8x p2=%8x p3=%8x func=%016lx\n",
                   job.call.target() ? job.call.target()->GetName() : "Classless",
                   static_cast<unsigned>(job.parameters[0]), static_cast<unsigned>(job.parameters[1]),
                   static_cast<unsigned>(job.parameters[2]), job.call.address());
    }
    io::printf("counted %d Elements.\n", static_cast<int>(jobs.capacity()));
    return true;
}
