// The devices of the polled bus, the ports that they need, and what the host side says to them.
#include "frameworkStep2/mpk/supervisor.h"

#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/mpk/diagnosis.h"
#include "frameworkStep2/protocol_driver.h"
#include "frameworkStep2/serial_agent.h"
#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

u8 diagOutFlg = 0, diagOutLogNo = 0;

namespace {

constexpr const char* FILE_NAME = "frameworkStep2/mpk/mpksupv";
constexpr const char* DRIVER = "MPK_OUT_DRIVER_V1.0";
constexpr int REST_PASSES = 30;  // a line that has just been set
constexpr std::size_t MOST_SESSION_DATA = 120;

CMpkSupvis* instance = nullptr;

std::string cepOf(u8 port) { return serialPortCep(port + 1u); }

}  // namespace

CMpkSupvis* CMpkSupvis::GetInstance()
{
    if (!instance)
        instance = new CMpkSupvis;
    return instance;
}

int CMpkSupvis::DelInstance()
{
    if (!instance) {
        io::printf("MPK: no instance to delete");
        return -1;
    }
    delete std::exchange(instance, nullptr);
    return 0;
}

CMpkSupvis::CMpkSupvis()
    : inputNews(semBCreate(SEM_Q_PRIORITY, SEM_EMPTY)),
      sessionNews(semBCreate(SEM_Q_PRIORITY, SEM_EMPTY)),
      pollNews(semBCreate(SEM_Q_PRIORITY, SEM_EMPTY))
{
    mailbox.Activate();
    mailbox.RegisterCep("/mta/mpk", address, CepType{}, CepProtocol{}, 0);
    for (u8 port = 0; port < PORTS; port++) {
        ports[port].driverName = DRIVER;
        if (mailbox.ResolveCepByName(cepOf(port).c_str(), ports[port].address) != RV_OK && diagOutFlg)
            logPrintf("\n\rcan not get cep address - file %s line %d", FILE_NAME, __LINE__);
    }
    struct {
        const char* name;
        int priority, stack;
        void (*body)(CMpkSupvis*);
    } const bodies[] = {{"MpkRead", 8, 10000, MpkReadTask},
                        {"MpkPoll", GetTaskPrioNormal() + 2, 10000, MpkPollTask},
                        {"MpkMsgHdl", GetTaskPrioNormal() + 2, 10000, MpkMsgHdlTask},
                        {"MpkSessionMsg", GetTaskPrioNormal() + 2, 6000, MpkSessionMsgTask}};
    for (int* task = tasks; const auto& [name, priority, stack, body] : bodies) {
        *task = taskSpawn(('t' + std::string(name)).c_str(), priority, 0, stack, body, this);
        if (*task++ == ERROR)
            logPrintf("\n\rMPK: can not spawn %sTask !!!\n\r", name);
    }
}

CMpkSupvis::~CMpkSupvis()
{
    for (const int task : tasks)
        taskDelete(task);
    for (u8 port = 0; port < PORTS; port++)
        KillPort(port);
    semDelete(inputNews);
    semDelete(sessionNews);
    semDelete(pollNews);
}

// --- devices ------------------------------------------------------------------------------------------------------

std::shared_ptr<CMpkSupvis::Device> CMpkSupvis::find(int objectId) const
{
    for (const Port& port : ports)
        for (const auto& device : port.devices)
            if (device && device->objectId == objectId)
                return device;
    return nullptr;
}

std::shared_ptr<CMpkSupvis::Device> CMpkSupvis::at(u8 port, u8 slot) const
{
    return port < PORTS && slot < SLOTS ? ports[port].devices[slot] : nullptr;
}

