// The stand-in has a door, a socket with a name that belongs to its address. A board that comes in is told so and goes
// away again; the stand-in watches its process from then on, which stays the same over a reset. The first board opens
// the door itself and hands it over to the stand-in that it starts, so that two boards never start two.
#include "board/peer.h"

#include "board/socket_name.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/host_files.h"
#include "platform/io/io.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"

#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace board {

namespace {

constexpr int DOOR = 3;  // its place among the stand-in's descriptors

// False when nobody is behind the door, or leaves at this moment.
bool comeIn(const SocketName& door)
{
    constexpr timeval PATIENCE{5, 0};
    const int line = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    setsockopt(line, SOL_SOCKET, SO_RCVTIMEO, &PATIENCE, sizeof PATIENCE);
    char welcome;
    const bool isIn = connect(line, door.address(), door.size()) == 0 && read(line, &welcome, 1) == 1;
    close(line);
    return isIn;
}

int typeOfPeer()
{
    const bool isChosen = !settings().text("mainframe").empty();
    return isChosen ? int(settings().number("mainframe"))
                    : peerFor(electronics::panelModel(electronics::modelOf(sysDeviceTypeGet())));
}

[[noreturn]] void become(const std::string& program, const std::string& address, int door, const std::string& folder)
{
    const std::string log = folder + "/mainframe.txt", disk = folder + "/mainframe",
                      type = std::to_string(typeOfPeer());
    // Arguments can be seen by everybody on this machine.
    setenv("FILES_PASSWORD", settings().text("files.password").c_str(), 1);
    setenv("FILES_USER", settings().text("files.user").c_str(), 1);
    setsid();  // a Ctrl-C is for the board
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    // It may outlive the board, whose output somebody reads to its end.
    dup2(open("/dev/null", O_RDWR), 0);
    dup2(open(log.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644), 1);
    dup2(1, 2);
    dup2(door, DOOR);
    fcntl(DOOR, F_SETFD, 0);
    close_range(DOOR + 1, ~0u, 0);
    execl(program.c_str(), "mainframe", "--address", address.c_str(), "--door", std::to_string(DOOR).c_str(), "--type",
          type.c_str(), "--disk", disk.c_str(), nullptr);
    std::_Exit(127);
}

}  // namespace

std::string knownMainframe()
{
    std::string address;
    io::readWhole(MAINFRAME_FILE, address);
    return address;
}

void startPeer(bool isWanted, const std::string& folder)
{
    constexpr int TRIES = 3, PAUSE_MS = 20;
    const std::string program = io::hostBesideProgram("mainframe");
    const bool isStarted = isWanted && io::hostExists(program);
    if (isStarted && knownMainframe().empty())
        io::writeWhole(MAINFRAME_FILE, STAND_IN);
    const std::string address = knownMainframe();
    char own[18];
    ifAddrGet(sysNetworkIfcGet(), own);
    const auto isHere = [](std::string_view place) { return place.starts_with("127."); };
    if (isHere(address) || isHere(own))
        net::servicePortsForMachine();
    if (!isHere(address))
        return;
    const SocketName door("mainframe", address);
    for (int tries = 0; tries < TRIES && !comeIn(door) && isStarted; ++tries) {
        const int opened = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (bind(opened, door.address(), door.size()) != 0)
            poll(nullptr, 0, PAUSE_MS);  // another board does the same at this moment
        else if (listen(opened, SOMAXCONN) == 0 && fork() == 0)
            become(program, address, opened, folder);
        close(opened);
    }
}

}  // namespace board
