#include "tests/platform/net/lives.h"

#include "platform/net/net.h"

#include <gtest/gtest.h>

namespace {

std::string trace;
MSG_Q_ID news;

void note(const char* what, int number)
{
    trace += std::to_string(tickGet()) + " " + taskName(0) + " " + what + " " + std::to_string(number) + "\n";
}

sockaddr_in at(u32 address) { return {AF_INET, htons(20247), {address}, {}}; }

int opened()
{
    const int fd = net::socket(AF_INET, SOCK_DGRAM, 0);
    const int yes = 1;
    const sockaddr_in any = at(0);
    net::setsockopt(fd, SOL_SOCKET, SO_BROADCAST, &yes, sizeof yes);
    net::bind(fd, reinterpret_cast<const sockaddr*>(&any), sizeof any);
    return fd;
}

// Each board answers what it hears, now and then to all, and tells a task that counts.
void chatter(int first)
{
    const int fd = opened();
    for (int number = first;; ++number) {
        const sockaddr_in to =
            at(number % 5 ? htonl(0x7F000002 + static_cast<unsigned>(number) % 4) : INADDR_BROADCAST);
        net::sendto(fd, &number, sizeof number, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to);
        taskDelay(number % 3);
        int heard;
        while (net::recvfrom(fd, &heard, sizeof heard, MSG_DONTWAIT, nullptr, nullptr) > 0) {
            note("hears", heard);
            msgQSend(news, &heard, sizeof heard, 1, MSG_PRI_NORMAL);
            number += heard & 1;
        }
        taskDelay(1);
    }
}

void count()
{
    for (int heard; msgQReceive(news, &heard, sizeof heard, WAIT_FOREVER) != ERROR;)
        note("counts", heard);
}

std::string scene()
{
    news = msgQCreate(3, sizeof(int), MSG_Q_FIFO);
    taskSpawn("counter", 60, 0, 10000, count);
    for (int board = 0; board < 4; ++board)
        on(board, [&] {
            taskSpawn(("board" + std::to_string(board)).c_str(), 50 + board % 2, 0, 10000, chatter, board * 100);
        });
    taskDelay(2000);
    return trace;
}

}  // namespace

TEST(MemoryLan, RepeatsARunBySeed)
{
    net::LanRules rules{.seed = 1, .mostDelayTicks = 4, .lostOf1000 = 100, .doubledOf1000 = 100, .swappedOf1000 = 100};
    const std::string first = live(IN_MEMORY, rules, scene);
    EXPECT_GT(first.size(), 10000u);
    EXPECT_TRUE(live(IN_MEMORY, rules, scene) == first);
    rules.seed = 2;
    EXPECT_FALSE(live(IN_MEMORY, rules, scene) == first);
}
