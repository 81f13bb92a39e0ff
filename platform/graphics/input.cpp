// The task "tUglInput" waits for input of any device and has its driver read it. A message becomes an event, which
// passes the callbacks and then goes into every queue.
#include "platform/graphics/input.h"

#include "platform/graphics/config.h"
#include "platform/graphics/screen.h"
#include "platform/io/device.h"
#include "platform/kernel/kernel.h"

#include <deque>
#include <map>
#include <utility>

// Owned by the service. Whether there is something to read is decided by `events`; the binary
// semaphores only wake a waiting task, since several gives in a row count as one.
struct ugl_event_q {
    ugl_event_q(ugl_input_service* source, int entries) : service(source), room(static_cast<std::size_t>(entries)) {}
    ugl_event_q(const ugl_event_q&) = delete;
    ugl_event_q& operator=(const ugl_event_q&) = delete;
    ~ugl_event_q()
    {
        semDelete(arrived);
        semDelete(idle);
    }

    ugl_input_service* service;
    std::size_t room;
    std::deque<ugl_event> events;
    SEM_ID arrived = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    SEM_ID idle = semBCreate(SEM_Q_FIFO, SEM_EMPTY);  // its reader has nothing to do
    // Set by the first uglEventWait and never reset. settle() waits only for queues that have it.
    bool hasReader = false;
};

namespace {

// `type` selects the events the function is called for. A result other than 0 consumes the event.
struct Callback {
    u32 type;
    int order;
    int (*function)(void*, ugl_event*, unsigned*);
    void* parameter;
};

}  // namespace

struct ugl_event_handler {
    std::vector<Callback> callbacks;  // by order
};

// Shared by the input task and the tasks that call the functions below. It owns its queues and
// callbacks but not its devices, which their drivers create and delete.
struct ugl_input_service {
    explicit ugl_input_service(const ugl_rect& area) : confine(area) {}
    ugl_input_service(const ugl_input_service&) = delete;
    ugl_input_service& operator=(const ugl_input_service&) = delete;
    ~ugl_input_service() { semDelete(begun); }

    const ugl_rect confine;
    int task = 0;
    SEM_ID begun = semBCreate(SEM_Q_FIFO, SEM_EMPTY);  // the task, with the devices as they are now
    std::vector<ugl_input_dev*> devices;
    // Kept apart for each device, so that a release on one doesn't cancel a button still held on
    // another.
    std::map<const ugl_input_dev*, u16> buttons;  // those held down, device by device
    // The union of all held buttons at the last message, from which the next change is computed.
    u16 buttonState = 0;
    std::vector<std::unique_ptr<ugl_event_q>> queues;
    ugl_event_handler handler;
};

// Has no contents: uglInputKbdMapSet only checks that a map was given.
struct ugl_kbd_map {};
const ugl_kbd_map uglKbdMap_us{};

