// The log is a text file on the RAM disk that becomes its own backup when it is full. Each piece of an entry is
// written and flushed by itself, so that a crash loses nothing.

#include "com/logs/error_log.h"

#include "com/core/start_record.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <ctime>
#include <memory>
#include <numeric>
#include <strings.h>

void (*netLog)(const char* text) = nullptr;

namespace {

constexpr int PIECE = 200;  // characters
constexpr unsigned long LOG_SIZE = 5000;
constexpr int ASSERTION_BIT = 7;  // of the board's error word

CErrorBox* instance = nullptr;
// Each task has its own value, so one that can't wait for a hanging writer shortens the wait for
// itself alone. Entry reads it each time it takes the lock.
thread_local int patience = WAIT_FOREVER;

// A system error from this place calls ErrorBoxBreak, where a debugger waits.
struct {
    bool isArmed = false;
    // Room for 40 characters and the terminator. ErrorBoxBreakSet refuses a longer name before it
    // copies.
    char file[41] = "";  // the beginning of its name; empty for all
    int line = 0;        // 0 for all
} breakPoint;

// Returns a pointer into the path, not a copy: "com\logs/trace.cpp" gives "trace.cpp", and a path
// without a separator comes back as it is.
const char* baseName(const char* path)
{
    const char* name = path;
    for (const char* character = path; *character; ++character)
        if (*character == '/' || *character == '\\')
            name = character + 1;
    return name;
}

// The shorter of both names decides: an empty one stands for all files.
bool isBreakPoint(const char* name, int line)
{
    const auto compared = std::min(std::strlen(name), std::strlen(breakPoint.file));
    return breakPoint.isArmed && strncasecmp(name, breakPoint.file, compared) == 0 &&
           (breakPoint.line == 0 || breakPoint.line == line);
}

}  // namespace

int ErrorBoxBreak()
{
    io::printf("ErrorBoxBreak()\n");
    return 0;
}

// The first call opens the log file as well, through the constructor. After DeleteInstance the
// next call builds a new log, which goes on with the file it finds.
CErrorBox* CErrorBox::GetInstance()
{
    if (instance == nullptr)
        instance = new CErrorBox;
    return instance;
}

int CErrorBox::DeleteInstance()
{
    delete instance;
    instance = nullptr;
    return 0;
}

CErrorBox::CErrorBox() : CErrorBox(LOG_SIZE, "/ramdisk/error.log", "/ramdisk/error.bak") {}

// Only the pointers to the two paths are kept, so the strings must live as long as the log. The
// lock has to exist before the body runs, because OpenLogFile may already write an entry. It is a
// mutex that its owner can take again, which the nested Entry objects rely on; SEM_DELETE_SAFE
// keeps a task from being deleted while it holds it.
CErrorBox::CErrorBox(unsigned long sizeLimit_, const char* logFile_, const char* backupFile_)
    : sizeLimit(sizeLimit_),
      logFile(logFile_),
      backupFile(backupFile_),
      lock(semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE))
{
    OpenLogFile();
}

CErrorBox::~CErrorBox()
{
    if (descriptor >= 0)
        io::close(descriptor);
    semDelete(lock);
}

void CErrorBox::SetPatience(int ticks) { patience = ticks; }

// When the patience runs out, isLocked stays false and the caller writes without the lock. The
// destructor must then not give back what was never taken.
CErrorBox::Entry::Entry(CErrorBox& log) : box(log), isLocked(semTake(log.lock, patience) == OK) {}

CErrorBox::Entry::~Entry()
{
    if (isLocked)
        semGive(box.lock);
}

// --- entries -----------------------------------------------------------------------------------------------------

