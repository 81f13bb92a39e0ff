#include "peers/devices/device.h"

#include <algorithm>

namespace device {

Device::Device(u16 firstNumber)
    : link(
          firstNumber,
          [this](Bytes packet) {
              const std::vector<u8> framed = line::frame(packet);
              toLine.append(framed.begin(), framed.end());
          },
          [this](Bytes message) { hear(message); })
{
}

void Device::take(std::string_view bytes)
{
    unframer.take({reinterpret_cast<const u8*>(bytes.data()), bytes.size()},
                  [this](Bytes packet) { link.take(packet); });
}

// An empty message each second shows whether the other end is there. Keys that were pressed on a silent line are not
// pressed later.
void Device::tick()
{
    constexpr int SECOND = 10, SILENT = 20;
    link.tick();
    if (++ticks % SECOND == 0 && link.isIdle())
        say({});
    const bool isSilent = link.silence() > SILENT;
    if (isSilent)
        link.forget();
    if (std::exchange(wasSilent, isSilent) && !isSilent)
        askForAll();
}

// --- satellite panel ----------------------------------------------------------------------------------------------

void Satellite::turn(u8 group, u8 digipot, int clicks)
{
    const int size16 = std::abs(clicks);
    say({'D', group, digipot, u8(clicks < 0 ? '-' : '+'), u8(size16 >> 8), u8(size16)});
}

// As by hand, through the places between: a lever that jumps leads no picture.
void Satellite::move(u8 group, u8 fader, int position)
{
    constexpr int STEP = FADER_END / 16;
    int& place = places[{group, fader}];
    const int from = place, way = std::clamp(position, 0, FADER_END) - from, steps = std::max(std::abs(way) / STEP, 1);
    for (int step = 1; step <= steps; step++) {
        place = from + way * step / steps;
        say({'A', group, fader, u8(place / 100), u8(place % 100)});
    }
}

// The last two buttons of the first group together begin and end it.
void Satellite::toggleLearning()
{
    const u8 keys[] = {u8(size.buttons - 2), u8(size.buttons - 1)};
    for (const u8 key : keys)
        press(0, key);
    for (const u8 key : keys)
        release(0, key);
}

u8 Satellite::lamp(u8 group, u8 button) const
{
    const auto found = lamps.find({group, button});
    return found != lamps.end() ? found->second : 0;
}

std::string Satellite::text(u8 group, u8 display) const
{
    const auto found = texts.find({group, display});
    return found != texts.end() ? found->second : "";
}

std::string Satellite::look() const
{
    std::string shown = "lamps";
    for (const auto& [place, state] : lamps)
        if (state)
            shown += ' ' + std::to_string(place.first) + '/' + std::to_string(place.second);
    shown += ", displays";
    for (const auto& [place, text] : texts)
        shown += ' ' + std::to_string(place.first) + '/' + std::to_string(place.second) + " \"" + text + '"';
    return shown;
}

bool Satellite::use(std::string_view control, int group, int element, int value)
{
    if (control == "learn")
        toggleLearning();
    if (control == "hold" || control == "press")
        press(u8(group), u8(element));
    if (control == "release" || control == "press")
        release(u8(group), u8(element));
    if (control == "turn")
        turn(u8(group), u8(element), value);
    if (control == "move")
        move(u8(group), u8(element), value);
    constexpr std::string_view CONTROLS[] = {"learn", "hold", "press", "release", "turn", "move"};
    return std::ranges::count(CONTROLS, control) != 0;
}

void Satellite::answer(u8 question)
{
    const std::map<u8, u8> counts{
        {'g', size.groups}, {'b', size.buttons}, {'a', size.displays}, {'d', size.digipots}, {'f', size.faders}};
    if (question == 'w')
        say({question, 1, u8(size.buttons - 2), u8(size.buttons - 1), 0});
    else
        say({question, 1, counts.at(question)});
}

void Satellite::setBitmap(u8 group, Bytes bitmap)
{
    for (u8 button = 0; button < size.buttons && button / 8u < bitmap.size(); button++)
        lamps[{group, button}] = bitmap[button / 8] >> button % 8 & 1;
}

void Satellite::hear(Bytes message)
{
    constexpr u8 ALL = 0xFF;
    if (message.size() == 2 && std::string_view("gbadfw").find(char(message[0])) != std::string_view::npos) {
        answer(message[0]);
        return;
    }
    if (message.size() < 3)
        return;
    const u8 type = message[0], group = message[1], element = message[2];
    const Bytes data = message.subspan(3);
    const auto textOf = [](Bytes text) { return std::string(text.begin(), std::ranges::find(text, 0)); };
    if (type == 'M')
        ++beeps;
    if (type == 'L' && !data.empty()) {
        if (group != ALL)
            lamps[{group, element}] = data[0];
        else
            for (u8 each = 0; each < size.groups; each++)
                for (u8 button = 0; button < size.buttons; button++)
                    lamps[{each, button}] = data[0] & 1;
    }
    if (type == 'l' && group != ALL)
        setBitmap(group, data);
    if (type == 'l' && group == ALL && !data.empty()) {
        Bytes bitmaps = data.subspan(1);
        for (u8 each = 0; data[0] && bitmaps.size() >= data[0]; each++, bitmaps = bitmaps.subspan(data[0]))
            setBitmap(each, bitmaps.first(data[0]));
    }
    if (type == 't' && group != ALL)
        texts[{group, element}] = textOf(data);
    if (type == 't' && group == ALL) {
        constexpr u8 GROUP_END = 0x40;
        constexpr std::size_t TEXT = 4;
        for (Bytes rest = data; rest.size() > 1;) {
            const u8 each = rest[0];
            rest = rest.subspan(1);
            for (; rest.size() > TEXT && rest[0] != GROUP_END; rest = rest.subspan(1 + TEXT))
                texts[{each, rest[0]}] = textOf(rest.subspan(1, TEXT));
            rest = rest.subspan(std::min<std::size_t>(rest.size(), 1));
        }
    }
}

// --- aux control panel --------------------------------------------------------------------------------------------

AuxPanel::AuxPanel(u8 itsInputs, u8 itsDelegations, u16 firstNumber)
    : Device(firstNumber), inputs(itsInputs), delegations(itsDelegations)
{
}

// The panel answers with all lamps. What was held before the line was silent is told to be released.
void AuxPanel::askForAll()
{
    std::ranges::fill(inputs, 0);
    std::ranges::fill(delegations, 0);
    say({2, u8(inputs.size()), u8(delegations.size()), u8(inputs.size())});
    tellKeys(0, inputs);
    tellKeys(1, delegations);
}

void AuxPanel::tellKeys(u8 kind, const std::vector<u8>& keys)
{
    std::vector<u8> message{3, kind};
    message.insert(message.end(), keys.begin(), keys.end());
    say(message);
}

void AuxPanel::press(int input, bool isDown)
{
    inputs[std::size_t(input)] = isDown;
    tellKeys(0, inputs);
}

void AuxPanel::choose(int delegation, bool isDown)
{
    delegations[std::size_t(delegation)] = isDown;
    tellKeys(1, delegations);
}

template <class Lamps>
static std::string lit(const Lamps& lamps)
{
    std::string shown;
    for (std::size_t lamp = 0; lamp < lamps.size(); lamp++)
        shown += lamps[lamp] ? ' ' + std::to_string(lamp) : "";
    return shown;
}

std::string AuxPanel::look() const { return "lamps" + lit(inputLamps) + ", delegations" + lit(delegationLamps); }

bool AuxPanel::use(std::string_view control, int key, int, int)
{
    const bool isInput = control == "press";
    if ((!isInput && control != "choose") || key < 0 || key >= int(isInput ? inputs.size() : delegations.size()))
        return false;
    for (const bool isDown : {true, false})
        isInput ? press(key, isDown) : choose(key, isDown);
    return true;
}

void AuxPanel::hear(Bytes message)
{
    if (message.size() < 2 || message[0] != 3)
        return;
    const Bytes states = message.subspan(2);
    if (message[1] == 0)
        std::ranges::copy(states.first(std::min(states.size(), inputLamps.size())), inputLamps.begin());
    else
        std::ranges::copy(states.first(std::min(states.size(), delegationLamps.size())), delegationLamps.begin());
}

// --- displays under the monitors ----------------------------------------------------------------------------------

std::string Displays::look() const
{
    std::string shown = "displays";
    for (std::size_t number = 0; number < displays.size(); number++) {
        const Display& display = displays[number];
        if (display.text.find_first_not_of(' ') != display.text.npos || display.leds)
            shown += ' ' + std::to_string(number) + " \"" + display.text + '"' + (display.leds & 1 ? " red" : "") +
                     (display.leds & 2 ? " yellow" : "");
    }
    return shown;
}

void Displays::hear(Bytes message)
{
    constexpr std::size_t TEXT = 8;
    enum : u8 { TEXTS, LEDS, BLINKING };
    constexpr std::size_t SIZES[] = {TEXT + 2, 2, 3};
    if (message.size() < 3 || message[0] != 3 || message[1] > BLINKING)
        return;
    const std::size_t size = SIZES[message[1]];
    for (Bytes rest = message.subspan(3); rest.size() >= size; rest = rest.subspan(size)) {
        if (rest[0] >= displays.size())
            continue;
        Display& display = displays[rest[0]];
        if (message[1] == TEXTS)
            display.text.assign(rest.begin() + 1, rest.begin() + 1 + TEXT);
        else
            (message[1] == LEDS ? display.leds : display.blinking) = rest[1];
    }
}

}  // namespace device
