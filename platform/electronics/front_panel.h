// What the operator touches and sees: the panel's keys, lamps, displays, digipots and faders, simulated behind the
// registers that the panel's software reads and writes.
//
// The interface works on wires. A pressed key is a 0 bit that the software may find or miss, a lamp is what the last
// strobe has latched. Whatever lies between the two is the software's.
#pragma once

#include "platform/kernel/numbers.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace electronics {

// The high byte of a control's address is its section, the low byte its number there. A key and its lamp share one.
using Address = u16;

// The first five stand in each row of the panel, with the row in the high digit: 0 is program/preset, 1 to 3 are M/E 1
// to 3. All others exist once.
enum Section : u8 {
    BUSES = 0x00,
    TRANSITION = 0x01,
    KEYER = 0x02,
    KEYPAD = 0x03,
    DSK = 0x04,
    AUX = 0x40,
    MACHINES = 0x54,
    FADE_TO_BLACK = 0x55,
    MATTE = 0x56,
    POSITIONER = 0x57,
    WIPE = 0x58,
    MASK = 0x59,
    DIAGNOSIS = 0x5A,
    DELEGATION = 0x5B,
    MENU = 0x5C,
    LOW_LIGHTS = 0x60,  // and the two sections after it
    ON_AIR_STRIPS = 0x63,
};
constexpr int withoutRow(int section) { return section < AUX ? section & 0x0F : section; }
constexpr Address addressOf(Section section, int number, int row = 0)
{
    return Address(row << 12 | section << 8 | number);
}

// Faders go from 0 to their end. Three of them are the joystick, which returns to the middle when it is let go: it
// moves the first two, and its knob the third.
constexpr int FADER_MIDDLE = 2048, FADER_END = 4095;
constexpr Address JOYSTICK_X = 0x5700, JOYSTICK_Y = 0x5701, JOYSTICK_Z = 0x5702;
constexpr bool isJoystick(Address fader) { return fader >> 8 == POSITIONER; }

// The last two are no controls, and only have names: a line of keys, by the first one that it can have, and a section,
// by its number 0.
enum class Kind { key, lamp, display, digipot, fader, line, section };

// Brightness, 0 to 255, of a lamp's own colour and of its coloured parts. Some keys glow in a colour while they are
// dark.
struct Light {
    u8 own = 0, red = 0, green = 0, blue = 0;
    bool isLit = false;

    explicit operator bool() const { return isLit; }
    bool operator==(const Light&) const = default;
};

// All calls may come from any thread; outside a task they reach the panel as an interrupt does, between two tasks.
class FrontPanel {
public:
    virtual ~FrontPanel() = default;

    // What hands do. Each call answers false when this panel has no such control.
    virtual bool key(Address key, bool down) = 0;
    virtual bool turn(Address digipot, int clicks) = 0;  // positive: to the right
    virtual bool move(Address fader, int position) = 0;

    virtual bool isHeld(Address key) const = 0;
    virtual int position(Address fader) const = 0;  // 0 for one that is not fitted
    virtual int turned(Address digipot) const = 0;  // clicks from where it was at the start
    // The software reads keys, digipots or faders, and hasn't found this one as it is.
    virtual bool isUnread(Kind kind, Address control) const = 0;

    // What is seen and heard. A control that is not fitted is dark, 0 or "".
    virtual Light lamp(Address lamp) const = 0;
    virtual int lowLight(Address lamp) const = 0;         // 0 to 15
    virtual std::string text(Address display) const = 0;  // four characters, as seen from left to right
    virtual bool beeping() const = 0;

    // What the panel's software calls a control now: it names all that has work.
    virtual void setName(Kind kind, Address address, std::string_view name) = 0;
    virtual std::string name(Kind kind, Address address) const = 0;

    virtual std::vector<Address> fitted(Kind kind) const = 0;
    virtual int placeOf(int section) const = 0;  // in the table of controls.h, which says how they are arranged
    // A number that grows when something looks different.
    virtual unsigned changes() const = 0;
};

// A hand leads a lever through all places, and a panel that missed some of them would take it for one that was moved
// unheard. So each call is the next step on the way, or none until the software has read the last one. True: the fader
// has arrived.
bool lead(FrontPanel& panel, Address fader, int position);

// As "M/E 1, transition": a row of the panel is named for the M/E that it shows.
std::string sectionName(const FrontPanel& panel, int section);

// The panel of this board, as device type and DIL switch were at the first call.
FrontPanel& frontPanel();
// Makes another panel, which is on the bus as long as it lives.
std::unique_ptr<FrontPanel> makeFrontPanel(int model, int dil);

}  // namespace electronics

// With (1, 2, 1) it answers 1 while the key is held that locks the menu. No other key is known to it.
extern "C" int GetButtonState(int, int, int);
