// The registers of the board and of the panel's electronics. All accesses go through here, and each one counts: many
// registers have side effects, so a driver reads and writes exactly as often as its hardware expects.
//
// Electronics attach themselves to their range of addresses. Where nothing is attached, reads give all bits 1 and
// writes vanish, as on a bus without a board.
#pragma once

#include "platform/kernel/numbers.h"

namespace bus {

struct Device {
    virtual ~Device() = default;
    // `bytes` is 1, 2 or 4. The address is the one on the bus, not relative to the range.
    virtual u32 read(u32 address, int bytes) = 0;
    virtual void write(u32 address, int bytes, u32 value) = 0;
};

// From `first` to `last`, both included. Where ranges overlap, the device attached last answers. With nullptr the
// newest device of exactly this range is detached, and the one beneath it answers again.
void attach(u32 first, u32 last, Device* device);

u8 read8(u32 address);
u16 read16(u32 address);
u32 read32(u32 address);
void write8(u32 address, u8 value);
void write16(u32 address, u16 value);
void write32(u32 address, u32 value);

}  // namespace bus

// The processor's ports are the bus addresses below 0x10000; port 0x61 holds the beeper of some panels.
extern "C" u8 sysInByte(int port);
extern "C" void sysOutByte(int port, u8 value);
