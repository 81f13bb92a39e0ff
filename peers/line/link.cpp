#include "peers/line/link.h"

namespace line {

namespace {

enum Flags : u8 { HAS_PART = 1, IS_LAST = 2, ACKNOWLEDGES = 4, IS_FIRST = 8 };
constexpr std::size_t PART = 200;
constexpr std::size_t HEADER = 5;  // flags, own number, number heard

}  // namespace

void Link::put(std::span<const u8> itsMessage)
{
    const bool wasIdle = waiting.empty();
    for (bool isFirst = true; isFirst || !itsMessage.empty(); isFirst = false) {
        const auto part = itsMessage.first(std::min(PART, itsMessage.size()));
        itsMessage = itsMessage.subspan(part.size());
        waiting.push_back({{part.begin(), part.end()}, isFirst, itsMessage.empty()});
    }
    if (wasIdle)
        transmit(true);
}

// An empty message stands for what may already be on its way.
void Link::forget()
{
    if (!waiting.empty())
        waiting.assign(1, {});
}

void Link::transmit(bool withPart)
{
    withPart = withPart && !waiting.empty();
    u8 flags = hasHeard ? ACKNOWLEDGES : 0;
    if (withPart)
        flags |= u8(HAS_PART | (waiting.front().isFirst ? IS_FIRST : 0) | (waiting.front().isLast ? IS_LAST : 0));
    std::vector<u8> packet{flags, u8(number), u8(number >> 8), u8(lastHeard), u8(lastHeard >> 8)};
    if (withPart)
        packet.insert(packet.end(), waiting.front().bytes.begin(), waiting.front().bytes.end());
    send(packet);
}

void Link::take(std::span<const u8> packet)
{
    if (packet.size() < HEADER)
        return;
    const u8 flags = packet[0];
    const u16 itsNumber = u16(packet[1] | packet[2] << 8), acknowledged = u16(packet[3] | packet[4] << 8);
    bool isNextDue = false;
    if ((flags & ACKNOWLEDGES) && acknowledged == number && !waiting.empty()) {
        waiting.pop_front();
        ++number;
        silentTicks = 0;
        isNextDue = !waiting.empty();
    }
    if (!(flags & HAS_PART)) {
        if (isNextDue)
            transmit(true);
        return;
    }
    const bool isNew = !hasHeard || itsNumber != lastHeard;
    hasHeard = true;
    lastHeard = itsNumber;
    transmit(isNextDue);
    if (!isNew)
        return;
    silentTicks = 0;  // it goes on, so it has heard the last acknowledgement
    if (flags & IS_FIRST)
        message.clear();
    message.insert(message.end(), packet.begin() + HEADER, packet.end());
    if (!(flags & IS_LAST))
        return;
    const std::vector<u8> whole = std::exchange(message, {});
    heard(whole);
}

void Link::tick()
{
    if (waiting.empty())
        return;
    ++silentTicks;
    transmit(true);
}

}  // namespace line
