#include "com/messages/dispatcher.h"

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/shared_numbers.h"
#include "com/core/tasks.h"
#include "com/files/application_control.h"
#include "com/logs/error_log.h"
#include "com/logs/trace.h"
#include "com/messages/command.h"
#include "com/messages/keywords.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "platform/io/io.h"

static CMsgDispatcher* instance = nullptr;

CMsgDispatcher* CMsgDispatcher::GetInstance()
{
    if (instance == nullptr)
        instance = new CMsgDispatcher;
    return instance;
}

void CMsgDispatcher::DeleteInstance() { delete std::exchange(instance, nullptr); }

// --- incoming ----------------------------------------------------------------------------------------------------

// Until the panel runs normally it listens only to what serves its attachment, to who calibrates its levers, which do
// nothing until that is done or given up, and to who saves settings or wants something of its store of applications,
// which waits.
static bool CommandParsedInThisPhase(const CVideoObjectMsg& msg)
{
    constexpr u8 ANY = 0xFF;
    struct Admitted {
        EOpPhase phase;
        TCmdDestObj object;
        u8 firstKw, lastKw;
    };
    static constexpr Admitted ADMITTED[] = {
        {OP_I_TRY, {CD_SYSTEM, ANY}, 0, CSystem::IAmReady},
        {OP_INIT, {CD_SYSTEM, ANY}, 0, CSystem::VQPing},
        {OP_INIT, {CD_APPLICATION, ANY}, CAppSettings::ApplicationName, CAppSettings::ApplicationName},
        {OP_INIT, CAppControl::ADDRESS, CAppControl::DataBaseAppliState, CAppControl::DataBaseAppliState},
        {OP_INIT, CAppControl::ADDRESS, CAppControl::LoadAppliReady, CAppControl::StoreAppliInProc},
        {OP_INIT, PanelObject::ADDRESS, PanelObject::YMenuButton, PanelObject::YMenuButton},
        {OP_INIT, PanelObject::ADDRESS, PanelObject::OperationPhase, PanelObject::OperationPhase},
        {OP_INIT, {CD_STORE, ANY}, 0, ANY},
        {OP_INIT, PanelEnvironment::ADDRESS, PanelEnvironment::StoreEnvironment, PanelEnvironment::StoreEnvironment},
        {OP_INIT, PanelEnvironment::ADDRESS, PanelEnvironment::FaderAdjust, PanelEnvironment::FaderAdjust},
        {OP_INIT, PanelEnvironment::ADDRESS, PanelEnvironment::JoystickAdjust, PanelEnvironment::JoystickAdjust},
    };
    if (operationPhase == OP_NORMAL)
        return true;
    for (const Admitted& row : ADMITTED)
        if (row.phase == operationPhase && row.object.cd == msg.destination.cd &&
            (row.object.co == ANY || row.object.co == msg.destination.co) && msg.kw >= row.firstKw &&
            msg.kw <= row.lastKw)
            return true;
    return false;
}

// The tasks that carry the model let more urgent ones in between two messages.
static void yieldBetweenMessages()
{
    const int task = taskIdSelf();
    if (task == mainTasks.command)
        yieldModel(REQUEST_COMMAND);
    else if (task == mainTasks.periodic)
        yieldModel(REQUEST_PERIODIC);
}

void CMsgDispatcher::DispatchMsg(std::span<const u8> messages, CObject* newSender, u32 address)
{
    // A handler may dispatch messages itself. Behind them the answers go to who asked before.
    struct Nesting {
        Nesting(CMsgDispatcher& owner, CObject* sender)
            : dispatcher(owner), outerSender(std::exchange(owner.sender, sender))
        {
            ++dispatcher.depth;
        }
        ~Nesting()
        {
            if (--dispatcher.depth > 0)
                dispatcher.sender = outerSender;
        }
        CMsgDispatcher& dispatcher;
        CObject* const outerSender;
    } const nesting(*this, newSender);
    CVideoObjectMsg msg;
    for (auto left = messages; takeMessage(left, msg);) {
        msg.bfd.fromSocket = msg.bfd.actuate = true;
        msg.bfd.drive = msg.argumentClass != AC_READ;
        msg.bfd.feedback = msg.argumentClass == AC_READ;
        msg.sender = address;
        if (address != 0)
            msg.datagram = messages;
        deliver(msg);
    }
}

