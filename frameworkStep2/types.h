#pragma once

// What the operations of the environment answer.

#include "platform/kernel/numbers.h"

using RetVal = s32;

inline constexpr RetVal RV_OK = 0;
inline constexpr RetVal RV_FAILED = -1;
inline constexpr RetVal RV_BAD_PARAM = -3;
inline constexpr RetVal RV_NO_MSG = -8;  // all messages are in use
