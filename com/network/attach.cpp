#include "com/network/attach.h"

#include "com/core/database.h"
#include "com/core/panel.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/files/application_load.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/dispatcher.h"
#include "com/messages/message_box.h"
#include "com/network/addresses.h"
#include "com/network/announcement.h"
#include "com/network/device_table.h"
#include "com/network/mainframe_files.h"
#include "com/remote/hap.h"
#include "com/system/system.h"
#include "com/system/task_list.h"
#include "platform/io/io.h"
#include "platform/kernel/command.h"
#include "platform/net/net.h"

static constexpr TCmdDestObj SYSTEM = CSystem::ADDRESS;

static constexpr const char* LOAD_TASK = "TFTPLoad";
static CInitPhase* instance = nullptr;

CInitPhase* CInitPhase::CreateInstance()
{
    if (instance == nullptr)
        instance = new CInitPhase;
    return instance;
}

CInitPhase* CInitPhase::GetInstance() { return instance; }

// What the operator reads of each step.
static constexpr const char* PROGRESS[] = {" No Connection  ", "ConnectMainframe", "ConnectMainframe",
                                           "Load Systemfiles", "Load Systemfiles", " No Connection  ",
                                           "File Load Error ", "Finish InitPhase", "System running..",
                                           "Load Serverfiles", "Wait4Serverfiles"};

void CInitPhase::enter(Step step)
{
    const ModelLock model;
    traceFrom(1, "%s stateMachine    = %d\n", "ExecuteInitPhase", step);
    thePanel->showProgress(PROGRESS[step]);
}

// --- the way to normal operation ---------------------------------------------------------------------------------

void CInitPhase::ExecuteInitPhase()
{
    isRunning = false;
    traceFrom(1, "%s", "void CInitPhase::ExecuteInitPhase ()");
    {
        const ModelLock model;
        traceFrom(1, "%s ReadAddresses\n", "ExecuteInitPhase");
        CIPAddress::GetInstance()->ReadAddresses();
        traceFrom(1, "%s memcpy ( &tInitPhase.myMainframe,\n", "ExecuteInitPhase");
        thePanel->clear();
    }
    while (!attach() || !beginOperation()) {
    }
    traceFrom(1, "%s left WHILE loop\n", "ExecuteInitPhase");
}

// Whoever wants another attachment says so before, or finds the panel in normal operation.
bool CInitPhase::beginOperation()
{
    const ModelLock model;
    if (isRestarting)
        return false;
    thePanel->prepare();
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    if (CDeviceTable::GetInstance()->DeviceExists(addresses.MySPAddress()))
        sendNormalOperation(ADDR_SIDE_PANEL);
    isRunning = true;
    traceFrom(1, "%s initSuccess\n", "ExecuteInitPhase");
    enter(SYSTEM_RUNNING);
    CSystem::GetInstance()->GetSysOptions();
    thePanel->wake();
    sendNormalOperation(ADDR_MAINFRAME);
    SetOperationPhase(OP_NORMAL);
    CITry::GetInstance()->SendIAmReady();  // whoever has asked since the acknowledge has heard of no partners
    CMsgDispatcher& dispatcher = *CMsgDispatcher::GetInstance();
    dispatcher.DispatchMsg(dispatcher.TakeMissedFeedback(), nullptr, addresses.MyMFAddress());
    CSystem::GetInstance()->beginWaitingCopies();
    return true;
}

// A restart request at any moment begins the attachment anew.
bool CInitPhase::attach()
{
    isRestarting = false;
    traceFrom(1, "%s stateMachine    = IS_NO_CONNECTION\n", "ExecuteInitPhase");
    enter(NO_CONNECTION);
    if (!connect() || !loadFiles())
        return false;
    loadApplication();
    enter(FINISH);
    return true;
}

bool CInitPhase::connect()
{
    constexpr int ACKNOWLEDGE_TICKS = 200;
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    if (mainframe == 0)
        return refuse(RETRY_DELAY);
    enter(CONNECT_MAINFRAME);
    if (!CDeviceTable::GetInstance()->DeviceExists(mainframe))
        return refuse(RETRY_DELAY);
    {
        const ModelLock model;
        isAcknowledged = false;
        CMsgDispatcher::GetInstance()->TakeMissedFeedback();  // the files will say it
        sendConnect();
    }
    handleMessagesUntil([&] { return isAcknowledged || isRestarting; }, ACKNOWLEDGE_TICKS);
    if (!isAcknowledged && !isRestarting)
        refuse(RETRY_DELAY);  // a late answer counts as well
    return isAcknowledged && !isRestarting;
}

// Waits a while before the next try, unless somebody asks for it.
bool CInitPhase::refuse(Step reason)
{
    constexpr int RETRY_TICKS = 200;
    enter(reason);
    handleMessagesUntil([&] { return isRestarting; }, RETRY_TICKS);
    return false;
}

// The files come by a task of their own, while this one goes on with the messages that belong to them.
bool CInitPhase::loadFiles()
{
    constexpr int PRIORITY = 150, STACK = 10000;
    const auto isTaskGone = [&] { return loadTaskId == 0 || taskIdVerify(loadTaskId) == ERROR; };
    enter(SPAWN_LOAD);
    handleMessagesUntil(isTaskGone, WAIT_FOREVER);  // one of an attachment that was given up
    areFilesLoaded = false;
    traceFrom(1, "%s SPawn TFTPLoad\n", "ExecuteInitPhase");
    loadTaskId = taskSpawn(
        LOAD_TASK, PRIORITY, 0, STACK, +[](CInitPhase* phase) { phase->loadTask(); }, this);
    if (loadTaskId == ERROR) {
        loadTaskId = 0;
        SYSTEM_ERROR("TFTP load task could not spawn!\n");
        return refuse(LOAD_ERROR);
    }
    handleMessagesUntil(isTaskGone, WAIT_FOREVER);
    return areFilesLoaded && !isRestarting;
}

