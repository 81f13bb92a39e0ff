/*
 * Runs a protocol application in a task of its own and links each session of the panel to one
 * object and its serial port. The constructor spawns the task, which registers the application's
 * end point in Init and then stays in EventLoop. Service messages open, activate, deactivate and
 * close sessions; data messages go to the object of the session they are addressed to, as host or
 * port data depending on their sender. Objects send back through SendMessageToHost and
 * SendMessageToPort, which take the addresses from the session table. An entry of that table is in
 * use exactly while its object is not null.
 */
#include "frameworkStep2/basic_application.h"

#include "frameworkStep2/configuration.h"
#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/serial_agent.h"
#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

namespace {

constexpr u32 MOST_DATA = 1023;
// The handlers of an object take the length as a u8, so 255 is the most that one call can carry.
constexpr std::size_t PIECE = 255;  // that an object takes at a time
constexpr const char* FILE_NAME = "frameworkStep2/basicIfc";

u32 debugMode = 0;

void SetBasicIfcDebug(u32 mode)
{
    io::printf("\n\r bit0 - msg to host ; bit1 - msg from host");
    debugMode = mode;
}
SHELL_COMMAND(SetBasicIfcDebug);

void dumpToHost(const CsmMsg* msg) { DumpCsmMsg(msg, nullptr, 0, "MessageToHost"); }
void dumpToPort(const CsmMsg* msg) { DumpCsmMsg(msg, nullptr, 0, "SendMtaMsg"); }

// The body of the spawned task. EventLoop does not return, so the message at the end is reached
// only when Init failed.
void BasicIfcMain(CBasicAppIfc* application)
{
    RseApp* const base = application;
    if (base->Init() == RV_OK)
        application->EventLoop();
    io::printf("\n*****ERROR:Could not initialize \n");
}

}  // namespace

RetVal CBasicAppObj::SetBasicAppIfc(CBasicAppIfc* itsOwner)
{
    if (!itsOwner)
        return RV_FAILED;
    owner = itsOwner;
    return RV_OK;
}

// The vector gets its size in the constructor and keeps it, so the Session pointers that find and
// openSession hand out stay valid. Closing a session empties its entry but does not remove it.
struct CBasicAppIfc::Sessions {
    Factory factory;
    std::string cep;
    CepType type;
    std::vector<Session> all;
    CsmAddr host{};
    int task = 0;
};

CBasicAppIfc::CBasicAppIfc(Factory factory, u8 sessionCount, const char* itsName, CepType type, const char* taskName)
    : own(new Sessions{factory, itsName, type, std::vector<Session>(sessionCount)})
{
    constexpr std::size_t LONGEST = 49;
    // A failure is only logged here, because SendMessageToHost looks the host up again while
    // own->host is still the default address.
    if (CsmResolveCepByName(HOST_CEP, own->host) != RV_OK)
        logPrintf("\n\rcan not get host address - file %s line %d", FILE_NAME, __LINE__);
    const bool hasName = taskName && std::strlen(taskName) <= LONGEST;
    // The table is complete before the task starts, since the new task reads it in Init. A missing
    // name, or one of more than 49 characters, is replaced by tBasicApp.
    own->task = taskSpawn(hasName ? taskName : "tBasicApp", GetTaskPrioNormal(), 0, 10000, BasicIfcMain, this);
    if (own->task == ERROR)
        logPrintf("\n*****ERROR:taskspawn of XBARAPP app failed\n");
}

CBasicAppIfc::~CBasicAppIfc()
{
    // The task goes first because it works on the table that is deleted next. The comparison
    // leaves out ERROR, which a failed taskSpawn left behind.
    if (own->task > 0)
        taskDelete(own->task);
    delete own;
}

RetVal CBasicAppIfc::Init()
{
    RetVal result = mailbox.Activate();
    if (result != RV_OK) {
        logPrintf("\n*****ERROR:XBARAPP:Could not register the MSN");
        return result;
    }
    result = mailbox.RegisterCep(own->cep.c_str(), ownAddress, own->type, CepProtocol{}, 0);
    if (result != RV_OK)
        logPrintf("\n*****ERROR:XBARAPP:Could not register the CEP");
    return result;
}

void CBasicAppIfc::EventLoop()
{
    for (;;) {
        CsmMsg* const msg = mailbox.TakeMsgWithin(WAIT_FOREVER);
        DumpCsmMsg(msg, FILE_NAME, __LINE__, "ProcessMsg");
        // Handlers must not release the message: it is released once at the end of each round,
        // also when its type is ignored. This is why HandleServiceMsg is overridden here to
        // dispatch only.
        switch (msg->GetType()) {
        case CsmMsg::CSM_MSG_TYPE_BINARY_DATA:
        case CsmMsg::CSM_MSG_TYPE_ASCII_DATA:
            HandleDataMsg(msg);
            break;
        case CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE:
            HandleServiceMsg(msg);
            break;
        default:
            break;
        }
        msg->Release();
    }
}

