#pragma once

// The one processor: who holds it, who comes next, what time it is.
//
// All of this belongs to the thread that holds the processor, so nothing here is locked. It passes the processor on by
// setting the signal of the next task and then waits for its own. When every task waits, the last one stays awake for
// all: it lets time pass, sleeps until the host has news, and passes the processor on when somebody is ready. So there
// is no clock thread, and a task that is woken next to nobody else costs no switch of threads. Where a thread can't
// stay (it works for the host, or ends), the keeper does it: the thread that called kernel::run.

#include "platform/kernel/host.h"
#include "platform/kernel/signal.h"

#include <array>
#include <atomic>
#include <map>
#include <memory>
#include <mutex>
#include <pthread.h>
#include <set>
#include <vector>

namespace kernel {

struct Task;

// --- time ---------------------------------------------------------------------------------------------------------

// Something due at a tick. Within one tick, timers and timed handlers come before waits that end.
struct Timer {
    explicit Timer(bool endsWait = false) : isWait(endsWait) {}
    virtual ~Timer() = default;
    virtual void expire() = 0;
    virtual void drop() { due = 0; }  // at the end of a run

    u64 due = 0;  // 0: not running
    u64 order = 0;
    int host = 0;
    const bool isWait;
};

struct Earlier {
    bool operator()(const Timer* a, const Timer* b) const
    {
        return a->due != b->due ? a->due < b->due : a->order < b->order;
    }
};

// --- tasks --------------------------------------------------------------------------------------------------------

// Either in the order of coming, or the best first and equals in the order of coming.
class TaskList {
public:
    explicit TaskList(bool isSorted) : sorted(isSorted) {}
    Task* first() const { return head; }
    void add(Task& task);
    void addFirst(Task& task);  // before its equals
    void remove(Task& task);
    void reposition(Task& task, bool first);

private:
    void insertBefore(Task* place, Task& task);
    Task* head = nullptr;
    Task* tail = nullptr;
    bool sorted;
};

enum class Wait : u8 { None, Delay, Semaphore, Message, Room, Events, Host, Others, End, Dead };
enum class Order : u8 { None, Restart, End };

// Leaves a waiting call of a task that is ended or restarted.
struct Unwind {};

struct Task final : Timer {
    Task() : Timer(true) {}
    void expire() override;

    int id = 0;
    std::string name;
    int priority = 0;   // as set
    int effective = 0;  // with what others lend
    int stackSize = 0;
    FUNCPTR entry = nullptr;
    Caller caller = nullptr;
    std::array<Arg, mostArguments> arguments{};
    std::shared_ptr<void> job;  // that it owns

    Wait wait = Wait::None;
    bool suspended = false;
    bool condemned = false;  // at the end of a run only these go on
    Order order = Order::None;
    int keeps = 0;
    int mutexes = 0;  // owned, and how many of them are deletion-safe
    int safeMutexes = 0;
    int taskLocks = 0;
    int intLocks = 0;

    int outcome = 0;               // of a wait: an error number
    const void* object = nullptr;  // what it waits for
    Task* lendsTo = nullptr;       // the owner of the mutex or the dying task it waits for
    void* buffer = nullptr;        // of a message that is received or sent
    unsigned length = 0;
    u32 events = 0;
    u32 wanted = 0;
    bool wantsAll = false;

    Task* before = nullptr;
    Task* after = nullptr;
    TaskList* list = nullptr;
    TaskList heirs{false};  // those that wait for its end

    Signal signal;
    pthread_t thread{};
    std::atomic<std::uintptr_t> stackTop{0};
    bool bornOutside = false;  // not by a task, so its thread still has to choose its core
};

// --- objects with handles -----------------------------------------------------------------------------------------

enum class Type : u8 { Semaphore, Queue, Timer };

struct Object {
    virtual ~Object() = default;
};

// A handle holds the place of its object and a number that is never used again, so it is checked without touching the
// address that it seems to be.
class Objects {
public:
    template <class T>
    void* add(std::unique_ptr<T> object)
    {
        return addAs(T::type, std::move(object));
    }
    template <class T>
    T* find(const void* handle) const
    {
        const Place* place = placeOf(handle);
        return place && place->type == T::type ? static_cast<T*>(place->object.get()) : nullptr;
    }
    void remove(const void* handle);
    template <class T, class F>
    void forEach(F&& visit) const
    {
        for (const Place& place : places)
            if (place.object && place.type == T::type)
                visit(static_cast<T&>(*place.object));
    }

private:
    struct Place {
        std::uintptr_t handle = 0;
        Type type{};
        std::unique_ptr<Object> object;
    };
    static constexpr unsigned placeBits = 20;
    void* addAs(Type type, std::unique_ptr<Object> object);
    const Place* placeOf(const void* handle) const;

    std::vector<Place> places{1};
    std::vector<std::uintptr_t> freePlaces;
    std::uintptr_t serial = 0;
};

// --- the processor ------------------------------------------------------------------------------------------------

class Processor {
public:
    int run(const Setup& setup, std::function<int()> first);
    void beginStop(int result);

