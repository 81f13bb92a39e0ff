#include "panel/areas/bus_rows/destinations.h"

#include "com/core/database.h"
#include "panel/state/assignment.h"

#include <algorithm>

namespace {

struct Family {
    int first, last;
    const char* name;  // counted from 1,
    const char* other;
    int otherFrom;  // and from this one on the other name
    TCmdDestObj object;
    int assignment;
    enum Kind : u8 { OBJECTS, OF_EACH_ME, TWO_SOURCES, ONE_ASSIGNMENT, ONLY_NAMED } kind = OBJECTS;
};

constexpr int NEVER = 99;
// clang-format off
constexpr Family FAMILIES[] = {
    {0,    0,    "MaKE",   "",      NEVER, {CD_PANEL, 2},           0},
    {1,    48,   "AUX%d",  "AX%d",  10,    {CD_AUX_BUS, 1},         CAssign::AUX},
    {49,   49,   "VSTO",   "",      NEVER, {CD_VIDEO_STORE, 1},     CAssign::AUX + 0x32},
    {50,   51,   "MPR%d",  "",      NEVER, {CD_VIDEO_STORE, 2},     CAssign::AUX + 0x30},
    {52,   59,   "DVX%d",  "DX%dB", NEVER, {CD_DVE, 0x10},          CAssign::AUX + 0x3C, Family::TWO_SOURCES},
    {60,   65,   "RAM%d",  "",      NEVER, {CD_RECORDER, 0x10},     CAssign::AUX + 0x36},
    {66,   68,   "MSK%d",  "",      NEVER, {CD_ME1, 3},             CAssign::AUX + 0x33, Family::OF_EACH_ME},
    {69,   69,   "PPU1",   "",      NEVER, {CD_PP, 0x60},           CAssign::ME + 0x0A},
    {70,   72,   "M%dU1",  "",      NEVER, {CD_ME1, 0x60},          CAssign::ME + 0x0B,  Family::OF_EACH_ME},
    {73,   73,   "PPU2",   "",      NEVER, {CD_PP, 0x61},           CAssign::ME + 0x0E},
    {74,   76,   "M%dU2",  "",      NEVER, {CD_ME1, 0x61},          CAssign::ME + 0x0F,  Family::OF_EACH_ME},
    {77,   82,   "VST%d",  "",      NEVER, {CD_VIDEO_STORE, 0x10},  CAssign::AUX + 0x32, Family::ONE_ASSIGNMENT},
    {83,   88,   "M%dF3",  "M%dK3", NEVER, {},                      0,                   Family::ONLY_NAMED},
    {89,   103,  "EXT%d",  "EX%d",  10,    {CD_AUX_BUS, 0x91},      0,                   Family::ONE_ASSIGNMENT},
};
// clang-format on

}  // namespace

Destination destinationOf(int number)
{
    constexpr u8 SOURCE = 1, SECOND_SOURCE = 10;
    const auto family =
        std::ranges::find_if(FAMILIES, [=](const Family& any) { return any.first <= number && number <= any.last; });
    if (family == std::end(FAMILIES))
        return {};
    const bool hasPairs = family->kind == Family::TWO_SOURCES || family->kind == Family::ONLY_NAMED;
    const int place = number - family->first, one = hasPairs ? place / 2 : place;
    const bool isSecond = hasPairs && place % 2 != 0;
    Destination result;
    std::snprintf(result.name.data(), result.name.size(),
                  isSecond || one + 1 >= family->otherFrom ? family->other : family->name, one + 1);
    if (family->kind == Family::ONLY_NAMED)
        return result;
    result.object = family->object;
    (family->kind == Family::OF_EACH_ME ? result.object.cd : result.object.co) += static_cast<u8>(one);
    result.kw = isSecond ? SECOND_SOURCE : SOURCE;
    result.assignment = family->assignment + (family->kind == Family::ONE_ASSIGNMENT ? 0 : one);
    return result;
}

int destinationNumber(TCmdDestObj object, u8 kw)
{
    for (int number = 0; number < Destination::COUNT; ++number)
        if (const Destination any = destinationOf(number); any.object == object && (kw == 0 || any.kw == kw))
            return number;
    return -1;
}