CBasicAppIfc::Session* CBasicAppIfc::find(const CsmAddr& address) const
{
    // Free entries are skipped, as they all hold the same default address and stand for no
    // session.
    for (Session& session : own->all)
        if (session.object && session.address == address)
            return &session;
    return nullptr;
}

const CBasicAppIfc::Session* CBasicAppIfc::find(const CBasicAppObj* object) const
{
    // Free entries have a null object, so a search for null would hit one of them. The check of
    // the object turns that into "no session".
    const auto found = std::ranges::find(own->all, object, &Session::object);
    return object && found != own->all.end() ? &*found : nullptr;
}

// --- sessions -----------------------------------------------------------------------------------------------------

RetVal CBasicAppIfc::HandleServiceMsg(CsmMsg* msg) { return msg ? dispatch(msg) : RV_BAD_PARAM; }

RetVal CBasicAppIfc::HandleCreateSessionMsg(CsmMsg* msg)
{
    constexpr int OPENING_TICKS = 5;  // until the host agent knows the session
    if (!msg)
        return RV_BAD_PARAM;
    const SessionRequest request(*msg);
    Session* opened = nullptr;
    const u8 status = openSession(request, opened);
    // On success the host agent is asked to open the session first, and the requester hears of it
    // after the pause. On failure, opened is set only if an entry was taken, and that entry has to
    // be given back.
    if (status == SET_UP_DONE) {
        SendOpenHostSessionMsg(opened->address, request.session, HOST_SESSION_DATA, msg->GetHapId());
        taskDelay(OPENING_TICKS);
    } else if (opened) {
        closeSession(*opened);
    }
    return SendCreateSessionRplyMsg(msg->GetSourceAddr(), ownAddress, request.session, status, msg->GetHapId());
}

// A session that the panel asks for again has ended for it.
u8 CBasicAppIfc::openSession(const SessionRequest& request, Session*& opened)
{
    for (Session& session : own->all)
        if (session.object && session.number == request.session)
            closeSession(session);
    // Searched after the closing above, so a session that is asked for again finds an entry even
    // if the table was full.
    const auto free = std::ranges::find(own->all, nullptr, &Session::object);
    if (free == own->all.end())
        return SET_UP_FULL;
    Session session;
    session.number = request.session;
    // The index of the entry keeps the names apart: an application named /app/example gets
    // /app/example/sess0 for its first entry and /app/example/sess1 for the second.
    const std::string cep = own->cep + "/sess" + std::to_string(free - own->all.begin());
    if (mailbox.RegisterCep(cep.c_str(), session.address, own->type, CepProtocol{}, 0) != RV_OK)
        return SET_UP_FULL;
    session.object = own->factory();
    // The entry in the table is still untouched at this point, so the end point is all that has to
    // be undone.
    if (!session.object) {
        mailbox.UnregisterCep(cep.c_str(), session.address);
        return SET_UP_FULL;
    }
    session.object->SetBasicAppIfc(this);
    *free = session;
    // From here on the entry is in use. If a port fails to resolve below, the caller sees that
    // opened is set and closes the session.
    opened = &*free;
    for (const std::string& port : request.ports) {
        CsmAddr address;
        if (mailbox.ResolveCepByName(port.c_str(), address) != RV_OK)
            return SET_UP_NO_BASIC_PORT;
        constexpr auto SERVICE = CsmMsg::CSM_MSG_TYPE_SERIAL_MTA_SERVICE;
        std::vector<u8> driver;
        appendText(driver, opened->object->GetDriverName());
        opened->port = address;
        send(address, opened->address, SERVICE, PORT_SUBSCRIBE, {});
        send(address, opened->address, SERVICE, PORT_PLUG_IN, driver);
    }
    return SET_UP_DONE;
}

void CBasicAppIfc::closeSession(Session& session)
{
    // The entry is emptied first and the rest works on a copy, so the table no longer points to
    // the object when Terminate lets it release itself. An object that still calls
    // SendMessageToHost from Terminate is not found and gets RV_FAILED.
    const Session closed = std::exchange(session, {});
    // A default address means that no port was resolved for the session, so there is nothing to
    // unplug.
    if (closed.port != CsmAddr()) {
        constexpr auto SERVICE = CsmMsg::CSM_MSG_TYPE_SERIAL_MTA_SERVICE;
        send(closed.port, closed.address, SERVICE, PORT_PLUG_IN, std::array<u8, 1>{});
        send(closed.port, closed.address, SERVICE, PORT_UNSUBSCRIBE, {});
    }
    unregister(closed.address);
    closed.object->Terminate();
}

