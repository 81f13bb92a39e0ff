#include "com/remote/session.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/scheduler.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/devices/device_port.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/warning_dialog.h"
#include "com/network/addresses.h"
#include "com/remote/hap.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cctype>

static std::vector<CRseSession*> all;
static const CRseSession* starting = nullptr;  // the one that the others wait for

static u8 rsesessDebug = 0;
static constexpr u8 LISTS_SESSIONS = 0x80;  // after each start, besides the level
static void RseSessDebug(u8 level) { rsesessDebug = level; }
SHELL_COMMAND(RseSessDebug);

static constexpr int ONLY_TYPE = 0;  // of the sessions that a device may have

enum TraceAbove : u8 { PROGRESS = 0, CALLBACKS = 1, LISTS = 3, CONFLICTS = 5, REFUSALS = 7, WAITING = 15 };

template <class... Values>
static void trace(TraceAbove level, const char* format, Values... values)
{
    if ((rsesessDebug & ~LISTS_SESSIONS) > level)
        io::printf(format, values...);  // NOLINT: each call gives its own text
}

// --- the objects -------------------------------------------------------------------------------------------------

static JobHandle watcher = 0;

CRseSession::CRseSession(const KeywordTable& rows, const Protocol& newProtocol)
    : CVideoObject(rows), protocol(newProtocol)
{
}

CRseSession::~CRseSession()
{
    std::erase(all, this);
    if (starting == this)
        starting = nullptr;
    if (all.empty())
        watcher = 0;  // the scheduler ends before the objects
}

bool CRseSession::Init(TCmdDestObj newAddress)
{
    constexpr u32 PERIOD = 320;
    const bool result = CVideoObject::Init(newAddress);
    all.push_back(this);
    CHAPconv::GetInstance();
    CEventManager::GetInstance()->CallByEvent(EV_REMOTE_SERVICES, {this, &CRseSession::serviceReady});
    if (watcher == 0)
        CTickScheduler::GetInstance()->RunBlink(PERIOD, &watcher, CTickScheduler::AFTER_PERIOD, &CRseSession::watch);
    return result;
}

// Objects that mirror devices of the mainframe have no session here.
void CRseSession::serviceReady(Arg isThere, Arg, Arg)
{
    isServed = isThere != 0 && isOfPanel();
    trace(PROGRESS, "\n%s - RSE ready", GetName());
    start();
    if (listRequester != 0)
        askForProtocols();  // who asked before has an empty list
}

static std::string withoutSlashes(std::string text)
{
    std::erase(text, '/');
    return text;
}

std::string CRseSession::GetMenuType() const { return protocol.directory; }

bool CRseSession::isNone(std::string_view name) { return equalIgnoringCase(name.substr(0, 4), "none"); }

bool CRseSession::VerifyProtocolName(std::string_view name)
{
    return !name.empty() && name.size() <= 30 && !isNone(name) &&
           std::ranges::all_of(name, [](char letter) { return letter >= 0x20 && letter <= 0x7A; });
}

std::string CRseSession::fullName() const
{
    std::string name = protocol.directory + std::string(protocolName());
    std::ranges::transform(name, name.begin(), [](unsigned char letter) { return std::tolower(letter); });
    return name;
}

static bool isServable(u8 port) { return port == CRseSession::RS232_PORT || port == CRseSession::RS422_PORT; }

bool CRseSession::canStart() const { return isServable(port()) && VerifyProtocolName(protocolName()); }

void CRseSession::tellStatus(int changedPort) const
{
    CEventManager::GetInstance()->TriggerEvent(EV_SESSION_STATUS, changedPort);
}

static u32 requesterOf(const CVideoObjectMsg& msg)
{
    return msg.sender != 0 ? msg.sender : CIPAddress::GetInstance()->MyAddress();
}

void CRseSession::warn(const std::string& text) const
{
    if (requester == 0)
        return;
    CWarningDialog dialog;
    dialog.New(0, "WARNING !", "Port Protocol", text);
    dialog.Execute(requester);
}

// --- settings ----------------------------------------------------------------------------------------------------

// While the operator is asked for the port, all stays as it was.
void CRseSession::setPort(CVideoObjectMsg& msg, const Keyword& row)
{
    const Number before = value(row.field);
    Reader data(msg.data);
    apply(row, msg, data);
    if (port() == 0)
        StopSession();
    else if (!StartSession(msg))
        store(row.field, 0, before);
}

enum : u8 { PROTOCOL_NAME, PROTOCOL_LIST };  // what a message with the protocol is about

