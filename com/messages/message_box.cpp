#include "com/messages/message_box.h"

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/logs/trace.h"
#include "com/messages/dispatcher.h"
#include "com/network/addresses.h"
#include "platform/io/device.h"
#include "platform/net/net.h"

#include <cerrno>

static constexpr u32 TRACE_DATAGRAMS = 0x10, TRACE_FEEDBACK = 0x20;
static CMsgBox* instance = nullptr;

// Can be read once somebody has knocked, so that a task can wait for this and a datagram at a time.
class CMsgBox::Door : public io::File {
public:
    bool readable() const override { return isKnocked; }
    void knock()
    {
        isKnocked = true;
        changed();
    }
    void open() { isKnocked = false; }

private:
    bool isKnocked = false;
};

CMsgBox::CMsgBox() : door(std::make_shared<Door>()), doorDescriptor(io::descriptorAdd(door)) {}

CMsgBox* CMsgBox::CreateInstance()
{
    if (instance == nullptr)
        instance = new CMsgBox;
    return instance;
}

CMsgBox* CMsgBox::GetInstance() { return instance; }

void CMsgBox::DeleteInstance() { delete std::exchange(instance, nullptr); }

CMsgBox::~CMsgBox()
{
    traceFrom(1, "\nThe MsgBox is CLOSED!!!");
    io::close(doorDescriptor);
    if (descriptor < 0)
        return;
    net::shutdown(descriptor, 2);
    io::close(descriptor);
}

bool CMsgBox::InitMsgBox()
{
    const auto refuse = [](const char* reason) {
        SYSTEM_ERROR("CMessageBox::Init: couldn't %s\n", reason);
        return false;
    };
    if (descriptor >= 0)
        return true;
    io::Descriptor socket(net::socket(AF_INET, SOCK_DGRAM, 0));
    if (socket < 0)
        return refuse("create a socket");
    const int broadcast = 1, sendBuffer = 16384, receiveBuffer = 45056;
    if (net::setsockopt(socket, SOL_SOCKET, SO_BROADCAST, &broadcast, sizeof broadcast) == ERROR)
        return refuse("set broadcast option");
    if (net::setsockopt(socket, SOL_SOCKET, SO_SNDBUF, &sendBuffer, sizeof sendBuffer) == ERROR)
        return refuse("set send buffer size");
    if (net::setsockopt(socket, SOL_SOCKET, SO_RCVBUF, &receiveBuffer, sizeof receiveBuffer) == ERROR)
        return refuse("set receive buffer size");
    const sockaddr_in any = socketAddress(0);
    if (net::bind(socket, reinterpret_cast<const sockaddr*>(&any), sizeof any) == ERROR)
        return refuse("bind socket");
    descriptor = socket.release();
    return true;
}

// --- receiving ---------------------------------------------------------------------------------------------------

int CMsgBox::WaitForAMsg(int ticks)
{
    if (descriptor < 0) {
        taskDelay(std::max(ticks, 1));  // who asks in a loop must let others run
        return 0;
    }
    const int rate = sysClkRateGet();
    timeval wait{ticks / rate, ticks % rate * (1000000 / rate) + (ticks > 0 ? 1000 : 0)};
    fd_set readable;
    FD_ZERO(&readable);
    FD_SET(descriptor, &readable);
    const int count = net::select(descriptor + 1, &readable, nullptr, nullptr, ticks < 0 ? nullptr : &wait);
    if (count < 0)
        SYSTEM_ERROR("CMessageBox::WaitForAMsg: select failed\n");
    return count;
}

int CMsgBox::WaitForAMsgOrKnock()
{
    fd_set readable;
    FD_ZERO(&readable);
    FD_SET(doorDescriptor, &readable);
    if (descriptor >= 0)
        FD_SET(descriptor, &readable);
    const int count = net::select(std::max(descriptor, doorDescriptor) + 1, &readable, nullptr, nullptr, nullptr);
    door->open();
    if (count < 0)
        SYSTEM_ERROR("CMessageBox::WaitForAMsg: select failed\n");
    return count < 0 ? ERROR : descriptor >= 0 && FD_ISSET(descriptor, &readable);
}