RetVal CBasicAppIfc::HandleActivateSessionMsg(CsmMsg* msg)
{
    // The destination address selects the session. A message for an address without an open
    // session gets no answer, though the result is RV_OK.
    if (const Session* const session = find(msg->GetDestAddr())) {
        session->object->Activate();
        session->object->SetNew();
        answer(*msg, HOST_ACTIVATE_REPLY);
    }
    return RV_OK;
}

RetVal CBasicAppIfc::HandleDeactivateSessionMsg(CsmMsg* msg)
{
    if (const Session* const session = find(msg->GetDestAddr())) {
        session->object->Deactivate();
        answer(*msg, HOST_DEACTIVATE_REPLY);
    }
    return RV_OK;
}

RetVal CBasicAppIfc::HandleTerminateSessionMsg(CsmMsg* msg)
{
    if (Session* const session = find(msg->GetDestAddr())) {
        // Answered before closing, because closeSession unregisters the address that the answer is
        // sent from.
        answer(*msg, HOST_TERMINATE_REPLY);
        closeSession(*session);
    }
    return RV_OK;
}

// --- data ---------------------------------------------------------------------------------------------------------

RetVal CBasicAppIfc::HandleDataMsg(CsmMsg* msg)
{
    const CsmAddr address = msg->GetDestAddr();
    if (!find(address) || msg->GetContentsLen() > MOST_DATA) {
        logPrintf("\n\runknown destination addr %4X file %s line %d\nknown addr: ", address.GetAddr(), FILE_NAME,
                  __LINE__);
        for (const Session& session : own->all)
            logPrintf("%4X", session.address.GetAddr());
        return RV_FAILED;
    }
    std::vector<u8> contents = contentsOf(*msg);
    // Contents of 600 bytes reach the object as 255, 255 and 90. The session is looked up again
    // for each piece, so the remaining pieces are dropped if it has gone in the meantime.
    for (std::size_t at = 0; at < contents.size(); at += PIECE) {
        const Session* const session = find(address);
        if (!session)
            break;
        const u8 length = u8(std::min(PIECE, contents.size() - at));
        // The source address alone decides: what does not come from the known host address counts
        // as port data.
        if (msg->GetSourceAddr() == own->host)
            session->object->HandleHostData(contents.data() + at, length);
        else
            session->object->HandlePortData(contents.data() + at, length);
    }
    return RV_OK;
}

RetVal CBasicAppIfc::SendMessageToHost(CBasicAppObj* object, const u8* data, u8 length)
{
    // A null object stands for the application itself and sends from ownAddress; an object that is
    // not null must belong to an open session.
    const Session* const session = find(object);
    if (object && !session) {
        logPrintf("\n\rcan not find instance - file %s line %d", FILE_NAME, __LINE__);
        return RV_FAILED;
    }
    if (own->host == CsmAddr() && mailbox.ResolveCepByName(HOST_CEP, own->host) != RV_OK) {
        logPrintf("\n\rcan not get host address - file %s line %d", FILE_NAME, __LINE__);
        return RV_FAILED;
    }
    return sendData(own->host, object ? session->address : ownAddress, {data, length});
}

RetVal CBasicAppIfc::SendMessageToPort(CBasicAppObj* object, const u8* data, u8 length)
{
    const Session* const session = find(object);
    // Unlike the way to the host, a null object is refused here, since the port belongs to a
    // session.
    if (!session) {
        logPrintf("\n\rcan not find instance - file %s line %d", FILE_NAME, __LINE__);
        return RV_FAILED;
    }
    return sendData(session->port, session->address, {data, length});
}

RetVal CBasicAppIfc::sendData(const CsmAddr& to, const CsmAddr& from, std::span<const u8> data)
{
    const RetVal result = send(to, from, CsmMsg::CSM_MSG_TYPE_BINARY_DATA, 0, data, 0,
                               (debugMode & 1) == 0 ? nullptr
                               : to == own->host    ? dumpToHost
                                                    : dumpToPort);
    // The log tells a missing message from a failed send, but callers get RV_FAILED for both.
    if (result != RV_OK)
        logPrintf(result == RV_NO_MSG ? "\n\rcan not get blank message - file %s line %d"
                                      : "\n\rSendMsg failed - file %s line %d",
                  FILE_NAME, __LINE__);
    return result == RV_OK ? RV_OK : RV_FAILED;
}
