// Kept memory: one file, mapped at the same address at every start, so that what the panel left there is found again,
// pointers into it included. A reset is a new process, and a power cut is only a process that ended.
#pragma once

#include "platform/board/sys.h"

#include <atomic>
#include <string>

namespace board {

/// The board's own page of it: what a reset has to tell the next start, and how the world around the board stands,
/// which no reset changes.
struct Kept {
    SramRecord sram;
    std::uint32_t generalPurpose;
    std::uint32_t resetAsked;  // 1 between a reset and the start that follows it
    std::uint32_t resetCause;
    std::uint32_t resetCode;

    std::int32_t contacts;
    std::int32_t degreesAbove40;
    std::int32_t isTooHot;
    std::int32_t isBatteryLow;
    char stick[3072];  // the folder on the machine, "" without a stick
};

/// Before the first start it is ordinary memory of the process.
Kept& kept();

/// For what other threads change.
inline std::atomic_ref<std::int32_t> shared(std::int32_t& word) { return std::atomic_ref(word); }

/// Maps the file and settles why the board starts. Throws std::runtime_error when the file or its address is not to be
/// had.
void keptOpen(const std::string& file);

}  // namespace board
