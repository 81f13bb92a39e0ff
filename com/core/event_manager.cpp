#include "com/core/event_manager.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"

#include <algorithm>

std::array<CEventManager*, EVENT_MANAGERS> CEventManager::instances{};

CEventManager* CEventManager::CreateInstance(unsigned number, unsigned highestEvent, unsigned capacity)
{
    if (number >= EVENT_MANAGERS) {
        SYSTEM_ERROR("Create CEventManager failed");
        return nullptr;
    }
    if (instances[number])
        SYSTEM_ERROR("instance always exist");
    else
        instances[number] = new CEventManager(number, highestEvent, capacity);
    return instances[number];
}

CEventManager* CEventManager::GetInstance(unsigned number)
{
    if (number >= EVENT_MANAGERS) {
        SYSTEM_ERROR("Illegal instance");
        return nullptr;
    }
    return instances[number] ? instances[number] : CreateInstance(number, 50, 2500);
}

void CEventManager::DeleteInstance(unsigned number)
{
    if (number < EVENT_MANAGERS)
        delete std::exchange(instances[number], nullptr);
}

CEventManager::CEventManager(unsigned number_, unsigned highestEvent, unsigned capacity_)
    : number(number_), capacity(capacity_), events(highestEvent + 1)
{
}

int CEventManager::DefineEvent(int event)
{
    if (!isInRange(event) || event == 0) {
        SYSTEM_ERROR("Illegal event");
        return OUT_OF_RANGE;
    }
    if (events[event].isDefined) {
        SYSTEM_ERROR("Illegal event");
        return ALREADY_DEFINED;
    }
    events[event].isDefined = true;
    return DONE;
}

// DONE when the event can be worked on.
int CEventManager::checkEvent(int event) const
{
    if (!isInRange(event)) {
        SYSTEM_ERROR("Illegal event");
        return OUT_OF_RANGE;
    }
    if (!events[event].isDefined) {
        SYSTEM_ERROR("Undefined event");
        return NOT_DEFINED;
    }
    return DONE;
}

int CEventManager::CallByEvent(int event, Callback call)
{
    if (const int refused = checkEvent(event))
        return refused;
    if (callCount >= capacity) {
        SYSTEM_ERROR("Too many functions");
        io::printf("Too many functions");
        return FULL_OR_EMPTY;
    }
    events[event].calls.push_back(call);
    ++callCount;
    return DONE;
}

int CEventManager::DeleteFunction(int event, Callback call)
{
    if (const int refused = checkEvent(event))
        return refused;
    if (callCount == 0) {
        SYSTEM_ERROR("No functions");
        return FULL_OR_EMPTY;
    }
    auto& calls = events[event].calls;
    const auto newest = std::find(calls.rbegin(), calls.rend(), call);
    if (newest == calls.rend())
        return DONE;
    --callCount;
    *newest = {};
    hasRemoved = true;
    if (depth == 0)
        forgetRemoved();
    return DONE;
}

// Only while no event runs: those that run walk these lists by position.
void CEventManager::forgetRemoved()
{
    for (Event& event : events)
        std::erase(event.calls, Callback{});
    hasRemoved = false;
}

void CEventManager::TriggerEvent(int event, Arg a, Arg b, Arg c)
{
    if (!isInRange(event)) {
        SYSTEM_ERROR("Illegal event");
        return;
    }
    constexpr int DEEPEST = 15;  // events raised by events
    if (!asserted(depth <= DEEPEST, "FALSE"))
        return;
    ++depth;
    const auto& calls = events[event].calls;
    for (auto position = calls.size(); position-- > 0;)  // what is added meanwhile waits for the next event
        if (const Callback call = calls[position])
            call(a, b, c);
    if (--depth == 0 && hasRemoved)
        forgetRemoved();
}

bool CEventManager::OnShowState()
{
    io::printf("\n----  CEventManager Instance %i  ------------------------------------------\n", number);
    unsigned defined = 0;
    for (std::size_t event = 0; event < events.size(); ++event) {
        if (!events[event].isDefined)
            continue;
        ++defined;
        io::printf("Defined Event: %i\n     ", static_cast<int>(event));
        int column = 0;
        const auto& calls = events[event].calls;
        for (auto call = calls.rbegin(); call != calls.rend(); ++call) {
            if (!*call)
                continue;
            io::printf("%-12s", call->target() ? call->target()->GetName() : "");
            if (++column % 6 == 0)
                io::printf("\n     ");
        }
        io::printf("\n");
    }
    io::printf("\nDef. events: %i (max %i)       Def. functions %i (max %i)\n", defined,
               static_cast<int>(events.size()) - 1, callCount, capacity);
    io::printf("--------------------------------------------------------------------------\n");
    return true;
}
