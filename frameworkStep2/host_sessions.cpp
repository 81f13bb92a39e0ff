// The sessions of the panel, and how its messages become messages of the environment and back.
#include "frameworkStep2/host_agent.h"

#include "frameworkStep2/application.h"
#include "frameworkStep2/configuration.h"
#include "frameworkStep2/contents.h"
#include "platform/io/io.h"

#include <algorithm>

// Only binary data takes its panel message type from here, by the protocol the session was opened
// with. A protocol outside the four cases gives 0.
u8 HostSession::WhichMsgType() const
{
    switch (protocol) {
    case HOST_SESSION_DATA:
        return ASCII_MSG_TYPE;
    case HOST_PANEL_MESSAGES:
        return VQ70NCS_MSG_TYPE;
    case HOST_MPK:
        return MPK_MSG_TYPE;
    case HOST_OTHER:
        return OTHER_MSG_TYPE;
    default:
        return 0;
    }
}

HostSession* HostMta::find(u8 number)
{
    // Number 0 marks a free slot, so a search for 0 may well hit one; the test of `number` below
    // turns that hit into null.
    const auto found = std::ranges::find(sessions, number, &HostSession::number);
    return number && found != sessions.end() ? &*found : nullptr;
}

// The panel uses a number again once it has given the old session up, so that one ends here too.
RetVal HostMta::OpenSession(u8 number, HostSessionProtocol protocol, const CsmAddr& subscriber)
{
    if (number == 0)
        return RV_FAILED;
    if (const HostSession* const old = find(number)) {
        // A copy, because CloseSession clears the slot that `old` points to. A subscriber that
        // opens its own number anew isn't told to terminate; another one is. Closing before the
        // search for a free slot lets a full table take the number again.
        const HostSession given = *old;
        CloseSession(number);
        if (given.subscriber != subscriber)
            terminate(given);
    }
    const auto free = std::ranges::find(sessions, 0, &HostSession::number);
    if (free == sessions.end()) {
        io::printf("\nHostMta::OpenSession - no free SessionList element (%d sessions running)", int(sessions.size()));
        return RV_FAILED;
    }
    *free = {number, subscriber, protocol};
    return RV_OK;
}

RetVal HostMta::CloseSession(u8 number)
{
    // Null for number 0 too, so a sender without a session, for which GetSessionNumForAddr gives
    // 0, ends in RV_FAILED.
    HostSession* const session = find(number);
    if (!session)
        return RV_FAILED;
    *session = {};
    return RV_OK;
}

// Sends the old subscriber the same message that HST_TERMINATE_SESSION from the panel causes. No
// panel message stands behind it, hence HAP id 0.
void HostMta::terminate(const HostSession& session)
{
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (!msg)
        return;
    msg->SetType(CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE);
    msg->SetCode(APP_TERMINATE_SESSION);
    msg->SetHapId(0);
    msg->SetAddr(session.subscriber, ownAddress, ownAddress);
    mailbox.SendOrRelease(msg, {});
}

u8 HostMta::GetSessionNumForAddr(const CsmAddr& addr) const
{
    const auto found = std::ranges::find(sessions, addr, &HostSession::subscriber);
    // A null address has no session, whatever slot the search found. If one address has several
    // sessions, the first slot counts.
    return addr != CsmAddr() && found != sessions.end() ? found->number : 0;
}

// --- from the panel -----------------------------------------------------------------------------------------------

RetVal HostMta::HandleHostMsg(const HapHeader& msg)
{
    switch (msg.GetType()) {
    case ADMIN_MSG_TYPE:
        return HandleHapAdminMsg(msg);
    case CONFIG_MSG_TYPE:
        return HandleHapConfigMsg(msg);
    case ASCII_MSG_TYPE:
        return forwardToSession(msg, CsmMsg::CSM_MSG_TYPE_ASCII_DATA, 0);
    case VQ70NCS_MSG_TYPE:
        return forwardToSession(msg, CsmMsg::CSM_MSG_TYPE_NCS_DATA, 0);
    default:
        return RV_OK;
    }
}

// The first two requests are passed on without a look at the session table; the other three go to
// the subscriber of the session they name. The replies come back later through
// HandleCsmServiceMsg.
RetVal HostMta::HandleHapConfigMsg(const HapHeader& msg)
{
    constexpr auto APPLICATION = CsmMsg::CSM_MSG_TYPE_RSE_APP_SERVICE;
    constexpr auto CONFIGURATION = CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE;
    DumpHapMsg(msg);
    switch (msg.GetCode()) {
    case HST_RQST_PROTOCOLS:
        return forward(msg, configurationManager, CONFIGURATION, CONFIGURATION_LIST);
    case HST_RQST_SESSION:
        return forward(msg, configurationManager, CONFIGURATION, CONFIGURATION_SET_UP);
    case HST_ACTIVATE_SESSION:
        return forwardToSession(msg, APPLICATION, APP_ACTIVATE_SESSION);
    case HST_DEACTIVATE_SESSION:
        return forwardToSession(msg, APPLICATION, APP_DEACTIVATE_SESSION);
    case HST_TERMINATE_SESSION:
        return forwardToSession(msg, APPLICATION, APP_TERMINATE_SESSION);
    default:
        return RV_BAD_PARAM;
    }
}

