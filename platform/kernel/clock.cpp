// Events, one-shot timers and the tick.

#include "platform/kernel/processor.h"

using kernel::fail;
using kernel::processor;
using kernel::Processor;
using kernel::Task;
using kernel::Wait;

// --- events -------------------------------------------------------------------------------------------------------

namespace {

bool collectEvents(Task& task)
{
    const u32 found = task.events & task.wanted;
    if (found == 0 || (task.wantsAll && found != task.wanted))
        return false;
    task.events &= ~found;
    task.wanted = found;
    return true;
}

}  // namespace

int eventSend(int id, u32 events)
{
    Processor& cpu = processor();
    Task* const task = cpu.find(id);
    if (!task)
        return ERROR;
    task->events |= events;
    if (task->wait == Wait::Events && collectEvents(*task))
        cpu.endWait(*task, 0);
    cpu.afterWaking();
    return OK;
}

int eventReceive(u32 wanted, int any, int ticks, u32* received)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    cpu.beforeWaiting(ticks);
    Task& task = cpu.self();
    task.wanted = wanted;
    task.wantsAll = any == EVENTS_ALL;
    if (!collectEvents(task)) {
        const int error = ticks == NO_WAIT ? KERNEL_UNAVAILABLE : cpu.wait(Wait::Events, nullptr, nullptr, ticks);
        if (error)
            return fail(error);
    }
    if (received)
        *received = task.wanted;
    return OK;
}

// --- timers -------------------------------------------------------------------------------------------------------

namespace {

struct Watchdog final : kernel::Object, kernel::Timer {
    static constexpr kernel::Type type = kernel::Type::Timer;
    ~Watchdog() override { processor().cancel(*this); }
    void expire() override
    {
        processor().atInterruptLevel(host, [this] { routine(argument); });
    }
    int (*routine)(Arg) = nullptr;
    Arg argument = 0;
};

}  // namespace

WDOG_ID wdCreate()
{
    Processor& cpu = processor();
    if (cpu.level > 0) {
        errno = KERNEL_AT_INTERRUPT;
        return nullptr;
    }
    return static_cast<WDOG_ID>(cpu.objects.add(std::make_unique<Watchdog>()));
}

int wdDelete(WDOG_ID id)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    if (!cpu.objects.find<Watchdog>(id))
        return fail(KERNEL_NO_OBJECT);
    cpu.objects.remove(id);
    return OK;
}

int wdStart(WDOG_ID id, int ticks, int (*routine)(Arg), Arg argument)
{
    Processor& cpu = processor();
    auto* const timer = cpu.objects.find<Watchdog>(id);
    if (!timer || !routine)
        return fail(timer ? EINVAL : KERNEL_NO_OBJECT);
    timer->routine = routine;
    timer->argument = argument;
    timer->host = cpu.currentHost();
    cpu.start(*timer, ticks);
    return OK;
}

int wdCancel(WDOG_ID id)
{
    Processor& cpu = processor();
    auto* const timer = cpu.objects.find<Watchdog>(id);
    if (!timer)
        return fail(KERNEL_NO_OBJECT);
    cpu.cancel(*timer);
    return OK;
}

// --- the tick -----------------------------------------------------------------------------------------------------

s64 ticksUp() { return static_cast<s64>(processor().ticks); }

s64 ticksSince(s64 moment) { return std::max<s64>(ticksUp() - moment, 0); }

u32 tickGet()
{
    const Processor& cpu = processor();
    return static_cast<u32>(cpu.ticks) + cpu.tickOffset;
}

void tickSet(u32 ticks)
{
    Processor& cpu = processor();
    cpu.tickOffset = ticks - static_cast<u32>(cpu.ticks);
}

int sysClkRateGet() { return kernel::processorForAll().rate; }

int sysClkRateSet(int rate)
{
    if (rate < 1 || rate > 1000)
        return fail(EINVAL);
    processor().setRate(rate);
    return OK;
}

int sysClkUserConnect(void (*routine)(Arg), Arg argument)
{
    Processor& cpu = processor();
    cpu.clockRoutine = routine == usrClock ? nullptr : routine;
    cpu.clockArgument = argument;
    return OK;
}

int sysClkConnect(void (*routine)(Arg), Arg argument) { return sysClkUserConnect(routine, argument); }

void usrClock(Arg) {}
