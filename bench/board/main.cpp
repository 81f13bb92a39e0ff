// What the whole program costs, with all its modules. Beside it runs the stand-in for the mainframe, and all times are
// read off the cable between them, while a page of the touch screen is open. The machine should do nothing else.
//
//     build/release/bin/bench_board

#include "com/messages/command.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/network/addresses.h"
#include "tests/board/program.h"
#include "tests/platform/net/lives.h"

#include <algorithm>
#include <arpa/inet.h>
#include <atomic>
#include <chrono>
#include <cstring>
#include <linux/if_ether.h>
#include <linux/if_packet.h>
#include <memory>
#include <net/if.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::system_clock;  // that of the cable's time stamps
using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr const char *PANEL = "127.0.1.2", *MAINFRAME = "127.0.1.100", *ALL_PANELS = "239.1.1.100";
constexpr double TICK_MS = 5;

// --- the cable -------------------------------------------------------------------------------------------------------

// All datagrams of the machine.
class Cable {
public:
    Cable()
    {
        const int yes = 1, room = 1 << 24;
        setsockopt(tap, SOL_SOCKET, SO_TIMESTAMPNS, &yes, sizeof yes);
        setsockopt(tap, SOL_SOCKET, SO_RCVBUFFORCE, &room, sizeof room);
        sockaddr_ll loopback{};
        loopback.sll_family = AF_PACKET;
        loopback.sll_protocol = htons(ETH_P_IP);
        loopback.sll_ifindex = static_cast<int>(if_nametoindex("lo"));
        bind(tap, reinterpret_cast<sockaddr*>(&loopback), sizeof loopback);
    }
    ~Cable() { close(tap); }
    Cable(const Cable&) = delete;
    Cable& operator=(const Cable&) = delete;

    // When the first message like this has passed since the last call; the others up to it are forgotten.
    Clock::time_point timeOf(std::span<const u8> message)
    {
        std::array<u8, 2000> datagram;
        std::array<char, 100> stamps;
        iovec place{datagram.data(), datagram.size()};
        msghdr header{};
        header.msg_iov = &place;
        header.msg_iovlen = 1;
        while (true) {
            header.msg_control = stamps.data();
            header.msg_controllen = stamps.size();
            const ssize_t size = recvmsg(tap, &header, 0);
            const std::span whole(datagram.data(), static_cast<std::size_t>(std::max(size, ssize_t{0})));
            if (std::ranges::search(whole, message).empty())
                continue;
            timespec time;
            std::memcpy(&time, CMSG_DATA(CMSG_FIRSTHDR(&header)), sizeof time);
            return Clock::time_point(std::chrono::duration_cast<Clock::duration>(
                std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec)));
        }
    }

private:
    const int tap = socket(AF_PACKET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
};

// What the mainframe tells all panels while much changes: 10,000 values a second, on the buses of the M/Es and on the page
// that is open.
class Flood {
public:
    Flood()
    {
        const sockaddr_in own = socketAddress(inet_addr(MAINFRAME), 0);
        bind(line, reinterpret_cast<const sockaddr*>(&own), sizeof own);
    }
    ~Flood()
    {
        isOver = true;
        sender.join();
        close(line);
    }
    Flood(const Flood&) = delete;
    Flood& operator=(const Flood&) = delete;

private:
    static constexpr int PER_TICK = 50;

    void run()
    {
        const sockaddr_in panels = socketAddress(inet_addr(ALL_PANELS));
        auto next = std::chrono::steady_clock::now();
        for (u32 value = 0; !isOver; ++value) {
            std::array<u8, 1400> bytes;
            Writer datagram(bytes);
            datagram.put(u16{0});
            CCommandComposer message;
            for (u8 i = 0; i < PER_TICK; ++i) {
                const u8 me = i % 3 + 1;
                i % 2 != 0 ? add(message, {me, CCrossbar::INSTANCE}, CCrossbar::SetProgram, u32(1 + (value + i) % 20))
                           : add(message, {CD_PP, FIRST_KEYER}, CKey::GainLumKey, u16((value + i) % 4096));
                datagram.putBytes(message.Complete());
            }
            const u16 size = static_cast<u16>(datagram.written().size() - sizeof(u16));
            std::memcpy(bytes.data(), &size, sizeof size);
            sendto(line, bytes.data(), datagram.written().size(), 0, reinterpret_cast<const sockaddr*>(&panels),
                   sizeof panels);
            std::this_thread::sleep_until(next += 5ms);
        }
    }
    template <class Value>
    static void add(CCommandComposer& message, TCmdDestObj object, u8 kw, Value value)
    {
        message.New(AC_ANSWER, object, kw);
        message.Append(value);
    }

    const int line = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    std::atomic<bool> isOver = false;
    std::thread sender{[this] { run(); }};
};

// --- what is measured --------------------------------------------------------------------------------------------------

