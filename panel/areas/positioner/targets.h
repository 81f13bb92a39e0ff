// What the positioner can move: 535 places, from a wipe's centre to the cursor of the touch screen. Each is a delegation
// of the section. Their numbers are stored, so they stay as they are; all else follows from a few rules.

#pragma once

#include "com/core/types.h"

#include <string>

enum Axis { AXIS_X, AXIS_Y, AXIS_Z, AXES };

struct Target {
    TCmdDestObj object;
    u8 centre;                      // the keyword that centres it; 0: none
    std::array<u8, AXES> keywords;  // 0: it can't move along this axis
    u8 option;                      // which of several, of an object with an engine's parameters
};

namespace positioner {

inline constexpr int FIRST_CURSOR = 24, LAST_CURSOR = 39, FIRST_DVE = 114, FIRST_EFFECT = 142, MENU_CURSOR = 534,
                     TARGETS = 535;
constexpr bool isTarget(int number) { return 0 <= number && number < TARGETS; }
constexpr bool isCursor(int number) { return FIRST_CURSOR <= number && number <= LAST_CURSOR; }
constexpr bool isDve(int number) { return FIRST_DVE <= number && number < FIRST_EFFECT; }
constexpr bool isEffect(int number) { return FIRST_EFFECT <= number && number < MENU_CURSOR; }

const Target& target(int number);
std::string nameOf(int number);   // 16 characters
int cursorOf(TCmdDestObj keyer);  // -1: it has none

// --- DVE channels -----------------------------------------------------------------------------------------------------

u8 dveParameter(int number, Axis axis);      // its index in the channel's frame
std::string labelOf(int number, Axis axis);  // 8 characters

// --- effects ----------------------------------------------------------------------------------------------------------

struct EffectParameter {
    std::string_view name;
    u8 keyword;
    std::array<u8, AXES> components;  // 0: none for this axis
    u8 centreCode;
    int menuPage, menuPart;
};
const EffectParameter& effectParameter(int number);
int effectOf(TCmdDestObj keyer, int like);  // the same parameter of the keyer's channel as that of another effect

}  // namespace positioner
