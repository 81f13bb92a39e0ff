#include "board/peer.h"

#include "platform/io/io.h"
#include "platform/net/servers.h"

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <string>
#include <sys/prctl.h>
#include <unistd.h>

namespace board {

namespace {

constexpr const char* ADDRESS_FILE = "/flash/mymf.txt";
constexpr const char* ADDRESS = "127.0.0.100";

std::string knownAddress()
{
    char text[20] = "";
    const io::Descriptor file(io::open(ADDRESS_FILE, O_RDONLY));
    if (file >= 0)
        io::read(file, text, sizeof text - 1);
    return text;
}

[[noreturn]] void become(const std::string& program, const std::string& address)
{
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    setsid();  // a Ctrl-C is for the board
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    dup2(open("/dev/null", O_RDWR), 0);
    close_range(3, ~0u, 0);
    execl(program.c_str(), "mainframe", "--address", address.c_str(), nullptr);
    std::_Exit(127);
}

}  // namespace

void startPeer(bool isWanted)
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "mainframe";
    const bool isStarted = isWanted && std::filesystem::exists(program);
    if (isStarted && knownAddress().empty())
        io::writeWhole(ADDRESS_FILE, ADDRESS);
    const std::string address = knownAddress();
    if (!address.starts_with("127."))
        return;
    net::servicePortForMachine("tftp");  // the panel fetches its files there
    if (isStarted && fork() == 0)
        become(program.string(), address);
}

}  // namespace board
