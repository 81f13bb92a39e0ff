#pragma once

// The host agent joins the environment to the panel: what the panel asks becomes a message to the configuration manager
// or to the protocol application that serves the session, and their answers go back under the number of the question.

#include "frameworkStep2/host_port.h"
#include "frameworkStep2/kernel.h"

inline constexpr const char* HOST_CEP = "/mta/net/host/vq70";

// What other tasks ask of the host agent, as CSM_MSG_TYPE_HOST_MTA_SERVICE.
enum HostMtaService : u32 {
    HOST_PROTOCOL_LIST = 1,
    HOST_OPEN_SESSION = 2,  // session number, HostSessionProtocol; the source is who serves it
    HOST_TERMINATE_REPLY = 3,
    HOST_SESSION_REPLY = 6,  // session number, status
    HOST_ACTIVATE_REPLY = 0x42,
    HOST_DEACTIVATE_REPLY = 0x43,
};

// How the data of a session reach the panel.
enum HostSessionProtocol : u32 {
    HOST_SESSION_DATA = 1,
    HOST_PANEL_MESSAGES = 2,
    HOST_MPK = 3,
    HOST_OTHER = 4,
};

struct HostSession {
    u8 number = 0;  // the panel's; 0: free
    CsmAddr subscriber;
    HostSessionProtocol protocol{};

    u8 WhichMsgType() const;
};

class HostMta {
public:
    RetVal Init();
    [[noreturn]] void Run();
    void Shutdown();

    RetVal OpenSession(u8 number, HostSessionProtocol protocol, const CsmAddr& subscriber);
    RetVal CloseSession(u8 number);
    u8 GetSessionNumForAddr(const CsmAddr& addr) const;

    HostPort port;
    std::array<HostSession, 50> sessions;

private:
    // The service.
    void SetupService();
    [[noreturn]] void EventLoop();
    void poll();
    u32 NeedMsgId() { return ++lastId | 0xC0000000; }
    void SendHapRmtTickleMsg();
    void SendHapRmtRqstServiceMsg();
    RetVal answer(const HapHeader& msg, u8 code, std::span<const u8> params = {});

    // From the panel.
    RetVal HandleHostMsg(const HapHeader& msg);
    RetVal HandleHapAdminMsg(const HapHeader& msg);
    RetVal HandleHapConfigMsg(const HapHeader& msg);
    RetVal HandleHstRqstServiceRply(const HapHeader& msg);
    void setClock(const HapHeader& msg);
    RetVal forward(const HapHeader& msg, const CsmAddr& to, CsmMsg::MsgType type, u32 code);
    RetVal forwardToSession(const HapHeader& msg, CsmMsg::MsgType type, u32 code);

    // To the panel.
    RetVal HandleCsmMsg(CsmMsg& msg);
    RetVal HandleCsmServiceMsg(CsmMsg& msg);
    RetVal HandleSessionData(CsmMsg& msg);
    RetVal HandleCsmAsciiDataMsg(CsmMsg& msg);
    RetVal SendHapAckMsg(CsmMsg& msg);
    RetVal SendHapRmtSessionRplyMsg(CsmMsg& msg);
    RetVal SendHapRmtProtocolsRplyMsg(CsmMsg& msg);
    RetVal sendInSegments(HapMsg& first, std::span<const u8> contents, HostPort::Collect collect);

    HostSession* find(u8 number);
    void terminate(const HostSession& session);

    CsmAddr ownAddress, configurationManager;
    CsmMsn mailbox;
    u32 lastId = 0;
    u32 pollsSinceTickle = 0;
    bool isServiceGranted = false;
};

int HostMtaStart();
extern u8 HostMta_is_ready_;
