// What the pages of the effects memories share. They work on the memory of an M/E, or on the master memory.
#pragma once

#include "com/memory/memory.h"
#include "menu/controls/page.h"
#include "menu/pages/home/identifiers.h"

extern const Page CYMenuEditEMemBase;

bool isOnMasterMemory();
const CMemo* memoryNow();  // null: there is none
bool isAmericanMemory();     // the operator edits sequences in the americanized way
bool isEdited();           // a register
constexpr Parm memory(u8 kw, u16 index = 0) { return {MOT_EMEM, kw, Parm::theLast, index}; }
