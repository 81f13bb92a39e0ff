#include "frameworkStep2/timecode.h"

namespace {

constexpr u32 TEN_MINUTES = 35964, MINUTE = 3596, DROPPED = 4;  // fields, when some are left out
constexpr u8 DROP_BIT = 0x40, FIELD_BIT = 0x80;

constexpr u8 toBcd(u32 value) { return u8(value / 10 << 4 | value % 10); }
constexpr u8 fromBcd(u8 value) { return u8((value >> 4) * 10 + (value & 0x0F)); }
constexpr u8 tens3(u8 value) { return fromBcd(value & 0x7F); }  // minutes and seconds
constexpr u8 tens2(u8 value) { return fromBcd(value & 0x3F); }  // hours and frames

}  // namespace

void CTimecode::set(u32 hours, u32 minutes, u32 seconds, u32 fieldsOfSecond, u8 itsRate, bool drop)
{
    rate = itsRate;
    flags = u8(VALID | (drop && rate == 60 ? DROPS : 0));
    count = ((hours * 60 + minutes) * 60 + seconds) * rate + fieldsOfSecond;
    if (drops())
        count -= DROPPED * (54 * hours + minutes - minutes / 10);
}

CTimecode::CTimecode(u32 hours, u8 minutes, u8 seconds, u8 frames, u8 field, u8 itsRate, u8 drop)
{
    set(hours, minutes, seconds, 2u * frames + field, itsRate, drop);
}

CTimecode::CTimecode(u32 hours, u8 minutes, u8 seconds, u8 fields, u8 itsRate, u8 drop)
{
    set(hours, minutes, seconds, fields, itsRate, drop);
}

CTimecode::CTimecode(u8 hours, u8 minutes, u8 seconds, u8 frames, u8 itsRate, u8 drop)
{
    set(fromBcd(hours), fromBcd(minutes), fromBcd(seconds), 2u * fromBcd(frames), itsRate, drop);
}

void CTimecode::getHMS(u32& hours, u8& minutes, u8& seconds, u8& frames, u8& field) const
{
    u32 rest = count;
    u32 minute = 0;
    if (drops()) {
        const u32 tenths = rest / TEN_MINUTES;
        rest %= TEN_MINUTES;
        hours = tenths / 6;
        minute = 10 * (tenths % 6);
        if (rest > DROPPED) {
            minute += (rest - DROPPED) / MINUTE;
            rest = (rest - DROPPED) % MINUTE + DROPPED;
        }
    } else {
        const u32 hour = 3600u * (rate ? rate : 1);
        hours = rest / hour;
        rest %= hour;
        minute = rest / (hour / 60);
        rest %= hour / 60;
    }
    const u32 second = rate ? rate : 1;
    minutes = u8(minute);
    seconds = u8(rest / second);
    frames = u8(rest % second / 2);
    field = u8(rest % second % 2);
}

void CTimecode::getHMS(u8& hours, u8& minutes, u8& seconds, u8& frames) const
{
    u32 hour;
    u8 field;
    getHMS(hour, minutes, seconds, frames, field);
    hours = toBcd(hour % 99);
    minutes = toBcd(minutes);
    seconds = toBcd(seconds);
    frames = toBcd(frames);
}

// --- bytes --------------------------------------------------------------------------------------------------------

void CTimecode::putSONY(const u8* bytes, u8 itsRate)
{
    const u8 field = (itsRate == 50 ? bytes[3] : bytes[1]) & FIELD_BIT;
    set(tens2(bytes[3]), tens3(bytes[2]), tens3(bytes[1]), 2u * tens2(bytes[0]) + (field != 0), itsRate,
        bytes[0] & DROP_BIT);
}

void CTimecode::getSONY(u8* bytes) const
{
    u32 hours;
    u8 minutes, seconds, frames, field;
    getHMS(hours, minutes, seconds, frames, field);
    bytes[0] = u8(toBcd(frames) | (drops() ? DROP_BIT : 0));
    bytes[1] = toBcd(seconds);
    bytes[2] = toBcd(minutes);
    bytes[3] = toBcd(hours % 24);
    bytes[rate == 50 ? 3 : 1] |= field ? FIELD_BIT : 0;
}

void CTimecode::putESlow(const u8* bytes, u8 itsRate)
{
    set(tens2(bytes[0]), tens3(bytes[1]), tens3(bytes[2]), 2u * tens2(bytes[3]) + ((bytes[2] & FIELD_BIT) != 0),
        itsRate, bytes[3] & DROP_BIT);
}

void CTimecode::getESlow(u8* bytes) const
{
    u32 hours;
    u8 minutes, seconds, frames, field;
    getHMS(hours, minutes, seconds, frames, field);
    bytes[0] = toBcd(hours % 24);
    bytes[1] = toBcd(minutes);
    bytes[2] = u8(toBcd(seconds) | (field ? FIELD_BIT : 0));
    bytes[3] = u8(toBcd(frames) | (drops() ? DROP_BIT : 0));
}

void CTimecode::putEShigh(const u8* bytes, u8 itsRate)
{
    putESlow(bytes, itsRate);
    user[0] = bytes[4];
    user[1] = bytes[5];
}

void CTimecode::getEShigh(u8* bytes) const
{
    getESlow(bytes);
    bytes[4] = user[0];
    bytes[5] = user[1];
}

char* CTimecode::GetText(char* text, u16 parts) const
{
    u8 values[4];
    getHMS(values[0], values[1], values[2], values[3]);
    const char* const begin = text;
    for (int part = 0; part < 4; part++) {
        if (!(parts >> part & 1))
            continue;
        if (text != begin)
            *text++ = ':';
        *text++ = flags & VALID ? char('0' + (values[part] >> 4)) : ' ';
        *text++ = flags & VALID ? char('0' + (values[part] & 0x0F)) : ' ';
    }
    return text;
}
