#include "com/system/network_log.h"

#include "com/logs/error_log.h"
#include "com/messages/messages.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <list>

static constexpr int USUAL_PORT = 0x4F4F;
static constexpr std::size_t MOST_DATA = 400, LONGEST_NAME = 20;

static int connection = -1;
static sockaddr_in server{};
static u32 device = 0;  // the panel
static std::string serverName;
static u32 nextFileId = 1;
static std::list<CNetLogFile*> files;  // the newest first

// --- the server --------------------------------------------------------------------------------------------------

bool CNetLogFile::Init(const char* newServer, int port)
{
    if (connection == -1)
        connection = net::socket(AF_INET, SOCK_DGRAM, 0);
    if (connection == -1) {
        io::printf("ERROR: CNetLogFile::Init() - couldn't create a socket\n");
        return false;
    }
    device = CIPAddress::GetInstance()->MyAddress();
    serverName = newServer;
    server = socketAddress(net::inet_addr(serverName.c_str()), static_cast<u16>(port != 0 ? port : USUAL_PORT));
    if (server.sin_addr.s_addr != INADDR_NONE)
        return true;
    io::printf("ERROR: CNetLogFile::Init() - couldn't inet_addr a socket\n");
    io::close(std::exchange(connection, -1));
    return false;
}

// --- a file ------------------------------------------------------------------------------------------------------

CNetLogFile::CNetLogFile() { files.push_front(this); }
CNetLogFile::~CNetLogFile() { files.remove(this); }

struct NetLogDatagram {
    u8 reserved, type, padding[2];
    Stored<u32> device;
    Stored<u16> file, block, length;
};
static_assert(sizeof(NetLogDatagram) == 14);

// Two zeros follow the data.
int CNetLogFile::send(u8 type, std::string_view data)
{
    if (connection == -1)
        return 0;
    ++blockCount;
    std::array<u8, sizeof(NetLogDatagram) + MOST_DATA + 2> bytes;
    Writer datagram(bytes);
    datagram.put(NetLogDatagram{.reserved = 0,
                                .type = type,
                                .padding = {},
                                .device = device,
                                .file = static_cast<u16>(fileId),
                                .block = static_cast<u16>(blockCount),
                                .length = static_cast<u16>(data.size())});
    datagram.putBytes({reinterpret_cast<const u8*>(data.data()), data.size()});
    datagram.put(u16(0));
    const auto all = datagram.written();
    const auto sent =
        net::sendto(connection, all.data(), all.size(), 0, reinterpret_cast<const sockaddr*>(&server), sizeof server);
    if (sent < 0)
        return 0;
    bytesSent += static_cast<int>(sent);
    return static_cast<int>(data.size());
}

bool CNetLogFile::Open(std::string_view newName, Mode mode)
{
    if (!asserted((status == NONE || status == CLOSED) && newName.size() <= LONGEST_NAME, "false"))
        return false;
    blockCount = 0;
    name = newName;
    fileId = nextFileId++;
    const bool isSent = send(static_cast<u8>(mode), name) > 0;
    status = isSent ? OPEN : FAILED;
    return true;
}

void CNetLogFile::Close()
{
    asserted(status == OPEN || status == FAILED, "false");
    send(CLOSE, {});
    status = CLOSED;
}

int CNetLogFile::Write(std::string_view text)
{
    int sent = 0;
    for (; !text.empty(); text.remove_prefix(std::min(text.size(), MOST_DATA)))
        sent += send(DATA, text.substr(0, MOST_DATA));
    return sent;
}

// --- the panel's own log -------------------------------------------------------------------------------------------

static CNetLogFile& log()
{
    static CNetLogFile file;
    return file;
}

static void stop()
{
    if (netLog == nullptr)
        return;
    netLog = nullptr;  // first: closing may itself have something to report
    log().Close();
}

static int NetLogFileInit(const char* newServer, int port)
{
    CNetLogFile::Init(newServer, port);
    return 0;
}

static int NetLogStart(const char* newServer)
{
    stop();
    if (*newServer != '\0')
        CNetLogFile::Init(newServer);
    log().Open("NetLog.txt", CNetLogFile::MODE_2);
    netLog = [](const char* text) { log().Write(text); };
    return 0;
}

static int NetLogStop()
{
    stop();
    return 0;
}

SHELL_COMMAND(NetLogFileInit);
SHELL_COMMAND(NetLogStart);
SHELL_COMMAND(NetLogStop);

// --- for the shell -----------------------------------------------------------------------------------------------

void CNetLogFile::Show()
{
    static constexpr const char* WORDS[] = {"none    ", "open    ", "close   ", "error   "};
    io::printf("\n==== NetLogFile ======================================================\n");
    if (connection == -1)
        io::printf("\n NOT INITIALIZED: use NetLogFileInit <server IP> [,<server port>]\n\n");
    else
        io::printf("\nserver ip  : <%s>\nserver port: %i (0x%X)\n\n", serverName.c_str(), ntohs(server.sin_port),
                   ntohs(server.sin_port));
    io::printf(files.empty() ? "no instatnces of NetLogFile\n"
                             : "filename              status    bytes\n-------------------   --------  -------\n");
    for (const CNetLogFile* const file : files)
        io::printf("%20s  %s%8i \n", file->name.c_str(), WORDS[file->status], file->bytesSent);
    io::printf("\n======================================================================\n");
}

static void NetLogFileShow() { CNetLogFile::Show(); }
SHELL_COMMAND(NetLogFileShow);

static void waitForEnter()
{
    char line[80];
    io::printf("Press [Enter]:");
    (void)!std::fgets(line, sizeof line, io::standard(0));
}

static void NetLogFileTest()
{
    CNetLogFile t1, t2;
    t1.Open("testT1.txt", CNetLogFile::MODE_1);
    t1.Write("Das ist ein test\n");
    t1.Write("123 456 789 0123\n");
    t2.Open("testT2.txt", CNetLogFile::MODE_1);
    waitForEnter();
    t2.Write("DAS IST EIN TEST\n");
    t2.Write("ABC DEF GHI JKLM\n");
    for (const char* const line : {"0\n\r", "1\n\r", "2\n\r"})
        t1.Write(line);
    t2.skipBlock();
    waitForEnter();
    t2.Write("m_blockCount incremented");
    waitForEnter();
    t1.Close();
    t2.Close();
}
SHELL_COMMAND(NetLogFileTest);