void CErrorBox::SystemError(const char* file, int line, const char* function, const char* format, ...)
{
    // The heading, the indent and the message are three pieces under one Entry. VWrite takes the
    // same lock again for each of them. The console gets its copy after the Entry has ended, so
    // slow output there doesn't hold up other writers.
    const char* name = baseName(file);
    std::va_list arguments;
    {
        const Entry entry(*this);
        WriteTime();
        Write(" SysError in %s line %i in %s():\n", name, line, function);
        Write("   ");
        va_start(arguments, format);
        VWrite(format, arguments);
        va_end(arguments);
    }
    if (outputMode == OUT_SHORT)
        io::printf("@");
    if (outputMode == OUT_FULL) {
        io::printf("\n SysError in %s line %i in %s():\n", name, line, function);
        // VWrite has used up the first argument list, so the second pass over the same arguments
        // has to start it again.
        va_start(arguments, format);
        io::vprintf(format, arguments);
        va_end(arguments);
    }
    // Comes last: the entry is already in the log and the lock is free while a debugger holds this
    // task.
    if (isBreakPoint(name, line))
        ErrorBoxBreak();
}

// Ends without a line break, as the next WriteTime begins with one. The log gets the bare file
// name, the console the whole path. Break points are not looked at here.
void CErrorBox::Assert(const char* file, int line, const char* function, const char* condition)
{
    {
        const Entry entry(*this);
        WriteTime();
        Write(" Assert : %s:%i %s() \"%s\".", baseName(file), line, function, condition);
    }
    if (outputMode == OUT_SHORT)
        io::printf("@");
    if (outputMode == OUT_FULL)
        io::printf("\nAssert : %s:%i %s() \"%s\".", file, line, function, condition);
    sysErrorBitSet(ASSERTION_BIT, 1);
}

void CErrorBox::WriteToLogFile(const char* format, ...)
{
    // Has no time of its own and is indented, so that it reads as part of the entry before it. The
    // lock is free between the two calls; a caller who wants both together holds an Entry around
    // them.
    std::va_list arguments;
    {
        const Entry entry(*this);
        Write("    ");
        va_start(arguments, format);
        VWrite(format, arguments);
        va_end(arguments);
    }
    if (outputMode == OUT_SHORT)
        io::printf("@");
    if (outputMode == OUT_FULL) {
        va_start(arguments, format);
        io::vprintf(format, arguments);
        va_end(arguments);
    }
}

// --- pieces ------------------------------------------------------------------------------------------------------

void CErrorBox::Write(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    VWrite(format, arguments);
    va_end(arguments);
}

// Formats first and takes the lock only for the writing. A negative result from vsnprintf means
// that the format failed, and the piece is dropped.
void CErrorBox::VWrite(const char* format, std::va_list arguments)
{
    char text[PIECE + 1];
    const int needed = std::vsnprintf(text, sizeof text, format, arguments);
    if (needed < 0)
        return;
    const Entry entry(*this);
    // A text that needs 250 characters is cut to its first 200, and "used buffer = 250" is logged
    // in front of it. The report passes through this method too, but its pieces are short, so the
    // recursion ends there. It goes to the common log, even when this object is another one.
    if (needed > PIECE) {
        GetInstance()->SystemError("errorbox", __LINE__, "VWrite", "buffer overflow");
        GetInstance()->WriteToLogFile("used buffer = %i\n", needed);
    }
    writePiece(text);
}

// The line break in front starts a new line however the last entry ended. tm counts months from 0
// and years from 1900: a tm_mon of 2 and a tm_year of 99 are written as 03-1999.
void CErrorBox::WriteTime()
{
    const std::time_t now = io::time();
    std::tm date{};
    localtime_r(&now, &date);
    Write("\n%02i-%02i-%04i  %02i:%02i:%02i", date.tm_mday, date.tm_mon + 1, date.tm_year + 1900, date.tm_hour,
          date.tm_min, date.tm_sec);
}

// The caller holds the lock. The size is checked before writing, so a piece is never split between
// two files: with 4950 of 5000 bytes used, 50 more still fit, while 51 start a new file.
void CErrorBox::writePiece(const char* text)
{
    const auto length = std::strlen(text);
    if (bytesWritten + length > sizeLimit)
        CreateNewLogFile();
    // Counted even when no file is open. Once the text sent to the console has reached the limit,
    // CreateNewLogFile runs again and makes another attempt to open the file.
    bytesWritten += length;
    if (descriptor < 0) {
        io::printf("(CErrorBox error) %s", text);
        return;
    }
    io::write(descriptor, text, static_cast<int>(length));
    if (netLog != nullptr)
        netLog(text);
    if (io::ioctl(descriptor, FIOFLUSH) == ERROR)
        io::printf("CErrorBox::WriteToLogFile => ioctl ERROR\n");
}

