#pragma once

// Tasks, semaphores, queues, events, timers and the tick, by the names they have on the board.
//
// Every task is a thread, but only the one that holds the processor runs: the ready task with the smallest priority
// number, among equals the one that has been ready longest. The processor changes hands in these calls only:
//   waiting  semTake, taskDelay, msgQReceive, msgQSend, eventReceive, taskSuspend of oneself, taskDelete of another
//   waking   semGive, msgQSend, eventSend, taskSpawn, taskResume, taskRestart of another, taskPrioritySet, semDelete,
//            msgQDelete: a ready task that is now better than the caller runs before the call returns
//   the outermost taskUnlock or intUnlock, and kernel::hostCall
// So what several tasks share needs neither atomics nor locks between two such calls, and a mutex across them.
//
// A task is ended or restarted by an exception in one of the waiting calls (those with NO_WAIT excepted). A `catch
// (...)` passes it on, a `noexcept` function doesn't wait, and a destructor that has to wait declares a TaskKeep first.

#include "platform/kernel/numbers.h"

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <string>
#include <type_traits>
#include <utility>

// Arguments of tasks, timers, jobs, events and shell commands: an integer or a pointer.
using Arg = std::intptr_t;
using FUNCPTR = void (*)();

// Object handles; null is "none yet". They are no addresses, and a deleted one is never taken for a newer object.
using SEM_ID = struct KernelSemaphore*;
using MSG_Q_ID = struct KernelQueue*;
using WDOG_ID = struct KernelTimer*;
using PART_ID = struct KernelPartition*;

constexpr int OK = 0;
constexpr int ERROR = -1;

constexpr int NO_WAIT = 0;
constexpr int WAIT_FOREVER = -1;

constexpr int SEM_Q_FIFO = 0;
constexpr int SEM_Q_PRIORITY = 1;
constexpr int SEM_DELETE_SAFE = 4;
constexpr int SEM_EMPTY = 0;
constexpr int SEM_FULL = 1;

constexpr int MSG_Q_FIFO = 0;
constexpr int MSG_PRI_NORMAL = 0;

constexpr int EVENTS_ALL = 0;
constexpr int EVENTS_ANY = 1;

// What `errno` holds after an ERROR of the kernel.
constexpr int KERNEL_NO_OBJECT = 0x100001;     // null, deleted or wrong id
constexpr int KERNEL_UNAVAILABLE = 0x100002;   // NO_WAIT and nothing there
constexpr int KERNEL_TIMEOUT = 0x100003;       // waited in vain
constexpr int KERNEL_DELETED = 0x100004;       // deleted while the caller waited
constexpr int KERNEL_NOT_OWNER = 0x100005;     // give of a mutex that the caller doesn't own
constexpr int KERNEL_AT_INTERRUPT = 0x100006;  // not allowed at interrupt level
constexpr int KERNEL_TOO_LONG = 0x100007;      // message longer than the queue takes

namespace kernel {

constexpr int mostArguments = 10;

template <class P, class A>
Arg toArg(A value)
{
    if constexpr (std::is_pointer_v<P> && std::is_convertible_v<A, P>)
        return reinterpret_cast<Arg>(static_cast<P>(value));
    else if constexpr (std::is_pointer_v<A>)
        return reinterpret_cast<Arg>(value);
    else if constexpr (std::is_pointer_v<P>)
        return static_cast<Arg>(value);
    else
        return static_cast<Arg>(static_cast<P>(value));
}

template <class P>
P fromArg(Arg value)
{
    static_assert(std::is_scalar_v<P> && !std::is_floating_point_v<P> && sizeof(P) <= sizeof(Arg),
                  "a parameter is an integer, a bool, an enumeration or a pointer");
    if constexpr (std::is_pointer_v<P>)
        return reinterpret_cast<P>(value);
    else
        return static_cast<P>(value);
}

// Each value is converted to the type of its parameter; missing ones stay as they are, surplus ones are ignored.
template <class... P>
struct Parameters {
    template <class... A>
    static void store(Arg*, A...)
    {
    }
};

template <class First, class... Rest>
struct Parameters<First, Rest...> {
    static void store(Arg*) {}
    template <class A, class... More>
    static void store(Arg* arguments, A value, More... more)
    {
        *arguments = toArg<First>(value);
        Parameters<Rest...>::store(arguments + 1, more...);
    }
};

// How a function of its own type is called with ten Args.
using Caller = Arg (*)(FUNCPTR function, const Arg* arguments);

template <class R, class... P, std::size_t... I>
Arg callWith(R (*function)(P...), [[maybe_unused]] const Arg* arguments, std::index_sequence<I...>)
{
    static_assert(sizeof...(P) <= mostArguments);
    if constexpr (std::is_void_v<R>) {
        function(fromArg<P>(arguments[I])...);
        return 0;
    } else {
        return toArg<R>(function(fromArg<P>(arguments[I])...));
    }
}

template <class R, class... P>
Arg callAs(FUNCPTR function, const Arg* arguments)
{
    return callWith(reinterpret_cast<R (*)(P...)>(function), arguments, std::index_sequence_for<P...>());
}

int spawn(const char* name, int priority, int stackSize, FUNCPTR entry, Caller caller, const Arg* arguments);

}  // namespace kernel

// --- tasks --------------------------------------------------------------------------------------------------------

