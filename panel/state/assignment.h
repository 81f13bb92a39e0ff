// Which video input each source key selects: a row for every bus, with three shift levels of 32 keys. A panel with
// fewer keys has the last ones of each level.

#pragma once

#include "com/core/keywords.h"

struct TAssignTable {
    static constexpr State state = State::application;
    static constexpr int LEVELS = 3, KEYS = 32;
    static constexpr u8 NO_INPUT = 255;
    using Row = u8[LEVELS * KEYS];

    Row defaultBus;
    Row meSection[18], auxSection[68];
    Row defaultAuxBus;
};
static_assert(sizeof(TAssignTable) == 8448);
