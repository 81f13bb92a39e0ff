/*
 * Gathers text in a ring of LOG_SIZE characters and prints it from a task of its own. Text enters
 * through logBufferEntry at logBufferWrPt, while LoggingTask reads from logBufferRdPt and sleeps
 * on a semaphore once the ring is empty or the output is off. With the output off, text gathers
 * until logPrintEnable wakes the task.
 */
#include "frameworkStep2/log.h"

#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstdarg>
#include <cstring>

char logBuffer[LOG_SIZE];
s32 logBufferWrPt = 0, logBufferRdPt = 0;
u8 logEnable = 0;

namespace {

constexpr std::size_t LONGEST = 200;
constexpr std::string_view CLEARED = " *** buffer overflow - cleared *** ";
constexpr std::string_view LOST{"*** buffer overflow - lost characters ***", 42};  // with its zero

SEM_ID news = nullptr;  // given while the output is on

void append(std::string_view text)
{
    // Splits the text at the end of the ring: 25 characters at 3990 put 10 there and 15 at the
    // start, and the pointer becomes 15. The caller has to see to the room.
    const std::size_t toEnd = std::min(text.size(), std::size_t(LOG_SIZE - logBufferWrPt));
    std::memcpy(logBuffer + logBufferWrPt, text.data(), toEnd);
    std::memcpy(logBuffer, text.data() + toEnd, text.size() - toEnd);
    logBufferWrPt = s32((logBufferWrPt + text.size()) % LOG_SIZE);
}

// What can be printed in one piece.
std::string takePiece()
{
    // Up to the write pointer or the end of the ring; a wrapped rest comes with the next piece.
    const s32 end = logBufferWrPt >= logBufferRdPt ? logBufferWrPt : LOG_SIZE;
    std::string piece(logBuffer + logBufferRdPt, std::size_t(end - logBufferRdPt));
    logBufferRdPt = end % LOG_SIZE;
    // The zero from LOST would end the %s output early.
    std::erase(piece, '\0');
    return piece;
}

void LoggingTask()
{
    logBufferWrPt = logBufferRdPt = 0;
    for (;;) {
        while (logEnable && logBufferRdPt != logBufferWrPt)
            io::printf("%s", takePiece().c_str());
        semTake(news, WAIT_FOREVER);
    }
}

}  // namespace

RetVal logBufferEntry(const char* text)
{
    const std::string_view line(text, strnlen(text, LONGEST));
    const auto free = logBufferRdPt == logBufferWrPt
                          ? std::size_t(LOG_SIZE)
                          : std::size_t((logBufferRdPt - logBufferWrPt + LOG_SIZE) % LOG_SIZE);
    RetVal result = RV_OK;
    // Strictly less, since a ring filled to the last place would make the pointers equal and look
    // empty. With 50 free, 49 characters fit; for 50, the note LOST goes in instead. If the line
    // doesn't fit and 42 or fewer are free, the unread text is dropped and the line follows
    // CLEARED.
    if (line.size() < free) {
        append(line);
    } else if (free > LOST.size()) {
        append(LOST);
    } else {
        logBufferWrPt = logBufferRdPt = 0;
        append(CLEARED);
        append(line);
        result = RV_FAILED;
    }
    if (logEnable && news)
        semGive(news);
    return result;
}

void logPrintf(const char* format, ...)
{
    char line[LONGEST + 1];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    logBufferEntry(line);
}

void logBytes(const char* format, std::span<const u8> bytes)
{
    char text[40];
    for (const u8 byte : bytes) {
        std::snprintf(text, sizeof text, format, byte);
        logBufferEntry(text);
    }
}

void logByteTable(std::span<const u8> bytes)
{
    for (std::size_t at = 0; at < bytes.size(); at++)
        logPrintf(at % 8 == 7 ? " 0x%2.2X,\n\t\t" : " 0x%2.2X,", bytes[at]);
}

void logBytesAsText(std::span<const u8> bytes)
{
    logBufferEntry("\"");
    logBufferEntry(std::string(bytes.begin(), std::ranges::find(bytes, 0)).c_str());
    logBufferEntry("\"");
}

void logPrintEnable()
{
    logEnable = 1;
    if (news)
        semGive(news);
}

void logPrintDisable() { logEnable = 0; }

RetVal StartLoggingTask()
{
    // Created before the task, which takes it as soon as it has nothing to print.
    news = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    const int task = taskSpawn("tLogging", 254, 0, 10000, LoggingTask);
    if (task == ERROR)
        io::printf("\nCPortDrv: can not spawn LoggingTask !!!\n");
    return task == ERROR ? ERROR : RV_OK;
}

SHELL_COMMAND(logPrintEnable);
SHELL_COMMAND(logPrintDisable);