template <class... Values>
void CRseSession::traceProtocol(const char* format, Values... values) const
{
    constexpr u32 PROTOCOLS = 0x8000;
    if (address.cd == CD_AUX_PANEL ? traces(TRACE_STEPS) : tracesFlood(PROTOCOLS, 1))
        DebugPrint(format, values...);  // NOLINT: each call gives its own text
}

void CRseSession::setProtocol(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    const u8 about = data.take<u8>();
    if (about == PROTOCOL_LIST && msg.argumentClass == AC_ANSWER)
        keepProtocols(data.rest());
    if (about != PROTOCOL_NAME)
        return;
    data.take<u8>();
    const std::string_view name = data.takeText();
    const auto field = bytes(row.special.at);
    if (isOfPanel())
        traceProtocol("\n\r%s: set protocol %s", protocol.device, std::string(name).c_str());
    if (!isOfPanel()) {
        storeText(field, name);
    } else if (endsSession(name)) {
        storeText(field, name);
        StopSession();
    } else if (VerifyProtocolName(name)) {
        const std::string before(textIn(field));
        storeText(field, name);
        if (!StartSession(msg))
            storeText(field, before);
    } else {
        io::printf("%s: wrong type setting %x %.*s ", protocol.device, static_cast<unsigned>(name.size()),
                   static_cast<int>(name.size()), name.data());
    }
}

void CRseSession::answerMarked(CVideoObjectMsg& msg, const Keyword& row)
{
    CVideoObjectMsg marked = msg;
    for (const u8 kw : row.special.alsoMarks)
        for (const auto& data : kw != 0 && msg.actuates() ? answers(kw) : std::vector<std::vector<u8>>()) {
            marked.kw = kw;
            answer(marked, data);
        }
}

void CRseSession::answerProtocol(CVideoObjectMsg& msg, const Keyword& row)
{
    if (!isOfPanel()) {
        std::vector<u8> list{PROTOCOL_LIST};
        putTexts(list, protocols());
        answer(msg, list);
    } else if (!msg.data.empty() && msg.data[0] == PROTOCOL_LIST) {
        traceProtocol("\n\r%s: get protocols", address.cd == CD_SATELLITE_PANEL ? "XBAR" : protocol.device);
        return GetPortProtocols(msg);
    }
    constexpr std::size_t LONGEST = 32;  // of the text with its length
    std::array<u8, 2 + LONGEST> data;
    Writer writer(data);
    writer.put(PROTOCOL_NAME);
    writer.put(u8{1});
    writer.putText(textIn(bytes(row.special.at)));
    traceProtocol("\ntype param to SP: ");
    for (const u8 byte : writer.written())
        traceProtocol("%2X ", byte);
    answer(msg, writer.written());
}

// --- start -------------------------------------------------------------------------------------------------------

static constexpr u32 ANSWER_TICKS = 1500, LIST_TICKS = 1000;

bool CRseSession::StartSession(const CVideoObjectMsg& msg)
{
    requester = requesterOf(msg);
    command.assign(msg.whole.begin(), msg.whole.end());
    isOperators = true;
    isAsking = false;
    start();
    return !isAsking;
}

// The port must be free before a running session ends: while the operator is asked, all stays as it was.
void CRseSession::start()
{
    if (!isServed) {
        if (isOperators && isOfPanel() && canStart())
            makeWay();
        return;
    }
    startsLater = false;
    if (!VerifyProtocolName(protocolName())) {
        trace(REFUSALS, "\n\r %s %d no valid type to start session", GetName(), port());
    } else if (canStart() && !makeWay()) {
        startStatus = ASKED;
    } else if (starting != nullptr && starting != this && canStart()) {
        trace(PROGRESS, "\n %s %d try to start session - semaphore timeout", GetName(), port());
        startStatus = ASKED;
        startsLater = true;
    } else if (stage != IDLE) {
        startStatus = ASKED;
        startsAgain = true;
        stop();
    } else if (!canStart()) {
        trace(REFUSALS, "\n\r %s %d no valid port or type to start session", GetName(), port());
    } else {
        startStatus = ASKED;
        request();
    }
    tellStatus(port());
    if ((rsesessDebug & LISTS_SESSIONS) != 0)
        ShowAll(false);
}

