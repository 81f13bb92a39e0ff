// Events inside the panel. An object asks to be called with an event; whoever raises it calls them all at once, the
// newest first, in its own task and under the model mutex.
//
//     CEventManager::GetInstance(EVENTS_GLOBAL)->CallByEvent(EV_TICK, {this, &CLamp::blink});

#pragma once

#include "com/core/callback.h"
#include "com/core/objects.h"

#include <array>
#include <vector>

// Managers are numbered. The panel has one, for all its parts.
enum : unsigned { EVENTS_GLOBAL = 13, EVENT_MANAGERS = 14 };

// Its events, and what a, b and c tell. Only what must act at once hears of a change here: lamps,
// displays and pages look at the model themselves.
enum EGlobalEvent : int {
    EV_TICK = 1,
    EV_APPLICATION_SETTINGS = 2,  // the settings that changed; c is 0xFFFF
    EV_VIDEO_STANDARD = 3,        // 1, standard
    EV_SYSTEM_OPTIONS = 6,
    EV_PERIODIC_MESSAGES = 7,  // on or off
    EV_REMOTE_SERVICES = 9,    // 1
    EV_SAVE_ENVIRONMENT = 10,
    EV_APPLICATION_ALLOCATION = 11,
    EV_SESSION_STATUS = 16,  // the session's value
    EV_GPI = 18,             // the GPI's value
    EV_PANEL_LAYERED = 21,
    EV_APPLICATION_REPORT = 23,  // the keyword of a report about a copy, the device that tells it, whether it is good
    EV_SYSTEM_OPTION_INDEX = 24,
};

class CEventManager : public CObject {
public:
    enum Result : int { DONE, NOT_DEFINED, ALREADY_DEFINED, OUT_OF_RANGE, FULL_OR_EMPTY };

    static CEventManager* CreateInstance(unsigned number, unsigned highestEvent, unsigned capacity);
    static CEventManager* GetInstance(unsigned number);  // made for 50 events and 2500 calls if it isn't there
    static void DeleteInstance(unsigned number);

    int DefineEvent(int event);
    int CallByEvent(int event, Callback call);
    int DeleteFunction(int event, Callback call);
    void TriggerEvent(int event, Arg a = 0, Arg b = 0, Arg c = 0);

    const char* GetName() const override { return "EVNTMNG"; }
    bool OnShowState() override;

private:
    struct Event {
        bool isDefined = false;
        std::vector<Callback> calls;  // the oldest first; empty ones were removed while events ran
    };

    CEventManager(unsigned number, unsigned highestEvent, unsigned capacity);
    bool isInRange(int event) const { return event >= 0 && static_cast<unsigned>(event) < events.size(); }
    int checkEvent(int event) const;
    void forgetRemoved();

    static std::array<CEventManager*, EVENT_MANAGERS> instances;

    unsigned number;
    unsigned capacity;
    unsigned callCount = 0;
    int depth = 0;
    bool hasRemoved = false;
    std::vector<Event> events;
};
