// Events inside the panel. An object asks to be called with an event; whoever raises it calls them all at once, the
// newest first, in its own task and under the model mutex.
//
//     CEventManager::GetInstance()->CallByEvent(EV_TICK, {this, &CLamp::blink});

#pragma once

#include "com/core/callback.h"
#include "com/core/objects.h"

#include <array>
#include <vector>

// The events, and what a, b and c tell. Only what must act at once hears of a change here: lamps, displays and pages look
// at the model themselves.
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
    EV_SYSTEM_OPTION_INDEX = 24,
};

inline constexpr EGlobalEvent GLOBAL_EVENTS[] = {
    EV_TICK,
    EV_APPLICATION_SETTINGS,
    EV_VIDEO_STANDARD,
    EV_SYSTEM_OPTIONS,
    EV_PERIODIC_MESSAGES,
    EV_REMOTE_SERVICES,
    EV_SAVE_ENVIRONMENT,
    EV_APPLICATION_ALLOCATION,
    EV_SESSION_STATUS,
    EV_GPI,
    EV_PANEL_LAYERED,
    EV_SYSTEM_OPTION_INDEX,
};

class CEventManager : public CObject {
public:
    static CEventManager* GetInstance();
    static void DeleteInstance();

    void CallByEvent(EGlobalEvent event, Callback call);
    void DeleteFunction(EGlobalEvent event, Callback call);
    void TriggerEvent(EGlobalEvent event, Arg a = 0, Arg b = 0, Arg c = 0);

    const char* GetName() const override { return "EVNTMNG"; }
    bool OnShowState() override;

private:
    static constexpr int HIGHEST = 50;

    void forgetRemoved();

    int depth = 0;
    bool hasRemoved = false;
    std::array<std::vector<Callback>, HIGHEST + 1> events;  // the oldest first; empty ones were removed
};