    // Points of change: the first follows what may have woken somebody, the second opens each call that may wait.
    void afterWaking();
    void beforeWaiting(int ticks);
    // What a call waits for or takes from; null with the reason in errno. An interrupt can't wait.
    template <class T>
    T* findToWait(const void* handle, int ticks);
    void checkOrder() const;  // ends or restarts the caller
    // The caller waits; answers 0 or an error number.
    int wait(Wait kind, const void* object, TaskList* waiters, int ticks);
    void endWait(Task& task, int outcome);
    void giveTurn();
    void settle();
    void obey(Order order);    // the caller ends or restarts itself
    [[noreturn]] void halt();  // of a task that has ended the run

    // 0 names the caller; null and errno when there is none.
    Task* find(int id);
    int spawn(std::unique_ptr<Task> task);
    void command(Task& task, Order order);
    void suspend(Task& task);
    void resume(Task& task);
    void raise(Task* task, int priority);  // and whoever that one waits for
    void renew(Task& task);                // after somebody stopped lending
    bool isLocked() const { return self().taskLocks > 0 || self().intLocks > 0; }

    void start(Timer& timer, int ticks);
    void cancel(Timer& timer);
    void setRate(int ticksPerSecond);
    void startAt(u64 tick) { firstTick = ticks = anchorTick = tick; }
    s64 timeOf(u64 tick) const;  // since the start of the run

    void post(std::function<void()> handler, int ticks, int host);
    void leaveForHost();
    void returnFromHost(Task& task);
    template <class F>
    void atInterruptLevel(int host, F&& code);

    Task& self() const { return *running.load(std::memory_order_relaxed); }
    bool isHeldByCaller() const;
    int& currentHost() { return level > 0 ? interruptHost : self().host; }

    std::atomic<Task*> running;
    std::atomic<bool> active{false};
    bool simulated = false;
    std::atomic<bool> stopping = false;  // the keeper looks at it while a task runs
    int level = 0;                       // above 0: interrupt level
    int rate = 200;
    u64 ticks = 0;
    u32 tickOffset = 0;
    void (*clockRoutine)(Arg) = nullptr;
    Arg clockArgument = 0;
    s64 started = 0;
    std::map<int, std::unique_ptr<Task>> tasks;
    TaskList ready{true};
    Objects objects;
    Services services;

    Processor();

private:
    friend struct Leaver;
    struct News {
        std::function<void()> handler;
        int ticks;
        int host;
        Task* back;  // a task whose host work is done
    };

    static void* begin(void* task);
    void live(Task& task);
    void leave(Task& task);
    bool startThread(Task& task);
    void joinFinished();
    void endAll();
    void reset();

    bool mayRun(const Task& task) const;
    bool mustObey(const Task& task) const;
    void makeReady(Task& task);
    void place(Task& task, int effective);

    bool mustChange() const;
    Task& best() { return ready.first() ? *ready.first() : keeper; }
    Task& choose();
    void change(Task& next);
    void hand(Task& next);
    void idle();
    void letIn();
    void letInNews();
    void letInTicks();
    void tick();
    u64 ticksDue() const;
    void watch(Signal& signal, s64 deadline = Signal::never);
    void checkPatience();

    Task keeper;
    TaskList settlers{false};  // those that wait until all others wait
    std::vector<std::unique_ptr<Task>> finished;
    int lastId = 0;
    int result = 0;

    std::set<Timer*, Earlier> timers;
    u64 timerOrder = 0;
    u64 firstTick = 0;   // of each run
    u64 anchorTick = 0;  // where the present rate began
    s64 anchorTime = 0;
    int interruptHost = 0;

    std::mutex newsMutex;
    std::vector<News> news;
    std::vector<News> batch;
    std::atomic<bool> hasNews{false};
    Signal newsSignal;

    std::atomic<u64> progress{0};  // ticks and handlers
    std::atomic<bool> outOfPatience{false};
    int patienceMs = 0;
    int quietMs = 0;
    u64 lastProgress = 0;
};

// The processor, for calls that only its holder may make. A host thread that gets here is reported.
Processor& processor();
// For the few calls that host threads may make too.
Processor& processorForAll();

int fail(int error);  // sets errno, answers ERROR

template <class T>
T* Processor::findToWait(const void* handle, int waitTicks)
{
    if (level > 0 && waitTicks != NO_WAIT) {
        fail(KERNEL_AT_INTERRUPT);
        return nullptr;
    }
    beforeWaiting(waitTicks);
    T* const found = objects.find<T>(handle);
    if (!found)
        fail(KERNEL_NO_OBJECT);
    return found;
}

void print(int stream, std::string_view text);
std::string describe(const Task& task);
std::string describeAll();
void returnMutexes(Task& task);

void chooseCore();
void allowAllCores();

template <class F>
void Processor::atInterruptLevel(int host, F&& code)
{
    const int error = errno;
    const int outerHost = interruptHost;
    interruptHost = host;
    ++level;
    try {
        code();
    } catch (const std::exception& fault) {
        print(2, std::string("interrupt: ") + fault.what() + "\n");
    } catch (...) {
        print(2, "interrupt: unknown exception\n");
    }
    --level;
    interruptHost = outerHost;
    errno = error;
}

}  // namespace kernel
