// A position on a tape as one count of fields, and the forms in which machine-control protocols carry it. At 60 fields
// a second it may drop frames: the first two numbers of each minute are left out, except in every tenth, so that the
// timecode keeps up with the clock.

#pragma once

#include "com/core/types.h"

#include <string>
#include <string_view>

class CTimecode {
public:
    struct Time {
        u32 hours = 0;
        u8 minutes = 0, seconds = 0, frames = 0, field = 0;
        friend bool operator==(const Time&, const Time&) = default;
    };
    using Bytes = std::array<u8, 4>;
    using LongBytes = std::array<u8, 6>;
    enum Counting : bool { allFrames, dropFrames };  // only 60 fields a second can drop any
    enum Part : u8 { HOURS = 1, MINUTES = 2, SECONDS = 4, FRAMES = 8 };

    CTimecode() = default;
    CTimecode(const Time& time, u8 newRate, Counting counting = allFrames);  // the rate in fields a second

    u32 fields() const { return value; }
    void setFields(u32 all) { value = all; }
    Time getHMS() const;
    void putHMS(const Bytes& binary, u8 newRate, Counting counting);  // the last byte counts fields

    // Four pairs of digits, with flags for the second field and for dropped frames. Beyond a day the hours begin anew.
    Bytes getSONY() const;
    void putSONY(const Bytes& bytes, u8 newRate);
    Bytes getESlow() const;
    void putESlow(const Bytes& bytes, u8 newRate);
    LongBytes getEShigh() const;  // two more bytes are kept as they are
    void putEShigh(const LongBytes& bytes, u8 newRate);

    // The chosen parts with ':' between them; blanks while there is no valid time.
    std::string GetText(u8 parts) const;
    void SetText(std::string_view text, u8 parts);  // the last number stands for the smallest part, in fields

    bool getDrpFrm() const { return drops; }
    void setDrpFrm(bool isOn) { drops = isOn && rate == 60; }
    bool getValid() const { return isValid; }
    void setValid(bool isOn) { isValid = isOn; }

private:
    void put(const Time& time, u8 newRate, bool isDropping);

    u32 value = 0;
    std::array<u8, 2> extra{};
    u8 rate = 50;
    bool drops = false, isValid = true;
};
