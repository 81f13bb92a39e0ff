/*
 * Keeps the latest command messages in a ring of 100 entries, prints them and sends them to the
 * mainframe again on request. TraceMessage drops confidential and filtered messages, stores the
 * beginning of the others in the next slot and passes them on to the screen and the network log if
 * these are switched on. The ring lives in a state record that can outlast a restart, so its write
 * index is checked before use. Printing and replaying both turn the ring back into order from the
 * oldest entry, so their numbers agree. The shell commands work on the one registered object.
 */
#include "com/logs/trace.h"

#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/system/diagnosis.h"
#include "com/system/system.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <ctime>

static constexpr int ENTRIES = 100;
static CCmdTrace* instance = nullptr;
CCmdTrace* CCmdTrace::recording = nullptr;

// Logins, password changes and the trap community carry secrets in their data. TraceMessage leaves
// such messages out altogether, so they reach neither the ring, the screen nor the network log,
// and are not counted either.
bool isConfidential(TCmdDestObj destination, u8 kw)
{
    if (destination == CSystem::ADDRESS)
        return kw == CSystem::LoginUser || kw == CSystem::InstallUser || kw == CSystem::ChangePassword;
    return (destination == CDiagnoseBase::OF_MAINFRAME || destination == CDiagnoseBase::OF_PANEL) &&
           kw == CDiagnoseBase::TrapTargetCommunity;
}

// --- the record --------------------------------------------------------------------------------------------------

static std::size_t wholeLength(std::span<const u8> bytes)
{
    // The lower five bits of the first byte count the bytes after it: 0x65 stands for 6 bytes in
    // all. The value 31 says that the count follows in two bytes, the lower one first: 3F 2C 01 is
    // 3 + 300 = 303 bytes.
    const std::size_t count = bytes[0] & 31;
    return count == 31 ? 3u + (bytes[1] | bytes[2] << 8) : 1 + count;
}

std::span<const u8> TCmdTraceEntry::message() const
{
    // A message can be longer than its slot. The length in its first bytes still tells the full
    // size, so the view is limited to what was stored.
    return std::span(bytes).first(std::min(wholeLength(bytes), bytes.size()));
}

bool TCmdTraceEntry::isWhole() const { return wholeLength(bytes) <= bytes.size(); }

// '-': the state is no setting, so a start that resets all settings leaves the messages before a crash alone.
static constexpr KeywordTable KEYWORDS(records<TCmdTrace>(), {}, 0, usual, byRecord);

CCmdTrace::CCmdTrace() : CVideoObject(KEYWORDS)
{
    // A second object is reported and not registered; the shell commands stay with the first.
    if (asserted(!instance, "s_pThis == 0"))
        instance = this;
}

CCmdTrace::~CCmdTrace()
{
    // Both pointers are cleared only if they mean this object, so the end of a second one doesn't
    // cut off the first.
    if (recording == this)
        recording = nullptr;
    if (instance == this)
        instance = nullptr;
}

void CCmdTrace::ParseMessage(CVideoObjectMsg& msg)
{
    if (msg.kw != 0 || !has<TCmdTrace>())
        return;
    // The record may hold anything after a restart. An index outside the ring shows that it can't
    // be used, and it is emptied; otherwise the check keeps the old messages.
    if (msg.bfd.andInit || (msg.bfd.check && record<TCmdTrace>().actIndex >= ENTRIES))
        ClearState();
    msg.returnValue = CHK_OK;
}

void CCmdTrace::ClearState()
{
    if (has<TCmdTrace>())
        record<TCmdTrace>() = {};
}

bool CCmdTrace::SetFilter(const char* text)
{
    if (*text == '\0') {
        isFiltered = false;
        return true;
    }
    // A text that can't be parsed leaves isFiltered as it was.
    if (!filter.Parse(text))
        return false;
    isFiltered = true;
    return true;
}

// --- printing ----------------------------------------------------------------------------------------------------

