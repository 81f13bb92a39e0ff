// Pings. Once a cycle the panel asks its mainframe, its side panel and one of the others whether they are still there.
// Others ask the panel: a task of high priority answers them, whatever the panel is busy with.

#include "com/network/device_table.h"

#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/system/system.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cerrno>

namespace {

// A datagram with one message to the system object.
struct TPing {
    Stored<u16> length = 11;
    u8 header = AC_EVENT << 5 | 10;
    TCmdDestObj destination = CSystem::ADDRESS;
    u8 kw = CSystem::VQPing;
    Stored<u16> sequence = 0;
    Stored<u32> address = 0;  // of who sends it
    u8 isPing = 1;            // 0: an answer

    bool isFor(bool asksForAnswer) const
    {
        return destination == TPing{}.destination && kw == TPing{}.kw && isPing == asksForAnswer;
    }
};
static_assert(sizeof(TPing) == 13);

bool isUnreachable(int error) { return error == ENETUNREACH || error == EHOSTUNREACH; }

void reportFailure(const char* what, int error)
{
    SYSTEM_ERROR("%s", what);
    CErrorBox::GetInstance()->WriteToLogFile("\n%s line %d, funcVal = %d, errno = %x", __FILE_NAME__, __LINE__, ERROR,
                                             static_cast<unsigned>(error));
}

// An unreachable network gets a route through the device itself.
bool addRoute(u32 address, int error)
{
    if (!isUnreachable(error))
        return false;
    char host[18], network[18];
    inet_ntoa_b({address}, host);
    inet_netof_string(host, network);
    routeNetAdd(network, host);
    io::printf("%s line %d, routeNetAdd (%s, %s)", __FILE_NAME__, __LINE__, network, host);
    return true;
}

bool send(int socket, const TPing& ping, const sockaddr_in& to)
{
    return net::sendto(socket, &ping, sizeof ping, 0, reinterpret_cast<const sockaddr*>(&to), sizeof to) >= 0;
}

}  // namespace

// --- asking ------------------------------------------------------------------------------------------------------

void CDeviceTable::StartPing()
{
    constexpr int PING_PRIORITY = 170, PONG_PRIORITY = 50, STACK = 10000;
    if (pingTaskId > 0)
        return;
    lastCycle = ticksUp();
    pingSocket = net::socket(AF_INET, SOCK_DGRAM, 0);
    if (pingSocket < 0)
        SYSTEM_ERROR("socket creation failed");
    traceFrom(1, "\n%s %s:Socket %d created", __FILE_NAME__, "StartPing", pingSocket);
    pingTaskId = taskSpawn(
        "PingTask", PING_PRIORITY, 0, STACK, +[](CDeviceTable* table) { table->pingTask(); }, this);
    if (pingTaskId == ERROR)
        SYSTEM_ERROR("spawn PingTask failed");
    fastPongTaskId = taskSpawn(
        "FastPongTask", PONG_PRIORITY, 0, STACK, +[](CDeviceTable* table) { table->fastPongTask(); }, this);
    if (fastPongTaskId == ERROR)
        SYSTEM_ERROR("spawn FastPongTask failed");
}

void CDeviceTable::pingTask()
{
    while (true) {
        const int rate = sysClkRateGet();
        const int ticks = std::clamp(ticksToNextCycle(), 1, rate);  // the interval may be changed meanwhile
        fd_set readable;
        FD_ZERO(&readable);
        if (pingSocket >= 0)
            FD_SET(pingSocket, &readable);
        timeval wait{ticks / rate, ticks % rate * (1000000 / rate) + 1000};
        const int count = net::select(pingSocket + 1, &readable, nullptr, nullptr, &wait);
        const ModelLock model;
        traceFrom(1, "\n%s:%d %s", __FILE_NAME__, __LINE__, count > 0 ? "Got Message" : "No Message");
        if (count > 0)
            receivePongs();
        else
            traceFrom(1, "\n%s:%d %s to=%d", __FILE_NAME__, __LINE__, "Timeout", ticks);
        if (ticksToNextCycle() <= 0)
            runCycle();
    }
}

// 0 or less: it is due. There is at most one a tick.
int CDeviceTable::ticksToNextCycle() const
{
    const int rate = sysClkRateGet(), cycle = std::max(pingInterval / 10 * rate, 1);
    return pingInterval > 0 ? cycle - static_cast<int>(ticksSince(lastCycle)) : rate;
}

