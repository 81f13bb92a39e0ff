// Kept memory: one file, mapped at the same address at every start, so that what the panel left there is found again,
// pointers into it included. A reset is a new process, and a power cut is only a process that ended.
#pragma once

#include "platform/board/sys.h"

#include <atomic>
#include <string>

namespace board {

// The board's own page of it: what a reset has to tell the next start, and how the world around the board stands,
// which no reset changes.
struct Kept {
    SramRecord sram;
    u32 generalPurpose;
    u32 resetAsked;  // 1 between a reset and the start that follows it
    u32 resetCause;
    u32 resetCode;

    s32 contacts;
    s32 degreesAbove40;
    s32 isTooHot;
    s32 isBatteryLow;
    char stick[3072];  // the folder on the machine, "" without a stick

    u32 signature;  // shows that the board itself has written this page
};

// Before the first start it is ordinary memory of the process.
Kept& kept();

// For what other threads change.
inline std::atomic_ref<s32> shared(s32& word) { return std::atomic_ref(word); }

// A folder belongs to one board, as long as that lives: false when another one has it. Throws std::runtime_error when
// nothing can be written there.
bool keptLock(const std::string& folder);

// Maps kept.bin in the board's folder, which is locked, and settles why the board starts. Throws std::runtime_error when
// the file or its address is not to be had.
//
// A board that is made another type of panel has other keys, and remembers what belongs to them in a file of that type:
// when it becomes the first one again, it finds all as it was.
void keptOpen(const std::string& folder, int type);

}  // namespace board
