// The panel's lamps, as sections see them. They may be told to show the same again and again: only lamps that differ go
// out. Blinking is a state like any other, so whoever draws needs no clock.
//
// A state is held back as "sent" only where the electronics always take it. What they take or ignore by an option of
// the panel, as the strips along the bus rows, is handed over each time: they know themselves what has changed.

#pragma once

#include "panel/hardware/section.h"

#include <map>

class CLamp : public CObject {
public:
    void SetLamp(unsigned lamp, Lamp state);
    Lamp GetLamp(unsigned lamp) const { return lamp < states.size() ? states[lamp] : Dark; }
    // Once, to confirm: the other way round, then lit, then dark, then as before.
    void Flash(unsigned lamp, Lamp speed = Slow);
    // Shows this for a while, whatever the section that draws the lamp says.
    void Override(unsigned lamp, Lamp state);
    void EndOverrides();
    void SetFaderLamps(unsigned fader, const LampColumn& column);
    void SetBusOnAirHighlight(int onAirLamp, bool on);  // the strip along a bus row, or the colour of its keys
    void SetEffectsColorRGB(int row, u8 red, u8 green, u8 blue);  // of the keys of that row's keypad
    void drawBrightness();                                        // of everything that shines, as the operator likes it

    void StartBlinking();

    // Off while the panel starts or connects. When it is on again, everything goes out anew.
    void EnableDrive(bool on);
    void EnableBlinking(bool on) { isBlinkingEnabled = on; }
    void Forget();  // somebody else has used the lamps: everything goes out anew

    // Whether a lamp in this state is lit at this moment: all that blink alike do so together.
    bool isLit(Lamp state) const { return state >= Slow ? phases[state - Slow] : state == Lit; }

    const char* GetName() const override { return "LAMP"; }
    bool OnShowState() override;

private:
    friend CLamp& panelLamps();
    CLamp();
    bool isOpen() const;
    Lamp shown(unsigned lamp) const;
    void show(unsigned lamp);
    void blink(Arg, Arg, Arg);
    void glint(Arg, Arg, Arg);
    void showAll(Lamp first);

    struct Flashing {
        unsigned lamp = 0;
        int stepsLeft = 0;
        bool isLit = false;
        Lamp speed = Slow;

        bool isOn(unsigned which) const { return stepsLeft > 0 && lamp == which; }
    };
    enum Sent : u8 { Off, On, Unknown };

    std::array<Lamp, 0x6000> states{};
    std::array<Sent, 0x6000> sent;
    std::map<unsigned, Lamp> overrides;
    std::map<unsigned, LampColumn> sentColumns;
    std::array<int, 7> sentBrightness{};  // -1: not known
    std::array<Flashing, 8> flashing{};
    std::array<bool, 3> phases{};  // slow, fast, glint
    bool isDriveEnabled = true, isBlinkingEnabled = true, isSecondStep = true;
    int glintTick = 0;
};
CLamp& panelLamps();
