// Objects with the values that the pages show, in place of classes that are still to come.
#pragma once

#include "com/core/database.h"
#include "com/core/keywords.h"

// Puts plain records into the database as message targets, so that pages find values to show. A
// Sample binds the bytes of its own record as its state, and the keyword table given as template
// argument says which field each keyword reaches and what range it allows. createSamples registers
// them before it initializes all objects.
template <class Record, const KeywordTable& (*table)()>
struct Sample : CMessageTarget {
    Sample() : CMessageTarget(table()) { bind(State::own, {reinterpret_cast<u8*>(&record), sizeof record}); }
    Record record{};
};

struct TKeyer {
    static constexpr State state = State::own;
    u8 invert, matteFill, mode, highAndLow, sizeOn;
    u16 opacity, cleanup, density, clip, gain;
    s16 position, size, mask[4];
};
inline const KeywordTable& keyer()
{
    using T = TKeyer;
    // Both rules span 4096 steps, one from zero and one around it.
    constexpr Rule level = range(0, 4095), both = range(-2048, 2047);
    // clang-format off
    static constexpr Keyword rows[]{
        {12, AT(T, invert), onOff}, {13, AT(T, opacity), level}, {14, AT(T, matteFill), onOff},
        {31, AT(T, mode), range(0, 255), 32}, {41, AT(T, highAndLow), onOff}, {42, AT(T, cleanup), level},
        {43, AT(T, density), level}, {44, AT(T, clip), level}, {45, AT(T, gain), level}, {64, AT(T, sizeOn), onOff},
        {65, AT(T, position), both}, {66, AT(T, size), both}, {135, AT(T, mask[0]), both}, {136, AT(T, mask[1]), both},
        {137, AT(T, mask[2]), both}, {138, AT(T, mask[3]), both},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, 161);
    return table;
}

inline void createSamples()
{
    CDataBase& database = *CDataBase::GetInstance();
    // Makes eight objects, keys 32 to 35 on each of the two. EndRegister must wait until the last
    // is registered.
    for (const u8 me : {CD_PP, CD_HALF_ME})
        for (u8 key = 32; key < 36; ++key)
            database.Register({me, key}, "KEY", new Sample<TKeyer, keyer>);
    database.EndRegister();
    database.InitAllObjects();
}
