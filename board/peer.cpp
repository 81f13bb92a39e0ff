#include "board/peer.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"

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

std::string mainframeAddress()
{
    char text[20] = "";
    const io::Descriptor known(io::open(ADDRESS_FILE, O_RDONLY));
    if (known >= 0 && io::read(known, text, sizeof text - 1) > 0)
        return text;
    const io::Descriptor written(io::open(ADDRESS_FILE, O_WRONLY | O_CREAT | O_TRUNC));
    io::write(written, ADDRESS, int(std::char_traits<char>::length(ADDRESS)));
    return ADDRESS;
}

[[noreturn]] void become(const std::string& program, const std::string& address, const std::string& panel)
{
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    setsid();  // a Ctrl-C is for the board
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    dup2(open("/dev/null", O_RDWR), 0);
    close_range(3, ~0u, 0);
    execl(program.c_str(), "mainframe", "--address", address.c_str(), "--panel", panel.c_str(), nullptr);
    std::_Exit(127);
}

}  // namespace

void startPeer()
{
    const auto program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "mainframe";
    if (!std::filesystem::exists(program))
        return;
    const std::string address = mainframeAddress();
    char panel[20] = "";
    if (!address.starts_with("127.") || sysIPAddressGet(panel) != OK)
        return;
    if (fork() == 0)
        become(program.string(), address, panel);
}

}  // namespace board
