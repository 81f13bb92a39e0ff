/*
 * Stands between the panel and the protocol applications when a session is set up. The CfgMgr task
 * takes messages from its mailbox, answers a list request from the module manager's records, and
 * turns a set-up request into a create message for the application that serves the named
 * configuration. The application's reply comes back later as a message of its own and is passed on
 * to the host agent; a request that fails before that is answered at once. Config, at the end,
 * holds the record of one protocol module.
 */
#include "frameworkStep2/configuration.h"

#include "frameworkStep2/application.h"
#include "frameworkStep2/contents.h"
#include "frameworkStep2/host_agent.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/modules.h"
#include "frameworkStep2/serial_agent.h"
#include "platform/kernel/shell.h"

#include <algorithm>

u8 CfgMgr_is_ready_ = 0;

namespace {

constexpr int PORTS = 6;
// More ports than this in a request are not read.
constexpr std::size_t MOST_PORTS = 4;  // that an application is told of

class CfgMgr {
public:
    RetVal Init();
    [[noreturn]] void Run();

private:
    RetVal ProcessMsg(CsmMsg& msg);
    RetVal HandleRqstConfigList(CsmMsg& request);
    RetVal HandleRqstSetupConfig(CsmMsg& request);
    RetVal HandleSetupConfigRply(CsmMsg& reply);
    RetVal SendSetupConfigRply(const CsmAddr& origin, u8 session, u8 status, u32 hapId);
    u8 createSession(std::span<const u8> wanted, u32 hapId);
    RetVal send(const CsmAddr& to, const CsmAddr& origin, CsmMsg::MsgType type, u32 code, u32 hapId,
                std::span<const u8> contents);