void CRseSession::request()
{
    const u8 ports[] = {port()};
    const unsigned application = CDataBase::GetInstance()->GetApplication(address);
    stage = REQUESTED;
    starting = this;
    hasStarted = true;
    isAborted = isOperators = false;
    deadline = ticksUp() + ANSWER_TICKS;
    if (CHAPconv::GetInstance()->RequestSession(fullName(), ports, application, *this, REQUEST))
        return checkLine();
    io::printf("\n\rerror during session start process");
    stage = IDLE;
    startStatus = FAILED;
    starting = nullptr;
}

// --- ports that others use -----------------------------------------------------------------------------------------

// Before the services are there, nobody has a port yet: who will start has it.
bool CRseSession::isInTheWayOf(const CRseSession& other) const
{
    const bool isShared = protocol.sharesPort && other.protocol.sharesPort && protocol.line == other.protocol.line,
               hasPort = other.isServed ? stage != IDLE : isOfPanel() && canStart();
    return this != &other && hasPort && port() == other.port() && !isShared;
}

// Who comes later gets the port. An operator is asked first; while a dialog is shown, the message is his answer, for one
// of the devices that share the port.
bool CRseSession::makeWay()
{
    for (CRseSession* const user : all)
        if (user->isInTheWayOf(*this)) {
            if (isOperators && (startsLater || !CWarningDialog::IsDialogOn())) {
                startsLater = false;
                askForPort(*user);
                return false;
            }
            user->losePort();
            startsLater = true;
        }
    if (startsLater)
        trace(CONFLICTS, "\n\r %d %s session start delayed (waiting) name:%s application:%d port:%d", tickGet(),
              GetName(), fullName().c_str(), GetApplication(), port());
    return !startsLater;
}

void CRseSession::askForPort(const CRseSession& user)
{
    const std::string text = "The protocol '" + std::string(user.protocolName()) + "' (" + user.GetMenuType() +
                             ") is running on the requested port " + std::to_string(user.port()) +
                             " . Pressing 'Confirm' terminates this protocol !";
    isAsking = true;
    CWarningDialog dialog;
    dialog.New(1, "USER REQUEST", "Port Conflict", text);
    dialog.AddChoice("Confirm", "confirm protocol change", command, CWarningDialog::WITH_CANCEL);
    dialog.Execute(requester);
}

void CRseSession::losePort()
{
    trace(CONFLICTS, "\n %s session abort", GetName());
    store(row(protocol.portKeyword)->field, 0, 0);
    feedbackBits.Set(protocol.portKeyword);
    markToShow(protocol.portKeyword);
    AnnounceEnvSettings();
    isAborted = true;
    startsLater = startsAgain = false;
    stop();
}

// The session starts all the same.
void CRseSession::checkLine() const
{
    const Line line = port() == RS232_PORT ? RS232 : RS422;
    if (protocol.line == ANY_LINE || protocol.line == line)
        return;
    const std::string type =
        "A '" + withoutSlashes(protocol.directory) + "' type with the protocol '" + std::string(protocolName()) + "'";
    warn(type + (protocol.line == RS232 ? " (RS232) is started on a RS422/485 port !"
                                        : " (RS422/485) is started on a RS232 port !"));
}

// --- stop --------------------------------------------------------------------------------------------------------

void CRseSession::StopSession()
{
    startsLater = startsAgain = false;
    stop();
}

void CRseSession::stop()
{
    if (!isServed || stage == IDLE)
        return;
    if (waitsForAnswer()) {
        // Also when it is a stop that waits. Engineers know it by these words.
        trace(PROGRESS, "\n\r %d %s %d session start delayed ", tickGet(), GetName(), session);
        stopsLater = stage != STOPPING;
        return;
    }
    stage = STOPPING;
    stopsLater = false;
    deadline = ticksUp() + ANSWER_TICKS;
    tellStatus(port());
    CHAPconv::GetInstance()->StopSession(session, *this, STOP);
    trace(PROGRESS, "\n\r%d %s session %d stop", tickGet(), GetName(), session);
}

bool CRseSession::KillSession(u8 port)
{
    bool wasThere = false;
    for (CRseSession* const one : all)
        if (isServable(port) && one->stage != IDLE && one->port() == port) {
            one->losePort();
            wasThere = true;
        }
    return wasThere;
}

// --- answers -----------------------------------------------------------------------------------------------------

void CRseSession::Callback(int type, u8 newSession, std::span<const u8> data)
{
    takeAnswer(type, newSession, data);
    semGive(semBSignalMenu);  // which hears of messages alone otherwise
}

