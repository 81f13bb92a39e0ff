#include "com/remote/feedback_service.h"

#include "com/core/database.h"
#include "com/core/low32.h"
#include "com/core/tasks.h"
#include "com/messages/video_object.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static constexpr std::size_t MOST_CLIENTS = 10;

static int extFDDiag = 0, extFDDelay = 2;  // ticks between two rounds
static void SetExtFDDiag(int level) { extFDDiag = level; }
static void SetExtFDDelay(int ticks) { extFDDelay = ticks; }
SHELL_COMMAND(SetExtFDDiag);
SHELL_COMMAND(SetExtFDDelay);

template <class... Values>
static void tellAbove(int level, const char* format, Values... values)
{
    if (extFDDiag > level)
        io::printf(format, values...);  // NOLINT: each call gives its own text
}

static constexpr struct {
    const char *name, *task, *daemon;
    int priority;
} SERVICES[] = {{"FDHigh", "tExtFBDHigh", "CExtFeedbackDaemonHigh", 142},
                {"FDNormal", "tExtFBDNormal", "CExtFeedbackDaemonNormal", 151},
                {"FDLow", "tExtFBDLow", "CExtFeedbackDaemonLow", 202}};

static std::array<CExtFeedbackBase*, std::size(SERVICES)> instances{};

// --- its life ----------------------------------------------------------------------------------------------------

CExtFeedbackBase* CExtFeedbackBase::Get(Urgency urgency)
{
    constexpr int STACK = 10000;
    CExtFeedbackBase*& instance = instances[urgency];
    tellAbove(4, "%s::GetInstance\n", SERVICES[urgency].daemon);
    tellAbove(3,
              instance == nullptr ? "%s::GetInstance: create a new one\n"
                                  : "%s::GetInstance: use active instance (idx: 0)\n",
              SERVICES[urgency].daemon);
    if (instance == nullptr) {
        instance = new CExtFeedbackBase(urgency);
        instance->task = taskSpawn(
            SERVICES[urgency].task, SERVICES[urgency].priority, 0, STACK,
            +[](CExtFeedbackBase* service) { service->run(); }, instance);
        if (instance->task == ERROR) {
            tellAbove(0, "CExtFeedbackBase::SpawnTask: taskSpawn (%s) failed.\n", SERVICES[urgency].task);
            delete std::exchange(instance, nullptr);
            return nullptr;
        }
    }
    ++instance->users;
    tellAbove(3, "CExtFeedbackBase::AddRef-> nRef: %d\n", instance->users);
    return instance;
}

CExtFeedbackBase::CExtFeedbackBase(Urgency newUrgency) : urgency(newUrgency), atShell(SERVICES[newUrgency].name) {}

CExtFeedbackBase::~CExtFeedbackBase()
{
    for (auto& [address, object] : watched)
        object.object->DecoupleExtFeedbackList(&object.news);
}

void CExtFeedbackBase::DeleteInstances()
{
    for (CExtFeedbackBase*& instance : instances)
        if (instance != nullptr) {
            tellAbove(4, "CExtFeedbackBase::DeleteTask\n");
            tellAbove(3, "CExtFeedbackBase::DeleteTask: taskDelete()\n");
            taskDelete(instance->task);
            delete std::exchange(instance, nullptr);
        }
}

// The service ends itself after a round, when nobody uses it any more.
void CExtFeedbackBase::run()
{
    tellAbove(4, "CExtFeedbackBase::Task: here I'am\n");
    while (taskDelay(extFDDelay) == OK) {
        for (const Value value : due())
            collect(value);
        if (users == 0 && watched.empty()) {
            tellAbove(4, "CExtFeedbackBase::DeleteTask\n");
            tellAbove(3, "CExtFeedbackBase::DeleteTask: taskDelete()\n");
            instances[urgency] = nullptr;
            delete this;
            return;
        }
    }
}

// --- clients -----------------------------------------------------------------------------------------------------

bool CExtFeedbackBase::RequestFeedback(TCmdDestObj object, u8 kw, CExtFeedbackIfc* client)
{
    const Address address{object.cd, object.co};
    auto found = watched.find(address);
    const bool isNewObject = found == watched.end();
    if (isNewObject) {
        CVideoObject* const target = CDataBase::GetInstance()->GetEntryVideoObject(object);
        if (target == nullptr)
            return false;
        found = watched.try_emplace(address).first;
        found->second.object = target;
        target->CoupleExtFeedbackList(&found->second.news);
        tellAbove(3, "-> CCdCoNode (%02x, %02x, %p)\n", object.cd, object.co, static_cast<void*>(&found->second));
    }
    const bool isNew = !found->second.clients.contains(kw);
    auto& clients = found->second.clients[kw];
    if (isNew)
        tellAbove(3, "-> CKwNode (%02x, %p)\n", kw, static_cast<void*>(&clients));
    if (isNewObject)
        tellAbove(3, "Coupling BitArray to %08x (%02x %02x)\n", low32(found->second.object), object.cd, object.co);
    const auto known = std::ranges::find(clients, client, &Client::client);
    if (known != clients.end())
        known->isFirst = true;
    else if (clients.size() < MOST_CLIENTS)
        clients.push_back({client});
    else
        return false;
    found->second.toRead.Set(kw);
    return true;
}

