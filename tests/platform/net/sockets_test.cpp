#include "tests/platform/net/lives.h"

#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/net/net.h"

#include <cerrno>
#include <gtest/gtest.h>
#include <unistd.h>

namespace {

constexpr int PORT = 20247;
const sockaddr_in ANY{AF_INET, htons(PORT), {}, {}};

sockaddr_in at(const char* address, int port = PORT)
{
    return {AF_INET, htons(static_cast<u16>(port)), {net::inet_addr(address)}, {}};
}

int bind(int fd, const sockaddr_in& address)
{
    return net::bind(fd, reinterpret_cast<const sockaddr*>(&address), sizeof address);
}

int send(int fd, const std::string& text, const sockaddr_in& to)
{
    return net::sendto(fd, text.data(), text.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
}

constexpr int PATIENCE_S = 20;  // for what must come, however busy the machine is

bool comes(int fd, timeval wait)
{
    fd_set set;
    FD_ZERO(&set);
    FD_SET(fd, &set);
    return net::select(fd + 1, &set, nullptr, nullptr, &wait) == 1;
}

bool isQuiet(int fd) { return !comes(fd, {0, 200000}); }

// The next datagram with its sender: "hello from 127.0.0.2:20247".
std::string heard(int fd, int room = 100)
{
    if (!comes(fd, {PATIENCE_S, 0}))
        return "nothing";
    char text[100];
    char address[18];
    sockaddr_in from{};
    socklen_t size = sizeof from;
    const int count =
        net::recvfrom(fd, text, static_cast<std::size_t>(room), 0, reinterpret_cast<sockaddr*>(&from), &size);
    if (count < 0)
        return "failure";
    inet_ntoa_b(from.sin_addr, address);
    return std::string(text, static_cast<std::size_t>(count)) + " from " + address + ":" +
           std::to_string(ntohs(from.sin_port));
}

// A socket as the message box opens it, of board 0 (127.0.0.2) or 1 (127.0.0.3).
int messageBox(int board)
{
    return on(board, [] {
        const int yes = 1;
        const int fd = net::socket(AF_INET, SOCK_DGRAM, 0);
        EXPECT_EQ(net::setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes), 0);
        EXPECT_EQ(bind(fd, ANY), 0);
        return fd;
    });
}

void join(int fd, const char* group)
{
    const ip_mreq request{{net::inet_addr(group)}, {}};
    EXPECT_EQ(net::setsockopt(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, &request, sizeof request), 0);
}

void receive(int fd)
{
    char byte;
    net::recvfrom(fd, &byte, 1, 0, nullptr, nullptr);
}

void datagrams()
{
    const int panel = messageBox(0);
    const int mainframe = messageBox(1);

    send(panel, "hello", at("127.0.0.3"));
    EXPECT_EQ(heard(mainframe), "hello from 127.0.0.2:20247");

    send(panel, "who is there", at("255.255.255.255"));
    EXPECT_EQ(heard(mainframe), "who is there from 127.0.0.2:20247");
    EXPECT_TRUE(isQuiet(panel)) << "a board does not hear its own broadcast";

    join(panel, "239.0.0.0");
    send(panel, "group", at("239.0.0.0"));
    EXPECT_EQ(heard(panel), "group from 127.0.0.2:20247") << "but its own multicast";
    EXPECT_TRUE(isQuiet(mainframe)) << "it is no member";
    join(mainframe, "239.0.0.0");
    send(panel, "group", at("239.0.0.0"));
    EXPECT_EQ(heard(mainframe), "group from 127.0.0.2:20247");
    EXPECT_EQ(heard(panel), "group from 127.0.0.2:20247");

    send(panel, "self", at("127.0.0.1"));
    EXPECT_EQ(heard(panel), "self from 127.0.0.1:20247");
    EXPECT_TRUE(isQuiet(mainframe));

    send(panel, "longer than asked", at("127.0.0.3"));
    send(panel, "", at("127.0.0.3"));
    send(panel, "last", at("127.0.0.3"));
    EXPECT_EQ(heard(mainframe, 6), "longer from 127.0.0.2:20247");
    int waiting = -1;
    EXPECT_EQ(io::ioctl(mainframe, FIONREAD, &waiting), 0);
    EXPECT_EQ(waiting, 0);
    EXPECT_EQ(heard(mainframe), " from 127.0.0.2:20247");
    EXPECT_EQ(heard(mainframe), "last from 127.0.0.2:20247");
    EXPECT_EQ(net::recvfrom(mainframe, &waiting, 4, MSG_DONTWAIT, nullptr, nullptr), -1);
    EXPECT_EQ(errno, EWOULDBLOCK);

    EXPECT_EQ(send(panel, "nowhere", at("0.0.0.0")), -1);
    EXPECT_EQ(errno, EADDRNOTAVAIL);

    net::cableSet(false);
    EXPECT_EQ(send(panel, "lost", at("127.0.0.3")), 4) << "nobody sees an error without a cable";
    send(mainframe, "lost", at("127.0.0.2"));
    EXPECT_TRUE(isQuiet(mainframe));
    EXPECT_TRUE(isQuiet(panel));
    net::cableSet(true);
    send(mainframe, "back", at("127.0.0.2"));
    EXPECT_EQ(heard(panel), "back from 127.0.0.3:20247");
}

void portsAndEnds()
{
    const int first = messageBox(0);
    const int second = net::socket(AF_INET, SOCK_DGRAM, 0);
    EXPECT_EQ(bind(second, ANY), -1);
    EXPECT_EQ(errno, EADDRINUSE);
    EXPECT_EQ(send(second, "no broadcast", at("255.255.255.255")), -1) << "without permission";

    // A task that waits is ended, its socket stays in use.
    const int waiting = taskSpawn("waiting", 100, 0, 10000, receive, first);
    kernel::settle();
    EXPECT_EQ(taskDelete(waiting), OK);
    const int peer = messageBox(1);
    send(peer, "still there", at("127.0.0.2"));
    EXPECT_EQ(heard(first), "still there from 127.0.0.3:20247");

    // Shutting down frees the port and ends the waits.
    const int freed = taskSpawn("freed", 100, 0, 10000, receive, first);
    kernel::settle();
    EXPECT_EQ(net::shutdown(first, SHUT_RDWR), 0);
    kernel::settle();
    EXPECT_EQ(taskIdVerify(freed), ERROR);
    EXPECT_EQ(heard(first), "failure");
    EXPECT_EQ(bind(second, ANY), 0);
    send(peer, "next", at("127.0.0.2"));
    EXPECT_EQ(heard(second), "next from 127.0.0.3:20247");

    // Open sockets move with the address.
    EXPECT_EQ(net::boardAddressSet("127.0.0.9"), 0);
    char own[18];
    ifAddrGet("eth0", own);
    EXPECT_STREQ(own, "127.0.0.9");
    send(peer, "moved", at("127.0.0.9"));
    EXPECT_EQ(heard(second), "moved from 127.0.0.3:20247");

    // An address that somebody has is complained of, and costs nothing once the board has left it.
    std::string logged;
    io::consoleWatch([&](std::string_view text) { logged += text; });
    EXPECT_EQ(net::boardAddressSet("127.0.0.3"), 0);
    EXPECT_NE(logged.find("is using my IP address 127.0.0.3\n"), std::string::npos);
    io::consoleWatch({});
    EXPECT_EQ(net::boardAddressSet("127.0.0.9"), 0);
    send(peer, "back", at("127.0.0.9"));
    EXPECT_EQ(heard(second), "back from 127.0.0.3:20247");
}

}  // namespace

