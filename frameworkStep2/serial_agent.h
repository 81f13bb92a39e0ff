#pragma once

// The serial agent makes ports reachable for messages: each of the ports 1 to 3 is an end point. Who has subscribed to
// it gets what the port receives, and what it sends to the end point leaves through the port.

#include "frameworkStep2/kernel.h"

#include <string>

class CPortDrv;

std::string serialPortCep(u32 port);  // the name of its end point

// What an end point is asked, as CSM_MSG_TYPE_SERIAL_MTA_SERVICE. All but the first two by subscribers only.
enum SerialMtaService : u32 {
    PORT_SUBSCRIBE = 1,
    PORT_UNSUBSCRIBE = 2,
    PORT_SET_PARITY = 0x20,
    PORT_SET_BAUD_RATE = 0x21,  // 4 bytes
    PORT_SET_DATA_BITS = 0x22,
    PORT_SET_STOP_BITS = 0x23,
    PORT_PLUG_IN = 0x2B,  // the name of a protocol driver; an empty one takes it out
    PORT_SET_TREP = 0x2C,
};

class SmpteCep {
public:
    RetVal open(CsmMsn& itsMailbox, u32 itsPort);
    const CsmAddr& GetAddr() const { return address; }

    RetVal ProcessMsg(CsmMsg& msg);
    RetVal MsgFromPort(u32 tick, std::span<const u8> data);  // called by the port's task

private:
    using Subscribers = std::array<CsmAddr, 4>;

    bool HaveThisSubscriber(const CsmAddr& addr) const;
    RetVal AddSubscriber(const CsmAddr& addr);
    RetVal RemoveSubscriber(const CsmAddr& addr);
    RetVal HandleServiceMsg(CsmMsg& msg);
    void plugIn(const std::string& driver, const CsmAddr& by);

    u32 port = 0;
    CsmMsn* mailbox = nullptr;
    CsmAddr address;
    Subscribers subscribers;  // null: free
    CsmAddr pluggedBy;
    CPortDrv* portDriver = nullptr;
};

int SerialMtaStart();
extern u8 SerialMta_is_ready_;