bool isAllWithin = true;

void tell(const char* what, double measured, const char* unit, double limit)
{
    isAllWithin &= measured <= limit;
    std::printf("%-50s %7.2f %-14s limit %g%s\n", what, measured, unit, limit, measured <= limit ? "" : "  MISSED");
}

// The machine takes its time for itself now and then: half of the stretches don't see it.
double processorShare(const std::function<double()>& seconds)
{
    constexpr auto STRETCH = 2s;
    std::array<double, 5> shares;
    for (double& share : shares) {
        const double before = seconds();
        std::this_thread::sleep_for(STRETCH);
        share = (seconds() - before) / 2 * 100;
    }
    std::ranges::sort(shares);
    return shares[2];
}

double shareOfBareLoop()
{
    std::atomic<bool> isOver = false;
    std::atomic<clockid_t> clock = 0;
    std::thread loop([&] {
        clockid_t own;
        pthread_getcpuclockid(pthread_self(), &own);
        clock = own;
        while (!isOver)
            std::this_thread::sleep_for(5ms);
    });
    std::this_thread::sleep_for(100ms);
    const double share = processorShare([&] {
        timespec used;
        clock_gettime(clock, &used);
        return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9;
    });
    isOver = true;
    loop.join();
    return share;
}

struct Delays {
    std::vector<double> ofKeys, ofLamps;  // in ticks
};

// Sources go to the programme in turns.
Delays pressKeys(Program& board, Cable& cable)
{
    constexpr int PRESSES = 100, FIRST_SOURCE = 0x10;
    Delays delays;
    for (int i = 0; i < PRESSES; ++i) {
        const u8 source = static_cast<u8>(FIRST_SOURCE + i % 5);
        const std::string key = std::to_string(source) + '\n';
        const std::array<u8, 6> command{0x25, CD_PP, 1, CCrossbar::SetProgram, source, 1},
            feedback{0x87, CD_PP, 1, CCrossbar::SetProgram, source, 0};
        board.type("sp hold " + key);
        board.until("\n");  // the number of the task that holds it
        const auto touched = Clock::now();
        do
            board.type("lamp " + key);
        while (board.until("\n") != "1\n");
        const auto lit = Clock::now();
        const auto sent = cable.timeOf(command), answered = cable.timeOf(feedback);
        delays.ofKeys.push_back(Milliseconds(sent - touched).count() / TICK_MS);
        delays.ofLamps.push_back(Milliseconds(lit - answered).count() / TICK_MS);
        board.type("release " + key);
        std::this_thread::sleep_for(100ms + std::chrono::microseconds(i * 997 % 10000));  // at any moment of a tick
    }
    return delays;
}

double most(std::vector<double> delays)
{
    std::ranges::sort(delays);
    return delays[delays.size() * 95 / 100];  // the machine takes its time for itself now and then
}

}  // namespace

int main()
{
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    networkSeparate();
    std::string folder = "/tmp/bench.XXXXXX";
    folder = mkdtemp(folder.data());
    Cable cable;
    const Program mainframe({"mainframe", "--address", MAINFRAME});
    std::this_thread::sleep_for(1s);
    const auto begin = Clock::now();
    Program board(folder, {"--headless", "--no-peer", "--address", PANEL, "--mainframe", MAINFRAME});
    board.until("OP_NORMAL");
    tell("from the start to the first command", Milliseconds(Clock::now() - begin).count() / 1000, "s", 1);
    board.until("The panel is ready");
    std::this_thread::sleep_for(5s);

    // What a wake costs differs from machine to machine; how often the panel wakes doesn't, nor what it does then.
    const long wakes = board.wakes();
    std::this_thread::sleep_for(5s);
    tell("wakes while nothing happens", static_cast<double>(board.wakes() - wakes) / 5, "a second", 500);
    const double bare = shareOfBareLoop();
    tell("idle, beside a bare loop that wakes every 5 ms",
         processorShare([&] { return board.processorSeconds(); }) / bare, "times as much", 10);
    board.type("touch \"Keyers\"\nwait 100\nsysModel\n");
    board.until("panel board\n");
    const Delays calm = pressKeys(board, cable);
    tell("from a key to its command", most(calm.ofKeys), "ticks", 2);
    tell("from the feedback to the lamp", most(calm.ofLamps), "ticks", 4);
    {
        const Flood flood;
        const Delays busy = pressKeys(board, cable);
        tell("from a key to its command, 10,000 messages/s", most(busy.ofKeys), "ticks", 2);
        tell("from the feedback to the lamp, 10,000 messages/s", most(busy.ofLamps), "ticks", 4);
    }
    tell("memory", board.memoryMB(), "MB", 64);
    board.type("exit\n");
    board.rest();
    std::filesystem::remove_all(folder);
    return isAllWithin ? 0 : 1;
}
