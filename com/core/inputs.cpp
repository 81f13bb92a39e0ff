#include "com/core/inputs.h"

static constexpr auto INPUTS = [] {
    constexpr u8 runs[][2] = {{0x00, 0x60}, {0x80, 0x8E}, {0xB8, 0xBD}, {0x90, 0x92}, {0x98, 0x99},
                              {0xA0, 0xA4}, {0xB0, 0xB4}, {0xC0, 0xCB}, {0xD0, 0xF2}};
    constexpr u8 sources[] = {0x01, 0x20, 0x21, 0x22, 0x23};  // the M/E's bus, and its keyers
    std::array<TVideoInputNumber, 220> list;
    std::size_t place = 0;
    for (const auto& [first, last] : runs)
        for (unsigned input = first; input <= last; ++input)
            list[place++] = input;
    for (u8 me = 0; me < 4; ++me)
        for (const u8 source : sources)
            for (u8 signal = 1; signal <= 2; ++signal)
                list[place++] = {0xFF, me, source, signal};
    if (place != list.size())
        throw "the list has another length";
    return list;
}();

static constexpr u8 NONE = 0xFF;
static constexpr auto PLACE_OF_PLAIN = [] {
    std::array<u8, 256> places;
    places.fill(NONE);
    for (std::size_t i = 0; i < INPUTS.size(); ++i)
        if (!INPUTS[i].isExtended())
            places[INPUTS[i].input] = static_cast<u8>(i);
    return places;
}();

std::span<const TVideoInputNumber> inputList() { return INPUTS; }

int GetInputListIndex(TVideoInputNumber number)
{
    if (!number.isExtended())
        return PLACE_OF_PLAIN[number.input] == NONE ? -1 : PLACE_OF_PLAIN[number.input];
    for (std::size_t i = INPUTS.size(); i-- > 0 && INPUTS[i].isExtended();)
        if (INPUTS[i] == number)
            return static_cast<int>(i);
    return -1;
}

u8 GetMeOfInput(u8 input)
{
    for (const u8 first : {0xA0, 0xB0, 0xD0})
        if (input >= first && input < first + 4)
            return input - first;
    if (input >= 0xD4 && input <= 0xDD && (input - 0xD4) % 3 == 0)
        return static_cast<u8>((input - 0xD4) / 3);
    return NONE;
}
