#include "com/files/application_control.h"

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"
#include "com/network/addresses.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

const KeywordTable& CAppControl::keywords()
{
    static constexpr Special progress{.actuate = call<&CAppControl::showProgress>},
        end{.actuate = call<&CAppControl::showEnd>};
    static constexpr Keyword rows[] = {
        {AllocateResource, {.actuate = call<&CAppControl::allocate>}},
        {DataBaseAppliState, {.actuate = call<&CAppControl::allocateAll>}},
        {LoadAppliReady, end},
        {LoadAppliInProc, progress},
        {DeleteAppliReady, end},
        {DeleteAppliInProc, progress},
        {StoreAppliReady, end},
        {StoreAppliInProc, progress},
    };
    static constexpr KeywordTable table(records<>(), rows, StoreAppliInProc, usual, allOperational, refusedAsError);
    return table;
}

void CAppControl::ParseMessage(CVideoObjectMsg& msg)
{
    if (msg.bfd.actuate && msg.argumentClass != AC_ANSWER && msg.kw <= GetLastKeyword()) {
        SYSTEM_ERROR("illegal argument class");
        CErrorBox::GetInstance()->WriteToLogFile("AC = 0x%02x, kw = 0x%02x\n", msg.argumentClass, msg.kw);
        return;
    }
    CMessageTarget::ParseMessage(msg);
}

// --- which application an object belongs to ------------------------------------------------------------------------

struct Allocation {
    TCmdDestObj object;
    u8 application;
};

void CAppControl::allocate(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    Allocation one;
    CDataBase& database = *CDataBase::GetInstance();
    if (!data.take(one))
        return;
    database.SetApplication(one.object, one.application);
    if (one.application == CDataBase::ALL_APPLICATIONS)
        return;
    const CVideoObject* const settings = database.GetEntryVideoObject({CD_APPLICATION, one.application});
    const Arg record = settings != nullptr ? reinterpret_cast<Arg>(settings->record(State::application).data()) : 0;
    CEventManager::GetInstance()->TriggerEvent(EV_APPLICATION_ALLOCATION, one.application, record, 0xFFFF);
}

void CAppControl::allocateAll(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    asserted(msg.data.size() % sizeof(Allocation) == 0, "!(len % 3)");
    for (Allocation one; data.take(one);)
        CDataBase::GetInstance()->SetApplication(one.object, one.application);
}

// --- reports -----------------------------------------------------------------------------------------------------

std::string hostOf(u32 device) { return "IP" + std::to_string(ntohl(device) & 0xFF); }

void CAppControl::showProgress(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    hasEnded = false;
    if (row.kw == DeleteAppliInProc)
        return AppendAppLoadMessage("deleting " + std::string(data.takeText()));
    const u32 device = takeReporter(data);
    AppendAppLoadMessage(hostOf(device) + (row.kw == LoadAppliInProc ? ": ld " : ": st ") +
                         std::string(data.takeText()));
}

void CAppControl::showEnd(CVideoObjectMsg& msg, const Keyword& row)
{
    Reader data(msg.data);
    hasEnded = true;
    if (row.kw == DeleteAppliReady) {
        const auto failure = data.takeText();
        return AppendAppLoadMessage(failure.empty() ? "deleting done." : failure);
    }
    const u32 device = takeReporter(data);
    const auto failure = data.takeText();
    if (row.kw == LoadAppliReady && failure.empty())
        lacking.erase(device);
    else if (row.kw == LoadAppliReady)
        lacking.insert(device);
    if (row.kw == copy.endKw) {
        copy.ended.insert(device);
        copy.isGood &= failure.empty();
    }
    if (copy.endKw != 0 && (!failure.empty() || device == CIPAddress::GetInstance()->MyAddress()))
        return;
    if (!failure.empty())
        return AppendAppLoadMessage(failure);
    const bool isLoad = row.kw == LoadAppliReady;
    AppendAppLoadMessage(hostOf(device) + (isLoad ? ": loading done." : ": storing done."));
    if (!isLoad)
        return;
    const time_t now = io::time();
    tm local{};
    char text[20];
    AppendAppLoadMessage({text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", localtime_r(&now, &local))});
}

// Reports of loads and stores begin with the address of the device that works, and the application.
u32 CAppControl::takeReporter(Reader& data)
{
    const u32 device = data.take<Stored<u32>>();
    data.take<u8>();
    copy.toldAt[device] = ticksUp();
    haveNews();
    return device;
}

// --- a copy that is followed ---------------------------------------------------------------------------------------

bool ApplicationCopy::hasOwnEnded() const { return ended.contains(CIPAddress::GetInstance()->MyAddress()); }

void CAppControl::breakOffSave()
{
    copy.isBrokenOff = copy.endKw == StoreAppliReady;
    haveNews();
}

void CAppControl::AppendAppLoadMessage(std::string_view text)
{
    constexpr std::size_t KEPT = 20, LONGEST = 63;
    messages.emplace_front(text.substr(0, LONGEST));
    if (messages.size() > KEPT)
        messages.pop_back();
}

std::string CAppControl::GetAppLoadMessage(int age) const
{
    return age >= 0 && age < GetAppLoadMessageCount() ? messages[static_cast<std::size_t>(age)] : std::string();
}