void CDeviceTable::runCycle()
{
    lastCycle = ticksUp();
    followAddress();
    if (!isPaused) {
        removeSilentDevices();
        if (pingableDevices() > 0) {
            triesWithoutDevices = 0;
            pingSome();
        } else {
            ++triesWithoutDevices;
            sendITry(ADDR_SYSTEM, 0);
        }
    }
    updateErrorBits();
}

// The board may be given another address while the panel works. One that the installation only tries is gone again in
// the next cycle, and nobody shall hear of it.
void CDeviceTable::followAddress()
{
    const u32 address = CIPAddress::GetInstance()->MyAddress();
    const bool isSettled = std::exchange(addressBefore, address) == address;
    if (isSettled && address != own.ipAddr)
        CITry::GetInstance()->SendIAmReady();
}

void CDeviceTable::removeSilentDevices()
{
    const int timeout = sysClkRateGet();
    std::vector<u32> silent;
    for (Entry& entry : entries) {
        const s64 waited = lastCycle - entry.sentAt;
        if (!entry.isWaiting || waited < timeout)
            continue;
        entry.isWaiting = false;
        entry.waitTime = static_cast<int>(waited);
        if (++entry.lostPongs >= static_cast<u32>(pongThreshold) && pongThreshold > 0)
            silent.push_back(entry.info.ipAddr);
    }
    for (const u32 address : silent)
        if (find(address))
            removeDevice(address);
}

void CDeviceTable::Doubt(u32 address)
{
    constexpr int PINGS = 3;
    if (Entry* const entry = find(address))
        entry->lostPongs = std::max(entry->lostPongs, static_cast<u32>(std::max(pongThreshold - PINGS, 1)));
}

void CDeviceTable::pingSome()
{
    const auto canBePinged = [](const Entry& entry) {
        return entry.info.genericType != DEV_MODULE && !entry.isWaiting;
    };
    // The mainframe that the panel looks for may have announced itself when nobody heard it.
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    const u32 mainframe = addresses.MyMFAddress(), sidePanel = addresses.MySPAddress();
    if (mainframe != 0 && !find(mainframe))
        sendITry(ADDR_GIVEN, mainframe);
    for (const u32 partner : {mainframe, sidePanel})
        if (Entry* const entry = find(partner); entry && canBePinged(*entry))
            sendPing(*entry);
    // The others take turns: the one that has waited longest. Who hasn't answered comes first, so that others needn't
    // wait long for one that has gone, however many there are.
    const auto turn = [](const Entry& entry) { return std::pair(entry.lostPongs == 0, entry.sentAt); };
    Entry* next = nullptr;
    for (Entry& entry : entries)
        if (canBePinged(entry) && entry.info.ipAddr != mainframe && entry.info.ipAddr != sidePanel &&
            (!next || turn(entry) < turn(*next)))
            next = &entry;
    traceFrom(1, "\n%s %s %d", __FILE_NAME__,
              "FindNextToPing =", next ? static_cast<int>(next - entries.data()) : 0xFFFF);
    if (next != nullptr)
        sendPing(*next);
}

void CDeviceTable::sendITry(EMsgBoxAddrKind kind, u32 device)
{
    if (traces(0x20, 2))
        DebugPrint("\n%s SendITry to %s", __FILE_NAME__,
                   dotted(device != 0 ? device : CIPAddress::GetInstance()->MulticastAddress()).c_str());
    if (CITry::GetInstance()->SendITry(kind, device, AC_EVENT))
        return;
    const int error = errno;
    pingsWithoutBuffer += error == ENOBUFS;
    if (isUnreachable(error) || iTryErrno != 0)
        return;
    iTryErrno = error;
    reportFailure(" CDeviceTable::SendITry sendTo failed", error);
}

