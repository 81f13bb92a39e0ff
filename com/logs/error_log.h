// The error log. Every part of the panel reports trouble here, and its work goes on.
//
//     if (!asserted(mainframe, "mainframe != NULL"))     what can't go wrong is reported, and what needs it left out
//         return false;
//     SYSTEM_ERROR("no input %d\n", number);             what went wrong
//     CErrorBox::GetInstance()->WriteToLogFile(...);     a further line to it

#pragma once

#include "platform/kernel/kernel.h"

#include <cstdarg>

class CErrorBox {
public:
    enum TOutMode : int { OUT_NONE, OUT_SHORT, OUT_FULL };  // on the console: nothing, one "@", the whole text

    static CErrorBox* GetInstance();
    static int DeleteInstance();

    CErrorBox();
    CErrorBox(unsigned long sizeLimit, const char* logFile, const char* backupFile);
    ~CErrorBox();
    CErrorBox(const CErrorBox&) = delete;
    CErrorBox& operator=(const CErrorBox&) = delete;

    // Whole entries.
    [[gnu::format(printf, 5, 6)]] void SystemError(const char* file, int line, const char* function, const char* format,
                                                   ...);
    void Assert(const char* file, int line, const char* function, const char* condition);
    [[gnu::format(printf, 2, 3)]] void WriteToLogFile(const char* format, ...);

    // Pieces, of which other logs make entries of their own between Lock and Unlock.
    class Entry;
    [[gnu::format(printf, 2, 3)]] void Write(const char* format, ...);
    void VWrite(const char* format, std::va_list arguments);
    void WriteTime();

    int OpenLogFile();
    int CreateNewLogFile();  // what is there becomes the backup
    void ShowLogFile(bool backup);
    int GetFileDescriptor() const { return descriptor; }  // -1 while no file is open
    int SetOutputMode(TOutMode mode);

    // The calling task waits at most so long for another one that is writing, and then writes all the same. For those
    // who must go on even if the writer hangs.
    static void SetPatience(int ticks);

private:
    void writePiece(const char* text);

    unsigned long sizeLimit;
    unsigned long bytesWritten = 0;
    const char* logFile;
    const char* backupFile;
    int descriptor = -1;
    TOutMode outputMode = OUT_NONE;
    SEM_ID lock;
};

// An entry of several pieces that no other task writes into.
class CErrorBox::Entry {
public:
    explicit Entry(CErrorBox& box);
    ~Entry();
    Entry(const Entry&) = delete;
    Entry& operator=(const Entry&) = delete;

private:
    CErrorBox& box;
    bool isLocked;
};

#define SYSTEM_ERROR(...) CErrorBox::GetInstance()->SystemError(__FILE__, __LINE__, __func__, __VA_ARGS__)

// Reports a condition that should hold and doesn't. Answers whether it holds. The text is the name under which the log
// has always told of this failure, and service people search for it; the code may put the condition in other words.
inline bool asserted(bool holds, const char* condition, const char* function = __builtin_FUNCTION(),
                     const char* file = __builtin_FILE(), int line = __builtin_LINE())
{
    if (!holds) [[unlikely]]
        CErrorBox::GetInstance()->Assert(file, line, function, condition);
    return holds;
}

// The network log takes what is logged and traced while it is active; null while it is not.
extern void (*netLog)(const char* text);

// --- debug output: to the console, into a file of the RAM disk, or nowhere ---------------------------------------

[[gnu::format(printf, 1, 2)]] void DebugPrint(const char* format, ...);
void DebugPrintList(const char* format, std::va_list arguments);
int DebugInit();                      // to the console
int DebugLog(const char* name = "");  // into this file, or back to the console

// Tells where the last start came to a stop, if it did. Force: tells it also after a good one.
int DebugStartupInfo(int force);

int FilterBuffer(char* buffer, char replacement, int length);  // -1 if there was a character that can't be printed

// --- simulated failures: code that is being tried out asks FakeError, and fails when the shell says so -------------

void InitFakeError();
int AddFakeError(int identifier, int startFaulty, int faultCalls, int goodCalls);
void DelFakeError(int identifier);
int FakeError(int identifier);