void CMsgBox::Knock() { door->knock(); }

void CMsgBox::HandleNext(int ticks)
{
    if (WaitForAMsg(ticks) <= 0)
        return;
    const ModelLock model(REQUEST_COMMAND);
    RecvMsgFromSocket();
}

void CMsgBox::RecvMsgFromSocket()
{
    sockaddr_in from{};
    socklen_t size = sizeof from;
    const int length = descriptor < 0 ? 0
                                      : net::recvfrom(descriptor, received.data(), received.size(), MSG_DONTWAIT,
                                                      reinterpret_cast<sockaddr*>(&from), &size);
    if (length < 0 && errno != EWOULDBLOCK)
        ++receiveErrors;
    if (length <= 0)
        return;
    ++receivedCount;
    if (const unsigned port = ntohs(from.sin_port); port != MESSAGE_PORT && traces(TRACE_DATAGRAMS)) {
        const auto octet = std::bit_cast<std::array<u8, 4>>(from.sin_addr.s_addr);
        io::printf("RecvMsgFromSocket() : port=0x%-4.4x addr=<%d,%d,%d,%d>\n", port, octet[0], octet[1], octet[2],
                   octet[3]);
    }
    if (!isForUs(from.sin_addr.s_addr))
        return;
    if (from.sin_addr.s_addr != lastSender.sin_addr.s_addr || from.sin_port != lastSender.sin_port) {
        SendFeedback();  // the answers collected so far belong to the last one
        lastSender = from;
    }
    Reader reader({received.data(), static_cast<std::size_t>(length)});
    const std::size_t announced = reader.take<u16>();
    const auto messages = reader.rest().first(std::min(announced, reader.rest().size()));
    trace(TRACE_DATAGRAMS, "ProcessMessage", messages, from);
    CMsgDispatcher::GetInstance()->DispatchMsg(messages, this, from.sin_addr.s_addr);
}

// Not what the panel has sent to all, itself among them, and nothing in the name of other groups.
bool CMsgBox::isForUs(u32 sender) const
{
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    if (sender == addresses.MyAddress())
        return false;
    return !isMulticast(sender) || sender == addresses.MulticastAddress() ||
           sender == addresses.PanelMulticastAddress();
}

void CMsgBox::RecvMsgFromIntern(std::span<const u8> messages)
{
    trace(TRACE_DATAGRAMS, "RecvMsgFromIntern", messages, lastSender);
    CMsgDispatcher::GetInstance()->DispatchMsg(messages);
    SendFeedback();
}

// --- sending -----------------------------------------------------------------------------------------------------

sockaddr_in CMsgBox::addressOf(EMsgBoxAddrKind kind, u32 device) const
{
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    switch (kind) {
    case ADDR_GIVEN:
        return device != 0 ? socketAddress(device) : lastSender;
    case ADDR_SYSTEM:
        return socketAddress(addresses.MulticastAddress());
    case ADDR_PANEL:
        return socketAddress(addresses.PanelMulticastAddress());
    case ADDR_MAINFRAME:
        return socketAddress(addresses.MyMFAddress());
    case ADDR_SIDE_PANEL:
        return socketAddress(addresses.MySPAddress());
    }
    return {};
}

// The panel belongs to its mainframe, also while the operator works on the second one alone.
static bool isOfAttachment(std::span<const u8> messages)
{
    CVideoObjectMsg msg;
    return operationPhase != OP_NORMAL && takeMessage(messages, msg) &&
           (msg.destination.cd == CD_SYSTEM || msg.argumentClass == AC_READ);
}