static void printEntry(std::FILE* to, const TCmdTraceEntry& entry, bool isShort)
{
    // Indexed by the upper three bits of the first byte, which can't exceed 7, so eight names
    // cover every value. For 0x65 that is 3, "read".
    static constexpr const char* LONG_NAMES[] = {"reserved", "set abs ", "inc     ", "read    ",
                                                 "answer  ", "set intp", "inc intp", "event   "};
    static constexpr const char* SHORT_NAMES[] = {"rs", "sa", "ic", "rd", "an", "si", "ii", "ev"};
    const std::time_t seconds = entry.time;
    std::tm time{};
    localtime_r(&seconds, &time);
    if (!isShort)
        std::fprintf(to, "%02i-%02i-%04i  ", time.tm_mday, time.tm_mon + 1, time.tm_year + 1900);
    std::fprintf(to, "%02i:%02i:%02i ", time.tm_hour, time.tm_min, time.tm_sec);
    const u8 argumentClass = entry.bytes[0] >> 5;
    std::fprintf(to, "%s ", isShort ? SHORT_NAMES[argumentClass] : LONG_NAMES[argumentClass]);
    for (const u8 byte : entry.message())
        std::fprintf(to, "%02X ", byte);
    // Marks a message that was longer than its slot.
    if (!entry.isWhole())
        std::fprintf(to, "....");
}

static bool isConsole(std::FILE* to) { return to == io::standard(1); }

void CCmdTrace::PrintBuffer(std::FILE* to) const
{
    if (!has<TCmdTrace>())
        return;
    const TCmdTrace trace = record<TCmdTrace>();  // it may go on while it is printed
    const std::string rule = std::string(70, '=') + "\n";
    // actIndex is the next slot to write, logCount the number of entries ever stored. They are
    // equal until the ring is full: after 42 entries both are 42. After 130 they are 30 and 130,
    // and slot 30 holds the oldest entry.
    const bool isWrapped = trace.actIndex < trace.logCount;
    std::fprintf(to, "%s%s", rule.c_str(), isWrapped ? "time argc AC [CW CW] CD CO KW data\n" : "");
    const int count = isWrapped ? ENTRIES : std::min<int>(trace.actIndex, ENTRIES);
    for (int i = 0; i < count; ++i) {
        std::fprintf(to, "%4i  ", i);
        // Starts at the oldest entry: with actIndex 30, row 0 is slot 30 and row 75 is slot 5. The
        // console gets the short form without the date, a file the long one.
        printEntry(to, trace.entries[isWrapped ? (trace.actIndex + i) % ENTRIES : i], isConsole(to));
        std::fprintf(to, "\n");
    }
    std::fprintf(to, "%s", rule.c_str());
}

bool CCmdTrace::OnShowState()
{
    io::printf("\n============ CCmdTrace ============\n");
    io::printf("pState  = %p\n", static_cast<void*>(CVideoObject::record(State::operational).data()));
    io::printf("this    = %p\n", static_cast<void*>(this));
    io::printf("s_pThis = %p\n", static_cast<void*>(instance));
    io::printf("s_hookActive = %i\n\n", recording != nullptr);
    if (has<TCmdTrace>()) {
        const auto& trace = record<TCmdTrace>();
        io::printf("actIndex = %i\n", trace.actIndex + 0);
        io::printf("logCount = %i\n", static_cast<int>(trace.logCount));
        io::printf("cmdCount = %i\n", static_cast<int>(trace.cmdCount));
    }
    PrintBuffer(io::standard(1));
    return true;
}

// --- recording ---------------------------------------------------------------------------------------------------

static void logToNetwork(std::span<const u8> message)
{
    // The caller has made sure that netLog is set.
    const std::time_t now = io::time();
    std::tm time{};
    localtime_r(&now, &time);
    char head[40];
    std::strftime(head, sizeof head, "%d-%m-%Y %H:%M:%S => ", &time);
    std::string line = head;
    for (const u8 byte : message) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02X ", byte);
        line += digits;
    }
    // Replaces the blank after the last byte. The heading ends with a blank too, so this also
    // holds for an empty message.
    line.back() = '\n';
    netLog(line.c_str());
}

