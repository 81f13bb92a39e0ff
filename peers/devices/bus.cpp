#include "peers/devices/bus.h"

namespace device {

namespace {

enum Control : u8 { STX = 2, ACK = 4 };
constexpr u8 ALL = 0xFF, POLL_NEW = 0xFF;

}  // namespace

// Empty: the frame is not for this panel.
std::vector<u8> BusPanel::answer(std::span<const u8> frame)
{
    constexpr std::size_t MOST_NEWS = 6, SHORTEST_COMMAND = 4;
    if (isOff || frame.size() < 2)
        return {};
    if (frame[0] == ALL && frame.size() == 9) {
        const u32 meant = u32(frame[3]) << 24 | u32(frame[4]) << 16 | u32(frame[5]) << 8 | frame[6];
        if (meant != physical)
            return {};
        logical = frame[7];
        return {ACK, logical, 0, 0};
    }
    const bool isPoll = frame[1] == POLL_NEW;
    if (frame[0] != logical || logical == ALL || (!isPoll && frame.size() < SHORTEST_COMMAND))
        return {};
    if (!isPoll) {
        const auto lamps = frame.subspan(3, frame.size() - 4);
        if (frame[2] == line::bus::GREET) {
            isToGreet = true;
            news.clear();  // what was pressed before is not pressed now
        }
        if (frame[2] == line::bus::INPUT_LAMPS)
            std::copy_n(lamps.begin(), std::min(lamps.size(), inputLamps.size()), inputLamps.begin());
        if (frame[2] == line::bus::DELEGATION_LAMPS)
            std::copy_n(lamps.begin(), std::min(lamps.size(), delegationLamps.size()), delegationLamps.begin());
        return {ACK, logical, 0, 0};
    }
    ++polls;
    if (std::exchange(isToGreet, false))
        return {STX, logical, 2, line::bus::GREETING, inputs, delegations};
    if (news.empty())
        return {ACK, logical, 0, 0};
    std::vector<u8> told{STX, logical, 0, line::bus::KEYS};
    for (std::size_t count = 0; count < MOST_NEWS && !news.empty(); count++) {
        told.insert(told.end(), {news.front().first, news.front().second});
        news.pop_front();
    }
    told[2] = u8(told.size() - 4);
    return told;
}

BusPanel& Bus::plug(u32 physical, u8 inputs, u8 delegations)
{
    return *panels.emplace_back(std::make_unique<BusPanel>(physical, inputs, delegations));
}

void Bus::take(std::string_view bytes)
{
    unframer.take({reinterpret_cast<const u8*>(bytes.data()), bytes.size()}, [this](std::span<const u8> frame) {
        for (const auto& panel : panels) {
            const std::vector<u8> answer = panel->answer(frame);
            const std::vector<u8> framed = answer.empty() ? answer : line::frame(answer);
            toLine.append(framed.begin(), framed.end());
        }
    });
}

std::string Bus::look() const
{
    std::string shown;
    for (std::size_t number = 0; number < panels.size(); number++) {
        shown += (number ? ", panel " : "panel ") + std::to_string(number) + " lamps";
        for (u8 lamp = 0; lamp < line::bus::INPUTS; lamp++)
            shown += panels[number]->lamp(lamp) ? ' ' + std::to_string(lamp) : "";
        shown += " delegations";
        for (u8 lamp = 0; lamp < line::bus::DELEGATIONS; lamp++)
            shown += panels[number]->delegationLamp(lamp) ? ' ' + std::to_string(lamp) : "";
    }
    return shown;
}

bool Bus::use(std::string_view control, int panel, int key, int)
{
    const bool isInput = control == "press";
    if ((!isInput && control != "choose") || panel < 0 || panel >= int(panels.size()))
        return false;
    for (const bool isDown : {true, false})
        isInput ? panels[std::size_t(panel)]->press(u8(key), isDown)
                : panels[std::size_t(panel)]->choose(u8(key), isDown);
    return true;
}

}  // namespace device
