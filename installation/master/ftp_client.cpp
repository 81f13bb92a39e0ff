#include "installation/master/ftp_client.h"

#include "platform/io/io.h"
#include "platform/kernel/alone.h"
#include "platform/kernel/shell.h"
#include "platform/net/transfer.h"

#include <cstdarg>

static int UFTP_DEBUG = 1;
SHELL_VARIABLE(UFTP_DEBUG);

static constexpr int UFTP_BUFF_SIZE = 4096;
enum Reply : int { PRELIMINARY = 1, COMPLETE = 2, TRANSIENT = 4 };

namespace {

// One operation of one client at a time: the devices' servers and the stick are slow enough.
using Turn = Alone<struct Transfers>;

struct RemotePath {
    std::string directory, name;

    explicit RemotePath(const std::string& path)
    {
        const std::size_t end = path.find_last_of("/\\");
        directory = end == std::string::npos ? "" : path.substr(0, end);
        name = end == std::string::npos ? path : path.substr(end + 1);
    }
};

__attribute__((format(printf, 1, 2))) bool trouble(const char* reason, ...)
{
    std::va_list arguments;
    va_start(arguments, reason);
    if (UFTP_DEBUG > 0)
        io::vprintf(reason, arguments);
    va_end(arguments);
    return false;
}

// Ends the line that an operation began with.
template <class... Values>
bool failed(const char* reason, const Values&... values)
{
    io::printf("FAILED\n");
    return trouble(reason, values...);
}

bool done()
{
    io::printf("DONE\n");
    return true;
}

}  // namespace

bool CUniFtp::Connect(const char* newHost, const char* newUser, const char* newPassword)
{
    const Turn turn;
    const std::string to = newHost, as = newUser, with = newPassword;
    closeAll();
    host = to;
    user = as;
    password = with;
    io::printf("Connecting FTP to %s ... ", host.c_str());
    control = ftpHookup(host.c_str());
    if (control < 0)
        return failed("UFTP ERROR while hookup to host %s!\n", host.c_str());
    isRefused = ftpLogin(control, user.c_str(), password.c_str(), "") != OK;
    if (isRefused)
        return failed("UFTP ERROR while login to %s as %s!\n", host.c_str(), user.c_str());
    if (ftpCommand(control, "TYPE I") != COMPLETE)
        return failed("UFTP ERROR while set mode to binary (TYPE I)!\n");
    if (ftpCommand(control, "CWD %s", "/flash") != COMPLETE)
        return failed("UFTP ERROR while set directory to /flash!\n");
    return done();
}

// A server that doesn't know the question answers with a 5. Then only the copy will show it.
bool CUniFtp::HasRoom(const char* directory, u64 bytes)
{
    const Turn turn;
    return ftpCommand(control, "CWD %s", directory) != COMPLETE ||
           ftpCommand(control, "ALLO %llu", static_cast<unsigned long long>(bytes)) != TRANSIENT;
}

bool CUniFtp::Close()
{
    const Turn turn;
    io::printf("Close FTP connection ... ");
    const bool isSaid = control >= 0 && ftpCommand(control, "QUIT") == COMPLETE;
    const std::string from = std::exchange(host, {});
    user.clear();
    password.clear();
    closeAll();
    return isSaid ? done() : failed("UFTP ERROR while send QUIT command to %s\n", from.c_str());
}

void CUniFtp::closeData()
{
    if (data >= 0)
        io::close(std::exchange(data, -1));
}

void CUniFtp::Break()
{
    host.clear();  // nor does it connect again
    closeAll();
}

void CUniFtp::closeAll()
{
    closeData();
    if (control >= 0)
        io::close(std::exchange(control, -1));
}

bool CUniFtp::enter(const std::string& directory)
{
    if (const int result = ftpCommand(control, "CWD %s", "/flash"); result != COMPLETE)
        return trouble("\nUFTP ERROR while change directory to /flash! result = %d\n", result);
    if (directory.empty())
        return true;
    const int result = ftpCommand(control, "CWD %s", directory.c_str());
    return result == COMPLETE ||
           trouble("\nUFTP ERROR while change to working directory %s! result = %d\n", directory.c_str(), result);
}

