// Other devices of the installation network, as their datagrams show them. Each is a board of its own on the LAN in
// memory.
#pragma once

#include "installation/transport/station.h"
#include "tests/platform/net/lives.h"
#include "tests/ticks.h"

#include <filesystem>
#include <optional>
#include <vector>

template <Storable... Values>
std::vector<u8> bytes(const Values&... values)
{
    std::vector<u8> all((sizeof values + ... + 0));
    Writer writer(all);
    (writer.put(values), ...);
    return all;
}
std::vector<u8> bytes(const std::string& text);  // with its zero
std::string textOf(const Y2YDatagram& datagram, std::size_t from = 0);
Stored<u32> addressOf(const std::string& dottedText);

class Peer {
public:
    // Board 1 has the address 127.0.0.3, 2 has 127.0.0.4, and so on.
    Peer(int newBoard, u16 port, u16 newOtherPort);
    ~Peer();
    Peer(const Peer&) = delete;
    Peer& operator=(const Peer&) = delete;

    Y2YDatagram datagram(Y2YMsgType type, u8 command, const std::vector<u8>& parameters = {}) const;
    void sendBytes(const std::string& to, const std::string& bytes) const;
    void send(const std::string& to, const Y2YDatagram& datagram) const
    {
        sendBytes(to, {reinterpret_cast<const char*>(&datagram), sizeof datagram});
    }
    void send(const std::string& to, Y2YMsgType type, u8 command, const std::vector<u8>& parameters = {}) const
    {
        send(to, datagram(type, command, parameters));
    }
    // Nothing when the time is up.
    std::optional<Y2YDatagram> hear(int ticks) const;
    void forget() const;

    const int board;
    const std::string address;
    const Mac mac;

private:
    const u16 otherPort;
    int socket = -1;
};

// A device that does as the master says, and forgives nothing. It has flash partitions and an FTP server.
class Device : public Peer {
public:
    explicit Device(int newBoard, const std::string& ftpPassword = "key");

    Y2YAliveRecord about;
    std::string prepared = "/flash2";
    std::optional<LastError> refusal{};          // of a finished copy
    bool isSilent = false, losesItsEnd = false;  // the report that an installation has ended
    std::vector<Y2YDatagram> heard{};

    std::vector<Y2YDatagram> heardOf(u8 command) const;
    // Gives its board the partition that it prepares.
    void partitionAdd(const std::filesystem::path& folder, s64 capacity = 0) const;

private:
    void live();
    void answer(const Y2YDatagram& request);
    void refuse(const LastError& reason) const;
    void finish(u8 masterResult);
    void end(const std::optional<LastError>& failure, u8 result = SLAVE_INSTALLED);

    bool isFinishing = false;
    std::string master;  // that has sent the last request
};

// The real slave's.
inline const std::string DEVICE = "127.0.0.2";
inline constexpr Mac DEVICE_MAC{2, 0, 0, 0, 0, 1};

// A master that asks one thing after the other.
class Master : public Peer {
public:
    Master() : Peer(1, Y2Y_MASTER_PORT, Y2Y_SLAVE_PORT) {}

    void ask(u8 command, const std::vector<u8>& parameters = {}, const Mac& to = {}) const;
    // The next datagram of this kind, which is empty when it doesn't come.
    Y2YDatagram expect(Y2YMsgType type, int command = -1, int seconds = 3) const;
    Y2YDatagram answerTo(u8 command, const std::vector<u8>& parameters = {}, const Mac& to = {}) const;
    std::string refusalOf(u8 command, const std::vector<u8>& parameters = {}, const Mac& to = {}) const;
};
bool carries(const Y2YDatagram& datagram, const std::vector<u8>& data);