void CDeviceTable::sendPing(Entry& entry)
{
    TPing ping;
    ping.sequence = entry.sequence = ++lastSequence;
    traceFrom(1, "\n%s SendPing %d to %x", __FILE_NAME__, lastSequence,
              static_cast<unsigned>(ntohl(entry.info.ipAddr)));
    ping.address = CIPAddress::GetInstance()->MyAddress();
    entry.sentAt = lastCycle;  // so an answer is due in the next one, however long this one takes
    entry.isWaiting = true;    // a device that can't be reached doesn't answer either
    if (isLoopback) {
        ++entry.sentPings;
        takePong(entry.info.ipAddr, entry.sequence);
        return;
    }
    if (send(pingSocket, ping, socketAddress(entry.info.ipAddr, PING_PORT))) {
        ++entry.sentPings;
        entry.lastErrno = 0;
        entry.isErrorLogged = false;
        return;
    }
    entry.lastErrno = errno;
    if (addRoute(entry.info.ipAddr, entry.lastErrno))
        return;
    pingsWithoutBuffer += entry.lastErrno == ENOBUFS;
    if (!std::exchange(entry.isErrorLogged, true))
        reportFailure(" CDeviceTable::SendPing sendTo failed", entry.lastErrno);
}

void CDeviceTable::receivePongs()
{
    TPing pong;
    for (int size; (size = net::recvfrom(pingSocket, &pong, sizeof pong, MSG_DONTWAIT, nullptr, nullptr)) >= 0;)
        if (size == sizeof pong && pong.isFor(false))
            takePong(pong.address, pong.sequence);
}

void CDeviceTable::PongCommand(std::span<const u8> data)
{
    Reader reader(data);
    Stored<u16> sequence;
    Stored<u32> address;
    if (reader.take(sequence) && reader.take(address))
        takePong(address, sequence);
}

void CDeviceTable::takePong(u32 address, u16 sequence)
{
    Entry* const entry = find(address);
    if (entry == nullptr) {
        TDEVICE_INFO unknown;
        unknown.ipAddr = address;
        unknown.devType = 0xFF;
        // The mainframe is asked for its kind, which decides what the panel fetches from it.
        if (address != 0 && address != own.ipAddr && address != CIPAddress::GetInstance()->MyMFAddress())
            addDevice(unknown);
        return;
    }
    ++entry->rcvdPongs;
    entry->lostPongs = 0;
    if (!entry->isWaiting || entry->sequence != sequence)
        return;
    entry->isWaiting = false;
    entry->waitTime = static_cast<int>(ticksSince(entry->sentAt));
}

// --- answering ---------------------------------------------------------------------------------------------------

void CDeviceTable::fastPongTask()
{
    while (!openFastPong())
        taskDelay(sysClkRateGet());
    while (true)
        answerPing();
}

bool CDeviceTable::openFastPong()
{
    const auto refuse = [&](const char* reason) {
        if (!std::exchange(isFastPongErrorLogged, true))
            SYSTEM_ERROR("%s", reason);
        return false;
    };
    if (fastPongSocket < 0)
        fastPongSocket = net::socket(AF_INET, SOCK_DGRAM, 0);
    if (fastPongSocket < 0)
        return refuse("fastPongSocket creation failed");
    traceFrom(1, "\n%s %s:Socket %d created", __FILE_NAME__, "FastPongTask", fastPongSocket);
    const sockaddr_in any = socketAddress(0, PING_PORT);
    if (net::bind(fastPongSocket, reinterpret_cast<const sockaddr*>(&any), sizeof any) == ERROR)
        return refuse("fastPongSocket bind failed");
    traceFrom(1, "\n%s %s: bind Socket- %d created", __FILE_NAME__, "FastPongTask", fastPongSocket);
    return true;
}

void CDeviceTable::answerPing()
{
    TPing ping;
    sockaddr_in from{};
    socklen_t fromSize = sizeof from;
    const int size =
        net::recvfrom(fastPongSocket, &ping, sizeof ping, 0, reinterpret_cast<sockaddr*>(&from), &fromSize);
    if (size < 0)
        taskDelay(1);  // never without a pause: nobody below would run again
    if (size != sizeof ping || !ping.isFor(true))
        return;
    ping.isPing = 0;
    ping.address = CIPAddress::GetInstance()->MyAddress();
    if (send(fastPongSocket, ping, from) || (addRoute(from.sin_addr.s_addr, errno) && send(fastPongSocket, ping, from)))
        return;
    const int error = errno;
    pongsWithoutBuffer += error == ENOBUFS;
    if (fastPongErrno != 0)
        return;
    fastPongErrno = error;
    CErrorBox::GetInstance()->WriteToLogFile("\n%s line %d, funcVal = %d, errno = %x", __FILE_NAME__, __LINE__, ERROR,
                                             static_cast<unsigned>(fastPongErrno));
}
