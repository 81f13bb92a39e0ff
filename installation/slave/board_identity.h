// Each board of a device has an EEPROM that tells which board it is and which logic it was programmed with.

#pragma once

#include <cstdint>

struct BoardIdentity {
    std::uint16_t hardware = 0;
    std::uint16_t logic = 0;         // which logic belongs on the board
    std::uint16_t minimumIndex = 0;  // the lowest version of it
    std::uint16_t index = 0;         // the version that it was programmed with

    bool operator==(const BoardIdentity&) const = default;
};

bool readIdentity(int board, BoardIdentity& identity);
// Writes what has changed.
bool writeIdentity(int board, const BoardIdentity& before, const BoardIdentity& after);
