#include "frameworkStep2/port.h"

#include "frameworkStep2/contents.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/protocol_driver.h"
#include "frameworkStep2/serial_agent.h"
#include "frameworkStep2/tasks.h"
#include "frameworkStep2/trace.h"
#include "platform/board/serial.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

namespace {

constexpr int MOST_WAITS = 5;
constexpr u32 ALL_PORTS = 0xFF;

std::array<CPortDrv*, CPortDrv::PORTS> ports{};
SEM_ID txTaskSem = nullptr, rxTaskSem = nullptr;

// --- diagnosis ----------------------------------------------------------------------------------------------------

enum Diagnosis : u8 { TO_PORT = 0x02, TRANSFER = 0x04, SHORT = 0x10, TO_MTA = 0x20, TO_CEP = 0x40, INTERRUPT = 0x80 };
enum Led : u16 {
    LED_TO_PORT = 0x8000,
    LED_TRANSFER = 0x4000,
    LED_REQUEST = 0x2000,
    LED_RECEIVED = 0x1000,
    LED_TO_MTA = 0x0800,
};

u8 diagStat = 0, diagAscii = 0, ledDiag = 0;
u32 diagPort = 0, msgTracePort = ALL_PORTS, ledPort = ALL_PORTS;

CMsgTrace& trace()
{
    static CMsgTrace* const messages = [] {
        auto* const made = new CMsgTrace(200, 2000, 15);
        made->InfoFormat(0, " port ", "  %2d  ");
        made->InfoFormat(1, " time  ", "%6d ");
        return made;
    }();
    return *messages;
}

void traceMessage(u32 port, const char* text, std::span<const u8> msg)
{
    if (port == msgTracePort)
        trace().Write(text, {s32(port), s32(tickGet())}, msg);
}

void logMessage(u8 bit, u32 port, const char* shortForm, const char* longForm, std::span<const u8> msg)
{
    constexpr std::size_t MOST = 50;
    if (!(diagStat & bit) || (diagPort != port && diagPort != ALL_PORTS))
        return;
    const auto shown = bit == TO_CEP ? msg : msg.first(std::min(msg.size(), MOST));
    const char* const cut = shown.size() < msg.size() ? " ??? " : "";
    if (diagStat & SHORT) {
        logPrintf("\n%s;%d;%d;", shortForm, int(tickGet()), int(port));
        logBytes("%02X", shown);
        logPrintf("%s;", cut);
        return;
    }
    logPrintf("\n%d CPortDrv::%s %d ", int(tickGet()), longForm, int(port));
    if (bit == TO_PORT || bit == TRANSFER)
        logPrintf("len %d ", int(msg.size()));
    logPrintf(bit == TO_CEP ? "msg " : "msg: ");
    if (bit == TRANSFER && diagAscii)
        for (const u8 byte : shown)
            logPrintf("%c", byte == '\t' ? ',' : byte);
    else
        logBytes("%02X ", shown);
    logPrintf("%s", cut);
}

void logEvent(u32 port, const char* text, std::span<const u8> bytes = {})
{
    if (!(diagStat & INTERRUPT) || diagPort != port)
        return;
    logPrintf("%s %d", text, int(tickGet()));
    logBytes(" %02X", bytes);
}

// Shows on the board's LEDs what a port is doing.
class LedMark {
public:
    LedMark(u16 itsBit, u32 port) : bit(itsBit)
    {
        if (isOn() && (ledPort == ALL_PORTS || ledPort == port - 1))
            LEDTestOut(0xF0, int((port - 1) & 0x0F) << 4 | bit);
    }
    ~LedMark()
    {
        if (isOn())
            LEDTestOut(bit, 0);
    }
    LedMark(const LedMark&) = delete;
    LedMark& operator=(const LedMark&) = delete;

private:
    static bool isOn() { return ledDiag && GetLEDTestOutMode() == 2; }
    const u16 bit;
};

}  // namespace

// --- the ports ----------------------------------------------------------------------------------------------------

CPortDrv* CPortDrv::GetInstance(u32 portRef)
{
    if (portRef >= 1 && portRef <= PORTS)
        return ports[portRef - 1];
    if (diagStat)
        logPrintf("\nCPortDrv::GetInstance illigal portRef %d", int(portRef));
    return nullptr;
}

