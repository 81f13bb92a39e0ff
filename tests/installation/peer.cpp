/*
 * Plays the network partners of a station in tests, with datagrams sent and received over a UDP
 * socket that is opened on the peer's own board. A Device runs a task that waits for requests and
 * either answers at once or moves a simulated installation through finish and end. A Master works
 * in the caller's task: it sends a request, then reads datagrams until the wanted one comes. The
 * test steers a Device through its public fields, which the device's task reads while it answers.
 */
#include "tests/installation/peer.h"

#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <unistd.h>

std::vector<u8> bytes(const std::string& text) { return {text.c_str(), text.c_str() + text.size() + 1}; }

// Reads up to the first zero, or to the end of the data if there is none. A start beyond the data
// is moved to its end, so an empty datagram read from 4 gives an empty text.
std::string textOf(const Y2YDatagram& datagram, std::size_t from)
{
    const auto data = datagram.data();
    const auto text = data.subspan(std::min(from, data.size()));
    return {text.begin(), std::ranges::find(text, u8{0})};
}

Stored<u32> addressOf(const std::string& dottedText) { return net::inet_addr(dottedText.c_str()); }

// The MAC ends with the board number: board 2 has 02:00:00:00:09:02.
Peer::Peer(int newBoard, u16 port, u16 newOtherPort)
    : board(newBoard),
      address("127.0.0." + std::to_string(newBoard + 2)),
      mac{2, 0, 0, 0, 9, static_cast<u8>(newBoard)},
      otherPort(newOtherPort)
{
    // Address 0 binds to every address of the board, so that broadcasts arrive too.
    const sockaddr_in own = net::socketAddress(0, port);
    const int on1 = 1;
    socket = on(board, [] { return net::socket(AF_INET, SOCK_DGRAM, 0); });
    // Without this option the socket may not send to a broadcast address.
    net::setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &on1, sizeof on1);
    EXPECT_EQ(net::bind(socket, reinterpret_cast<const sockaddr*>(&own), sizeof own), 0);
}

Peer::~Peer() { io::close(socket); }

Y2YDatagram Peer::datagram(Y2YMsgType type, u8 command, const std::vector<u8>& parameters) const
{
    Y2YDatagram made;
    made.sourceMac = mac;
    made.sourceAddress = addressOf(address);
    made.type = type;
    made.command = command;
    // The count is one byte and the copy below doesn't check the room, so the parameters must fit
    // into the datagram's array.
    made.count = static_cast<u8>(parameters.size());
    std::ranges::copy(parameters, made.parameters.begin());
    return made;
}

void Peer::sendBytes(const std::string& to, const std::string& bytes) const
{
    const sockaddr_in target = net::socketAddress(addressOf(to), otherPort);
    net::sendto(socket, bytes.data(), bytes.size(), 0, reinterpret_cast<const sockaddr*>(&target), sizeof target);
}

std::optional<Y2YDatagram> Peer::hear(int ticks) const
{
    fd_set readable;
    FD_ZERO(&readable);
    FD_SET(socket, &readable);
    // A timeout and a failed select both count as silence.
    if (io::select(socket + 1, &readable, nullptr, nullptr, ticks) != 1)
        return {};
    Y2YDatagram datagram;
    // One call takes one whole datagram. Another length than 168 fails the test, but the datagram
    // is still returned.
    EXPECT_EQ(net::recvfrom(socket, &datagram, sizeof datagram, 0, nullptr, nullptr), 168);
    return datagram;
}

void Peer::forget() const
{
    // Reads on until a tenth of a second passes without a datagram.
    while (hear(SECOND / 10)) {
    }
}

// --- a device ------------------------------------------------------------------------------------------------------

Device::Device(int newBoard, const std::string& ftpPassword) : Peer(newBoard, Y2Y_SLAVE_PORT, Y2Y_MASTER_PORT)
{
    about.deviceType = 0x0e;
    about.deviceGroup = 2;
    about.applicationId = 4410;
    // It runs from partition 1, so the simulated installations concern the other one, which is
    // about.partition[1].
    about.currentPartition = 1;
    about.protocolVersion = Y2Y_PROTOCOL_VERSION;
    ("device " + std::to_string(board)).copy(about.deviceName, sizeof about.deviceName - 1);
    on(board, [&] {
        net::serversStart(ftpPassword.c_str());
        // In front of the master, as if it were faster than it.
        taskSpawn(
            "tDevice", 100, 0, 20000, +[](Device* device) { device->live(); }, this);
    });
}

void Device::live()
{
    // A silent device still takes the requests off its socket, but neither records nor answers
    // them.
    while (true)
        if (const auto request = hear(WAIT_FOREVER); request && !isSilent) {
            // Recorded before the answer goes out, so a test that has the answer finds the request
            // here.
            heard.push_back(*request);
            answer(*request);
        }
}

std::vector<Y2YDatagram> Device::heardOf(u8 command) const
{
    std::vector<Y2YDatagram> found;
    std::ranges::copy_if(heard, std::back_inserter(found), [&](const auto& each) { return each.command == command; });
    return found;
}

