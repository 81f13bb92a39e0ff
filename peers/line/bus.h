// What a panel on the polled bus and its application say to each other.
#pragma once

#include "platform/kernel/numbers.h"

namespace line::bus {

constexpr u8 INPUTS = 96, DELEGATIONS = 10;

// In frames to the device. Those for lamps are followed by a bit for each.
enum Command : u8 { INPUT_LAMPS = 0x10, DELEGATION_LAMPS = 0x11, GREET = 0x12 };

// In its answers.
enum Kind : u8 {
    KEYS = 1,      // pairs: the key, and whether it is held; delegation keys begin at 100
    GREETING = 2,  // the numbers of its keys, when it is asked to greet
};
constexpr u8 FIRST_DELEGATION = 100;

}  // namespace line::bus