void CCmdTrace::TraceMessage(const CVideoObjectMsg& msg)
{
    if (!has<TCmdTrace>() || isConfidential(msg.destination, msg.kw))
        return;
    auto& trace = record<TCmdTrace>();
    // Counts before the filter, logCount after it; the difference shows how many messages the
    // filter held back.
    trace.cmdCount = trace.cmdCount + 1;
    if (isFiltered && !filter.IsInFilter(msg))
        return;
    // An index from a damaged record falls back to 0 instead of writing past the ring.
    const int index = trace.actIndex < ENTRIES ? trace.actIndex + 0 : 0;
    TCmdTraceEntry& entry = trace.entries[index];
    entry.time = static_cast<u32>(io::time());
    // Cleared first, so that a shorter message leaves no bytes of the previous one behind it.
    entry.bytes = {};
    std::copy_n(msg.whole.begin(), std::min(msg.whole.size(), entry.bytes.size()), entry.bytes.begin());
    trace.logCount = trace.logCount + 1;
    // Slot 99 is followed by slot 0, where the oldest entry is overwritten.
    trace.actIndex = static_cast<u16>((index + 1) % ENTRIES);
    if (showsOnScreen) {
        std::FILE* const screen = io::standard(1);
        std::fprintf(screen, "> ");
        printEntry(screen, entry, isConsole(screen));
        std::fprintf(screen, "\n");
    }
    if (netLog != nullptr)
        logToNetwork(msg.whole);
}

// --- replaying ---------------------------------------------------------------------------------------------------

// Sends a command to the mainframe: two-digit numbers for argument class, class code, instance code, keyword and data.
int Cmd2(const char* line, const char*)
{
    std::vector<u8> bytes;
    unsigned byte = 0;
    // %n tells how many characters were read, and the line moves on by that number. Blanks between
    // the numbers are optional, and reading ends at the first thing that isn't hexadecimal.
    for (int read = 0; std::sscanf(line, "%2x%n", &byte, &read) == 1; line += read)
        bytes.push_back(static_cast<u8>(byte));
    // Class, two address bytes and keyword are the least a command needs; data may be absent. "03
    // 05 10 20" is class 3 to address 05 10 with keyword 20. The class stands alone here, not
    // packed with a length as in a recorded message.
    if (bytes.size() < 4 || bytes[0] > AC_EVENT)
        return ERROR;
    // Held until the command has been sent.
    const ModelLock model;
    CCommandSender sender;
    sender.Send(TO_MAINFRAME, static_cast<EArgClass>(bytes[0]), {bytes[1], bytes[2]}, bytes[3],
                std::span<const u8>(bytes).subspan(4));
    return OK;
}
SHELL_COMMAND(Cmd2);

static void execEntry(const TCmdTraceEntry& entry)
{
    std::span<const u8> message = entry.message();
    // A message that was cut off can't be sent as it was. One with the two-byte length is reported
    // and skipped, because the bytes after the first would be taken for the address.
    if (!entry.isWhole() || !asserted((entry.bytes[0] & 31) != 31, "false"))
        return;
    // Three characters for each byte, for up to 20 bytes and the terminator. Entries that store
    // more would need a longer line.
    char line[3 * 20 + 1] = "";
    // Unpacks the class and drops the length, as Cmd2 expects: 63 05 10 20 becomes "03 05 10 20 ".
    int length = std::sprintf(line, "%02x ", message[0] >> 5);
    for (const u8 byte : message.subspan(1))
        length += std::sprintf(line + length, "%02x ", byte);
    Cmd2(line, nullptr);
}

// The slot of the i-th oldest entry, -1 when there are fewer.
int CCmdTrace::GetBufferIndex(int i) const
{
    // The caller has checked that there is a record. With 130 entries stored, 0 gives slot 30 and
    // 99 gives slot 29; while the ring isn't full, the number is the slot.
    const auto& trace = record<TCmdTrace>();
    if (i < 0 || i >= ENTRIES || static_cast<u32>(i) >= trace.logCount)
        return -1;
    return trace.actIndex < trace.logCount ? (trace.actIndex + i) % ENTRIES : i;
}

void CCmdTrace::ReplayTrace(int start, int count)
{
    if (!has<TCmdTrace>())
        return;
    // 0 means up to the end: from 20 on that makes 80. The loop stops earlier when GetBufferIndex
    // finds no further entry, and at once for a negative start.
    if (count == 0)
        count = ENTRIES - start;
    io::printf("press <Enter> to send or s<Enter> to skip\n");
    for (int i = start; i < start + count && GetBufferIndex(i) >= 0; ++i) {
        const TCmdTraceEntry entry = record<TCmdTrace>().entries[GetBufferIndex(i)];
        printEntry(io::standard(1), entry, true);
        char answer[256] = "";  // a whole line: what is left of it would run as a command
        const bool isAnswered = std::fgets(answer, sizeof answer, io::standard(0)) != nullptr;
        if (isAnswered && answer[0] == '\n') {
            execEntry(entry);
        } else if (answer[0] == 's') {
            io::printf(" skip\n");
        } else {
            io::printf(" quit\n");
            return;
        }
    }
}

