// How the values of the switcher are shown, by type of object and keyword.
#pragma once

#include "menu/params/parameter.h"

enum class Form : u8 {
    event,  // no value: a touch triggers it
    bit,    // on or off
    number,
    hex,
    megabytes,
    scaled,  // from `low` to `high`, with one decimal
    real,
    choice,
    text,
    time,  // without hours
    timecode,
    effectTime,  // seconds and frames
    input,
    port,     // a serial port, as many as the device has
    pattern,  // of a wipe; a picture shows it
    bits,     // each of them on or off
    own,      // only by functions of its own: without them its controls are disabled
};

struct CYMParameterDef {
    u8 kw;
    Form form;
    float low = 0, high = 0;  // shown for the lowest and the highest value
    const char* unit = "";
    const CYMPopupElement* choices = nullptr;
    u8 inputs = 0;  // which ones are offered: a CYMVideoInputList type
    // What a row can't say.
    int (*get)(int stored) = nullptr;
    void (*set)(const CYMParameter& parameter, int value) = nullptr;
};

struct CYMMOTypeEntry {
    std::span<const CYMParameterDef> table;  // in the order of the keywords
    TCmdDestObj (*current)();                // the object worked on last
    bool isLocal = false;                    // of the panel itself
};
extern const std::array<CYMMOTypeEntry, MOT_NONE> s_moParameterList;
