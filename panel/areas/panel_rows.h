// Which M/E each row of the panel shows. All sections of a row follow; several rows may show the same one.

#pragma once

#include "com/core/types.h"

inline constexpr int PANEL_ROWS = 4;  // that the panel remembers; a small one has fewer

// With 0xFF the row shows none, and is off. What it showed before the half M/E, it shows again after it.
void DelegateME(int row, u8 me);

// What a row shows follows from what was chosen and from what is there. Either may have changed: what belongs to the
// M/E goes along. True: a row shows another one, or the menu panel does.
bool followMEs();
void followMenuPanel();  // positioner and pages go to its M/E

// The M/E whose buses the row shows: that of the row, unless it is the half M/E and coupled to another one.
u8 GetBusME(int row);

// While this key of the row's keyer section is held, source keys select key signals, until KEY BUS ends it.
bool isSplitKeyHeld(int row);

void swapProgramPreset(u8 me);  // after a cut the shift levels change places with the buses, if the operator likes that
