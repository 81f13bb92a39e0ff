#include "com/files/tftp_directory.h"

#include "com/core/lines.h"
#include "com/files/tftp_copy.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <algorithm>

static constexpr char LIST[] = "contents.cnt";
static constexpr int REPEATS = 3, PAUSE_TICKS = 3;

static int debugLevel = 0;
static bool usesNfs = false;  // for what is fetched from the server's applications

static void trace(const char* name, const std::string& from, const std::string& to)
{
    if (debugLevel > 2)
        io::printf("copy '%s' from %s to %s\n", name, from.c_str(), to.c_str());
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

static bool getFile(const char* name, const char* host, const std::string& from, const std::string& to)
{
    const std::string remote = from + name, local = to + name;
    trace(name, from, to);
    if (usesNfs) {
        const std::string mounted = mountedPath(remote);
        if (copy(mounted.c_str(), local.c_str()) == OK)
            return true;
        io::printf("*** Copy from %s to %s fails\n", mounted.c_str(), local.c_str());
        return false;
    }
    io::Draft draft(local.c_str());
    io::Descriptor file(io::creat(draft.path(), O_WRONLY));
    if (file < 0) {
        SYSTEM_ERROR("open error\n");
        CErrorBox::GetInstance()->WriteToLogFile("can not open '%s'\n", local.c_str());
        return false;
    }
    if (appTFTPCopy(host, remote.c_str(), "get", file, REPEATS, PAUSE_TICKS) == OK && file.close() == OK &&
        draft.place() == OK)
        return true;
    SYSTEM_ERROR("tftp error\n");
    return false;
}

static bool putFile(const char* name, const std::string& from, const char* host, const std::string& to)
{
    const std::string local = from + name, remote = to + name;
    trace(name, from, to);
    const io::Descriptor file(io::open(local.c_str(), O_RDONLY));
    if (file >= 0)
        return appTFTPCopy(host, remote.c_str(), "put", file, REPEATS, PAUSE_TICKS) == OK;
    SYSTEM_ERROR("open error\n");
    CErrorBox::GetInstance()->WriteToLogFile("can not open '%s'\n", local.c_str());
    return false;
}

// --- the list ----------------------------------------------------------------------------------------------------

static bool writeList(const std::string& directory)
{
    std::string list;
    for (const std::string& name : io::namesIn(directory))
        if (name != LIST && !io::isDirectory(directory + name))
            list += name + "\r\n";
    return io::isDirectory(directory) && io::writeWhole((directory + LIST).c_str(), list.empty() ? "\r\n" : list) == OK;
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
    std::string list;
    if (io::readWhole((directory + LIST).c_str(), list) != OK) {
        SYSTEM_ERROR("open contents file error\n");
        return false;
    }
    for (std::string_view left = list; !left.empty();) {
        const std::string name = fileNameIn(takeLine(left));
        if (io::nameOk(name) && !copyOne(name.c_str()))
            SYSTEM_ERROR("%s\n", failure);
    }
    return true;
}

// --- all files ---------------------------------------------------------------------------------------------------

bool GetFiles(const char* host, const std::string& from, const std::string& to)
{
    if (!getFile(LIST, host, from, to)) {
        SYSTEM_ERROR("tftp get contents file error\n");
        return false;
    }
    return copyListed(to, "tftp get error", [&](const char* name) { return getFile(name, host, from, to); });
}

bool PutFiles(const std::string& from, const char* host, const std::string& to)
{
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