RetVal HostMta::forwardToSession(const HapHeader& msg, CsmMsg::MsgType type, u32 code)
{
    DumpHapMsg(msg);
    if (const HostSession* const session = find(msg.GetSession()))
        return forward(msg, session->subscriber, type, code);
    // No session is open under this number, so the panel gets a reject with a single zero byte.
    return answer(msg, HAP_MSG_REJECT, std::array<u8, 1>{});
}

RetVal HostMta::forward(const HapHeader& hapMsg, const CsmAddr& to, CsmMsg::MsgType type, u32 code)
{
    CsmMsg* const msg = mailbox.NeedNewMsg();
    if (!msg)
        return RV_NO_MSG;
    msg->SetType(type);
    msg->SetCode(code);
    // The id travels with the message, so that the reply can repeat it with its top bit set:
    // request 0x15 is answered as 0x80000015.
    msg->SetHapId(hapMsg.GetId());
    msg->SetAddr(to, ownAddress, ownAddress);
    return mailbox.SendOrRelease(msg, hapMsg.params());
}

// --- to the panel -------------------------------------------------------------------------------------------------

static HostPort::Collect collectionFor(const CsmMsg& msg)
{
    // Priority 99 may still wait in the port's buffer, 100 may not.
    constexpr u8 HIGHEST_COLLECTED = 99;
    return msg.GetPriority() <= HIGHEST_COLLECTED ? HostPort::Collect::yes : HostPort::Collect::no;
}

RetVal HostMta::HandleCsmMsg(CsmMsg& msg)
{
    switch (msg.GetType()) {
    case CsmMsg::CSM_MSG_TYPE_BINARY_DATA:
    case CsmMsg::CSM_MSG_TYPE_NCS_DATA:
        return HandleSessionData(msg);
    case CsmMsg::CSM_MSG_TYPE_ASCII_DATA:
        return HandleCsmAsciiDataMsg(msg);
    case CsmMsg::CSM_MSG_TYPE_CFG_MGR_SERVICE:
    case CsmMsg::CSM_MSG_TYPE_HOST_MTA_SERVICE:
        return HandleCsmServiceMsg(msg);
    default:
        return RV_OK;
    }
}

RetVal HostMta::HandleCsmServiceMsg(CsmMsg& msg)
{
    DumpCsmMsg(&msg, "frameworkStep2/HostMta", __LINE__, "HandleCsmServiceMsg");
    switch (msg.GetCode()) {
    case HOST_PROTOCOL_LIST:
        return SendHapRmtProtocolsRplyMsg(msg);
    case HOST_OPEN_SESSION: {
        // Byte 0 is the session number, byte 1 the protocol; the sender becomes the subscriber.
        // Shorter contents are refused before they are indexed.
        const std::vector<u8> contents = contentsOf(msg);
        return contents.size() < 2 ? RV_FAILED
                                   : OpenSession(contents[0], HostSessionProtocol(contents[1]), msg.GetSourceAddr());
    }
    case HOST_TERMINATE_REPLY:
        // The acknowledgement goes first: it looks the session number up by the sender's address,
        // and closing the session removes that entry.
        SendHapAckMsg(msg);
        return CloseSession(GetSessionNumForAddr(msg.GetSourceAddr()));
    case HOST_SESSION_REPLY:
        return SendHapRmtSessionRplyMsg(msg);
    case HOST_ACTIVATE_REPLY:
    case HOST_DEACTIVATE_REPLY:
        return SendHapAckMsg(msg);
    default:
        return RV_OK;
    }
}

RetVal HostMta::SendHapAckMsg(CsmMsg& msg)
{
    const u8 session = GetSessionNumForAddr(msg.GetSourceAddr());
    if (session == 0)
        return RV_FAILED;
    HapMsg ack(msg.GetHapId() | 0x80000000, ADMIN_MSG_TYPE, HAP_MSG_ACK, session);
    return port.SendMsg(ack);
}

RetVal HostMta::SendHapRmtProtocolsRplyMsg(CsmMsg& msg)
{
    HapMsg reply(msg.GetHapId() | 0x80000000, CONFIG_MSG_TYPE, RMT_PROTOCOLS_RPLY, 0);
    // Numbering starts at 1 here: a list that takes three segments leaves as 3, 2, 1.
    reply.SetSegmentNum(1);
    return sendInSegments(reply, contentsOf(msg), HostPort::Collect::yes);
}

