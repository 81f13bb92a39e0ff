#include "frameworkStep2/mpk/application.h"

#include "frameworkStep2/configuration.h"
#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <deque>
#include <functional>

namespace {

constexpr int MESSAGE_TICKS = 4;           // that each message takes at least, so that the bus has its turn,
constexpr std::size_t MOST_WAITING = 250;  // unless so many wait that the devices would show the past for too long
constexpr std::size_t PIECE = 255;
constexpr const char* FILE_NAME = "frameworkStep2/mpk/mpkifc";

u32 debugMode = 0;

void SetMpkIfcDebug(u32 mode)
{
    io::printf("\n\r bit0 - msg to host ; bit1 - msg from host");
    debugMode = mode;
}
SHELL_COMMAND(SetMpkIfcDebug);

void dumpToHost(const CsmMsg* msg) { DumpCsmMsg(msg, nullptr, 0, "MessageToHost"); }

void MpkIfcMain(CMpkAppIfc* application)
{
    RseApp* const base = application;
    if (base->Init() == RV_OK)
        application->EventLoop();
    io::printf("\n*****ERROR:Could not initialize \n");
}

// End points with the same third part of their name serve the same devices.
std::string_view thirdPart(std::string_view name)
{
    for (int part = 0; part < 3; part++)
        name = name.substr(std::min(name.find('/'), name.size() - 1) + 1);
    return name.substr(0, name.find('/'));
}

}  // namespace

struct CMpkAppIfc::State {
    CMpkAppObj* object;
    std::vector<Session> sessions;
    std::vector<Cep> ceps;
    CsmAddr host{};
    int task = 0;
    std::deque<std::function<void()>> waiting{};  // what messages ask for
};

CMpkAppIfc::CMpkAppIfc(CMpkAppObj* object, u8 sessionCount, const char* cepName, CepType type)
    : CMpkAppIfc(object, sessionCount, 1)
{
    SetBasicCep(0, cepName, type);
}

CMpkAppIfc::CMpkAppIfc(CMpkAppObj* object, u8 sessionCount, u8 cepCount)
    : own(new State{object, std::vector<Session>(sessionCount), std::vector<Cep>(cepCount)})
{
    static int instances = 0;
    if (CsmResolveCepByName(HOST_CEP, own->host) != RV_OK)
        logPrintf("\n\rcan not get host address - file %s line %d", FILE_NAME, __LINE__);
    if (mailbox.Activate() != RV_OK)
        logPrintf("\nCMpkAppIfc::CMpkAppIfc - could not register the MSN");
    const std::string taskName = "tMpkApp" + std::to_string(instances++);
    own->task = taskSpawn(taskName.c_str(), GetTaskPrioNormal() + 5, 0, 10000, MpkIfcMain, this);
    if (own->task == ERROR)
        logPrintf("\n*****ERROR:taskspawn of MPKAPP app failed\n");
}

CMpkAppIfc::~CMpkAppIfc()
{
    if (own->task > 0)
        taskDelete(own->task);
    delete own;
}

RetVal CMpkAppIfc::SetBasicCep(u8 index, const char* cepName, CepType type)
{
    if (index >= own->ceps.size())
        return RV_OK;
    Cep& cep = own->ceps[index];
    cep.name = cepName;
    cep.type = type;
    if (mailbox.RegisterCep(cepName, cep.address, type, CepProtocol{}, 0) == RV_OK)
        return RV_OK;
    logPrintf("\nCMpkAppIfc::SetCep - register Cep not successful");
    return RV_FAILED;
}

// The kernel has few messages for all, so data that wait for the slow bus give theirs back at once.
void CMpkAppIfc::EventLoop()
{
    auto& waiting = own->waiting;
    for (s64 turn = ticksUp();;) {
        const bool isLate = waiting.size() > MOST_WAITING;
        const int pause = waiting.empty() ? WAIT_FOREVER : isLate ? 0 : int(std::max<s64>(turn - ticksUp(), 0));
        if (CsmMsg* const msg = mailbox.TakeMsgWithin(pause)) {
            DumpCsmMsg(msg, FILE_NAME, __LINE__, "ProcessMsg");
            if (msg->GetType() == CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE) {
                waiting.push_back([this, msg] {
                    HandleServiceMsg(msg);
                    msg->Release();
                });
                continue;
            }
            if (msg->GetType() <= CsmMsg::CSM_MSG_TYPE_ASCII_DATA)
                waiting.push_back([this, to = msg->GetDestAddr(), data = contentsOf(*msg)] { HandleData(to, data); });
            msg->Release();
            continue;
        }
        const auto handle = std::move(waiting.front());
        waiting.pop_front();
        handle();
        turn = ticksUp() + MESSAGE_TICKS;
    }
}

CMpkAppIfc::Session* CMpkAppIfc::find(const CsmAddr& address) const
{
    for (Session& session : own->sessions)
        if (session.object && session.address == address)
            return &session;
    return nullptr;
}

// --- sessions -----------------------------------------------------------------------------------------------------

RetVal CMpkAppIfc::HandleServiceMsg(CsmMsg* msg) { return msg ? dispatch(msg) : RV_BAD_PARAM; }

