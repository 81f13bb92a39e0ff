/*
 * Converts video time between its parts, a count of fields and the BCD of messages, and adds
 * times. The field rate is one shared setting: FieldsPerSecondInit changes it for all times, so a
 * count from Fields() stands for the same time only while the rate stays the same.
 */
#include "com/core/timecode.h"

u8 bcd2bin(u8 bcd) { return static_cast<u8>((bcd >> 4) * 10 + (bcd & 15)); }
u8 bin2bcd(u8 number) { return static_cast<u8>(number / 10 << 4 | number % 10); }

static int fieldsPerSecond = 50;

int TBinaryTime::FieldsPerSecond() { return fieldsPerSecond; }
int TBinaryTime::FieldsPerSecondInit(int rate) { return fieldsPerSecond = rate; }

TBinaryTime::TBinaryTime(int allFields)
{
    // At 50 fields a second, 4503057 gives 90061 seconds and 7 fields; that is 25:01:01, and
    // without the whole day 01:01:01:07.
    const int rate = FieldsPerSecond(), all = allFields / rate;
    *this = TBinaryTime(all / 3600 % 24, all / 60 % 60, all % 60, allFields % rate);
}

int TBinaryTime::Fields() const { return ((hours * 60 + minutes) * 60 + seconds) * FieldsPerSecond() + fields; }

bool TBinaryTime::operator!() const { return hours > 23 || minutes > 59 || seconds > 59 || fields > FieldsPerSecond(); }

int TBinaryTime::Speed() const
{
    // Multiplying before the division keeps the fraction: 50:00:50:00 gives 0x8000, a half.
    return (hours * 100 + minutes) * 0x10000 + (seconds * 100 + fields / 2) * 0x10000 / 10000 - 5000 * 0x10000;
}

// --- in messages -------------------------------------------------------------------------------------------------

TBinaryTime TBinaryTime::of(const Bcd& bcd, Bits bits)
{
    // A speed needs the high bits: hours of 0x50 under the mask 0x3F would become 10.
    if (bits == allBits)
        return TBinaryTimeSpeed::of(bcd);
    const auto part = [&](int i, u8 mask) { return bcd2bin(bcd[i] & mask); };
    // Seconds of 0x85 and frames of 0x12 give 5 seconds and 2 * 12 + 1 = 25 fields.
    return {part(0, 0x3F), part(1, 0x7F), part(2, 0x7F), 2 * part(3, 0x3F) + (bcd[2] >> 7)};
}

TBinaryTime::Bcd TBinaryTime::bcd() const
{
    return {bin2bcd(hours), bin2bcd(minutes), static_cast<u8>(bin2bcd(seconds) | (fields & 1) << 7),
            bin2bcd(fields / 2)};
}

TBinaryTimeSpeed TBinaryTimeSpeed::of(const Bcd& bcd)
{
    return {bcd2bin(bcd[0]), bcd2bin(bcd[1]), bcd2bin(bcd[2]), 2 * bcd2bin(bcd[3])};
}

TBinaryTime::Bcd TBinaryTimeSpeed::bcd() const
{
    return {bin2bcd(hours), bin2bcd(minutes), bin2bcd(seconds), bin2bcd(fields / 2)};
}

// --- arithmetic --------------------------------------------------------------------------------------------------

// Adds to one place of the time and answers what it carries to the next.
static int carry(u8& place, int more, int size)
{
    // Negative sums borrow: -1 added to 0 with size 60 leaves 59 and carries -1.
    const int sum = place + more, left = (sum % size + size) % size;
    place = static_cast<u8>(left);
    return (sum - left) / size;
}

static void add(TBinaryTime& time, int hours, int minutes, int seconds, int fields)
{
    seconds += carry(time.fields, fields, TBinaryTime::FieldsPerSecond());
    minutes += carry(time.seconds, seconds, 60);
    hours += carry(time.minutes, minutes, 60);
    carry(time.hours, hours, 24);
}

TBinaryTime& TBinaryTime::operator+=(const TBinaryTime& other)
{
    // The parts are passed by value, so a time can be added to itself.
    add(*this, other.hours, other.minutes, other.seconds, other.fields);
    return *this;
}
