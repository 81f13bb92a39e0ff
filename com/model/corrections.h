// The two colour corrections of the switcher. Video inputs, the buses of the M/Es and the aux buses have them, with the
// same values in the same order, so their records and rows stand here once.

#pragma once

#include "com/messages/joined_rows.h"
#include "com/messages/video_object.h"

struct TYuvCorrection {
    static constexpr State state = State::operational;
    Stored<s16> brightness, contrast, saturation, balance;
    u8 colorOff;
    u8 uncalibrated;  // bit 0: it is, bit 1: the panel's lamp says so
    u8 reserved[2];
};

struct TRgbCorrection {  // red, green, blue
    static constexpr State state = State::operational;
    Stored<s16> black[3], white[3], gain[3], gamma[3];
    u8 isOn[3], uncalibrated[3], colorSyncMask, reserved;
};
static_assert(sizeof(TYuvCorrection) == 12 && sizeof(TRgbCorrection) == 32 && offsetof(TRgbCorrection, isOn) == 24);

inline constexpr Rule aroundZero = range(-2048, 2047), fromZero = range(0, 4095),
                      uncalibratedFlags = range(0, 255).keptIn(3);

// The first of several corrections in a record, and how many there are.
struct CorrectionPlace {
    std::size_t offset = 0;
    u16 count = 1;

    constexpr Field operator()(Field field, u16 distance, int color = 0) const
    {
        field.offset = static_cast<u16>(field.offset + offset + color * field.size);
        return field.each(count, distance);
    }
};

// A step: puts the values back that the row marks, of the bus that the message names or of all with 255. Whether they
// are calibrated, which the row marks last, is for the mainframe to say.
inline constexpr u8 ALL_BUSES = 255;
void resetCorrection(CMessageTarget& object, CVideoObjectMsg& msg, const Keyword& row);

// The keywords of a colour, from Reset on: On, Black, White, Gain, Gamma, Uncalibrate, and Lift, which is Black again.
constexpr std::array<Keyword, 8> rgbRows(int first, int color, CorrectionPlace place, Step reset = resetCorrection)
{
    using T = TRgbCorrection;
    const auto kw = [first](int i) { return static_cast<u8>(first + i); };
    const auto at = [&](Field field) { return place(field, sizeof(T), color); };
    // clang-format off
    return {{
        {kw(0), {.actuate = reset, .alsoMarks = {kw(7), kw(3), kw(4), kw(5), kw(6)}, .letter = 'O'}},
        {kw(1), at(AT(T, isOn[0])),         onOff},
        {kw(2), at(AT(T, black[0])),        aroundZero},
        {kw(3), at(AT(T, white[0])),        fromZero, 1023},
        {kw(4), at(AT(T, gain[0])),         fromZero, 2047},
        {kw(5), at(AT(T, gamma[0])),        aroundZero},
        {kw(6), at(AT(T, uncalibrated[0])), uncalibratedFlags},
        {kw(7), at(AT(T, black[0])),        aroundZero},
    }};
    // clang-format on
}
