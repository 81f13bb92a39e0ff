/*
 * Gives protocol applications their default behaviour. A service message is sorted by its code to
 * a virtual handler; a create request is parsed into a SessionRequest, answered to its sender and
 * followed by a request to the host agent to open the session. Derived applications override the
 * handlers and share send, answer and unregister, which work through the application's one
 * mailbox. Replies carry the HAP id of the message they answer.
 */
#include "frameworkStep2/application.h"

#include "frameworkStep2/configuration.h"
#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "platform/io/io.h"

// Reads the fields in the order they were sent. The loop also stops when the contents run out, so
// a count of 3 followed by only two names gives two ports, not an empty third.
SessionRequest::SessionRequest(const CsmMsg& msg)
{
    const std::vector<u8> contents = contentsOf(msg);
    Reader reader(contents);
    reader.take(session);
    configuration = takeText(reader);
    for (u8 left = reader.take<u8>(); left > 0 && !reader.rest().empty(); left--)
        ports.push_back(takeText(reader));
}

RseApp::~RseApp() = default;
RetVal RseApp::Init() { return RV_OK; }
RetVal RseApp::Run() { return RV_OK; }
RetVal RseApp::Shutdown() { return RV_OK; }

RetVal RseApp::dispatch(CsmMsg* msg)
{
    switch (msg->GetCode()) {
    case APP_CREATE_SESSION:
        return HandleCreateSessionMsg(msg);
    case APP_ACTIVATE_SESSION:
        return HandleActivateSessionMsg(msg);
    case APP_DEACTIVATE_SESSION:
        return HandleDeactivateSessionMsg(msg);
    case APP_TERMINATE_SESSION:
        return HandleTerminateSessionMsg(msg);
    default:
        return RV_OK;
    }
}

RetVal RseApp::HandleServiceMsg(CsmMsg* msg)
{
    if (!msg)
        return RV_BAD_PARAM;
    // The message is released whatever the handler returned, so a handler must neither release it
    // nor keep the pointer.
    const RetVal result = dispatch(msg);
    msg->Release();
    return result;
}

RetVal RseApp::HandleCreateSessionMsg(CsmMsg* msg)
{
    if (!msg)
        return RV_BAD_PARAM;
    const SessionRequest request(*msg);
    RetVal found = RV_OK;
    for (const std::string& port : request.ports) {
        CsmAddr address;
        found = mailbox.ResolveCepByName(port.c_str(), address);
    }
    const u32 hapId = msg->GetHapId();
    const RetVal result = SendCreateSessionRplyMsg(msg->GetSourceAddr(), ownAddress, request.session,
                                                   found == RV_OK ? SET_UP_DONE : SET_UP_NO_PORT, hapId);
    // The host agent is asked to open the session only once the reply has gone out.
    return result == RV_OK ? SendOpenHostSessionMsg(ownAddress, request.session, HOST_PANEL_MESSAGES, hapId) : result;
}

RetVal RseApp::HandleActivateSessionMsg(CsmMsg*)
{
    io::printf("\nRseApp::HandleActivateSessionMsg");
    return RV_OK;
}

RetVal RseApp::HandleDeactivateSessionMsg(CsmMsg*)
{
    io::printf("\nRseApp::HandleDeactivateSessionMsg");
    return RV_OK;
}

RetVal RseApp::HandleTerminateSessionMsg(CsmMsg*)
{
    io::printf("\nRseApp::HandleTerminateServiceMsg");
    return RV_OK;
}

RetVal RseApp::SendCreateSessionRplyMsg(CsmAddr& dest, CsmAddr& source, u8 session, u8 status, u32 hapId)
{
    return send(dest, source, CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE, CONFIGURATION_SET_UP_REPLY,
                std::array<u8, 2>{session, status}, hapId);
}

RetVal RseApp::SendOpenHostSessionMsg(CsmAddr& addr, u8 session, HostSessionProtocol protocol, u32 hapId)
{
    CsmAddr host;
    if (mailbox.ResolveCepByName(HOST_CEP, host) != RV_OK) {
        io::printf("\n-ERROR-:Could not resolve Host I/F MTA CEP\n");
        return RV_FAILED;
    }
    return send(host, addr, CsmMsg::CSM_MSG_TYPE_HOST_MTA_SERVICE, HOST_OPEN_SESSION,
                std::array<u8, 2>{session, u8(protocol)}, hapId);
}

RetVal RseApp::send(const CsmAddr& to, const CsmAddr& from, CsmMsg::MsgType type, u32 code,
                    std::span<const u8> contents, u32 hapId, CsmMsn::Dump dump)
{
    // RV_NO_MSG tells a caller that the mailbox had no message to give, as distinct from a failed
    // send. The message is not touched after SendOrRelease.
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (!msg)
        return RV_NO_MSG;
    msg->SetAddr(to, from, from);
    msg->SetType(type);
    msg->SetCode(code);
    msg->SetHapId(hapId);
    return mailbox.SendOrRelease(msg, contents, dump);
}

void RseApp::unregister(CsmAddr cep)
{
    // UnregisterCep takes the name as well as the address, so the name is looked up first. An
    // address that does not resolve is left alone.
    char cepName[CEP_NAME];
    if (mailbox.ResolveCepByAddr(cepName, cep) == RV_OK)
        mailbox.UnregisterCep(cepName, cep);
}

RetVal RseApp::answer(CsmMsg& msg, HostMtaService code)
{
    CsmAddr host;
    // The sender is the address that the message was sent to, so the answer comes from the
    // session's end point and not from the application's.
    if (mailbox.ResolveCepByName(HOST_CEP, host) == RV_OK)
        return send(host, msg.GetDestAddr(), CsmMsg::CSM_MSG_TYPE_HOST_MTA_SERVICE, code, {}, msg.GetHapId());
    logPrintf("\n-ERROR-:Could not resolve Host I/F MTA CEP\n");
    return RV_FAILED;
}
