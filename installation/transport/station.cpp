/*
 * Carries datagrams out through one socket and in through another. start() opens both and spawns
 * the task that loops in receiverTask(). On the way out, send() fills a datagram with this
 * device's identity, adds the checksum and passes it to transmit(), which refuses when no sending
 * socket is open. On the way in, the task has take() check the raw bytes and hands what passes to
 * received() of the derived class.
 */
#include "installation/transport/station.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <arpa/inet.h>

#include <algorithm>

int netDrvDebug = 0;
SHELL_VARIABLE(netDrvDebug);

// Port 0 skips the bind, so the system picks a port at the first send. A failed bind closes the
// socket again, so the caller gets a usable descriptor or -1 and has nothing to clean up.
static int openSocket(u16 port)
{
    const int socket = net::socket(AF_INET, SOCK_DGRAM, 0);
    if (socket < 0) {
        io::printf("Cannot open a datagram socket for sending\n");
        return -1;
    }
    const int on = 1;
    // Without this option the stack refuses to send to Y2Y_EVERYBODY, the default destination of
    // send().
    net::setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &on, sizeof on);
    const sockaddr_in any = net::socketAddress(0, port);
    if (port == 0 || net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any) == 0)
        return socket;
    io::printf("socket %d: failed to bind the socket to port %d\n", socket, port);
    io::close(socket);
    return -1;
}

Y2YStation::Y2YStation()
{
    if (sysEnetAddrGet(0, myMac.data()) != OK)
        io::printf("sysEnetAddrGet: the board has no network address\n");
}

u32 Y2YStation::ownAddress()
{
    char text[20] = "";
    const bool isKnown = sysIPAddressGet(text, 0) == OK;
    const u32 address = net::inet_addr(text);
    // inet_addr() answers 0xFFFFFFFF for text that is no address, the same value as Y2Y_EVERYBODY;
    // it becomes 0, just as when the board knows no address.
    return isKnown && address != Y2Y_EVERYBODY ? address : 0;
}

bool Y2YStation::start(u16 receivePort, u16 newPeerPort, const char* newName)
{
    if (isStarted())
        return false;
    traceName = newName;
    ownPort = receivePort;
    peerPort = newPeerPort;
    sending = openSocket(0);
    receiving = sending < 0 ? -1 : openSocket(receivePort);
    char task[20];
    std::snprintf(task, sizeof task, "tY2YRecv%04x", receivePort);
    // The task loops for good and uses `this`, so the station must outlive it. It may call
    // received() before start() returns, so the derived object must be complete by then.
    if (receiving >= 0 &&
        taskSpawn(
            task, 200, 0, 10000, +[](Y2YStation* station) { station->receiverTask(); }, this) != ERROR)
        return true;
    // Putting both back to -1 makes isStarted() false again, so start() can be tried anew.
    for (int* const socket : {&sending, &receiving})
        if (*socket >= 0)
            io::close(std::exchange(*socket, -1));
    return false;
}

bool Y2YStation::send(Y2YMsgType type, u8 command, To to, std::span<const u8> parameters) const
{
    Y2YDatagram datagram;
    datagram.sourceMac = myMac;
    datagram.sourceAddress = ownAddress();
    datagram.destinationMac = to.mac;
    datagram.destinationAddress = to.oldAddress;
    datagram.type = type;
    datagram.command = command;
    if (parameters.size() > datagram.parameters.size())
        return false;
    datagram.count = static_cast<u8>(parameters.size());
    std::ranges::copy(parameters, datagram.parameters.begin());
    datagram.checksum = checksumOf(datagram);
    if (netDrvDebug >= 2)
        show(datagram, Y2YOrigin::SENT);
    // sendMyself() gives ownPort here, which brings its message to this station's own receiver
    // instead of the one at peerPort.
    const u16 port = to.port != 0 ? to.port : peerPort;
    // A device doesn't hear its own broadcasts, and the other end may live on this one.
    return transmit(datagram, to.address, port) &&
           (to.address != Y2Y_EVERYBODY || transmit(datagram, Y2Y_MYSELF, port));
}

static std::string wayTo(u32 address)
{
    if (address == Y2Y_EVERYBODY)
        return "via broadcast";
    return "to " + (address == Y2Y_MYSELF ? "loopback" : dotted(address));
}

bool Y2YStation::transmit(const Y2YDatagram& datagram, u32 address, u16 port) const
{
    if (sending < 0) {
        io::printf("invalid socket.\n");
        return false;
    }
    if (netDrvDebug != 0)
        io::printf("--> (%s) sending %d bytes %s (port %d).\n", traceName, static_cast<int>(sizeof datagram),
                   wayTo(address).c_str(), port);
    const sockaddr_in to = net::socketAddress(address, port);
    const bool isSent = net::sendto(sending, &datagram, sizeof datagram, 0, reinterpret_cast<const sockaddr*>(&to),
                                    sizeof to) == static_cast<int>(sizeof datagram);
    if (!isSent)
        io::printf("socket %d: sending%s failed.\n", sending, address == Y2Y_MYSELF ? " to loopback" : "");
    return isSent;
}

void Y2YStation::receiverTask()
{
    while (true) {
        if (netDrvDebug >= 2)
            io::printf("(%s) waiting at port %d.\n", traceName, ownPort);
        u8 bytes[1024];
        sockaddr_in from{};
        socklen_t size = sizeof from;
        const int length = net::recvfrom(receiving, bytes, sizeof bytes, 0, reinterpret_cast<sockaddr*>(&from), &size);
        if (length < 0) {
            io::printf("socket %d: recvfrom failed.\n", receiving);
            logMsg("ReceiveMessage failed.\n");
            // Gives up the processor for a tick, or a socket that keeps failing would have this
            // loop run without a pause.
            taskDelay(1);
            continue;
        }
        if (netDrvDebug != 0)
            io::printf("<-- (%s) port %d: %d bytes received.\n", traceName, ownPort, length);
        Y2YDatagram datagram;
        // Only the bytes that came are examined, not the rest of the buffer. A Y2Y_INTERNAL
        // datagram must also come from loopback, where sendMyself() sends it; one whose group is
        // not 1 is dropped without a log line.
        const bool isWhole = take(std::span(bytes).first(static_cast<std::size_t>(length)), datagram);
        if (!isWhole || (datagram.type == Y2Y_INTERNAL && from.sin_addr.s_addr != Y2Y_MYSELF))
            logMsg("invalid message received.\n");
        else if (datagram.group == 1)
            received(datagram);
    }
}
