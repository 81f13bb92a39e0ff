#include "board/checks.h"

#include "board/options.h"
#include "board/socket_name.h"
#include "com/network/addresses.h"
#include "platform/board/kept.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/electronics/wiring.h"
#include "platform/io/host_files.h"
#include "platform/io/io.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <random>
#include <stdexcept>
#include <string_view>
#include <unistd.h>

namespace board {

namespace {

// The name belongs to this process as long as it lives.
bool claim(std::string_view what, const std::string& address)
{
    const int keeper = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const SocketName name(what, address);
    if (bind(keeper, name.address(), name.size()) == 0 || errno != EADDRINUSE)
        return true;
    close(keeper);
    return false;
}

// A panel that starts takes its ports late, so its address has a name from the beginning. The port tells of a panel that
// has moved here while it ran.
bool claimNetworkAddress(const std::string& address)
{
    return claim("board", address) &&
           net::hostAddressCheck(net::inet_addr(address.c_str()), MESSAGE_PORT) != EADDRINUSE;
}

std::string freeAddress()
{
    std::string address;
    for (int last = 3; last < 255; last++)
        if (claimNetworkAddress(address = "127.0.1." + std::to_string(last)))
            break;
    return address;
}

void checkFolder(const std::string& folder)
{
    if (io::hostExists(folder + "/kept.bin") && !keptLock(folder))
        throw std::runtime_error("another board runs in " + folder +
                                 "; another one needs a --folder of its own, and --address " + freeAddress());
}

// At an address that this machine doesn't have, the board would hear nobody. One that was stored is another matter: the
// board says so, and lives at its usual one.
void checkAddress(const Options& options, bool isClaimed)
{
    constexpr std::string_view KEY = "address=";
    net::boardAddressSet(settings().text("address").c_str());
    for (const std::string& line : options.settings)
        if (line.starts_with(KEY) && net::boardAddressSet(line.c_str() + KEY.size()) != OK && errno == EADDRNOTAVAIL)
            throw std::runtime_error("this machine has no address " + line.substr(KEY.size()));
    char own[18];
    ifAddrGet(sysNetworkIfcGet(), own);
    if (isClaimed && !claimNetworkAddress(own))
        throw std::runtime_error(std::string(own) + " is in use by another board; try --address " + freeAddress());
}

void checkMainframe(const std::string& address)
{
    in_addr checked;
    if (!address.empty() && !net::inet_aton(address.c_str(), &checked))
        throw std::runtime_error("--mainframe " + address + ": this is no address");
}

// Its family, and the number of M/Es, for which 0 says four.
bool isMainframe(int type)
{
    constexpr int FAMILIES[] = {0, 5, 6, 7, 8}, MOST_MES = 4;
    return std::ranges::count(FAMILIES, type >> 4) != 0 && (type & 15) <= MOST_MES;
}

// A panel or mainframe of a type that nobody has built would be another one than its partner takes it for.
void checkTypes()
{
    const std::string type = settings().text("type"), mainframe = settings().text("mainframe");
    if (!mainframe.empty() && !isMainframe(int(settings().number("mainframe"))))
        throw std::runtime_error("mainframe=" + mainframe +
                                 " makes no mainframe; these do, by their number of M/Es: 0x01 to 0x04, 0x51 to 0x54, "
                                 "0x61 to 0x64, 0x71 to 0x74, 0x81 to 0x84");
    const int model = electronics::modelOf(int(settings().number("type")));
    if (electronics::panelModel(model).model == model)
        return;
    constexpr int LAST = 0x1F;
    std::string types;
    for (const electronics::PanelModel& known : electronics::panelModels()) {
        char number[8];
        std::snprintf(number, sizeof number, " 0x%02X", known.model == LAST ? LAST : known.model & 0xF);
        types += number;
    }
    throw std::runtime_error("type=" + type + " makes no panel; these types do:" + types);
}

// The kind of stand-in that somebody has chosen holds for the type of panel that he has chosen it for: another one begins
// with a stand-in that it is made for. Answers the kind that was dropped, or "".
std::string trySettings(Options& options)
{
    const s64 type = settings().number("type");
    const std::string mainframe = settings().text("mainframe");
    const auto isChosen = [](const std::string& line) { return line.starts_with("mainframe"); };
    for (const std::string& line : options.settings)
        settings().tryOut(line);
    if (settings().number("type") == type || mainframe.empty() || std::ranges::any_of(options.settings, isChosen))
        return "";
    settings().tryOut(options.settings.emplace_back("mainframe="));
    return mainframe;
}

}  // namespace

void checkStart(Options& options, const std::vector<std::string>& modules)
{
    settings().open(options.folder + "/board.ini");
    const std::string dropped = trySettings(options);
    if (std::ranges::count(modules, "panelcore"))
        checkTypes();
    checkMainframe(options.mainframe);
    checkFolder(options.folder);
    checkAddress(options, !modules.empty());
    if (!dropped.empty())
        printErr(
            "the stand-in for the mainframe was of kind %s; now it is the one that this type of panel is made for\n",
            dropped.c_str());
}

void claimEthernetAddress()
{
    const std::string known = settings().has("mac") ? settings().text("mac") : "";
    if (!known.empty() && claim("ethernet", known))
        return;
    std::random_device chance;
    char own[18];
    do {
        const unsigned number = chance();
        std::snprintf(own, sizeof own, "02:00:%02x:%02x:%02x:%02x", number >> 24, number >> 16 & 0xFF,
                      number >> 8 & 0xFF, number & 0xFF);
    } while (!claim("ethernet", own));
    if (!known.empty())
        printErr("another board has the Ethernet address %s, this one takes %s\n", known.c_str(), own);
    settings().store("mac", own);
}

}  // namespace board
