// What the registers of the memories hold. They lie in the mainframe; the panel has a list of all, so that keys and
// pages can name them. It comes whole as a file, and register by register when one changes.

#pragma once

#include "com/core/types.h"

#include <string_view>

struct TRegisterListEntry {
    u8 regIndex, registerType, deleteProtection, reserved1;
    u8 shortName[8], normName[12], longName[32], text[128];  // ended by a zero
    u8 reserved2[8];
};
static_assert(sizeof(TRegisterListEntry) == 192 && offsetof(TRegisterListEntry, longName) == 24);

enum RegisterType : u8 { EMPTY_REGISTER = 0, SNAPSHOT = 1, TIMELINE = 2, ATL_REGISTER = 3 };

inline constexpr int REGISTERS = 100;  // of each memory
using RegisterList = std::array<std::array<TRegisterListEntry, REGISTERS>, 6>;
std::span<TRegisterListEntry, REGISTERS> registersOf(RegisterList& list, TCmdDestObj memory);
std::span<TRegisterListEntry, REGISTERS> registersOf(TCmdDestObj memory);  // in the panel's list

std::string_view shortNameOf(const TRegisterListEntry& entry);  // up to 4 characters
std::string_view nameOf(const TRegisterListEntry& entry);       // up to 8
std::string_view longNameOf(const TRegisterListEntry& entry);

// The file "reglst.bin", which peers may read and write.
void installRegisterList();
void removeRegisterList();
