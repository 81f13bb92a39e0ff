#include "com/remote/hap.h"

#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/logs/error_log.h"
#include "com/messages/dispatcher.h"
#include "com/remote/session.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

namespace {

enum Type : u8 { ADMINISTRATION = 1, CONFIGURATION = 2, SESSION_DATA = 64, PANEL_MESSAGES = 128 };

enum Code : u8 {
    RMT_TICKLE = 2,
    HAP_MSG_REJECT = 3,
    HAP_MSG_ACK = 4,
    RMT_MSG_RQST_SERVICE = 5,
    HST_MSG_RQST_SERVICE_RPLY = 6,
    HST_RQST_PROTOCOLS = 0x40,
    RMT_PROTOCOLS_RPLY = 0x41,
    HST_RQST_SESSION = 0x42,
    RMT_SESSION_RPLY = 0x43,
    HST_ACTIVATE_SESSION = 0x44,
    HST_TERMINATE_SESSION = 0x46,
    SESSION_ENDED = 0x47,
    DATA_OF_PANEL = 0xF0,
};

constexpr u32 ID_MASK = 0x7FFFFFFF;  // the highest bit tells who has sent the message

}  // namespace

static u8 rseTickDiag = 0;
static void SetRseTickDiag(u8 on) { rseTickDiag = on; }
SHELL_COMMAND(SetRseTickDiag);

static CHAPconv* instance = nullptr;

CHAPconv* CHAPconv::GetInstance()
{
    if (instance == nullptr)
        instance = new CHAPconv;
    return instance;
}

void CHAPconv::DeleteInstance() { delete std::exchange(instance, nullptr); }

CHAPconv::CHAPconv()
{
    constexpr int MOST_WAITING = 64;
    msgQCpRseID = msgQCreate(MOST_WAITING, ROOM, MSG_Q_FIFO);
    if (msgQCpRseID == nullptr)
        io::printf("\n bad luck to create the msg queue");
}

CHAPconv::~CHAPconv() { msgQDelete(std::exchange(msgQCpRseID, nullptr)); }

// --- sending -----------------------------------------------------------------------------------------------------

// What doesn't fit in the queue is lost; who waits for an answer gives up after a while.
bool CHAPconv::send(HapHeader header, std::span<const u8> parameters)
{
    std::array<u8, ROOM> message;
    Writer writer(message);
    header.size = static_cast<u16>(parameters.size());
    if (!writer.put(header) || !writer.putBytes(parameters))
        return false;
    if (traces(0x10))
        DebugPrint("CHAPconv::BuildHAP MsgID %d \n\r", static_cast<int>(header.id));
    if (msgQCpRseID == nullptr)
        return true;
    const auto bytes = writer.written();
    if (msgQSend(msgQCpRseID, bytes.data(), static_cast<unsigned>(bytes.size()), NO_WAIT, MSG_PRI_NORMAL) == OK)
        return true;
    io::printf("\n*****ERROR:RSE_CP SendMsg to Rse id %d, %d", static_cast<int>(header.id), errno);
    return false;
}

bool CHAPconv::SendSessionMessage(u8 session, std::span<const u8> data)
{
    if (!isGranted || data.size() > MOST_DATA)
        return false;
    send({.id = ++lastId & ID_MASK, .session = session, .type = SESSION_DATA, .code = DATA_OF_PANEL}, data);
    return true;
}

bool CHAPconv::SendMessage(u8 session, std::span<const u8> messages)
{
    if (!isGranted || messages.size() > MOST_DATA)
        return false;
    send({.id = ++lastId & ID_MASK, .session = session, .type = PANEL_MESSAGES}, messages);
    return true;
}

// --- requests ----------------------------------------------------------------------------------------------------

bool CHAPconv::ask(u8 code, u8 session, std::span<const u8> parameters, CRseSession& asker, int type)
{
    const u32 id = ++lastId & ID_MASK;
    auto place = std::ranges::find(requests, nullptr, &Request::asker);
    if (place == requests.end())  // the oldest answer will hardly come any more
        place = std::ranges::min_element(requests, {}, [id](const Request& one) { return (one.id - id) & ID_MASK; });
    *place = {id, &asker, type, code, session};
    const u8 inHeader = code == HST_RQST_SESSION ? u8{1} : session;
    return send({.id = id, .session = inHeader, .type = CONFIGURATION, .code = code}, parameters);
}

bool CHAPconv::GetPortProtocols(CRseSession& asker, int type)
{
    return isGranted && (ask(HST_RQST_PROTOCOLS, 1, {}, asker, type), true);
}

