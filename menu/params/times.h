// Effect times as texts. The transform engine counts 1/300 seconds: 5 are a field at 60 Hz, 6 at 50 Hz. Whether that is
// follows from the standard that the mainframe runs in.
#pragma once

#include "com/core/timecode.h"

#include <bit>
#include <string>

// "-1:05*": seconds and frames, '*' or a blank for the field if wanted.
std::string formatTLTime(double time, bool withField);

enum class Until { SECONDS, MINUTES, HOURS };  // what the text begins with
// Missing numbers are 0.
double scanTLTime(const char* text, Until first = Until::SECONDS);

// A timecode word has the BCD bytes of a message, hours lowest; bit 23 is the second field.
inline TBinaryTime::Bcd bcdOf(unsigned timecode) { return std::bit_cast<TBinaryTime::Bcd>(u32{timecode}); }
inline unsigned timecodeOf(const TBinaryTime& time) { return std::bit_cast<u32>(time.bcd()); }
unsigned convertTLTime2TC(double time);
