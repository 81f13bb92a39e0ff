// Every key, digipot and fader of the panel, or of a satellite panel, reaches the section that owns it through here:
// debounced, scaled and calibrated.

#pragma once

#include "panel/hardware/section.h"

#include <functional>
#include <map>
#include <string>

// Takes over the controls that are touched while it learns: the link to the satellite panels.
class ControlLearner {
public:
    virtual ~ControlLearner() = default;
    virtual void learn(electronics::Kind control, unsigned address, const TDelegation& object, int value) = 0;
};

// A contact bounces: a press within 30 ms of any other event of it is refused, and with it the release that follows. A
// release is never refused for coming soon, so that no key stays held.
struct Contact {
    s64 lastEvent = 0;
    bool isReleaseRefused = false;

    bool accepts(bool isPress);
};

class CEvaluateHwDevice : public CObject {
public:
    // A satellite panel says what its control works on, and filters its own contacts; keys of this panel work on what
    // their section says. While the panel isn't connected only the keys of the menu panel are heard, and of the others
    // that they are let go.
    void EvaluateButton(unsigned key, bool isPressed, const TDelegation* satellite = nullptr);
    void EvaluateDigipot(unsigned digipot, int steps, int scale, const TDelegation* satellite = nullptr);
    void EvaluateFader(unsigned fader, int value, const TDelegation* satellite = nullptr);  // 0 to 4095, as it is read

    CPanelSection* GetGroupFromLogAddr(unsigned address) const
    {
        return address < 0x8000 ? sections[address >> 8] : nullptr;
    }
    TDelegation worksOn(unsigned address) const;  // nothing while it has no section

    bool hasNews();                 // whether what sections show may have changed since the last call
    void drawNames();               // also before the panel is connected: what keys are called
    void drawSections();            // lets all sections draw: what differs from what the panel shows goes out
    void DriveControlAreaGroups();  // the same, but everything goes out

    // --- keys that are held on this panel ---

    bool IsButtonPressed(unsigned key) const { return key < keys.size() && keys[key].isPressed; }
    // Acts after two seconds, unless one of the keys has been touched by then.
    void whenHeld(std::initializer_list<unsigned> held, std::function<void()> act);

    // --- satellite panels ---

    void SetLearnMode(ControlLearner* newLearner) { learner = newLearner; }  // null ends it

    // --- calibration, step by step: 0 begins, 1 gives up, the other steps note where faders or joystick stand ---

    // They answer the step that is reached, or at the end whether all is adjusted.
    u8 NextStepOfFaderAdjust(u8 step);     // 2 top, 3 bottom
    u8 NextStepOfJoystickAdjust(u8 step);  // 2 lowest, 3 middle, 4 highest
    u8 AreFadersAdjusted() const;          // 4, else 1
    u8 IsJoystickAdjusted() const;         // 5, else 1
    void CheckFaderAdjustValues();
    void CheckJoystickAdjustValues();
    void forgetWrongCalibration();  // when other settings have been loaded

    const char* GetName() const override { return "EVHWDEV"; }
    bool OnShowState() override;

private:
    friend CEvaluateHwDevice& panelRouter();
    friend CPanelSection;
    CEvaluateHwDevice() = default;

    struct Key {
        u32 actions = 0;  // each press and release counts, also that of a satellite panel
        bool isPressed = false;
        Contact contact;
    };
    struct Fader {
        int raw = 0, last = 0;
        int places[3]{};  // where it stood at the steps of the calibration
    };
    static constexpr u32 TRACE_EVENTS = 0x8;
    static std::string textOf(const TDelegation& object);  // for traces
    static bool isHeard(unsigned address);
    void touchSection(unsigned key, bool isPressed, const TDelegation* satellite);
    void touchOwn(unsigned key, bool isPressed);  // of this panel: it clicks, bounces, plays macros and is learned
    void learn(electronics::Kind control, unsigned address, int value) const;
    static bool notePlaces(std::span<Fader> moved, u8 step, u8 last, bool& isOn);
    void setFaderAdjust();
    void setJoystickAdjust();

    struct Hold {
        std::map<unsigned, u32> actions;  // of its keys, when it began
        std::function<void()> act;
    };
    void endHold(Arg number, Arg, Arg);

    std::map<Arg, Hold> holds;
    Arg lastHold = 0;
    std::array<CPanelSection*, 0x80> sections{};
    std::array<Key, 0x6000> keys{};
    std::array<Fader, 8> faders{};
    bool isFaderAdjustOn = false, isJoystickAdjustOn = false;
    ControlLearner* learner = nullptr;
    u32 touches = 0;
    static constexpr unsigned NONE = 0xFFFF;
    unsigned lastPressed = NONE;  // and nothing was released since
};
CEvaluateHwDevice& panelRouter();

void createSections();  // all that the panel can have
