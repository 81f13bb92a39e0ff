#include "com/files/tftp_directory.h"

#include "com/core/lines.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cstdarg>

static constexpr char LIST[] = "contents.cnt";
static constexpr int REPEATS = 3, PAUSE_TICKS = 3;

static int debugLevel = 0;
static bool usesNfs = false;  // for what is fetched from the server's applications

[[gnu::format(printf, 2, 3)]] static void trace(int aboveLevel, const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    if (debugLevel > aboveLevel)
        io::vprintf(format, values);
    va_end(values);
}

// --- one file ----------------------------------------------------------------------------------------------------

// The server's directory of applications is mounted here: "c:\appli\cp\" is "/appli_sp/cp/".
static std::string mountedPath(const std::string& path)
{
    constexpr std::size_t WORD = 5;
    const auto found = std::min(path.find("appli"), path.find("Appli"));
    std::string mounted = "/appli_sp" + (found != path.npos ? path.substr(found + WORD) : path);
    std::ranges::replace(mounted, '\\', '/');
    return mounted;
}

static bool copyMounted(const std::string& mounted, const std::string& local)
{
    const auto refuse = [](const char* reason, const std::string& path) {
        io::printf("*** Open error (%s) %s\n", reason, path.c_str());
        return false;
    };
    io::Draft draft(local.c_str());
    io::Descriptor to(io::creat(draft.path(), O_WRONLY));
    if (to < 0)
        return refuse("to", local);
    const io::Descriptor from(io::open(mounted.c_str(), O_RDONLY));
    if (from < 0)
        return refuse("from", mounted);
    if (io::copyStream(from, to) == OK && to.close() == OK && draft.place() == OK)
        return true;
    io::printf("*** Copy from %s to %s fails\n", mounted.c_str(), local.c_str());
    return false;
}

static bool openFailed(const std::string& local)
{
    SYSTEM_ERROR("open error\n");
    CErrorBox::GetInstance()->WriteToLogFile("can not open '%s'\n", local.c_str());
    return false;
}

static bool fetch(const char* host, const std::string& remote, const std::string& local)
{
    io::Draft draft(local.c_str());
    io::Descriptor file(io::creat(draft.path(), O_WRONLY));
    if (file < 0)
        return openFailed(local);
    if (appTFTPCopy(host, remote.c_str(), "get", file, REPEATS, PAUSE_TICKS) == OK && file.close() == OK &&
        draft.place() == OK)
        return true;
    SYSTEM_ERROR("tftp error\n");
    return false;
}

static bool traceEnd(bool isGood)
{
    trace(2, "%s\n", isGood ? "" : "***  failed");
    return isGood;
}

static bool getFile(const char* name, const char* host, const std::string& from, const std::string& to)
{
    const auto tick = [] { return static_cast<int>(ticksUp() % 10000); };
    const std::string remote = from + name, local = to + name;
    trace(3, "get '%s' from server\n", name);
    trace(2, "copy '%s' ", name);
    trace(3, "from %s to %s\n", from.c_str(), to.c_str());
    trace(4, "\n[%d] ", tick());
    const bool isGood = usesNfs ? copyMounted(mountedPath(remote), local) : fetch(host, remote, local);
    trace(4, "[%d] done\n", tick());
    return traceEnd(isGood);
}

static bool putFile(const char* name, const std::string& from, const char* host, const std::string& to)
{
    const std::string local = from + name, remote = to + name;
    trace(2, "copy '%s' ", name);
    trace(3, "from %s to %s ", from.c_str(), to.c_str());
    const io::Descriptor file(io::open(local.c_str(), O_RDONLY));
    return file < 0 ? openFailed(local)
                    : traceEnd(appTFTPCopy(host, remote.c_str(), "put", file, REPEATS, PAUSE_TICKS) == OK);
}

// --- the list ----------------------------------------------------------------------------------------------------

