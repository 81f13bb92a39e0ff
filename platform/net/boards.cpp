#include "platform/net/boards.h"

#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/memory_lan.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"
#include "platform/net/socket.h"

#include <cerrno>
#include <cstdio>

namespace net {
namespace {

// Sockets that are still open when the process ends look at their boards: the table is never destroyed.
std::map<int, Board>& table()
{
    static auto& boards = *new std::map<int, Board>;
    return boards;
}

struct Service {
    const char* name;
    int standard;
    int port;
};

// clang-format off
Service services[] = {
    {"tftpd",      69,   69}, {"tftp",      69,   69},
    {"ftpd",       21,   21}, {"ftp",       21,   21},
    {"portmapd",  111,  111}, {"portmap",  111,  111},
    {"nfsd",     2049, 2049}, {"nfs",     2049, 2049},
};
// clang-format on

Service* serviceNamed(std::string_view name)
{
    for (Service& service : services)
        if (service.name == name)
            return &service;
    return nullptr;
}

}  // namespace

Board& board(int number)
{
    auto [entry, fresh] = table().try_emplace(number);
    if (fresh) {
        entry->second.number = number;
        entry->second.address = htonl(INADDR_LOOPBACK + 1 + static_cast<u32>(number));
    }
    return entry->second;
}

Board& board() { return board(taskHostGet()); }

const std::map<int, Board>& boards() { return table(); }

std::string dotted(u32 address)
{
    char text[18];
    inet_ntoa_b({address}, text);
    return text;
}

sockaddr_in socketAddress(u32 address, int port)
{
    sockaddr_in made{};
    made.sin_family = AF_INET;
    made.sin_port = htons(static_cast<u16>(port));
    made.sin_addr.s_addr = address;
    return made;
}

int result(int code)
{
    if (code == 0)
        return 0;
    errno = code;
    return -1;
}

int inet_aton(const char* text, in_addr* address)
{
    u32 value = 0;
    for (int part = 0; part < 4; ++part) {
        int number = 0;
        int digits = 0;
        for (; text && *text >= '0' && *text <= '9' && digits < 4; ++text, ++digits)
            number = number * 10 + *text - '0';
        if (digits == 0 || digits > 3 || number > 255 || *text != (part < 3 ? '.' : '\0'))
            return 0;
        ++text;
        value = value << 8 | static_cast<u32>(number);
    }
    if (address)
        address->s_addr = htonl(value);
    return 1;
}

u32 inet_addr(const char* text)
{
    in_addr address{};
    return inet_aton(text, &address) ? address.s_addr : 0xFFFFFFFF;
}

const char* ownName() { return "panel"; }

u32 hostAddress(const char* nameOrAddress)
{
    if (!nameOrAddress)
        return 0xFFFFFFFF;
    Board& own = board();
    if (auto host = own.hosts.find(nameOrAddress); host != own.hosts.end())
        return host->second;
    return nameOrAddress == std::string_view(ownName()) ? own.address : inet_addr(nameOrAddress);
}

void servicePortSet(const char* service, int port)
{
    if (Service* found = serviceNamed(service))
        found->port = port;
}

int servicePort(const char* service)
{
    const Service* found = serviceNamed(service);
    return !found ? 0 : lanInMemory() ? found->standard : found->port;
}

void servicePortsForMachine()
{
    constexpr int HIGHER = 10000;
    constexpr u32 UNUSED = 0x7FFFFFFE;  // 127.255.255.254
    for (Service& service : services)
        if (hostAddressCheck(htonl(UNUSED), service.port) == EACCES)
            service.port += HIGHER;
}

int boardAddressSet(const char* text)
{
    u32 address = inet_addr(text);
    if (address == 0 || address == 0xFFFFFFFF || multicast(address))
        return result(EINVAL);
    if (address == LOOPBACK)
        address = htonl(INADDR_LOOPBACK + 1);
    Board& own = board();
    if (int refused = lanInMemory() ? memoryAddressCheck(own, address) : hostAddressCheck(address))
        return result(refused);
    if (address == own.address)
        return 0;
    own.address = address;
    const int refused = socketsMove(own);
    if (refused != EADDRINUSE)
        return result(refused);
    logMsg("another board is using my IP address %s\n", dotted(address).c_str());
    return 0;
}

void cableSet(bool plugged)
{
    board().plugged = plugged;
    if (plugged)
        socketsResume();
}

}  // namespace net

void inet_ntoa_b(in_addr address, char* text)
{
    const u32 value = ntohl(address.s_addr);
    std::snprintf(text, 18, "%u.%u.%u.%u", value >> 24, value >> 16 & 255, value >> 8 & 255, value & 255);
}

void inet_netof_string(const char* host, char* network)
{
    const u32 address = ntohl(net::inet_addr(host));
    const u32 mask = IN_CLASSA(address) ? IN_CLASSA_NET : IN_CLASSB(address) ? IN_CLASSB_NET : IN_CLASSC_NET;
    inet_ntoa_b({htonl(address & mask)}, network);
}

int ifAddrGet(const char*, char* text)
{
    inet_ntoa_b({net::board().address}, text);
    return 0;
}

int hostAdd(const char* name, const char* address)
{
    const u32 value = net::inet_addr(address);
    if (!name || !*name || value == 0xFFFFFFFF)
        return net::result(EINVAL);
    net::board().hosts[name] = value;
    return 0;
}

int hostDelete(const char* name, const char*)
{
    return name && net::board().hosts.erase(name) ? 0 : net::result(ENOENT);
}

int routeNetAdd(const char*, const char*) { return 0; }
void arpFlush() {}
