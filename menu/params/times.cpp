#include "menu/params/times.h"

#include "com/core/timecode.h"
#include "com/settings/mainframe_environment.h"

#include <cmath>
#include <cstdio>

namespace {

constexpr int SECOND = 300;

int field() { return GetCurrentStandard() % 2 == 0 ? 5 : 6; }

struct Parts {
    int hours = 0, minutes = 0, seconds = 0, frames = 0, field = 0;
};

// Fields are rounded to the nearest unit, seconds are not.
Parts partsOf(double time)
{
    const int fields = static_cast<int>(std::fmod(time + 0.5, SECOND)) / field();
    const auto seconds = static_cast<unsigned>(static_cast<long>(time / SECOND));
    return {static_cast<int>(seconds / 3600), static_cast<int>(seconds / 60 % 60), static_cast<int>(seconds % 60),
            fields / 2, fields & 1};
}

double timeOf(const Parts& parts)
{
    return (parts.frames * 2 + parts.field) * field() +
           (parts.seconds + 60.0 * (parts.minutes + 60.0 * parts.hours)) * SECOND;
}

}  // namespace

std::string formatTLTime(double time, bool withField)
{
    const Parts parts = partsOf(std::abs(time));
    char text[40];
    std::snprintf(text, sizeof text, "%s%d:%02d%s", time < 0 ? "-" : "", parts.seconds, parts.frames,
                  !withField    ? ""
                  : parts.field ? "*"
                                : " ");
    return text;
}

double scanTLTime(const char* text, Until first)
{
    Parts parts;
    if (first == Until::HOURS)
        std::sscanf(text, "%d:%d:%d:%d", &parts.hours, &parts.minutes, &parts.seconds, &parts.frames);
    else if (first == Until::MINUTES)
        std::sscanf(text, "%d:%d:%d", &parts.minutes, &parts.seconds, &parts.frames);
    else
        std::sscanf(text, "%d:%d", &parts.seconds, &parts.frames);
    return timeOf(parts);
}

unsigned convertTLTime2TC(double time)
{
    const Parts parts = partsOf(time);
    const auto byte = [](int number, int place) { return unsigned{bin2bcd(static_cast<u8>(number))} << 8 * place; };
    return byte(parts.hours % 100, 0) | byte(parts.minutes, 1) | byte(parts.seconds, 2) | byte(parts.frames, 3) |
           static_cast<unsigned>(parts.field) << 23;
}

double convertTC2TLTime(unsigned timecode)
{
    const auto number = [timecode](int place, unsigned mask) { return bcd2bin(u8(timecode >> 8 * place & mask)); };
    return timeOf({number(0, 0x3F), number(1, 0x7F), number(2, 0x7F), number(3, 0x3F), int(timecode >> 23 & 1)});
}