RetVal CMpkAppIfc::HandleCreateSessionMsg(CsmMsg* msg)
{
    constexpr int OPENING_TICKS = 5;  // until the host agent knows the session
    if (!msg)
        return RV_BAD_PARAM;
    const SessionRequest request(*msg);
    Session* opened = nullptr;
    const bool isOpen = openSession(msg->GetDestAddr(), request.session, opened);
    if (isOpen) {
        SendOpenHostSessionMsg(opened->address, request.session, HOST_SESSION_DATA, msg->GetHapId());
        taskDelay(OPENING_TICKS);
    }
    return SendCreateSessionRplyMsg(msg->GetSourceAddr(), msg->GetDestAddr(), request.session,
                                    isOpen ? SET_UP_DONE : SET_UP_FULL, msg->GetHapId());
}

// A session that the panel asks for again has ended for it.
bool CMpkAppIfc::openSession(const CsmAddr& asked, u8 number, Session*& opened)
{
    for (Session& session : own->sessions)
        if (session.object && session.number == number)
            closeSession(session);
    const auto free = std::ranges::find(own->sessions, nullptr, &Session::object);
    const auto cep = std::ranges::find(own->ceps, asked, &Cep::address);
    if (free == own->sessions.end() || cep == own->ceps.end())
        return false;
    Session session;
    session.number = number;
    session.cep = u8(cep - own->ceps.begin());
    const std::string sessionCep = cep->name + "/sess" + std::to_string(free - own->sessions.begin());
    if (mailbox.RegisterCep(sessionCep.c_str(), session.address, cep->type, CepProtocol{}, 0) != RV_OK)
        return false;
    session.object = own->object->GetInstance();
    if (!session.object) {
        mailbox.UnregisterCep(sessionCep.c_str(), session.address);
        return false;
    }
    *free = session;
    opened = &*free;
    return true;
}

void CMpkAppIfc::closeSession(Session& session)
{
    const Session closed = std::exchange(session, {});
    unregister(closed.address);
    closed.object->Terminate();
}

RetVal CMpkAppIfc::HandleActivateSessionMsg(CsmMsg* msg)
{
    if (const Session* const session = find(msg->GetDestAddr())) {
        session->object->Activate();
        answer(*msg, HOST_ACTIVATE_REPLY);
    }
    return RV_OK;
}

RetVal CMpkAppIfc::HandleDeactivateSessionMsg(CsmMsg* msg)
{
    if (const Session* const session = find(msg->GetDestAddr())) {
        session->object->Deactivate();
        answer(*msg, HOST_DEACTIVATE_REPLY);
    }
    return RV_OK;
}

RetVal CMpkAppIfc::HandleTerminateSessionMsg(CsmMsg* msg)
{
    if (Session* const session = find(msg->GetDestAddr())) {
        closeSession(*session);
        answer(*msg, HOST_TERMINATE_REPLY);
    }
    return RV_OK;
}

// --- data ---------------------------------------------------------------------------------------------------------

void CMpkAppIfc::HandleData(const CsmAddr& address, std::vector<u8> contents)
{
    const Session* session = find(address);
    if (!session) {
        logPrintf("\n\runknown destination addr %4X file %s line %d\nknown addr: ", address.GetAddr(), FILE_NAME,
                  __LINE__);
        for (const Session& other : own->sessions)
            logPrintf("%4X", other.address.GetAddr());
        return;
    }
    const std::string_view wanted = thirdPart(own->ceps[session->cep].name);
    for (u8 index = 0; index < own->ceps.size(); index++) {
        if (own->ceps[index].name.empty() || thirdPart(own->ceps[index].name) != wanted)
            continue;
        if (debugMode & 0xF0) {
            logPrintf("\n\rmessage to application %p cepId: %d len: %d msg:", static_cast<void*>(session->object),
                      index, int(contents.size()));
            logBytes(" %X", std::span(contents).first(std::min<std::size_t>(contents.size(), 3)));
        }
        for (std::size_t at = 0; at < contents.size() && (session = find(address)); at += PIECE)
            session->object->HandleSessionData(index, contents.data() + at, u8(std::min(PIECE, contents.size() - at)));
    }
}

RetVal CMpkAppIfc::MessageToHost(CsmMsg::MsgType type, CMpkAppObj* object, u8 index, const u8* data, u8 length)
{
    const auto session = std::ranges::find(own->sessions, object, &Session::object);
    if (object && session == own->sessions.end()) {
        logPrintf("\n\rcan not find instance - file %s line %d", FILE_NAME, __LINE__);
        return RV_FAILED;
    }
    if (own->host == CsmAddr() && mailbox.ResolveCepByName(HOST_CEP, own->host) != RV_OK) {
        logPrintf("\n\rcan not get host address - file %s line %d", FILE_NAME, __LINE__);
        return RV_FAILED;
    }
    const CsmAddr from = object ? session->address : index < own->ceps.size() ? own->ceps[index].address : CsmAddr();
    const RetVal result = send(own->host, from, type, 0, {data, length}, 0, debugMode & 1 ? dumpToHost : nullptr);
    if (result != RV_OK)
        logPrintf(result == RV_NO_MSG ? "\n\rcan not get blank message - file %s line %d"
                                      : "\n\rSendMsg failed - file %s line %d",
                  FILE_NAME, __LINE__);
    return result == RV_OK ? RV_OK : RV_FAILED;
}
