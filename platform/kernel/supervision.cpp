// What the self check, the shell and the console see of tasks and memory.

#include "platform/kernel/printed.h"
#include "platform/kernel/processor.h"

#include <cstdarg>
#include <cstdio>
#include <deque>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

using kernel::fail;
using kernel::processor;
using kernel::Processor;
using kernel::Task;
using kernel::Wait;

namespace kernel {

namespace {

constexpr std::size_t pageSize = 4096;

int statusOf(const Task& task)
{
    int status = task.suspended ? TASK_SUSPENDED : 0;
    if (task.wait == Wait::Dead)
        return status | TASK_DEAD;
    if (task.wait != Wait::None && task.wait != Wait::Delay)
        status |= TASK_PENDED;
    if (task.due)
        status |= TASK_DELAYED;
    return status;
}

const char* statusText(int status)
{
    if (status & TASK_DEAD)
        return "DEAD";
    if (status & TASK_PENDED)
        return status & TASK_SUSPENDED ? "PEND+S" : "PEND";
    if (status & TASK_DELAYED)
        return status & TASK_SUSPENDED ? "DELAY+S" : "DELAY";
    return status & TASK_SUSPENDED ? "SUSPEND" : "READY";
}

// The share of the stack that no page was ever used of. The host knows which pages exist, so nothing is painted.
int marginOf(const Task& task)
{
    pthread_attr_t attributes;
    if (!task.stackTop || pthread_getattr_np(task.thread, &attributes) != 0)
        return task.stackSize;
    void* begin = nullptr;
    std::size_t size = 0;
    pthread_attr_getstack(&attributes, &begin, &size);
    pthread_attr_destroy(&attributes);
    const auto address = (reinterpret_cast<std::uintptr_t>(begin) + pageSize - 1) / pageSize * pageSize;
    std::vector<unsigned char> pages((task.stackTop - address) / pageSize + 1);
    if (mincore(reinterpret_cast<void*>(address), pages.size() * pageSize, pages.data()) != 0)
        return task.stackSize;
    const auto used = std::find_if(pages.begin(), pages.end(), [](unsigned char page) { return page & 1; });
    return static_cast<int>(s64{task.stackSize} * (used - pages.begin()) / static_cast<s64>(pages.size()));
}

const char* waitText(Wait wait)
{
    switch (wait) {
    case Wait::Semaphore:
        return "semaphore";
    case Wait::Message:
        return "message of queue";
    case Wait::Room:
        return "room in queue";
    case Wait::Events:
        return "events";
    case Wait::Host:
        return "host work";
    case Wait::Others:
        return "all others";
    case Wait::End:
        return "the end of a task";
    default:
        return "";
    }
}

}  // namespace

std::string describe(const Task& task)
{
    char text[200];
    int length = std::snprintf(text, sizeof text, "%4d  %-20.40s %3d  %-7s", task.id, task.name.c_str(), task.priority,
                               statusText(statusOf(task)));
    std::string line(text, static_cast<std::size_t>(length));
    if (*waitText(task.wait))
        line += std::string("  waits for ") + waitText(task.wait);
    if (task.object && task.wait != Wait::End) {
        length = std::snprintf(text, sizeof text, " %#x",
                               static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(task.object)));
        line.append(text, static_cast<std::size_t>(length));
    }
    if (task.lendsTo)
        line += " ('" + task.lendsTo->name + "')";
    if (task.due)
        line += "  " + std::to_string(task.due - processor().ticks) + " ticks left";
    return line + "\n";
}

std::string describeAll()
{
    std::string text;
    for (const auto& [id, task] : processor().tasks)
        text += describe(*task);
    return text;
}

}  // namespace kernel

int taskIdListGet(int* ids, int room)
{
    Processor& cpu = processor();
    int count = 0;
    for (const auto& [id, task] : cpu.tasks)
        if (task->host == cpu.currentHost() && count < room)
            ids[count++] = id;
    return count;
}

int taskInfoGet(int task, TASK_DESC* info)
{
    const Task* const found = processor().find(task);
    if (!found || !info)
        return ERROR;
    *info = {
        found->id, found->name, found->priority, kernel::statusOf(*found), found->stackSize, kernel::marginOf(*found)};
    return OK;
}

int taskStatusString(int task, char* text)
{
    const Task* const found = processor().find(task);
    if (!found || !text)
        return ERROR;
    std::snprintf(text, 12, "%s", kernel::statusText(kernel::statusOf(*found)));
    return OK;
}

int tt(int task)
{
    const Task* const found = processor().find(task);
    if (!found)
        return ERROR;
    kernel::print(2, kernel::describe(*found));
    return OK;
}

// --- memory -------------------------------------------------------------------------------------------------------

struct KernelPartition {
    char* next = nullptr;
    std::size_t free = 0;
};

namespace {

KernelPartition systemPartition;

}  // namespace

PART_ID memSysPartId = &systemPartition;

PART_ID memPartCreate(void* begin, std::size_t size)
{
    if (!begin) {
        errno = EINVAL;
        return nullptr;
    }
    static auto* const partitions = new std::deque<KernelPartition>;
    return &partitions->emplace_back(KernelPartition{static_cast<char*>(begin), size});
}

void* memPartAlloc(PART_ID partition, std::size_t size)
{
    if (partition == memSysPartId)
        return std::malloc(size);
    if (!partition) {
        errno = KERNEL_NO_OBJECT;
        return nullptr;
    }
    const std::size_t gap = -reinterpret_cast<std::uintptr_t>(partition->next) % 8;
    if (gap > partition->free || size > partition->free - gap) {
        errno = ENOMEM;
        return nullptr;
    }
    char* const block = partition->next + gap;
    partition->next = block + size;
    partition->free -= gap + size;
    return block;
}

int memPartInfoGet(PART_ID partition, MEM_PART_STATS* stats)
{
    if (!partition || !stats)
        return fail(KERNEL_NO_OBJECT);
    const std::size_t free = partition == memSysPartId
                                 ? static_cast<std::size_t>(sysconf(_SC_AVPHYS_PAGES)) * kernel::pageSize
                                 : partition->free;
    stats->freeBytes = static_cast<int>(std::min<std::size_t>(free, INT32_MAX));
    return OK;
}

void memShow(int)
{
    const struct mallinfo2 heap = mallinfo2();
    kernel::print(1, "heap: " + std::to_string(heap.uordblks + heap.hblkhd) + " bytes used, " +
                         std::to_string(heap.fordblks) + " bytes free\n");
}

// --- tracing ------------------------------------------------------------------------------------------------------

int logMsg(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    const std::string text = printedValues(format, arguments);
    va_end(arguments);
    const kernel::Services& services = kernel::processorForAll().services;
    if (services.log)
        services.log(text);
    else
        kernel::print(2, text);
    return static_cast<int>(text.size());
}
