/*
 * Converts between hours, minutes, seconds and frames, a single count of fields, the BCD bytes of
 * two protocol layouts, and text. What comes in here goes through put, which settles rate and
 * counting before countOf makes the number. What goes out starts from getHMS, which reverses that.
 * The two layouts differ only in their Form, which bytesIn uses for writing and timeIn for
 * reading.
 */
#include "com/devices/timecode.h"

#include "com/core/timecode.h"

#include <algorithm>

// --- counting ------------------------------------------------------------------------------------------------------

constexpr u32 DROPPED = 4;                                   // fields at the start of a minute
// 3596 fields for a minute that drops some, 35964 for ten, since the first of the ten keeps all
// its 3600.
constexpr u32 A_MINUTE = 60 * 60 - DROPPED, TEN_MINUTES = 10 * A_MINUTE + DROPPED;

// With drops, 0:01:00:02 gives 3604 - 4 = 3600, the next count after 3599 for the second field of
// 0:00:59:29. A number that is left out still gets a count: 0:01:00:00 gives 3596, which reads
// back as 0:00:59:28.
static u32 countOf(const CTimecode::Time& time, u32 rate, bool drops)
{
    const u32 minutes = time.hours * 60 + time.minutes;
    const u32 all = (minutes * 60 + time.seconds) * rate + 2u * time.frames + time.field;
    return drops ? all - DROPPED * (minutes - minutes / 10) : all;
}

CTimecode::CTimecode(const Time& time, u8 newRate, Counting counting) { put(time, newRate, counting == dropFrames); }

void CTimecode::put(const Time& time, u8 newRate, bool isDropping)
{
    // The rate comes first because setDrpFrm looks at it, and drops must be settled before countOf
    // uses it.
    rate = newRate;
    isValid = true;
    setDrpFrm(isDropping);
    value = countOf(time, rate, drops);
}

CTimecode::Time CTimecode::getHMS() const
{
    u32 all = value;
    if (drops) {  // puts back what was left out
        const u32 tens = value / TEN_MINUTES, rest = value % TEN_MINUTES;
        // Nine minutes of each ten dropped 4 fields. In the rest, 4 is taken off because the first
        // minute is 4 longer than the others: 3599 gives 0 and 3600 gives 1, so 3600 becomes 3604,
        // or 0:01:00:02. Without the comparison a rest below 4 would wrap around.
        all += DROPPED * (9 * tens + (rest > DROPPED ? (rest - DROPPED) / A_MINUTE : 0));
    }
    // A rate of 0 gives a time of zero instead of a division by zero.
    const u32 seconds = rate != 0 ? all / rate : 0, fields = rate != 0 ? all % rate : 0;
    return {seconds / 3600, static_cast<u8>(seconds / 60 % 60), static_cast<u8>(seconds % 60),
            static_cast<u8>(fields / 2), static_cast<u8>(fields % 2)};
}

void CTimecode::putHMS(const Bytes& binary, u8 newRate, Counting counting)
{
    // The last byte is plain binary: 51 is frame 25, second field.
    put({binary[0], binary[1], binary[2], static_cast<u8>(binary[3] / 2), static_cast<u8>(binary[3] % 2)}, newRate,
        counting == dropFrames);
}

// --- in protocols --------------------------------------------------------------------------------------------------

// Where each form has its parts, and in which of its bytes the second field is flagged, at 50 fields a second and else.
struct Form {
    u8 hours, minutes, seconds, frames, field50, fieldElse;
};
// SONY begins with the frames, ES with the hours. Only SONY moves its field flag with the rate: in
// the hours at 50, in the seconds otherwise.
static constexpr Form SONY{3, 2, 1, 0, 3, 1}, ES{0, 1, 2, 3, 2, 2};
constexpr u8 SECOND_FIELD = 0x80, DROPS = 0x40;

