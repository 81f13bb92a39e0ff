#include "frameworkStep2/host_port.h"

#include "frameworkStep2/log.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

u8 hostMsgDiag = 0;

namespace {

enum Diagnosis : u8 {
    SENT = 0x01,
    SENT_BYTES = 0x02,
    QUEUE_MESSAGES = 0x04,
    RECEIVED = 0x10,
    RECEIVED_BYTES = 0x20,
    SHORT = 0x80,
};

constexpr unsigned MESSAGES = 128;
constexpr std::size_t SPARE = 10;  // bytes of the buffer that stay free

u8 hostMsgAscii = 0;
struct {
    int session = 0;  // as in type, 0 shows all
    u8 type = 0;
    bool socket = false;
} msgFilter;

bool isShown(const HapHeader& msg)
{
    return (!msgFilter.session || msgFilter.session == msg.GetSession()) &&
           (!msgFilter.type || msgFilter.type == msg.GetType());
}

void logMessage(const HapHeader& msg, bool isSent)
{
    if (!(hostMsgDiag & (isSent ? SENT : RECEIVED)) || !isShown(msg))
        return;
    if (hostMsgDiag & SHORT) {
        logPrintf(isSent ? "\noH;%d;" : "\niH;%d;", int(tickGet()));
        if (hostMsgDiag & SENT_BYTES) {
            logBytes("%02X", msg.params());
            logPrintf(";");
        }
        return;
    }
    logPrintf(isSent ? "\n%d to Host: id %X sess %d type %X code %X" : "\n%d from Host: id %X sess %d type %X code %X",
              int(tickGet()), msg.GetId(), msg.GetSession(), msg.GetType(), msg.GetCode());
    if (hostMsgDiag & (isSent ? SENT_BYTES : RECEIVED_BYTES)) {
        logPrintf(" msgSize: %d msg:", msg.GetParamSize());
        logBytes(" %02X", msg.params());
    }
}

void traceMessage(CMsgTrace& trace, const char* text, const HapHeader& msg)
{
    if (isShown(msg))
        trace.Write(text, {s32(tickGet()), s32(msg.GetTime()), msg.GetSession(), msg.GetType(), msg.GetCode()},
                    msg.params());
}

}  // namespace

static void SetHostDiagFilter(int session, u8 type, bool toSocket)
{
    io::printf("\n session (0=no filter), HAP type (0 = no filter), Trace msg to socket (bool)");
    msgFilter = {session, type, toSocket};
}

static void SetHostDiag(u8 bits)
{
    io::printf("\n bit0,1 = messages to host (0xX3 = detailed)\n bit2   = complete socket messages"
               "\n bit4,5 = messages from host (0x3X = detailed)\n\n bit6   = wvEvents\n\n bit7   = short output");
    hostMsgDiag = bits;
    logPrintEnable();
}

SHELL_COMMAND(SetHostDiagFilter);
SHELL_COMMAND(SetHostDiag);
SHELL_VARIABLE(hostMsgDiag);
SHELL_VARIABLE(hostMsgAscii);

HostPort::HostPort() : trace(100, 1000, 15)
{
    trace.InfoFormat(0, " time", " %5d");
    trace.InfoFormat(1, " exec", " %5d");
    trace.InfoFormat(2, " sess", "  %2d ");
    trace.InfoFormat(3, " type", "  %02X ");
    trace.InfoFormat(4, " code ", "  %02X  ");
}

RetVal HostPort::OpenConnection()
{
    msgQRseCpID = msgQCreate(MESSAGES, SIZE, MSG_Q_FIFO);
    isOpen = msgQRseCpID != nullptr;
    if (!isOpen)
        io::printf("\n bad luck to create the msg queue");
    return isOpen ? RV_OK : RV_FAILED;
}

RetVal HostPort::CloseConnection()
{
    isOpen = isInService = false;
    msgQDelete(std::exchange(msgQRseCpID, nullptr));
    return RV_OK;
}

// --- to the panel -------------------------------------------------------------------------------------------------