// --- files -------------------------------------------------------------------------------------------------------

int CErrorBox::OpenLogFile()
{
    // Must be zero before the "created" line below, which comes back through writePiece; with the
    // old count it would start yet another file.
    bytesWritten = 0;
    // Tried without O_CREAT first, to tell a log that is to be continued from a new one. Only a
    // new one gets the "created" line.
    descriptor = io::open(logFile, O_RDWR);
    if (descriptor < 0) {
        descriptor = io::open(logFile, O_RDWR | O_CREAT);
        if (descriptor < 0) {
            io::printf("CErrorBox::OpenLogFile => Can not create logfile!!\n");
            return ERROR;
        }
        WriteTime();
        Write(" created.\n");
    }
    // Moves behind what an earlier run has left, which would otherwise be overwritten from the
    // start, and yields the size that counts towards the limit.
    const long end = io::lseek(descriptor, 0, SEEK_END);
    if (end < 0) {
        io::printf("%s: lseek error.\n", "int CErrorBox::OpenLogFile ()");
        return ERROR;
    }
    bytesWritten = static_cast<unsigned long>(end);
    return OK;
}

int CErrorBox::CreateNewLogFile()
{
    // Needed although writePiece already runs under the lock: ClearErrorBox calls this method
    // directly.
    const Entry entry(*this);
    if (descriptor >= 0) {
        const int closed = io::close(descriptor);
        descriptor = -1;  // whatever the result: it may be another file's by now
        if (closed == ERROR) {
            io::printf("CErrorBox::CreateNewLogFile -> close error\n");
            return ERROR;
        }
        // If this fails, OpenLogFile goes on with whatever is still under the old name. Its size
        // then counts again, so a later piece that exceeds the limit repeats the attempt.
        if (io::replace(logFile, backupFile) == ERROR)
            io::printf("CErrorBox::CreateNewLogFile -> Can not rename old logfile!!\n");
    }
    return OpenLogFile();
}

void CErrorBox::ShowLogFile(bool backup)
{
    // Keeps the file from being exchanged while it is read. Other writers wait until the printing
    // is done, or until their patience ends.
    const Entry entry(*this);
    const std::unique_ptr<FILE, io::Closer> file(io::fopen(backup ? backupFile : logFile, "r"));
    char line[100];
    while (file && std::fgets(line, sizeof line, file.get())) {
        // fgets delivers at most 99 characters, so a line of 250 appears as three. Empty lines,
        // such as those from the break in front of each time, are left out.
        line[std::strcspn(line, "\n")] = 0;
        if (*line)
            io::printf("%s\n", line);
    }
}

int CErrorBox::SetOutputMode(TOutMode mode)
{
    outputMode = mode;
    return OK;
}

// --- debug output ------------------------------------------------------------------------------------------------

// The shell may set it as well.
enum : int { DEBUG_CONSOLE = -1, DEBUG_NOWHERE = 0, DEBUG_FILE = 1 };
int global_debugOut = DEBUG_CONSOLE;
SHELL_VARIABLE(global_debugOut);

static std::FILE* debugFile = nullptr;

int DebugInit()
{
    // An open debug file stays open. Setting the variable to 1 in the shell leads the output there
    // again.
    global_debugOut = DEBUG_CONSOLE;
    return OK;
}

void DebugPrintList(const char* format, std::va_list arguments)
{
    if (global_debugOut == DEBUG_CONSOLE)
        io::vprintf(format, arguments);
    else if (global_debugOut != DEBUG_NOWHERE && debugFile)
        std::vfprintf(debugFile, format, arguments);
}

void DebugPrint(const char* format, ...)
{
    std::va_list arguments;
    va_start(arguments, format);
    DebugPrintList(format, arguments);
    va_end(arguments);
}

