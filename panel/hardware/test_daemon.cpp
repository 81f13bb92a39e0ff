/*
 * Lets a test program on the network work the panel: its UDP messages become key, fader and
 * digipot events for the router, and lamps and display texts go back to it. ListenTask receives
 * and hands each message to handle; SendTask regularly sends the blocks of lamps that changed,
 * while texts go out at once. Nothing is sent until a CONNECT has stored the client's address.
 * ListenTask must start first, because it sets the flag without which SendTask ends immediately.
 */
#include "panel/hardware/test_daemon.h"

#include "com/core/tasks.h"
#include "panel/hardware/router.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <cerrno>
#include <cstring>

// Used at both ends: the daemon listens on it and sends to the same port of the client, whatever
// port the client's message came from.
constexpr u16 PORT = 55000;

// handle compares ranges of these numbers, so CONNECT to TURN_DIGIPOT must stay together and in
// this order. The SHOW messages only go out and are refused when they come in.
enum Message : u8 {
    CONNECT = 0x10,
    DISCONNECT,
    PRESS,
    RELEASE,
    MOVE_FADER,
    TURN_DIGIPOT,
    SHOW_DISPLAY = 0x18,
    REFRESH,
    SHOW_LAMPS = 0x1B,
};

CCpTestD* CCpTestD::GetInstance()
{
    static CCpTestD daemon;
    return &daemon;
}

// Reads errno, so it must be called before anything else that could change it.
static void reportFailure(const char* call) { io::printf("CCpTestD::%s failed: %s\n", call, std::strerror(errno)); }

// --- what the panel shows ----------------------------------------------------------------------------------------

void CCpTestD::SetLamp(unsigned lamp, bool on)
{
    if (lamp >= BLOCK * BLOCKS)
        return;
    u8& byte = lamps[lamp / 8];
    const unsigned bit = 1u << lamp % 8, now = on ? byte | bit : byte & ~bit;
    // The mark is only ever added here and stays until SendTask clears it, so a lamp switched on
    // and off again in between still has its block sent. Lamp 10 is bit 2 of byte 1.
    isChanged[lamp / BLOCK] |= byte != now;
    byte = static_cast<u8>(now);
}

void CCpTestD::WriteDisplay(unsigned display, const Cell& text)
{
    if (client.s_addr == 0 || display >= 0x8000)
        return;
    // The command, the display number with its high byte first, then room for four characters.
    std::array<u8, 7> message{SHOW_DISPLAY, static_cast<u8>(display >> 8), static_cast<u8>(display)};
    std::ranges::copy(text, message.begin() + 3);
    send(message);
}

void CCpTestD::SendTask()
{
    constexpr int SEND_TICKS = 40;
    while (isRunning && taskDelay(SEND_TICKS) == OK)
        for (int block = 0; block < BLOCKS; ++block)
            if (std::exchange(isChanged[block], false)) {
                const int first = block * BLOCK;
                // After the command come the first lamp and the number of lamps, high byte first.
                // Their low bytes are fixed at 0, which holds only while BLOCK is a multiple of
                // 256.
                std::array<u8, 5 + BLOCK / 8> message{SHOW_LAMPS, static_cast<u8>(first >> 8), 0, BLOCK >> 8, 0};
                std::ranges::copy(std::span(lamps).subspan(first / 8, BLOCK / 8), message.begin() + 5);
                send(message);
            }
}

void CCpTestD::closeSender()
{
    // Setting the socket to -1 prevents a second close and makes the next send open a new one.
    if (sender >= 0)
        io::close(std::exchange(sender, -1));
}

void CCpTestD::send(std::span<const u8> message)
{
    if (client.s_addr == 0)
        return;
    if (sender < 0) {
        sender = net::socket(AF_INET, SOCK_DGRAM, 0);
        receiver = net::socketAddress(client.s_addr, PORT);
    }
    if (sender < 0)
        return reportFailure("SetLamp: socket()");
    if (net::sendto(sender, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&receiver),
                    sizeof receiver) < 0) {
        // Reported before closing, since closing may overwrite errno.
        reportFailure("SetLamp: sendto()");
        closeSender();
    }
}

// --- what the test program does ----------------------------------------------------------------------------------

