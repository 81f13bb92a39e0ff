// What the layer keeps about its devices, and the few calls it has of its own for tasks, memory and messages.
#include "platform/graphics/graphics.h"

#include "platform/io/io.h"
#include "platform/kernel/host.h"

#include <cstdarg>
#include <cstdlib>

namespace {

std::vector<std::unique_ptr<ugl_registry_entry>> registry;
char windowManager;

}  // namespace

void* pMem = nullptr;
void* const wwmEnginePtr = &windowManager;

int uglRegistryInit()
{
    registry.clear();
    return 0;
}

int uglRegistryDeinit()
{
    registry.clear();
    return 0;
}

ugl_registry_entry* uglRegistryAdd(int kind, void* owner, void* device, int)
{
    registry.push_back(std::make_unique<ugl_registry_entry>(ugl_registry_entry{kind, owner, device}));
    return registry.back().get();
}

ugl_registry_entry* uglRegistryFind(int kind, void* owner, void* device, void*)
{
    for (const auto& entry : registry)
        if (entry->kind == kind && (!owner || entry->owner == owner) && (!device || entry->device == device))
            return entry.get();
    return nullptr;
}

int uglRegistryRemove(ugl_registry_entry* entry)
{
    return std::erase_if(registry, [&](const auto& kept) { return kept.get() == entry; }) ? 0 : -1;
}

int uglOSTaskLock()
{
    taskLock();
    return 0;
}

int uglOSTaskUnlock()
{
    taskUnlock();
    return 0;
}

int uglOSTaskDelay(int ms) { return taskDelay(kernel::ticksOf(std::chrono::milliseconds(ms))); }

void* uglMemCalloc(void*, std::size_t count, std::size_t size) { return std::calloc(count, size); }

int uglMemFree(void* memory)
{
    std::free(memory);
    return 0;
}

int uglMemDefaultPoolSet(void*) { return 0; }

void uglLog(unsigned code, const char* text, ...)
{
    va_list values;
    va_start(values, text);
    io::vprintf(text, values);
    va_end(values);
    if ((code & UGL_FATAL) == UGL_FATAL)
        taskSuspend(0);
}