bool CHAPconv::RequestSession(std::string_view name, std::span<const u8> ports, unsigned application,
                              CRseSession& asker, int type)
{
    constexpr std::size_t LONGEST_NAME = 49, MOST_PORTS = 19;
    if (!isGranted || name.size() > LONGEST_NAME || ports.size() > MOST_PORTS)
        return false;
    const auto free = std::find_if(sessions.begin() + 1, sessions.end(),
                                   [](const Session& session) { return session.application == Session::FREE; });
    if (free == sessions.end()) {
        io::printf("\n\rCHAPconv::InsertReference - no free session id found"
                   "\nCHAPconv::StartSession\n Insert CdCo failed\n");
        return false;
    }
    *free = {application, std::string(name), {ports.begin(), ports.end()}};
    const auto session = static_cast<u8>(free - sessions.begin());

    std::array<u8, 1 + LONGEST_NAME + 1 + 1 + MOST_PORTS> parameters;
    Writer writer(parameters);
    writer.put(session);
    writer.putBytes({reinterpret_cast<const u8*>(name.data()), name.size()});
    writer.put(u8{0});
    writer.put(static_cast<u8>(ports.size()));
    writer.putBytes(ports);
    if (ask(HST_RQST_SESSION, session, writer.written(), asker, type))
        return true;
    GiveUp(asker, type);
    return false;
}

CHAPconv::Session* CHAPconv::find(u8 session)
{
    const bool isThere = session > 0 && session < sessions.size() && sessions[session].application != Session::FREE;
    return isThere ? &sessions[session] : nullptr;
}

bool CHAPconv::askAbout(u8 session, u8 code, const char* request, CRseSession& asker, int type)
{
    const bool isThere = find(session) != nullptr;
    if (isGranted && isThere)
        ask(code, session, {}, asker, type);
    else if (isGranted)
        io::printf("\nCHAPconv::%s\n there is no Session reference\n", request);
    return isGranted && isThere;
}

bool CHAPconv::ActivateSession(u8 session, CRseSession& asker, int type)
{
    return askAbout(session, HST_ACTIVATE_SESSION, "ActiveSession", asker, type);
}

bool CHAPconv::StopSession(u8 session, CRseSession& asker, int type)
{
    return askAbout(session, HST_TERMINATE_SESSION, "StopSession", asker, type);
}

// A session that was to begin doesn't, and one that was to end counts as ended.
void CHAPconv::GiveUp(const CRseSession& asker, int type)
{
    for (Request& request : requests)
        if (request.asker == &asker && request.type == type) {
            if (request.code == HST_RQST_SESSION || request.code == HST_TERMINATE_SESSION)
                sessions[request.session] = {};
            request = {};
        }
}

bool CHAPconv::SetSessionCallback(u8 session, CRseSession& receiver, int type)
{
    Session* const found = find(session);
    if (found == nullptr) {
        io::printf("\n\r CHAPconv::SetSessionCallback No session was found in the tabel (Session = %d)\n\r", session);
        return false;
    }
    found->receiver = &receiver;
    found->type = type;
    return true;
}

// --- receiving ---------------------------------------------------------------------------------------------------

bool CHAPconv::IsMsgWaiting() { return msgQRseCpID != nullptr && msgQNumMsgs(msgQRseCpID) > 0; }

bool CHAPconv::PollReceiveQueue()
{
    if (msgQRseCpID == nullptr)
        return false;
    const int waiting = msgQNumMsgs(msgQRseCpID);
    if (waiting == ERROR)
        io::printf("\n*****ERROR:CheckForNewHostMsg::msgQNumMsgs failed!");
    if (waiting <= 0)
        return false;

    std::array<u8, 1024> entry;
    const int length = msgQReceive(msgQRseCpID, entry.data(), entry.size(), NO_WAIT);
    if (length < 0) {
        io::printf("\n*****ERROR:RetreiveNextCpMsg");
        return true;
    }
    if (operationPhase < OP_SPAWN_AND_START_TASKS) {
        io::printf("@");
        return true;
    }
    Reader reader(std::span<const u8>(entry).first(static_cast<std::size_t>(length)));
    for (HapHeader header; reader.take(header);) {
        const bool isHeader = header.length == sizeof header;
        if (!isHeader || header.size > MOST_DATA || header.size > reader.rest().size()) {
            traceFrom(1, isHeader ? "\n CHAPconv :: ReceiveMessage msg crossed the total length"
                                  : "\n CHAPconv :: ReceiveMessage msg parsing error (header size check)");
            break;
        }
        handle(header, reader.takeBytes(header.size));
        if (!isCollected || header.isFollowed == 0)
            break;
    }
    return true;
}

void CHAPconv::handle(const HapHeader& header, std::span<const u8> parameters)
{
    switch (header.type) {
    case ADMINISTRATION:
    case CONFIGURATION:
        if (header.segment > 1) {
            segments[nextSegment] = {header.id & ID_MASK, header.segment, {parameters.begin(), parameters.end()}};
            nextSegment = (nextSegment + 1) % segments.size();
        } else {
            handleAdministration(header, parameters);
        }
        break;
    case SESSION_DATA:
        if (const Session* const session = find(header.session); session != nullptr && session->receiver != nullptr)
            session->receiver->Callback(session->type, header.session, parameters);
        break;
    case PANEL_MESSAGES:
        lastSession = header.session;
        CMsgDispatcher::GetInstance()->DispatchMsg(parameters, this);
        break;
    default:
        break;
    }
}