bool CMsgBox::SendMessageTo(std::span<const u8> messages, EMsgBoxAddrKind kind, u32 device)
{
    if (messages.size() > MOST_SENT) {
        SYSTEM_ERROR("CMsgBox::SendMessage: msg too long\n");
        return false;
    }
    const sockaddr_in to = addressOf(kind, device);
    traceFrom(1, "SetSendAddress() : port=0x%-4.4x\n", ntohs(to.sin_port));
    trace(TRACE_DATAGRAMS, "SendMessage", messages, to);
    traceAddresses();
    const u32 mainframe = CIPAddress::GetInstance()->MyMFAddress();
    if (to.sin_addr.s_addr != mainframe || mainframe == 0)
        return transmit(messages, to);

    const bool hasSecond = simulcastOctet != 0 && operationPhase == OP_NORMAL;
    bool isSent = false;
    if ((simulcastMode != 2 && simulcastMode <= 3) || isOfAttachment(messages))
        isSent = transmit(messages, to);
    if (hasSecond && (simulcastMode == 2 || (simulcastMode == 3 && simulcastAddress() != mainframe))) {
        if (traces(TRACE_DATAGRAMS))
            io::printf("SAddr=%08x", static_cast<unsigned>(ntohl(simulcastAddress())));
        isSent |= transmit(messages, socketAddress(simulcastAddress()));
    }
    return isSent;
}

u32 CMsgBox::simulcastAddress() const
{
    return htonl((ntohl(CIPAddress::GetInstance()->MyMFAddress()) & ~0xFFu) | simulcastOctet);
}

sockaddr_in CMsgBox::simulcastTarget() const
{
    return simulcastOctet != 0 ? socketAddress(simulcastAddress()) : sockaddr_in{};
}

void CMsgBox::SetSimulcastAddress(u8 lastOctet)
{
    simulcastOctet = lastOctet;
    const sockaddr_in to = simulcastTarget();
    traceFrom(1, "\n %s s_fam=%04x, s_port=%04x, s_addr=%08x", __func__, to.sin_family, ntohs(to.sin_port),
              static_cast<unsigned>(ntohl(to.sin_addr.s_addr)));
}

// An unreachable network gets a route, and the datagram a second try.
bool CMsgBox::transmit(std::span<const u8> messages, const sockaddr_in& to)
{
    Datagram bytes;
    Writer datagram(bytes);
    datagram.put(static_cast<u16>(messages.size()));
    datagram.putBytes(messages);
    if (to.sin_addr.s_addr == 0) {
        SYSTEM_ERROR("CMessageBox::SendMessage: Request send to IPADDR 0.0.0.0\n");
        CErrorBox::GetInstance()->WriteToLogFile("port=%04x", ntohs(to.sin_port));
    }
    for (int tries = 2; tries > 0; --tries) {
        const auto sent = datagram.written();
        if (net::sendto(descriptor, sent.data(), sent.size(), 0, reinterpret_cast<const sockaddr*>(&to), sizeof to) >=
            0) {
            noteSuccess();
            return true;
        }
        if (tries == 1 || (errno != ENETUNREACH && errno != EHOSTUNREACH))
            break;
        char host[18], network[18];
        inet_ntoa_b(to.sin_addr, host);
        inet_netof_string(host, network);
        routeNetAdd(network, net::ownName());
        CErrorBox::GetInstance()->WriteToLogFile("%s line %d, routeNetAdd (%s, %s)", __FILE_NAME__, __LINE__, network,
                                                 net::ownName());
    }
    noteFailure(errno);
    return false;
}

// When sending fails many times on end, only the first failure and the end are reported.
void CMsgBox::noteFailure(int error)
{
    if (sendErrors++ > 0)
        return;
    SYSTEM_ERROR("CMessageBox: send failed\n");
    CErrorBox::GetInstance()->WriteToLogFile("CMessageBox: send failed, errno = %x\n", static_cast<unsigned>(error));
}

void CMsgBox::noteSuccess()
{
    ++sentCount;
    if (sendErrors == 0)
        return;
    mostSendErrors = std::max(mostSendErrors, sendErrors);
    CErrorBox::GetInstance()->WriteToLogFile("CMessageBox: send ok after %d failures\n", std::exchange(sendErrors, 0));
}