void CMsgDispatcher::DispatchForeignMsg(std::span<const u8> message)
{
    traceSent(message);
    DispatchMsg(message, nullptr, CIPAddress::GetInstance()->MyAddress());
}

void CMsgDispatcher::deliver(CVideoObjectMsg& msg)
{
    CMessageTarget* const target = CDataBase::GetInstance()->GetEntryMsgTarget(msg.destination);
    const bool isInARow = std::exchange(lastDestination, msg.destination) == msg.destination;
    if (target == nullptr) {
        if (!isInARow) {
            ++failures;
            failedDestination = msg.destination;
        }
        return;
    }
    if (!CommandParsedInThisPhase(msg))
        return keepFeedback(msg);
    if (operationPhase == OP_NORMAL)
        yieldBetweenMessages();
    CCmdTrace::HookMessage(msg);
    target->ParseMessage(msg);
    ++handled;
    semGive(semBSignalMenu);
}

// An attachment that doesn't succeed may take hours, so only the newest is kept.
void CMsgDispatcher::keepFeedback(const CVideoObjectMsg& msg)
{
    constexpr std::size_t MOST_KEPT = 1 << 20;
    if (operationPhase != OP_INIT || msg.argumentClass != AC_ANSWER || msg.sender == 0 ||
        msg.sender != CIPAddress::GetInstance()->MyMFAddress())
        return;
    missed.insert(missed.end(), msg.whole.begin(), msg.whole.end());
    if (missed.size() <= MOST_KEPT)
        return;
    std::span<const u8> newest(missed);
    for (CVideoObjectMsg oldest; newest.size() > MOST_KEPT / 2 && takeMessage(newest, oldest);) {
    }
    missed.erase(missed.begin(), missed.end() - static_cast<std::ptrdiff_t>(newest.size()));
}

// --- outgoing ----------------------------------------------------------------------------------------------------

// Who sends is gone before the shell can find it. This object stays: `DebugOn "CMDSEND"` shows what all of them send.
static CShellObject senders("CMDSEND");

static void traceValue(const CVideoObjectMsg& msg)
{
    Reader data(msg.data);
    if (msg.data.empty())
        io::printf(" Send:AC=%i  KW=%i\n", msg.argumentClass, msg.kw);
    else if (msg.data.size() == sizeof(u8))
        io::printf(" Send:AC=%i  KW=%i  byte=%i\n", msg.argumentClass, msg.kw, data.take<u8>());
    else if (msg.data.size() == sizeof(s16))
        io::printf(" Send:AC=%i  KW=%i  int16=%i\n", msg.argumentClass, msg.kw, data.take<s16>());
}

// All that leaves the panel, and what it sends to its own objects, passes here, whoever sends it.
void CMsgDispatcher::traceSent(std::span<const u8> messages) const
{
    constexpr u32 SENT = 0x8;
    static constexpr const char* CLASSES[] = {"RESERVED", "SET ABSOLUTE", "INCREMENT",      "READ",
                                              "ANSWER",   "SET ABS INTP", "INCREMENT INTP", "EVENT"};
    const bool isOfSenders = senders.tracesFlood(SENT, 1);
    if (!isOfSenders && !tracesFlood(SENT, 1))
        return;
    for (CVideoObjectMsg msg; takeMessage(messages, msg);) {
        if (isConfidential(msg.destination, msg.kw))
            continue;
        if (isOfSenders)
            traceValue(msg);
        const bool isLong = (msg.whole[0] & 31) == 31;
        io::printf("%s format\nAC    = %s\n", isLong ? "Extended length" : "Standart", CLASSES[msg.argumentClass]);
        io::printf(isLong ? "Count = %i\nCD    = %i\nCO    = %i\nKW    = %i\n" : "Count= %i  CD= %i  CO= %i  KW= %i\n",
                   static_cast<int>(msg.data.size() + 3), msg.destination.cd, msg.destination.co, msg.kw);
        for (std::size_t i = 0; i < msg.whole.size(); ++i)
            io::printf(i % 16 == 15 ? "%02X \n" : "%02X ", msg.whole[i]);
        io::printf("\n");
    }
}

