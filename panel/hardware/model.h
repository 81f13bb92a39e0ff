// How many bus rows and source keys this panel has. All else about its model stands with its electronics.

#pragma once

#include "com/core/panel.h"
#include "platform/electronics/wiring.h"

using PanelKeys = electronics::PanelModel;
const PanelKeys& panelKeys();

inline bool hasMenuPanel() { return isNorvexPanel(); }

// A row of buses for the program/preset M/E: it has one row of keys for all keyers, aux buses and macros.
inline bool hasKeyRow(int row)
{
    return row == 0 || (panelModel() == 31 && row == 2) || (panelModel() >= 30 && row == 3);
}

// A small panel has the rows of the highest M/Es: where its row lies among the four that are remembered. Messages count
// the panel's rows.
constexpr int recordRow(int row, int rows) { return row == 0 ? 0 : row + 4 - rows; }
inline int recordRow(int row)  // -1: the panel has no such row
{
    const int rows = panelKeys().rows;
    return row >= 0 && row < rows ? recordRow(row, rows) : -1;
}

// Larger panels with a menu have one keyer section, for the M/E of the menu.
inline bool hasOneKeyerSection() { return panelModel() == 30 || panelModel() == 31; }
inline bool isKeypadOfMenu() { return panelModel() == 30; }  // its only keypad likewise

// The values of the four rows as messages carry them, with zeros after the panel's last row.
inline std::array<u8, 4> byPanelRow(std::span<const u8, 4> values)
{
    std::array<u8, 4> result{};
    for (int row = 0; row < panelKeys().rows; ++row)
        result[row] = values[recordRow(row)];
    return result;
}
