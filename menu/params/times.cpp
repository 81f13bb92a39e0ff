/*
 * Converts effect times between 1/300 seconds, text and timecode words, where the length of a
 * field is asked anew each time, because it depends on the current standard.
 */
#include "menu/params/times.h"

#include "com/settings/mainframe_environment.h"

#include <cmath>
#include <cstdio>

namespace {

constexpr int SECOND = 300;

int field() { return GetCurrentStandard() % 2 == 0 ? 5 : 6; }

// Fields are rounded to the nearest unit, seconds are not.
TBinaryTime partsOf(double time)
{
    // At 60 Hz, 325 leaves 25 units after the full second, which are 5 fields: "1:02*".
    const int fields = static_cast<int>(std::fmod(time + 0.5, SECOND)) / field();
    const auto seconds = static_cast<unsigned>(static_cast<long>(time / SECOND));
    return {static_cast<int>(seconds / 3600 % 100), static_cast<int>(seconds / 60 % 60), static_cast<int>(seconds % 60),
            fields};
}

}  // namespace

std::string formatTLTime(double time, bool withField)
{
    const TBinaryTime parts = partsOf(std::abs(time));
    char text[40];
    std::snprintf(text, sizeof text, "%s%d:%02d%s", time < 0 ? "-" : "", parts.seconds, parts.fields / 2,
                  !withField              ? ""
                  : parts.fields % 2 != 0 ? "*"
                                          : " ");
    return text;
}

double scanTLTime(const char* text, Until first)
{
    int hours = 0, minutes = 0, seconds = 0, frames = 0;
    if (first == Until::HOURS)
        std::sscanf(text, "%d:%d:%d:%d", &hours, &minutes, &seconds, &frames);
    else if (first == Until::MINUTES)
        std::sscanf(text, "%d:%d:%d", &minutes, &seconds, &frames);
    else
        std::sscanf(text, "%d:%d", &seconds, &frames);
    // A frame is two fields, so at 50 Hz "1:02" gives 300 + 2 * 2 * 6 = 324.
    return 2 * frames * field() + (seconds + 60.0 * (minutes + 60.0 * hours)) * SECOND;
}

unsigned convertTLTime2TC(double time) { return timecodeOf(partsOf(time)); }