int DebugLog(const char* name)
{
    const bool isNext = debugFile != nullptr;
    if (debugFile != nullptr) {
        // The pointer is cleared before the file is closed, so DebugPrintList finds no closed
        // file, even if closing fails.
        if (std::fclose(std::exchange(debugFile, nullptr)) != 0)
            io::printf("close fails !\n");
        global_debugOut = DEBUG_CONSOLE;
    }
    if (*name == '\0')
        return OK;
    // "/ramdisk/" takes 9 characters, which leaves 30 for the name and 1 for the terminator.
    char path[40] = "";
    if (io::nameOk(name, 30)) {
        std::snprintf(path, sizeof path, "/ramdisk/%s", name);
        debugFile = io::fopen(path, "w");
    }
    if (debugFile == nullptr)
        io::printf("open %s fails !\n", isNext && *path ? path : name);
    global_debugOut = debugFile ? DEBUG_FILE : DEBUG_CONSOLE;
    return OK;
}
SHELL_COMMAND(DebugLog);

int FilterBuffer(char* buffer, char replacement, int length)
{
    int result = OK;
    for (char* character = buffer; character < buffer + length; ++character)
        if (*character < 0x20) {  // also those above 0x7F, as char has a sign
            *character = replacement;
            result = ERROR;
        }
    return result;
}

int DebugStartupInfo(int force)
{
    StartRecord& record = startRecord();
    StartRecord::Text* const steps[] = {&record.step, &record.detail, &record.further};
    // Zeros in place of control characters end the text at the first of them: "net", a line break
    // and "7" print as "net". The record itself is changed, even when nothing is printed
    // afterwards.
    for (StartRecord::Text* step : steps)
        FilterBuffer(step->data(), 0, static_cast<int>(step->size()));
    if (record.completion == StartRecord::COMPLETE && force != 1)
        return OK;

    constexpr char RULE[] = "-------------------------------------------------------------\n";
    io::printf("\n%s", RULE);
    io::printf("      In the last startup phase, some problems occurred.\n");
    io::printf("      Normal operation was not reached.\n");
    // The size limits the output, as a text that fills its whole array has no terminator.
    for (int step = 0; step < 3; ++step)
        io::printf("%d: %.*s\n", step + 1, static_cast<int>(steps[step]->size()), steps[step]->data());
    io::printf("%s", RULE);
    if (force == 0)
        taskDelay(60);  // time to read it
    return OK;
}
SHELL_COMMAND(DebugStartupInfo);

// --- simulated failures ------------------------------------------------------------------------------------------

namespace {

struct {
    bool isUsed = false;
    int identifier = 0;
    // Calls answered since the result last changed, not since the fake was added.
    int calls = 0;
    int faultCalls = 0;  // 0: the fault stays
    int goodCalls = 0;   // 0: it never comes (back)
    int result = OK;
} fakeErrors[10];

}  // namespace

void InitFakeError()
{
    for (auto& fake : fakeErrors)
        fake = {};
}

// Negative counts become 0, which means without end. ERROR when all ten slots are taken. An
// identifier may be added twice; FakeError then answers from the lower slot.
int AddFakeError(int identifier, int startFaulty, int faultCalls, int goodCalls)
{
    for (auto& fake : fakeErrors)
        if (!fake.isUsed) {
            fake = {true, identifier, 0, std::max(faultCalls, 0), std::max(goodCalls, 0), startFaulty ? ERROR : OK};
            return OK;
        }
    return ERROR;
}

void DelFakeError(int identifier)
{
    for (auto& fake : fakeErrors)
        if (fake.identifier == identifier) {
            fake = {};
            return;
        }
}

// Good and faulty stretches alternate. With startFaulty 0, faultCalls 2 and goodCalls 3, calls 1
// to 3 give OK, 4 and 5 ERROR, 6 to 8 OK again. An identifier that nobody added gives OK.
int FakeError(int identifier)
{
    for (auto& fake : fakeErrors) {
        if (!fake.isUsed || fake.identifier != identifier)
            continue;
        const int limit = fake.result == OK ? fake.goodCalls : fake.faultCalls;
        if (limit > 0 && fake.calls >= limit) {
            fake.result = fake.result == OK ? ERROR : OK;
            fake.calls = 0;
        }
        ++fake.calls;
        return fake.result;
    }
    return OK;
}

