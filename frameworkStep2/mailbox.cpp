/*
 * Carries messages from a sender's task to a receiver's. RcvMsg runs in the sender's task, where
 * it queues the message, gives `arrived` and runs the callbacks; the receiver's calls search that
 * queue with a question such as isFor or isFrom, and the waiting ones sleep on `arrived` until it
 * is met. Activate has `address` filled in, and Deactivate or the destructor gives it back.
 */
#include "frameworkStep2/mailbox.h"

#include "frameworkStep2/kernel.h"

#include <functional>

u8 CsmNode::NumOfNodes = 0;

CsmNode::CsmNode() : arrived(semBCreate(SEM_Q_FIFO, SEM_EMPTY)) { ++NumOfNodes; }

CsmNode::~CsmNode()
{
    // Unregistered before the semaphore goes, so that the registry no longer leads senders here. A
    // null address means that the node was never registered or has been deactivated.
    if (address != CsmAddr())
        CsmUnregisterMsn(this, address);
    semDelete(arrived);
    --NumOfNodes;
}

RetVal CsmNode::RcvMsg(CsmMsg* msg)
{
    if (!msg)
        return RV_BAD_PARAM;
    // Read before the insertion, because the message may belong to the receiver afterwards.
    const u16 cep = msg->GetDestAddr().GetCep();
    const RetVal result = queue.InsertMsg(msg);
    // Given even when the insertion failed: a waiting call looks into the queue again, so a
    // needless wake-up only costs one more round.
    semGive(arrived);
    if (noticeType == CSM_NOTICE_CALLBACK && cepCallback)
        cepCallback(cep);
    if (noticeType == CSM_NOTICE_CALLBACK && semaphoreCallback)
        semaphoreCallback(semaphore);
    return result;
}

RetVal CsmNode::FlushMsgs()
{
    queue.Flush();
    return RV_OK;
}

// --- what a task calls --------------------------------------------------------------------------------------------

namespace {

constexpr auto ANY = [](const CsmMsg&) { return true; };

auto isFor(const CsmAddr& addr)
{
    return [addr](CsmMsg& msg) { return msg.GetDestAddr() == addr; };
}

auto isFrom(const CsmAddr& addr, const CsmAddr& mask = {0xFF, 0xFF, 0xFFFF})
{
    return [addr, mask](CsmMsg& msg) { return msg.GetSourceAddr().matches(addr, mask); };
}

// Looks without taking, and sleeps only for what is left of the time: with 10 ticks, an unwanted
// message after 4 leaves 6. With 0 it doesn't sleep. After a time-out it looks once more, for a
// message that came at the last moment.
template <class Question>
bool waitFor(const CsmMsgQueue& queue, SEM_ID arrived, s32 ticks, Question&& isWanted)
{
    const s64 begin = ticksUp();
    while (!queue.find(isWanted)) {
        const s32 left = ticks == WAIT_FOREVER ? WAIT_FOREVER : std::max(ticks - s32(ticksSince(begin)), 0);
        if (left == 0 || semTake(arrived, left) != OK)
            return queue.find(isWanted) != nullptr;
    }
    return true;
}

// Copies a message into the caller's own and releases the taken one; RV_FAILED when nothing was
// taken.
RetVal handOver(CsmMsg* taken, CsmMsg* to)
{
    if (!taken || !to)
        return taken ? RV_BAD_PARAM : RV_FAILED;
    *to = *taken;
    to->SetHapId(taken->GetHapId());
    to->SetProtocol(taken->WhatIsProtocol());
    return taken->Release();
}

}  // namespace

CsmMsg* CsmMsn::TakeMsgWithin(int ticks)
{
    // The result isn't needed: take answers for itself whether a message is there.
    waitFor(queue, arrived, ticks, ANY);
    return queue.take(ANY);
}

RetVal CsmMsn::SendOrRelease(CsmMsg* msg, std::span<const u8> contents, Dump dump)
{
    auto size = u32(contents.size());
    RetVal result = msg->PutContents(contents.data(), size);
    // Before SendMsg, after which the message may be the receiver's and already released.
    if (dump)
        dump(msg);
    if (result == RV_OK)
        result = SendMsg(msg);
    if (result != RV_OK)
        msg->Release();
    return result;
}

RetVal CsmMsn::Activate() { return CsmRegisterMsn(this, address); }
RetVal CsmMsn::Deactivate() { return CsmUnregisterMsn(this, address); }

RetVal CsmMsn::RegisterCep(const char* name, CsmAddr& addr, CepType type, CepProtocol protocol, u32 options)
{
    return CsmRegisterCep(this, name, addr, type, protocol, options);
}

