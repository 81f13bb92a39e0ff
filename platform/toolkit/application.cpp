#include "platform/toolkit/application.h"

#include "platform/graphics/config.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"
#include "platform/toolkit/display.h"

#include <cstring>
#include <utility>

namespace {

constexpr int INPUT_EVENTS = 256;
constexpr int IDLE_TICKS = 3;

bool s_running = false;

int ticksOf(int ms) { return kernel::ticksOf(std::chrono::milliseconds(ms)); }

}  // namespace

// --- devices ---

ZafDevice::~ZafDevice()
{
    if (ZafWindowObject::eventManager)
        ZafWindowObject::eventManager->Subtract(this);
}

ZafEventType ZafDevice::Event(const ZafEventStruct& event)
{
    if (event.type == D_ON || event.type == D_OFF)
        SetDeviceState(event.type);
    return m_state;
}

ZafTimer::ZafTimer(ZafEventType state, int ms) : ZafDevice(state) { SetInterval(ms); }

void ZafTimer::SetInterval(int ms)
{
    m_interval = std::max(ticksOf(ms), 1);
    m_due = ticksUp() + m_interval;
}

ZafEventType ZafTimer::SetDeviceState(ZafEventType state)
{
    if (state == D_ON && DeviceState() != D_ON)
        m_due = ticksUp() + m_interval;
    return ZafDevice::SetDeviceState(state);
}

void ZafTimer::Poll()
{
    ZafEventManager& events = *ZafWindowObject::eventManager;
    if (DeviceState() != D_ON || !m_target)
        return;
    if (m_due <= ticksUp()) {
        const bool waiting = !events.m_queue.empty() && events.m_queue.front().number <= m_posted;
        if (!waiting) {
            m_posted = events.m_next;
            ZafEventStruct event(m_message);
            event.target = m_target.get();
            events.Put(event);
        }
        // After a long handler the missed ones are left out.
        m_due += m_interval;
        if (m_due <= ticksUp())
            m_due = ticksUp() + m_interval;
    }
    events.m_sleep = std::min(events.m_sleep, static_cast<int>(m_due - ticksUp()));
}

ZafRepeater::ZafRepeater(ZafWindowObject* held) : ZafTimer(D_ON, ZafWindowObject::InitialDelay())
{
    SetTarget(held);
    SetMessage(S_FIRST_REPEAT);
    ZafWindowObject::eventManager->Add(this);
}

void ZafRepeater::Heard(ZafEventType repeat)
{
    if (repeat != S_FIRST_REPEAT)
        return;
    SetMessage(S_REPEAT);
    SetInterval(ZafWindowObject::RepeatDelay());
}

// --- events ---

ZafEventManager::ZafEventManager()
{
    ugl_input_service* service = nullptr;
    if (uglDriverFind(UGL_INPUT_SERVICE, 0, &service) == 0)
        m_input = uglEventQCreate(service, INPUT_EVENTS);
}

ZafEventManager::~ZafEventManager() { uglEventQDestroy(m_input); }

void ZafEventManager::Add(ZafDevice* device)
{
    if (device && std::ranges::find(m_devices, device, &Polled::device) == m_devices.end())
        m_devices.push_back({m_next++, device});
}

void ZafEventManager::Subtract(ZafDevice* device)
{
    std::erase_if(m_devices, [device](const Polled& polled) { return polled.device == device; });
}

// A device may add and take out others, and run a dialog, which polls all of them again.
void ZafEventManager::PollAll()
{
    m_sleep = IDLE_TICKS;
    const u64 end = m_next;
    for (u64 polled = 0;;) {
        const auto next = std::ranges::upper_bound(m_devices, polled, {}, &Polled::number);
        if (next == m_devices.end() || next->number >= end)
            return;
        polled = next->number;
        SetCause(Cause::ITSELF);
        next->device->Poll();
    }
}

void ZafEventManager::DropTimers(const ZafWindowObject& object)
{
    for (const Polled& polled : m_devices)
        if (auto* timer = dynamic_cast<ZafTimer*>(polled.device))
            for (const ZafWindowObject* target = timer->m_target.get(); target; target = target->Parent())
                if (target == &object) {
                    timer->m_target = nullptr;
                    break;
                }
}

void ZafEventManager::Put(const ZafEventStruct& event, int)
{
    Entry entry{m_next++, event.type == E_MOUSE ? Cause::OPERATOR : GetCause(), event, {}};
    for (ZafWindowObject* target = event.target; target; target = target->Parent())
        entry.targets.emplace_back(target);
    m_queue.push_back(std::move(entry));
}

void ZafEventManager::ReadInput()
{
    ugl_event input;
    while (m_input && uglEventGet(m_input, &input)) {
        ZafEventStruct event(E_MOUSE);
        event.rawCode = input.buttonState;
        event.position = {input.x, input.y};
        std::memcpy(event.data, &input, sizeof input);
        Put(event);
    }
}

bool ZafEventManager::Take(u64 end, ZafEventStruct& event)
{
    while (!m_queue.empty() && m_queue.front().number < end) {
        const Entry entry = std::move(m_queue.front());
        m_queue.pop_front();
        event = entry.event;
        if (event.target) {
            const auto there = std::ranges::find_if(
                entry.targets, [](const ZafReference<>& target) { return target && target->OnScreen(); });
            const bool climbed = there != entry.targets.begin();
            if (there == entry.targets.end() || (climbed && event.type <= 0))
                continue;
            event.target = there->get();
        }
        SetCause(entry.cause);
        if (m_spy)
            m_spy(event);
        return true;
    }
    return false;
}

void ZafEventManager::Wait(bool busy)
{
    if (busy || !m_input)
        taskDelay(1);
    else
        uglEventWait(m_input, std::clamp(m_sleep, 1, IDLE_TICKS));
}

// --- application ---

ZafApplication::ZafApplication()
{
    if (std::exchange(s_running, true)) {
        m_error = 13;
        return;
    }
    // One user is the display, the other the window manager.
    uglInitialize();
    uglInitialize();
    const ugl_registry_entry* entry = uglRegistryFind(UGL_DISPLAY_DEVICE, nullptr, nullptr, nullptr);
    m_display = std::make_unique<ZafScreenDisplay>(entry ? static_cast<ugl_device*>(entry->device) : nullptr);
    m_events = std::make_unique<ZafEventManager>();
    m_windows = std::make_unique<ZafWindowManager>();
    ZafWindowObject::display = m_display.get();
    ZafWindowObject::eventManager = eventManager = m_events.get();
    ZafWindowObject::windowManager = windowManager = m_windows.get();
}

ZafApplication::~ZafApplication()
{
    if (m_error)
        return;
    m_windows.reset();
    ZafWindowObject::windowManager = nullptr;
    ZafWindowObject::eventManager = nullptr;
    ZafWindowObject::display = nullptr;
    m_events.reset();
    m_display.reset();
    uglDeinitialize();
    uglDeinitialize();
    s_running = false;
}

ZafEventType ZafApplication::Control(unsigned)
{
    windowManager->Loop([this] { return windowManager->m_stopped; });
    windowManager->m_stopped = false;
    return 0;
}

void ZafApplication::Stop() { windowManager->Stop(); }

bool ZafApplication::Pass()
{
    const bool busy = windowManager->Pass([] { return false; });
    eventManager->SetCause(Cause::OPERATOR);
    return busy;
}

int ZafNotConstructed()
{
    io::printf("The ZafApplication object was not fully constructed.\n");
    return 1;
}
