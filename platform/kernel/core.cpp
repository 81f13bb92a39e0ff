#include "platform/kernel/processor.h"

#include <cstring>
#include <sched.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace kernel {

// Passing the processor on takes 25 to 30 us between cores and 3 to 5 us on one, so all tasks of a process keep to one
// core. Processes side by side take different ones: each holds a socket with the name of its core, which the host
// releases when the process ends.

namespace {

cpu_set_t allCores;
bool knowsCores = false;
int core = -1;
pid_t chooser = 0;  // a forked process takes a core of its own

bool claim(int number)
{
    const int claimSocket = socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (claimSocket < 0)
        return false;
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    const std::string name = "panel-core-" + std::to_string(number);
    std::memcpy(address.sun_path + 1, name.data(), name.size());  // a leading zero: a name without a file
    const auto size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + name.size());
    if (bind(claimSocket, reinterpret_cast<const sockaddr*>(&address), size) == 0)
        return true;  // kept open
    close(claimSocket);
    return false;
}

int findCore()
{
    std::vector<int> cores;
    for (int number = 0; number < CPU_SETSIZE; ++number)
        if (CPU_ISSET(number, &allCores))
            cores.push_back(number);
    if (cores.empty())
        return -1;
    const auto first = static_cast<std::size_t>(getpid()) % cores.size();
    for (std::size_t i = 0; i < cores.size(); ++i)
        if (const int candidate = cores[(first + i) % cores.size()]; claim(candidate))
            return candidate;
    return cores[first];
}

}  // namespace

void allowAllCores()
{
    if (!knowsCores)
        knowsCores = sched_getaffinity(0, sizeof allCores, &allCores) == 0;
    if (knowsCores && chooser != getpid()) {
        chooser = getpid();
        core = findCore();
    }
}

void chooseCore()
{
    if (core < 0)
        return;
    cpu_set_t one;
    CPU_ZERO(&one);
    CPU_SET(core, &one);
    sched_setaffinity(0, sizeof one, &one);
}

std::thread hostThread(std::function<void()> body)
{
    // Before the first run nothing is confined to a core yet, and the cores are still to be looked up.
    return std::thread([body = std::move(body), isConfined = knowsCores] {
        if (isConfined)
            sched_setaffinity(0, sizeof allCores, &allCores);
        body();
    });
}

}  // namespace kernel