// Only when one is due: the panel attaches anew for it.
void CInitPhase::loadApplication()
{
    CAppLoad* const loader = CDataBase::GetInstance()->GetEntry(CAppLoad::ADDRESS);
    if (loader == nullptr || !loader->IsLoadDue())
        return;
    enter(LOAD_SERVER_FILES);
    loader->StartLoading();
    enter(WAIT_SERVER_FILES);
    handleMessagesUntil([=] { return !loader->AppLoadActive(); }, WAIT_FOREVER);
}

// False when the time is up. Devices on serial ports are heard meanwhile: what is touched there must not wait for the
// mainframe and go to air when it is back.
template <class Condition>
bool CInitPhase::handleMessagesUntil(Condition isDone, int ticks)
{
    const s64 start = ticksUp();
    while (!isDone()) {
        if (ticks != WAIT_FOREVER && ticksSince(start) >= ticks)
            return false;
        CMsgBox::GetInstance()->HandleNext(1);
        if (msgQRseCpID != nullptr) {
            const ModelLock model(REQUEST_COMMAND);
            CHAPconv::GetInstance()->PollReceiveQueue();
        }
    }
    return true;
}

// --- the files ---------------------------------------------------------------------------------------------------

void CInitPhase::loadTask()
{
    CTaskList::GetInstance()->Add(LOAD_TASK);
    taskDelay(50);
    {
        const ModelLock model;
        if (!asserted(CDataBase::GetInstance()->GetCurrentAppNo() == 0, "FALSE"))
            CDataBase::GetInstance()->SetCurrentAppNo(0);  // the panel knows one application
    }
    areFilesLoaded = loadMainframeFiles(isRestarting);
}

// --- requests ----------------------------------------------------------------------------------------------------

void CInitPhase::ConnectMF(u32 mainframe)
{
    CIPAddress& addresses = *CIPAddress::GetInstance();
    addresses.SetMyMFAddress(mainframe);
    addresses.WriteNewAddr(CIPAddress::MAINFRAME, mainframe);
    sendConnect();
    RestartPanelRequest();
}

static int SConnMF(unsigned char a, unsigned char b, unsigned char c, unsigned char d)
{
    const ModelLock model;
    if (instance != nullptr)
        instance->ConnectMF(std::bit_cast<u32>(std::array<u8, 4>{a, b, c, d}));
    return OK;
}
SHELL_COMMAND(SConnMF);
SHELL_USAGE(SConnMF, "SConnMF A,B,C,D: the mainframe's address");

// In normal operation the Command task sees the phase after the message in hand, and begins anew.
void CInitPhase::RestartPanelRequest()
{
    traceFrom(1, "%s\n", "RestartPanelRequest");
    if (operationPhase == OP_INIT)
        isRestarting = true;
    SetOperationPhase(OP_INIT);
}

// Only from the mainframe that was asked, and the group must be one of its own: its last two octets are the address's.
// It acknowledges each request, and a new connection sends two: the second answer may come when the panel has set the
// application that it knows.
void CInitPhase::ConnectMFAckReceived(u32 sender, u32 panelGroup, u8 newApplication)
{
    CIPAddress& addresses = *CIPAddress::GetInstance();
    const u32 mainframe = addresses.MyMFAddress();
    if (sender != mainframe || (ntohl(panelGroup ^ mainframe) & 0xFFFF) != 0)
        return;
    traceFrom(1, "***%s***\n", "ConnectMFAckReceived");
    addresses.SetPanelMulticastAddress(panelGroup);
    if (!std::exchange(isAcknowledged, true))
        CDataBase::GetInstance()->SetCurrentAppNo(newApplication);
    CITry::GetInstance()->SendIAmReady();
}

void CInitPhase::sendConnect()
{
    const CITry& me = *CITry::GetInstance();
    CCommandSender().SendTo(ADDR_MAINFRAME, 0, AC_SET_ABSOLUTE, SYSTEM, CSystem::ConnectMF,
                            u32(CIPAddress::GetInstance()->MyAddress()), static_cast<u8>(panelModel()),
                            std::string_view(me.GetMyName()));
}

void CInitPhase::sendNormalOperation(EMsgBoxAddrKind kind)
{
    CCommandSender().SendTo(kind, 0, AC_SET_ABSOLUTE, SYSTEM, CSystem::PanelToNormalOperation);
}

bool CInitPhase::OnShowState()
{
    const auto mainframe = std::bit_cast<std::array<u8, 4>>(CIPAddress::GetInstance()->MyMFAddress());
    const auto side = std::bit_cast<std::array<u8, 4>>(CIPAddress::GetInstance()->MySPAddress());
    io::printf("******* CInitPhase *******\nMyMF=%d.%d.%d.%d MySP=%d.%d.%d.%d MyAppliID=%d\n", mainframe[0],
               mainframe[1], mainframe[2], mainframe[3], side[0], side[1], side[2], side[3],
               CDataBase::GetInstance()->GetCurrentAppNo());
    io::printf("**************************\n");
    return true;
}
