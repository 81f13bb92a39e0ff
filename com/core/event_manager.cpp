#include "com/core/event_manager.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <algorithm>

static CEventManager* instance = nullptr;

CEventManager* CEventManager::GetInstance()
{
    if (instance == nullptr)
        instance = new CEventManager;
    return instance;
}

void CEventManager::DeleteInstance() { delete std::exchange(instance, nullptr); }

void CEventManager::CallByEvent(EGlobalEvent event, Callback call) { events[event].push_back(call); }

void CEventManager::DeleteFunction(EGlobalEvent event, Callback call)
{
    auto& calls = events[event];
    const auto newest = std::find(calls.rbegin(), calls.rend(), call);
    if (newest == calls.rend())
        return;
    *newest = {};
    hasRemoved = true;
    if (depth == 0)
        forgetRemoved();
}

// Only while no event runs: those that run walk these lists by position.
void CEventManager::forgetRemoved()
{
    for (auto& calls : events)
        std::erase(calls, Callback{});
    hasRemoved = false;
}

void CEventManager::TriggerEvent(EGlobalEvent event, Arg a, Arg b, Arg c)
{
    constexpr int DEEPEST = 15;  // events raised by events
    if (!asserted(depth <= DEEPEST, "FALSE"))
        return;
    ++depth;
    const auto& calls = events[event];
    for (auto position = calls.size(); position-- > 0;)  // what is added meanwhile waits for the next event
        if (const Callback call = calls[position])
            call(a, b, c);
    if (--depth == 0 && hasRemoved)
        forgetRemoved();
}

bool CEventManager::OnShowState()
{
    constexpr int NUMBER = 13, MOST_FUNCTIONS = 2500;
    io::printf("\n----  CEventManager Instance %i  ------------------------------------------\n", NUMBER);
    int functions = 0;
    for (const EGlobalEvent event : GLOBAL_EVENTS) {
        io::printf("Defined Event: %i\n     ", event);
        int column = 0;
        for (auto call = events[event].rbegin(); call != events[event].rend(); ++call) {
            if (!*call)
                continue;
            ++functions;
            io::printf("%-12s", call->target() ? call->target()->GetName() : "");
            if (++column % 6 == 0)
                io::printf("\n     ");
        }
        io::printf("\n");
    }
    io::printf("\nDef. events: %i (max %i)       Def. functions %i (max %i)\n",
               static_cast<int>(std::size(GLOBAL_EVENTS)), HIGHEST, functions, MOST_FUNCTIONS);
    io::printf("--------------------------------------------------------------------------\n");
    return true;
}