void CCpTestD::handle(std::span<const u8> message, in_addr from)
{
    if (message.empty())
        return;
    const auto word = [&](std::size_t at) {
        // High byte first and signed: 0xFF 0xFE is -2. A word that runs past the end of the
        // message reads as 0.
        return at + 1 < message.size() ? static_cast<s16>(message[at] << 8 | message[at + 1]) : s16{0};
    };
    const std::string name = net::dotted(from.s_addr);
    const u8 command = message[0];
    if (command == CONNECT) {
        client = from;
        io::printf("CpTestD: connected to %s\n", name.c_str());
        return;
    }
    if (command < CONNECT || (command > TURN_DIGIPOT && command != REFRESH)) {
        io::printf("CpTestD: rcvd unknown cmd 0x%02x from %s\n", static_cast<signed char>(command), name.c_str());
        return;
    }
    // DISCONNECT and REFRESH are a single byte, keys add an address, and faders and digipots an
    // address and a value. Shorter messages are dropped silently.
    const std::size_t needed = command == DISCONNECT || command == REFRESH ? 1 : command <= RELEASE ? 3 : 5;
    if (message.size() < needed)
        return;
    // Goes back through u16 so that an address from 0x8000 on isn't sign-extended.
    const unsigned address = static_cast<u16>(word(1));
    // Lives until handle returns and so spans all router calls below.
    const ModelLock model;
    CEvaluateHwDevice& router = panelRouter();
    switch (command) {
    case DISCONNECT:
        client = {};
        closeSender();
        io::printf("CpTestD: listener disconnected\n");
        break;
    case PRESS:
    case RELEASE:
        router.EvaluateButton(address, command == PRESS);
        break;
    case MOVE_FADER:
        router.EvaluateFader(address, word(3));
        break;
    case TURN_DIGIPOT:
        router.EvaluateDigipot(address, word(3), 1);
        break;
    case REFRESH:
        router.DriveControlAreaGroups();
        // Marks all blocks, so SendTask sends every lamp in its next round, changed or not.
        isChanged.fill(true);
        break;
    default:
        break;
    }
}

void CCpTestD::ListenTask()
{
    isRunning = true;
    const int socket = net::socket(AF_INET, SOCK_DGRAM, 0);
    if (socket < 0)
        return reportFailure("ListenTask: socket()");
    const sockaddr_in own = net::socketAddress(0, PORT);
    bool isOpen = net::bind(socket, reinterpret_cast<const sockaddr*>(&own), sizeof own) == 0;
    if (!isOpen)
        reportFailure("ListenTask: bind()");
    // The flag is looked at only between messages, so after a stop the task still waits in
    // recvfrom for one more. An error in receiving ends it as well.
    while (isOpen && isRunning) {
        // The longest command has 5 bytes; what exceeds 16 in a datagram is cut off.
        std::array<u8, 16> message;
        sockaddr_in from{};
        socklen_t length = sizeof from;
        const int count =
            net::recvfrom(socket, message.data(), message.size(), 0, reinterpret_cast<sockaddr*>(&from), &length);
        isOpen = count >= 0;
        if (isOpen)
            handle(std::span(message).first(static_cast<std::size_t>(count)), from.sin_addr);
        else
            reportFailure("ListenTask: recvfrom()");
    }
    io::close(socket);
}

// --- for the shell -----------------------------------------------------------------------------------------------

static void cptestSpawnListen() { CCpTestD::GetInstance()->ListenTask(); }
SHELL_COMMAND(cptestSpawnListen);

static void cptestSpawnSend() { CCpTestD::GetInstance()->SendTask(); }
SHELL_COMMAND(cptestSpawnSend);

static void startCpTestD()
{
    constexpr int PRIORITY = 220, STACK = 10000;
    if (taskSpawn("tCpTestD", PRIORITY, 0, STACK, cptestSpawnListen) == ERROR)
        return io::printf("failed to spawn CpTestD listen task\n"), void();
    taskDelay(1);  // it sets the flag that keeps both running
    if (taskSpawn("tCpTestD", PRIORITY, 0, STACK, cptestSpawnSend) == ERROR)
        return io::printf("failed to spawn CpTestD send task\n"), void();
    io::printf("CpTestD started.\n");
}
SHELL_COMMAND(startCpTestD);

static void stopCpTestD() { CCpTestD::GetInstance()->StopTasks(); }
SHELL_COMMAND(stopCpTestD);
