// The addresses that the panel works with: numbers in network order, 0 where none is known.

#pragma once

#include "com/core/objects.h"

#include <netinet/in.h>

inline constexpr std::uint16_t MESSAGE_PORT = 20247;

inline sockaddr_in socketAddress(std::uint32_t address, std::uint16_t port = MESSAGE_PORT)
{
    sockaddr_in result{};
    result.sin_family = AF_INET;
    result.sin_port = htons(port);
    result.sin_addr.s_addr = address;
    return result;
}
inline bool isMulticast(std::uint32_t address) { return ntohl(address) >> 29 == 7; }

class CIPAddress : public CObject {
public:
    enum Device : int { MAINFRAME, SIDE_PANEL };
    enum Group : int { EVERYBODY = 1, PANEL_GROUP = 2 };

    static CIPAddress* GetInstance();

    std::uint32_t MyAddress() const { return own; }
    std::uint32_t MyMFAddress() const { return mainframe; }
    std::uint32_t MySPAddress() const { return sidePanel; }
    std::uint32_t MulticastAddress() const { return everybody; }
    std::uint32_t PanelMulticastAddress() const { return panelGroup; }

    void SetMyMFAddress(std::uint32_t address);
    void SetMySPAddress(std::uint32_t address) { sidePanel = address; }
    void SetPanelMulticastAddress(std::uint32_t address);  // leaves the old group and joins the new one

    // The mainframe and the side panel are remembered over a restart.
    void ReadAddresses();
    void WriteNewAddr(Device device, std::uint32_t address);

    int LanAddMulti(Group group);
    int LanDelMulti(Group group);

    const char* GetName() const override { return "IPADDR"; }
    bool OnShowState() override;

private:
    CIPAddress();
    int changeMembership(int option, Group group) const;

    std::uint32_t own = 0, mainframe = 0, sidePanel = 0, everybody = 0, panelGroup = 0;
};
