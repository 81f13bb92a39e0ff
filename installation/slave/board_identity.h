// Each board of a device has an EEPROM that tells which board it is and which logic it was programmed with.

#pragma once

#include "platform/kernel/numbers.h"

struct BoardIdentity {
    u16 hardware = 0;
    u16 logic = 0;         // which logic belongs on the board
    u16 minimumIndex = 0;  // the lowest version of it
    u16 index = 0;         // the version that it was programmed with

    bool operator==(const BoardIdentity&) const = default;
};

bool readIdentity(int board, BoardIdentity& identity);
// Writes what has changed.
bool writeIdentity(int board, const BoardIdentity& before, const BoardIdentity& after);
