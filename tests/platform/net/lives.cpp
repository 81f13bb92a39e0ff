#include "tests/platform/net/lives.h"

#include "com/network/addresses.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <net/if.h>
#include <sched.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

static bool isPanelOpen()
{
    char port[8];
    std::snprintf(port, sizeof port, ":%04X ", unsigned{MESSAGE_PORT});
    std::ifstream sockets("/proc/net/udp");
    return std::string(std::istreambuf_iterator<char>(sockets), {}).find(port) != std::string::npos;
}

void networkSeparate()
{
    if (unshare(CLONE_NEWNET) != 0 && unshare(CLONE_NEWUSER | CLONE_NEWNET) != 0) {
        if (isPanelOpen())
            GTEST_SKIP()
                << "a panel is open on this machine, where this test can't have a network of its own: close it first";
        return;
    }
    const int fd = ::socket(AF_INET, SOCK_DGRAM, 0);
    ifreq loopback{};
    std::strcpy(loopback.ifr_name, "lo");
    loopback.ifr_flags = IFF_UP;
    EXPECT_EQ(::ioctl(fd, SIOCSIFFLAGS, &loopback), 0);
    ::close(fd);
}

std::string sceneFolder(int process)
{
    return std::filesystem::temp_directory_path() / ("net_test_" + std::to_string(process));
}

std::string live(Lan lan, const net::LanRules& rules, const std::function<std::string()>& scene)
{
    int told[2];
    EXPECT_EQ(::pipe(told), 0);
    std::fflush(nullptr);
    const pid_t child = fork();
    if (child == 0) {
        ::close(told[0]);
        if (lan == ON_THE_MACHINE)
            networkSeparate();
        const int result = kernel::run({.simulated = lan == IN_MEMORY}, [&] {
            if (lan == IN_MEMORY)
                net::lanSimulate(rules);
            const std::string text = scene();
            return ::write(told[1], text.data(), text.size()) == static_cast<ssize_t>(text.size()) ? 0 : 1;
        });
        std::exit(result || testing::Test::HasFailure());
    }
    ::close(told[1]);
    std::string text;
    char piece[4096];
    for (ssize_t size; (size = ::read(told[0], piece, sizeof piece)) > 0;)
        text.append(piece, static_cast<std::size_t>(size));
    ::close(told[0]);
    int status = -1;
    waitpid(child, &status, 0);
    std::filesystem::remove_all(sceneFolder(child));
    EXPECT_EQ(status, 0) << "the scene failed, see above";
    return text;
}

void live(Lan lan, const std::function<void()>& scene)
{
    live(lan, {}, [&] {
        scene();
        return std::string();
    });
}
