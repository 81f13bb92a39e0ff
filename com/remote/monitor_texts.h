// What a display under a monitor can be assigned to, by the codes that menu and settings files have for it.

#pragma once

#include "com/core/types.h"

#include <optional>

// clang-format off
enum class MonitorKind : u8 {
    input, output, preview, bus, auxBus, externalKeys, effectsSend, timecode, cleanFeed, dveKey, dveFill, ownText,
};
// clang-format on

struct MonitorSource {
    MonitorKind kind;
    int number;      // the M/E, or which input, aux bus, machine or DVE
    int bus = 0;     // of the M/E: program, preset, then key and fill of each keyer, then two utility buses
    int tally = -1;  // the tally bit of the picture; -1: it has none
};

std::optional<MonitorSource> findMonitorSource(unsigned code);

void printWhatMonitorsShow();  // for the shell: sources, transitions and tally