// The data connection of a transfer, with its command accepted.
bool CUniFtp::open(const char* command, const std::string& name, const std::string& directory)
{
    if (!enter(directory))
        return false;
    for (int i = 0; i < maxRetries && control >= 0; ++i) {
        data = ftpDataConnInitPassiveMode(control);
        if (data >= 0) {
            const int reply = ftpCommand(control, command, name.c_str());
            if (reply == PRELIMINARY)
                return true;
            closeData();
            return trouble("UFTP ERROR (%d) while send command %s\n", reply, command);
        }
        if (UFTP_DEBUG > 0)
            io::printf("UFTP ERROR while init passive mode!\n");
        taskDelay(retryDelay);
    }
    return control >= 0 && openActive(command, name);
}

bool CUniFtp::openActive(const char* command, const std::string& name)
{
    constexpr int MOST_TRANSIENT = 5;
    io::printf("Passive failed! Try port mode!... ");
    const io::Descriptor listening(ftpDataConnInit(control));
    if (listening < 0)
        return trouble("\nUFTP ERROR while init the datasocket!\n");
    int reply = ftpCommand(control, command, name.c_str());
    for (int i = 1; reply == TRANSIENT && i <= MOST_TRANSIENT; ++i) {
        if (UFTP_DEBUG > 0)
            io::printf("\nFtp command retry! %d\n", i);
        taskDelay(retryDelay);
        reply = ftpCommand(control, command, name.c_str());
    }
    if (reply != PRELIMINARY)
        return trouble("\nUFTP ERROR (%d) while send command %s.\n", reply, command);
    data = ftpDataConnGet(listening);
    if (data >= 0 && UFTP_DEBUG > 0)
        io::printf("\nDatasocket = %d\n", data);
    return data >= 0 || trouble("\nUFTP ERROR while get datasocket!\n");
}

bool CUniFtp::transfer(int from, int to, const char* file, const char* shortWrite)
{
    char block[UFTP_BUFF_SIZE];
    int count;
    while ((count = io::read(from, block, sizeof block)) > 0)
        if (io::write(to, block, count) != count)
            return failed("%s", shortWrite);
    return count == 0 || failed("UFTP ERROR while reading file %s!\n", file);
}

bool CUniFtp::Put(const char* localPath, const char* remotePath)
{
    const RemotePath remote(remotePath);
    if (remote.name == "." || remote.name == "..") {
        if (UFTP_DEBUG > 0)
            io::printf("skip file \".\" or \"..\" \n");
        return true;
    }
    const Turn turn;
    io::printf("Copy file \"%s\"\t via FTP to \"%s\" ... ", remote.name.c_str(), host.c_str());
    if (!io::nameOk(remote.name) || !open("STOR %s", remote.name, remote.directory))
        return failed("UFTP ERROR while refresh data socket!\n");
    const io::Descriptor file(io::open(localPath, O_RDONLY));
    const bool isSent = file >= 0 ? transfer(file, data, localPath,
                                             "UFTP ERROR Invalid checksum while writing file! Disk may be full!\n")
                                  : failed("UFTP ERROR can not open file %s!\n", localPath);
    closeData();
    const bool isTaken = control >= 0 && ftpReplyGet(control) == COMPLETE;
    if (!isSent)
        return false;
    return isTaken ? done() : failed("UFTP ERROR while get FTP_COMPLEATE command!\n");
}

bool CUniFtp::PutWithRetries(const char* localPath, const char* remotePath)
{
    constexpr int ATTEMPTS = 4;
    for (int i = 0; i < ATTEMPTS; ++i) {
        if (Put(localPath, remotePath))
            return true;
        if (host.empty() ||
            !Connect(std::string(host).c_str(), std::string(user).c_str(), std::string(password).c_str()))
            return false;
    }
    return false;
}

