// The system object's part in the network: the announcements, the attachment to a mainframe, the side panel, and what
// other devices ask of this one.

#include "com/core/database.h"
#include "com/core/event_manager.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/files/application_control.h"
#include "com/files/application_load.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/network/attach.h"
#include "com/network/device_table.h"
#include "com/system/system.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

static constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS, APPLICATION_LOADER = CAppLoad::ADDRESS;

// --- who is there ------------------------------------------------------------------------------------------------

void CSystem::takeAnnouncement(CVideoObjectMsg& msg, const Keyword& row)
{
    if (row.kw == ITry)
        return CITry::GetInstance()->ITryRecvd();
    if (row.kw == IAm)
        CITry::GetInstance()->IAmRecvd(msg.data);
    CDeviceTable::GetInstance()->IAmCommand(CDeviceTable::OTHER, msg.data);
}

void CSystem::answerPing(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const Stored<u16> tag = data.take<u16>();
    const u32 asker = data.take<u32>();
    u8 isRequest = 0;
    if (!data.take(isRequest))
        return;
    if (isRequest == 0)
        CDeviceTable::GetInstance()->PongCommand(msg.data);
    else
        CCommandSender().SendTo(ADDR_GIVEN, asker, AC_EVENT, SYSTEM, VQPing, tag,
                                u32(CIPAddress::GetInstance()->MyAddress()), u8{0});
}

// --- the mainframe -----------------------------------------------------------------------------------------------

void CSystem::attachToMainframe(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u32 panelGroup = data.take<u32>();
    u8 application = 0;
    traceFrom(1, "\n%s myMfAddr=%s myNewPanelMulticstAddr=%s", "KwConnectMFAck",
              dotted(CIPAddress::GetInstance()->MyMFAddress()).c_str(), dotted(panelGroup).c_str());
    if (data.take(application))
        CInitPhase::GetInstance()->ConnectMFAckReceived(msg.sender, panelGroup, application);
}

static void rememberMainframe(u32 mainframe)
{
    CIPAddress& addresses = *CIPAddress::GetInstance();
    if (mainframe == addresses.MyMFAddress())
        return;
    addresses.SetMyMFAddress(mainframe);
    addresses.WriteNewAddr(CIPAddress::MAINFRAME, mainframe);
}

void CSystem::dialMainframe(CVideoObjectMsg& msg, const Keyword&)
{
    const u32 mainframe = Reader(msg.data).take<u32>();
    if (mainframe == 0) {
        SYSTEM_ERROR("New mainframe address == 0");
        return;
    }
    if (CIPAddress::GetInstance()->MySPAddress() != 0)
        CCommandSender().SendTo(ADDR_SIDE_PANEL, 0, AC_EVENT, SYSTEM, DialMFAck);
    rememberMainframe(mainframe);
    CInitPhase::GetInstance()->RestartPanelRequest();
}

void CSystem::restart(CVideoObjectMsg&, const Keyword&) { CInitPhase::GetInstance()->RestartPanelRequest(); }

// --- the side panel ----------------------------------------------------------------------------------------------

// It is the same after the next attachment, also that there is none.
static void rememberSidePanel(u32 sidePanel)
{
    CIPAddress& addresses = *CIPAddress::GetInstance();
    addresses.SetMySPAddress(sidePanel);
    addresses.WriteNewAddr(CIPAddress::SIDE_PANEL, sidePanel);
}

// A new one takes the place of the one before, which is told so.
void CSystem::attachSidePanel(CVideoObjectMsg& msg, const Keyword&)
{
    const u32 sidePanel = Reader(msg.data).take<u32>(), former = CIPAddress::GetInstance()->MySPAddress();
    if (sidePanel == 0) {
        SYSTEM_ERROR("New sidepanel address == 0");
        return;
    }
    CCommandSender().SendTo(ADDR_GIVEN, sidePanel, AC_SET_ABSOLUTE, SYSTEM, AttachCPAck,
                            u32(CIPAddress::GetInstance()->MyMFAddress()), CDataBase::GetInstance()->GetCurrentAppNo());
    if (sidePanel != former) {
        if (former != 0)
            CCommandSender().SendTo(ADDR_GIVEN, former, AC_EVENT, SYSTEM, ByeBye, u32(former));
        rememberSidePanel(sidePanel);
    }
    CITry::GetInstance()->SendIAmReady();
}

void CSystem::dismissSidePanel(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.sender == CIPAddress::GetInstance()->MySPAddress())
        rememberSidePanel(0);
    CITry::GetInstance()->SendIAmReady();
}

// --- requests ----------------------------------------------------------------------------------------------------

