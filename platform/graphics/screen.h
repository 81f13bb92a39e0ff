// The host's side of the screen: its window, and for tests finger, mouse and what the display shows.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstdint>
#include <string>
#include <vector>

namespace screen {

// Shows the display in a window, enlarged by whole numbers. The left mouse button is the finger, the right button the
// mouse's right one. Closing it switches the board off. A second window beside it shows the panel's keys. False when
// the host has no display; without a window the process draws the same pixels.
bool open(const char* title);
void close();

// What the window does with the mouse. They send the packets of the hardware, so calibration and drivers count.

void touch(int x, int y);
void lift();
void rightClick();
// In a test's task: touch, 4 ticks, lift, 10 ticks.
void tap(int x, int y);

struct Picture {
    int width = 0, height = 0;
    std::vector<u8> rgb;  // 3 bytes a pixel; 5 and 6 bits are widened by repeating the high ones

    bool operator==(const Picture&) const = default;
};

// What the display shows now.
Picture picture();
// Number of copies that changed the display.
unsigned copies();

// Writes a picture as PNG to a path of the host; false when that fails.
bool save(const Picture& picture, const std::string& hostPath);

}  // namespace screen