// --- feedback ----------------------------------------------------------------------------------------------------

void CMsgBox::AddFeedbackMsg(std::span<const u8> message, EMsgBoxAddrKind kind)
{
    if (message.size() > MOST_FEEDBACK) {
        SYSTEM_ERROR("CMsgBox::AddFeedbackMsg: message too long\n");
        return;
    }
    const bool hasReceiver = kind <= ADDR_PANEL || kind == ADDR_MAINFRAME || kind == ADDR_SIDE_PANEL;
    if (operationPhase != OP_NORMAL || !hasReceiver)
        return;
    if (kind != feedbackKind || feedbackLength + message.size() > MOST_FEEDBACK) {
        SendFeedback();
        feedbackKind = kind;
    }
    std::copy(message.begin(), message.end(), feedback.begin() + static_cast<std::ptrdiff_t>(feedbackLength));
    feedbackLength += message.size();
    trace(TRACE_FEEDBACK, "AddFeedbackMessage", message, addressOf(kind, 0));
    if (feedbackLength == MOST_FEEDBACK)
        SendFeedback();
}

void CMsgBox::SendFeedback()
{
    if (operationPhase == OP_NORMAL && feedbackLength > 0)
        transmit(std::span(feedback).first(std::exchange(feedbackLength, 0)), addressOf(feedbackKind, 0));
}

// --- what is going on --------------------------------------------------------------------------------------------

// Who has spoken last, and the panel itself.
void CMsgBox::traceAddresses() const
{
    if (!traces(TRACE_DATAGRAMS))
        return;
    sockaddr_in own{};
    socklen_t size = sizeof own;
    net::getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size);
    for (const auto& [name, address] : {std::pair("RCA", lastSender), {"XXX", own}}) {
        const auto octet = std::bit_cast<std::array<u8, 4>>(address.sin_addr.s_addr);
        traceFrom(1, "%s : addr=%d.%d.%d.%d port=0x%-4.4x\n", name, octet[0], octet[1], octet[2], octet[3],
                  ntohs(address.sin_port));
    }
}

void CMsgBox::trace(u32 category, const char* action, std::span<const u8> messages, const sockaddr_in& peer) const
{
    if (!traces(category))
        return;
    char address[18];
    inet_ntoa_b(peer.sin_addr, address);
    io::printf("CMessageBox::%s addr=%s len=%d:", action, address, static_cast<int>(messages.size()));
    CVideoObjectMsg msg;
    while (takeMessage(messages, msg))
        if (!isConfidential(msg.destination, msg.kw))
            for (const u8 byte : msg.whole)
                io::printf(" %02x", byte);
    io::printf("\n");
}

bool CMsgBox::OnShowState()
{
    const auto address = [](const sockaddr_in& shown) { return static_cast<unsigned>(ntohl(shown.sin_addr.s_addr)); };
    const sockaddr_in simulcast = simulcastTarget();
    io::printf("---- %s-------------------\n", "TBool CMsgBox::OnShowState ()");
    io::printf("feedbackToWhom:%d\n", feedbackKind);
    io::printf("recvsAddress s_fam=%04x, s_port=%04x, s_addr=%08x\n", lastSender.sin_family, ntohs(lastSender.sin_port),
               address(lastSender));
    io::printf("Received: %d. \tSend: %d.\n", receivedCount, sentCount);
    io::printf("Receiver m_recvErrors: %d. \tSendErrors: %d \tMaxSendErrors: %d.\n", receiveErrors, sendErrors,
               mostSendErrors);
    io::printf("SimulcastAddr s_fam=%04x, s_port=%04x, s_addr=%08x, SimMode=%02x\n", simulcast.sin_family,
               ntohs(simulcast.sin_port), address(simulcast), simulcastMode);
    io::printf("-----------------------------------------------\n");
    return true;
}
