#pragma once

// What the tasks of the environment tell of their work. It goes into a ring, which the lowest task prints while the
// output is switched on, so nobody waits for the console.

#include "frameworkStep2/types.h"

#include <span>

// At most 200 characters at a time.
[[gnu::format(printf, 1, 2)]] void logPrintf(const char* format, ...);
RetVal logBufferEntry(const char* text);
void logPrintEnable();
void logPrintDisable();

// Each byte in `format`, which takes one number.
void logBytes(const char* format, std::span<const u8> bytes);
// As a table with eight in a line, and as text between quotes.
void logByteTable(std::span<const u8> bytes);
void logBytesAsText(std::span<const u8> bytes);

RetVal StartLoggingTask();

inline constexpr int LOG_SIZE = 4000;
extern char logBuffer[LOG_SIZE];
extern s32 logBufferWrPt, logBufferRdPt;  // equal: empty
extern u8 logEnable;
