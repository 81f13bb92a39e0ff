// The panel's electronics as the software works them: keys, digipots and faders are read every 10 ms, and what changed
// goes to the router; lamps and displays are written. There is one variant for each family of panels.
//
// Sections never come here: they are told of their controls (section.h), and show through `panelLamps` and
// `panelDisplays`.

#pragma once

#include "panel/hardware/lamps.h"
#include "platform/electronics/wiring.h"

#include <string_view>

class CControlpanelHardware : public CObject {
public:
    // Made for this model of panel at the first call. Never null: an unknown model is worked like the first one.
    static CControlpanelHardware* GetInstance();
    static int ReadDilSwitch();

    void ProcessInOutmap();                            // every tick
    bool ScansNextTick() const { return isScanNext; }  // keys are read then, and lamps written

    bool HasFader(unsigned fader) const;  // or axis of the joystick
    bool HasJoystick() const { return HasFader(electronics::JOYSTICK_X); }

    // --- what it shows, in every mode ---

    virtual void SetLamp(unsigned lamp, bool on) = 0;
    virtual void ClearAllLamps() = 0;
    virtual void WriteDisplay(unsigned display, std::string_view text) = 0;  // four characters
    virtual void WriteAllDisplays(std::string_view text);
    void ClearControlpanel();

    virtual void SetFaderLamps(unsigned fader, const LampColumn& column);
    virtual void SetAllLowLights(bool on) = 0;
    virtual void SetLowLightLevel(u8 level) = 0;
    virtual void SetBusOnAirHighlight(int /*on-air lamp*/, bool /*on*/) {}

    // --- what only some panels have ---

    enum EDispColor { DISPLAY_NORMAL, DISPLAY_ON_AIR };
    virtual void SetMnemonicsDisplayColor(int /*row*/, EDispColor) {}
    virtual void SetMnemonicsDisplayInversion(int /*row*/, bool /*on*/) {}
    virtual void SetEffectsColorRGB(int /*row*/, u8 /*red*/, u8 /*green*/, u8 /*blue*/) {}  // keys of its keypad
    virtual void SetOnAirHLMode(u8 /*0: another colour, 1: brighter*/) {}
    virtual void SetLCDContrast(unsigned) {}  // these four 0 to 15
    virtual void SetMLCDContrast(unsigned) {}
    virtual void SetTFTBacklight(unsigned) {}
    virtual void SetLCDBacklight(unsigned) {}

    void Beep(int milliseconds);
    virtual void EnableKeyboard(bool /*on*/) {}
    virtual void ResetKeyboard() {}

    // --- test modes: what is touched is shown on the panel itself, and reaches no section ---

    enum ETestModeType { USER_MODE, DISPLAY_TEST, LAMP_TEST, ROW_TEST, CONNECTION, COLOUR_TEST };
    bool IsUserMode() const { return testMode == USER_MODE; }
    void SetTestMode(ETestModeType mode);
    void EnableTerminalTestOutput(bool on) { isPrinting = on; }
    virtual void TestShowButton(unsigned input, unsigned key, bool isPressed);

    const char* GetName() const override { return "CPHARDWARE"; }

protected:
    // `turns` is -1 where the counter of a digipot that is turned to the right goes down.
    explicit CControlpanelHardware(const electronics::Wiring& newWiring, int newTurns);

    virtual void scan() = 0;          // reads what is touched and writes the lamps
    virtual void sound(bool on) = 0;  // every tick

    // What a variant has found.
    void EvaluateButton(unsigned input, bool isPressed);
    void evaluateDigipot(int input, int steps, int counted, int scale);
    void evaluateFader(int input, int value);

    // How many lamps beside a lever are lit: one is from this part of its step on.
    static constexpr int COLUMN_LAMPS = 15;
    static int litLamps(const LampColumn& column, int part);

    // For the shell: in hexadecimal, each line begins with the numbers of its values.
    static void showValues(const char* title, std::span<const u8> values);
    static void showValues(const char* title, std::span<const u16> values);

    const electronics::Wiring& wiring;
    u8 lowLightLevel = 0;  // the electronics take the upper four bits
    ETestModeType testMode = USER_MODE;

private:
    // A fader that rests trembles: it is heard when it goes on, or comes back far enough.
    struct Fader {
        int last = 0, reported = 0, back = 0;
        bool isRising = false;

        bool hasMoved(int value, int threshold);
    };

    bool switchesTestMode(unsigned key, bool isPressed);

    void showTestMenu();
    void showTestKeys(bool on);
    void showTouched(unsigned control, int value);
    void testDisplays(unsigned key, bool isPressed);
    void testLamps(unsigned key, bool isPressed);
    void testRows(unsigned key);
    void typeMainframe(unsigned key);
    void showMainframe();
    void testDigipot(int input, unsigned digipot, int steps, int counted);
    void testFader(unsigned fader, int value);

    const int turns;
    std::vector<Fader> faders;
    std::vector<int> turned;  // by each digipot since the display test began
    int beepTicks = 0;
    bool isScanNext = false;
    int patternsLeft = 0, mainframe = 0;
    bool isPrinting = false, isHighlighted = false;
    bool isFirstTestKeyHeld = false, isSecondTestKeyHeld = false;
};

// By the variants' own files.
CControlpanelHardware* createShiftHardware(const electronics::Wiring& wiring);
CControlpanelHardware* createSwitchHardware(const electronics::Wiring& wiring);