void CRseSession::takeAnswer(int type, u8 newSession, std::span<const u8> data)
{
    trace(CALLBACKS, "\n%s callback %x session %d", GetName(), type, newSession);
    switch (type) {
    case DATA:
        return SessionMsgCallback(data);
    case LIST:
        isListAsked = false;
        return answerList(data);
    case REQUEST:
        completeRequest(newSession, data);
        break;
    case ACTIVATE:
        completeActivation();
        break;
    case STOP:
        completeStop(newSession);
        break;
    default:
        io::printf("\n\r%s %s invalid cbType %4X", GetName(), __FILE_NAME__, type);
        return;
    }
    if (stopsLater && !waitsForAnswer())
        stop();
    startWaiting();
    tellStatus(type == STOP ? 0 : port());
}

// An answer without data is none: the time is over.
void CRseSession::completeRequest(u8 newSession, std::span<const u8> reply)
{
    enum : u8 { DRIVER_MISSING = 4 };
    if (stage != REQUESTED)
        return;
    if (newSession != 0) {
        trace(PROGRESS, "- session %d started (type %d)", newSession, ONLY_TYPE);
        session = newSession;
        startStatus = STARTED;
        stage = ACTIVATING;
        deadline = ticksUp() + ANSWER_TICKS;
        CHAPconv::GetInstance()->SetSessionCallback(session, *this, DATA);
        CHAPconv::GetInstance()->ActivateSession(session, *this, ACTIVATE);
        return;
    }
    trace(PROGRESS, "\n\rStartSession not successful");
    stage = IDLE;
    starting = nullptr;
    stopsLater = false;
    const u8 reported = reply.size() > 1 ? reply[1] : u8{0};
    startStatus = reply.empty() ? NO_ANSWER : reported == DRIVER_MISSING ? NO_DRIVER : FAILED;
    const std::string reason = reply.empty()                ? " Communication timout"
                               : reported == DRIVER_MISSING ? " The protocol driver is not installed !!!"
                                                            : " Internal failure " + std::to_string(reported);
    warn("The '" + withoutSlashes(protocol.directory) + "' type with the protocol '" + std::string(protocolName()) +
         "' is not started. " + reason);
    if (std::exchange(startsAgain, false))
        start();
}

// Whatever the answer is: the session is there, and data tell whether it works.
void CRseSession::completeActivation()
{
    if (stage != ACTIVATING)
        return;
    trace(PROGRESS, "- session %d is activated", session);
    stage = ACTIVE;
    starting = nullptr;
    SessionInitCallback();
}

void CRseSession::completeStop(u8 stopped)
{
    if (stage != STOPPING)
        return;
    SessionStopCallback();
    stage = IDLE;
    session = 0;
    if (stopped == 0)
        io::printf("\n\rStopDveSession from object %2X%2X not successful", address.cd, address.co);
    else
        trace(PROGRESS, " - session %d stopped", stopped);
    if (std::exchange(startsAgain, false) && stopped != 0)
        start();
}

void CRseSession::startWaiting()
{
    for (CRseSession* const one : all)
        if (one->startsLater)
            one->start();
}

void CRseSession::watch(Arg, Arg, Arg)
{
    for (CRseSession* const one : all)
        one->watchAnswers();
}

void CRseSession::watchAnswers()
{
    const auto isOver = [](s64 end) { return ticksUp() > end; };
    const auto giveUp = [this](int type) {
        CHAPconv::GetInstance()->GiveUp(*this, type);
        Callback(type, 0, {});
    };
    if (waitsForAnswer() && isOver(deadline))
        giveUp(stage == REQUESTED ? REQUEST : stage == ACTIVATING ? ACTIVATE : STOP);
    if (isListAsked && isOver(listDeadline))
        giveUp(LIST);
    // At the panel's start nobody is told that there was no answer. Those who wait for their turn come first, and who
    // has got the port meanwhile keeps it.
    const bool isUnanswered = stage == IDLE && startStatus == NO_ANSWER && requester == 0;
    const auto isInTheWay = [this](const CRseSession* other) { return other->isInTheWayOf(*this); };
    if (isUnanswered && starting == nullptr && canStart() && std::ranges::none_of(all, isInTheWay))
        start();
}

// --- data --------------------------------------------------------------------------------------------------------

void CRseSession::SessionMsg(std::span<const u8> data)
{
    if (stage != ACTIVE)
        return;
    trace(LISTS, "\n\r%d %s message to session %d (type %d) kw %02X", tickGet(), GetName(), session, ONLY_TYPE,
          data.empty() ? 0u : data[0]);
    CHAPconv::GetInstance()->SendSessionMessage(session, data);
}

