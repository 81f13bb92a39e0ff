#include "frameworkStep2/serial_agent.h"

#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/protocol_driver.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

u8 SerialMta_is_ready_ = 0;

namespace {

constexpr u32 MOST_TO_PORT = 256;

u8 serialMtaDiag = 0;
void SetSerialMtaDebug(u8 bits) { serialMtaDiag = bits; }
SHELL_COMMAND(SetSerialMtaDebug);

struct SerialMta {
    RetVal Init();
    [[noreturn]] void EventLoop();

    std::array<SmpteCep, 4> endPoints;  // as many as the polled bus asks for
    CsmMsn mailbox;
};

RetVal SerialMta::Init()
{
    mailbox.Activate();
    RetVal result = RV_OK;
    for (u32 port = 1; auto& endPoint : endPoints)
        result = endPoint.open(mailbox, port++);
    return result;
}

void SerialMta::EventLoop()
{
    for (;;) {
        CsmMsg* const msg = mailbox.TakeMsgWithin(WAIT_FOREVER);
        const auto found = std::ranges::find(endPoints, msg->GetDestAddr(), &SmpteCep::GetAddr);
        if (found != endPoints.end())
            found->ProcessMsg(*msg);
        msg->Release();
    }
}

void SerialMtaMain()
{
    io::printf("\nThe SERIAL MTA is starting ...");
    auto* const agent = new SerialMta;
    if (agent->Init() == RV_OK) {
        io::printf("\nThe SERIAL MTA is now ready.");
        SerialMta_is_ready_ = 1;
        agent->EventLoop();
    }
    io::printf("\n*****ERROR:Could not initialize the Serial MTA\n\nThe Serial MTA is going away. Bye!\n");
}

}  // namespace

int SerialMtaStart()
{
    const int task = taskSpawn("tSerialMta", 12, 0, 10000, SerialMtaMain);
    if (task == ERROR)
        io::printf("\n*****ERROR:taskspawn of SERIAL MTA failed\n");
    return task;
}

// --- an end point -------------------------------------------------------------------------------------------------

std::string serialPortCep(u32 port) { return "/mta/serial/smpte/port" + std::to_string(port); }

RetVal SmpteCep::open(CsmMsn& itsMailbox, u32 itsPort)
{
    mailbox = &itsMailbox;
    port = itsPort;
    portDriver = CPortDrv::GetInstance(port, this);
    return mailbox->RegisterCep(serialPortCep(port).c_str(), address, CepType{}, CepProtocol{}, 0);
}

bool SmpteCep::HaveThisSubscriber(const CsmAddr& addr) const
{
    return addr != CsmAddr() && std::ranges::find(subscribers, addr) != subscribers.end();
}

RetVal SmpteCep::AddSubscriber(const CsmAddr& addr)
{
    if (addr == CsmAddr() || HaveThisSubscriber(addr))
        return RV_BAD_PARAM;
    const auto free = std::ranges::find(subscribers, CsmAddr());
    if (free == subscribers.end()) {
        logPrintf("\nSmpteCEP:Empty slot not found!");
        return RV_FAILED;
    }
    *free = addr;
    return RV_OK;
}

RetVal SmpteCep::RemoveSubscriber(const CsmAddr& addr)
{
    if (!HaveThisSubscriber(addr))
        return RV_BAD_PARAM;
    *std::ranges::find(subscribers, addr) = CsmAddr();
    return RV_OK;
}

RetVal SmpteCep::ProcessMsg(CsmMsg& msg)
{
    constexpr auto OTHER_SERVICE = CsmMsg::MsgType(0x42);
    if (msg.GetType() == CsmMsg::CSM_MSG_TYPE_SERIAL_MTA_SERVICE || msg.GetType() == OTHER_SERVICE) {
        DumpCsmMsg(&msg, "frameworkStep2/SerialMta", __LINE__, "HandleServiceMsg");
        return HandleServiceMsg(msg);
    }
    if (!HaveThisSubscriber(msg.GetSourceAddr()) || !portDriver)
        return RV_OK;
    std::vector<u8> contents = contentsOf(msg);
    const int length = int(std::min<std::size_t>(contents.size(), MOST_TO_PORT));
    if (serialMtaDiag & 0x01)
        logPrintf("\n%d MsgToPort len %d", int(tickGet()), length);
    contents.push_back(0);  // a message without bytes is read as a control code
    return portDriver->MsgToPort(contents.data(), length);
}

RetVal SmpteCep::HandleServiceMsg(CsmMsg& msg)
{
    const CsmAddr& from = msg.GetSourceAddr();
    if (msg.GetCode() == PORT_SUBSCRIBE)
        return AddSubscriber(from);
    if (msg.GetCode() == PORT_UNSUBSCRIBE)
        return RemoveSubscriber(from);
    if (!HaveThisSubscriber(from) || !portDriver)
        return RV_OK;

    const std::vector<u8> contents = contentsOf(msg);
    Reader argument(contents);
    if (contents.empty())
        return RV_FAILED;
    if (msg.GetCode() == PORT_PLUG_IN) {
        plugIn(takeText(argument), from);
        return RV_OK;
    }
    TPortDrvParam settings = portDriver->GetPortParam();
    Stored<s32> baudRate = settings.baudRate;
    switch (msg.GetCode()) {
    case PORT_SET_PARITY:
        argument.take(settings.parity);
        break;
    case PORT_SET_BAUD_RATE:
        argument.take(baudRate);
        settings.baudRate = baudRate;
        break;
    case PORT_SET_DATA_BITS:
        argument.take(settings.dataBits);
        break;
    case PORT_SET_STOP_BITS:
        argument.take(settings.stopBits);
        break;
    case PORT_SET_TREP:
        argument.take(settings.trep);
        break;
    default:
        return RV_OK;
    }
    portDriver->SetPortParam(settings);
    return portDriver->InitPort(1);
}

// A subscriber takes out only what it has plugged in itself: another may serve the port by now.
void SmpteCep::plugIn(const std::string& driver, const CsmAddr& by)
{
    if (driver.empty() || driver[0] < ' ' || driver[0] > '~') {
        if (pluggedBy == by)
            CProtocolDrv::DelPlugIn(port);
        return;
    }
    const DriverLock lock;
    pluggedBy = by;
    CProtocolDrv* const basic = CProtocolDrv::GetBasicInstance(driver.c_str());
    if (!basic || !lock) {
        CProtocolDrv::DelPlugIn(port);
        logPrintf("\nSmpteCep::HandleServiceMsg didn't found protocol drv %s", driver.c_str());
        return;
    }
    if (serialMtaDiag)
        logPrintf("\nSmpteCep::HandleServiceMsg add plug in portRef %d", int(port));
    const int result = basic->AddPlugIn(port);
    if (serialMtaDiag)
        logPrintf(result == -1 ? " not successful" : " done");
}

RetVal SmpteCep::MsgFromPort(u32 tick, std::span<const u8> data)
{
    const auto to = std::ranges::find_if(subscribers, [](const CsmAddr& addr) { return addr != CsmAddr(); });
    if (to == subscribers.end())
        return RV_OK;
    CsmMsg* const msg = mailbox->NeedNewMsg();
    if (!msg)
        return RV_NO_MSG;
    msg->SetType(CsmMsg::CSM_MSG_TYPE_BINARY_DATA);
    msg->SetCreationTime(tick);
    msg->SetAddr(*to, address, address);
    if (serialMtaDiag & 0x10)
        logPrintf("\n%d MsgFromPort", int(tickGet()));
    return mailbox->SendOrRelease(msg, data);
}
