// The address plan: all objects of the switcher's and the panel's model, in the order of their indices. Messages reach
// them by these addresses, state areas and memories keep their records by them, on every panel alike.

#pragma once

#include "com/core/database.h"

struct ObjectRow {
    CDataBaseEntry* (*make)(int place);  // the place counts the objects of the row from 0
    TCmdDestObj address;                 // of the first; the others follow it
    const char* name;                    // with %d for their numbers
    int count = 1, firstNumber = 1;
    unsigned application = 0, attribute = 0;
};

std::span<const ObjectRow> objectTable();
void createObjects();
