#include "com/memory/fields.h"

bool takeTime(Reader& data, TBinaryTime& time, TBinaryTime::Bits bits)
{
    TBinaryTime::Bcd bcd;
    const bool isWhole = data.take(bcd);
    if (isWhole)
        time = TBinaryTime::of(bcd, bits);
    return isWhole;
}

bool Fields::lacks(const char* type, const char* name) const
{
    SYSTEM_ERROR("can't parse %s %s in %s.", type, name, parser);
    return false;
}

u8 Fields::takeOptional(const char* name)
{
    u8 value = 0;
    const bool isThere = data.take(value);
    tell(isThere ? "   TByte %s = %x.\n" : "   TByte %s = %x (default).\n", name, value);
    return value;
}

bool Fields::takeText(const char* name, std::string_view& text)
{
    if (data.rest().empty())
        return true;
    if (data.rest().size() <= data.rest()[0])
        return lacks("String", name);
    text = data.takeText();
    tell("   String %s = %.*s.\n", name, static_cast<int>(text.size()), text.data());
    return true;
}

bool Fields::takeTime(const char* name, TBinaryTime& time, TBinaryTime::Bits bits)
{
    if (!::takeTime(data, time, bits))
        return lacks("Time", name);
    tell("   Time %s = %02d %02d %02d %02d.\n", name, time.hours, time.minutes, time.seconds, time.fields / 2);
    return true;
}
