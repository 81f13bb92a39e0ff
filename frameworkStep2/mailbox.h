#pragma once

// A task's mailbox. Through it the task registers its end points by name, finds those of others, and sends and
// receives.
//
//     CsmMsn mailbox;
//     mailbox.Activate();
//     mailbox.RegisterCep("/srv/example", ownAddress, CepType{}, CepProtocol{}, 0);
//     while (CsmMsg* msg = mailbox.TakeMsgWithin(WAIT_FOREVER))  ... msg->Release();
//
// A message is delivered in the sender's task, with taskLock. Who waits for more than messages has a callback give a
// semaphore of its own; it does no more than that.
//
// Protocol modules are built apart and call these functions by their place: virtual functions keep their order, and new
// ones come last.

#include "frameworkStep2/queue.h"
#include "platform/kernel/kernel.h"

#include <span>

class CsmNode {
public:
    enum EventNoticeType : u32 { CSM_NOTICE_NONE, CSM_NOTICE_CALLBACK };
    using CepCallback = RetVal (*)(u16 cep);
    using SemaphoreCallback = RetVal (*)(SEM_ID semaphore);

    CsmNode();
    CsmNode(const CsmNode&) = delete;
    CsmNode& operator=(const CsmNode&) = delete;

    virtual ~CsmNode();
    virtual RetVal RcvMsg(CsmMsg* msg);  // called by the sender
    virtual RetVal FlushMsgs();

    static u8 NumOfNodes;

protected:
    CsmAddr address;  // null until it is registered
    CsmMsgQueue queue;
    EventNoticeType noticeType = CSM_NOTICE_NONE;
    CepCallback cepCallback = nullptr;
    SemaphoreCallback semaphoreCallback = nullptr;
    SEM_ID semaphore = nullptr;
    const SEM_ID arrived;  // given for each message, for those that wait in a call
};

class CsmMsn : public CsmNode {
public:
    CsmMsg* TakeMsgWithin(int ticks);  // the next one, or null when none has come until then

    // Puts contents into a message and sends it. After anything but RV_OK the message is released.
    using Dump = void (*)(const CsmMsg*);  // sees it before it leaves
    RetVal SendOrRelease(CsmMsg* msg, std::span<const u8> contents, Dump dump = nullptr);

    virtual RetVal Activate();
    virtual RetVal Deactivate();
    virtual RetVal RegisterCep(const char* name, CsmAddr& addr, CepType type, CepProtocol protocol, u32 options);
    virtual RetVal UnregisterCep(const char* name, CsmAddr& addr);
    virtual RetVal ResolveCepByName(const char* name, CsmAddr& addr);
    virtual RetVal ResolveCepByAddr(char* name, CsmAddr& addr);  // `name` takes 64 bytes
    virtual CsmMsg* NeedNewMsg();
    virtual RetVal ReleaseMsg(CsmMsg* msg);
    virtual CsmMsg* GetNextMsg();               // null when none waits
    virtual CsmMsg* GetNextMsg(CsmAddr& addr);  // for this destination

    // These copy the message into the caller's own. A time-out of 0 does not wait; RV_FAILED when nothing came. The
    // second form and the two below look at destination and source.
    virtual RetVal GetNextMsgWait(CsmMsg* msg, u32 ticks);
    virtual RetVal GetNextMsgWait(CsmMsg* msg, CsmAddr& addr, u32 ticks);
    virtual RetVal GetNextMsgFrom(CsmMsg* msg, CsmAddr& addr, CsmAddr& mask);
    virtual RetVal GetNextMsgNotFrom(CsmMsg* msg, CsmAddr& addr, CsmAddr& mask);
    virtual bool MsgAvail();
    virtual bool MsgAvailFor(CsmAddr& addr);
    virtual bool MsgAvailFrom(CsmAddr& addr);
    virtual bool MsgAvailNotFrom(CsmAddr& addr);

    // After anything but RV_OK the message still belongs to the caller. SendMsgWait also waits until a message from its
    // receiver is there to be taken.
    virtual RetVal SendMsg(CsmMsg* msg);
    virtual RetVal SendMsg(CsmMsg* msg, CsmAddr& dest, CsmAddr& source, CsmAddr& origin);
    virtual RetVal SendMsgWait(CsmMsg* msg, u32 ticks);
    virtual RetVal SendMsgWait(CsmMsg* msg, CsmAddr& dest, CsmAddr& source, CsmAddr& origin, u32 ticks);
    virtual u32 NumOfMsgsAvail();
    virtual RetVal SetEventNoticeType(EventNoticeType type);
    virtual RetVal SetEventNoticeCallback(CepCallback callback);  // after the type
    virtual RetVal SetEventNoticeCallback(SemaphoreCallback callback, SEM_ID itsSemaphore);
};