void CSystem::resetBoard(CVideoObjectMsg& msg, const Keyword&)
{
    constexpr u8 AT_ONCE = 2;
    Reader data(msg.data);
    const u8 how = data.take<u8>();
    if (msg.argumentClass == AC_EVENT && (how & AT_ONCE) != 0 && equalIgnoringCase(data.takeText(), "reset"))
        sysHWReset(0);
}

void CSystem::switchPeriodicMessages(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass == AC_EVENT && !msg.data.empty())
        CEventManager::GetInstance()->TriggerEvent(EV_PERIODIC_MESSAGES, msg.data[0]);
}

// --- copies of applications --------------------------------------------------------------------------------------

namespace {

struct Copy {
    TAppLoad job;
    s64 askedAt;  // tick
};
std::vector<Copy> waiting;  // the oldest first

}  // namespace

static constexpr const char* COPY = "StartApplicationLoadOrSave";

void CSystem::copyApplication(CVideoObjectMsg& msg, const Keyword& row)
{
    const bool isStore = row.kw == StorePanelApplication;
    Reader data(msg.data);
    TAppLoad job;
    job.mode = isStore ? TAppLoad::STORE : TAppLoad::LOAD;
    job.mainframe = data.take<u32>();
    job.report = data.take<u32>();
    job.server = data.take<u32>();
    job.application = data.take<u8>();
    job.unit = data.take<u8>();
    job.storageLocation = data.takeText();
    job.name = data.takeText();
    traceFrom(1, "%s\n\tsave = %i\n\tmainfrIp = 0x%08x\n\treportIp = 0x%08x\n\tserverIP = 0x%08x\n", COPY, isStore,
              job.mainframe, job.report, job.server);
    traceFrom(1, "\tappNo = %i\n\tunitIndex = %i\n\tstorLoc=%s\n\tappName=%s\n", job.application, job.unit,
              job.storageLocation.c_str(), job.name.c_str());
    const CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(APPLICATION_LOADER);
    if (!asserted(loader != nullptr, "pcAppLoad != NULL"))
        return;
    if (loader->HasToDo(job) || std::ranges::count(waiting, job, &Copy::job) != 0)
        return;  // the network may bring a command twice
    if (operationPhase != OP_NORMAL)
        traceFrom(1, "operationPhase = %i", operationPhase);
    else if (loader->AppLoadActive())
        traceFrom(1, "loader already active!\n");
    waiting.push_back({job, ticksUp()});
    beginWaitingCopies();
}

// Several panels may save and load at the same moment. This one does its part for one after the other, while it works
// with its mainframe; what it saves itself is whole before it attaches anew for a load. Who asked gives up after half a
// minute of silence: a load that came later would surprise on air.
void CSystem::beginWaitingCopies()
{
    constexpr int PATIENCE_SECONDS = 30;
    CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(APPLICATION_LOADER);
    const CAppControl* const control = CDataBase::GetInstance()->GetEntry(CAppControl::ADDRESS);
    const bool isCollecting = control != nullptr && control->isCollecting();
    while (operationPhase == OP_NORMAL && !waiting.empty() && !loader->AppLoadActive()) {
        const auto [job, askedAt] = waiting.front();
        const bool isStore = job.mode == TAppLoad::STORE;
        if (!isStore && isCollecting)
            return;
        waiting.erase(waiting.begin());
        if (ticksSince(askedAt) >= PATIENCE_SECONDS * sysClkRateGet() || !isAcceptable(job))
            continue;
        traceFrom(1, "start %s application data\n", isStore ? "store" : "load");
        if (loader->Request(job) && !isStore) {
            rememberMainframe(job.mainframe);
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
    }
}

// That a store is meant for another mainframe or application is told in the trace alone.
bool CSystem::isAcceptable(const TAppLoad& job) const
{
    const u32 myMainframe = CIPAddress::GetInstance()->MyMFAddress();
    const u8 myApplication = CDataBase::GetInstance()->GetCurrentAppNo();
    const bool isStore = job.mode == TAppLoad::STORE;
    if (isStore && job.mainframe != myMainframe)
        traceFrom(1, "%s: different storage mainframeIp. (myMf=%08x)\n", COPY, myMainframe);
    else if (isStore && job.application != myApplication)
        traceFrom(1, "%s: different storage AppNr. (locAppNr=%i)\n", COPY, myApplication);
    else if (isStore && (job.server == 0 || job.unit == 0 || job.storageLocation.empty() || job.name.empty()))
        SYSTEM_ERROR("incomplete storage data!");
    else if (job.mainframe == 0)
        SYSTEM_ERROR("New mainframe address == 0!");
    else
        return true;
    return false;
}