SHELL_COMMAND(InitFakeError);
SHELL_COMMAND(AddFakeError);
SHELL_COMMAND(DelFakeError);
// A call from the shell counts like one from the code and moves the pattern on by one.
SHELL_COMMAND(FakeError);

// --- shell -------------------------------------------------------------------------------------------------------

static int ErrorBoxHelp()
{
    io::printf("ShowErrorBox          zeigt den inhalt der error box\n"
               "ClearErrorBox         loescht die error box\n"
               "SetErrorBoxMode[n]    n=0: kein output\n"
               "                      n=1: minimal output (@)\n"
               "                      n=2: vollstaendiger output\n"
               "ErrorBoxBreakSet \"file\",line\n"
               "                      ruft ErrorBoxBreak() auf wenn bedingung erfuellt ist.\n"
               "                      file=: alle files\n"
               "                      line=0 : alle zeilen\n"
               "ErrorBoxBreakDelete   schaltet den break mode aus\n"
               "ErrorBoxBreak         hier kann der breakpoint gesetzt werden\n"
               "\n");
    return OK;
}

static int ShowErrorBox(unsigned char backup)
{
    constexpr char RULE[] = "-------------------------------------------------------------------------------\n";
    io::printf("%s                        ErrorBox Contents \n%s", RULE, RULE);
    if (breakPoint.isArmed)
        io::printf("break enabled: file=%s  line=%i\n", breakPoint.file, breakPoint.line);
    CErrorBox::GetInstance()->ShowLogFile(backup != 0);
    io::printf("%s", RULE);
    return OK;
}

// Nothing is erased: the log becomes the backup, and ShowErrorBox with 1 still shows it.
static int ClearErrorBox()
{
    CErrorBox::GetInstance()->CreateNewLogFile();
    return OK;
}

static int SetErrorBoxMode(int mode)
{
    // A number other than 0, 1 or 2 is stored as well and acts like 0, since both console outputs
    // compare for their exact mode.
    return CErrorBox::GetInstance()->SetOutputMode(static_cast<CErrorBox::TOutMode>(mode));
}

static int ErrorBoxBreakSet(const char* file, int line)
{
    // Cleared before the check, so a name that is too long leaves no break point armed, not even
    // the previous one.
    breakPoint = {};
    if (std::strlen(file) >= sizeof breakPoint.file) {
        io::printf("ERROR: filename too long\n");
        return ERROR;
    }
    breakPoint.isArmed = true;
    std::strcpy(breakPoint.file, file);
    breakPoint.line = line;
    return OK;
}

static int ErrorBoxBreakDelete()
{
    breakPoint.isArmed = false;
    return OK;
}

// Adds up the first `count` numbers.
static void errortest(int count, int a, int b, int c, int d, int e, int f, int g, int h, int i)
{
    const int numbers[] = {a, b, c, d, e, f, g, h, i};
    // Clamped to the nine numbers there are: a count of 12 adds up all nine, a negative one gives
    // 0.
    const int sum = std::accumulate(numbers, numbers + std::clamp(count, 0, 9), 0);
    io::printf("sum1 : %d\n", sum);
    io::printf("sum2 : %d\n", sum);
}

SHELL_COMMAND(ErrorBoxHelp);
SHELL_COMMAND(ShowErrorBox);
SHELL_COMMAND(ClearErrorBox);
SHELL_COMMAND(SetErrorBoxMode);
SHELL_COMMAND(ErrorBoxBreakSet);
SHELL_COMMAND_AS("ErrorBoxBreakSet", &ErrorBoxBreakDelete);  // without a file; an empty name stands for all files
SHELL_COMMAND(ErrorBoxBreakDelete);
SHELL_COMMAND(ErrorBoxBreak);
SHELL_COMMAND(errortest);
