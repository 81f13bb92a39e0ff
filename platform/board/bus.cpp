#include "platform/board/bus.h"

#include <algorithm>
#include <vector>

namespace bus {

namespace {

struct Range {
    std::uint32_t first, last;
    Device* device;
};

/// The newest first. Devices may attach themselves before this file's own objects would exist.
std::vector<Range>& ranges()
{
    static auto* const all = new std::vector<Range>;
    return *all;
}

Device* deviceAt(std::uint32_t address)
{
    for (const Range& range : ranges())
        if (range.first <= address && address <= range.last)
            return range.device;
    return nullptr;
}

template <class Number>
Number read(std::uint32_t address)
{
    Device* const device = deviceAt(address);
    return device ? Number(device->read(address, sizeof(Number))) : Number(~Number(0));
}

template <class Number>
void write(std::uint32_t address, Number value)
{
    if (Device* const device = deviceAt(address))
        device->write(address, sizeof value, value);
}

}  // namespace

void attach(std::uint32_t first, std::uint32_t last, Device* device)
{
    auto& all = ranges();
    if (device) {
        all.insert(all.begin(), {first, last, device});
        return;
    }
    const auto newest = std::find_if(all.begin(), all.end(),
                                     [=](const Range& range) { return range.first == first && range.last == last; });
    if (newest != all.end())
        all.erase(newest);
}

std::uint8_t read8(std::uint32_t address) { return read<std::uint8_t>(address); }

std::uint16_t read16(std::uint32_t address) { return read<std::uint16_t>(address); }

std::uint32_t read32(std::uint32_t address) { return read<std::uint32_t>(address); }

void write8(std::uint32_t address, std::uint8_t value) { write(address, value); }

void write16(std::uint32_t address, std::uint16_t value) { write(address, value); }

void write32(std::uint32_t address, std::uint32_t value) { write(address, value); }

}  // namespace bus

std::uint8_t sysInByte(int port) { return bus::read8(std::uint32_t(port) & 0xFFFF); }

void sysOutByte(int port, std::uint8_t value) { bus::write8(std::uint32_t(port) & 0xFFFF, value); }
