// In place of sources, the keys of the aux section can show the functions of a device or of a wipe generator: each key
// its name or a value, in the display above it. While a value's key is held, the matte section's first digipot turns
// it.
//
//     turnSoftKey({{CD_PP, 0x10}, 10}, 5);      the border of program/preset's first wipe generator becomes wider

#pragma once

#include "panel/hardware/section.h"

struct SoftKeyPlace {
    TCmdDestObj object;
    int place = 0;  // on three pages of 32 keys
};

// --- for other sections ---

bool SetMenuDelegation(TCmdDestObj object);  // the aux section shows its soft keys. False: it has none
bool SendMenuAnalogValue(int steps);         // turns those that are held. False: there are none

// --- for the aux section ---

bool hasSoftKeys(TCmdDestObj object);
void pressSoftKey(SoftKeyPlace key);
void turnSoftKey(SoftKeyPlace key, int steps);
Lamp softKeyLamp(SoftKeyPlace key);
Cell softKeyText(SoftKeyPlace key);
