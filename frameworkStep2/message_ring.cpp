#include "frameworkStep2/message_ring.h"

#include "platform/kernel/kernel.h"

int CMsgQueue::WriteMsg(std::span<const u8> msg)
{
    if (msg.empty() || used == slots.size())
        return 0;
    Slot& slot = slots[(oldest + used) % slots.size()];
    msg = msg.first(std::min(msg.size(), most));
    slot.bytes.assign(msg.begin(), msg.end());
    slot.tick = tickGet();
    ++used;
    return int(msg.size());
}

std::span<u8> CMsgQueue::ReadNextMsg() { return used ? std::span<u8>(slots[oldest].bytes) : std::span<u8>(); }
u32 CMsgQueue::TimeGet() const { return used ? slots[oldest].tick : 0; }

void CMsgQueue::ReleaseMsg()
{
    if (!used)
        return;
    oldest = (oldest + 1) % slots.size();
    --used;
}