bool CUniFtp::Get(const char* remotePath, const char* localPath)
{
    const RemotePath remote(remotePath);
    const Turn turn;
    io::printf("Copy file \"%s\" from \"%s\" ... ", remote.name.c_str(), host.c_str());
    if (!open("RETR %s", remote.name, remote.directory))
        return failed("UFTP ERROR while refresh data socket!\n");
    io::Draft draft(localPath);
    io::Descriptor file(io::open(draft.path(), O_WRONLY | O_CREAT | O_TRUNC, 0700));
    bool isWhole = file >= 0 ? transfer(data, file, remotePath, "UFTP ERROR Invalid checksum while writing file!\n")
                             : failed("UFTP ERROR can not open file %s!\n", localPath);
    closeData();
    const bool isComplete = control >= 0 && ftpReplyGet(control) == COMPLETE;
    isWhole = isWhole && file.close() == OK;
    if (!isWhole)
        return false;
    return isComplete && draft.place() == OK ? done() : failed("UFTP ERROR while get FTP_COMPLEATE command!\n");
}

bool CUniFtp::MkDir(const char* remotePath)
{
    const RemotePath remote(remotePath);
    const Turn turn;
    io::printf("Create directory \"%s\" on \"%s\" ... ", remote.name.c_str(), host.c_str());
    if (ftpCommand(control, "CWD %s", "/flash") != COMPLETE)
        return failed("UFTP ERROR while change directory to /flash !\n");
    if (!remote.directory.empty() && ftpCommand(control, "CWD %s", remote.directory.c_str()) != COMPLETE)
        return failed("UFTP ERROR while change to working directory %s !\n", remote.directory.c_str());
    if (!io::nameOk(remote.name) || ftpCommand(control, "MKD %s", remote.name.c_str()) != COMPLETE)
        return failed("UFTP ERROR while create directory %s !\n", remote.name.c_str());
    return done();
}

void CUniFtp::State() const
{
    if (host.empty())
        io::printf("Not connected!\n\n");
    else
        io::printf("Connected to:\t%s!\nUsername:    \t%s!\nPassword:    \t%s!\nCtrl socket: \t%d\n\n\n", host.c_str(),
                   user.c_str(), password.empty() ? "none" : "set", control);
    io::printf("UFTP_DEBUG is\t%d\nUFTP_BUFF_SIZE\t%d\nUFTP_RETRY_DELAY\t%d\nUFTP_MAX_RETRY\t%d\n", UFTP_DEBUG,
               UFTP_BUFF_SIZE, retryDelay, maxRetries);
}

void CUniFtp::Info()
{
    io::printf("\n\n\tUFtp API description!\n\n"
               "FtpConnect \"host\", \"user\", \"password\"\tlog in\n"
               "FtpPut \"local\", \"remote\"\t\t\tcopy a file there\n"
               "FtpGet \"remote\", \"local\"\t\t\tcopy a file from there\n"
               "FtpMkDir \"remote\"\t\t\t\tcreate a directory\n"
               "FtpShow\t\t\t\t\t\tthis text and the state\n"
               "FtpClose\t\t\t\t\tlog out\n"
               "Remote paths begin in /flash.\n");
}

// --- by hand, from the shell -----------------------------------------------------------------------------------------

static CUniFtp FtpClient;

static bool FtpConnect(const char* host, const char* user, const char* password)
{
    return *host != '\0' && FtpClient.Connect(host, user, password);
}
static bool FtpClose() { return FtpClient.Close(); }
static bool FtpPut(const char* local, const char* remote) { return *local && *remote && FtpClient.Put(local, remote); }
static bool FtpGet(const char* remote, const char* local) { return *remote && *local && FtpClient.Get(remote, local); }
static bool FtpMkDir(const char* remote) { return *remote && FtpClient.MkDir(remote); }
static void FtpShow()
{
    FtpClient.State();
    CUniFtp::Info();
}
SHELL_COMMAND(FtpConnect);
SHELL_COMMAND(FtpClose);
SHELL_COMMAND(FtpPut);
SHELL_COMMAND(FtpGet);
SHELL_COMMAND(FtpMkDir);
SHELL_COMMAND(FtpShow);