int CMpkSupvis::AssignDevice(int application, const char* typeName, u32 physical, u8 number, u8 tributaryMode,
                             CCallback* callback, CMpkDevice* object)
{
    if (number >= PORTS || physical == 0 || physical == 0xFFFFFFFF)
        return -1;
    Port& port = ports[number];
    if (tributaryMode != port.tributaryMode) {
        logPrintf("\r\nMPK: the given tributary mode %d fit not to the port %d mode %d", tributaryMode, number,
                  port.tributaryMode);
        return -1;
    }
    const auto free = std::ranges::find(port.devices, std::shared_ptr<Device>());
    if (free == port.devices.end()) {
        logPrintf("\n\r MPK: cannot assign a new device to the port %d (too many devices)", number);
        return -1;
    }
    if (!object) {
        logPrintf("\n\r MPK: no object pointer from application");
        return -1;
    }
    auto device = std::make_shared<Device>();
    while (find(device->objectId))
        ++device->objectId;
    const auto isUsed = [&](u8 logical) {
        return std::ranges::any_of(port.devices, [=](const auto& other) { return other && other->logical == logical; });
    };
    if (!tributaryMode)
        for (device->logical = 0; isUsed(device->logical);)
            ++device->logical;
    device->object.reset(object);
    device->callback = callback;
    device->application = application;
    device->param = object->param;
    std::snprintf(device->typeName, sizeof device->typeName, "%s", typeName);
    device->physical = physical;
    device->port = number;
    device->slot = u8(free - port.devices.begin());
    device->tributaryMode = tributaryMode;
    std::snprintf(object->typeName, sizeof object->typeName, "%s", typeName);
    object->objectId = device->objectId;
    object->supervisor = this;
    const int objectId = device->objectId;
    *free = std::move(device);
    updatePorts();
    if (diagOutFlg == MPK_ALL) {
        ShowMpkStatus();
        ShowObjStatus(objectId);
    }
    return objectId;
}

// The records are gone before their objects are released, which may call back.
template <class Question>
int CMpkSupvis::remove(Question&& isWanted)
{
    std::vector<std::shared_ptr<Device>> removed;
    for (Port& port : ports)
        for (auto& device : port.devices)
            if (device && isWanted(*device))
                removed.push_back(std::move(device));
    updatePorts();
    return removed.empty() ? -1 : 0;
}

int CMpkSupvis::DeassignDevice(int application, const char*, u32 physical, u8 port)
{
    return remove([=](const Device& device) {
        return device.application == application && device.physical == physical && device.port == port;
    });
}

int CMpkSupvis::KillApplication(int application)
{
    return remove([=](const Device& device) { return device.application == application; });
}

int CMpkSupvis::KillPort(u8 port)
{
    if (port < PORTS)
        return remove([=](const Device& device) { return device.port == port; });
    logPrintf("\r\nMPK: wrong port argument line %d", __LINE__);
    return -1;
}

// --- ports --------------------------------------------------------------------------------------------------------

// A port is the supervisor's while devices are assigned to it.
void CMpkSupvis::updatePorts()
{
    for (u8 number = 0; number < PORTS; number++) {
        Port& port = ports[number];
        const bool isNeeded = std::ranges::any_of(port.devices, [](const auto& device) { return device != nullptr; });
        if (isNeeded == std::exchange(port.isTaken, isNeeded))
            continue;
        for (auto& queue : port.queues)
            queue.clear();
        if (!isNeeded) {
            serviceMsg(number, PORT_UNSUBSCRIBE);
            continue;
        }
        if (diagOutFlg == MPK_ALL)
            logPrintf("\nCMpkSupvis::GetPort %d", number);
        semGive(pollNews);
        port.increment = 2;
        port.lateAnswers = port.previousLate = port.steadyAnswers = 0;
        if (serviceMsg(number, PORT_SUBSCRIBE) != RV_OK)
            logPrintf("\n\rMPK: cannot get port %d \r\n", number);
        initPort(number);
    }
}

void CMpkSupvis::initPort(u8 number)
{
    constexpr u8 BAUD_RATE[] = {0x00, 0x96, 0x00, 0x00};  // 38400
    Port& port = ports[number];
    port.isBusy = false;
    port.restPasses = REST_PASSES;
    port.pluggedIn = port.driverName;
    std::vector<u8> driver;
    appendText(driver, port.pluggedIn);
    serviceMsg(number, PORT_PLUG_IN, driver);
    serviceMsg(number, PORT_SET_TREP, {&port.tributaryMode, 1});
    serviceMsg(number, PORT_SET_BAUD_RATE, BAUD_RATE);
    serviceMsg(number, PORT_SET_PARITY, std::array<u8, 1>{0x65});
    serviceMsg(number, PORT_SET_DATA_BITS, std::array<u8, 1>{8});
    serviceMsg(number, PORT_SET_STOP_BITS, std::array<u8, 1>{0});
    if (!CProtocolDrv::GetInstance(number + 1u, port.pluggedIn.c_str()) && diagOutFlg)
        logPrintf("\nMPK: no protocol driver instance");
}

