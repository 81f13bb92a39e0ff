// The panel's electronics as the software works them: keys, digipots and faders are read every 10 ms, and what changed
// goes to the router; lamps and displays are written. There is one variant for each family of panels.
//
// Sections never come here: they are told of their controls (section.h), and show through `panelLamps` and
// `panelDisplays`.

#pragma once

#include "panel/hardware/lamps.h"

#include <vector>

namespace electronics {
struct Wiring;
}

class CControlpanelHardware : public CObject {
public:
    // Made for this model of panel at the first call. Never null: an unknown model is worked like the first one.
    static CControlpanelHardware* GetInstance();

    void ProcessInOutmap();  // every tick

    // --- what there is ---

    bool HasFader(unsigned fader) const;  // or axis of the joystick
    bool HasJoystick() const { return HasFader(0x5700); }
    static int ReadDilSwitch();

    // --- what it shows, in every mode ---

    virtual void SetLamp(unsigned lamp, bool on) = 0;
    virtual void ClearAllLamps() = 0;
    virtual void WriteDisplay(unsigned display, const char* text) = 0;  // four characters
    virtual void WriteAllDisplays(const char* text) = 0;
    void ClearControlpanel();

    virtual void SetFaderLamps(unsigned fader, int value, int minimum, int maximum, FaderLampDisplayMode mode);
    virtual void SetAllLowLights(bool on) = 0;
    virtual void SetLowLightLevel(u8 level) = 0;
    virtual void SetBusOnAirHighlight(int /*on-air lamp*/, bool /*on*/) {}

    // --- what only some panels have ---

    enum EDispColor { DISPLAY_NORMAL, DISPLAY_ON_AIR };
    virtual void SetMnemonicsDisplayColor(int /*row*/, EDispColor) {}
    virtual void SetMnemonicsDisplayInversion(int /*row*/, bool /*on*/) {}
    virtual void SetEffectsColorRGB(int /*row*/, u8 /*red*/, u8 /*green*/, u8 /*blue*/) {}  // keys of its keypad
    virtual void SetOnAirHLMode(u8 /*0: another colour, 1: brighter*/) {}
    virtual void SetLCDContrast(u8) {}
    virtual void SetMLCDContrast(u8) {}
    virtual void SetTFTBacklight(u8) {}
    virtual void SetLCDBacklight(u8) {}

    void Beep(int milliseconds);
    virtual void EnableKeyboard(bool /*on*/) {}
    virtual void ResetKeyboard() {}

    // --- test modes: what is touched is shown on the panel itself, and reaches no section ---

    enum ETestModeType { USER_MODE, DISPLAY_TEST, LAMP_TEST, ROW_TEST, CONNECTION, COLOUR_TEST };
    bool IsUserMode() const { return testMode == USER_MODE; }
    void SetTestMode(ETestModeType mode);
    void EnableTerminalTestOutput(bool on) { isPrinting = on; }
    virtual void TestShowButton(unsigned input, unsigned key, bool isPressed);

    bool OnShowState() override;

protected:
    explicit CControlpanelHardware(const electronics::Wiring& newWiring);

    virtual void scan() = 0;          // reads what is touched and writes the lamps
    virtual void sound(bool on) = 0;  // every tick

    // What a variant has found. `steps` are those that sections get, `read` is what the counter has gone.
    void EvaluateButton(unsigned input, unsigned key, bool isPressed);
    void evaluateDigipot(int input, int steps, int read, int scale);
    void evaluateFader(int input, int value);

    const electronics::Wiring& wiring;
    u8 lowLightLevel = 0;
    ETestModeType testMode = USER_MODE;

private:
    // A fader that rests trembles: it is heard when it goes on, or comes back far enough.
    struct Fader {
        int last = 0, reported = 0, back = 0;
        bool isRising = false;

        bool hasMoved(int value, int threshold);
    };

    void testDisplays(unsigned key, bool isPressed);
    void testLamps(unsigned key, bool isPressed);
    void testRows(unsigned key);
    void typeMainframe(unsigned key);
    void showTestMenu();
    void showTestKeys(bool on);

    std::vector<Fader> faders;
    std::vector<int> turned;  // by each digipot since the display test began
    int beepTicks = 0, scanCountdown = 1;
    int patternsLeft = 0, mainframe = 0;
    bool isPrinting = false, isHighlight = false;
    bool isTestKeyAHeld = false, isTestKeyBHeld = false;
};