void Device::partitionAdd(const std::filesystem::path& folder, s64 capacity) const
{
    // The old volumes go first, so this can be called again with another folder or capacity. Only
    // /flash2 gets the capacity.
    on(board, [&] {
        io::volumeRemove("/flash");
        io::volumeRemove("/flash2");
        io::volumeAdd("/flash", {.folder = folder / "flash"});
        io::volumeAdd("/flash2", {.folder = folder / "flash2", .capacity = capacity});
    });
}

void Device::refuse(const LastError& reason) const
{
    // The code takes the first four bytes and the text follows, which is why refusalOf reads from
    // sizeof(Stored<u32>).
    std::vector<u8> data = bytes(u32(reason.code));
    std::ranges::copy(bytes(reason.text()), std::back_inserter(data));
    send(master, Y2Y_ERROR, 0, data);
}

// The boot files take their time. A copy that is checked again meanwhile has the device's own settings in it.
void Device::finish(u8 masterResult)
{
    constexpr int BOOT_FILE_SECONDS = 7;
    if (isFinishing && masterResult == MASTER_ABORTED)
        return;
    // The first call sets the flag and goes on. A second one during the seven seconds finds it set
    // and ends the installation with an error.
    if (std::exchange(isFinishing, true))
        return end(error(ERR_INSTALLATION, "checksum error"));
    if (masterResult != MASTER_COPY_DONE)
        return end({}, SLAVE_FAILED);
    if (refusal)
        return end(refusal);
    // A task of its own does the waiting, so that live can go on answering requests.
    taskSpawn(
        "tBootFiles", 100, 0, 20000,
        +[](Device* device) {
            taskDelay(BOOT_FILE_SECONDS * SECOND);
            device->end({});
        },
        this);
}

void Device::end(const std::optional<LastError>& failure, u8 result)
{
    // Only the first end after a finish reports. When a checksum error has come first, the delayed
    // end of tBootFiles finds the flag cleared and does nothing.
    if (!std::exchange(isFinishing, false))
        return;
    // The state changes even when the report is lost, so a later full alive request still shows
    // the outcome.
    about.commonStatus = 0;
    about.partition[1].status = !failure && result == SLAVE_INSTALLED ? PARTITION_INSTALLED : PARTITION_FAILED;
    if (isSilent || losesItsEnd)
        return;
    if (failure)
        return refuse(*failure);
    send(master, Y2Y_REPLY, Y2Y_FINISH_INSTALLATION | Y2Y_ANSWERED, {result});
}

void Device::answer(const Y2YDatagram& request)
{
    const bool isInstalling = (about.commonStatus & SLAVE_INSTALLS) != 0;
    // Kept for end, which may report seconds after this request was handled.
    master = dotted(request.sourceAddress);
    const auto reply = [&](const std::vector<u8>& parameters) {
        send(master, Y2Y_REPLY, request.command | Y2Y_ANSWERED, parameters);
    };
    switch (request.command) {
    case Y2Y_SHORT_ALIVE:
        return reply({});
    case Y2Y_FULL_ALIVE:
        return reply(bytes(about));
    case Y2Y_PREPARE_INSTALLATION:
        if (isInstalling)
            return refuse(error(ERR_INSTALLATION, "already in installation state"));
        about.commonStatus = SLAVE_INSTALLS;
        about.partition[1].status = PARTITION_BEING_INSTALLED;
        return reply(bytes(prepared));
    case Y2Y_FINISH_INSTALLATION:
        // The answer comes from finish or end. Without an installation the request is ignored.
        return isInstalling ? finish(request.parameters[0]) : void();
    case Y2Y_ACTIVATE_PARTITION:
        return isInstalling ? refuse(LastError{ERR_INSTALLING}) : void();
    default:
        return;
    }
}

// --- a master ------------------------------------------------------------------------------------------------------

void Master::ask(u8 command, const std::vector<u8>& parameters, const Mac& to) const
{
    Y2YDatagram request = datagram(Y2Y_REQUEST, command, parameters);
    // The datagram goes to the slave's IP address whatever MAC it names, so a test can hand it
    // requests meant for others.
    request.destinationMac = to;
    send(DEVICE, request);
}

Y2YDatagram Master::expect(Y2YMsgType type, int command, int seconds) const
{
    // The time counts anew after each datagram, and those that don't match are dropped.
    // Expectations must therefore follow the order of arrival.
    while (const auto heard = hear(seconds * SECOND))
        if (heard->type == type && (command < 0 || heard->command == command))
            return *heard;
    ADD_FAILURE() << "no datagram of type " << int{type} << ", command " << command;
    return {};
}

Y2YDatagram Master::answerTo(u8 command, const std::vector<u8>& parameters, const Mac& to) const
{
    ask(command, parameters, to);
    return expect(Y2Y_REPLY, command | Y2Y_ANSWERED);
}

std::string Master::refusalOf(u8 command, const std::vector<u8>& parameters, const Mac& to) const
{
    ask(command, parameters, to);
    return textOf(expect(Y2Y_ERROR), sizeof(Stored<u32>));
}

bool carries(const Y2YDatagram& datagram, const std::vector<u8>& data)
{
    // The lengths must agree as well as the bytes.
    return std::ranges::equal(datagram.data(), data);
}
