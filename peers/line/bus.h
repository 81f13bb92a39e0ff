// What a panel on the polled bus and its application say to each other.
#pragma once

#include "platform/kernel/numbers.h"

namespace line::bus {

constexpr u8 INPUTS = 96, DELEGATIONS = 10;

// In frames to the device. Each is followed by a bit for each lamp.
enum Command : u8 { INPUT_LAMPS = 0x10, DELEGATION_LAMPS = 0x11 };

// In its answers.
enum Kind : u8 {
    KEYS = 1,      // pairs: the key, and whether it is held; delegation keys begin at 100
    GREETING = 2,  // the device has been found: the numbers of its keys
};
constexpr u8 FIRST_DELEGATION = 100;

}  // namespace line::bus
