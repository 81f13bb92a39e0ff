// The fields of a message to a memory, read one after the other. One that has to be there and isn't is reported by its
// name. While the shell has the memory traced, it tells each of them.

#pragma once

#include "com/core/objects.h"
#include "com/core/timecode.h"
#include "com/logs/error_log.h"

class Fields {
public:
    Fields(std::span<const u8> newData, const char* newParser, const CObject* newTraced = nullptr)
        : data(newData), parser(newParser), traced(newTraced)
    {
        tell("%s: \n", parser);
    }

    template <class Number>
    bool take(const char* name, Number& number)
    {
        constexpr const char* TYPE = sizeof number == 1 ? "TByte" : sizeof number == 2 ? "TUInt16" : "TUInt32";
        if (!data.take(number))
            return lacks(TYPE, name);
        tell("   %s %s = %x.\n", TYPE, name, static_cast<unsigned>(number));
        return true;
    }
    u8 takeOptional(const char* name);                        // 0: it isn't there
    bool takeText(const char* name, std::string_view& text);  // left as it is where nothing follows
    bool takeTime(const char* name, TBinaryTime& time, TBinaryTime::Bits bits);
    bool lacks(const char* type, const char* name) const;  // reports it, and answers false

    std::span<const u8> rest() const { return data.rest(); }

private:
    template <class... Values>
    void tell(const char* format, Values... values) const
    {
        if (traced != nullptr)
            traced->traceFrom(1, format, values...);
    }

    Reader data;
    const char* parser;
    const CObject* traced;
};

// Reads a time, which a message has in BCD. False: it isn't whole.
bool takeTime(Reader& data, TBinaryTime& time, TBinaryTime::Bits bits = TBinaryTime::maskBits);
