#include "com/messages/command.h"

#include "com/core/database.h"
#include "com/messages/dispatcher.h"
#include "com/logs/error_log.h"
#include "com/messages/message_box.h"
#include "com/logs/trace.h"
#include "platform/io/io.h"

// --- composing ---------------------------------------------------------------------------------------------------

void CCommandComposer::New(EArgClass newClass, TCmdDestObj newDestination, u8 kw)
{
    argumentClass = newClass;
    destination = newDestination;
    isWhole = true;
    pos = HEADER_ROOM;
    Append(destination);
    Append(kw);
}

bool CCommandComposer::Append(std::span<const u8> bytes)
{
    asserted(pos != 0, "m_eState == ST_APPEND");
    if (!asserted(pos != 0 && bytes.size() <= buffer.size() - pos, "FALSE"))
        return isWhole = false;
    if (!bytes.empty())
        std::memcpy(buffer.data() + pos, bytes.data(), bytes.size());
    pos += bytes.size();
    return true;
}

bool CCommandComposer::Append(std::string_view text)
{
    const std::string_view sent = text.size() <= 255 ? text : "";
    return Append(static_cast<u8>(sent.size())) &&
           Append(std::span(reinterpret_cast<const u8*>(sent.data()), sent.size()));
}

std::span<u8> CCommandComposer::Complete()
{
    if (!asserted(pos != 0, "m_eState != ST_NONE") || !isWhole)
        return {};
    return closeMessage(std::span(buffer).first(pos), argumentClass);
}

// --- sending -----------------------------------------------------------------------------------------------------

static constexpr u32 TRACE_SENT = 0x8;

static void traceSent(std::span<const u8> message)
{
    static constexpr const char* CLASSES[] = {"RESERVED", "SET ABSOLUTE", "INCREMENT",      "READ",
                                              "ANSWER",   "SET ABS INTP", "INCREMENT INTP", "EVENT"};
    CVideoObjectMsg msg;
    if (auto left = message; !takeMessage(left, msg) || isConfidential(msg.destination, msg.kw))
        return;
    const bool isLong = (message[0] & 31) == 31;
    io::printf("%s format\nAC    = %s\n", isLong ? "Extended length" : "Standart", CLASSES[msg.argumentClass]);
    io::printf(isLong ? "Count = %i\nCD    = %i\nCO    = %i\nKW    = %i\n" : "Count= %i  CD= %i  CO= %i  KW= %i\n",
               static_cast<int>(msg.data.size() + 3), msg.destination.cd, msg.destination.co, msg.kw);
    for (std::size_t i = 0; i < message.size(); ++i)
        io::printf(i % 16 == 15 ? "%02X \n" : "%02X ", message[i]);
    io::printf("\nm_pos = %i\n", static_cast<int>(HEADER_ROOM + 3 + msg.data.size()));
}

static void traceValue(EArgClass argumentClass, std::span<const u8> message)
{
    CVideoObjectMsg msg;
    if (!takeMessage(message, msg) || isConfidential(msg.destination, msg.kw))
        return;
    io::printf(" Send:AC=%i  KW=%i", argumentClass, msg.kw);
    if (msg.data.size() == sizeof(u8))
        io::printf("  byte=%i", msg.data[0]);
    if (msg.data.size() == sizeof(s16))
        io::printf("  int16=%i", Reader(msg.data).take<s16>());
    io::printf("\n");
}

void CCommandSender::DoSend(SendOptions to)
{
    if (argumentClass != AC_READ && !CDataBase::GetInstance()->IsValidCommandTarget(destination))
        return;
    const std::span<const u8> message = Complete();
    if (message.empty())
        return;
    if (traces(TRACE_SENT, 1)) {
        traceValue(argumentClass, message);
        traceSent(message);
    }
    CMsgDispatcher::GetInstance()->DispatchOutgoingMsgAlreadyFiltered(message, ROOM, to);
}

void CCommandSender::DoSendTo(EMsgBoxAddrKind kind, u32 device)
{
    const std::span<const u8> message = Complete();
    CMsgBox* box = CMsgBox::GetInstance();
    if (!message.empty() && asserted(box, "pcMsgBox != NULL"))
        box->SendMessageTo(message, kind, device);
}
