// The frames of the polled bus, and the passes in which devices are found, asked and given up.
//
// A pass comes every 4 ticks. One command at a time is on its way on each port: its answer, or the time-out, lets the
// next one follow. What comes while none is on its way was late, and lengthens the time-out.
#include "frameworkStep2/mpk/supervisor.h"

#include "frameworkStep2/log.h"
#include "frameworkStep2/mpk/diagnosis.h"
#include "frameworkStep2/protocol_driver.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstring>
#include <numeric>

namespace {

constexpr int PASS_TICKS = 4;
constexpr int FIND_PASSES = 200, FIND_AGAIN_PASS = 100;  // of a device that is not there
constexpr int MOST_TIMEOUTS = 2;                         // of a device in a row
constexpr int MOST_SILENT_PASSES = 150;                  // of a foreign controller
constexpr int MOST_LATE = 5, MOST_INCREMENT = 5, MOST_STEADY = 10;
constexpr int SLOWEST_CYCLE = 10;
constexpr std::size_t LONGEST_FRAME = 20, LONGEST_QUEUE = 139, DROPPED = 10;
constexpr u8 ALL = 0xFF;
constexpr u8 POLL_NEW = 0xFF, MAIN_POLL = 0;

u8 CMD_PROCESSING_TOUT = 0;  // passes that a command has at least
SHELL_VARIABLE(CMD_PROCESSING_TOUT);

// With it all bytes of a frame add up to 0.
u8 CalcChecksum(std::span<const u8> bytes) { return u8(-std::accumulate(bytes.begin(), bytes.end(), 0)); }

std::vector<u8> withChecksum(std::vector<u8> frame)
{
    frame.push_back(CalcChecksum(frame));
    return frame;
}

}  // namespace

// --- frames -------------------------------------------------------------------------------------------------------

int CMpkSupvis::queueFrame(Device& device, u8 queue, std::vector<u8> frame)
{
    Port& port = ports[device.port];
    auto& frames = port.queues[queue & 1];
    if (frames.size() == LONGEST_QUEUE) {
        logPrintf("\n\rMPK: sendQueue %x port %d full\r\n", queue & 1, device.port);
        frames.erase(frames.begin(), frames.begin() + DROPPED);
        for (const auto& other : port.devices)
            if (other && other->param.pCycle < SLOWEST_CYCLE)
                ++other->param.pCycle;
        if (diagOutFlg)
            logPrintf("\nfrequency of PollNew messages reduced for port %d!!!", device.port);
    }
    frames.push_back({device.logical, device.slot, std::move(frame)});
    SendNextCmd();
    return 0;
}

void CMpkSupvis::SendNextCmd()
{
    for (u8 number = 0; number < PORTS; number++) {
        Port& port = ports[number];
        auto& queue = port.queues[port.queues[1].empty() ? 0 : 1];
        if (queue.empty() || port.isBusy || port.restPasses > 0)
            continue;
        const Frame frame = std::move(queue.front());
        queue.pop_front();
        if (!port.tributaryMode) {
            port.isBusy = true;
            port.slot = frame.slot;
            port.timeout = CMD_PROCESSING_TOUT + port.increment;
        }
        if (sendToDriver(number, frame.bytes) == CProtocolDrv::NOT_NOW) {
            port.isBusy = false;
            queue.push_front(frame);
        }
    }
}

// Answers what the driver says, and nothing without one.
std::optional<u16> CMpkSupvis::sendToDriver(u8 number, std::span<const u8> bytes)
{
    const DriverLock lock;
    CProtocolDrv* const driver = CProtocolDrv::GetInstance(number + 1u, ports[number].pluggedIn.c_str());
    if (!lock || !driver)
        return std::nullopt;
    if (diagOutFlg != 0)
        logPrintf("\n 1 %d MPK: ", int(tickGet()));
    std::vector<u8> sent(bytes.begin(), bytes.end());
    return driver->TxMessage(sent.data(), u8(sent.size()));
}

void CMpkSupvis::MainDefPollCmd(Device& device)
{
    const u32 physical = device.physical;
    queueFrame(device, 1,
               withChecksum({ALL, 7, MAIN_POLL, u8(physical >> 24), u8(physical >> 16), u8(physical >> 8), u8(physical),
                             device.logical}));
}

void CMpkSupvis::PollNewCmd(Device& device) { queueFrame(device, device.param.pPrior, {device.logical, POLL_NEW}); }

int CMpkSupvis::MainInitRespCmd(u8 port, u8 slot)
{
    const auto device = at(port, slot);
    return device ? queueFrame(*device, 1, withChecksum({device->logical, 6, 4, 1, 0, 0, 0})) : -1;
}

int CMpkSupvis::MainReset(u8 port, u8 slot)
{
    const auto device = at(port, slot);
    return device ? queueFrame(*device, 1, withChecksum({device->logical, 2, 1})) : -1;
}

