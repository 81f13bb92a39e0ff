#include "com/network/mainframe_files.h"

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/files/application_control.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/settings/application_settings.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <cerrno>

// The object that attaches the panel traces the load as well.
template <class... Values>
static void trace(u32 level, const char* format, Values... values)
{
    const CInitPhase* const phase = CInitPhase::GetInstance();
    if (phase != nullptr)
        phase->traceFrom(level, format, values...);
}

// --- one file ----------------------------------------------------------------------------------------------------

static void printDuration(const char* format, s64 since)
{
    const s64 ticks = ticksSince(since);
    io::printf(format, static_cast<int>(ticks / 200), static_cast<int>(ticks % 200 / 2));
}

static bool fetch(const char* remote, int fd, const bool& isGivenUp)
{
    const std::string host = dotted(CIPAddress::GetInstance()->MyMFAddress());
    trace(1, "%s TFTP RRQ %s from %s\n", "GetFileFromMf", remote, host.c_str());
    if (appTFTPCopy(host.c_str(), remote, "get", fd, 30, 40, [&] { return isGivenUp; }) == OK)
        return true;
    trace(1, "\n\rThe tftp readrequest for %s fails.\n", remote);
    io::printf(" copy FAILED");
    return false;
}

// An object takes the contents in when its file is closed, unless they are discarded before.
static bool fetchDirectly(const char* path, const bool& isGivenUp)
{
    trace(1, "%s open %s\n", "GetFileFromMf", path);
    io::Descriptor file(io::open(path, O_WRONLY | O_CREAT | O_TRUNC));
    if (file < 0) {
        io::printf("\nOpen %s fails.\n", path);
        return false;
    }
    io::printf("\nget File: %s", path);
    s64 start = ticksUp();
    if (!fetch(path, file, isGivenUp)) {
        io::ioctl(file, FIODISCARD);
        return false;
    }
    printDuration(" COPIED in %i.%02isec", start);
    start = ticksUp();
    const bool isTaken = file.close() == OK;
    printDuration(" / DRV in %i.%02isec", start);
    return isTaken;
}

// First wholly onto the RAM disk; a file that has no room there comes directly.
static bool fetchBuffered(const char* path, const bool& isGivenUp)
{
    static constexpr char BUFFER[] = "/appdisk/tempFile";
    trace(1, "%s open %s\n", "GetFileFromMf", path);
    io::Descriptor buffer(io::open(BUFFER, O_RDWR | O_CREAT | O_TRUNC));
    if (buffer < 0) {
        io::printf("\nOpen %s fails.\n", BUFFER);
        return fetchDirectly(path, isGivenUp);
    }
    const auto freeBytes = [&] {
        int bytes = 0;
        if (io::ioctl(buffer, FIONFREE, &bytes) == OK)
            io::printf("\nfree bytes available for %s = %i", BUFFER, bytes);
        return bytes;
    };
    freeBytes();
    io::printf("\nget buffered File: %s", path);
    s64 start = ticksUp();
    if (!fetch(path, buffer, isGivenUp)) {
        const int error = errno;
        const bool isFull = freeBytes() == 0;
        buffer.close();
        io::remove(BUFFER);
        if (!isFull)
            return false;
        io::printf("\nretry with unbufferd load...lastErrorCode = Module:%i, Code:%i", error >> 16, error & 0xFFFF);
        return fetchDirectly(path, isGivenUp);
    }
    buffer.close();
    printDuration(" CPY in %i.%02isec", start);
    start = ticksUp();
    const bool isTaken = copy(BUFFER, path) == OK;
    printDuration(" / DRV in %i.%02isec", start);
    io::remove(BUFFER);
    return isTaken;
}

// --- all files ---------------------------------------------------------------------------------------------------

namespace {

enum Stage : u8 {
    APPLICATION = 1 << 0,
    STATE = 1 << 1,
    REGISTERS = 1 << 2,
    ENVIRONMENT = 1 << 3,
    RECORDER = 1 << 4,
    STORE_1 = 1 << 5,
    STORE_2 = 1 << 6,
    EFFECTS = 1 << 7,
};
constexpr u8 OF_APPLICATION = APPLICATION | STATE, OPERATION = OF_APPLICATION | REGISTERS,
             BASE = OPERATION | ENVIRONMENT;
constexpr int UNTIL_LOADED = 0;

struct File {
    Stage stage;
    const char* tag;   // in the trace
    const char* path;  // the application's own ones lie in its folder; of several, their number from 0 on follows
    bool (*fetch)(const char* path, const bool& isGivenUp);
    u8 needs;         // the stages that must be done before
    int tries;        // then the load goes on without the file
    int count;        // as many there are, and must have come
    bool ofRecorder;  // only mainframes with a RAM recorder have it
};
constexpr File FILES[] = {
    // clang-format off
    {APPLICATION, "La ",        "appli.ini",           fetchBuffered, 0,                   UNTIL_LOADED, 1, false},
    {STATE,       "Ls ",        "state.bin",           fetchDirectly, APPLICATION,         UNTIL_LOADED, 1, false},
    {REGISTERS,   "Lt ",        "reglst.bin",          fetchDirectly, APPLICATION | STATE, UNTIL_LOADED, 1, false},
    {ENVIRONMENT, "Le ",        "/envir_mf.bin",       fetchDirectly, OPERATION,           UNTIL_LOADED, 1, false},
    {RECORDER,    "Lr ",        "/rr_meta.bin",        fetchDirectly, BASE,                4,            1, true},
    {STORE_1,     "Lv1 ",       "/fr_meta1.bin",       fetchDirectly, BASE,                1,            1, false},
    {STORE_2,     "Lv2 ",       "/fr_meta2.bin",       fetchDirectly, OPERATION | STORE_1, 1,            1, false},
    {EFFECTS,     "TLEffHdrs ", "/tl_eff",             fetchDirectly, BASE,                UNTIL_LOADED, 4, true},
    // clang-format on
};

class Load {
public:
    Load(const std::string& newName, const bool& newIsGivenUp) : name(newName), isGivenUp(newIsGivenUp)
    {
        const auto mainframe = CDeviceTable::GetInstance()->GetDeviceInfo(CIPAddress::GetInstance()->MyMFAddress());
        const bool hasRecorder = mainframe && mainframe->genericType >= DEV_NORVEX_SD;
        for (const File& file : FILES)
            if (file.ofRecorder && !hasRecorder)
                done |= file.stage;
    }