RetVal CMpkSupvis::serviceMsg(u8 number, u32 code, std::span<const u8> argument)
{
    Port& port = ports[number];
    if (port.address == CsmAddr() && mailbox.ResolveCepByName(cepOf(number).c_str(), port.address) != RV_OK) {
        logPrintf("\n\rcan not get cep address - name:%s - file %s line %d", cepOf(number).c_str(), FILE_NAME,
                  __LINE__);
        return RV_FAILED;
    }
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (!msg)
        return RV_NO_MSG;
    msg->SetAddr(port.address, address, address);
    msg->SetType(CsmMsg::CSM_MSG_TYPE_SERIAL_MTA_SERVICE);
    msg->SetCode(code);
    if (isLogged(0x80)) {
        logPrintf("\n\r%d Mpk:SendMsgToPort %d myCsmAddr %4X portCsmAddr %4X len %d msg", int(tickGet()), number,
                  address.GetAddr(), port.address.GetAddr(), int(argument.size()));
        logBytes("%2X ", argument);
    }
    const RetVal result = mailbox.SendOrRelease(msg, argument);
    if (result != RV_OK)
        logPrintf("\n\rSendMsg failed - file %s line %d", FILE_NAME, __LINE__);
    return result;
}

int CMpkSupvis::SetTributaryMode(u8 number, u8 mode, const char* driverName)
{
    if (number >= PORTS)
        return -1;
    Port& port = ports[number];
    port.driverName = driverName ? driverName : DRIVER;
    const bool isNew = std::exchange(port.tributaryMode, mode) != mode;
    for (const auto& device : port.devices)
        if (device && device->tributaryMode != mode)
            logPrintf("\nCMpkSupvis::SetTributaryMode - there exist a device %d wich fit not to the new port "
                      "tributary mode !!!",
                      device->slot);
    if (isNew && port.isTaken)
        initPort(number);
    return 0;
}

void CMpkSupvis::MpkMsgHdlTask(CMpkSupvis* own)
{
    for (;;) {
        own->SendNextCmd();
        CsmMsg* const msg = own->mailbox.TakeMsgWithin(WAIT_FOREVER);
        const auto port = std::ranges::find(own->ports, msg->GetSourceAddr(), &Port::address);
        const std::vector<u8> contents = contentsOf(*msg);
        const CsmMsg::MsgType type = msg->GetType();
        if (diagOutFlg == MPK_ALL)
            logPrintf("\n\r%d MPK inp from %4X ", int(tickGet()), msg->GetSourceAddr().GetAddr());
        msg->Release();
        if (port == own->ports.end())
            continue;
        const u8 number = u8(port - own->ports.begin());
        if (diagOutFlg == MPK_ALL)
            logPrintf("port %d found ", number);
        if (type == CsmMsg::CSM_MSG_TYPE_BINARY_DATA)
            own->ProcessMpkMsg(number, contents);
        else
            logPrintf("\n\runknown message type %X from %s - file %s line %d", type, cepOf(number).c_str(), FILE_NAME,
                      __LINE__);
    }
}

// --- the host side ------------------------------------------------------------------------------------------------

int CMpkSupvis::ProcessSessionMsg(int objectId, u8* data)
{
    const auto device = find(objectId);
    if (!device)
        return -1;
    device->object->OnHostMsg(data);
    return 0;
}

int CMpkSupvis::SendObjectSessionMsg(int objectId, const u8* data, u8 length)
{
    return SendObjectSessionMsg(objectId, 0, data, length, 0);
}

int CMpkSupvis::SendObjectSessionMsg(int objectId, u8 code, const u8* data, u8 length, u8 extra)
{
    queueSessionMsg(sessionMsgs, {objectId, code, extra, {data, data + length}});
    return 0;
}

int CMpkSupvis::SendObjectSessionMsgExtra(int objectId, u8 code, const u8* data, u8 length, u8 extra)
{
    queueSessionMsg(extraSessionMsgs, {objectId, code, extra, {data, data + length}});
    return 0;
}

