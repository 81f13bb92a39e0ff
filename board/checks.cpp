#include "board/checks.h"

#include "board/options.h"
#include "board/socket_name.h"
#include "com/network/addresses.h"
#include "platform/board/sys.h"
#include "platform/electronics/wiring.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <stdexcept>
#include <unistd.h>

namespace board {

namespace {

// A name is kept as long as the process lives, since a panel that starts takes its ports late. The port tells of a panel
// that has moved here while it ran.
bool claim(const std::string& address)
{
    const int keeper = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const SocketName name("board", address);
    if (bind(keeper, name.address(), name.size()) == 0 &&
        net::hostAddressCheck(net::inet_addr(address.c_str()), MESSAGE_PORT) != EADDRINUSE)
        return true;
    close(keeper);
    return false;
}

// Its family, and the number of M/Es; 0 means all four.
bool isMainframe(int type)
{
    constexpr int FAMILIES[] = {0, 5, 6, 7, 8}, MOST_MES = 4;
    return std::ranges::count(FAMILIES, type >> 4) != 0 && (type & 15) <= MOST_MES;
}

}  // namespace

void checkAddress(const Options& options)
{
    constexpr std::string_view KEY = "address=";
    for (const std::string& line : options.settings)
        if (line.starts_with(KEY) && net::boardAddressSet(line.c_str() + KEY.size()) != OK && errno == EADDRNOTAVAIL)
            throw std::runtime_error("this machine has no address " + line.substr(KEY.size()));
}

void checkTypes(const Options& options)
{
    constexpr int PANEL = 0x10, LAST = 0x1F;  // the last type has this bit already
    for (const std::string& line : options.settings) {
        const std::size_t equals = line.find('=');
        if (equals == line.npos)
            continue;
        const std::string_view key = std::string_view(line).substr(0, equals);
        const int type = int(std::strtol(line.c_str() + equals + 1, nullptr, 0)), model = type | PANEL;
        if (key == "mainframe" && !isMainframe(type))
            throw std::runtime_error(line + " makes no mainframe; these do, by their number of M/Es: 0x01 to 0x04, "
                                            "0x51 to 0x54, 0x61 to 0x64, 0x71 to 0x74, 0x81 to 0x84");
        if (key != "type" || electronics::panelModel(model).model == model)
            continue;
        std::string types;
        for (const electronics::PanelModel& known : electronics::panelModels())
            types += ' ' + std::to_string(known.model == LAST ? LAST : known.model - PANEL);
        throw std::runtime_error(line + " makes no panel; these types do:" + types);
    }
}

void claimAddress()
{
    char own[18];
    ifAddrGet(sysNetworkIfcGet(), own);
    if (claim(own))
        return;
    std::string other;
    for (int last = 3; last < 255; last++)
        if (claim(other = "127.0.1." + std::to_string(last)))
            break;
    throw std::runtime_error(std::string(own) + " is in use by another board; try --address " + other);
}

}  // namespace board
