// The service that the panel grants, and what keeps it alive.
#include "frameworkStep2/host_agent.h"

#include "frameworkStep2/configuration.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

u8 HostMta_is_ready_ = 0;

namespace {

constexpr int POLL_TICKS = 4;
constexpr u32 POLLS_A_TICKLE = 452;
constexpr int FIRST_WAIT_TICKS = 60, WAIT_TICKS = 30;
constexpr int WAITS_A_REQUEST = 5;
constexpr int LED = 0x8000;

HostMta* Host_mta_pt = nullptr;
u8 ledDiag = 0;

int HostMtaMain()
{
    io::printf("\n--------------------------------------------------------\nThe Host I/F MTA is starting.");
    if (!Host_mta_pt)
        Host_mta_pt = new HostMta;
    if (Host_mta_pt->Init() == RV_OK)
        Host_mta_pt->Run();
    io::printf("\n*****ERROR:Could not initialize the Host MTA\n");
    Host_mta_pt->Shutdown();
    return 0;
}

}  // namespace

int HostMtaStart()
{
    const int task = taskSpawn("tHostMta", 20, 0, 16384, HostMtaMain);
    if (task == ERROR)
        io::printf("\n*****ERROR:taskspawn of Host MTA failed\n");
    return task;
}

RetVal HostMta::Init()
{
    const RetVal result = port.OpenConnection();
    taskDelay(5);
    if (result != RV_OK) {
        io::printf("\n*****ERROR:Transport Init failed, exiting!!!");
        return result;
    }
    mailbox.Activate();
    if (mailbox.RegisterCep(HOST_CEP, ownAddress, CepType{}, CepProtocol{}, 0) != RV_OK) {
        io::printf("\n*****ERROR:Could not register Host CEP");
        ownAddress = CsmAddr();
    }
    const RetVal found = mailbox.ResolveCepByName(CONFIGURATION_CEP, configurationManager);
    if (found != RV_OK)
        io::printf("\n-ERROR-:Could not resolve Cfg Mgr to an addr\n");
    return found;
}

void HostMta::Run()
{
    HostMta_is_ready_ = 1;
    SetupService();
    EventLoop();
}

void HostMta::Shutdown()
{
    port.CloseConnection();
    io::printf("\n**********************************************\nThe Host MTA is going away. Bye!\n");
}

// Asks until the panel answers, which may start later. Until then it has nothing else to say.
void HostMta::SetupService()
{
    SendHapRmtRqstServiceMsg();
    io::printf("\nWaiting for Host response to our service request.\n");
    taskDelay(FIRST_WAIT_TICKS);
    for (int waits = 1; !isServiceGranted; waits++) {
        logPrintf(".");
        if (port.RetreiveNextHostMsg() > 0) {
            const HapHeader* const msg = port.GetNextMsg();
            if (msg && msg->GetType() == ADMIN_MSG_TYPE && msg->GetCode() == HST_MSG_RQST_SERVICE_RPLY)
                HandleHstRqstServiceRply(*msg);
        }
        if (waits == WAITS_A_REQUEST && !isServiceGranted) {
            waits = 0;
            logPrintf("\rSending another service request to Host.         ");
            SendHapRmtRqstServiceMsg();
        }
        taskDelay(WAIT_TICKS);
    }
    io::printf("\nThe Host has granted our service request.\n");
}

void HostMta::EventLoop()
{
    logPrintf("\nThe Host I/F MTA is ready.");
    for (s64 lastPoll = ticksUp();;) {
        for (CsmMsg* msg = mailbox.TakeMsgWithin(POLL_TICKS); msg; msg = mailbox.GetNextMsg()) {
            HandleCsmMsg(*msg);
            msg->Release();
        }
        if (ticksSince(lastPoll) >= POLL_TICKS) {
            lastPoll = ticksUp();
            poll();
        }
    }
}

void HostMta::poll()
{
    if (ledDiag)
        LEDTestOut(LED, tickGet() % 10 == 0 ? LED : 0);
    port.SendTrmBuf();
    while (port.RetreiveNextHostMsg() > 0)
        while (const HapHeader* const msg = port.GetNextMsg())
            HandleHostMsg(*msg);
    if (++pollsSinceTickle == POLLS_A_TICKLE)
        SendHapRmtTickleMsg();
}

