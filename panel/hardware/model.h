// What this panel has. Outside the electronics' own tables, code asks for a feature by its name, never for a model by its
// number: the table that stands with them says which models have it.
#pragma once

#include "com/core/panel.h"
#include "platform/electronics/wiring.h"

using PanelKeys = electronics::PanelModel;
const PanelKeys& panelKeys();

inline bool hasMenuPanel() { return isNorvexPanel(); }
inline bool hasTwoLines() { return isNorvexPanel(); }  // above each keypad

// One row of keys for all keyers, aux buses and macros, in place of two for two keyers.
inline bool hasKeyRow(int row) { return (panelKeys().has.keyRows >> row & 1) != 0; }

bool hasKey(unsigned address);

// Where a row finds its keypad.
inline int keypadRow(int row) { return panelKeys().has.oneKeypad ? 0 : row; }

// A small panel has the rows of the highest M/Es: where its row lies among the four that are remembered. Messages count
// the panel's rows.
constexpr int recordRow(int row, int rows) { return row == 0 ? 0 : row + 4 - rows; }
inline int recordRow(int row)  // -1: the panel has no such row
{
    const int rows = panelKeys().rows;
    return row >= 0 && row < rows ? recordRow(row, rows) : -1;
}

// The values of the four rows as messages carry them, with zeros after the panel's last row.
inline std::array<u8, 4> byPanelRow(std::span<const u8, 4> values)
{
    std::array<u8, 4> result{};
    for (int row = 0; row < panelKeys().rows; ++row)
        result[row] = values[recordRow(row)];
    return result;
}
