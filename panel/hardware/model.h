// How many keys this panel has. All else about its model stands with its electronics.

#pragma once

#include "com/core/panel.h"

struct PanelKeys {
    int model;
    int rows;     // of buses, the program/preset row first; their M/Es are the highest ones
    int sources;  // keys in a row
};
const PanelKeys& panelKeys();

inline bool hasMenuPanel() { return isNorvexPanel(); }

// A small panel has the rows of the highest M/Es: where its row lies among the four that the panel remembers. Messages
// count the panel's rows.
constexpr int recordRow(int row, int rows) { return row == 0 ? 0 : row + 4 - rows; }