RetVal HostMta::SendHapRmtSessionRplyMsg(CsmMsg& msg)
{
    const std::vector<u8> contents = contentsOf(msg);
    Reader reader(contents);
    const u8 session = reader.take<u8>();
    u8 status = reader.take<u8>();
    // Success is reported only for a session in the table, so HOST_OPEN_SESSION has to arrive
    // before HOST_SESSION_REPLY. A status other than 0 passes unchanged.
    if (status == 0 && !find(session))
        status = 1;
    HapMsg reply(msg.GetHapId() | 0x80000000, CONFIG_MSG_TYPE, RMT_SESSION_RPLY, session,
                 std::array<u8, 2>{session, status});
    return port.SendMsg(reply);
}

RetVal HostMta::HandleSessionData(CsmMsg& msg)
{
    constexpr s32 SOON = 2;
    const bool isPanelMessage = msg.GetType() == CsmMsg::CSM_MSG_TYPE_NCS_DATA;
    DumpCsmMsg(&msg, "frameworkStep2/HostMta", __LINE__, isPanelMessage ? "HandleNcsDataMsg" : "HandleCsmBinDataMsg");
    const HostSession* const session = find(GetSessionNumForAddr(msg.GetSourceAddr()));
    if (!session)
        return RV_OK;
    // NCS data keeps its own type whatever the session's protocol is.
    HapMsg data(NeedMsgId(), isPanelMessage ? u8(VQ70NCS_MSG_TYPE) : session->WhichMsgType(), 0, session->number);
    bool isUrgent = false;
    if (msg.ExecTimeIsValid()) {
        data.SetTime(msg.GetExecTime(), HapHeader::IS_EXECUTION_TIME);
        // The signed difference also holds across a wrap of the tick counter and for times gone
        // by. At tick 1000, execution at 1002 gives 2 and at 990 gives -10, both urgent; 1003
        // gives 3 and may wait.
        isUrgent = s32(msg.GetExecTime() - tickGet()) <= SOON;
    } else if (msg.CreationTimeIsValid()) {
        data.SetTime(msg.GetCreationTime(), HapHeader::IS_TIME_STAMP);
        // Data made in the current tick may stay in the buffer; data from an earlier tick has
        // waited already.
        isUrgent = msg.GetCreationTime() != tickGet();
    }
    const RetVal result = sendInSegments(data, contentsOf(msg), collectionFor(msg));
    // After the segments, so that this message leaves together with what was collected before it.
    if (isUrgent)
        port.SendTrmBuf();
    return result;
}

RetVal HostMta::HandleCsmAsciiDataMsg(CsmMsg& msg)
{
    std::vector<u8> text = contentsOf(msg);
    // Text isn't segmented: what exceeds one message is cut off. Its first byte serves as session
    // number and also stays in the text.
    text.resize(std::min<std::size_t>(text.size(), HapMsg::MOST));
    HapMsg data(NeedMsgId(), ASCII_MSG_TYPE, 0, text.empty() ? 0 : text[0], text);
    return port.SendHapMsg(data, HostPort::Force::no, collectionFor(msg));
}

// Long contents leave from their end: the first segment comes last and tells that all are there.
RetVal HostMta::sendInSegments(HapMsg& first, std::span<const u8> contents, HostPort::Collect collect)
{
    // Counts the segments beyond the first: 2 * MOST + 1 bytes give 2, exactly 2 * MOST bytes give
    // 1. Empty contents are caught beforehand, since size() - 1 would wrap; a single message
    // without parameters leaves then.
    for (std::size_t number = contents.empty() ? 0 : (contents.size() - 1) / HapMsg::MOST; number > 0; number--) {
        // Later segments carry the top bit in their id, whatever the first one has; type, code,
        // session and time are taken from the first.
        HapMsg segment(first.GetId() | 0x80000000, first.GetType(), first.GetCode(), first.GetSession());
        if (first.GetFlags() & HapHeader::HAS_TIME)
            segment.SetTime(first.GetTime(), first.GetFlags() & HapHeader::IS_TIME_STAMP);
        segment.SetSegmentNum(u8(first.GetSegmentNum() + number));
        const auto rest = contents.subspan(number * HapMsg::MOST);
        segment.SetParams(rest.first(std::min<std::size_t>(rest.size(), HapMsg::MOST)));
        port.SendHapMsg(segment, HostPort::Force::no, collect);
    }
    first.SetParams(contents.first(std::min<std::size_t>(contents.size(), HapMsg::MOST)));
    return port.SendHapMsg(first, HostPort::Force::no, collect);
}