RetVal HostPort::SendHapMsg(HapMsg& msg, Force force, Collect collect)
{
    if (!isInService && force == Force::no) {
        logPrintf("\nCan't send msg to Host, NOT in service!");
        return RV_FAILED;
    }
    if (collect == Collect::no || !collects)
        return SendMsg(msg);
    logMessage(msg, true);
    if (msg.bytes().size() + collectedSize + SPARE > SIZE) {
        logPrintf("\nHostPort::SendHapMsg TrmBufOverflow - send immediatly");
        SendTrmBuf();
    }
    msg.SetLastMsg(false);
    std::ranges::copy(msg.bytes(), collected.begin() + collectedSize);
    lastCollected = reinterpret_cast<HapHeader*>(collected.data() + collectedSize);
    collectedSize += msg.bytes().size();
    traceMessage(trace, "to Host", msg);
    return RV_OK;
}

RetVal HostPort::SendMsg(HapMsg& msg)
{
    msg.SetLastMsg(true);
    logMessage(msg, true);
    SendMsgToHost(msg.bytes());
    traceMessage(trace, "to Host", msg);
    return RV_OK;
}

int HostPort::SendTrmBuf()
{
    const std::size_t size = std::exchange(collectedSize, 0);
    if (size == 0)
        return 0;
    lastCollected->SetLastMsg(true);
    const std::span<const u8> bytes(collected.data(), size);
    const RetVal result = SendMsgToHost(bytes);
    if (msgFilter.socket)
        trace.Write("to socket", {s32(tickGet())}, bytes);
    return result == RV_OK ? int(size) : 0;
}

RetVal HostPort::SendMsgToHost(std::span<const u8> bytes)
{
    if (hostMsgDiag & QUEUE_MESSAGES) {
        logPrintf("\n%dto socket: %d msg:", int(tickGet()), int(bytes.size()));
        for (const u8 byte : bytes)
            logPrintf(hostMsgAscii && byte >= '0' && byte <= 'z' ? "%c" : " %02X", byte);
    }
    if (!msgQRseCpID)
        return RV_FAILED;
    if (msgQSend(msgQRseCpID, bytes.data(), unsigned(bytes.size()), NO_WAIT, MSG_PRI_NORMAL) == OK)
        return RV_OK;
    if (hostMsgDiag)
        io::printf("\n*****ERROR:RSE_CP SendMsg (len: %d) to Host (id: %d)", int(bytes.size()),
                   int(reinterpret_cast<std::intptr_t>(msgQRseCpID)));
    return RV_FAILED;
}

// --- from the panel -----------------------------------------------------------------------------------------------

int HostPort::RetreiveNextHostMsg()
{
    if (!msgQCpRseID)
        return 0;
    const int waiting = msgQNumMsgs(msgQCpRseID);
    if (waiting == ERROR)
        io::printf("\n*****ERROR:CheckForNewHostMsg::msgQNumMsgs failed!");
    if (waiting <= 0)
        return 0;
    const int length = msgQReceive(msgQCpRseID, received.data(), SIZE, NO_WAIT);
    unread = std::span<const u8>(received).first(std::size_t(std::max(length, 0)));
    if (hostMsgDiag & QUEUE_MESSAGES && length > 0) {
        logPrintf("\n%dfrom socket: %d msg:", int(tickGet()), length);
        logBytes(" %02X", unread);
    }
    return length;
}

const HapHeader* HostPort::GetNextMsg()
{
    const std::span<const u8> rest = std::exchange(unread, {});
    if (rest.size() < sizeof(HapHeader))
        return nullptr;
    const auto* const msg = reinterpret_cast<const HapHeader*>(rest.data());
    if (msg->GetHeaderSize() != sizeof(HapHeader)) {
        logPrintf("\nHostPort::GetNextMsg parsing error - wrong header size %d", int(msg->GetHeaderSize()));
        return nullptr;
    }
    if (msg->bytes().size() > rest.size())
        return nullptr;
    if (collects && !msg->IsLastMsg())
        unread = rest.subspan(msg->bytes().size());
    logMessage(*msg, false);
    traceMessage(trace, "from Host", *msg);
    return msg;
}
