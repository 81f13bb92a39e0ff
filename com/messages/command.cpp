#include "com/messages/command.h"

#include "com/core/database.h"
#include "com/logs/error_log.h"
#include "com/messages/dispatcher.h"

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

void CCommandSender::DoSend(SendOptions to)
{
    if (argumentClass != AC_READ && !CDataBase::GetInstance()->IsValidCommandTarget(destination))
        return;
    if (const std::span<const u8> message = Complete(); !message.empty())
        CMsgDispatcher::GetInstance()->DispatchOutgoingMsgAlreadyFiltered(message, ROOM, to);
}

bool CCommandSender::DoSendTo(EMsgBoxAddrKind kind, u32 device)
{
    const std::span<const u8> message = Complete();
    return !message.empty() && CMsgDispatcher::GetInstance()->SendTo(message, kind, device);
}
