#pragma once

// What the supervisor of the polled bus tells in the log.

#include "platform/kernel/numbers.h"

extern u8 diagOutFlg;    // bits; any of them also lets changes and faults be told
extern u8 diagOutLogNo;  // the device whose frames are told, 0xFF all

enum MpkDiagnosis : u8 {
    MPK_ACKS = 0x01,
    MPK_FRAMES = 0x02,
    MPK_COMMANDS = 0x04,
    MPK_ANSWERS = 0x05,
    MPK_TIMEOUTS = 0x40,
    MPK_ALL = 0xFF,
};

inline bool isLogged(u8 bits) { return (diagOutFlg & bits) != 0; }
inline bool isLogged(u8 bits, u8 logical)
{
    return diagOutFlg == MPK_ALL || (isLogged(bits) && (diagOutLogNo == 0xFF || diagOutLogNo == logical));
}
