// The touch screen from outside: its window on the host, finger and mouse, and what it shows.
#pragma once

#include "platform/kernel/numbers.h"

#include <string>
#include <vector>

namespace screen {

inline constexpr int WIDTH = 640, HEIGHT = 480;

// Shows the display in a window, enlarged by whole numbers. The left mouse button is the finger, the right button the
// mouse's right one. Closing it switches the board off. A second window beside it shows the panel's keys. False when
// the host has no display; without a window the process draws the same pixels.
bool open(const char* title);
void close();

// Finger and mouse send the packets of the hardware, so they pass calibration and drivers.
void touch(int x, int y);
void lift();
void rightClick();
// Touches for 4 ticks, and waits for what follows. To be called in a task.
void tap(int x, int y);
// Returns when the menu has drawn all that it knows of, and waits for input again. To be called in a task.
void settle();

struct Picture {
    int width = 0, height = 0;
    std::vector<u8> rgb;  // 3 bytes a pixel; 5 and 6 bits are widened by repeating the high ones

    bool operator==(const Picture&) const = default;
};

// What the display shows now.
Picture picture();
// How many copies have changed the display.
unsigned copies();

// Writes a picture as PNG to a path of the host; false when that fails.
bool save(const Picture& picture, const std::string& hostPath);

}  // namespace screen
