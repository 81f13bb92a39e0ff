// The polled bus with the panels that are plugged into it.
#pragma once

#include "peers/devices/device.h"
#include "peers/line/bus.h"
#include "peers/line/frame.h"

#include <array>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <utility>

namespace device {

// Keys for the sources of a bus, and keys that choose the bus.
class BusPanel {
public:
    BusPanel(u32 itsPhysical, u8 itsInputs, u8 itsDelegations)
        : physical(itsPhysical), inputs(itsInputs), delegations(itsDelegations)
    {
    }

    void press(u8 input, bool isDown = true) { news.push_back({input, isDown}); }
    void choose(u8 delegation, bool isDown = true)
    {
        news.push_back({u8(delegation + line::bus::FIRST_DELEGATION), isDown});
    }
    bool lamp(u8 input) const { return inputLamps[input / 8] >> input % 8 & 1; }
    bool delegationLamp(u8 delegation) const { return delegationLamps[delegation / 8] >> delegation % 8 & 1; }
    int polls = 0;
    bool isOff = false;

private:
    friend class Bus;
    std::vector<u8> answer(std::span<const u8> frame);

    const u32 physical;
    const u8 inputs, delegations;
    u8 logical = 0xFF;  // until the controller gives it a number
    bool isToGreet = false;
    std::deque<std::pair<u8, bool>> news;
    std::array<u8, 12> inputLamps{};
    std::array<u8, 2> delegationLamps{};
};

class Bus : public Plugged {
public:
    BusPanel& plug(u32 physical, u8 inputs = 24, u8 delegations = 4);
    void take(std::string_view bytes) override;
    std::string give() override { return std::exchange(toLine, {}); }
    std::string look() const override;
    bool use(std::string_view control, int panel, int key, int) override;

private:
    std::vector<std::unique_ptr<BusPanel>> panels;
    line::Unframer unframer;
    std::string toLine;
};

}  // namespace device
