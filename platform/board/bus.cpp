/*
 * Leads each register access to the device whose range holds the address. attach() keeps the
 * ranges in one list, newest first, and every access searches it from the front, so a later device
 * covers an earlier one. The sized functions and the port calls only choose the width and the
 * address.
 */
#include "platform/board/bus.h"

#include <algorithm>
#include <vector>

namespace bus {

namespace {

struct Range {
    u32 first, last;
    Device* device;
};

// The newest first. Devices may attach themselves before this file's own objects would exist.
std::vector<Range>& ranges()
{
    // Never deleted, so it outlives static devices at the end of the process too.
    static auto* const all = new std::vector<Range>;
    return *all;
}

Device* deviceAt(u32 address)
{
    for (const Range& range : ranges())
        if (range.first <= address && address <= range.last)
            return range.device;
    return nullptr;
}

template <class Number>
Number read(u32 address)
{
    Device* const device = deviceAt(address);
    // ~ makes an int of a u8, so the result is cast back: an unanswered read8() gives 0xFF.
    return device ? Number(device->read(address, sizeof(Number))) : Number(~Number(0));
}

template <class Number>
void write(u32 address, Number value)
{
    if (Device* const device = deviceAt(address))
        device->write(address, sizeof value, value);
}

}  // namespace

void attach(u32 first, u32 last, Device* device)
{
    auto& all = ranges();
    if (device) {
        // Only the pointer is kept; the device must live until it is detached.
        all.insert(all.begin(), {first, last, device});
        return;
    }
    const auto newest = std::find_if(all.begin(), all.end(),
                                     [=](const Range& range) { return range.first == first && range.last == last; });
    if (newest != all.end())
        all.erase(newest);
}

u8 read8(u32 address) { return read<u8>(address); }

u16 read16(u32 address) { return read<u16>(address); }

u32 read32(u32 address) { return read<u32>(address); }

void write8(u32 address, u8 value) { write(address, value); }

void write16(u32 address, u16 value) { write(address, value); }

void write32(u32 address, u32 value) { write(address, value); }

}  // namespace bus

// The mask keeps a port below 0x10000: 0x10061 reaches port 0x61.
u8 sysInByte(int port) { return bus::read8(u32(port) & 0xFFFF); }

void sysOutByte(int port, u8 value) { bus::write8(u32(port) & 0xFFFF, value); }
