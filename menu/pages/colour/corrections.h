// What the pages of colour corrections share.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/model/bus_correction.h"
#include "menu/controls/behaviours.h"
#include "menu/params/inputs.h"
#include "menu/runtime/command.h"

inline constexpr const char* s_busNames[]{"Program", "Preset", "Key 1",     "Key 2",
                                          "Key 3",   "Key 4",  "Utility 1", "Utility 2"};
// "ME1 Key 2"
inline std::string nameOfBus(int bus) { return std::string(nameOfME()) + " " + s_busNames[bus]; }

Choices correctedInputs();
std::string nameOfInput();  // that is worked on

// Of a tab: its text stands out while something that its page shows is uncalibrated.
template <bool (*isUncalibrated)()>
inline constexpr Behaviour litWhile{.show = [](Look& look, const Control&) { look.lit = isUncalibrated(); }};
