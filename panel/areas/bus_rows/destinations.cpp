#include "panel/areas/bus_rows/destinations.h"

#include "com/devices/montage_processor.h"
#include "panel/memory/macro_object.h"
#include "panel/state/assignment.h"

#include <algorithm>

namespace {

struct Family {
    int last;
    const char* name;  // numbered from 1 on,
    const char* other;
    int otherFrom;  // and from this one on the other name
    TCmdDestObj object;
    int assignment;
    enum Kind : u8 { OBJECTS, OF_EACH_ME, TWO_SOURCES, ONE_ASSIGNMENT, ONLY_NAMED } kind = OBJECTS;
};

constexpr int NEVER = 99;
// clang-format off
constexpr Family FAMILIES[] = {
    {0,   "MaKE", "",     NEVER, CMpMaKEMemo::ADDRESS,   0},
    {48,  "AUX#", "AX#",  10,    {CD_AUX_BUS, 1},        CAssign::AUX},
    {49,  "VSTO", "",     NEVER, CMpVideoStore::ADDRESS, CAssign::AUX + 0x32},
    {51,  "MPR#", "",     NEVER, {CD_VIDEO_STORE, 2},    CAssign::AUX + 0x30},
    {59,  "DVX#", "DX#B", NEVER, {CD_DVE, 0x10},         CAssign::AUX + 0x3C, Family::TWO_SOURCES},
    {65,  "RAM#", "",     NEVER, {CD_RECORDER, 0x10},    CAssign::AUX + 0x36},
    {68,  "MSK#", "",     NEVER, {CD_ME1, 3},            CAssign::AUX + 0x33, Family::OF_EACH_ME},
    {69,  "PPU1", "",     NEVER, {CD_PP, 0x60},          CAssign::ME + 0x0A},
    {72,  "M#U1", "",     NEVER, {CD_ME1, 0x60},         CAssign::ME + 0x0B, Family::OF_EACH_ME},
    {73,  "PPU2", "",     NEVER, {CD_PP, 0x61},          CAssign::ME + 0x0E},
    {76,  "M#U2", "",     NEVER, {CD_ME1, 0x61},         CAssign::ME + 0x0F, Family::OF_EACH_ME},
    {82,  "VST#", "",     NEVER, {CD_VIDEO_STORE, 0x10}, CAssign::AUX + 0x32, Family::ONE_ASSIGNMENT},
    {88,  "M#F3", "M#K3", NEVER, {},                     0,                   Family::ONLY_NAMED},
    {103, "EXT#", "EX#",  10,    {CD_AUX_BUS, 0x91},     0,                   Family::ONE_ASSIGNMENT},
};
// clang-format on

constexpr void write(std::array<char, 5>& to, const char* name, int number)
{
    for (std::size_t at = 0; *name != '\0'; ++name) {
        if (*name != '#') {
            to[at++] = *name;
            continue;
        }
        if (number >= 10)
            to[at++] = static_cast<char>('0' + number / 10);
        to[at++] = static_cast<char>('0' + number % 10);
    }
}

constexpr Destination destinationOf(const Family& family, int place)
{
    constexpr u8 SOURCE = 1, SECOND_SOURCE = 10;
    const bool hasPairs = family.kind == Family::TWO_SOURCES || family.kind == Family::ONLY_NAMED;
    const int one = hasPairs ? place / 2 : place;
    const bool isSecond = hasPairs && place % 2 != 0;
    Destination result;
    write(result.name, isSecond || one + 1 >= family.otherFrom ? family.other : family.name, one + 1);
    if (family.kind == Family::ONLY_NAMED) {
        result.assignment = CAssign::NO_BUS;
        return result;
    }
    result.object = family.object;
    u8& counted = family.kind == Family::OF_EACH_ME ? result.object.cd : result.object.co;
    counted = static_cast<u8>(counted + one);
    result.kw = isSecond ? SECOND_SOURCE : SOURCE;
    result.assignment = family.assignment + (family.kind == Family::ONE_ASSIGNMENT ? 0 : one);
    return result;
}

constexpr auto TABLE = [] {
    std::array<Destination, Destination::COUNT> all;
    int number = 0;
    for (const Family& family : FAMILIES)
        for (const int first = number; number <= family.last; ++number)
            all[static_cast<std::size_t>(number)] = destinationOf(family, number - first);
    if (number != Destination::COUNT)
        throw "the last family ends elsewhere";
    return all;
}();

}  // namespace

const Destination& destinationOf(int number)
{
    static constexpr Destination none;
    return number >= 0 && number < Destination::COUNT ? TABLE[static_cast<std::size_t>(number)] : none;
}

int destinationNumber(TCmdDestObj object, u8 kw)
{
    const auto found = std::ranges::find_if(
        TABLE, [=](const Destination& any) { return any.object == object && (kw == 0 || any.kw == kw); });
    return found != TABLE.end() ? static_cast<int>(found - TABLE.begin()) : -1;
}
