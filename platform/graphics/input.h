// Touch screen, mouse and keyboard: drivers turn the bytes of a port into messages, the input service turns these into
// events. Everything here runs in the task "tUglInput", which serves one device after another.
#pragma once

#include "platform/graphics/graphics.h"

struct ugl_input_service;
struct ugl_input_driver;
struct ugl_event_q;
struct ugl_event_handler;
struct ugl_kbd_map;

enum ugl_button { UGL_LEFT = 1, UGL_RIGHT = 2, UGL_MIDDLE = 4 };  // left is also the touch
enum ugl_device_type { UGL_ABSOLUTE = 2, UGL_RELATIVE = 3 };
inline constexpr u32 UGL_POINTER_INPUT = 2;  // type of messages and events

// Begins every driver's record.
struct ugl_input_dev {
    int descriptor;
    int deviceType;
    ugl_input_service* service;
    const ugl_input_driver* driver;
};

// Requests of a driver's `control`.
inline constexpr int UGL_TYPE_GET = 9;      // int*: ugl_device_type
inline constexpr int UGL_INPUT_READY = 10;  // the descriptor has input: read and post it

struct ugl_input_driver {
    ugl_input_dev* (*open)(const char* name, const ugl_input_driver* driver);
    int (*close)(ugl_input_dev* device);
    int (*control)(ugl_input_dev* device, int request, void* argument);
};

struct ugl_input_msg {
    u32 type;
    ugl_input_dev* device;
    u16 buttonState;
    u32 positionKind;  // 1 a position on the screen, 0 a motion
    s32 x, y;
};

// Kept in files by the recorder of touches.
struct ugl_event {
    u32 type;
    u32 tick;
    s32 x, y;  // on the screen
    u8 reserved[20];
    u16 buttonState;
    u16 buttonChange;
};
static_assert(sizeof(ugl_event) == 40 && offsetof(ugl_event, buttonState) == 36);

// --- devices ---

// Opens a port with a driver; null on failure.
ugl_input_dev* uglInputDevOpen(const char* name, const ugl_input_driver* driver);
// From now on the service serves the device.
int uglInputDevAdd(ugl_input_service* service, ugl_input_dev* device);
int uglInputDevClose(ugl_input_dev* device);

extern const ugl_input_driver uglUsbPtrDriver;
// The panel has no keyboard: what the port delivers is dropped.
extern const ugl_input_driver uglPcKbdDriver;
extern const ugl_kbd_map uglKbdMap_us;
int uglInputKbdMapSet(ugl_input_service* service, ugl_input_dev* keyboard, const ugl_kbd_map* map);

// --- service ---

// Positions stay within `confine`, whatever a driver says. Null on failure.
ugl_input_service* uglInputServiceCreate(const ugl_rect* confine, int zero);
int uglInputServiceDestroy(ugl_input_service* service);
// (UGL_INPUT_SERVICE, 0, &service) finds the input service; 0 when there is one.
int uglDriverFind(int kind, int index, ugl_input_service** service);
// For drivers: the message is copied and becomes an event.
int uglInputMsgPost(ugl_input_service* service, const ugl_input_msg* message);

// --- events ---

// Every event goes into every queue. A full one drops its oldest move, and only without any its oldest event.
// Queues end with their service.
ugl_event_q* uglEventQCreate(ugl_input_service* service, int entries);
int uglEventQDestroy(ugl_event_q* queue);
// Waits until there is an event; false when the time is up. Ticks as in semTake.
bool uglEventWait(ugl_event_q* queue, int ticks);
// Takes the oldest event; false when there is none.
bool uglEventGet(ugl_event_q* queue, ugl_event* event);

int uglEventHandlerGet(ugl_input_service* service, ugl_event_handler** handler);
// To be called with (handler, 2, 1, callback, parameter). The callback gets every pointer event before it reaches a
// queue: with 0 it lets the event go on, with anything else it consumes it. Of the kernel it may only use semGive.
int uglEventCallbackChain(ugl_event_handler* handler, int type, int order,
                          int (*callback)(void* parameter, ugl_event* event, unsigned* data), void* parameter);
