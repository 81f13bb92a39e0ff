// How the values of the switcher are shown, by type of object and keyword. One file of `tables` has a family of
// objects.
#pragma once

#include "menu/params/parameter.h"

enum class Form : u8 {
    event,  // no value: a touch triggers it
    bit,    // on or off
    number,
    hex,
    megabytes,
    scaled,  // a number between two limits, shown between `low` and `high` with one decimal
    real,    // a fraction, a length, an angle
    choice,
    text,
    time,  // without hours
    timecode,
    effectTime,  // seconds and frames
    input,
    port,        // a serial port, as many as the device has
    protocol,    // that runs on it
    pattern,     // of a wipe; a picture shows it
    bits,        // each of them on or off
    maskedBits,  // 64 of them, of which a command names those that it changes
    options,     // of a protocol, each on or off
};

enum class Unit : u8 {
    none,
    percent,  // of a real number: 1.0 is 100 %
    degrees,  // of a real number: 0 to 360, shown as -180 to 180
    hue,      // degrees, shown as they are
};

// What a row of a definition can't say. Each function is told the value's object and element.
struct Handling {
    int (*get)(const CYMParameter& value) = nullptr;
    void (*set)(const CYMParameter& value, int number) = nullptr;
    void (*step)(const CYMParameter& value, int steps) = nullptr;
    std::string (*text)(const CYMParameter& value) = nullptr;
    void (*setText)(const CYMParameter& value, const char* text) = nullptr;
    const CYMPopupElement* (*choices)(const CYMParameter& value) = nullptr;  // made now
    void (*ask)(const CYMParameter& value) = nullptr;  // for what only the device knows, such as its choices
    Turned turned = {};
};

struct CYMParameterDef {
    u8 kw;
    Form form;
    u16 count = 1;                   // of several values a command names one, with its number in front
    float low = 0, high = 0;         // shown for the lowest and the highest number,
    s16 lowest = 0, highest = 0;     // which are these, or the limits of the keyword's row
    std::array<Unit, 4> units = {};  // of the first values; all others have that of the last one
    u8 first = 0;                    // number of the first value
    u8 inputs = 0;                   // which ones are offered: a CYMVideoInputList type
    u8 digits = 5;                   // of a real number without a unit
    bool isOfThing = false;          // the number is that of a thing: no other one is near
    const CYMPopupElement* choices = nullptr;
    const Handling* handling = nullptr;
    std::span<const CYMParameterDef> parts = {};  // of a record, whose values differ; `kw` is the number of each,
    u8 offset = 0;                                // and this is where it lies there

    // clang-format off
    constexpr CYMParameterDef of(u16 newCount) const { auto copy = *this; copy.count = newCount; return copy; }
    constexpr CYMParameterDef at(u8 newOffset) const { auto copy = *this; copy.offset = newOffset; return copy; }
    constexpr CYMParameterDef ofThing() const { auto copy = *this; copy.isOfThing = true; return copy; }
    constexpr CYMParameterDef fromOne() const { auto copy = *this; copy.first = 1; return copy; }
    constexpr CYMParameterDef by(const Handling& special) const { auto copy = *this; copy.handling = &special; return copy; }
    constexpr CYMParameterDef between(s16 newLowest, s16 newHighest) const
    {
        auto copy = *this; copy.lowest = newLowest; copy.highest = newHighest; return copy;
    }
    // clang-format on
};

// The rows of a type, or the parts of a record, in the order of their keywords: one that stands elsewhere would not be
// found, and doesn't compile.
struct Definitions : std::span<const CYMParameterDef> {
    template <class Rows>
    constexpr Definitions(const Rows& rows) : span(rows)
    {
        for (std::size_t i = 1; i < size(); ++i)
            if ((*this)[i].kw <= (*this)[i - 1].kw)
                throw "a keyword is out of order";
    }
};

struct CYMMOTypeEntry {
    EMOType type;
    const Definitions& table;
    TCmdDestObj (*current)();  // the object worked on last
    bool isLocal = false;      // of the panel itself
};
extern const std::array<CYMMOTypeEntry, MOT_NONE> s_moParameterList;
