/*
 * Implements binary and counting semaphores and mutexes on one type. What is given goes straight
 * to the first waiter, so a task whose wait ends well has it already and doesn't try again. A
 * mutex also keeps the books of its owner: setOwner is the one place that changes the owner,
 * together with the numbers of mutexes in the tasks, and passOn moves the lent priorities along. A
 * task that ends with mutexes hands them on through returnMutexes.
 */
#include "platform/kernel/processor.h"

using kernel::fail;
using kernel::processor;
using kernel::Processor;
using kernel::Task;
using kernel::Wait;

namespace kernel {

namespace {

// Binary and counting ones hold a count up to a limit. A mutex has an owner instead, who may take it again.
struct Semaphore final : Object {
    static constexpr Type type = Type::Semaphore;

    Semaphore(int givenOptions, bool isMutex, int givenCount, int givenLimit)
        : options(givenOptions),
          mutex(isMutex),
          count(givenCount),
          limit(givenLimit),
          waiters(givenOptions & SEM_Q_PRIORITY)
    {
    }

    int options;
    bool mutex;
    int count;  // of a mutex: how often its owner has taken it
    int limit;
    Task* owner = nullptr;
    TaskList waiters;
};

SEM_ID create(int options, bool isMutex, int count, int limit)
{
    // A negative count can only come from semCCreate; the other two pass 0 or 1.
    if (processor().level > 0 || count < 0) {
        errno = processor().level > 0 ? KERNEL_AT_INTERRUPT : EINVAL;
        return nullptr;
    }
    return static_cast<SEM_ID>(processor().objects.add(std::make_unique<Semaphore>(options, isMutex, count, limit)));
}

// Counts the mutex out of the old owner and into the new one; either may be null. A new owner
// starts with a count of 1, however often the last one had taken it.
void setOwner(Semaphore& semaphore, Task* owner)
{
    const int safe = semaphore.options & SEM_DELETE_SAFE ? 1 : 0;
    if (Task* const old = std::exchange(semaphore.owner, owner)) {
        --old->mutexes;
        old->safeMutexes -= safe;
    }
    semaphore.count = owner ? 1 : 0;
    if (!owner)
        return;
    ++owner->mutexes;
    owner->safeMutexes += safe;
}

// The first waiter owns the mutex now; the others lend their priority to it instead of to the last owner.
void passOn(Semaphore& semaphore)
{
    // The mutex must have an owner here, as last is used without a test. The new owner is entered
    // before its wait ends, and the loop then sees only those that still wait.
    Processor& cpu = processor();
    Task* const last = semaphore.owner;
    Task* const next = semaphore.waiters.first();
    setOwner(semaphore, next);
    if (next) {
        cpu.endWait(*next, 0);
        for (Task* waiter = semaphore.waiters.first(); waiter; waiter = waiter->after) {
            waiter->lendsTo = next;
            cpu.raise(next, waiter->effective);
        }
    }
    // A lower number is the better priority. Only a task that runs above its own, say at 50 with
    // 100 set, has something lent that may have to go back.
    if (last->effective < last->priority)
        cpu.renew(*last);
}

// Takes without waiting, and answers false when the caller would have to wait. An owner that takes
// its mutex again brings count from 1 to 2 and then has to give it twice.
bool take(Semaphore& semaphore, Task& task)
{
    if (!semaphore.mutex) {
        if (semaphore.count == 0)
            return false;
        --semaphore.count;
        return true;
    }
    if (semaphore.owner == &task)
        ++semaphore.count;
    else if (!semaphore.owner)
        setOwner(semaphore, &task);
    else
        return false;
    return true;
}

}  // namespace

void returnMutexes(Task& task)
{
    if (task.mutexes == 0)
        return;
    Processor& cpu = processor();
    cpu.objects.forEach<Semaphore>([&](Semaphore& semaphore) {
        if (semaphore.owner != &task)
            return;
        passOn(semaphore);
        if (!cpu.stopping)
            print(2, "Task '" + task.name + "' ended with a mutex; " +
                         (semaphore.owner ? "'" + semaphore.owner->name + "' has it now\n" : "it is free now\n"));
    });
    // Only after the walk: another task that ran in between could add or delete objects, and with
    // them the places that forEach goes through.
    cpu.afterWaking();
}

}  // namespace kernel

using kernel::Semaphore;

SEM_ID semBCreate(int options, int state) { return kernel::create(options, false, state == SEM_EMPTY ? 0 : 1, 1); }
// At the limit further gives change nothing.
SEM_ID semCCreate(int options, int count) { return kernel::create(options, false, count, INT32_MAX); }
// Starts free. The limit is not used for a mutex.
SEM_ID semMCreate(int options) { return kernel::create(options, true, 0, 0); }

int semTake(SEM_ID id, int ticks)
{
    Processor& cpu = processor();
    auto* const semaphore = cpu.findToWait<Semaphore>(id, ticks);
    if (!semaphore)
        return ERROR;
    // At interrupt level self() is still the task that was running, and the mutex would become its
    // property.
    if (cpu.level > 0 && semaphore->mutex)
        return fail(KERNEL_AT_INTERRUPT);
    Task& task = cpu.self();
    if (kernel::take(*semaphore, task))
        return OK;
    if (ticks == NO_WAIT)
        return fail(KERNEL_UNAVAILABLE);
    // Null for a semaphore that is no mutex, so nothing is lent there.
    task.lendsTo = semaphore->owner;
    const int error = cpu.wait(Wait::Semaphore, id, &semaphore->waiters, ticks);
    return error ? fail(error) : OK;
}

int semGive(SEM_ID id)
{
    Processor& cpu = processor();
    auto* const semaphore = cpu.objects.find<Semaphore>(id);
    if (!semaphore)
        return fail(KERNEL_NO_OBJECT);
    if (semaphore->mutex) {
        if (cpu.level > 0)
            return fail(KERNEL_AT_INTERRUPT);
        if (semaphore->owner != &cpu.self())
            return fail(KERNEL_NOT_OWNER);
        // After two takes the first give leaves 1 and the task stays the owner; the second passes
        // the mutex on.
        if (--semaphore->count == 0)
            passOn(*semaphore);
    } else if (Task* const next = semaphore->waiters.first()) {
        // The count stays 0: the waiter gets this one directly, and nobody can take it in between.
        cpu.endWait(*next, 0);
    } else if (semaphore->count < semaphore->limit) {
        ++semaphore->count;
    }
    cpu.afterWaking();
    return OK;
}

int semDelete(SEM_ID id)
{
    Processor& cpu = processor();
    if (cpu.level > 0)
        return fail(KERNEL_AT_INTERRUPT);
    auto* const semaphore = cpu.objects.find<Semaphore>(id);
    if (!semaphore)
        return fail(KERNEL_NO_OBJECT);
    while (Task* const waiter = semaphore->waiters.first())
        cpu.endWait(*waiter, KERNEL_DELETED);
    // Otherwise the owner would go on counting a mutex that is gone.
    kernel::setOwner(*semaphore, nullptr);
    cpu.objects.remove(id);
    cpu.afterWaking();
    return OK;
}
