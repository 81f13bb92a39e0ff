/*
 * Keeps the time that was last set and a fixed pool of one-shot timers built on VxWorks watchdogs.
 * A timer is acquired, started, perhaps stopped, and released by its id; when it runs out, expire
 * calls the stored callback. The task that TsmStart spawns only raises the ready flag and does not
 * drive the timers.
 */
#include "frameworkStep2/clock.h"

#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"

#include <algorithm>

u8 Tsm_is_ready_ = 0;

namespace {

struct Timer {
    WDOG_ID watchdog = nullptr;  // null: free
    u32 ticks = 0;
    int (*callback)(int) = nullptr;
    int argument = 0;
};

constexpr u32 TIMERS = 31;
Timer timers[TIMERS];
TsmTime systemTime{0, TsmTime::EVEN};
s8 globalClkRate = 0;

// An id is the index plus one, so timers[0] has id 1, timers[30] has id 31, and 0 can mean no
// timer. The id of a free entry is refused as well.
Timer* find(u32 id) { return id >= 1 && id <= TIMERS && timers[id - 1].watchdog ? &timers[id - 1] : nullptr; }

int expire(Arg timer)
{
    const Timer& expired = *reinterpret_cast<Timer*>(timer);
    return expired.callback(expired.argument);
}

RetVal start(Timer& timer, u32 ticks)
{
    // The watchdog gets the address of the entry, which stays good because the pool is a static
    // array.
    return wdStart(timer.watchdog, int(ticks), expire, reinterpret_cast<Arg>(&timer)) == OK ? RV_OK : RV_FAILED;
}

void TsmMain()
{
    Tsm_is_ready_ = 1;
    stayForever();
}

}  // namespace

TsmTime& TsmGetCurrSysTime() { return systemTime; }
u32 TsmGetCurrSysFrameTime() { return systemTime.GetFrames(); }

RetVal TsmSetSysClock(const TsmTime& time)
{
    systemTime = time;
    return RV_OK;
}

void SetClkRate(s8 rate) { globalClkRate = rate; }
s8 GetClkRate() { return globalClkRate; }

u32 TsmAcquireWdogTimer(u32 ticks, int (*callback)(int), int argument)
{
    Timer* const free = std::ranges::find(timers, nullptr, &Timer::watchdog);
    if (!callback || free == std::end(timers))
        return 0;
    *free = {wdCreate(), ticks, callback, argument};
    // If wdCreate gave null, the entry still counts as free and the caller gets 0.
    return free->watchdog ? u32(free - timers) + 1 : 0;
}

RetVal TsmStartWdogTimer(u32 id)
{
    Timer* const timer = find(id);
    return timer ? start(*timer, timer->ticks) : RV_BAD_PARAM;
}

RetVal TsmStartWdogTimer(u32 id, u32 ticks)
{
    Timer* const timer = find(id);
    // These ticks hold for this start only; the stored ones stay as they were for the overload
    // without ticks.
    return timer ? start(*timer, ticks) : RV_BAD_PARAM;
}

RetVal TsmStopWdogTimer(u32 id)
{
    const Timer* const timer = find(id);
    return !timer ? RV_BAD_PARAM : wdCancel(timer->watchdog) == OK ? RV_OK : RV_FAILED;
}

RetVal TsmReleaseWdogTimer(u32 id)
{
    Timer* const timer = find(id);
    if (!timer)
        return RV_BAD_PARAM;
    // If the watchdog cannot be deleted, the entry is kept and its id remains valid.
    if (wdDelete(timer->watchdog) != OK)
        return RV_FAILED;
    *timer = {};
    return RV_OK;
}

RetVal TsmWdogTimerExpired(u32 id)
{
    DebugReport();
    if (id == 0)
        return RV_FAILED;
    // Calls the callback directly and leaves the watchdog as it is, so a running timer still
    // expires later.
    if (const Timer* const timer = find(id))
        timer->callback(timer->argument);
    return RV_OK;
}

int TsmStart()
{
    globalClkRate = 0;
    const int task = taskSpawn("tTsm", 10, 0, 10000, TsmMain);
    if (task == ERROR)
        io::printf("\ntaskspawn of Tsm task failed\n");
    return task;
}