// --- the protocols that a device may choose from -------------------------------------------------------------------

void CRseSession::GetPortProtocols(const CVideoObjectMsg& msg)
{
    listRequester = requesterOf(msg);
    askForProtocols();
}

void CRseSession::askForProtocols()
{
    listDeadline = ticksUp() + LIST_TICKS;
    isListAsked = true;
    if (isServed)
        CHAPconv::GetInstance()->GetPortProtocols(*this, LIST);
}

void CRseSession::keepProtocols(std::span<const u8> list)
{
    Reader reader(list);
    protocolList.clear();
    for (int i = reader.take<u8>(); i > 0 && !reader.rest().empty(); --i)
        protocolList.emplace_back(reader.takeText());
    markToShow(protocol.listKeyword);
}

// The answer is a count, and that many paths, each with a zero at its end. The device's own ones follow "none".
void CRseSession::answerList(std::span<const u8> paths)
{
    constexpr std::size_t LONGEST = 491;  // of the list in a message
    if (paths.empty())
        trace(LISTS, "\n\r%s PortProtocol request from object %2X%2X not successful", GetName(), address.cd,
              address.co);
    std::array<u8, LONGEST> list;
    Writer writer(list);
    writer.put(u8{1});
    writer.putText("none");
    const std::string_view directory = protocol.directory;
    std::string_view left(reinterpret_cast<const char*>(paths.data()), paths.size());
    left.remove_prefix(std::min<std::size_t>(1, left.size()));
    for (int i = paths.empty() ? 0 : paths[0]; i > 0 && !left.empty(); --i) {
        const auto path = left.substr(0, left.find('\0'));
        left.remove_prefix(std::min(path.size() + 1, left.size()));
        if (path.starts_with(directory) && writer.putText(path.substr(directory.size())))
            ++list[0];
        else if (path.starts_with(directory))
            trace(LISTS, "\n%s CallbackPortProtocols: protocol string too long", GetName());
    }
    keepProtocols(writer.written());
    if (listRequester == CIPAddress::GetInstance()->MyAddress())
        return;
    CCommandSender().SendTo(ADDR_GIVEN, listRequester, AC_ANSWER, address, protocol.listKeyword, PROTOCOL_LIST,
                            writer.written());
}

// --- for others and for the shell ----------------------------------------------------------------------------------

std::optional<CRseSession::PortUser> CRseSession::GetCurrentProtocol(u8 port)
{
    for (const CRseSession* const one : all)
        if (one->hasStarted && one->canStart() && one->port() == port)
            return PortUser{one->stage == ACTIVE, static_cast<u8>(one->stage == ACTIVE ? STARTED : one->startStatus),
                            withoutSlashes(one->GetMenuType()), std::string(one->protocolName())};
    return std::nullopt;
}

static std::string padded(std::string text, std::size_t width)
{
    text.resize(text.size() + width - text.size() % width, ' ');
    return text;
}

void CRseSession::ShowAll(bool isDetailed)
{
    io::printf("\n****************** RSE SESSIONS *******************"
               "\nsession  object                 name          port appl status");
    for (const CRseSession* const one : all) {
        if (isDetailed) {
            io::printf("\n no %2d %s type %d sessionStart %X sessionRunning %X sessionReady %X newSession %X "
                       "restartSession %X stopDelayed %X cmdTout tout/type %d/%08X",
                       one->session, one->GetName(), 0, one->hasStarted, one->stage != IDLE, one->stage == ACTIVE,
                       one->startsAgain, one->startsLater, one->stopsLater,
                       one->waitsForAnswer() ? static_cast<int>(one->deadline) : 0, one->stage);
        } else if (one->hasStarted) {
            const char* const status = one->stage == ACTIVE ? "  ACTIVATED  "
                                       : one->stage != IDLE ? "NOT ACTIVATED"
                                       : one->isAborted     ? "  ABORTED  "
                                                            : "  STOPPED  ";
            io::printf("\n %2d   %s%s %2d   %2d   %s", one->session, padded(one->GetName(), 14).c_str(),
                       padded(one->protocol.directory + std::string(one->protocolName()), 25).c_str(), one->port(),
                       CDataBase::GetInstance()->GetApplication(one->address), status);
        }
    }
    io::printf("\n");
}

static void ShowRseSessions() { CRseSession::ShowAll(false); }
static void ShowRseSessionsExt() { CRseSession::ShowAll(true); }
SHELL_COMMAND(ShowRseSessions);
SHELL_COMMAND(ShowRseSessionsExt);