void CMpkSupvis::queueSessionMsg(std::deque<SessionMsg>& queue, SessionMsg msg)
{
    msg.data.resize(std::min(msg.data.size(), MOST_SESSION_DATA));
    queue.push_back(std::move(msg));
    semGive(sessionNews);
}

void CMpkSupvis::MpkSessionMsgTask(CMpkSupvis* own)
{
    for (;;) {
        semTake(own->sessionNews, WAIT_FOREVER);
        for (auto* const queue : {&own->sessionMsgs, &own->extraSessionMsgs}) {
            while (!queue->empty()) {
                SessionMsg msg = std::move(queue->front());
                queue->pop_front();
                const auto device = own->find(msg.objectId);
                if (device && device->callback)
                    device->callback->OnSessionMsg(msg.objectId, msg.code, msg.data.data(), u8(msg.data.size()),
                                                   msg.extra);
                else
                    logPrintf("\n\rMPK: can not send object msg (callbackPt = NULL)");
            }
        }
    }
}

// --- shell --------------------------------------------------------------------------------------------------------

void CMpkSupvis::ShowMpkStatus() const
{
    io::printf("\n\robjId appliNo device  trib logAdr  physAdr port status  lineStat protDrv");
    for (const Port& port : ports)
        for (const auto& device : port.devices)
            if (device)
                io::printf("\n\r %2d    %2d     %8s  %d    %2d   %8X  %2d %s%s %14s", device->objectId,
                           device->application, device->typeName, device->tributaryMode, device->logical,
                           device->physical, device->port, device->isConnected ? "CONNECT" : "DISCONN",
                           port.isBusy ? " ACTIVE" : "  IDLE ", port.driverName.c_str());
    io::printf("\n\r\n\r");
}

void CMpkSupvis::ShowObjStatus(int objectId) const
{
    const auto device = find(objectId);
    if (!device) {
        io::printf(" object id not found !!!");
        return;
    }
    const MpkDeviceParam& param = device->param;
    io::printf("\n\r objPt  - current counter --  ------------   deviceParam  -----------\n\r"
               "        pMain pNew upd pTout  detailedName pPrior uPrior pCycle uCycle\n\r"
               "%8X %3d  %3d  %3d  %3d    %.10s     %X      %X    %3d     %3d\r\n\r\n",
               u32(reinterpret_cast<std::uintptr_t>(device->object.get())), device->pMain, device->pNew, device->upd,
               device->pTout, param.detailedName, param.pPrior, param.uPrior, param.pCycle, param.uCycle);
    io::printf("\n\r ***************** device status ******************\n\r");
    device->object->ShowStatus();
}

void CMpkSupvis::ShowAppStatus(int objectId) const
{
    const auto device = find(objectId);
    if (device && device->callback)
        device->callback->ShowStatus();
}

void CMpkSupvis::SetDevDebugMode(int objectId, u8 mode)
{
    if (const auto device = find(objectId))
        device->object->debugMode = mode;
    io::printf("\nlogPrintEnable() to enable outputs !");
}

static void MpkShowDev() { CMpkSupvis::GetInstance()->ShowMpkStatus(); }
static void MpkShowObj(int objectId) { CMpkSupvis::GetInstance()->ShowObjStatus(objectId); }
static void MpkShowApp(int objectId) { CMpkSupvis::GetInstance()->ShowAppStatus(objectId); }
static void MpkDevDebug(int objectId, u8 mode) { CMpkSupvis::GetInstance()->SetDevDebugMode(objectId, mode); }

static int MpkHostMsg(int objectId, char* data)
{
    return *data != '\0' ? CMpkSupvis::GetInstance()->ProcessSessionMsg(objectId, reinterpret_cast<u8*>(data)) : -1;
}

static void MpkSupvisDiag(u8 flags, u8 logical)
{
    diagOutFlg = flags;
    diagOutLogNo = logical;
}

SHELL_COMMAND(MpkShowDev);
SHELL_COMMAND(MpkShowObj);
SHELL_COMMAND(MpkShowApp);
SHELL_COMMAND(MpkHostMsg);
SHELL_COMMAND(MpkDevDebug);
SHELL_COMMAND(MpkSupvisDiag);
