#include "com/network/addresses.h"

#include "com/logs/error_log.h"
#include "com/messages/message_box.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <memory>

unsigned char g_cMulticastTTL = 2;  // how many networks a multicast crosses
SHELL_VARIABLE(g_cMulticastTTL);

static constexpr u32 TRACE_LEVEL = 3;
static CIPAddress* instance = nullptr;

CIPAddress* CIPAddress::GetInstance()
{
    if (instance == nullptr)
        instance = new CIPAddress;
    return instance;
}

static u32 parseAddress(const char* text)
{
    const u32 address = net::inet_addr(text);
    return address == INADDR_NONE ? 0 : address;
}

u32 CIPAddress::MyAddress() const
{
    char text[18] = "";
    if (ifAddrGet(sysNetworkIfcGet(), text) == OK)
        return parseAddress(text);
    SYSTEM_ERROR("   SYSTEM_ERROR");
    io::printf("CIPAddress::SetMyAddress\nCan't get the own IP address.\n");
    return 0;
}

CIPAddress::CIPAddress()
{
    const u32 own = MyAddress();
    if (own == 0) {
        SYSTEM_ERROR("   SYSTEM_ERROR");
        io::printf("CIPAddress::CIPAddress\nMy own address is undefined\n");
        return;
    }
    everybody = htonl(0xEF000000);                             // 239.0.0.0
    panelGroup = htonl((ntohl(own) & 0xFFFFFF) | 0xEF000000);  // until the mainframe gives another one
}

// --- remembered addresses ----------------------------------------------------------------------------------------

namespace {

struct AddressFile {
    const char *kept, *working, *written;
};
constexpr AddressFile FILES[] = {
    {"/flash/mymf.txt", "/ramdisk/mymf.txt", "/ramdisk/mymf.new"},
    {"/flash/mysp.txt", "/ramdisk/mysp.txt", "/ramdisk/mysp.new"},
};

bool readAddress(const char* path, u32& address)
{
    const std::unique_ptr<FILE, io::Closer> file(io::fopen(path, "r"));
    if (!file)
        return false;
    char text[17] = "";
    address = std::fscanf(file.get(), "%16s", text) == 1 ? parseAddress(text) : 0;
    return true;
}

bool writeText(const char* path, const char* text)
{
    std::FILE* const file = io::fopen(path, "w");
    if (!file)
        return false;
    const bool isWritten = std::fputs(text, file) >= 0;
    return std::fclose(file) == 0 && isWritten;
}

}  // namespace

void CIPAddress::ReadAddresses()
{
    u32* const addresses[] = {&mainframe, &sidePanel};
    for (const Device device : {MAINFRAME, SIDE_PANEL}) {
        const AddressFile& file = FILES[device];
        if (!readAddress(file.kept, *addresses[device]) && readAddress(file.working, *addresses[device]))
            copy(file.working, file.kept);
    }
}

void CIPAddress::WriteNewAddr(Device device, u32 address)
{
    const AddressFile& file = FILES[device];
    if (!writeText(file.written, dotted(address).c_str()) || io::replace(file.written, file.working) == ERROR ||
        copy(file.working, file.kept) == ERROR)
        SYSTEM_ERROR("Could not write the new address.\n");
}

// --- groups ------------------------------------------------------------------------------------------------------

void CIPAddress::SetPanelMulticastAddress(u32 address)
{
    if (panelGroup != 0)
        LanDelMulti(PANEL_GROUP);
    panelGroup = address;
    LanAddMulti(PANEL_GROUP);
}

static int socketOption(int option, const void* value, socklen_t size)
{
    const CMsgBox* const box = CMsgBox::GetInstance();
    return net::setsockopt(box ? box->SocketDescriptor() : -1, IPPROTO_IP, option, value, size);
}

static int refuse()
{
    char name[32] = "";
    int found = 0;
    if (symFindByValue(statSymTbl, errno, name, &found, nullptr) == OK)
        io::printf("\nError: %s\n", name);
    else
        io::printf("\nError: %d\n", errno);
    return ERROR;
}

int CIPAddress::changeMembership(int option, Group group) const
{
    const ip_mreq membership{{group == EVERYBODY ? everybody : panelGroup}, {INADDR_ANY}};
    const int result = socketOption(option, &membership, sizeof membership);
    char address[18];
    inet_ntoa_b(membership.imr_multiaddr, address);
    const bool adds = option == IP_ADD_MEMBERSHIP;
    traceFrom(TRACE_LEVEL, "\nMulticastAddr %s=%s %s", group == EVERYBODY ? "MULTICAST" : "PANEL_MULTICAST", address,
              result == OK ? (adds ? "added successful " : "deleted successful")
                           : (adds ? "add failed" : "delete error"));
    return result;
}

int CIPAddress::LanAddMulti(Group group)
{
    const bool isSet = socketOption(IP_MULTICAST_TTL, &g_cMulticastTTL, sizeof g_cMulticastTTL) != ERROR;
    traceFrom(TRACE_LEVEL, isSet ? "\nTTL option added successful" : "\nTTL-Option ADD error");
    return isSet && changeMembership(IP_ADD_MEMBERSHIP, group) != ERROR ? OK : refuse();
}

int CIPAddress::LanDelMulti(Group group) { return changeMembership(IP_DROP_MEMBERSHIP, group); }

// --- state -------------------------------------------------------------------------------------------------------

bool CIPAddress::OnShowState()
{
    const std::pair<const char*, u32> addresses[] = {{"myAddr", MyAddress()},
                                                     {"myMFAddr", mainframe},
                                                     {"mySPAddr", sidePanel},
                                                     {"multicastAddr", everybody},
                                                     {"panelMulticastAddr", panelGroup}};
    io::printf("***CIPAdress***\n");
    for (const auto& [name, address] : addresses) {
        const unsigned number = ntohl(address);
        io::printf("%-20.20s : s_fam=%04x s_port=%04x s_addr=%08x=<%d,%d,%d,%d>\n", name, AF_INET, MESSAGE_PORT, number,
                   number >> 24, number >> 16 & 0xFF, number >> 8 & 0xFF, number & 0xFF);
    }
    io::printf("***************\n");
    return true;
}
