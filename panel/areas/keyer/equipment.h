// What a keyer can do: that follows from the mainframe's hardware, and for the downstream keyers outside the switcher
// from how they are installed.

#pragma once

#include "com/core/types.h"

bool isKeyerInUse(TCmdDestObj keyer);  // keyer 3 may serve as the mask bus, keyer 4 may be missing
bool hasKeyer4(u8 me);                 // fitted, in use or not
bool hasFillMatte(TCmdDestObj keyer);
bool hasMask(TCmdDestObj keyer);
