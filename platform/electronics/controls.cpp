#include "platform/electronics/controls.h"

#include <algorithm>
#include <initializer_list>

namespace electronics {

namespace {

constexpr Kind KEY = Kind::key, LAMP = Kind::lamp, TEXT = Kind::display, KNOB = Kind::digipot;
constexpr Satellites NONE = Satellites::none, ALL = Satellites::all, FIRST = Satellites::firstRow,
                     OTHERS = Satellites::otherRows, OUTPUT = Satellites::notItsOwn;

constexpr u16 only(std::initializer_list<int> models)
{
    u16 result = 0;
    for (const int model : models)
        result |= u16(1 << (model - 16));
    return result;
}
constexpr u16 VQ70 = only({16, 17}), NEWER = u16(~VQ70), WITH_MENU = only({26, 30, 31}), PLUS = u16(NEWER & ~WITH_MENU);

// clang-format off
constexpr Controls TABLE[] = {
    // Buses, with one row of keys for whatever it is led to. On panels with a menu more keys choose what that is.
    {KEY_ROW, 0, TEXT, 0x00, 0x1F}, {KEY_ROW, 0, TEXT, 0xA4, 0xA4},
    {KEY_ROW, 1, KEY,  0x00, 0x1F, ALL}, {KEY_ROW, 1, KEY, 0x20, 0x22, OUTPUT}, {KEY_ROW, 1, TEXT, 0xA0, 0xA0}, {KEY_ROW, 1, LAMP, 0xF0, 0xF2},
    {KEY_ROW, 2, KEY,  0x40, 0x5F, ALL}, {KEY_ROW, 2, KEY, 0x60, 0x62, OUTPUT}, {KEY_ROW, 2, TEXT, 0xA5, 0xA5, NONE, NEWER}, {KEY_ROW, 2, LAMP, 0xF4, 0xF6},
    {KEY_ROW, 3, TEXT, 0x80, 0x9F}, {KEY_ROW, 3, TEXT, 0xA1, 0xA1},
    {KEY_ROW, 4, KEY,  0x80, 0x9F, ALL}, {KEY_ROW, 4, KEY, 0xA0, 0xA2, OUTPUT}, {KEY_ROW, 4, TEXT, 0xA2, 0xA2}, {KEY_ROW, 4, LAMP, 0xF8, 0xFA},
    {KEY_ROW, 5, KEY,  0xB0, 0xB9, NONE, WITH_MENU}, {KEY_ROW, 5, KEY, 0xA8, 0xAC, NONE, only({30, 31})},
    {KEY_ROW, 5, KEY,  0x70, 0x78, NONE, only({31})},
    {KEY_ROW, 6, KEY,  0xBA, 0xBB, NONE, WITH_MENU}, {KEY_ROW, 6, KEY, 0xAD, 0xAD, NONE, only({30, 31})},
    {KEY_ROW, 6, KEY,  0xAE, 0xAE, NONE, only({30})}, {KEY_ROW, 6, KEY, 0xBF, 0xBF, NONE, WITH_MENU},
    {KEY_ROW, 6, KEY,  0xBE, 0xBE, NONE, WITH_MENU}, {KEY_ROW, 6, KEY, 0xBC, 0xBD, NONE, WITH_MENU}, {KEY_ROW, 6, KEY, 0xAF, 0xAF, NONE, WITH_MENU},
    {KEY_ROW, 6, KEY,  0xEA, 0xEF},

    // Buses of an M/E, with a row for each of two keyers.
    {ME_ROW, 0, TEXT, 0x00, 0x1F}, {ME_ROW, 0, TEXT, 0xA4, 0xA4},
    {ME_ROW, 1, KEY,  0x00, 0x1F, ALL}, {ME_ROW, 1, KEY, 0x20, 0x22, OUTPUT}, {ME_ROW, 1, TEXT, 0xA0, 0xA0}, {ME_ROW, 1, LAMP, 0xF0, 0xF2},
    {ME_ROW, 2, KEY,  0x40, 0x5F, ALL}, {ME_ROW, 2, KEY, 0x60, 0x62, OUTPUT}, {ME_ROW, 2, TEXT, 0xA5, 0xA5, NONE, NEWER}, {ME_ROW, 2, LAMP, 0xF4, 0xF6},
    {ME_ROW, 3, KEY,  0x80, 0x9F, ALL}, {ME_ROW, 3, KEY, 0xA0, 0xA2, OUTPUT}, {ME_ROW, 3, TEXT, 0xA2, 0xA2, NONE, NEWER}, {ME_ROW, 3, LAMP, 0xF8, 0xFA},
    {ME_ROW, 4, KEY,  0xC0, 0xDF, ALL}, {ME_ROW, 4, KEY, 0xE0, 0xE2, OUTPUT}, {ME_ROW, 4, TEXT, 0xA3, 0xA3, NONE, NEWER}, {ME_ROW, 4, LAMP, 0xFC, 0xFE},
    {ME_ROW, 5, KEY,  0xE7, 0xEC}, {ME_ROW, 5, KEY, 0xEE, 0xEE},

    // What changes next stands above how it changes. The keys for single keyers are pairs, cut above auto.
    {TRANSITION, 0, TEXT, 0x00, 0x00}, {TRANSITION, 0, TEXT, 0x01, 0x01, NONE, u16(~WITH_MENU)}, {TRANSITION, 0, TEXT, 0x02, 0x04},
    {TRANSITION, 0, TEXT, 0x05, 0x05, NONE, u16(~WITH_MENU)}, {TRANSITION, 0, TEXT, 0x06, 0x06},
    {TRANSITION, 1, TEXT, 0x10, 0x10}, {TRANSITION, 1, TEXT, 0x12, 0x14}, {TRANSITION, 1, TEXT, 0x16, 0x16},
    {TRANSITION, 2, TEXT, 0x20, 0x20}, {TRANSITION, 2, TEXT, 0x22, 0x24}, {TRANSITION, 2, TEXT, 0x26, 0x26},
    {TRANSITION, 3, TEXT, 0x30, 0x30}, {TRANSITION, 3, TEXT, 0x32, 0x34}, {TRANSITION, 3, TEXT, 0x36, 0x36},
    {TRANSITION, 4, KEY,  0x02, 0x02, OTHERS}, {TRANSITION, 4, KEY, 0x03, 0x05, ALL}, {TRANSITION, 4, KEY, 0x06, 0x06, FIRST},
    {TRANSITION, 4, KEY,  0x70, 0x70}, {TRANSITION, 4, KEY, 0x73, 0x73},
    {TRANSITION, 5, LAMP, 0x11, 0x21},
    {TRANSITION, 6, KEY,  0x09, 0x09, ALL}, {TRANSITION, 6, KEY, 0x71, 0x71}, {TRANSITION, 6, KEY, 0x0A, 0x0B, ALL},
    {TRANSITION, 6, KEY,  0x08, 0x08, ALL}, {TRANSITION, 6, KEY, 0x0C, 0x0C, ALL}, {TRANSITION, 6, KEY, 0x72, 0x72},
    {TRANSITION, 7, KEY,  0x00, 0x01, ALL}, {TRANSITION, 7, KEY, 0x07, 0x07, ALL}, {TRANSITION, 7, KEY, 0x0E, 0x0E, ALL},
    {TRANSITION, 7, KEY,  0x0D, 0x0D, ALL}, {TRANSITION, 7, KEY, 0x0F, 0x10, ALL},
    {TRANSITION, 8, KEY,  0x60, 0x6A, OTHERS, 0xFFFF, 2}, {TRANSITION, 8, KEY, 0x50, 0x50, ALL},
    {TRANSITION, 9, KEY,  0x61, 0x6B, OTHERS, 0xFFFF, 2}, {TRANSITION, 9, KEY, 0x51, 0x51, ALL},
    {TRANSITION, 10, LAMP, 0x30, 0x3E, NONE, PLUS},  // beside the lever

    {KEYER, 0, TEXT, 0x00, 0x02}, {KEYER, 0, LAMP, 0x1B, 0x1C},
    {KEYER, 1, KNOB, 0x00, 0x02}, {KEYER, 1, KEY, 0x09, 0x09, ALL}, {KEYER, 1, KEY, 0x0B, 0x0B, ALL}, {KEYER, 1, KEY, 0x0D, 0x0D, ALL},
    {KEYER, 2, KEY,  0x14, 0x14}, {KEYER, 2, KEY, 0x15, 0x15, OTHERS}, {KEYER, 2, KEY, 0x16, 0x19},
    {KEYER, 3, KEY,  0x0F, 0x11, ALL}, {KEYER, 3, KEY, 0x04, 0x04, ALL}, {KEYER, 3, KEY, 0x12, 0x13, ALL},
    {KEYER, 4, KEY,  0x00, 0x03, ALL}, {KEYER, 4, KEY, 0x05, 0x06, ALL},
    {KEYER, 5, KEY,  0x07, 0x08, ALL}, {KEYER, 5, KEY, 0x0A, 0x0A, ALL}, {KEYER, 5, KEY, 0x0C, 0x0C}, {KEYER, 5, KEY, 0x0E, 0x0E, ALL},
    {KEYER, 5, KEY,  0x1A, 0x1A},
    {KEYER, 6, KEY,  0x1D, 0x22},

    {KEYPAD, 0, TEXT, 0x00, 0x03}, {KEYPAD, 1, TEXT, 0x04, 0x07},
    {KEYPAD, 2, KEY,  0x07, 0x09, ALL}, {KEYPAD, 2, KEY, 0x0D, 0x0D, ALL}, {KEYPAD, 2, KEY, 0x10, 0x12, ALL},
    {KEYPAD, 3, KEY,  0x04, 0x06, ALL}, {KEYPAD, 3, KEY, 0x0E, 0x0E, ALL}, {KEYPAD, 3, KEY, 0x20, 0x22},
    {KEYPAD, 4, KEY,  0x01, 0x03, ALL}, {KEYPAD, 4, KEY, 0x0C, 0x0C, ALL}, {KEYPAD, 4, KEY, 0x0F, 0x0F, ALL}, {KEYPAD, 4, KEY, 0x23, 0x24},
    {KEYPAD, 5, KEY,  0x0A, 0x0A, ALL}, {KEYPAD, 5, KEY, 0x00, 0x00, ALL}, {KEYPAD, 5, KEY, 0x0B, 0x0B, ALL},
    {KEYPAD, 5, KEY,  0x16, 0x16, ALL}, {KEYPAD, 5, KEY, 0x13, 0x13, ALL}, {KEYPAD, 5, KEY, 0x17, 0x18, ALL},
    {KEYPAD, 6, KEY,  0x19, 0x1C, FIRST}, {KEYPAD, 6, KEY, 0x14, 0x15, ALL}, {KEYPAD, 6, KEY, 0x1D, 0x1D, FIRST},
    {KEYPAD, 7, KEY,  0x25, 0x2A}, {KEYPAD, 7, KEY, 0x1E, 0x1E, FIRST}, {KEYPAD, 7, KEY, 0x1F, 0x1F},

    {DSK, 0, TEXT, 0x00, 0x03},
    {DSK, 1, KEY,  0x00, 0x02, FIRST}, {DSK, 1, KEY, 0x20, 0x20, FIRST},
    {DSK, 2, KEY,  0x03, 0x05, FIRST}, {DSK, 2, KEY, 0x21, 0x21, FIRST},
    {DSK, 3, KEY,  0x18, 0x1A, FIRST}, {DSK, 3, KEY, 0x28, 0x28, FIRST},
    {DSK, 4, KEY,  0x1B, 0x1D, FIRST}, {DSK, 4, KEY, 0x29, 0x29, FIRST},
    {DSK, 5, KEY,  0x1E, 0x1E}, {DSK, 5, KEY, 0x2C, 0x2F},
    {DSK, 6, LAMP, 0x06, 0x17}, {DSK, 7, LAMP, 0x22, 0x27},

    {AUX, 0, TEXT, 0x00, 0x1F},
    {AUX, 1, KEY,  0x00, 0x1F, ALL}, {AUX, 1, KEY, 0xEA, 0xEC},
    {AUX, 2, LAMP, 0x80, 0xDF}, {AUX, 2, LAMP, 0xF0, 0xF4},
    {AUX, 3, KEY,  0x20, 0x31, ALL}, {AUX, 3, KEY, 0x48, 0x4B},
    {AUX, 5, KEY,  0x32, 0x3E, NONE, 0xFFFF, 2}, {AUX, 5, KEY, 0x33, 0x37, NONE, 0xFFFF, 2},
    {AUX, 5, KEY,  0x42, 0x44, NONE, 0xFFFF, 2}, {AUX, 5, KEY, 0x5B, 0x5B, ALL}, {AUX, 5, KEY, 0x7F, 0x7F, ALL}, {AUX, 5, KEY, 0x5C, 0x5F, ALL},
    {AUX, 5, KEY,  0xEE, 0xEE}, {AUX, 5, KEY, 0xE7, 0xE8}, {AUX, 5, KEY, 0x40, 0x40}, {AUX, 5, KEY, 0x43, 0x47, NONE, 0xFFFF, 2},

    {EXTENDED_AUX, 0, TEXT, 0x00, 0x1F}, {EXTENDED_AUX, 0, TEXT, 0x50, 0x50},
    {EXTENDED_AUX, 1, KEY,  0x00, 0x1F, ALL}, {EXTENDED_AUX, 1, KEY, 0xEA, 0xEC},
    {EXTENDED_AUX, 2, LAMP, 0x80, 0xDF}, {EXTENDED_AUX, 2, LAMP, 0xF0, 0xF4},
    {EXTENDED_AUX, 4, TEXT, 0x20, 0x3F},
    {EXTENDED_AUX, 5, KEY,  0x32, 0x3E, NONE, 0xFFFF, 2}, {EXTENDED_AUX, 5, KEY, 0x33, 0x41, NONE, 0xFFFF, 2}, {EXTENDED_AUX, 5, KEY, 0x56, 0x5A, ALL},
    {EXTENDED_AUX, 5, KEY,  0x42, 0x44, NONE, 0xFFFF, 2}, {EXTENDED_AUX, 5, KEY, 0x5B, 0x5B, ALL}, {EXTENDED_AUX, 5, KEY, 0x7F, 0x7F, ALL}, {EXTENDED_AUX, 5, KEY, 0x5C, 0x5F, ALL},
    {EXTENDED_AUX, 5, KEY,  0x43, 0x47, NONE, 0xFFFF, 2}, {EXTENDED_AUX, 5, KEY, 0x40, 0x40},
    {EXTENDED_AUX, 6, KEY,  0xEE, 0xEE}, {EXTENDED_AUX, 6, KEY, 0xE7, 0xE8}, {EXTENDED_AUX, 6, KEY, 0x48, 0x4B}, {EXTENDED_AUX, 6, KEY, 0x52, 0x52},
    {EXTENDED_AUX, 7, TEXT, 0x40, 0x4F},
    {EXTENDED_AUX, 8, KEY,  0x60, 0x7D},

    {MACHINES, 0, TEXT, 0x00, 0x03},
    {MACHINES, 1, KEY,  0x00, 0x07},
    {MACHINES, 2, KEY,  0x08, 0x0F, ALL},
    {MACHINES, 3, KEY,  0x10, 0x12, ALL}, {MACHINES, 3, KEY, 0x20, 0x24},
    {MACHINES, 4, LAMP, 0x13, 0x14},
    {MACHINES, 5, LAMP, 0x30, 0x3E, NONE, PLUS},  // beside the lever

    {FADE_TO_BLACK, 0, KEY, 0x00, 0x01, ALL},

    {MATTE, 0, TEXT, 0x00, 0x01}, {MATTE, 0, LAMP, 0x07, 0x07},
    {MATTE, 1, KNOB, 0x00, 0x02}, {MATTE, 1, KEY, 0x00, 0x01}, {MATTE, 1, KEY, 0x10, 0x10},
    {MATTE, 2, KEY,  0x02, 0x06, ALL},
    {MATTE, 3, KEY,  0x11, 0x13},

    {POSITIONER, 0, TEXT, 0x00, 0x03}, {POSITIONER, 1, TEXT, 0x04, 0x07}, {POSITIONER, 2, TEXT, 0x08, 0x0B},
    {POSITIONER, 3, KEY,  0x00, 0x02, ALL}, {POSITIONER, 3, KEY, 0x03, 0x04},
    {POSITIONER, 4, KEY,  0x05, 0x09}, {POSITIONER, 5, KEY, 0x10, 0x14, ALL},
    {POSITIONER, 6, KNOB, 0x00, 0x01},

    {WIPE, 0, KEY, 0x00, 0x04, ALL}, {WIPE, 1, KEY, 0x05, 0x09, ALL}, {WIPE, 2, KEY, 0x0A, 0x0E, ALL},
    {WIPE, 3, KEY, 0x0F, 0x13, ALL}, {WIPE, 4, KEY, 0x14, 0x18, ALL}, {WIPE, 5, KEY, 0x19, 0x1D, ALL},
    {WIPE, 0, KEY, 0x1E, 0x20},
    {WIPE, 1, KEY, 0x21, 0x23, ALL}, {WIPE, 2, KEY, 0x24, 0x24, ALL}, {WIPE, 2, KEY, 0x2F, 0x30, ALL},
    {WIPE, 3, KEY, 0x27, 0x29}, {WIPE, 4, KEY, 0x2A, 0x2C}, {WIPE, 5, KEY, 0x2D, 0x2E},
    {WIPE, 5, KEY, 0x25, 0x26},

    {MASK, 0, TEXT, 0x00, 0x01},
    {MASK, 1, KNOB, 0x00, 0x03}, {MASK, 1, KEY, 0x00, 0x01}, {MASK, 1, KEY, 0x0A, 0x0A, ALL},
    {MASK, 2, KEY,  0x02, 0x09, ALL},

    {DIAGNOSIS, 0, LAMP, 0x00, 0x03},

    // Four keys for each row of the panel, in the order of the rows, and four for the menu.
    {DELEGATION, 0, KEY, 0x0C, 0x0F}, {DELEGATION, 1, KEY, 0x08, 0x0B}, {DELEGATION, 2, KEY, 0x04, 0x07}, {DELEGATION, 3, KEY, 0x00, 0x03},
    {DELEGATION, 4, KEY, 0x20, 0x23}, {DELEGATION, 5, LAMP, 0x10, 0x17},

    {MENU, 0, KNOB, 0x00, 0x03}, {MENU, 1, KEY, 0x00, 0x03}, {MENU, 2, KEY, 0x04, 0x07}, {MENU, 3, KEY, 0x08, 0x0B},

    {LOW_LIGHTS, 0, LAMP, 0x00, 0xFF}, {LOW_LIGHTS + 1, 0, LAMP, 0x00, 0xFF}, {LOW_LIGHTS + 2, 0, LAMP, 0x00, 0xFF},
};
// clang-format on

bool mayBeTakenOver(const Controls& keys, int row, int number)
{
    switch (keys.satellites) {
    case Satellites::all:
        return true;
    case Satellites::firstRow:
        return row == 0;
    case Satellites::otherRows:
        return row != 0;
    case Satellites::notItsOwn:
        return row != number - keys.first + 1;
    default:
        return false;
    }
}

}  // namespace

std::span<const Controls> controls() { return TABLE; }

bool IsButtonRemoteDelegateable(Address key)
{
    const int section = key >> 8, row = section < AUX ? section >> 4 : 0, number = key & 0xFF;
    return std::ranges::any_of(TABLE, [=](const Controls& some) {
        const bool isInSection = some.place == withoutRow(section) ||
                                 (some.place == ME_ROW && withoutRow(section) == BUSES && row != 0) ||
                                 (some.place == EXTENDED_AUX && section == AUX);
        return isInSection && some.kind == Kind::key && some.has(number) && mayBeTakenOver(some, row, number);
    });
}

}  // namespace electronics