void CHAPconv::handleAdministration(const HapHeader& header, std::span<const u8> parameters)
{
    if (header.code == RMT_TICKLE)
        return handleTickle(header, parameters);
    if (header.code == RMT_MSG_RQST_SERVICE)
        return grantService(parameters);

    const bool isReply = header.code == RMT_PROTOCOLS_RPLY || header.code == RMT_SESSION_RPLY;
    if (!isReply && header.code != SESSION_ENDED && header.code != HAP_MSG_ACK && header.code != HAP_MSG_REJECT)
        return;
    const Request request = take(header.id);
    if (request.asker == nullptr)
        return;

    const bool isRefused = header.code == HAP_MSG_REJECT;
    const u8 session = isRefused ? u8{0} : isReply ? Reader(parameters).take<u8>() : header.session;
    const bool wantedSession = request.code == HST_RQST_SESSION, wantedEnd = request.code == HST_TERMINATE_SESSION;
    if (header.code == SESSION_ENDED || wantedEnd || (wantedSession && session == 0))
        sessions[request.session] = {};
    request.asker->Callback(request.type, session, collect(header, parameters));
}

CHAPconv::Request CHAPconv::take(u32 id)
{
    for (Request& request : requests)
        if (request.asker != nullptr && request.id == (id & ID_MASK))
            return std::exchange(request, {});
    if (traces(0x10))
        DebugPrint("CHAPconv::GetPosMsgID failed \n\r");
    return {};
}

// The first part of a long answer comes last, the others before it. If one is missing, the first must do.
std::vector<u8> CHAPconv::collect(const HapHeader& header, std::span<const u8> parameters)
{
    std::vector<u8> all(parameters.begin(), parameters.end());
    const auto isPart = [&](const Segment& segment) {
        return segment.number != 0 && segment.id == (header.id & ID_MASK);
    };
    const auto count = std::ranges::count_if(segments, isPart);
    for (int number = 2; number < count + 2; ++number) {
        const auto next = std::ranges::find_if(
            segments, [&](const Segment& segment) { return isPart(segment) && segment.number == number; });
        if (next == segments.end()) {
            traceFrom(1, "\n failed to put the message into the queue Hapconv::GetMskBlock");
            all.resize(parameters.size());
            break;
        }
        all.insert(all.end(), next->data.begin(), next->data.end());
    }
    for (Segment& segment : segments)
        if (isPart(segment))
            segment = {};
    return all;
}

// --- the life of the link ----------------------------------------------------------------------------------------

void CHAPconv::grantService(std::span<const u8> parameters)
{
    struct Reply {
        u8 service[8], reserved, host[8], isCollected;
    } reply{{}, 0, {'V', 'Q', '7', '0', 'H', 'o', 's', 't'}, 0};
    static_assert(sizeof reply == 18);
    for (std::size_t i = 0; i < std::min(parameters.size(), sizeof reply.service) && parameters[i] != 0; ++i)
        reply.service[i] = parameters[i];
    send({.id = lastId & ID_MASK, .type = ADMINISTRATION, .code = HST_MSG_RQST_SERVICE_RPLY},
         {reinterpret_cast<const u8*>(&reply), sizeof reply});
    isGranted = true;
    isCollected = parameters.size() > 8 && parameters[8] != 0;
}

// The second sign of life makes the remote services ready.
void CHAPconv::handleTickle(const HapHeader& header, std::span<const u8> parameters)
{
    constexpr int READY = 2;
    tickle.traceFrom(1, "HAPTickle :: SendAck => BuildHAP\n\r");
    send({.id = header.id & ID_MASK, .type = ADMINISTRATION, .code = HAP_MSG_ACK}, {});
    Reader reader(parameters);
    reader.take<u8>();
    if (const u32 ticks = reader.take<u32>(); !parameters.empty() && rseTickDiag != 0 && ticks != tickGet())
        io::printf("\ntick diff RSE %d HOST %d", static_cast<int>(ticks), static_cast<int>(tickGet()));
    if (tickles < READY && ++tickles == READY)
        CEventManager::GetInstance()->TriggerEvent(EV_REMOTE_SERVICES, 1);
}

bool CHAPconv::OnShowState()
{
    io::printf("------------------- %s - state -----------------------\n"
               "******************* m_ConvertStruct *****************\n"
               "session applic callback  cbtype   port         name\n",
               GetName());
    for (std::size_t i = 0; i < sessions.size(); ++i) {
        const Session& session = sessions[i];
        const auto port = [&](std::size_t place) {
            return place < session.ports.size() ? static_cast<int>(session.ports[place]) : 0;
        };
        io::printf("  %2d      %3d   %6p   %4x   %d,%d,%d,..  %s\n",
                   session.application == Session::FREE ? 1 : static_cast<int>(i),
                   static_cast<int>(session.application), static_cast<const void*>(session.receiver),
                   static_cast<unsigned>(session.type), static_cast<int>(session.ports.size()), port(0), port(1),
                   session.name.c_str());
    }
    return true;
}