namespace {

constexpr int PRIORITY = 60;

// One position for all devices, so a mouse moves on from where the last touch was.
struct Pointer {
    int x = screen::WIDTH / 2, y = screen::HEIGHT / 2;
} pointer;

void inputTask(ugl_input_service* service)
{
    // Tells devicesChanged() that this run has begun and that an earlier one no longer uses a
    // device.
    semGive(service->begun);
    for (;;) {
        fd_set waiting;
        FD_ZERO(&waiting);
        // With no devices, select gets a count of 0 and an empty set, and the task just sleeps
        // until it is restarted. With descriptors 5 and 8 the count is 9.
        int highest = -1;
        for (const ugl_input_dev* device : service->devices) {
            FD_SET(device->descriptor, &waiting);
            highest = std::max(highest, device->descriptor);
        }
        if (io::select(highest + 1, &waiting, nullptr, nullptr, WAIT_FOREVER) <= 0)
            taskSuspend(0);  // a port has gone; the next change of the devices starts the task anew
        const std::vector<ugl_input_dev*> ready = service->devices;
        for (ugl_input_dev* device : ready)
            if (FD_ISSET(device->descriptor, &waiting))
                device->driver->control(device, UGL_INPUT_READY, nullptr);
    }
}

// The task waits for the devices it knew: it starts anew whenever they change. Before it has, it may still work on one.
void devicesChanged(const ugl_input_service& service)
{
    // Drops a signal left from an earlier start. Otherwise the wait at the end would return before
    // the restarted task has begun.
    semTake(service.begun, NO_WAIT);
    taskRestart(service.task);
    // Needed when the task had suspended itself after a failed select.
    taskResume(service.task);
    semTake(service.begun, WAIT_FOREVER);
}

// Moves are dropped first because a lost press or release would leave the reader with a wrong
// button state. With room for 3, a queue of press, move, move that gets a release becomes press,
// move, release.
void put(ugl_event_q& queue, const ugl_event& event)
{
    if (queue.events.size() >= queue.room) {
        const auto move = std::find_if(queue.events.begin(), queue.events.end(),
                                       [](const ugl_event& old) { return old.buttonChange == 0; });
        queue.events.erase(move == queue.events.end() ? queue.events.begin() : move);
    }
    queue.events.push_back(event);
    semGive(queue.arrived);
}

}  // namespace

// --- devices ---

ugl_input_dev* uglInputDevOpen(const char* name, const ugl_input_driver* driver)
{
    return name && driver ? driver->open(name, driver) : nullptr;
}

int uglInputDevAdd(ugl_input_service* service, ugl_input_dev* device)
{
    if (!service || !device)
        return -1;
    // Set before the task learns of the device, since the driver posts its messages to
    // `device->service`.
    device->service = service;
    service->devices.push_back(device);
    devicesChanged(*service);
    return 0;
}

int uglInputDevClose(ugl_input_dev* device)
{
    if (!device)
        return -1;
    // The device leaves the list and the task starts anew before the driver closes it, so that the
    // task no longer uses a closed descriptor or a deleted record. A device that was never added,
    // or whose service has ended, has no service and is just closed.
    if (ugl_input_service* service = device->service) {
        std::erase(service->devices, device);
        // Otherwise a button held at this moment would stay in the union for good.
        service->buttons.erase(device);
        devicesChanged(*service);
    }
    return device->driver->close(device);
}

int uglInputKbdMapSet(ugl_input_service* service, ugl_input_dev* keyboard, const ugl_kbd_map* map)
{
    return service && keyboard && map ? 0 : -1;
}

// --- service ---

ugl_input_service* uglInputServiceCreate(const ugl_rect* confine, int)
{
    if (!confine)
        return nullptr;
    auto service = std::make_unique<ugl_input_service>(*confine);
    // The task keeps this address until it is deleted. If it can't be spawned, the service is
    // deleted again on return.
    service->task = taskSpawn("tUglInput", PRIORITY, 0, 20000, inputTask, service.get());
    return service->task == ERROR ? nullptr : service.release();
}

int uglInputServiceDestroy(ugl_input_service* service)
{
    if (!service)
        return -1;
    // The task goes first because it uses the service's devices and semaphore. The devices stay
    // open, and without a service they can still be closed later.
    taskDelete(service->task);
    for (ugl_input_dev* device : service->devices)
        device->service = nullptr;
    delete service;
    return 0;
}

int uglDriverFind(int kind, int index, ugl_input_service** service)
{
    // The service must have been entered in the registry, in the `device` field;
    // uglInputServiceCreate doesn't do that.
    const ugl_registry_entry* entry =
        kind == UGL_INPUT_SERVICE && index == 0 ? uglRegistryFind(kind, 0, 0, 0) : nullptr;
    if (!entry || !service)
        return -1;
    *service = static_cast<ugl_input_service*>(entry->device);
    return 0;
}