int CMpkSupvis::SendCtrlObjectMpkMsg(int objectId, u8 queue, const u8* frame)
{
    const auto device = find(objectId);
    const std::size_t count = frame[1];
    if (!device || count == 0 || count + 2 > LONGEST_FRAME)
        return -1;
    std::vector<u8> bytes(frame, frame + count + 1);
    bytes[0] = device->logical;
    if (isLogged(MPK_FRAMES, device->logical)) {
        logPrintf("\n\r%d MPK msg<: %x ", int(tickGet()), count > 1 ? bytes[2] : 0);
        logBytes("%x ", std::span<const u8>(bytes).subspan(std::min<std::size_t>(bytes.size(), 3)));
    }
    return queueFrame(*device, queue, withChecksum(std::move(bytes)));
}

int CMpkSupvis::SendTribObjectMpkMsg(int objectId, const u8* frame, u8 length)
{
    const auto device = find(objectId);
    if (!device)
        return -1;
    std::vector<u8> bytes(frame, frame + length);
    if (length > 2) {
        bytes[1] = device->logical;
        bytes.back() = CalcChecksum(std::span(bytes).subspan(1, length - 2u));
    }
    if (isLogged(MPK_FRAMES, device->logical)) {
        logPrintf("\n\r%d MPK msg<: ", int(tickGet()));
        logBytes("%x ", bytes);
    }
    if (sendToDriver(device->port, bytes))
        return 0;
    logPrintf("\nMPK: no protocol driver instance");
    return -1;
}

// --- answers, as the controller -----------------------------------------------------------------------------------

int CMpkSupvis::ProcessMpkMsg(u8 port, std::span<const u8> msg)
{
    if (port >= PORTS)
        return -1;
    if (ports[port].tributaryMode) {
        TMpkCommand command;
        std::memcpy(&command, msg.data(), std::min(msg.size(), sizeof command));
        return ProcessTribMpkMsg(port, command);
    }
    TMpkMessage answer;
    std::memcpy(&answer, msg.data(), std::min(msg.size(), sizeof answer));
    return ProcessCtrlMpkMsgTask(port, answer);
}

int CMpkSupvis::ProcessCtrlMpkMsg(u8 port, const TMpkMessage* msg)
{
    constexpr std::size_t MOST = 400;
    if (port >= PORTS || input.size() == MOST)
        return -1;
    input.push_back({port, *msg});
    semGive(inputNews);
    return 0;
}

void CMpkSupvis::MpkReadTask(CMpkSupvis* own)
{
    for (;;) {
        semTake(own->inputNews, WAIT_FOREVER);
        while (!own->input.empty()) {
            const auto [port, msg] = own->input.front();
            own->input.pop_front();
            own->ProcessCtrlMpkMsgTask(port, msg);
            own->SendNextCmd();
        }
    }
}

void CMpkSupvis::noteLateAnswer(Port& port)
{
    if (diagOutFlg)
        logPrintf(" ACK delayed %d", port.lateAnswers + 1);
    if (++port.lateAnswers <= MOST_LATE)
        return;
    port.lateAnswers = 0;
    port.increment = std::min(port.increment + 1, MOST_INCREMENT);
    if (diagOutFlg)
        logPrintf(" cmd processing tout %d (+%d)", CMD_PROCESSING_TOUT, port.increment);
}

// After a while without another late one, those before count no more.
void CMpkSupvis::noteAnswerInTime(Port& port)
{
    const bool isSteady = port.lateAnswers > 0 && port.lateAnswers == port.previousLate;
    port.steadyAnswers = isSteady ? port.steadyAnswers + 1 : 0;
    if (port.steadyAnswers > MOST_STEADY)
        port.steadyAnswers = port.lateAnswers = 0;
    port.previousLate = port.lateAnswers;
}

void CMpkSupvis::logAnswer(const Device& device, const TMpkMessage& answer) const
{
    switch (answer.control) {
    case TMpkMessage::ACK:
        if (isLogged(MPK_ACKS, device.logical))
            logPrintf(" %d ACK", int(tickGet()));
        break;
    case TMpkMessage::NACK:
        logPrintf("\n\r%d MPK: NACK from device %X at port %d\n\r", int(tickGet()), device.physical, device.port);
        break;
    case TMpkMessage::STX:
        if (isLogged(MPK_ANSWERS, device.logical)) {
            logPrintf("\n\r%d STX msg>: %x ", int(tickGet()), answer.kind);
            logBytes("%x ", std::span(answer.data).first(std::min<std::size_t>(answer.length, sizeof answer.data)));
        }
        break;
    default:
        if (diagOutFlg)
            logPrintf("\n\rMPK: unknown cntlChar %x \n\r", answer.control);
    }
}

