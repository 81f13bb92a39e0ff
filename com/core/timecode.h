// Positions and durations in video time: hours, minutes, seconds and fields, two fields a frame.

#pragma once

#include "com/core/types.h"

u8 bcd2bin(u8 bcd);
u8 bin2bcd(u8 number);  // up to 99

struct TBinaryTime {
    u8 hours = 0, minutes = 0, seconds = 0, fields = 0;

    enum Bits : u8 { allBits, maskBits };  // whether the flags that some devices put into the high bits are left out

    constexpr TBinaryTime() = default;
    constexpr TBinaryTime(int h, int m, int s, int f)
        : hours(static_cast<u8>(h)),
          minutes(static_cast<u8>(m)),
          seconds(static_cast<u8>(s)),
          fields(static_cast<u8>(f))
    {
    }
    explicit TBinaryTime(int allFields);  // whole days are dropped

    // In a message: four bytes of BCD with frames in place of fields; the highest bit of the seconds is the field.
    using Bcd = std::array<u8, 4>;
    static TBinaryTime of(const Bcd& bcd, Bits bits = maskBits);
    Bcd bcd() const;

    // Over midnight the time begins anew.
    TBinaryTime& operator+=(const TBinaryTime& other);

    bool operator!() const;  // no valid time
    friend constexpr auto operator<=>(const TBinaryTime&, const TBinaryTime&) = default;

    int Fields() const;
    int Speed() const;  // the digits as HHMM.SSFF, less 5000, in 16.16: 50:01:00:00 is 1.0

    static int FieldsPerSecond();  // of the video standard; 50 until one is known
    static int FieldsPerSecondInit(int rate = 50);
};

// A speed in the digits of a time. In a message it has no field bit.
struct TBinaryTimeSpeed : TBinaryTime {
    using TBinaryTime::TBinaryTime;
    static TBinaryTimeSpeed of(const Bcd& bcd);
    Bcd bcd() const;
};
static_assert(sizeof(TBinaryTime) == 4 && sizeof(TBinaryTimeSpeed) == 4);