int uglInputMsgPost(ugl_input_service* service, const ugl_input_msg* message)
{
    if (!service || !message || message->type != UGL_POINTER_INPUT)
        return -1;
    const ugl_rect& confine = service->confine;
    const bool absolute = message->positionKind == 1;
    // A motion is added to the old position, a position replaces it. The clamped value is kept: at
    // a right edge of 639, a motion of 5 from 638 gives 639, and a following -1 acts at once.
    pointer.x = std::clamp(message->x + (absolute ? 0 : pointer.x), confine.left, confine.right);
    pointer.y = std::clamp(message->y + (absolute ? 0 : pointer.y), confine.top, confine.bottom);

    // A mouse that moves while a finger rests on the screen doesn't lift the finger.
    service->buttons[message->device] = message->buttonState;
    u16 state = 0;
    for (const auto& [device, held] : service->buttons)
        state |= held;

    // Cleared, so that the reserved bytes are 0 in events written to files.
    ugl_event event{};
    event.type = UGL_POINTER_INPUT;
    event.tick = tickGet();
    event.x = pointer.x;
    event.y = pointer.y;
    event.buttonState = state;
    // The bits that differ from the last state: from 1 to 3 the change is 2. The new state is
    // stored before the callbacks run, so a consumed event counts for the next change too.
    event.buttonChange = state ^ std::exchange(service->buttonState, state);
    unsigned data = 0;
    // The callbacks run in the posting task and may alter the event that later callbacks and the
    // queues get. The first one to consume it ends the chain, which still counts as success.
    for (const Callback& callback : service->handler.callbacks)
        if (callback.type == event.type && callback.function(callback.parameter, &event, &data) != 0)
            return 0;
    for (const auto& queue : service->queues)
        put(*queue, event);
    return 0;
}

// The position after the newest message, which may be ahead of the events still waiting in a
// queue.
int uglCursorPositionGet(ugl_device* device, int* x, int* y)
{
    if (!device || !x || !y)
        return -1;
    *x = pointer.x;
    *y = pointer.y;
    return 0;
}

// --- events ---

ugl_event_q* uglEventQCreate(ugl_input_service* service, int entries)
{
    if (!service || entries <= 0)
        return nullptr;
    // Held by pointer, so the address given to the caller stays the same when the list grows.
    service->queues.push_back(std::make_unique<ugl_event_q>(service, entries));
    return service->queues.back().get();
}

int uglEventQDestroy(ugl_event_q* queue)
{
    if (!queue)
        return -1;
    std::erase_if(queue->service->queues, [&](const auto& kept) { return kept.get() == queue; });
    return 0;
}

bool uglEventWait(ugl_event_q* queue, int ticks)
{
    // Coming here with an empty queue means that everything taken before has been dealt with; that
    // is what settle() waits for.
    queue->hasReader = true;
    if (queue->events.empty())
        semGive(queue->idle);
    // The semaphore is still full when an event was taken without waiting: then it waits once more.
    while (queue->events.empty())
        if (semTake(queue->arrived, ticks) != OK)
            return false;
    return true;
}

bool uglEventGet(ugl_event_q* queue, ugl_event* event)
{
    if (queue->events.empty())
        return false;
    *event = queue->events.front();
    queue->events.pop_front();
    return true;
}

// The handler is part of the service and ends with it.
int uglEventHandlerGet(ugl_input_service* service, ugl_event_handler** handler)
{
    if (!service || !handler)
        return -1;
    *handler = &service->handler;
    return 0;
}

int uglEventCallbackChain(ugl_event_handler* handler, int type, int order,
                          int (*callback)(void* parameter, ugl_event* event, unsigned* data), void* parameter)
{
    if (!handler || !callback)
        return -1;
    // Goes before the first callback of a higher order, so those of equal order run as they were
    // added: a new 1 in 1, 3 gives 1, 1, 3.
    const auto place = std::find_if(handler->callbacks.begin(), handler->callbacks.end(),
                                    [&](const Callback& other) { return other.order > order; });
    handler->callbacks.insert(place, {static_cast<u32>(type), order, callback, parameter});
    return 0;
}