CPortDrv* CPortDrv::GetInstance(u32 portRef, SmpteCep* cep)
{
    if (GetInstance(portRef) || portRef < 1 || portRef > PORTS)
        return GetInstance(portRef);
    if (!txTaskSem) {
        txTaskSem = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        rxTaskSem = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        if (taskSpawn("tPortDrvTx", 70, 0, 10000, TxTask) == ERROR)
            io::printf("\nCPortDrv: can not spawn PortDrvTxTask !!!\n\r");
        if (taskSpawn("tPortDrvRx", 70, 0, 10000, RxTask) == ERROR)
            io::printf("\nCPortDrv: can not spawn PortDrvRxTask !!!\n\r");
    }
    ports[portRef - 1] = new CPortDrv(portRef, cep);
    ports[portRef - 1]->InitPort(1);
    return ports[portRef - 1];
}

// The board's driver needs a pause after each operation.
void CPortDrv::operate(int code, int value)
{
    constexpr int PAUSE_US = 1000;
    DevDrvrParam operation{.port = int(portRef), .code = code, .value = value, .callback = PortDrvCallback};
    ObjIoctl(&operation);
    sysUSecDelay(PAUSE_US);
}

int CPortDrv::InitPort(u8 open)
{
    constexpr u32 LAST_SWITCHED = 4;  // of the ports whose line mode can be chosen
    if (!open) {
        if (std::exchange(settings.open, 0))
            operate(serial::CLOSE);
        return 0;
    }
    if (!std::exchange(settings.open, 1)) {
        operate(serial::OPEN);
        operate(serial::CALLBACK);
    }
    operate(serial::TRANSMITTER_MODE, settings.trep == 0);
    operate(serial::REPORT_BREAKS, settings.rxBreak);
    operate(serial::LINE_MODE, portRef <= LAST_SWITCHED);
    operate(serial::LINE_MODE_2, portRef <= LAST_SWITCHED);
    operate(serial::BAUD_RATE, settings.baudRate);
    operate(serial::DATA_BITS, settings.dataBits);
    operate(serial::STOP_BITS, settings.stopBits);
    operate(serial::PARITY, settings.parity & 0x0F);
    if (settings.parity >> 4)
        operate(serial::SECOND_PARITY, settings.parity >> 4);
    return 0;
}

int CPortDrv::SetPortParam(const TPortDrvParam& changed)
{
    settings = changed;
    return 0;
}

void CPortDrv::ShowStatus()
{
    io::printf("\n\nprotDrvPt cepPt portRef protName");
    for (const CPortDrv* const port : ports) {
        if (!port)
            continue;
        const char* const name = CProtocolDrv::GetName(port->portRef);
        io::printf("\n%p   %p   %2d  %s", static_cast<void*>(CProtocolDrv::GetInstance(port->portRef)),
                   static_cast<void*>(port->endPoint), int(port->portRef), name ? name : "");
    }
}

// --- out ----------------------------------------------------------------------------------------------------------

int CPortDrv::MsgToPort(const u8* msg, int length)
{
    const std::span bytes(msg, std::size_t(std::max(length, 0)));
    const LedMark led(LED_TO_PORT, portRef);
    logMessage(TO_PORT, portRef, "oP-Queue", "MsgToPort", bytes);
    if (length == 0 && msg && *msg >= TX_MESSAGE_CLEAR_TIMEOUT)
        return control(*msg);
    if (!trmQueue.WriteMsg(bytes)) {
        if (diagStat)
            logPrintf("\nCPortDrv::MsgToPort port %d trmQueue full", int(portRef));
        return -1;
    }
    semGive(txTaskSem);
    return 0;
}

int CPortDrv::control(u8 code)
{
    static constexpr const char* NAMES[] = {"TX_MESSAGE_CLEAR_TIMEOUT", "TX_MESSAGE_SENDS", "TX_MESSAGE_DOES_NOT_SEND",
                                            "NOP"};
    if (diagStat & TO_CEP)
        logPrintf("CPortDrv::MsgToPort (port:%d) %s received.\n", int(portRef), NAMES[code - TX_MESSAGE_CLEAR_TIMEOUT]);
    if (code == TX_MESSAGE_CLEAR_TIMEOUT)
        trmReady = true;
    else if (code == TX_NOP)
        semGive(txTaskSem);
    else
        handshakes = code == TX_MESSAGE_SENDS;
    return 0;
}

// Each message, the end of each sending and a control message wake it.
void CPortDrv::TxTask()
{
    for (;;) {
        semTake(txTaskSem, WAIT_FOREVER);
        for (CPortDrv* const port : ports)
            if (port)
                port->transmit();
    }
}