TEST(MemoryLan, CarriesDatagrams) { live(IN_MEMORY, datagrams); }
TEST(MachineLan, CarriesDatagrams) { live(ON_THE_MACHINE, datagrams); }
// As from a mainframe that tells all its values, while the panel has something else to do.
// Such a program has the address that a board itself stands for.
TEST(MachineLan, AnswersAProgramOfTheSameMachine)
{
    live(ON_THE_MACHINE, [] {
        const int panel = messageBox(0), program = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
        const timeval patience{PATIENCE_S, 0};
        ::setsockopt(program, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
        sockaddr_in own = at("127.0.0.1", 0);
        socklen_t size = sizeof own;
        ASSERT_EQ(::bind(program, reinterpret_cast<const sockaddr*>(&own), size), 0);
        ASSERT_EQ(::getsockname(program, reinterpret_cast<sockaddr*>(&own), &size), 0);
        const sockaddr_in board = at("127.0.0.2");
        EXPECT_EQ(::sendto(program, "who", 3, 0, reinterpret_cast<const sockaddr*>(&board), sizeof board), 3);
        EXPECT_EQ(heard(panel), "who from 127.0.0.1:" + std::to_string(ntohs(own.sin_port)));
        send(panel, "me", own);
        char answer[8] = "";
        EXPECT_EQ(kernel::hostCall([&] { return ::recv(program, answer, sizeof answer, 0); }), 2);
        EXPECT_STREQ(answer, "me");
        ::close(program);

        const int server = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        ASSERT_EQ(::bind(server, reinterpret_cast<const sockaddr*>(&own), size), 0);
        ::listen(server, 1);
        const io::Descriptor caller(net::socket(AF_INET, SOCK_STREAM, 0));
        EXPECT_EQ(net::connect(caller, reinterpret_cast<const sockaddr*>(&own), size), 0);
        ::close(server);
    });
}

TEST(MachineLan, LosesNothingOfABurst)
{
    live(ON_THE_MACHINE, [] {
        constexpr int DATAGRAMS = 150, ROOM = 45056;
        const int panel = messageBox(0), mainframe = messageBox(1);
        EXPECT_EQ(net::setsockopt(panel, SOL_SOCKET, SO_RCVBUF, &ROOM, sizeof ROOM), 0);
        join(panel, "239.0.0.0");
        for (const char* const to : {"127.0.0.2", "239.0.0.0"}) {
            for (int sent = 0; sent < DATAGRAMS; ++sent)
                send(mainframe, std::string(1000, 'x'), at(to));
            for (int left = DATAGRAMS; left > 0; --left) {
                ASSERT_TRUE(comes(panel, {PATIENCE_S, 0})) << left << " are lost";
                receive(panel);
            }
        }
    });
}
TEST(MemoryLan, FreesPortsAndEndsWaits) { live(IN_MEMORY, portsAndEnds); }
TEST(MachineLan, FreesPortsAndEndsWaits) { live(ON_THE_MACHINE, portsAndEnds); }

TEST(MemoryLan, TellsUnreachableNetworksAndTakenAddresses)
{
    live(IN_MEMORY, [] {
        net::lanSimulate({.unreachable = {"10.2.0.0/16", "10.9.9.9"}});
        const int fd = messageBox(0);
        for (const char* address : {"10.2.255.1", "10.9.9.9"}) {
            EXPECT_EQ(send(fd, "x", at(address)), -1) << address;
            EXPECT_EQ(errno, ENETUNREACH);
        }
        EXPECT_EQ(send(fd, "x", at("10.3.0.1")), 1) << "lost without a word: no such board";

        std::string logged;
        io::consoleWatch([&](std::string_view text) { logged += text; });
        on(1, [] { net::boardAddressSet("10.1.2.3"); });
        EXPECT_EQ(logged, "");
        net::boardAddressSet("10.1.2.3");
        EXPECT_NE(logged.find("is using my IP address 10.1.2.3\n"), std::string::npos);
        io::consoleWatch({});
    });
}
