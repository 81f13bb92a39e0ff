// What the display tells its window on the host.
#pragma once

struct ugl_bitmap;

namespace screen {

// Hands the window a finished picture; does nothing without a window. Never waits.
void present(const ugl_bitmap& picture);
// Hands it what the display shows already.
void presentAgain();

// X11 ends a process that loses its display. After this call only the thread of the window ends, and the panel goes on
// without it.
void outliveDisplay();
// With Wayland, SDL tells the loss itself; this ends the window's thread in the same way.
void loseDisplay();
// SDL keeps a lost display, and a new window on it would end the process.
bool isDisplayLost();

}  // namespace screen
