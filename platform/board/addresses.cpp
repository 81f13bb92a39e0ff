// The board's addresses. platform/net holds the one in force; the others only stand in the settings.
#include "platform/board/parts.h"

#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"

#include <arpa/inet.h>
#include <cstdio>

using board::settings;

namespace {

// Nobody passes a size, so each caller's buffer must have this many bytes. The longest dotted
// address takes 16 with its closing zero.
constexpr int ROOM = 20;  // of the callers' buffers

// The settings of the first interface, or of the second network device.
std::string key(const char* name, int interface) { return (interface ? "second." : "") + std::string(name); }

// Interface 0 is there in any case, 1 only while "second.mac" has a text, and other numbers are
// refused.
bool isFitted(int interface) { return interface == 0 || (interface == 1 && sysNetworkDevicePresent()); }

int addressGet(const char* name, int interface, char* text)
{
    return isFitted(interface) ? board::answer(settings().text(key(name, interface)), text, ROOM) : ERROR;
}

int addressSet(const char* name, int interface, const char* text)
{
    in_addr address;
    if (!isFitted(interface) || !text || !net::inet_aton(text, &address))
        return ERROR;
    // What is stored is the parsed address written out again, not the caller's text, so the
    // setting has one form whatever was typed.
    char dotted[18];
    inet_ntoa_b(address, dotted);
    return settings().store(key(name, interface), dotted);
}

int maskGet(int interface, u32* mask)
{
    if (!isFitted(interface) || !mask)
        return ERROR;
    *mask = ntohl(net::inet_addr(settings().text(key("mask", interface)).c_str()));
    return OK;
}

int maskSet(int interface, u32 mask)
{
    if (!isFitted(interface) || mask == 0)
        return ERROR;
    char text[18];
    inet_ntoa_b(in_addr{htonl(mask)}, text);
    return settings().store(key("mask", interface), text);
}

int macGet(int interface, u8* mac)
{
    // %x writes whole unsigned numbers, so the six parts are read here first and then narrowed to
    // bytes. Unless all six are found, the caller's `mac` stays untouched; this also covers a
    // second device without a MAC, so isFitted() isn't asked.
    unsigned bytes[6];
    const std::string text = settings().text(key("mac", interface));
    if (!mac || std::sscanf(text.c_str(), "%2x:%2x:%2x:%2x:%2x:%2x", bytes, bytes + 1, bytes + 2, bytes + 3, bytes + 4,
                            bytes + 5) != 6)
        return ERROR;
    std::copy_n(bytes, 6, mac);
    return OK;
}

}  // namespace

void board::addressesStart()
{
    // sys596Init() sets this to false; a start sets it back.
    net::cableSet(true);
    const std::string address = settings().text("address");
    if (net::boardAddressSet(address.c_str()) == OK)
        return;
    // Failing to take the address doesn't stop the start. The setting stays as it is, and the
    // message names the address of the interface instead.
    char own[ROOM];
    ifAddrGet(sysNetworkIfcGet(), own);
    printErr("this machine has no address %s, the board lives at %s\n", address.c_str(), own);
}

char* sysNetworkIfcGet()
{
    // All callers get this one buffer, and each call writes it anew. Copy the name if it must
    // last.
    static char name[16];
    board::answer(settings().text("interface"), name, sizeof name);
    return name;
}

int sysEnetAddrGet(int unit, u8* mac) { return unit == 0 ? macGet(0, mac) : ERROR; }

int sysIPAddressGet(char* text, int interface)
{
    // For interface 0 this is the address the interface has now, which after a mode 1 or mode 2
    // set differs from the stored one. The second device's address comes from the settings.
    return interface ? addressGet("address", interface, text) : ifAddrGet(sysNetworkIfcGet(), text);
}

int sysGatewayGet(char* text, int interface) { return addressGet("gateway", interface, text); }

int sysSubnetMaskGet(u32* mask, int interface) { return maskGet(interface, mask); }

int sysIPAddressSet(const char* text, int mode)
{
    in_addr address;
    if (!text || !net::inet_aton(text, &address))
        return ERROR;
    // Mode 1 only puts the address in force, mode 2 only stores it, and other modes do both.
    // Putting it in force comes first, so that an address the board can't take is not stored
    // either.
    if (mode != 2 && net::boardAddressSet(text) != OK)
        return ERROR;
    return mode == 1 ? OK : addressSet("address", 0, text);
}

int sysSubnetMaskSet(u32 mask, int interface) { return maskSet(interface, mask); }

int sysGatewaySet(const char* text, int interface) { return addressSet("gateway", interface, text); }

int sys596Init(int)
{
    net::cableSet(false);
    return OK;
}

// --- the second network device ---

int sysNetworkDevicePresent() { return !settings().text("second.mac").empty(); }

int sysNetworkDeviceMACGet(u8* mac) { return macGet(1, mac); }

int sysNetworkDeviceGroupGet() { return sysNetworkDevicePresent() ? int(settings().number("second.group")) : ERROR; }

// The mask keeps a type within 0 to 0xFFFF, so it can't be mistaken for the negative ERROR.
int sysNetworkDeviceTypeGet() { return sysNetworkDevicePresent() ? settings().number("second.type") & 0xFFFF : ERROR; }

// From here on these are short forms for interface 1: the result is that of sysIPAddressGet(text,
// 1).
int sysNetworkDeviceIPGet(char* text) { return addressGet("address", 1, text); }

int sysNetworkDeviceIPSet(const char* text) { return addressSet("address", 1, text); }

int sysNetworkDeviceNetmaskGet(u32* mask) { return maskGet(1, mask); }

int sysNetworkDeviceNetmaskSet(u32 mask) { return maskSet(1, mask); }

int sysNetworkDeviceGatewayGet(char* text) { return addressGet("gateway", 1, text); }

int sysNetworkDeviceGatewaySet(const char* text) { return addressSet("gateway", 1, text); }