void HostMta::SendHapRmtTickleMsg()
{
    pollsSinceTickle = 0;
    struct {
        u8 mode = 0;
        Stored<u32> tick;
    } params;
    params.tick = tickGet() + port.IsCollecting();
    HapMsg msg(NeedMsgId(), ADMIN_MSG_TYPE, RMT_TICKLE, 0, {reinterpret_cast<const u8*>(&params), sizeof params});
    port.SendHapMsg(msg, HostPort::Force::yes, HostPort::Collect::yes);
}

void HostMta::SendHapRmtRqstServiceMsg()
{
    constexpr u8 SERVICE[16] = {'V', 'Q', '7', '0', ' ', 'R', 'S', 'E'};
    HapMsg msg(NeedMsgId(), ADMIN_MSG_TYPE, RMT_MSG_RQST_SERVICE, 0, SERVICE);
    port.SendMsg(msg);
    isServiceGranted = false;
}

// --- administration -----------------------------------------------------------------------------------------------

RetVal HostMta::HandleHapAdminMsg(const HapHeader& msg)
{
    switch (msg.GetCode()) {
    case HST_TICKLE:
        setClock(msg);
        if (msg.GetParamSize() > 5)
            SetClkRate(s8(msg.params()[5]));
        return answer(msg, HAP_MSG_ACK);
    case HST_SET_SYSTEM_CLOCK:
        setClock(msg);
        return RV_OK;
    case HST_MSG_RQST_SERVICE_RPLY:
        return HandleHstRqstServiceRply(msg);
    case HAP_MSG_REJECT:
    case HAP_MSG_ACK:
    case HAP_TERMINATE_SERVICE:
        DumpHapMsg(msg);
        return RV_OK;
    default:
        return RV_BAD_PARAM;
    }
}

RetVal HostMta::HandleHstRqstServiceRply(const HapHeader& msg)
{
    constexpr std::size_t COLLECTION = 17;
    DumpHapMsg(msg);
    port.SetHostMsgCollection(msg.GetParamSize() > COLLECTION && msg.params()[COLLECTION]);
    port.PlaceInService();
    isServiceGranted = true;
    return RV_OK;
}

// Two ticks are a frame.
void HostMta::setClock(const HapHeader& msg)
{
    DumpHapMsg(msg);
    Reader params(msg.params());
    u8 mode = 0;
    Stored<u32> value;
    if (!params.take(mode) || !params.take(value) || mode > 1)
        return;
    const u32 ticks = mode == 0 ? value + 1 : value * 2;
    tickSet(ticks);
    TsmSetSysClock({ticks / 2, ticks % 2 ? TsmTime::ODD : TsmTime::EVEN});
}

RetVal HostMta::answer(const HapHeader& msg, u8 code, std::span<const u8> params)
{
    HapMsg reply(msg.GetId() | 0x80000000, ADMIN_MSG_TYPE, code, msg.GetSession(), params);
    return port.SendMsg(reply);
}

// --- shell --------------------------------------------------------------------------------------------------------

static void ShowRSESessions()
{
    io::printf("\n **************** current sessions ****************\n session  subscriber");
    for (const HostSession& session : Host_mta_pt ? Host_mta_pt->sessions : decltype(HostMta::sessions)())
        if (session.number)
            io::printf("\n  %d      %4X", session.number, session.subscriber.GetAddr());
    io::printf("\n\n");
}

static CMsgTrace& hostTrace()
{
    static CMsgTrace none(1, 1, 0);
    return Host_mta_pt ? Host_mta_pt->port.trace : none;
}
static void EnableHostTrace() { hostTrace().Enable(); }
static void DisableHostTrace() { hostTrace().Disable(); }
static void ShowHostTrace() { hostTrace().Show(); }
static void ClearHostTrace() { hostTrace().Clear(); }

static void HostMtaLEDDiag(u8 on)
{
    ledDiag = on;
    SetLEDTestOutMode(on ? 3 : 0);
    if (on)
        io::printf("\n please suspend the tLauflicht task (ts tLauflicht)\n LEDTestOut 0xffff,0 to clear all LEDs\n"
                   "\n+-TOP LED-----------------------+---------------+-----------+-----------+"
                   "\n|tick mod|       |      |       |      | -- X --|           | --- X --- |"
                   "\n|10 == 0 |       |      |       |      |  |  |  |  |  |  |  |  |  |  |  |"
                   "\n+-------------------------------+---------------+-----------+-----------+");
}

SHELL_COMMAND(ShowRSESessions);
SHELL_COMMAND(EnableHostTrace);
SHELL_COMMAND(DisableHostTrace);
SHELL_COMMAND(ShowHostTrace);
SHELL_COMMAND(ClearHostTrace);
SHELL_COMMAND(HostMtaLEDDiag);
