// Which M/E each row of the panel shows. All sections of a row follow; several rows may show the same one.

#pragma once

#include "com/core/types.h"

void DelegateME(int row, u8 me);  // 0xFF: none, and the row is off
void DriveMEDelegation();         // what the panel remembers of it holds for all sections again

u8 GetBusME(int row);             // the half M/E may be coupled to another one, whose buses its row shows then

bool isSplitKeyHeld(int row);   // of its keyer section: the source keys select key signals meanwhile

void swapProgramPreset(u8 me);  // a cut has exchanged the two buses: the shift levels of their keys may go with them