RetVal CsmMsn::UnregisterCep(const char* name, CsmAddr& addr) { return CsmUnregisterCep(this, name, addr); }
RetVal CsmMsn::ResolveCepByName(const char* name, CsmAddr& addr) { return CsmResolveCepByName(name, addr); }
RetVal CsmMsn::ResolveCepByAddr(char* name, CsmAddr& addr) { return CsmResolveCepByAddr(name, addr); }
CsmMsg* CsmMsn::NeedNewMsg() { return CsmNewMsg(); }
RetVal CsmMsn::ReleaseMsg(CsmMsg* msg) { return CsmReleaseMsg(msg); }

CsmMsg* CsmMsn::GetNextMsg() { return queue.take(ANY); }
CsmMsg* CsmMsn::GetNextMsg(CsmAddr& addr) { return queue.take(isFor(addr)); }

RetVal CsmMsn::GetNextMsgWait(CsmMsg* msg, u32 ticks)
{
    // A null `msg` is refused before the wait, so no message leaves the queue for it.
    return msg && waitFor(queue, arrived, s32(ticks), ANY) ? handOver(queue.take(ANY), msg) : RV_FAILED;
}

RetVal CsmMsn::GetNextMsgWait(CsmMsg* msg, CsmAddr& addr, u32 ticks)
{
    return msg && waitFor(queue, arrived, s32(ticks), isFor(addr)) ? handOver(queue.take(isFor(addr)), msg) : RV_FAILED;
}

RetVal CsmMsn::GetNextMsgFrom(CsmMsg* msg, CsmAddr& addr, CsmAddr& mask)
{
    return msg ? handOver(queue.take(isFrom(addr, mask)), msg) : RV_BAD_PARAM;
}

RetVal CsmMsn::GetNextMsgNotFrom(CsmMsg* msg, CsmAddr& addr, CsmAddr& mask)
{
    return msg ? handOver(queue.take(std::not_fn(isFrom(addr, mask))), msg) : RV_BAD_PARAM;
}

bool CsmMsn::MsgAvail() { return queue.GetNumOfMsgs() > 0; }
bool CsmMsn::MsgAvailFor(CsmAddr& addr) { return queue.find(isFor(addr)) != nullptr; }
bool CsmMsn::MsgAvailFrom(CsmAddr& addr) { return queue.find(isFrom(addr)) != nullptr; }
bool CsmMsn::MsgAvailNotFrom(CsmAddr& addr) { return queue.find(std::not_fn(isFrom(addr))) != nullptr; }

RetVal CsmMsn::SendMsg(CsmMsg* msg) { return CsmDeliverMsg(msg); }

RetVal CsmMsn::SendMsg(CsmMsg* msg, CsmAddr& dest, CsmAddr& source, CsmAddr& origin)
{
    if (msg)
        msg->SetAddr(dest, source, origin);
    return CsmDeliverMsg(msg);
}

RetVal CsmMsn::SendMsgWait(CsmMsg* msg, u32 ticks)
{
    if (!msg)
        return RV_BAD_PARAM;
    // Copied before delivery, which gives the message away. A message from this receiver that
    // already waits in the queue also ends the wait, and it stays there to be taken.
    const CsmAddr receiver = msg->GetDestAddr();
    const RetVal result = CsmDeliverMsg(msg);
    if (result != RV_OK)
        return result;
    return waitFor(queue, arrived, s32(ticks), isFrom(receiver)) ? RV_OK : RV_FAILED;
}

RetVal CsmMsn::SendMsgWait(CsmMsg* msg, CsmAddr& dest, CsmAddr& source, CsmAddr& origin, u32 ticks)
{
    if (msg)
        msg->SetAddr(dest, source, origin);
    return SendMsgWait(msg, ticks);
}

u32 CsmMsn::NumOfMsgsAvail() { return queue.GetNumOfMsgs(); }

RetVal CsmMsn::SetEventNoticeType(EventNoticeType type)
{
    // Callbacks set earlier stay stored; RcvMsg runs them only under CSM_NOTICE_CALLBACK.
    noticeType = type;
    return RV_OK;
}

RetVal CsmMsn::SetEventNoticeCallback(CepCallback callback)
{
    const bool isWanted = noticeType == CSM_NOTICE_CALLBACK;
    // A callback that comes before the type is refused, and one stored earlier is cleared with it.
    cepCallback = isWanted ? callback : nullptr;
    return isWanted ? RV_OK : RV_FAILED;
}

RetVal CsmMsn::SetEventNoticeCallback(SemaphoreCallback callback, SEM_ID itsSemaphore)
{
    const bool isWanted = noticeType == CSM_NOTICE_CALLBACK;
    semaphoreCallback = isWanted ? callback : nullptr;
    semaphore = itsSemaphore;
    return isWanted ? RV_OK : RV_FAILED;
}
