// What the pages of the effects memories share. They work on the memory of an M/E, or on the master memory.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/memory/memory.h"
#include "menu/controls/page.h"

extern const Page CYMenuEditEMemBase;
// What the pages of a register and its sequence share besides.
extern const Page CYMenuEditEMemTimelineTabs;

bool isOnMasterMemory();
const CMemo* memoryNow();  // null: there is none
bool isAmericanMemory();   // the operator edits sequences in the americanized way
bool isStandardMemory();
bool isEdited();      // a register
int shownSequence();  // the register whose steps are shown: the one that is edited, or else the one on program
// The operator wants to see the register on program, unless he edits another one. Answers the one that he sees.
int showProgramRegister();
template <class... Bytes>
void tellMemory(EArgClass argumentClass, u8 kw, Bytes... bytes)
{
    CYMParameter({MOT_EMEM, CMemo::Operation}).Send(argumentClass, kw, std::array{static_cast<u8>(bytes)...});
}
constexpr Parm memory(u8 kw, u16 index = 0) { return {.type = MOT_EMEM, .kw = kw, .index = index}; }
