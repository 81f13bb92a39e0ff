// One end of the talk between the installation master and its slaves: two sockets, a task that receives, and this
// device's own identity in all that it sends.

#pragma once

#include "installation/transport/datagram.h"
#include "platform/net/net.h"

inline constexpr u16 Y2Y_SLAVE_PORT = 20360, Y2Y_MASTER_PORT = 20361;
inline constexpr u32 Y2Y_EVERYBODY = 0xFFFFFFFF, Y2Y_MYSELF = 0x0100007F;  // addresses in network order

extern int netDrvDebug;  // 1: a line for each datagram, 2: those sent in full as well

class Y2YStation {
public:
    virtual ~Y2YStation() = default;

    // Opens the sockets and starts the receiver. False: it runs already, or there is no port.
    bool start(u16 receivePort, u16 newPeerPort, const char* newName);
    bool isStarted() const { return receiving >= 0; }

    const Mac& ownMac() const { return myMac; }
    static u32 ownAddress();

    struct To {
        u32 address = Y2Y_EVERYBODY;
        Mac mac{};  // of one device, where its address is in doubt
        u32 oldAddress = 0;
        u16 port = 0;  // 0: the other end's
    };
    bool send(Y2YMsgType type, u8 command, To to, std::span<const u8> parameters) const;

    template <Storable... Values>
    bool send(Y2YMsgType type, u8 command, To to, const Values&... values) const
    {
        std::array<u8, sizeof(Y2YDatagram::parameters)> data;
        Writer writer(data);
        return (writer.put(values) && ...) && send(type, command, to, std::span<const u8>(writer.written()));
    }
    // To the receiver of this process.
    bool sendMyself(u8 command, u8 one, u8 other = 0) const
    {
        return send(Y2Y_INTERNAL, command, {.address = Y2Y_MYSELF, .port = ownPort}, one, other);
    }

protected:
    Y2YStation();

    // In the receiver's task, one after the other.
    virtual void received(const Y2YDatagram& datagram) = 0;

private:
    bool transmit(const Y2YDatagram& datagram, u32 address, u16 port) const;
    void receiverTask();

    Mac myMac{};
    int sending = -1, receiving = -1;
    u16 ownPort = 0, peerPort = 0;
    const char* traceName = "";
};

using net::dotted;
