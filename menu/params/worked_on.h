// Which object of each kind the operator worked on last. The panel remembers it over a restart, pages follow it.
#pragma once

#include "com/core/types.h"

// clang-format off
enum class Last : u8 {
    ME, WIPE, KEY, COLOR_BACKGROUND, TRANSFORM_CHANNEL, AUX, INPUT, RECORDER_CHANNEL, VTR_EMULATION, MACHINE, EDITOR,
    SUBSTITUTION_TABLE, AUX_PANEL, TALLY, SCALER, PANEL_AUX_PANEL, MEMORY,
};
// clang-format on
const char* nameOfME(u8 me);  // "PP", "ME1", "MEh"
const char* nameOfME();       // that is worked on
bool isOnMEh();               // which has no masks, patterns, chroma keys and frozen pictures

inline constexpr u8 MASTER_MEMORY = 0;  // in place of the M/E's own

// The instance code, always of one that there is.
u8 workedOn(Last kind);
// Has it been asked for since the page was made? Then the page is about it.
bool isAskedFor(Last kind);
void forgetAskedFor();
// Who looks at objects for himself, and not for the page that is shown, does so while one of these lives.
class LookAside {
public:
    LookAside();
    LookAside(const LookAside&) = delete;
    LookAside& operator=(const LookAside&) = delete;
    ~LookAside();

private:
    const unsigned before;
};
void workOn(Last kind, u8 object);
bool canWorkOnKeyer(u8 object);  // where the panel's keys go along, it must be in use
// The pages stay with the keyer that they show, whichever the panel's keys work on.
void lockKeyer(bool isLocked);
// The operator chooses it in the menu: the keyer section of the panel follows.
void delegate(Last kind, u8 object);
// The panel's positioner moves this from now on.
void delegatePositioner(const TDelegation& object);
bool isPositionerAt(const TDelegation& object);
// If it moves a channel of the effects, it goes on with the same value of this one.
void movePositionerTo(u8 channel);