// Whoever answers, it is taken for the device that was asked.
int CMpkSupvis::ProcessCtrlMpkMsgTask(u8 number, TMpkMessage msg)
{
    Port& port = ports[number];
    const auto device = port.devices[port.slot];
    if (!port.isTaken || !device)
        return -1;
    if (!port.isBusy) {
        if (diagOutFlg)
            logPrintf("\n\r%d MPK: ill. message from port %d status %x", int(tickGet()), number, 0);
        if (msg.control == TMpkMessage::ACK)
            noteLateAnswer(port);
        return -1;
    }
    noteAnswerInTime(port);
    const bool isAnswer = msg.control == TMpkMessage::ACK || msg.control == TMpkMessage::STX;
    const bool isNew = isAnswer && !std::exchange(device->isConnected, true);
    if (isAnswer)
        device->pTout = 0;
    logAnswer(*device, msg);
    // Its application may remove the device from here on. What it sends waits until it is done, so that the urgent
    // frames go first.
    if (msg.control == TMpkMessage::STX && msg.kind != 3 && msg.kind != 5)
        device->object->OnResponse(&msg);
    else if (msg.control == TMpkMessage::STX)
        device->object->OnInit();
    if (isNew) {
        device->pNew = device->param.pCycle;
        device->upd = device->param.uCycle;
        device->object->OnInit();
        tell(*device, true);
    }
    port.isBusy = false;
    return 0;
}

void CMpkSupvis::tell(Device& device, bool isConnected)
{
    device.isConnected = isConnected;
    if (diagOutFlg)
        logPrintf("\n\rMPK: %s %X on port %d %s !!!\n\r",
                  isConnected && ports[device.port].tributaryMode ? "trib device" : "device", device.physical,
                  device.port, isConnected ? "connected" : "disconnected");
    queueSessionMsg(sessionMsgs, {device.objectId, 1, isConnected, {}});
}

// --- commands, as a tributary -------------------------------------------------------------------------------------

int CMpkSupvis::ProcessTribMpkMsg(u8 number, TMpkCommand command)
{
    Port& port = ports[number];
    if (isLogged(MPK_COMMANDS, command.logical) || (isLogged(MPK_COMMANDS) && command.logical == ALL)) {
        constexpr u8 LONGEST_SHOWN = 49;
        logPrintf("\n\rtrib cmd port %d : %x %x %x ", number, command.logical, command.count, command.command);
        logBytes("%x ", std::span(command.data).first(command.count <= LONGEST_SHOWN ? command.count : 0));
    }
    const u32 physical =
        u32(command.data[0]) << 24 | u32(command.data[1]) << 16 | u32(command.data[2]) << 8 | command.data[3];
    const bool isForAll = command.logical == ALL;
    if (isForAll && command.command != MAIN_POLL)
        return 0;
    const auto found = std::ranges::find_if(port.devices, [&](const auto& device) {
        return device &&
               (isForAll ? device->physical == physical : device->isConnected && device->logical == command.logical);
    });
    if (found == port.devices.end()) {
        if (diagOutFlg && !isForAll)
            logPrintf("\nilligal msg to logAdr %d from port %d", command.logical, number);
        return 0;
    }
    const auto device = *found;
    device->pTout = 0;
    const bool isNew = isForAll && !device->isConnected;
    if (isForAll)
        device->logical = command.data[4];
    if (isNew) {
        tell(*device, true);
        device->object->OnInit();
    }
    device->object->OnCommand(&command);
    return 0;
}

// --- the passes ---------------------------------------------------------------------------------------------------

void CMpkSupvis::MpkPollTask(CMpkSupvis* own)
{
    for (;; taskDelay(PASS_TICKS)) {
        while (std::ranges::none_of(own->ports, &Port::isTaken))
            semTake(own->pollNews, WAIT_FOREVER);
        for (u8 number = 0; number < PORTS; number++) {
            Port& port = own->ports[number];
            if (!port.isTaken || (port.restPasses > 0 && --port.restPasses > 0))
                continue;
            if (port.tributaryMode)
                own->pollTributary(port);
            else
                own->pollController(number);
        }
        own->SendNextCmd();
    }
}

void CMpkSupvis::pollController(u8 number)
{
    Port& port = ports[number];
    if (port.isBusy && --port.timeout <= 0) {
        port.isBusy = false;
        if (isLogged(MPK_TIMEOUTS))
            logPrintf(" %d tout portId %d", int(tickGet()), port.slot);
        const auto device = port.devices[port.slot];
        if (device && device->isConnected && ++device->pTout > MOST_TIMEOUTS)
            tell(*device, false);
    }
    for (u8 slot = 0; slot < SLOTS; slot++)
        if (const auto device = port.devices[slot])
            pollDevice(*device);
}

void CMpkSupvis::pollDevice(Device& device)
{
    if (!device.isConnected) {
        if (device.pMain < 1) {
            device.pMain = FIND_PASSES;
            MainDefPollCmd(device);
            return;
        }
        if (device.pMain-- == FIND_AGAIN_PASS)
            PollNewCmd(device);
        return;
    }
    if (device.pNew > 0)
        --device.pNew;
    if (device.pNew == 0) {
        device.pNew = device.param.pCycle;
        PollNewCmd(device);
    }
    if (device.upd-- > 0)
        return;
    device.upd = device.param.uCycle;
    device.object->OnUpdate();
}

void CMpkSupvis::pollTributary(Port& port)
{
    for (u8 slot = 0; slot < SLOTS; slot++) {
        const auto device = port.devices[slot];
        if (!device || !device->isConnected || ++device->pTout <= MOST_SILENT_PASSES)
            continue;
        device->logical = NO_NUMBER;
        device->pTout = 0;
        tell(*device, false);
    }
}
