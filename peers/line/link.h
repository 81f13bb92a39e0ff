// Both ends of a bad serial line: every message arrives once and in its order, or the link says that it was
// interrupted.
//
// A packet holds one part of a message, and acknowledges the last one heard. A part is repeated until it is
// acknowledged. Numbers only tell a repetition from the next part, so each end may start anew at any time. Its first
// message is empty, since the other end may take that for a repetition.
#pragma once

#include "platform/kernel/numbers.h"

#include <deque>
#include <functional>
#include <span>
#include <utility>
#include <vector>

namespace line {

class Link {
public:
    using Taker = std::function<void(std::span<const u8>)>;

    Link(u16 firstNumber, Taker itsSend, Taker itsHeard)
        : number(firstNumber), send(std::move(itsSend)), heard(std::move(itsHeard))
    {
    }

    void put(std::span<const u8> message);
    void take(std::span<const u8> packet);
    void tick();    // ten times a second
    void forget();  // what waits: it is out of date by the time that a silent line comes back

    int silence() const { return silentTicks; }  // how long the other end has owed an acknowledgement
    bool isIdle() const { return waiting.empty(); }

private:
    struct Part {
        std::vector<u8> bytes;
        bool isFirst = true, isLast = true;
    };

    void transmit(bool withPart);

    u16 number, lastHeard = 0;
    bool hasHeard = false;
    std::deque<Part> waiting{{}};  // the first one is on its way
    std::vector<u8> message;       // as far as it has come
    int silentTicks = 0;
    const Taker send, heard;
};

}  // namespace line