// --- shell -------------------------------------------------------------------------------------------------------

static int CmdTraceStart()
{
    if (instance != nullptr)
        instance->StartTrace();
    io::printf("start trace!\n");
    return OK;
}

static int CmdTraceStop()
{
    if (instance != nullptr)
        instance->StopTrace();
    io::printf("stop trace!\n");
    return OK;
}

static int CmdTraceClear()
{
    if (instance != nullptr) {
        // Recording, if it is on, goes on into the emptied ring.
        instance->ClearState();
        io::printf("clear trace!\n");
    }
    return OK;
}

static int CmdTraceShow()
{
    if (instance != nullptr)
        instance->PrintBuffer(io::standard(1));
    return OK;
}

static int CmdTraceSave()
{
    static constexpr char FILE_NAME[] = "/ramdisk/cmdtrace.log";
    if (instance == nullptr)
        return ERROR;
    const std::unique_ptr<FILE, io::Closer> file(io::fopen(FILE_NAME, "wb"));
    if (!file) {
        io::printf("can not write log file '%s'!\n", FILE_NAME);
        return OK;
    }
    instance->PrintBuffer(file.get());
    return OK;
}

static int CmdTraceOut(int where, int)
{
    if (!instance || where < 0 || where > 1)
        return OK;
    // Switches only the live output; the ring is filled either way.
    instance->showsOnScreen = where == 1;
    io::printf(where == 1 ? "output to screen\n" : "no output\n");
    return OK;
}

static int CmdTraceFilter(const char* text)
{
    if (instance != nullptr)
        instance->SetFilter(text);
    return OK;
}

static int CmdTracePlay(int start, int count)
{
    io::printf("play trace!\n");
    if (instance == nullptr)
        return OK;
    if (instance->isRecording()) {
        // New entries would shift the numbering from the oldest one while the replay walks through
        // it. Recording stays off afterwards.
        instance->StopTrace();
        io::printf("active trace was deactivated\n");
    }
    instance->ReplayTrace(start, count);
    return OK;
}

static int CmdTraceHelp()
{
    io::printf("list of shell commands for CCmdTrace (CMDTRACE):\n"
               "CmdTraceShow    Show all recorded commands.\n"
               "CmdTarceStart   Start recording of commands.\n"
               "CmdTraceStop    Stop recording of commands.\n"
               "CmdTraceClear   Clear the record buffer.\n"
               "CmdTraceSave    Write the internal logfile to ramdisk.\n"
               "CmdTraceOut [n] Write the output to a special device.\n"
               "                n=0: ouput off, n=1: screen, (n=2: file, nyi)\n"
               "CmdTraceFilter \"str\" Set a filter string.\n"
               "                no param: The filter string will be reset.\n"
               "                The order of rules in the filter string is:\n"
               "                AC CD CO KW D1 D2...\n"
               "                AC: 01 set_abs, 02 incr,   03 read, 04 answ\n"
               "                    05 set_int, 06 inc_int,07 event\n"
               "                Rules are separated with a space.\n"
               "                '*' accept all; '2F' match equal 2F;\n"
               "                '10|11|12' match 10,11 or 12\n"
               "                '>10&<20' match bigger 10 and smaller 20\n"
               "                Example: CmdTraceFilter \"* 00 10|11 >1F\"\n"
               "CmdTracePlay [i],[n] Replay commands of the trace\n"
               "                i: start index\n"
               "                n=0: up to end, n=1..x: number of commands\n"
               "CmdTraceHelp    show this help.\n");
    return OK;
}

SHELL_COMMAND(CmdTraceStart);
SHELL_COMMAND(CmdTraceStop);
SHELL_COMMAND(CmdTraceClear);
SHELL_COMMAND(CmdTraceShow);
SHELL_COMMAND(CmdTraceSave);
SHELL_COMMAND(CmdTraceOut);
SHELL_COMMAND(CmdTraceFilter);
SHELL_COMMAND(CmdTracePlay);
SHELL_COMMAND(CmdTraceHelp);