template <class Condition>
void CExtFeedbackBase::removeClients(Condition isOut)
{
    for (auto object = watched.begin(); object != watched.end();) {
        auto& values = object->second.clients;
        for (auto value = values.begin(); value != values.end();) {
            const Value of{{object->first.first, object->first.second}, value->first};
            std::erase_if(value->second, [&](const Client& client) { return isOut(of, client); });
            if (value->second.empty())
                tellAbove(3, "<- CKwNode (%02x, %p)\n", value->first, static_cast<void*>(&value->second));
            value = value->second.empty() ? values.erase(value) : std::next(value);
        }
        if (values.empty()) {
            object->second.object->DecoupleExtFeedbackList(&object->second.news);
            tellAbove(3, "<- CCdCoNode (%02x, %02x %p)\n", object->first.first, object->first.second,
                      static_cast<void*>(&object->second));
        }
        object = values.empty() ? watched.erase(object) : std::next(object);
    }
}

void CExtFeedbackBase::ReleaseFeedback(TCmdDestObj object, u8 kw, CExtFeedbackIfc* client)
{
    removeClients(
        [&](Value of, const Client& one) { return of.object == object && of.kw == kw && one.client == client; });
}

void CExtFeedbackBase::ReleaseAllFeedbacks(const CExtFeedbackIfc* client, Release release)
{
    removeClients([&](Value, const Client& one) { return one.client == client; });
    if (release != AND_SERVICE || users == 0)
        return;
    --users;
    tellAbove(3, "CExtFeedbackBase::Release-> nRef: %d\n", users);
}

// --- a round -----------------------------------------------------------------------------------------------------

std::vector<CExtFeedbackBase::Value> CExtFeedbackBase::due() const
{
    std::vector<Value> values;
    for (const auto& [address, object] : watched)
        for (const auto& [kw, clients] : object.clients)
            if (object.news[kw] || object.toRead[kw])
                values.push_back({{address.first, address.second}, kw});
    return values;
}

// Who is new gets the value also when it hasn't changed. Of several values the last one counts.
void CExtFeedbackBase::collect(Value value)
{
    std::vector<CExtFeedbackIfc*> receivers;
    std::vector<std::vector<u8>> answers;
    {
        const ModelLock model;
        const auto object = watched.find({value.object.cd, value.object.co});
        if (object == watched.end() || !object->second.clients.contains(value.kw))
            return;  // released meanwhile
        Watched& entry = object->second;
        const bool isNew = entry.news[value.kw];
        entry.news.Reset(value.kw);
        entry.toRead.Reset(value.kw);
        answers = entry.object->answers(value.kw);
        if (answers.empty())
            return tellAbove(2, "CExtFeedbackBase::MakeFeedbacks: no feedback received (%02x, %02x, %02x).\n",
                             value.object.cd, value.object.co, value.kw);
        for (Client& client : entry.clients[value.kw])
            if (std::exchange(client.isFirst, false) || isNew)
                receivers.push_back(client.client);
    }
    std::vector<u8> bytes(HEADER_ROOM);
    bytes.insert(bytes.end(), {value.object.cd, value.object.co, value.kw});
    bytes.insert(bytes.end(), answers.back().begin(), answers.back().end());
    std::span<const u8> message = closeMessage(bytes, AC_ANSWER);
    tellAbove(2, "CExtFeedbackBase::SendMessage: ");
    for (const u8 byte : message)
        tellAbove(2, "%02x ", byte);
    tellAbove(2, "\n");
    CVideoObjectMsg answer;
    takeMessage(message, answer);
    for (CExtFeedbackIfc* const receiver : receivers)
        receiver->SendMessage(answer);
}

// --- for the shell -----------------------------------------------------------------------------------------------

void CExtFeedbackBase::PrintFeedbackList() const
{
    io::printf("%s:\n", SERVICES[urgency].name);
    for (const auto& [address, object] : watched) {
        io::printf("  Cd: %02x, Co: %02x \n", address.first, address.second);
        for (const auto& [kw, clients] : object.clients) {
            io::printf("    Kw: %02x ", kw);
            for (std::size_t i = 0; i < MOST_CLIENTS; ++i)
                if (i < clients.size())
                    io::printf("[%08x]", low32(clients[i].client));
                else
                    io::printf("[]");
            io::printf("\n");
        }
    }
}

void CExtFeedbackBase::Print(Urgency urgency)
{
    if (instances[urgency] != nullptr)
        instances[urgency]->PrintFeedbackList();
}

static void FDHighPrint() { CExtFeedbackBase::Print(CExtFeedbackBase::HIGH); }
static void FDNormalPrint() { CExtFeedbackBase::Print(CExtFeedbackBase::NORMAL); }
static void FDLowPrint() { CExtFeedbackBase::Print(CExtFeedbackBase::LOW); }
static void PrintCouples(u8 cd, u8 co)
{
    if (const CMessageTarget* const object = CDataBase::GetInstance()->GetEntryMsgTarget({cd, co}))
        object->PrintCouples();
}
SHELL_COMMAND(FDHighPrint);
SHELL_COMMAND(FDNormalPrint);
SHELL_COMMAND(FDLowPrint);
SHELL_COMMAND(PrintCouples);