static bool writeList(const std::string& directory)
{
    trace(2, "CTFTPFileManager :: CreateContentsFile()\nOpen directory '%s'\n", directory.c_str());
    if (!io::isDirectory(directory))
        return false;
    const std::string path = directory + LIST;
    trace(2, "Open file '%s'\n", path.c_str());
    std::string list;
    bool isGood = true;
    for (const std::string& name : io::namesIn(directory)) {
        struct stat status {};
        trace(3, "Read entry: '%s'\n", name.c_str());
        if (io::stat((directory + name).c_str(), &status) != OK) {
            SYSTEM_ERROR("can not read file status\n");
            isGood = false;
        } else if (S_ISREG(status.st_mode) && name != LIST) {
            list += name + "\r\n";
        }
    }
    io::Draft draft(path.c_str());
    io::Descriptor file(io::creat(draft.path(), O_WRONLY));
    if (file < 0) {
        SYSTEM_ERROR("can not open contents file\n");
        return false;
    }
    list += list.empty() ? "\r\n" : "";
    const int length = static_cast<int>(list.size());
    if (io::write(file, list.data(), length) == length && file.close() == OK && draft.place() == OK)
        return isGood;
    SYSTEM_ERROR("can not write entry name\n");
    return false;
}

std::string fileNameIn(std::string_view line)
{
    line = line.substr(0, line.find_last_not_of("\r\n \t") + 1);
    const auto isOfName = [](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.'; };
    const auto start = std::find_if_not(line.rbegin(), line.rend(), isOfName).base();
    return {start, line.end()};
}

// Of each file of the list in a local directory.
template <class Copy>
static bool copyListed(const std::string& directory, const char* failure, Copy copyOne)
{
    const std::string path = directory + LIST;
    std::string list;
    trace(2, "open host contents file '%s' for read\n", path.c_str());
    if (io::readWhole(path.c_str(), list) != OK) {
        SYSTEM_ERROR("open contents file error\n");
        return false;
    }
    for (std::string_view left = list; !left.empty();) {
        const std::string name = fileNameIn(takeLine(left));
        trace(3, "read from contents file : '%s'\n", name.c_str());
        if (io::nameOk(name) && !copyOne(name.c_str()))
            SYSTEM_ERROR("%s\n", failure);
    }
    return true;
}

// --- all files ---------------------------------------------------------------------------------------------------

bool GetFiles(const char* host, const std::string& from, const std::string& to)
{
    trace(2, "CTFTPFileManager :: GetFiles()\n");
    if (!getFile(LIST, host, from, to)) {
        SYSTEM_ERROR("tftp get contents file error\n");
        return false;
    }
    return copyListed(to, "tftp get error", [&](const char* name) { return getFile(name, host, from, to); });
}

bool PutFiles(const std::string& from, const char* host, const std::string& to)
{
    trace(2, "CTFTPFileManager :: PutFiles()\n");
    if (!writeList(from)) {
        SYSTEM_ERROR("create contents file fails\n");
        return false;
    }
    if (!putFile(LIST, from, host, to)) {
        SYSTEM_ERROR("tftp put error\n");
        return false;
    }
    return copyListed(from, "tftp put error", [&](const char* name) { return putFile(name, from, host, to); });
}

// --- for the shell -----------------------------------------------------------------------------------------------

static int TFTPFileManagerHelp()
{
    io::printf("TFTPFileManagerHelp          - Print this text\nTFTPFileManagerDebug[level]  - Print debug output\n");
    return OK;
}
static int TFTPFileManagerDebug(int level)
{
    debugLevel = level;
    return OK;
}
static int TFTPFileManagerTest(const char* host)  // the mainframe, if none is given
{
    const std::string mainframe = dotted(CIPAddress::GetInstance()->MyMFAddress());
    const char* const server = *host != '\0' ? host : mainframe.c_str();
    PutFiles("/ramdisk/", server, "c:\\xxx\\");
    GetFiles(server, "c:\\xxx\\", "/ramdisk/test/");
    return OK;
}
static int EnableNFS() { return usesNfs = true, OK; }
static int DisableNFS() { return usesNfs = false, OK; }
SHELL_COMMAND(TFTPFileManagerHelp);
SHELL_COMMAND(TFTPFileManagerDebug);
SHELL_COMMAND(TFTPFileManagerTest);
SHELL_COMMAND(EnableNFS);
SHELL_COMMAND(DisableNFS);
