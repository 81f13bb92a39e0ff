// What the operator touches and sees: the panel's keys, lamps, displays, digipots and faders, simulated behind the
// registers that the panel's software reads and writes.
//
// The interface works on wires. A pressed key is a 0 bit that the software may find or miss, a lamp is what the last
// strobe has latched. Whatever lies between the two is the software's.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace electronics {

// Of a control: its section in the high byte, its number in the low byte. A key and its lamp share one.
using Address = u16;

enum class Kind { key, lamp, lowLight, display, digipot, fader };

// Brightness, 0 to 255, of a lamp's own colour and of its coloured parts.
struct Light {
    u8 own = 0, red = 0, green = 0, blue = 0;

    explicit operator bool() const { return own || red || green || blue; }
    bool operator==(const Light&) const = default;
};

// All calls may come from any thread; outside a task they reach the panel as an interrupt does, between two tasks.
class FrontPanel {
public:
    virtual ~FrontPanel() = default;

    // Hands. False when this panel has no such control.
    virtual bool key(Address key, bool down) = 0;
    virtual bool turn(Address digipot, int clicks) = 0;  // positive: to the right
    virtual bool move(Address fader, int position) = 0;  // 0 to 4095; the joystick is 0x5700, 0x5701, 0x5702

    virtual bool isHeld(Address key) const = 0;
    virtual int position(Address fader) const = 0;  // 0 for one that is not fitted
    virtual int turned(Address digipot) const = 0;  // clicks from where it was at the start

    // Eyes and ears. What is not fitted is dark, 0 or "".
    virtual Light lamp(Address lamp) const = 0;
    virtual int lowLight(Address lamp) const = 0;         // 0 to 15
    virtual std::string text(Address display) const = 0;  // four characters, as seen from left to right
    virtual bool beeping() const = 0;

    // For a picture: what there is, and a number that grows when something looks different.
    virtual std::vector<Address> fitted(Kind kind) const = 0;
    virtual unsigned changes() const = 0;
};

// The panel of this board, as device type and DIL switch were at the first call.
FrontPanel& frontPanel();

// Of the high byte of an address, for people.
std::string sectionName(int section);

// Another one, on the bus while it lives.
std::unique_ptr<FrontPanel> makeFrontPanel(int model, int dil);

}  // namespace electronics

// Of the key that locks the menu, with (1, 2, 1): 1 while it is held. No other is known.
extern "C" int GetButtonState(int, int, int);
