// Every key, digipot and fader of the panel, or of a satellite panel, reaches the section that owns it through here:
// debounced, scaled and calibrated.

#pragma once

#include "panel/hardware/section.h"

class CEvaluateHwDevice : public CObject {
public:
    // A satellite panel says what its control works on; keys of this panel work on what their section says. Before the
    // panel is on air only the keys of the menu panel are heard.
    void EvaluateButton(unsigned key, bool isPressed, const TDelegation* satellite = nullptr);
    void EvaluateDigipot(unsigned digipot, int steps, int scale, const TDelegation* satellite = nullptr);
    void EvaluateFader(unsigned fader, int value, const TDelegation* satellite = nullptr);  // 0 to 4095, as it is read

    CPanelSection* GetGroupFromLogAddr(unsigned address) const
    {
        return address < 0x8000 ? sections[address >> 8] : nullptr;
    }
    void drawSections() const;            // all that differs from what is shown
    void DriveControlAreaGroups() const;  // everything, whatever is shown

    // --- keys that are held on this panel ---

    bool IsButtonPressed(unsigned key) const { return key < keys.size() && keys[key].isPressed; }
    // Grows with each press and release: while it stays, the key was held, or left alone.
    std::uint32_t GetNumberOfPressActions(unsigned key) const { return key < keys.size() ? keys[key].actions : 0; }

    // --- satellite panels ---

    void SetLearnMode(bool on) { isLearning = on; }  // they take over the controls that are touched
    static bool IsButtonRemoteDelegateable(unsigned key);

    // --- calibration, step by step; both answer the step that is reached ---

    u8 NextStepOfFaderAdjust(u8 step);
    u8 NextStepOfJoystickAdjust(u8 step);
    void CheckFaderAdjustValues();
    void CheckJoystickAdjustValues();

    const char* GetName() const override { return "EVHWDEV"; }
    bool OnShowState() override;

private:
    friend CEvaluateHwDevice& panelRouter();
    friend CPanelSection;
    CEvaluateHwDevice();

    struct Key {
        std::uint32_t actions = 0;
        int lastTick = 0;
        bool isPressed = false, isReleaseRefused = false;

        bool accepts(bool pressed);
    };
    struct Fader {
        int raw = 0, last = 0;
    };
    void setFaderAdjust(bool isUpper);
    void setJoystickAdjust(int which);

    std::array<CPanelSection*, 0x80> sections{};
    std::array<Key, 0x6000> keys{};
    std::array<Fader, 8> faders{};
    bool areFadersAdjusted = false, isFaderAdjustOn = false;
    bool isJoystickAdjusted = false, isJoystickAdjustOn = false;
    bool isLearning = false;
    std::array<unsigned, 2> lastPressed{};  // the newest first; NONE after a release
};
CEvaluateHwDevice& panelRouter();
