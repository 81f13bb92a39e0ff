/*
 * Lays the start record over the beginning of the buffered SRAM and writes formatted texts: the
 * detail into that record, the trace to the console.
 */
#include "com/core/start_record.h"

#include "com/logs/error_log.h"
#include "platform/board/sys.h"

#include <cstdio>

StartRecord& startRecord() { return *reinterpret_cast<StartRecord*>(pBufferedSRAMStart); }

void noteStartDetail(const char* format, ...)
{
    StartRecord& record = startRecord();
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(record.detail.data(), record.detail.size(), format, arguments);
    va_end(arguments);
    // What stood here belonged to the previous detail.
    record.further[0] = '\0';
}

void traceStart(int fromDebugLevel, const char* format, ...)
{
    constexpr int READING_TICKS = 30;
    // Returning before the output also spares the delay.
    if (sysDebugLevel < fromDebugLevel)
        return;
    char text[160];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    DebugPrint("%s", text);
    taskDelay(READING_TICKS);
}
