#pragma once

// The base of all protocol applications. An application serves sessions of the panel: it is asked to create, activate,
// deactivate and terminate them, and answers each.
//
// Protocol modules are built apart and derive from these classes: virtual functions and fields keep their order, and
// new ones come last.

#include "frameworkStep2/host_agent.h"

// What an application is asked, as CSM_MSG_TYPE_RSE_APP_SERVICE.
enum RseAppService : u32 {
    APP_CREATE_SESSION = 1,  // session number, configuration name, number of ports, and the names of their end points
    APP_ACTIVATE_SESSION = 2,
    APP_DEACTIVATE_SESSION = 3,
    APP_TERMINATE_SESSION = 4,
};

class RseApp {
public:
    RseApp() = default;
    RseApp(const RseApp&) = delete;
    RseApp& operator=(const RseApp&) = delete;

    virtual RetVal HandleServiceMsg(CsmMsg* msg);  // and releases it
    virtual RetVal HandleCreateSessionMsg(CsmMsg* msg);
    virtual RetVal HandleActivateSessionMsg(CsmMsg* msg);
    virtual RetVal HandleDeactivateSessionMsg(CsmMsg* msg);
    virtual RetVal HandleTerminateSessionMsg(CsmMsg* msg);
    virtual RetVal SendCreateSessionRplyMsg(CsmAddr& dest, CsmAddr& source, u8 session, u8 status, u32 hapId);
    virtual RetVal SendOpenHostSessionMsg(CsmAddr& addr, u8 session, HostSessionProtocol protocol, u32 hapId);
    virtual ~RseApp();
    virtual RetVal Init();
    virtual RetVal Run();
    virtual RetVal Shutdown();

protected:
    // By the code of the message; does not release it.
    RetVal dispatch(CsmMsg* msg);
    // The HAP id is that of the message that it answers.
    RetVal send(const CsmAddr& to, const CsmAddr& from, CsmMsg::MsgType type, u32 code, std::span<const u8> contents,
                u32 hapId = 0, CsmMsn::Dump dump = nullptr);
    void unregister(CsmAddr cep);
    // To the host agent, for the session that the message was sent to.
    RetVal answer(CsmMsg& msg, HostMtaService code);

    u32 applicationWord = 0;  // this, the name and the second word are the derived application's
    char name[32] = "";
    u32 secondWord = 0;
    CsmMsn mailbox;
    CsmAddr ownAddress;
};

// What a create message asks for.
struct SessionRequest {
    explicit SessionRequest(const CsmMsg& msg);

    u8 session = 0;
    std::string configuration;
    std::vector<std::string> ports;
};
