// The on-air lamps beside rows and keys: which source each of them stands for follows from what the operator has
// delegated, and is looked up whenever they are drawn.
//
//     onAirSource(me, 3).isAsync = true;      a drive step: what the mainframe tells of this source

#pragma once

#include "com/core/types.h"

// Of one source, as tally, async detection, colour corrections, keyers and transitions know it.
struct OnAirSource {
    bool isOnAir = false, isAsync = false, hasVideo = false;
    bool isBusActive = true;  // false: the keyer does without the signal
    bool isUncalibratedYuv = false, isUncalibratedRgb = false;
};

// Sources 1 program, 2 preset, 3 to 6 and 8 to 10 the fill of the keyers, 94 to 100 their keys. The video inputs 16 to
// 93 are the same for all M/Es, and stand with the last one. Any other place can be written, and is dark.
OnAirSource& onAirSource(int me, int source);
inline constexpr int ON_AIR_SOURCES = 102, FIRST_KEY_SIGNAL = 94;
inline constexpr int OF_ALL_MES = CD_HALF_ME;
int keySignal(int fill);                    // the source of the same keyer's key; 0: that is no keyer
bool hasKeyerVideo(int me, int component);  // 3 to 6 and 8 to 10: fill or key of that keyer has a picture

extern bool isLogoOnAir;  // the tally that the logo lamp may follow

void drawOnAirLamps();
void showOnAirState();