// A session that asked may have ended since.
static bool isAlive(const CObject* wanted)
{
    const CObject* object = CObject::GetLastObject();
    while (object && object != wanted)
        object = object->GetPreviousObject();
    return object != nullptr;
}

bool CMsgDispatcher::DispatchOutgoingMsgAlreadyFiltered(std::span<const u8> messages, std::size_t room, SendOptions to)
{
    traceSent(messages);
    if (!to.isSent) {
        DispatchMsg(messages);
        return true;
    }
    CMsgBox* const box = CMsgBox::GetInstance();
    switch (to.route) {
    case ROUTE_ANSWER:
        if (sender && (sender == box || isAlive(sender)))
            sender->DispatchCallback(messages);
        else if (!sender && box)
            box->AddFeedbackMsg(messages, ADDR_GIVEN);
        return true;
    case ROUTE_SIDE_PANEL:
        if (!CIPAddress::GetInstance()->MySPAddress())
            return false;
        if (box != nullptr)
            box->SendMessageTo(messages, ADDR_SIDE_PANEL);
        break;
    case ROUTE_MAINFRAME:
        if (!CIPAddress::GetInstance()->MyMFAddress())
            return false;
        if (box != nullptr)
            sendNumbered(*box, messages, room);
        break;
    case ROUTE_MACRO:
        break;
    default:
        if (box != nullptr)
            box->AddFeedbackMsg(messages, static_cast<EMsgBoxAddrKind>(to.route));
        return true;
    }
    if (to.isRecorded)
        thePanel->record(messages);
    return true;
}

bool CMsgDispatcher::SendTo(std::span<const u8> message, EMsgBoxAddrKind kind, u32 device)
{
    traceSent(message);
    CMsgBox* const box = CMsgBox::GetInstance();
    return asserted(box != nullptr, "pcMsgBox != NULL") && box->SendMessageTo(message, kind, device);
}

void CMsgDispatcher::sendNumbered(CMsgBox& box, std::span<const u8> messages, std::size_t room)
{
    std::array<u8, CMsgBox::MOST_SENT> datagram;
    Writer numbered(datagram);
    if (messages.size() + sizeof(NumberingCommand) < room && numbered.putBytes(messages) &&
        numbered.room().size() >= sizeof(NumberingCommand)) {
        numbered.put(numbering.GetNextMessage());
        box.SendMessageTo(numbered.written(), ADDR_MAINFRAME);
    } else {
        box.SendMessageTo(messages, ADDR_MAINFRAME);
    }
}

// Runs of messages that may be sent leave together.
bool CMsgDispatcher::DispatchOutgoingMsg(std::span<const u8> messages, std::size_t room, SendOptions to)
{
    const CDataBase* const dataBase = CDataBase::GetInstance();
    auto left = messages, run = messages;
    CVideoObjectMsg msg;
    while (takeMessage(left, msg)) {
        if (msg.argumentClass == AC_READ || dataBase->IsValidCommandTarget(msg.destination))
            continue;
        const auto valid = run.first(run.size() - left.size() - msg.whole.size());
        if (!valid.empty())
            DispatchOutgoingMsgAlreadyFiltered(valid, valid.size(), to);
        run = left;
    }
    run = run.first(run.size() - left.size());  // what is left is no whole message
    if (!run.empty()) {
        const std::size_t before = static_cast<std::size_t>(run.data() - messages.data());
        DispatchOutgoingMsgAlreadyFiltered(run, room > messages.size() ? room - before : run.size(), to);
    }
    return true;
}

// --- state -------------------------------------------------------------------------------------------------------

int CMsgDispatcher::GetStatus() const { return CDataBase::GetInstance()->GetEntryMsgTarget(CSystem::ADDRESS) ? 0 : 1; }

bool CMsgDispatcher::OnShowState()
{
    io::printf("\n----------------- Dispatcher state ------------------\n");
    io::printf("name = '%s', this = %p\n", GetName(), static_cast<void*>(this));
    io::printf("Dispatch failed %d times. Last error with CD=%#x CO=%#x\n", failures, failedDestination.cd,
               failedDestination.co);
    return true;
}
