// Fits texts into widgets, and writes and reads timecodes.
#pragma once

#include "platform/toolkit/types.h"

#include <optional>
#include <string_view>

class ZafDisplay;
class ZafStringData;

// Of one line, in the display's font.
int WidthOf(ZafDisplay& display, std::string_view text);
// Of all lines, with some room above and below; 0 for an empty text.
void CalcTextSize(ZafStringData* text, int& width, int& height, ZafDisplay* display);
// Breaks a line that is too wide, at blanks or, if wanted, also within words. True when the text was changed.
bool WrapText(ZafStringData* text, int maxWidth, ZafDisplay* display, bool breakWords);
// Cuts every line that is too wide. True when the text was changed.
bool CutText(ZafStringData* text, int maxWidth, ZafDisplay* display);

// Draws the lines of a text below each other, from the top of the region on.
void DrawLines(ZafDisplay& display, ZafRegionStruct region, const char* text, ZafHzJustify justify);

// Copies what fits and always ends it; the size is at least 1. A null source is an empty text.
void safe_strcpy(char* destination, const char* source, unsigned long size);

// The number that the text is; nothing when it holds anything else. "0x" may stand before hexadecimal digits.
enum class Digits { DECIMAL = 10, HEXADECIMAL = 16 };
std::optional<unsigned> numberIn(std::string_view text, Digits digits);

// A timecode is a word of BCD bytes: hours lowest, then minutes, seconds and frames. Bit 23 is the second field.

// "HH:MM:SS:FF" or "MM:SS:FF", with '*' or a blank for the field. Valid until the next call.
char* formatTC(unsigned timecode, unsigned char withHours, unsigned char withField);
// Missing numbers are 0.
unsigned scanTC(const char* text, unsigned char withHours);
