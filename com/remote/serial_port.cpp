#include "com/remote/serial_port.h"

#include "com/core/event_manager.h"
#include "com/messages/command.h"
#include "com/remote/session.h"

const KeywordTable& CSerPort::keywords()
{
    using T = TSerialPort;
    // clang-format off
    static constexpr Keyword rows[] = {
        {SessionStatus, {.manner = answered, .answer = call<&CSerPort::answerStatus>}},
        {Enable,        AT(T, enabled), onOff, 1, {.manner = answered, .letter = '-'}},
        {Kill,          {.actuate = call<&CSerPort::kill>}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T, TSerialPortEnvironment>(), rows, LAST_KW_SERPORT, unmarked,
                                        byRecord);
    return table;
}

bool CSerPort::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    record<TSerialPort>().enabled = 1;
    CEventManager::GetInstance()->CallByEvent(EV_SESSION_STATUS, {this, &CSerPort::SessionStatusChanged});
    return result;
}

// How far it is (0 idle, 1 started, 2 active), how the start went, and the names of device and protocol.
static std::span<const u8> statusOf(u8 port, std::array<u8, 60>& buffer)
{
    constexpr std::size_t LONGEST_TYPE = 19, LONGEST_PROTOCOL = 29;
    const auto user = CRseSession::GetCurrentProtocol(port);
    if (!user)
        return std::span<const u8>(buffer = {}).first(4);
    const std::string type = user->type.substr(0, LONGEST_TYPE), protocol = user->protocol.substr(0, LONGEST_PROTOCOL);
    Writer writer(buffer);
    writer.put(user->isActive ? u8{2} : u8{1});
    writer.put(user->status);
    writer.putText(type);
    writer.put(static_cast<u8>(protocol.size() + 1));
    writer.putBytes({reinterpret_cast<const u8*>(protocol.c_str()), protocol.size() + 1});
    return writer.written();
}

void CSerPort::answerStatus(CVideoObjectMsg& msg, const Keyword&)
{
    std::array<u8, 60> buffer{};
    answer(msg, statusOf(port(), buffer));
}

void CSerPort::SessionStatusChanged(Arg changedPort, Arg, Arg)
{
    if (changedPort != 0 && changedPort != port())
        return;
    std::array<u8, 60> buffer{};
    const auto status = statusOf(port(), buffer);
    const auto user = CRseSession::GetCurrentProtocol(port());
    traceFrom(1, "\nCSerPort::SendSessionStatus port: %d status: %X error: %X type: %s protocol: %s", port(), status[0],
              status[1], user ? user->type.c_str() : "", user ? user->protocol.c_str() : "");
    CCommandSender sender;
    sender.New(AC_ANSWER, address, SessionStatus);
    sender.Append(status);
    sender.DoSend(TO_SIDE_PANEL);
}

void CSerPort::kill(CVideoObjectMsg& msg, const Keyword&)
{
    if (msg.argumentClass != AC_ANSWER)
        CRseSession::KillSession(port());
}
