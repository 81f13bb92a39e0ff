// What a new value of the switcher moves on the panel, beyond the lamps that read it: a function for each class of
// object that moves something.

#pragma once

#include "com/core/types.h"

class CMessageTarget;

void driveFrom(const CMessageTarget& object, u8 kw);  // 0: all its values may be new
void driveVisible();                                  // of all M/Es: the kind of mainframe decides what counts as such
