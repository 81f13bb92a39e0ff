// Copying by hand: the operator holds the key of what he copies and the key of what it shall be copied onto, both for
// two seconds. A beep tells that it is done.

#pragma once

#include "com/core/types.h"

#include <optional>

struct CopyEnd {
    static constexpr u8 WHOLE_ME = 0xF0;  // as the object's instance code
    static constexpr u8 ALL = 0xBA;       // of a memory: not a single register, but its content now

    TCmdDestObj object;
    unsigned key = 0;
    u8 memoryRegister = ALL;
};

// Of the keys that may be held beside the one that is pressed, the only one that is: what it stands for is copied.
std::optional<CopyEnd> onlyHeld(std::span<const CopyEnd> keys);

bool CopyVideoObject(const CopyEnd& source, const CopyEnd& target);  // false: the operator does without it
