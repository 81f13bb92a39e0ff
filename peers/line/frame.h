// How messages lie on a serial line: between zeros, which occur in no message, and with a checksum. So a byte that is
// lost, doubled or wrong costs one message, and the next is heard again.
#pragma once

#include "platform/kernel/numbers.h"

#include <functional>
#include <span>
#include <vector>

namespace line {

constexpr std::size_t LONGEST = 250;  // so that a frame fits in 256 bytes

std::vector<u8> frame(std::span<const u8> message);

class Unframer {
public:
    // Calls `heard` for each message that has come whole.
    void take(std::span<const u8> bytes, const std::function<void(std::span<const u8>)>& heard);

private:
    std::vector<u8> frame;
};

}  // namespace line
