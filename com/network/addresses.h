// The addresses that the panel works with: numbers in network order, 0 where none is known.

#pragma once

#include "com/core/objects.h"
#include "platform/net/net.h"

#include <string>

inline constexpr u16 MESSAGE_PORT = 20247, PING_PORT = 20249;

inline sockaddr_in socketAddress(u32 address, u16 port = MESSAGE_PORT) { return net::socketAddress(address, port); }
using net::dotted;
inline bool isMulticast(u32 address) { return ntohl(address) >> 29 == 7; }

class CIPAddress : public CObject {
public:
    enum Device : int { MAINFRAME, SIDE_PANEL };
    enum Group : int { EVERYBODY = 1, PANEL_GROUP = 2 };

    static CIPAddress* GetInstance();

    u32 MyAddress() const;  // the board's, which may change while the panel works
    u32 MyMFAddress() const { return mainframe; }
    u32 MySPAddress() const { return sidePanel; }
    u32 MulticastAddress() const { return everybody; }
    u32 PanelMulticastAddress() const { return panelGroup; }

    void SetMyMFAddress(u32 address) { mainframe = address; }
    void SetMySPAddress(u32 address) { sidePanel = address; }
    void SetPanelMulticastAddress(u32 address);  // leaves the old group and joins the new one

    // The mainframe and the side panel are remembered over a restart.
    void ReadAddresses();
    void WriteNewAddr(Device device, u32 address);

    int LanAddMulti(Group group);
    int LanDelMulti(Group group);

    const char* GetName() const override { return "IPADDR"; }
    bool OnShowState() override;

private:
    CIPAddress();
    int changeMembership(int option, Group group) const;

    u32 mainframe = 0, sidePanel = 0, everybody = 0, panelGroup = 0;
};