    // False: it was given up, or the application's own files don't come.
    bool run()
    {
        while (!isGivenUp) {
            for (const File& file : FILES)
                if (!(done & file.stage) && (done & file.needs) == file.needs && !isGivenUp)
                    load(file);
            if (done == 0xFF || !(done & STATE))
                break;
            taskDelay(40);
        }
        return done == 0xFF && !isGivenUp;
    }

private:
    void load(const File& file)
    {
        int& loaded = loadedOf[static_cast<std::size_t>(&file - FILES)];
        for (int attempt = 0; attempt < std::max(file.tries, 1) && loaded < file.count && !isGivenUp; ++attempt)
            for (int number = 0; number < file.count && !isGivenUp; ++number) {
                const std::string path = pathOf(file, number);
                const bool isLoaded = file.fetch(path.c_str(), isGivenUp);
                if (isLoaded)
                    trace(1, "'%s' loaded successful\n", path.c_str());
                loaded += isLoaded;
            }
        if (isGivenUp || (loaded < file.count && file.tries == UNTIL_LOADED))
            return;
        done |= file.stage;
        trace(5, "%s", file.tag);
        if (file.stage == APPLICATION) {
            const ModelLock model;
            CDataBase::GetInstance()->SetApplication();
        }
    }

    std::string pathOf(const File& file, int number) const
    {
        const std::string folder = (file.stage & OF_APPLICATION) != 0 ? "/appli/" + name + '/' : "";
        return folder + file.path + (file.count > 1 ? std::to_string(number) : "");
    }

    const std::string name;
    const bool& isGivenUp;
    u8 done = 0;
    int loadedOf[std::size(FILES)] = {};
};

void forgetApplication()
{
    const ModelLock model;
    if (CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS)) {
        settings->DeleteApplicationFiles();
        settings->ClearSettings();
    }
}

// The answer reaches the application's settings. A mainframe that does one thing after the other may still have to come
// to the first question when the last one has been asked.
std::string askForName(const bool& isGivenUp)
{
    constexpr int TRIES = 6, ANSWER_TICKS = 51, LAST_ANSWER_TICKS = 1000;
    for (int attempt = 1; attempt <= TRIES && !isGivenUp; ++attempt) {
        {
            const ModelLock model;
            CCommandSender sender;
            sender.SendTo(ADDR_MAINFRAME, 0, AC_READ, CAppSettings::ADDRESS, CAppSettings::ApplicationName);
            sender.SendTo(ADDR_MAINFRAME, 0, AC_READ, CAppControl::ADDRESS, CAppControl::DataBaseAppliState);
        }
        const int ticks = attempt < TRIES ? ANSWER_TICKS : LAST_ANSWER_TICKS;
        for (int tick = 0; tick < ticks && !isGivenUp; ++tick) {
            const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS);
            const std::string name(settings != nullptr && settings->IsRunning() ? settings->GetAppName() : "");
            trace(4, " tickCnt=%i\n", tick);
            if (!name.empty())
                return name;
            taskDelay(1);
        }
    }
    return {};
}

}  // namespace

// An application's own files may come late, or the mainframe works with another one now. So the panel asks for the name
// once more, and only when that doesn't help either, or isn't answered since the mainframe has forgotten the panel, does
// it ask to be taken anew: not every mainframe takes a panel twice, and one that does may begin anew with the files.
bool loadMainframeFiles(const bool& isGivenUp)
{
    constexpr int LONGEST_NAME = 99, PATIENCE_SECONDS = 30, PAUSE_TICKS = 40;
    constexpr const char* TASK = "TFTPLoadTask";
    trace(1, "%s", TASK);
    trace(1, "appNo = %i\n", 0);
    for (const s64 start = ticksUp(); !isGivenUp && ticksSince(start) < PATIENCE_SECONDS * sysClkRateGet();) {
        forgetApplication();
        const std::string name = askForName(isGivenUp);
        trace(1, "%s:applicationRunning =%i\n", "ApplicationNameKnown", !name.empty());
        if (name.empty()) {
            trace(1, "%s BREAK2\n", TASK);
            return false;
        }
        if (!io::nameOk(name, LONGEST_NAME)) {
            SYSTEM_ERROR("The TFTP Read Request MF-files fails.\n");
            trace(1, "%s BREAK0\n", TASK);
            return false;
        }
        constexpr char RULE[] = "#######################################\n";
        io::printf("%sapp #%d : name=\"%s\" (%s)\n%s", RULE, 0, name.c_str(), "own", RULE);
        if (Load(name, isGivenUp).run()) {
            trace(1, "%s done\n", TASK);
            return true;
        }
        taskDelay(PAUSE_TICKS);
    }
    trace(1, "%s BREAK1\n", TASK);
    return false;
}
