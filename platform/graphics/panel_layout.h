// Where the keys, lamps, displays, digipots and levers of a panel lie. The table of the electronics says how they are
// arranged, and the wiring which of them a panel has; what they are called, the panel's software says all the time.
#pragma once

#include "platform/electronics/front_panel.h"

namespace panel {

struct Box {
    int x = 0, y = 0, width = 0, height = 0;

    bool has(int column, int line) const { return x <= column && column < x + width && y <= line && line < y + height; }
    int right() const { return x + width; }
    int bottom() const { return y + height; }
};

struct Control {
    electronics::Kind kind;
    electronics::Address address;
    Box box;
    electronics::Address display = NO_DISPLAY;  // above a source key: most often it has the key's name

    static constexpr electronics::Address NO_DISPLAY = 0xFFFF;
};

// All places are in pixels, at the size at which the print is easily read.
struct Layout {
    int width = 0, height = 0;
    std::vector<Box> plates;        // of the sections
    std::vector<Control> captions;  // the names of sections and of lines
    std::vector<Control> controls;

    // What a hand there would touch; null when nothing is there. Where the joystick is, two faders lie in one place:
    // this is the first.
    const Control* at(int x, int y) const;
};

Layout layOut(const electronics::FrontPanel& panel);

// As "M/E 1, transition: MIX 0x1109", or "M/E 1, bus rows: IN05 0x1005".
std::string describe(const Control& control, const electronics::FrontPanel& panel);

// How long the cap of a lever and the joystick's knob are.
constexpr int CAP = 12, STICK = 20;

}  // namespace panel
