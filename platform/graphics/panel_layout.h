// Where the keys, lamps, displays, digipots and levers of a panel lie, and what is printed on them. The wiring says
// which of them a panel has. Tables say how the sections of each kind are arranged, so they serve every model.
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
    std::string legend;                   // '_' begins its second line
    electronics::Address name = NO_NAME;  // the display that names a source key

    static constexpr electronics::Address NO_NAME = 0xFFFF;
};

// The plate of a section, whose name stands at its top, or the name beside a row of keys.
struct Caption {
    std::string text;
    Box box;
};

// All places are in pixels, at the size at which the print is easily read.
struct Layout {
    int width = 0, height = 0;
    std::vector<Caption> sections, rows;
    std::vector<Control> controls;

    // What a hand there would touch; null when nothing is there. Where the joystick is, two faders lie in one place:
    // this is the first.
    const Control* at(int x, int y) const;
};

Layout layOut(const electronics::FrontPanel& panel);

// What the operator reads on a control, or for a source key on the display that names it.
std::string legendOf(const Control& control, const electronics::FrontPanel& panel);
// As "M/E 1, transition: MIX 0x1109", or "M/E 1, bus rows: IN05 0x1005".
std::string describe(const Control& control, const electronics::FrontPanel& panel);

// How long the cap of a lever and the joystick's knob are.
constexpr int CAP = 12, STICK = 20;

}  // namespace panel
