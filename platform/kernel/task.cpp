#include "platform/kernel/job.h"
#include "platform/kernel/processor.h"

using kernel::fail;
using kernel::Order;
using kernel::processor;
using kernel::Processor;
using kernel::Task;
using kernel::Wait;

static int spawnTask(std::unique_ptr<Task> task, const char* name, int priority, int stackSize)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    if (!task->entry || priority < 0 || priority > 255 || cpu.stopping)
        return fail(EINVAL);
    task->name = name ? name : "";
    task->priority = priority;
    task->stackSize = std::max(stackSize, 0);
    return cpu.spawn(std::move(task));
}

int kernel::spawn(const char* name, int priority, int stackSize, FUNCPTR entry, Caller caller, const Arg* arguments)
{
    auto task = std::make_unique<Task>();
    task->entry = entry;
    task->caller = caller;
    std::copy_n(arguments, mostArguments, task->arguments.begin());
    return spawnTask(std::move(task), name, priority, stackSize);
}

int kernel::spawnOwner(const char* name, int priority, int stackSize, std::shared_ptr<void> job, void (*run)(void*))
{
    auto task = std::make_unique<Task>();
    task->entry = reinterpret_cast<FUNCPTR>(run);
    task->caller = &callAs<void, void*>;
    task->arguments[0] = reinterpret_cast<Arg>(job.get());
    task->job = std::move(job);
    return spawnTask(std::move(task), name, priority, stackSize);
}

int taskDelay(int ticks)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    if (ticks > 0) {
        cpu.checkOrder();  // and no late tick before the wait has begun: a loop of taskDelay(1) sees each
        cpu.wait(Wait::Delay, nullptr, nullptr, ticks);
    } else {
        cpu.beforeWaiting(WAIT_FOREVER);
        cpu.giveTurn();
    }
    return OK;
}

int taskIdVerify(int task) { return processor().find(task) ? OK : ERROR; }

int taskNameToId(const char* name)
{
    Processor& cpu = processor();
    for (const auto& [id, task] : cpu.tasks)
        if (name && task->name == name && task->host == cpu.currentHost() && task->wait != Wait::Dead)
            return id;
    return fail(KERNEL_NO_OBJECT);
}

const char* taskName(int task)
{
    const Task* const found = processor().find(task);
    return found ? found->name.c_str() : "";
}

// The task that a call changes; null: there is none, or the caller is an interrupt.
static Task* reach(Processor& cpu, int task)
{
    if (cpu.level == 0)
        return cpu.find(task);
    fail(KERNEL_AT_INTERRUPT);
    return nullptr;
}

int taskPrioritySet(int task, int priority)
{
    Processor& cpu = processor();
    Task* const found = reach(cpu, task);
    if (!found)
        return ERROR;
    if (priority < 0 || priority > 255)
        return fail(EINVAL);
    found->priority = priority;
    cpu.renew(*found);
    cpu.afterWaking();
    return OK;
}

int taskPriorityGet(int task, int* priority)
{
    const Task* const found = processor().find(task);
    if (!found)
        return ERROR;
    *priority = found->priority;
    return OK;
}

int taskDelete(int task)
{
    Processor& cpu = processor();
    Task* target = reach(cpu, task);
    if (!target)
        return ERROR;
    if (target == &cpu.self()) {
        cpu.obey(Order::End);
        return OK;
    }
    cpu.beforeWaiting(WAIT_FOREVER);
    target = cpu.find(task);  // it may have ended meanwhile
    if (!target)
        return OK;
    cpu.command(*target, Order::End);
    cpu.self().lendsTo = target;
    cpu.wait(Wait::End, target, &target->heirs, WAIT_FOREVER);
    return OK;
}

int taskRestart(int task)
{
    Processor& cpu = processor();
    Task* const target = reach(cpu, task);
    if (!target)
        return ERROR;
    if (target == &cpu.self()) {
        cpu.obey(Order::Restart);
        return OK;
    }
    cpu.command(*target, Order::Restart);
    cpu.afterWaking();
    return OK;
}

int taskSuspend(int task)
{
    Processor& cpu = processor();
    Task* const target = reach(cpu, task);
    if (!target)
        return ERROR;
    if (target == &cpu.self())
        cpu.beforeWaiting(WAIT_FOREVER);
    cpu.suspend(*target);
    return OK;
}

int taskResume(int task)
{
    Processor& cpu = processor();
    Task* const target = reach(cpu, task);
    if (!target)
        return ERROR;
    cpu.resume(*target);
    return OK;
}

TaskKeep::TaskKeep() { ++processor().self().keeps; }
TaskKeep::~TaskKeep() { --processor().self().keeps; }

int taskHostGet() { return processor().currentHost(); }
void taskHostSet(int host) { processor().currentHost() = host; }

void taskLock() { ++processor().self().taskLocks; }

void taskUnlock()
{
    Processor& cpu = processor();
    if (cpu.self().taskLocks > 0 && --cpu.self().taskLocks == 0)
        cpu.afterWaking();
}

int intLock() { return processor().self().intLocks++; }

void intUnlock(int key)
{
    Processor& cpu = processor();
    cpu.self().intLocks = key;
    if (key == 0)
        cpu.afterWaking();
}