static CTimecode::Bytes bytesIn(const Form& form, const CTimecode& timecode, u8 rate)
{
    const CTimecode::Time time = timecode.getHMS();
    CTimecode::Bytes bytes{};
    bytes[form.hours] = bin2bcd(static_cast<u8>(time.hours % 24));
    bytes[form.minutes] = bin2bcd(time.minutes);
    bytes[form.seconds] = bin2bcd(time.seconds);
    bytes[form.frames] = bin2bcd(time.frames);
    // 01:02:03:04 with the second field is 04 03 02 81 in SONY form at 50 and 04 83 02 01 at 60.
    // The flags fit because BCD hours, minutes, seconds and frames leave these bits free.
    if (time.field != 0)
        bytes[rate == 50 ? form.field50 : form.fieldElse] |= SECOND_FIELD;
    if (rate != 50 && timecode.getDrpFrm())
        bytes[form.frames] |= DROPS;
    return bytes;
}

static CTimecode::Time timeIn(const Form& form, std::span<const u8> bytes, u8 rate)
{
    // The masks take the flags off before the digits are read; otherwise they would count as tens.
    const auto part = [&](u8 place, u8 mask) { return bcd2bin(bytes[place] & mask); };
    const u8 flagged = bytes[rate == 50 ? form.field50 : form.fieldElse];
    return {part(form.hours, 0x3F), part(form.minutes, 0x7F), part(form.seconds, 0x7F), part(form.frames, 0x3F),
            static_cast<u8>((flagged & SECOND_FIELD) != 0)};
}

// Looks at the bit whatever the rate; put ignores it unless that is 60.
static bool isDropping(const Form& form, std::span<const u8> bytes) { return (bytes[form.frames] & DROPS) != 0; }

CTimecode::Bytes CTimecode::getSONY() const { return bytesIn(SONY, *this, rate); }
CTimecode::Bytes CTimecode::getESlow() const { return bytesIn(ES, *this, rate); }

void CTimecode::putSONY(const Bytes& bytes, u8 newRate)
{
    put(timeIn(SONY, bytes, newRate), newRate, isDropping(SONY, bytes));
}
void CTimecode::putESlow(const Bytes& bytes, u8 newRate)
{
    put(timeIn(ES, bytes, newRate), newRate, isDropping(ES, bytes));
}

CTimecode::LongBytes CTimecode::getEShigh() const
{
    const Bytes low = getESlow();
    return {low[0], low[1], low[2], low[3], extra[0], extra[1]};
}

// putESlow leaves the two extra bytes alone, so they are set here.
void CTimecode::putEShigh(const LongBytes& bytes, u8 newRate)
{
    putESlow({bytes[0], bytes[1], bytes[2], bytes[3]}, newRate);
    extra = {bytes[4], bytes[5]};
}

// --- as text -------------------------------------------------------------------------------------------------------

std::string CTimecode::GetText(u8 parts) const
{
    const Time time = getHMS();
    std::string text;
    const auto add = [&](u8 part, u32 number) {
        if ((parts & part) == 0)
            return;
        text += text.empty() ? "" : ":";
        text += isValid ? std::string{static_cast<char>('0' + number / 10), static_cast<char>('0' + number % 10)} : "  ";
    };
    add(HOURS, time.hours % 99);
    add(MINUTES, time.minutes);
    add(SECONDS, time.seconds);
    add(FRAMES, time.frames);
    return text;
}

// Works from the end, and a part that isn't chosen uses up no group. With all parts, "1:30" is 30
// fields, so 15 frames, and 1 second. Rate and counting stay as they are.
void CTimecode::SetText(std::string_view text, u8 parts)
{
    const auto takeLast = [&](u8 part) -> u32 {
        if ((parts & part) == 0 || text.empty())
            return 0;
        const auto before = text.find_last_of(":.");
        const std::string_view group = text.substr(before == text.npos ? 0 : before + 1);
        text = text.substr(0, before == text.npos ? 0 : before);
        u32 number = 0;
        // Other characters are skipped, and the limit of 255 keeps the number within the u8 parts
        // of Time.
        for (const char digit : group)
            if (digit >= '0' && digit <= '9')
                number = std::min(number * 10 + static_cast<u32>(digit - '0'), 255u);
        return number;
    };
    // The order matters: each call cuts its group off the text. Too large a number carries over in
    // the count, so 75 seconds become 1:15.
    const u32 fields = takeLast(FRAMES), seconds = takeLast(SECONDS), minutes = takeLast(MINUTES),
              hours = takeLast(HOURS);
    extra = {};
    put({hours, static_cast<u8>(minutes), static_cast<u8>(seconds), static_cast<u8>(fields / 2),
         static_cast<u8>(fields % 2)},
        rate, drops);
}