// Starts `entry` as a task and answers its id, or ERROR. Ids are small positive numbers, never reused; 0 names the
// caller. A task that is better than its creator runs before this returns.
template <class R, class... P, class... A>
int taskSpawn(const char* name, int priority, int /*options*/, int stackSize, R (*entry)(P...), A... arguments)
{
    Arg values[kernel::mostArguments] = {};
    kernel::Parameters<P...>::store(values, arguments...);
    return kernel::spawn(name, priority, stackSize, reinterpret_cast<FUNCPTR>(entry), &kernel::callAs<R, P...>, values);
}

int taskDelay(int ticks);  // with 0, better and equal tasks get their turn

int taskIdSelf();  // 0 at interrupt level
int taskIdVerify(int task);
int taskNameToId(const char* name);  // the oldest living one on the caller's host, or ERROR
const char* taskName(int task);      // valid while the task lives; "" when there is none
int taskPrioritySet(int task, int priority);
int taskPriorityGet(int task, int* priority);  // what was set, never a lent one

// Returns when the target is gone and all objects on its stack are destroyed. A target that owns a deletion-safe mutex
// first gives it back.
int taskDelete(int task);
int taskRestart(int task);  // keeps id, name, priority, arguments, pending events and plainly taken mutexes
int taskSuspend(int task);
int taskResume(int task);

// While one lives, its task is neither ended nor restarted by others.
class TaskKeep {
public:
    TaskKeep();
    ~TaskKeep();
    TaskKeep(const TaskKeep&) = delete;
    TaskKeep& operator=(const TaskKeep&) = delete;
};

// The LAN host that the caller lives on: 0 the board. What the caller spawns, starts or posts lives there too.
int taskHostGet();
void taskHostSet(int host);

// --- semaphores ---------------------------------------------------------------------------------------------------

SEM_ID semBCreate(int options, int state);
SEM_ID semCCreate(int options, int count);
SEM_ID semMCreate(int options);
int semTake(SEM_ID semaphore, int ticks);
// A mutex that others wait for belongs to the first of them when this returns, even if that one runs later.
int semGive(SEM_ID semaphore);
int semDelete(SEM_ID semaphore);

// --- message queues -----------------------------------------------------------------------------------------------

MSG_Q_ID msgQCreate(int count, int size, int options);
int msgQSend(MSG_Q_ID queue, const void* bytes, unsigned length, int ticks, int priority);
int msgQReceive(MSG_Q_ID queue, void* bytes, unsigned room, int ticks);  // answers the length; longer ones are cut
int msgQNumMsgs(MSG_Q_ID queue);
int msgQDelete(MSG_Q_ID queue);

// The two queues between the panel and the remote services. Each side makes and clears its own.
extern MSG_Q_ID msgQCpRseID, msgQRseCpID;

// --- events and timers --------------------------------------------------------------------------------------------

int eventSend(int task, u32 events);
int eventReceive(u32 wanted, int any, int ticks, u32* received);

WDOG_ID wdCreate();
int wdDelete(WDOG_ID timer);
int wdStart(WDOG_ID timer, int ticks, int (*routine)(Arg), Arg argument);  // runs once, at interrupt level
int wdCancel(WDOG_ID timer);

// --- clock and locks ----------------------------------------------------------------------------------------------

// What is kept of a moment is ticksUp. It counts from the board's start, neither wraps nor is set, and so compares as
// numbers do. The tick itself is for who is told it, such as a device or a trace.
s64 ticksUp();
s64 ticksSince(s64 moment);  // how long ago that was; never negative

u32 tickGet();
void tickSet(u32 ticks);
int sysClkRateGet();  // ticks per second
int sysClkRateSet(int rate);

// One routine, called at interrupt level once for every tick. sysClkConnect(usrClock, 0) takes it out again.
int sysClkUserConnect(void (*routine)(Arg), Arg argument);
int sysClkConnect(void (*routine)(Arg), Arg argument);
void usrClock(Arg);

void taskLock();  // no other task runs until the outermost taskUnlock, unless the holder waits
void taskUnlock();
int intLock();  // nor does interrupt-level code
void intUnlock(int key);

// --- supervision, memory, tracing ---------------------------------------------------------------------------------

// The bits of TASK_DESC::status; 0 is ready. A wait with a time-out is both pended and delayed.
constexpr int TASK_SUSPENDED = 0x1;
constexpr int TASK_PENDED = 0x2;
constexpr int TASK_DELAYED = 0x4;
constexpr int TASK_DEAD = 0x8;

struct TASK_DESC {
    int id = 0;
    std::string name;
    int priority = 0;
    int status = 0;
    int stackSize = 0;    // as asked for
    int stackMargin = 0;  // the share of it that was never used
};

int taskIdListGet(int* ids, int room);  // of the caller's host, the oldest first; answers their number
int taskInfoGet(int task, TASK_DESC* info);
int taskStatusString(int task, char* text);  // at most 11 characters and a zero
int tt(int task);                            // prints where the task stands on the global standard error

struct MEM_PART_STATS {
    int freeBytes = 0;
};

// Blocks lie one behind the other and are never freed; nothing is written into them, so kept memory keeps its contents.
PART_ID memPartCreate(void* begin, std::size_t size);
void* memPartAlloc(PART_ID partition, std::size_t size);
int memPartInfoGet(PART_ID partition, MEM_PART_STATS* stats);
extern PART_ID memSysPartId;
void memShow(int);

[[gnu::format(printf, 1, 2)]] int logMsg(const char* format, ...);  // never waits
