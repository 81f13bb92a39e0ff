#include "board/checks.h"

#include "board/options.h"
#include "board/socket_name.h"
#include "com/network/addresses.h"
#include "platform/board/sys.h"
#include "platform/electronics/wiring.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"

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

}  // namespace

void checkAddress(const Options& options)
{
    constexpr std::string_view KEY = "address=";
    for (const std::string& line : options.settings)
        if (line.starts_with(KEY) && net::boardAddressSet(line.c_str() + KEY.size()) != OK && errno == EADDRNOTAVAIL)
            throw std::runtime_error("this machine has no address " + line.substr(KEY.size()));
}

void checkType(const Options& options)
{
    constexpr std::string_view KEY = "type=";
    constexpr int PANEL = 0x10, LAST = 0x1F;  // the last type has this bit already
    for (const std::string& line : options.settings) {
        if (!line.starts_with(KEY))
            continue;
        const int model = int(std::strtol(line.c_str() + KEY.size(), nullptr, 0)) | PANEL;
        if (electronics::panelModel(model).model == model)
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