void CPortDrv::transmit()
{
    constexpr std::size_t LONGEST = 255;  // that a protocol driver takes
    if (!trmReady && handshakes) {
        if (++waits > MOST_WAITS) {
            if (diagStat)
                logPrintf("\nCPortDrv::TxTask - trmReady timout portId %d", int(portRef) - 1);
            setReady();
            waits = 0;
        }
        return;
    }
    waits = 0;
    const std::span<u8> msg = trmQueue.ReadNextMsg();
    if (msg.empty())
        return;
    {
        const DriverLock lock;
        if (CProtocolDrv* const driver = CProtocolDrv::GetInstance(portRef)) {
            if (!lock || driver->TxMessage(msg.data(), u8(std::min(msg.size(), LONGEST))) == CProtocolDrv::NOT_NOW)
                return;
            trmQueue.ReleaseMsg();
            if (trmReady)  // the driver kept it, so no end of a sending wakes the task for the next one
                semGive(txTaskSem);
            return;
        }
    }
    OutMsgToPort(msg.data(), int(msg.size()));
    trmQueue.ReleaseMsg();
}

int CPortDrv::TransferMsgToPort(const u8* msg, int length, u8 withBreak)
{
    std::span bytes(msg, std::size_t(std::max(length, 0)));
    logMessage(TRANSFER, portRef, "oP-IoCtl", "TransferMsgToPort", bytes);
    if (!trmReady) {
        if (diagStat)
            logPrintf("\nPortDrv::OutMsgToPort trmBuf is not ready - lost message");
        return -1;
    }
    const LedMark led(LED_TRANSFER, portRef);
    trmReady = false;
    if (bytes.size() > BUFFER) {
        logPrintf("\n%d CPortDrv::TransferMsgToPort trmBuf overflow", int(tickGet()));
        bytes = bytes.first(BUFFER);
    }
    traceMessage(portRef, "to port", bytes);
    std::ranges::copy(bytes, trmBuf.begin());
    unsent = std::span<const u8>(trmBuf).first(bytes.size());
    DevDrvrParam operation{
        .port = int(portRef), .code = withBreak ? serial::SEND_AFTER_BREAK : serial::SEND, .more = 1};
    ObjIoctl(&operation);
    return 0;
}

void CPortDrv::setReady()
{
    trmReady = true;
    semGive(txTaskSem);
}

// --- at interrupt level -------------------------------------------------------------------------------------------

int CPortDrv::PortDrvCallback(DevDrvrParam* event)
{
    CPortDrv* const port = GetInstance(u32(event->port));
    if (!port) {
        logPrintf("\nCPortDrv::PortDrvCallback no object for given port");
        event->length = event->more = 0;
        return -1;
    }
    switch (event->code) {
    case serial::BREAK_RECEIVED:
        logEvent(port->portRef, " B");
        if (CProtocolDrv* const driver = CProtocolDrv::GetInstance(port->portRef))
            driver->RxBreak();
        break;
    case serial::NEXT_BYTES:
        port->supply(*event);
        break;
    case serial::BYTES_RECEIVED:
        port->receive(*event);
        break;
    case serial::PARITY_ERROR:
        logEvent(port->portRef, " PA");
        break;
    case serial::FRAMING_ERROR:
        logEvent(port->portRef, " FA");
        break;
    case serial::OVERRUN:
        logEvent(port->portRef, " OV");
        break;
    default:
        event->length = event->more = 0;
        logEvent(port->portRef, " ?");
    }
    return 0;
}

void CPortDrv::supply(DevDrvrParam& request)
{
    const LedMark led(LED_REQUEST, portRef);
    const auto part = unsent.first(std::min(unsent.size(), std::size_t(u8(request.length))));
    std::ranges::copy(part, request.data);
    unsent = unsent.subspan(part.size());
    request.code = serial::SEND;
    request.length = int(part.size());
    request.more = !unsent.empty();
    logEvent(portRef, " P", part);
    if (unsent.empty())
        setReady();
}

void CPortDrv::receive(const DevDrvrParam& event)
{
    constexpr int PIECE = 255;
    const LedMark led(LED_RECEIVED, portRef);
    logEvent(portRef, " G", {event.data, std::size_t(event.length)});
    for (int at = 0; at < event.length; at += PIECE)
        if (CProtocolDrv* const driver = CProtocolDrv::GetInstance(portRef))
            driver->RxBytes(event.data + at, u8(std::min(event.length - at, PIECE)));
}

// --- in -----------------------------------------------------------------------------------------------------------

int CPortDrv::MsgToMta(const u8* msg, int length)
{
    const std::span bytes(msg, std::size_t(std::max(length, 0)));
    const LedMark led(LED_TO_MTA, portRef);
    logMessage(TO_MTA, portRef, "iP-Queue", "MsgToMta", bytes);
    traceMessage(portRef, "to mta", bytes);
    if (!rcvQueue.WriteMsg(bytes)) {
        if (diagStat)
            logPrintf("\nCPortDrv::MsgFromPort port %d rcvQueue full (a message is overwritten)", int(portRef));
        return -1;
    }
    semGive(rxTaskSem);
    return 0;
}

