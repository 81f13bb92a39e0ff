// The registers of the board and of the panel's electronics. All accesses go through here, and each one counts: many
// registers have side effects, so a driver reads and writes exactly as often as its hardware expects.
//
// Electronics attach themselves to their range of addresses. Where nothing is attached, reads give all bits 1 and
// writes vanish, as on a bus without a board.
#pragma once

#include <cstdint>

namespace bus {

struct Device {
    virtual ~Device() = default;
    /// `bytes` is 1, 2 or 4. The address is the one on the bus, not relative to the range.
    virtual std::uint32_t read(std::uint32_t address, int bytes) = 0;
    virtual void write(std::uint32_t address, int bytes, std::uint32_t value) = 0;
};

/// From `first` to `last`, both included. Where ranges overlap, the device attached last answers. With nullptr the
/// newest device of exactly this range is detached, and the one beneath it answers again.
void attach(std::uint32_t first, std::uint32_t last, Device* device);

std::uint8_t read8(std::uint32_t address);
std::uint16_t read16(std::uint32_t address);
std::uint32_t read32(std::uint32_t address);
void write8(std::uint32_t address, std::uint8_t value);
void write16(std::uint32_t address, std::uint16_t value);
void write32(std::uint32_t address, std::uint32_t value);

}  // namespace bus

/// The processor's ports are the bus addresses below 0x10000; port 0x61 holds the beeper of some panels.
extern "C" std::uint8_t sysInByte(int port);
extern "C" void sysOutByte(int port, std::uint8_t value);
