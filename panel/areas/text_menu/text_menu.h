// A small menu on the keypad of the first row: settings of the panel and of the switcher without a touch screen, and the
// lock of the panel. The operator opens it with the duration key held and Store pressed.
//
// Bank and Store go from entry to entry, the duration and the key inhibit key through the values of one. Enter takes what
// was chosen or opens a directory, Edit goes back. A locked panel shows the entry that unlocks it, and nothing else works.

#pragma once

void restartTextMenu();  // at its first entry; what another one has begun ends with it