    CsmMsn mailbox;
    CsmAddr ownAddress;
};

void CfgMgrMain()
{
    auto* const manager = new CfgMgr;
    // Run does not return, so the lines below it are reached only when Init failed, and the
    // manager is deleted then.
    if (manager->Init() == RV_OK)
        manager->Run();
    logPrintf("\n*****ERROR:Could not initialize the Cfg Mgr\n");
    logPrintf("\nThe Cfg Mgr is going away. Bye!\n");
    delete manager;
}

RetVal CfgMgr::Init()
{
    RetVal result = mailbox.Activate();
    if (result != RV_OK) {
        logPrintf("\nERROR:CfgMgr could not register the MSN");
        return result;
    }
    result = mailbox.RegisterCep(CONFIGURATION_CEP, ownAddress, CepType{}, CepProtocol{}, 0);
    if (result != RV_OK)
        logPrintf("\n-ERROR:CfgMgr could not register the CEP");
    return result;
}

void CfgMgr::Run()
{
    CfgMgr_is_ready_ = 1;
    // No message is taken until the module manager is ready, because both the list and the set-up
    // requests depend on what it knows.
    while (!CModMgrIc::GetInstance()->IsReady())
        taskDelay(8);
    for (;;) {
        CsmMsg* const msg = mailbox.TakeMsgWithin(WAIT_FOREVER);
        ProcessMsg(*msg);
        msg->Release();
    }
}

RetVal CfgMgr::ProcessMsg(CsmMsg& msg)
{
    // Messages of another type are dropped without an answer. Run releases the message in either
    // case, so the handlers must not.
    if (msg.GetType() != CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE)
        return RV_BAD_PARAM;
    switch (msg.GetCode()) {
    case CONFIGURATION_LIST:
        return HandleRqstConfigList(msg);
    case CONFIGURATION_SET_UP:
        return HandleRqstSetupConfig(msg);
    case CONFIGURATION_SET_UP_REPLY:
        return HandleSetupConfigRply(msg);
    default:
        DumpCsmMsg(&msg);
        return RV_OK;
    }
}

RetVal CfgMgr::send(const CsmAddr& to, const CsmAddr& origin, CsmMsg::MsgType type, u32 code, u32 hapId,
                    std::span<const u8> contents)
{
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (!msg)
        return RV_NO_MSG;
    // The sender is always the manager itself, while the origin may be another end point. This
    // lets a reply be passed on in the name of the application that gave it.
    msg->SetAddr(to, ownAddress, origin);
    msg->SetType(type);
    msg->SetCode(code);
    msg->SetHapId(hapId);
    return mailbox.SendOrRelease(msg, contents, DumpCsmMsg);
}

RetVal CfgMgr::HandleRqstConfigList(CsmMsg& request)
{
    return send(request.GetSourceAddr(), ownAddress, CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE, CONFIGURATION_LIST,
                request.GetHapId(), CModMgrIc::GetInstance()->FormulateConfigList());
}

RetVal CfgMgr::HandleRqstSetupConfig(CsmMsg& request)
{
    DumpCsmMsg(&request);
    const std::vector<u8> wanted = contentsOf(request);
    if (wanted.empty())
        return RV_FAILED;
    const u8 status = createSession(wanted, request.GetHapId());
    // Success is not answered here: it only means that the create message is on its way, and
    // HandleSetupConfigRply reports the outcome. A failure has no application to report it, so it
    // is answered now, with 0 as the session.
    return status == SET_UP_DONE ? RV_OK : SendSetupConfigRply(request.GetSourceAddr(), 0, status, request.GetHapId());
}

// Answers what went wrong. When nothing did, the application tells how it ends.
u8 CfgMgr::createSession(std::span<const u8> wanted, u32 hapId)
{
    Reader reader(wanted);
    // The create message is built in the order in which SessionRequest reads it: session number,
    // name, count of ports, names of the ports. The session number is copied over unchanged.
    std::vector<u8> contents{reader.take<u8>()};
    std::string name = takeText(reader);
    // The name is looked up and passed on in lower case. The letter is taken as unsigned char
    // because tolower is not defined for negative values other than EOF.
    std::ranges::transform(name, name.begin(), [](unsigned char letter) { return char(std::tolower(letter)); });

    std::string cepName;
    CsmAddr application;
    // The status tells an unknown configuration from a known one whose end point cannot be
    // reached. An end point name has to be shorter than CEP_NAME, which leaves room for the
    // terminating zero.
    u8 status = CModMgrIc::GetInstance()->FindConfigName(name, cepName);
    if (status != SET_UP_DONE)
        logPrintf("\nHandleRqstSetupConfig: unknown name %s", name.c_str());
    else if (cepName.size() >= CEP_NAME || mailbox.ResolveCepByName(cepName.c_str(), application) != RV_OK)
        status = SET_UP_NO_CEP;
    if (status != SET_UP_DONE) {
        logPrintf("\nHandleRqstSetupConfig: no cep for %s", cepName.c_str());
        return status;
    }

    appendText(contents, name);
    // The count is written as 0 and raised for each port that is accepted, so it matches the names
    // that follow. A request for the five ports 2, 9, 3, 1, 4 has its first four read; 9 is out of
    // range and skipped, which leaves a count of 3 and the names for 2, 3 and 1.
    const std::size_t countAt = contents.size();
    contents.push_back(0);
    for (std::size_t left = std::min<std::size_t>(reader.take<u8>(), MOST_PORTS); left > 0; left--) {
        const u8 port = reader.take<u8>();
        if (port < 1 || port > PORTS)
            continue;
        appendText(contents, serialPortCep(port));
        ++contents[countAt];
    }
    const RetVal sent =
        send(application, ownAddress, CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE, APP_CREATE_SESSION, hapId, contents);
    // A create message that could not be sent is reported as SET_UP_FULL, whatever the cause.
    return sent == RV_OK ? SET_UP_DONE : SET_UP_FULL;
}

RetVal CfgMgr::HandleSetupConfigRply(CsmMsg& reply)
{
    const std::vector<u8> contents = contentsOf(reply);
    // The two bytes are the session and the status, as SendCreateSessionRplyMsg writes them. A
    // shorter reply is not passed on to the host agent.
    if (contents.size() < 2)
        return RV_FAILED;
    return SendSetupConfigRply(reply.GetSourceAddr(), contents[0], contents[1], reply.GetHapId());
}

RetVal CfgMgr::SendSetupConfigRply(const CsmAddr& origin, u8 session, u8 status, u32 hapId)
{
    CsmAddr host;
    if (mailbox.ResolveCepByName(HOST_CEP, host) != RV_OK) {
        logPrintf("\n-ERROR-:Could not resolve Host I/F MTA CEP\n");
        return RV_FAILED;
    }
    // The origin is the address of the application for a passed-on reply, and that of the
    // requester when the set-up failed in the manager.
    return send(host, origin, CsmMsg::CSM_MSG_TYPE_HOST_MTA_SERVICE, HOST_SESSION_REPLY, hapId,
                std::array<u8, 2>{session, status});
}

}  // namespace

int CfgMgrStart()
{
    const int task = taskSpawn("tCfgMgr", 110, 0, 20000, CfgMgrMain);
    if (task == ERROR)
        logPrintf("\n*****ERROR:taskspawn of CfgMgr failed\n");
    return task;
}
SHELL_COMMAND(CfgMgrStart);

// --- the record of the protocol modules ---------------------------------------------------------------------------

RetVal Config::SetInfo(CfgType itsType, const char* first, const char* second, const CsmAddr& itsAddr)
{
    type = itsType;
    std::snprintf(names[0], NAME, "%s", first);
    std::snprintf(names[1], NAME, "%s", second);
    addr = itsAddr;
    active = true;
    return RV_OK;
}

// Copies NAME bytes for each name whatever its length, so both buffers of the caller must hold
// that many. When the record is not active, the arguments are left unchanged.
RetVal Config::GetInfo(CfgType& itsType, char* first, char* second, CsmAddr& itsAddr) const
{
    if (!active)
        return RV_FAILED;
    itsType = type;
    std::memcpy(first, names[0], NAME);
    std::memcpy(second, names[1], NAME);
    itsAddr = addr;
    return RV_OK;
}