// --- mouse and keyboard ---

namespace {

ugl_input_dev* openPort(const char* name, const ugl_input_driver* driver)
{
    const int descriptor = io::open(name, O_RDONLY);
    if (descriptor < 0)
        return nullptr;
    // With no options set the port is raw: bytes arrive as sent, without line editing or
    // translation.
    io::ioctl(descriptor, FIOSETOPTIONS, 0);
    // Drops what came in before the port was opened, as it may begin in the middle of a packet.
    io::ioctl(descriptor, FIOFLUSH);
    return new ugl_input_dev{descriptor, UGL_RELATIVE, nullptr, driver};
}

int closePort(ugl_input_dev* device)
{
    io::close(device->descriptor);
    delete device;
    return 0;
}

// A failed request counts as nothing waiting, which ends the reading loop.
int waitingBytes(const ugl_input_dev* device)
{
    int count = 0;
    return io::ioctl(device->descriptor, FIONREAD, &count) == 0 ? count : 0;
}

int uglUsbPtrReadMessages(ugl_input_dev* device)
{
    // Reads whole packets only, so that the read needn't wait for missing bytes. Of 7 waiting
    // bytes, two packets are read and one byte stays for the next call.
    while (waitingBytes(device) >= 3) {
        u8 packet[3];
        if (io::read(device->descriptor, packet, sizeof packet) != sizeof packet)
            return -1;
        // Reset before posting, so that callbacks already see it as 0.
        lastPs2ModeAbsolute = 0;
        ugl_input_msg message{};
        message.type = UGL_POINTER_INPUT;
        message.device = device;
        // Only the three button bits are kept: 0x09 becomes UGL_LEFT.
        message.buttonState = packet[0] & (UGL_LEFT | UGL_RIGHT | UGL_MIDDLE);
        message.x = static_cast<s8>(packet[1]);
        // The mouse counts upwards, the screen downwards: 0x03 becomes -3. Both motions are signed
        // bytes, so 0xFB is -5.
        message.y = -static_cast<s8>(packet[2]);
        uglInputMsgPost(device->service, &message);
    }
    return 0;
}

int usbPointerControl(ugl_input_dev* device, int request, void* argument)
{
    if (device && request == UGL_INPUT_READY)
        return uglUsbPtrReadMessages(device);
    if (device && request == UGL_TYPE_GET && argument) {
        *static_cast<int*>(argument) = device->deviceType;
        return 0;
    }
    return -1;
}

int keyboardControl(ugl_input_dev* device, int request, void*)
{
    if (!device || request != UGL_INPUT_READY)
        return -1;
    // The bytes must be removed even though nobody wants them: otherwise select would report the
    // port again at once, and the task would never rest.
    return io::ioctl(device->descriptor, FIOFLUSH);
}

}  // namespace

const ugl_input_driver uglUsbPtrDriver{openPort, closePort, usbPointerControl};
const ugl_input_driver uglPcKbdDriver{openPort, closePort, keyboardControl};

// --- from outside ---

// A pass that has already begun may have missed what was done last, the one after it hasn't.
void screen::settle()
{
    constexpr int PASSES = 2, PATIENCE_TICKS = 1000;
    ugl_input_service* service = nullptr;
    if (uglDriverFind(UGL_INPUT_SERVICE, 0, &service) != 0)
        return;
    // Gathered before the first wait, so that the list of queues isn't walked while other tasks
    // run and may change it.
    std::vector<SEM_ID> readers;
    for (const auto& queue : service->queues)
        if (queue->hasReader)
            readers.push_back(queue->idle);
    for (const SEM_ID reader : readers) {
        // Drops an old signal, given before the caller's last action. Each take then ends when the
        // reader comes back to an empty queue, or after the patience is used up, so a busy reader
        // delays the caller by 2000 ticks at most.
        semTake(reader, NO_WAIT);
        for (int pass = 0; pass < PASSES; ++pass)
            semTake(reader, PATIENCE_TICKS);
    }
}
