#include "peers/line/frame.h"

namespace line {

namespace {

constexpr std::size_t CHECK = 2;

u16 checksum(std::span<const u8> message)
{
    u16 sum = 0xFFFF;
    for (const u8 byte : message) {
        sum = u16(sum ^ byte << 8);
        for (int bit = 0; bit < 8; bit++)
            sum = u16(sum & 0x8000 ? sum << 1 ^ 0x1021 : sum << 1);
    }
    return sum;
}

// Each part begins with the distance to the zero that it stands for; the last zero is the end. Empty: it was damaged.
std::vector<u8> unstuff(std::span<const u8> stuffed)
{
    std::vector<u8> message;
    while (!stuffed.empty()) {
        const std::size_t distance = stuffed[0];
        if (distance > stuffed.size())
            return {};
        message.insert(message.end(), stuffed.begin() + 1, stuffed.begin() + distance);
        message.push_back(0);
        stuffed = stuffed.subspan(distance);
    }
    if (!message.empty())
        message.pop_back();
    return message;
}

}  // namespace

// Messages are short, so no part is longer than its distance can tell.
std::vector<u8> frame(std::span<const u8> message)
{
    std::vector<u8> bytes(message.begin(), message.end());
    const u16 sum = checksum(message);
    bytes.insert(bytes.end(), {u8(sum), u8(sum >> 8)});
    std::vector<u8> framed{0, 0};
    std::size_t distanceAt = 1;
    for (const u8 byte : bytes) {
        if (byte == 0) {
            framed[distanceAt] = u8(framed.size() - distanceAt);
            distanceAt = framed.size();
        }
        framed.push_back(byte);
    }
    framed[distanceAt] = u8(framed.size() - distanceAt);
    framed.push_back(0);
    return framed;
}

void Unframer::take(std::span<const u8> bytes, const std::function<void(std::span<const u8>)>& heard)
{
    for (const u8 byte : bytes) {
        if (byte != 0) {
            if (frame.size() <= LONGEST + CHECK)
                frame.push_back(byte);
            continue;
        }
        const std::vector<u8> message = unstuff(frame);
        frame.clear();
        if (message.size() < CHECK)
            continue;
        const auto body = std::span(message).first(message.size() - CHECK);
        if (checksum(body) == u16(message[body.size()] | message[body.size() + 1] << 8))
            heard(body);
    }
}

}  // namespace line
