// The stand-in for the mainframe as a process of its own, on an address of this machine. Boards come in by a door and
// are watched from then on; with the last of them the stand-in ends. Started by hand, without a door, it stays.

#include "com/core/tasks.h"
#include "com/network/addresses.h"
#include "com/system/system.h"
#include "panel/start/objects.h"
#include "peers/mainframe/mainframe.h"
#include "platform/kernel/host.h"
#include "platform/net/net.h"
#include "platform/net/servers.h"

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <poll.h>
#include <sys/syscall.h>
#include <thread>
#include <unistd.h>

namespace {

constexpr const char* USAGE =
    R"(A stand-in for the video switcher's mainframe. Boards start one beside them by themselves.

  --address ADDRESS       where panels find it, of this machine (127.0.0.100)
  --type 0x84             what it is, like the board's setting "mainframe"
  --disk DIR              a folder for its clips and stills
  --help                  this text

It runs until it is ended. FILES_USER and FILES_PASSWORD open its disk to FTP.
)";

// Answers a descriptor that becomes readable when the board's process ends; -1 when it has ended already.
int welcome(int door)
{
    const int board = accept(door, nullptr, nullptr);
    ucred itself{};
    socklen_t size = sizeof itself;
    getsockopt(board, SOL_SOCKET, SO_PEERCRED, &itself, &size);
    const int process = static_cast<int>(syscall(SYS_pidfd_open, itself.pid, 0));
    (void)!write(board, "", 1);
    close(board);
    return process;
}

void watchBoards(int door)
{
    constexpr int FIRST_BOARD_MS = 10'000;
    std::vector<pollfd> watched{{door, POLLIN, 0}};
    int patienceMs = FIRST_BOARD_MS;
    while (poll(watched.data(), watched.size(), patienceMs) > 0) {
        const bool isSomebodyThere = watched[0].revents != 0;
        const auto ended = std::erase_if(
            watched, [=](const pollfd& one) { return one.fd != door && one.revents != 0 && !close(one.fd); });
        if (ended > 0 && watched.size() == 1)
            break;  // who stands at the door comes too late, and starts one of the kind that he wants
        if (const int board = isSomebodyThere ? welcome(door) : -1; board >= 0)
            watched.push_back({board, POLLIN, 0});
        patienceMs = watched.size() > 1 ? -1 : 0;
    }
    std::_Exit(0);
}

int serve(const peer::Mainframe::Setup& setup)
{
    createSemaphores();
    createObjects();
    for (const auto& entry : CDataBase::GetInstance()->GetEntries())
        entry.entry->CDataBaseEntry::Init(entry.address);
    // Its objects ask here what it is, as those of a panel do. An object takes nothing while it lacks a record.
    CSystem& system = *CSystem::GetInstance();
    std::vector<u8> environment(system.keywordTable().records.of[static_cast<u8>(State::environment)].size);
    system.bind(State::environment, environment);
    const auto hardware = peer::Mainframe::hardwareOf(setup.type);
    CVideoObjectMsg options;
    options.argumentClass = AC_ANSWER;
    options.kw = CSystem::HWOptions;
    options.bfd.actuate = true;
    options.data = hardware;
    system.ParseMessage(options);
    peer::Mainframe mainframe(setup);
    // Where an object asks for another one, it finds the mainframe's values.
    CDataBase::GetInstance()->forEach<CVideoObject>([&](CVideoObject& object) {
        for (const State state : {State::operational, State::application, State::environment, State::own})
            object.bind(state, mainframe.unit(object.GetCmdDestObj()).record(state));
    });
    semTake(semBCreate(SEM_Q_FIFO, SEM_EMPTY), WAIT_FOREVER);
    return 0;
}

}  // namespace

int main(int count, char** arguments)
{
    if (count % 2 == 0) {  // "--help", or an option without its value
        std::fputs(USAGE, stdout);
        return 0;
    }
    peer::Mainframe::Setup setup;
    setup.host = 0;
    setup.address = "127.0.0.100";
    setup.type = 0x84;  // four M/Es, and all that the panel's keys and pages can work
    setup.report = [](const std::string& fault) { std::fprintf(stderr, "%s\n", fault.c_str()); };
    for (int i = 1; i + 1 < count; i += 2)
        if (std::strcmp(arguments[i], "--address") == 0)
            setup.address = arguments[i + 1];
        else if (std::strcmp(arguments[i], "--type") == 0)
            setup.type = static_cast<u8>(std::strtol(arguments[i + 1], nullptr, 0));
        else if (std::strcmp(arguments[i], "--disk") == 0)
            setup.disk = arguments[i + 1];
        else if (std::strcmp(arguments[i], "--door") == 0)
            std::thread(watchBoards, std::atoi(arguments[i + 1])).detach();
        else {
            std::fprintf(stderr, "mainframe: unknown option %s; --help names them all\n", arguments[i]);
            return 2;
        }
    if (net::hostAddressCheck(net::inet_addr(setup.address), MESSAGE_PORT) == EADDRINUSE) {
        std::fprintf(stderr, "mainframe: a panel or another mainframe is at %s already\n", setup.address);
        return 0;
    }
    if (const char* const password = std::getenv("FILES_PASSWORD"))
        setup.filesPassword = password;
    if (const char* const user = std::getenv("FILES_USER"))
        setup.filesUser = user;
    std::signal(SIGPIPE, SIG_IGN);
    net::servicePortsForMachine();
    return kernel::run({}, [&] { return serve(setup); });
}