void CPortDrv::RxTask()
{
    for (;;) {
        semTake(rxTaskSem, WAIT_FOREVER);
        for (CPortDrv* const port : ports)
            if (port)
                port->deliver();
    }
}

void CPortDrv::deliver()
{
    for (std::span<u8> msg; !(msg = rcvQueue.ReadNextMsg()).empty(); rcvQueue.ReleaseMsg()) {
        logMessage(TO_CEP, portRef, "iP-CEP", "RxTask msg to CEP", msg);
        if (endPoint)
            endPoint->MsgFromPort(rcvQueue.TimeGet(), msg);
    }
}

// --- shell --------------------------------------------------------------------------------------------------------

static void SetPortDrvDiag(u8 mode, u32 port, u8 ascii)
{
    io::printf("\n mode:\n  bit1 - Msg to Port queue entry\n  bit2 - Msg to Port (IOCTL)\n  bit3 - wvevents"
               "\n  bit4 - short output\n  bit5 - Msg to MTA queue entry\n  bit6 - Msg to MTA"
               "\n  bit7 - ISR callback outputs");
    io::printf("\n port:\n  0 = off\n  0xff = all ports\n  1..15 = port filter");
    diagStat = mode;
    diagPort = port;
    diagAscii = ascii;
    io::printf("logPrint is enabled ");
    logPrintEnable();
    constexpr u8 EVENTS = 0x08;
    if (mode & EVENTS)
        io::printf("\n\nevent numbers: \n100+port = init port start\n120+port = init port end\n140+port = MsgToPort"
                   "\n160+port = MsgToMta\n180+port = TransferMsgToPort\n");
}

static void PortDrvLEDDiag(u8 sw, u32 port)
{
    io::printf("\nPortDrvLEDDiag(sw,port)\n  sw: 0=off,1=on\n  port: 1...15, else all ports\n");
    SetLEDTestOutMode(sw ? 2 : 0);
    if (sw)
        io::printf("\n please suspend the tLauflicht task (ts tLauflicht)\n LEDTestOut 0xffff,0 to clear all LEDs\n"
                   "\n+-TOP LED----+----------+----------+----------+--------+-------------+"
                   "\n| message to | transfer | callback | callback | message | port number |"
                   "\n| port       | to port  | put      | RxBytes  | to MTA  | - 1         |"
                   "\n+------------+----------+----------+----------+---------+-------------+");
    ledDiag = sw;
    ledPort = port >= 1 && port <= 15 ? port - 1 : ALL_PORTS;
}

static void EnablePortTrace() { trace().Enable(); }
static void DisablePortTrace() { trace().Disable(); }
static void ShowPortTrace() { trace().Show(); }
static void ClearPortTrace() { trace().Clear(); }
static void PortTracePort(u32 port) { msgTracePort = port; }

static std::vector<u8> typedMessage(const char* text)
{
    constexpr std::size_t MOST = 54;
    std::vector<u8> bytes = readHex(text);
    bytes.resize(std::min(bytes.size(), MOST));
    return bytes;
}

static void SimulateCmdFromPort(int port, const char* text)
{
    constexpr std::string_view BREAK = "BREAK";
    if (const char* const found = std::strstr(text, BREAK.data())) {
        DevDrvrParam event{.port = port, .code = serial::BREAK_RECEIVED};
        CPortDrv::PortDrvCallback(&event);
        text = found + BREAK.size();
    }
    std::vector<u8> bytes = typedMessage(text);
    DevDrvrParam event{.port = port, .code = serial::BYTES_RECEIVED, .data = bytes.data(), .length = int(bytes.size())};
    if (!bytes.empty())
        CPortDrv::PortDrvCallback(&event);
}

static void SimulateCmdToPort(u32 port, const char* text)
{
    const std::vector<u8> bytes = typedMessage(text);
    CPortDrv* const driver = CPortDrv::GetInstance(port);
    if (driver && !bytes.empty())
        driver->MsgToPort(bytes.data(), int(bytes.size()));
}

SHELL_COMMAND_AS("ShowPortDrv", &CPortDrv::ShowStatus);
SHELL_COMMAND(SetPortDrvDiag);
SHELL_COMMAND(PortDrvLEDDiag);
SHELL_COMMAND(EnablePortTrace);
SHELL_COMMAND(DisablePortTrace);
SHELL_COMMAND(ShowPortTrace);
SHELL_COMMAND(ClearPortTrace);
SHELL_COMMAND(PortTracePort);
SHELL_COMMAND(SimulateCmdFromPort);
SHELL_COMMAND(SimulateCmdToPort);
