// The event loop of a menu and what it serves: the queue of events, the windows on the screen, the devices.
//
// One pass of the loop serves the events that stand in the queue, paints what is damaged, polls all devices and waits a
// little. A running dialog makes such passes inside the handler that opened it. Everything runs in one task.
#pragma once

#include "platform/toolkit/missed.h"
#include "platform/toolkit/window.h"

#include <deque>

struct ugl_event_q;
class ZafScreenDisplay;

// --- devices ---

// Polled in every pass, whatever its state. Belongs to whoever made it.
class ZafDevice {
public:
    explicit ZafDevice(ZafEventType state) : m_state(state) {}
    ZafDevice(const ZafDevice&) = delete;
    ZafDevice& operator=(const ZafDevice&) = delete;
    virtual ~ZafDevice();

    // D_ON and D_OFF switch it, D_STATE asks; answers the state.
    virtual ZafEventType Event(const ZafEventStruct& event);
    virtual void Poll() = 0;
    virtual ZafEventType SetDeviceState(ZafEventType state) { return m_state = state; }

    ZafEventType DeviceState() const { return m_state; }

private:
    ZafEventType m_state;
};

// Posts its message to its target at every interval, at most one waiting in the queue. Ends with its target.
class ZafTimer : public ZafDevice {
public:
    ZafTimer(ZafEventType state, int ms);

    void SetTarget(ZafWindowObject* target) { m_target = target; }
    void SetMessage(long message) { m_message = message; }
    // Counts from now on.
    void SetInterval(int ms);

    void Poll() override;
    ZafEventType SetDeviceState(ZafEventType state) override;

private:
    friend class ZafEventManager;
    ZafReference<> m_target;
    long m_message = 0;
    int m_interval;  // ticks
    s64 m_due;       // when the next message is
    u64 m_posted = 0;
};

// Repeats what a finger does while it stays on an object: posts S_FIRST_REPEAT to it after the initial delay, and once
// that is heard, S_REPEAT at every repeat delay.
class ZafRepeater : public ZafTimer {
public:
    explicit ZafRepeater(ZafWindowObject* held);
    void Heard(ZafEventType repeat);
};

// --- events ---

// Why something opens, closes or changes. What a touch leads to is the operator's, and so are the events that it posts.
// What a device does in its poll happens by itself, unless it knows better.
enum class Cause : u8 {
    OPERATOR,
    ITSELF,
    REBUILD,  // what comes does the same as what goes
};

class ZafEventManager {
public:
    ZafEventManager();
    ~ZafEventManager();

    // Polled from the next pass on; may be called in a poll.
    void Add(ZafDevice* device);
    void Subtract(ZafDevice* device);

    // Copies the event to the end of the queue; no other placement than 2 is used. In the menu's task only. When the
    // target is gone before its turn, a positive code goes to the parent it had, a negative one is dropped.
    void Put(const ZafEventStruct& event, int placement = 2);
    // Sees every event that is taken from the queue, before it is dispatched.
    void SetSpy(void (*spy)(const ZafEventStruct&)) { m_spy = spy; }
    // Of what happens from now on, until the next event or poll.
    void SetCause(Cause cause) { m_cause = cause; }
    Cause GetCause() const { return m_cause; }

private:
    friend class ZafTimer;
    friend class ZafWindowManager;

    struct Entry {
        u64 number;
        Cause cause;
        ZafEventStruct event;
        std::vector<ZafReference<>> targets;  // the target and its parents
    };
    struct Polled {
        u64 number;
        ZafDevice* device;
    };

    void ReadInput();
    // Takes the next event numbered below `end`; false when there is none.
    bool Take(u64 end, ZafEventStruct& event);
    void PollAll();
    void Wait(bool busy);
    void DropTimers(const ZafWindowObject& object);

    std::deque<Entry> m_queue;
    std::vector<Polled> m_devices;
    u64 m_next = 1;  // number of the next event or device
    Cause m_cause = Cause::OPERATOR;
    void (*m_spy)(const ZafEventStruct&) = nullptr;
    ugl_event_q* m_input = nullptr;
    int m_sleep = 0;  // ticks until the next timer is due
};

// --- windows ---

// Owns popups, keypads and keyboards from Add on: they are destroyed when they close.
class ZafWindowManager {
public:
    ZafWindowManager();
    virtual ~ZafWindowManager();

    // Puts the window in front, on the screen and into focus. A window already there stays as it is.
    virtual ZafWindowObject* Add(ZafWindowObject* window, ZafWindowObject* position = nullptr);
    // Takes it off the screen without deleting it; one not there is left alone.
    virtual ZafWindowObject* Subtract(ZafWindowObject* window);
    ZafWindowObject* First() const;  // the backmost
    ZafWindowObject* Last() const;   // the front window

    // Dispatches one event: a pointer event to the object that holds the pointer or is hit, one with a target to it,
    // both on to the parents while the answer is S_UNKNOWN; an answer to a dialog to the innermost running one; any
    // other to the front window.
    ZafEventType Event(const ZafEventStruct& event);

