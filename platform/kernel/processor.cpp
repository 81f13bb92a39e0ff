#include "platform/kernel/processor.h"

#include <cstdlib>
#include <exception>
#include <unistd.h>

namespace kernel {

namespace {

constexpr s64 second = 1'000'000'000;
constexpr int obeysOrder = -1;  // outcome of a wait that an order has ended

// The task of this thread; null in host threads, the keeper in the thread of kernel::run.
[[gnu::tls_model("initial-exec")]] thread_local Task* own = nullptr;

struct TimedHandler final : Timer {
    explicit TimedHandler(std::function<void()> function) : handler(std::move(function)) {}
    void expire() override
    {
        processor().atInterruptLevel(host, handler);
        delete this;
    }
    void drop() override { delete this; }
    std::function<void()> handler;
};

}  // namespace

// Made in the first call of any static constructor, and never destroyed: static destructors may still give semaphores.
Processor& processorForAll()
{
    static Processor* const one = new Processor;
    return *one;
}

Processor& processor()
{
    Processor& one = processorForAll();
    if (one.active && !one.isHeldByCaller()) [[unlikely]] {
        static std::atomic<bool> reported{false};
        if (!reported.exchange(true))
            print(2, "kernel: called by a thread without the processor; host threads use kernel::interrupt\n");
        if (one.simulated)
            std::abort();
    }
    return one;
}

Processor::Processor() { running = &keeper; }

bool Processor::isHeldByCaller() const { return own == running.load(std::memory_order_relaxed); }

int fail(int error)
{
    errno = error;
    return ERROR;
}

// --- lists --------------------------------------------------------------------------------------------------------

void TaskList::insertBefore(Task* place, Task& task)
{
    task.list = this;
    task.after = place;
    task.before = place ? place->before : tail;
    (task.before ? task.before->after : head) = &task;
    (place ? place->before : tail) = &task;
}

void TaskList::add(Task& task)
{
    Task* last = tail;
    while (sorted && last && last->effective > task.effective)
        last = last->before;
    insertBefore(last ? last->after : head, task);
}

void TaskList::addFirst(Task& task)
{
    Task* place = head;
    while (sorted && place && place->effective < task.effective)
        place = place->after;
    insertBefore(place, task);
}

void TaskList::remove(Task& task)
{
    (task.before ? task.before->after : head) = task.after;
    (task.after ? task.after->before : tail) = task.before;
    task.before = task.after = nullptr;
    task.list = nullptr;
}

void TaskList::reposition(Task& task, bool first)
{
    if (!sorted)
        return;
    remove(task);
    first ? addFirst(task) : add(task);
}

void* Objects::addAs(Type type, std::unique_ptr<Object> object)
{
    std::uintptr_t place = places.size();
    if (!freePlaces.empty()) {
        place = freePlaces.back();
        freePlaces.pop_back();
    } else if (place >> placeBits) {
        return nullptr;
    } else {
        places.emplace_back();
    }
    const std::uintptr_t handle = ++serial << placeBits | place;
    places[place] = {handle, type, std::move(object)};
    return reinterpret_cast<void*>(handle);
}

const Objects::Place* Objects::placeOf(const void* handle) const
{
    const auto number = reinterpret_cast<std::uintptr_t>(handle);
    const std::uintptr_t place = number & ((1u << placeBits) - 1);
    return number && place < places.size() && places[place].handle == number ? &places[place] : nullptr;
}

void Objects::remove(const void* handle)
{
    if (const Place* found = placeOf(handle)) {
        const auto place = static_cast<std::uintptr_t>(found - places.data());
        places[place] = {};
        freePlaces.push_back(place);
    }
}

// --- who runs -----------------------------------------------------------------------------------------------------

bool Processor::mayRun(const Task& task) const
{
    return task.wait == Wait::None && !task.suspended && (!stopping || task.condemned);
}

bool Processor::mustObey(const Task& task) const
{
    return task.order != Order::None && task.keeps == 0 && (stopping || task.safeMutexes == 0);
}

void Processor::makeReady(Task& task)
{
    if (mayRun(task) && !task.list)
        ready.add(task);
}

// At the end of a run a task that isn't condemned yet stands still, whatever it has locked.
bool Processor::mustChange() const { return ready.first() != &self() && (stopping || !isLocked()); }

void Processor::hand(Task& next)
{
    running.store(&next, std::memory_order_relaxed);
    next.signal.set();
}

void Processor::change(Task& next)
{
    Task& caller = self();
    if (&next == &caller)
        return;
    hand(next);
    caller.signal.wait();
}

void Processor::afterWaking()
{
    if (level > 0 || !active || &self() == &keeper)
        return;
    if (self().intLocks == 0)
        letIn();
    if (mustChange())
        change(best());
}

void Processor::beforeWaiting(int waitTicks)
{
    afterWaking();
    if (waitTicks != NO_WAIT)
        checkOrder();
}

void Processor::checkOrder() const
{
    if (mustObey(self()) && std::uncaught_exceptions() == 0)
        throw Unwind{};
}

int Processor::wait(Wait kind, const void* object, TaskList* waiters, int waitTicks)
{
    Task& task = self();
    if (!active || (stopping && kind != Wait::End))
        return active ? KERNEL_DELETED : KERNEL_UNAVAILABLE;
    ready.remove(task);
    task.wait = kind;
    task.object = object;
    task.outcome = 0;
    if (waiters)
        waiters->add(task);
    if (waitTicks > 0)
        start(task, waitTicks);
    raise(task.lendsTo, task.effective);
    change(choose());
    if (task.outcome == obeysOrder || stopping)
        checkOrder();
    return task.outcome == obeysOrder ? KERNEL_DELETED : task.outcome;
}

void Processor::endWait(Task& task, int outcome)
{
    if (task.list)
        task.list->remove(task);
    cancel(task);
    Task* const owner = std::exchange(task.lendsTo, nullptr);
    task.wait = Wait::None;
    task.object = nullptr;
    task.outcome = outcome;
    makeReady(task);
    if (owner && owner->effective < owner->priority)
        renew(*owner);
}

void Task::expire() { processor().endWait(*this, wait == Wait::Delay ? 0 : KERNEL_TIMEOUT); }

void Processor::giveTurn()
{
    if (!active || isLocked() || stopping)
        return;
    ready.remove(self());
    ready.add(self());
    change(best());
    if (stopping)
        checkOrder();
}

void Processor::settle()
{
    beforeWaiting(WAIT_FOREVER);
    wait(Wait::Others, nullptr, &settlers, WAIT_FOREVER);
}

// Inside a destructor that is already part of its end the task just goes on.
void Processor::obey(Order order)
{
    self().order = std::max(self().order, order);
    if (std::uncaught_exceptions() == 0)
        throw Unwind{};
}

void Processor::halt()
{
    change(best());
    throw Unwind{};
}

// The next task to run. Does what is to be done while there is none; answers the keeper at the end of a run.
Task& Processor::choose()
{
    for (;;) {
        letIn();
        if (ready.first() || stopping)
            return best();
        if (hasNews.load(std::memory_order_acquire))
            continue;
        if (Task* settler = settlers.first())
            endWait(*settler, 0);
        else
            idle();
    }
}

void Processor::idle()
{
    s64 deadline = Signal::never;
    if (!timers.empty() || clockRoutine) {
        const u64 next = clockRoutine ? ticks + 1 : (*timers.begin())->due;
        if (simulated) {
            ticks = next - 1;
            return tick();
        }
        deadline = started + timeOf(next);
    }
    if (&self() == &keeper)
        watch(newsSignal, deadline);
    else
        newsSignal.waitUntil(deadline);
}

// --- priorities ---------------------------------------------------------------------------------------------------

void Processor::place(Task& task, int effective)
{
    task.effective = effective;
    if (task.list)
        task.list->reposition(task, &task == &self());
}

void Processor::raise(Task* task, int priority)
{
    for (; task && priority < task->effective; task = task->lendsTo)
        place(*task, priority);
}

void Processor::renew(Task& task)
{
    int effective = task.priority;
    for (const auto& [id, other] : tasks)
        if (other->lendsTo == &task)
            effective = std::min(effective, other->effective);
    if (effective == task.effective)
        return;
    place(task, effective);
    if (task.lendsTo)
        renew(*task.lendsTo);
}

// --- orders -------------------------------------------------------------------------------------------------------

void Processor::command(Task& task, Order order)
{
    task.order = stopping ? Order::End : std::max(task.order, order);  // nobody begins anew when the run ends
    task.condemned = stopping;
    task.suspended = false;
    if (task.wait == Wait::None)
        makeReady(task);
    else if (task.wait == Wait::Host)
        return;
    else if (mustObey(task))
        endWait(task, obeysOrder);
    else if (stopping && task.wait == Wait::End)
        command(*task.lendsTo, Order::End);
    else if (stopping)
        endWait(task, KERNEL_DELETED);
}

void Processor::suspend(Task& task)
{
    task.suspended = true;
    if (task.list == &ready)
        ready.remove(task);
    if (&task != &self())
        return;
    change(choose());
    checkOrder();
}

void Processor::resume(Task& task)
{
    task.suspended = false;
    makeReady(task);
    afterWaking();
}

Task* Processor::find(int id)
{
    if (id == 0 && level == 0 && active)
        return &self();
    const auto found = tasks.find(id);
    if (found != tasks.end())
        return found->second.get();
    errno = KERNEL_NO_OBJECT;
    return nullptr;
}

// --- the life of a task -------------------------------------------------------------------------------------------

// The first thread-local object of a task's thread and so the last to go: nothing of the task runs beside the next one.
struct Leaver {
    Task* task = nullptr;
    ~Leaver() { processorForAll().leave(*task); }
};

void* Processor::begin(void* argument)
{
    static thread_local Leaver leaver;
    Task& task = *static_cast<Task*>(argument);
    leaver.task = own = &task;
    task.stackTop = reinterpret_cast<std::uintptr_t>(__builtin_frame_address(0));
    pthread_setname_np(pthread_self(), task.name.substr(0, 15).c_str());
    task.signal.wait();
    if (task.bornOutside)
        chooseCore();
    processorForAll().live(task);
    return nullptr;
}

bool Processor::startThread(Task& task)
{
    // The sizes asked for suit a smaller processor: real frames are several times as large, those of sanitizers more,
    // and thread-local objects lie there too. Untouched pages cost nothing.
    constexpr std::size_t page = 4096;
    const std::size_t size = (1024 * 1024 + 16 * static_cast<std::size_t>(task.stackSize)) / page * page;
    pthread_attr_t attributes;
    pthread_attr_init(&attributes);
    pthread_attr_setstacksize(&attributes, size);
    task.bornOutside = &self() == &keeper;
    const int error = pthread_create(&task.thread, &attributes, &begin, &task);
    pthread_attr_destroy(&attributes);
    return error == 0;
}

int Processor::spawn(std::unique_ptr<Task> newTask)
{
    if (!isLocked())  // a module that is being loaded holds locks of the host that an ending thread may need
        joinFinished();
    const int id = ++lastId;
    Task& task = *newTask;
    task.id = id;
    task.effective = task.priority;
    task.host = currentHost();
    if (active && !startThread(task))
        return fail(EAGAIN);
    tasks.emplace(id, std::move(newTask));
    makeReady(task);
    afterWaking();
    return id;
}

void Processor::live(Task& task)
{
    do {
        std::string fault;
        bool failed = true;
        if (task.order != Order::End) {
            task.order = Order::None;
            try {
                task.caller(task.entry, task.arguments.data());
                failed = false;
            } catch (const Unwind&) {
                failed = false;
            } catch (const std::exception& exception) {
                fault = exception.what();
            } catch (...) {
                fault = "unknown exception";
            }
            if (failed) {
                print(2, "Task '" + task.name + "' died: " + fault + "\n");
                task.taskLocks = task.intLocks = 0;
                returnMutexes(task);
                try {
                    wait(Wait::Dead, nullptr, nullptr, WAIT_FOREVER);
                } catch (const Unwind&) {
                }
            }
        }
        task.taskLocks = task.intLocks = 0;
    } while (task.order == Order::Restart);
    ++task.keeps;  // nothing may leave the destructors of its job and of thread-local objects
    task.job.reset();
    returnMutexes(task);
}

void Processor::leave(Task& task)
{
    const auto entry = tasks.find(task.id);
    finished.push_back(std::move(entry->second));
    tasks.erase(entry);
    if (task.list)
        task.list->remove(task);
    while (Task* heir = task.heirs.first())
        endWait(*heir, 0);
    progress.fetch_add(1, std::memory_order_relaxed);
    hand(best());
}

void Processor::joinFinished()
{
    for (const auto& task : std::exchange(finished, {}))
        pthread_join(task->thread, nullptr);
}

// --- time ---------------------------------------------------------------------------------------------------------

void Processor::start(Timer& timer, int waitTicks)
{
    cancel(timer);
    timer.due = ticks + static_cast<u64>(std::max(waitTicks, 1));
    timer.order = ++timerOrder | (timer.isWait ? u64{1} << 63 : 0);
    timers.insert(&timer);
}

void Processor::cancel(Timer& timer)
{
    if (timer.due == 0)
        return;
    timers.erase(&timer);
    timer.due = 0;
}

void Processor::tick()
{
    ++ticks;
    progress.fetch_add(1, std::memory_order_relaxed);
    if (clockRoutine)
        atInterruptLevel(0, [this] { clockRoutine(clockArgument); });
    while (!timers.empty() && (*timers.begin())->due <= ticks) {
        Timer& timer = **timers.begin();
        timers.erase(timers.begin());
        timer.due = 0;
        timer.expire();
    }
}

void Processor::setRate(int ticksPerSecond)
{
    anchorTime = timeOf(ticks);
    anchorTick = ticks;
    rate = ticksPerSecond;
}

s64 Processor::timeOf(u64 tick) const
{
    const auto passed = static_cast<s64>(tick - anchorTick);
    return anchorTime + passed / rate * second + (passed % rate * second + rate - 1) / rate;
}

u64 Processor::ticksDue() const
{
    const s64 passed = monotonic() - started - anchorTime;
    return anchorTick + static_cast<u64>(passed / second * rate + passed % second * rate / second);
}

void Processor::letIn()
{
    if (hasNews.load(std::memory_order_acquire))
        letInNews();
    if (!simulated && !stopping)
        letInTicks();
}

// Late ticks come one after the other. One that wakes the task to run next holds up the rest, so that a better task
// sees each of them.
void Processor::letInTicks()
{
    const u64 due = ticksDue();
    const Task* const next = ready.first();
    while (ticks < due && ready.first() == next && !stopping) {
        if (!clockRoutine)
            ticks = std::min(due, timers.empty() ? due : (*timers.begin())->due) - 1;
        tick();
    }
}

void Processor::post(std::function<void()> handler, int waitTicks, int host)
{
    {
        const std::lock_guard lock(newsMutex);
        news.push_back({std::move(handler), waitTicks, host, nullptr});
        hasNews.store(true, std::memory_order_release);
    }
    newsSignal.set();
}

void Processor::letInNews()
{
    {
        const std::lock_guard lock(newsMutex);
        batch.swap(news);
        hasNews.store(false, std::memory_order_relaxed);
    }
    if (outOfPatience.exchange(false)) {
        print(2, "kernel: nothing has happened for " + std::to_string(patienceMs) + " ms\n" + describeAll());
        beginStop(ERROR);
    }
    for (News& item : batch) {
        if (item.back) {
            item.back->wait = Wait::None;
            makeReady(*item.back);
        } else if (stopping) {
            continue;
        } else if (item.ticks > 0) {
            auto* const timer = new TimedHandler(std::move(item.handler));
            timer->host = item.host;
            start(*timer, item.ticks);
        } else {
            progress.fetch_add(1, std::memory_order_relaxed);
            atInterruptLevel(item.host, item.handler);
        }
    }
    batch.clear();
}

// --- host work ----------------------------------------------------------------------------------------------------

void Processor::leaveForHost()
{
    letIn();
    Task& task = self();
    if (task.list)
        ready.remove(task);
    task.wait = Wait::Host;
    hand(best());
}

void Processor::returnFromHost(Task& task)
{
    {
        const std::lock_guard lock(newsMutex);
        news.push_back({nullptr, 0, 0, &task});
        hasNews.store(true, std::memory_order_release);
    }
    newsSignal.set();
    task.signal.wait();
}

HostWork::HostWork()
{
    Processor& cpu = processorForAll();
    away = cpu.isHeldByCaller() && cpu.active && !cpu.simulated && !cpu.stopping && cpu.level == 0 && !cpu.isLocked();
    if (away)
        cpu.leaveForHost();
}

HostWork::~HostWork()
{
    if (away)
        processorForAll().returnFromHost(*own);
}

// --- a run --------------------------------------------------------------------------------------------------------

namespace {

Arg callFirst(FUNCPTR, const Arg* arguments)
{
    const auto& first = *reinterpret_cast<const std::function<int()>*>(arguments[0]);
    int result = ERROR;
    try {
        result = first();
    } catch (const std::exception& fault) {
        print(2, std::string("Task 'tShell' died: ") + fault.what() + "\n");
    }
    processor().beginStop(result);
    return 0;
}

}  // namespace

int Processor::run(const Setup& setup, std::function<int()> first)
{
    if (active || !first)
        return fail(EBUSY);
    allowAllCores();
    simulated = setup.simulated;
    patienceMs = setup.patienceMs;
    quietMs = 0;
    rate = setup.clockRate;
    own = &keeper;
    active = true;
    started = monotonic();
    for (auto entry = tasks.begin(); entry != tasks.end();) {
        Task& task = *entry++->second;
        if (!startThread(task)) {
            print(2, "kernel: no thread for task '" + task.name + "'\n");
            if (task.list)
                task.list->remove(task);
            tasks.erase(task.id);
        }
    }
    auto shell = std::make_unique<Task>();
    shell->name = "tShell";
    shell->priority = 1;
    shell->stackSize = 500'000;
    shell->caller = &callFirst;
    shell->arguments[0] = reinterpret_cast<Arg>(&first);
    if (spawn(std::move(shell)) == ERROR)
        beginStop(ERROR);
    for (Task* next = &choose(); next != &keeper; next = &choose()) {
        hand(*next);
        watch(keeper.signal);
    }
    endAll();
    reset();
    return result;
}

void Processor::beginStop(int givenResult)
{
    if (!active || stopping)
        return;
    stopping = true;
    result = givenResult;
    while (ready.first())
        ready.remove(*ready.first());
}

// One after the other, the newest first: a task runs alone until all on its stack is destroyed.
void Processor::endAll()
{
    while (!tasks.empty()) {
        Task& newest = *tasks.rbegin()->second;
        if (!newest.condemned)
            command(newest, Order::End);
        letIn();
        if (ready.first()) {
            hand(*ready.first());
            watch(keeper.signal);
        } else if (!hasNews.load(std::memory_order_acquire)) {
            watch(newsSignal);
        }
    }
}

void Processor::reset()
{
    joinFinished();
    for (Timer* timer : std::exchange(timers, {}))
        timer->drop();
    std::vector<News> late;
    {
        const std::lock_guard lock(newsMutex);
        late.swap(news);
        hasNews.store(false, std::memory_order_relaxed);
    }
    active = stopping = false;
    own = nullptr;
    ticks = anchorTick = firstTick;
    anchorTime = 0;
    tickOffset = 0;
    rate = 200;
    clockRoutine = nullptr;
    lastId = 0;
}

// The keeper's waits. In simulated time, and while tasks end, it also notices when nothing happens any more.
void Processor::watch(Signal& signal, s64 deadline)
{
    if (!simulated && !stopping) {
        signal.waitUntil(deadline);
        return;
    }
    const int napMs = std::clamp(patienceMs / 10, 1, 1000);
    while (!signal.waitUntil(monotonic() + napMs * 1'000'000LL)) {
        const u64 seen = progress.load(std::memory_order_relaxed);
        quietMs = seen == std::exchange(lastProgress, seen) ? quietMs + napMs : 0;
        if (quietMs >= patienceMs)
            checkPatience();
    }
}

// Whoever comes to the next point of change ends the run. Naps are counted instead of time, so that a stop in the
// debugger is no silence. A task that comes to no point of change can't be ended, only named.
void Processor::checkPatience()
{
    constexpr int answerMs = 1000;
    if (quietMs >= patienceMs + answerMs) {
        const Task& task = &self() == &keeper && !tasks.empty() ? *tasks.rbegin()->second : self();
        const std::string text = "kernel: task '" + task.name + "' keeps the processor; the process ends here\n";
        if (write(2, text.data(), text.size()) < 0)
            quietMs = 0;
        std::abort();
    }
    outOfPatience = true;
    hasNews.store(true, std::memory_order_release);
    newsSignal.set();
}

// --- host.h -------------------------------------------------------------------------------------------------------

int run(const Setup& setup, std::function<int()> first) { return processorForAll().run(setup, std::move(first)); }

void stop(int result)
{
    Processor& cpu = processorForAll();
    if (!cpu.active)
        return;
    if (!cpu.isHeldByCaller())
        return cpu.post([&cpu, result] { cpu.beginStop(result); }, 0, 0);
    cpu.beginStop(result);
    if (cpu.level == 0)
        cpu.halt();
}

void interrupt(std::function<void()> handler, int ticks)
{
    Processor& cpu = processorForAll();
    const bool isHolder = own && cpu.isHeldByCaller();
    const int host = isHolder ? cpu.currentHost() : own ? own->host : 0;
    if (!isHolder || ticks <= 0)
        return cpu.post(std::move(handler), ticks, host);
    auto* const timer = new TimedHandler(std::move(handler));
    timer->host = host;
    cpu.start(*timer, ticks);
}

bool atInterrupt()
{
    const Processor& cpu = processorForAll();
    return own && cpu.isHeldByCaller() && cpu.level > 0;
}

bool simulated() { return processorForAll().simulated; }

void startAt(s64 ticksUp) { processor().startAt(static_cast<u64>(ticksUp)); }

void settle() { processor().settle(); }

s64 now()
{
    const Processor& cpu = processorForAll();
    if (!cpu.active)
        return 0;
    return cpu.simulated ? cpu.timeOf(cpu.ticks) : monotonic() - cpu.started;
}

int ticksOf(std::chrono::microseconds time)
{
    if (time.count() <= 0)
        return 0;
    const s64 ticks =
        time.count() / 1'000'000 * sysClkRateGet() + time.count() % 1'000'000 * sysClkRateGet() / 1'000'000;
    return static_cast<int>(std::clamp<s64>(ticks, 1, INT32_MAX));
}

void serve(const Services& services) { processor().services = services; }

void print(int stream, std::string_view text)
{
    const Services& services = processorForAll().services;
    if (services.print)
        services.print(stream, text);
    else if (write(stream, text.data(), text.size()) < 0)
        return;
}

}  // namespace kernel

int taskIdSelf() { return kernel::own && !kernel::atInterrupt() ? kernel::own->id : 0; }
