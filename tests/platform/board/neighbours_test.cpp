// Two boards with real sockets on one machine.
#include "tests/platform/board/life.h"
#include "tests/platform/net/lives.h"

#include "platform/io/io.h"
#include "platform/net/net.h"

#include <arpa/inet.h>
#include <fstream>
#include <sys/wait.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

constexpr u16 PORT = 20999;

sockaddr_in place(const char* address) { return net::socketAddress(net::inet_addr(address), PORT); }

// Calls to everybody and to a group with every tick, until both boards have heard both calls of the other. Each leaves
// a file when it has.
int callAndListen(const std::string& other, const fs::path& hasHeard, const fs::path& otherHasHeard)
{
    const int socket = net::socket(AF_INET, SOCK_DGRAM, 0);
    const sockaddr_in any = place("0.0.0.0"), all = place("255.255.255.255"), group = place("239.0.0.9");
    const int on = 1;
    const in_addr membership[] = {group.sin_addr, any.sin_addr};
    net::setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    if (net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any) != OK ||
        net::setsockopt(socket, IPPROTO_IP, IP_ADD_MEMBERSHIP, membership, sizeof membership) != OK)
        return 1;
    std::string heard;
    // A board that has heard everything goes on calling, because the other may have started later
    // and still be waiting for its calls.
    while (!fs::exists(hasHeard) || !fs::exists(otherHasHeard)) {
        net::sendto(socket, "B", 1, 0, reinterpret_cast<const sockaddr*>(&all), sizeof all);
        net::sendto(socket, "G", 1, 0, reinterpret_cast<const sockaddr*>(&group), sizeof group);
        taskDelay(1);
        sockaddr_in from{};
        socklen_t size = sizeof from;
        char call;
        // Empties the queue without waiting. A board's own calls may come back to it, so the
        // sender is compared, and each letter is kept once: a length of 2 then means both B and G.
        while (net::recvfrom(socket, &call, 1, MSG_DONTWAIT, reinterpret_cast<sockaddr*>(&from), &size) == 1)
            if (from.sin_addr.s_addr == net::inet_addr(other.c_str()) && heard.find(call) == heard.npos)
                heard += call;
        if (heard.size() == 2)
            std::ofstream{hasHeard};
    }
    return 0;
}

}  // namespace

TEST_F(BoardTest, TwoBoardsHearEachOther)
{
    // Comes before the forks, so that what it changes in this process holds for both boards.
    networkSeparate();
    const std::string addresses[] = {"127.0.41.1", "127.0.41.2"};
    const fs::path haveHeard[] = {folder / "first", folder / "second"};
    pid_t boards[2];
    for (int each = 0; each < 2; each++) {
        boards[each] = fork();
        if (boards[each] == 0) {
            // Each board gets a folder of its own, as a second one on the same folder would be
            // refused. The files that tell who has heard lie beside these folders, where both
            // processes see them.
            board::start((folder / addresses[each]).string(), {"address=" + addresses[each]});
            std::_Exit(kernel::run(
                {}, [&] { return callAndListen(addresses[1 - each], haveHeard[each], haveHeard[1 - each]); }));
        }
    }
    for (const pid_t each : boards) {
        // Zero means a normal exit with 0; a board that couldn't bind or join the group exits with
        // 1.
        int status = -1;
        waitpid(each, &status, 0);
        EXPECT_EQ(status, 0);
    }
}