    ZafWindowObject* FocusObject() const;  // innermost object with the focus, null if none
    // Of a window that loses the focus and closes: the press that did it does nothing else.
    void EndPress() { m_pressDone = true; }
    ZafDialogWindow* ModalDialog() const;  // innermost running dialog, null if none
    // Pointer events go to this object until the release; null gives them free.
    void SetCapture(ZafWindowObject* object);
    ZafWindowObject* Capture() const;
    // Is its press being served, or does it hold the pointer?
    bool Holds(const ZafWindowObject& object) const;

    // The object does something else from now on, though it may look the same. Where something has changed, opened or
    // closed by itself, nobody has seen it yet: for half a second a touch is meant for what was there before, and does
    // nothing. A change just after a touch is the switcher's answer to that.
    void Turn(ZafWindowObject& object);
    bool IsUnseen(const ZafPositionStruct& screen) const;  // a touch there does nothing now

    // This part of the screen is painted in the next pass.
    void Damage(const ZafRegionStruct& screen);

private:
    friend class ZafApplication;
    friend class ZafDialogWindow;
    friend class ZafWindow;
    friend class ZafWindowObject;

    // --- the loop ---
    using Ended = std::function<bool()>;
    void Loop(const Ended& ended);
    bool Pass(const Ended& ended);
    void RunDialog(ZafDialogWindow& dialog, const Ended& ended);
    void Stop();
    void Settle();
    void Close(ZafWindowObject& window);
    bool DialogAbove(ZafWindowObject& object) const;

    // --- events ---
    ZafEventType Send(ZafWindowObject& object, const ZafEventStruct& event);
    ZafEventType SendUp(ZafWindowObject* object, const ZafEventStruct& event);
    ZafEventType Pointer(const ZafEventStruct& event);
    ZafEventType Press(const ZafEventStruct& event);
    ZafEventType Deliver(ZafWindowObject& window, const ZafEventStruct& event);
    void Turn(const ZafRegionStruct& place, Cause cause);
    void FocusPressed(ZafWindowObject* object);
    ZafWindowObject* HitWindow(const ZafPositionStruct& screen) const;
    void Hold(const ZafReference<>& object);

    // --- focus, and what is forgotten with an object ---
    void MoveFocus(ZafWindowObject* object);
    void Activate(ZafWindowObject* window);
    void DropPointer(const ZafWindowObject& object);
    void Forget(ZafWindowObject& object);

    // --- painting ---
    bool Paint();
    void FirstPaint(ZafWindowObject& object);
    void Paint(ZafWindowObject& object, const ZafRegionStruct& clip);
    void Moves(ZafWindowObject& object);
    ZafRegionStruct BeginDraw(ZafWindowObject& object, const ZafRegionStruct& visible);

    struct Later {
        ZafReference<> object;
        Cause cause;
        std::function<void()> work;
    };
    struct Moved {
        ZafReference<> object;
        ZafRegionStruct from;  // where it was painted last
    };
    struct Turned {
        ZafRegionStruct place;
        Cause cause;
        s64 at;
    };
    // The finger, from press to release.
    enum Touch {
        FREE,       // nobody has taken the press: events go by hit test
        DECIDING,   // the press is being served; what comes meanwhile is swallowed
        HELD,       // by m_holder
        SWALLOWED,  // whoever held it is gone, hidden, disabled or below a dialog
    };

    ZafList m_windows;                                     // the backmost first
    std::vector<ZafReference<ZafDialogWindow>> m_dialogs;  // running, innermost last
    std::vector<ZafReference<>> m_closed;                  // to be destroyed
    std::vector<Later> m_later;
    u64 m_loopBegan = 0;  // older windows may have a handler below the running loop
    bool m_stopped = false;

    ZafReference<> m_focus, m_holder;
    Touch m_touch = FREE;
    bool m_pressDone = false;
    std::vector<Turned> m_turned;  // lately, the last one last
    s64 m_touchedAt = LONG_AGO;

    std::vector<ZafRegionStruct> m_damage;
    std::vector<Moved> m_moved;
    const ZafWindowObject* m_drawing = nullptr;
    ZafRegionStruct m_clip;
    bool m_painting = false, m_unpainted = false;  // m_unpainted: some object waits for its S_PAINT
};

// --- application ---

// One at a time: a second one has error 13.
class ZafApplication {
public:
    ZafApplication();
    ~ZafApplication();
    ZafApplication(const ZafApplication&) = delete;
    ZafApplication& operator=(const ZafApplication&) = delete;

    int Error() const { return m_error; }

    // The menu itself: each module defines its own.
    int Main();
    void LinkMain() {}

    // Runs the event loop until Stop.
    ZafEventType Control(unsigned flags = 0);
    // Also ends running dialogs, innermost first, with S_DLG_CANCEL.
    void Stop();
    // One pass without waiting, for tests; false when there was nothing to do.
    bool Pass();

    ZafWindowManager* windowManager = nullptr;
    ZafEventManager* eventManager = nullptr;

private:
    int m_error = 0;
    std::unique_ptr<ZafScreenDisplay> m_display;
    std::unique_ptr<ZafEventManager> m_events;
    std::unique_ptr<ZafWindowManager> m_windows;
};

// Says on the console that there is no application; answers 1.
int ZafNotConstructed();

// Body of the menu's task. With internal linkage, so that each module starts its own Main.
[[maybe_unused]] static inline int ZafVxWorksMain()
{
    ZafApplication application;
    return application.Error() == 13 ? ZafNotConstructed() : application.Main();
}
