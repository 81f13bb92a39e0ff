// The lowest task that is always there. What is registered with it shows, by running at all, that the tasks above it
// leave it time.
#include "platform/board/parts.h"

#include "platform/board/sys.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int PRIORITY = 240, STACK = 20000;

struct Entry {
    int handle;
    FUNCPTR function;
};

std::vector<Entry> entries;
int lastHandle = 0;
SEM_ID running = nullptr;  // held while a function runs

// Takes the semaphore for a scope, also one that a task's end cuts short.
struct Hold {
    Hold() { semTake(running, WAIT_FOREVER); }
    ~Hold() { semGive(running); }
};

void runningLight()
{
    for (;;) {
        taskDelay(sysClkRateGet());
        std::vector<int> handles;
        for (const Entry& entry : entries)
            handles.push_back(entry.handle);
        for (const int handle : handles) {
            const Hold hold;
            const auto entry =
                std::find_if(entries.begin(), entries.end(), [=](const Entry& each) { return each.handle == handle; });
            if (entry != entries.end())
                entry->function();
        }
    }
}

}  // namespace

void board::runningLightStart()
{
    entries.clear();
    running = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    taskSpawn("tLauflicht", PRIORITY, 0, STACK, runningLight);
}

int sysLauflichtTaskAdd(int* handle, int, int, FUNCPTR function, int, int)
{
    if (!handle || !function)
        return ERROR;
    *handle = ++lastHandle;
    entries.push_back({*handle, function});
    return OK;
}

int sysLauflichtTaskDel(int* handle, FUNCPTR function)
{
    if (!handle)
        return ERROR;
    const Hold hold;
    const auto removed = std::erase_if(
        entries, [=](const Entry& entry) { return entry.handle == *handle && entry.function == function; });
    *handle = -1;
    return removed ? OK : ERROR;
}
