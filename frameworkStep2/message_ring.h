#pragma once

// Messages between a port's interrupt level and the tasks that serve it. All room is there from the start.

#include "frameworkStep2/types.h"

#include <span>
#include <vector>

class CMsgQueue {
public:
    CMsgQueue(std::size_t count, std::size_t longest) : slots(count), most(longest)
    {
        for (Slot& slot : slots)
            slot.bytes.reserve(longest);
    }

    // Answers how many bytes were kept: 0 when all places are taken, less than given when the message is too long.
    int WriteMsg(std::span<const u8> msg);
    std::span<u8> ReadNextMsg();  // the oldest one, which stays; empty when there is none
    u32 TimeGet() const;          // when it came
    void ReleaseMsg();            // and makes room

private:
    struct Slot {
        std::vector<u8> bytes;
        u32 tick = 0;
    };

    std::vector<Slot> slots;
    const std::size_t most;
    std::size_t oldest = 0, used = 0;
};
