// The interface of the remote services, as the protocol modules in the field were built with it. So nothing changes
// here: when a test fails with it, a virtual function or a field of the environment has left its place, and those
// modules would call another one.
#pragma once

#include <cstdint>

using u8 = std::uint8_t;
using u16 = std::uint16_t;
using u32 = std::uint32_t;
using s32 = std::int32_t;

// Four bytes without a gap: one, one and two. CsmMsg holds three of these in a row, so a wider
// field would move what follows them.
struct CsmAddr {
    u8 domain = 0, node = 0;
    u16 cep = 0;
};

struct CsmMsgQueueEle;
// These enums have no values of their own but a fixed size of 32 bits. CepType{} is 0, and as
// types of their own they still count in the signature of a function.
enum CepType : u32 {};
enum CepProtocol : u32 {};
enum HostSessionProtocol : u32 {};

class CsmMsg {
public:
    s32 PutContents(const void* bytes, u32& count);
    u32 GetContentsLen() const;
    s32 Release();

    // There are no virtual functions, so id lies at offset 0, destination at 8, source at 12,
    // origin at 16, type at 20 and code at 24. Nothing gives these fields a first value.
    u32 id, hapId;
    CsmAddr destination, source, origin;
    u32 type, code;
};

class CsmMsgQueue {
public:
    // Being defined here, it is compiled into the module that destroys a queue, while Flush is
    // called by its name.
    ~CsmMsgQueue() { Flush(); }
    void Flush();

private:
    CsmMsgQueueEle* head = nullptr;
    u32 count = 0;
};

// Its virtual functions come first in the table of CsmMsn. By the Itanium rules the destructor
// takes places 0 and 1, RcvMsg 2 and FlushMsgs 3, so that Activate of CsmMsn is at 4.
class CsmNode {
public:
    enum EventNoticeType : u32 { NONE, CALLBACK };

    CsmNode();
    virtual ~CsmNode();
    virtual s32 RcvMsg(CsmMsg*);
    virtual s32 FlushMsgs();

protected:
    CsmAddr address;
    CsmMsgQueue queue;
    EventNoticeType noticeType = NONE;
    // The two pointers match the two forms of SetEventNoticeCallback: one is told a number, the
    // other a semaphore.
    s32 (*cepCallback)(u16) = nullptr;
    s32 (*semaphoreCallback)(struct KernelSemaphore*) = nullptr;
    struct KernelSemaphore* semaphore = nullptr;
    // The pointer itself is const and has no default, so each constructor has to set it, and a
    // node can't be assigned to another.
    struct KernelSemaphore* const arrived;
};

class CsmMsn : public CsmNode {
public:
    virtual s32 Activate();
    virtual s32 Deactivate();
    virtual s32 RegisterCep(const char* name, CsmAddr& addr, CepType, CepProtocol, u32 options);
    virtual s32 UnregisterCep(const char* name, CsmAddr& addr);
    virtual s32 ResolveCepByName(const char* name, CsmAddr& addr);
    virtual s32 ResolveCepByAddr(char* name, CsmAddr& addr);
    virtual CsmMsg* NeedNewMsg();
    virtual s32 ReleaseMsg(CsmMsg*);
    // Both forms hand out a pointer, null when nothing fits. The forms below take a CsmMsg* from
    // the caller and return a number instead.
    virtual CsmMsg* GetNextMsg();
    virtual CsmMsg* GetNextMsg(CsmAddr&);
    virtual s32 GetNextMsgWait(CsmMsg*, u32);
    virtual s32 GetNextMsgWait(CsmMsg*, CsmAddr&, u32);
    virtual s32 GetNextMsgFrom(CsmMsg*, CsmAddr&, CsmAddr&);
    virtual s32 GetNextMsgNotFrom(CsmMsg*, CsmAddr&, CsmAddr&);
    virtual bool MsgAvail();
    virtual bool MsgAvailFor(CsmAddr&);
    virtual bool MsgAvailFrom(CsmAddr&);
    virtual bool MsgAvailNotFrom(CsmAddr&);
    virtual s32 SendMsg(CsmMsg*);
    // Takes the three addresses as arguments, in the order destination, source, origin. They have
    // the same type, so the compiler doesn't notice when two are swapped.
    virtual s32 SendMsg(CsmMsg*, CsmAddr& dest, CsmAddr& source, CsmAddr& origin);
    virtual s32 SendMsgWait(CsmMsg*, u32);
    virtual s32 SendMsgWait(CsmMsg*, CsmAddr&, CsmAddr&, CsmAddr&, u32);
    virtual u32 NumOfMsgsAvail();
    virtual s32 SetEventNoticeType(EventNoticeType);
    virtual s32 SetEventNoticeCallback(s32 (*)(u16));
    virtual s32 SetEventNoticeCallback(s32 (*)(struct KernelSemaphore*), struct KernelSemaphore*);
};

class RseApp {
public:
    virtual s32 HandleServiceMsg(CsmMsg*);
    virtual s32 HandleCreateSessionMsg(CsmMsg*);
    virtual s32 HandleActivateSessionMsg(CsmMsg*);
    virtual s32 HandleDeactivateSessionMsg(CsmMsg*);
    virtual s32 HandleTerminateSessionMsg(CsmMsg*);
    virtual s32 SendCreateSessionRplyMsg(CsmAddr& dest, CsmAddr& source, u8 session, u8 status, u32 hapId);
    virtual s32 SendOpenHostSessionMsg(CsmAddr& addr, u8 session, HostSessionProtocol, u32 hapId);
    // Its place after seven other functions counts: by the Itanium rules it takes 7 and 8, and
    // Init follows at 9. Moved to the top, as is usual, it would shift all of them.
    virtual ~RseApp();
    virtual s32 Init();
    virtual s32 Run();
    virtual s32 Shutdown();

protected:
    // This word, the name and secondWord fill 40 bytes ahead of the mailbox. Without one of them
    // the mailbox and ownAddress would lie elsewhere.
    u32 applicationWord = 0;
    char name[32] = "";
    u32 secondWord = 0;
    CsmMsn mailbox;
    CsmAddr ownAddress;
};

class CBasicAppIfc;

class CBasicAppObj {
public:
    virtual ~CBasicAppObj() = default;
    virtual void HandlePortData(u8* data, u8 length) = 0;
    virtual void HandleHostData(u8* data, u8 length) = 0;
    // Left to the application, since it knows how the object was made. Echo deletes itself.
    virtual void Terminate() = 0;
    virtual void Activate() { active = true; }
    virtual void Deactivate() { active = false; }
    virtual bool IsActivate() { return active; }
    virtual void SetNew() { isNew = true; }
    virtual void ResetNew() { isNew = false; }
    virtual bool IsNew() { return isNew; }
    // The defaults of these four answer 0, so an application that only uses the Handle functions
    // needn't override them.
    virtual u32 GetHostMessageLength() { return 0; }
    virtual u32 GetHostMessage(char*, u32) { return 0; }
    virtual u32 GetPortMessageLength() { return 0; }
    virtual u32 GetPortMessage(char*, u32) { return 0; }
    // Pure although they are only reserved: each application has to define both, and they keep the
    // places between GetPortMessage and GetDriverName.
    virtual int Reserved1() = 0;
    virtual int Reserved2() = 0;
    virtual const char* GetDriverName() = 0;
    virtual s32 SetBasicAppIfc(CBasicAppIfc*);

protected:
    bool active = false, isNew = false;
    // Starts as null. Echo sends through it, so it has to be set before data reaches the object.
    CBasicAppIfc* owner = nullptr;
};

class CBasicAppIfc : public RseApp {
public:
    // The factory is a plain pointer to a function, so a lambda given here can't capture anything.
    CBasicAppIfc(CBasicAppObj* (*factory)(), u8 sessions, const char* cep, CepType, const char* taskName);
    ~CBasicAppIfc() override;
    s32 Init() override;
    s32 HandleServiceMsg(CsmMsg*) override;
    s32 HandleCreateSessionMsg(CsmMsg*) override;
    s32 HandleActivateSessionMsg(CsmMsg*) override;
    s32 HandleDeactivateSessionMsg(CsmMsg*) override;
    s32 HandleTerminateSessionMsg(CsmMsg*) override;
    // The only virtual function that is new here. The overrides above keep the places they have in
    // RseApp, and this one follows Shutdown.
    virtual s32 HandleDataMsg(CsmMsg*);

    s32 SendMessageToHost(CBasicAppObj*, const u8* data, u8 length);
    s32 SendMessageToPort(CBasicAppObj*, const u8* data, u8 length);

private:
    // Only declared, so modules know neither its size nor its fields and it can change without
    // them.
    struct Sessions;
    Sessions* const own;
};

// Modules get a pointer to one and call these two by name. No fields are declared, so a module
// must not create or copy one.
class CPortDrv {
public:
    int MsgToMta(const u8* msg, int length);
    int TransferMsgToPort(const u8* msg, int length, u8 withBreak);
};

class CProtocolDrv {
public:
    // Gives a name alone; the other constructor also takes a port and the values for the trigger.
    explicit CProtocolDrv(const char* name);
    CProtocolDrv(u32 port, const char* name, u8 enable, int period, u8 field);
    virtual ~CProtocolDrv();
    virtual int RxBytes(u8* data, u8 length);
    virtual int RxBreak();
    virtual u16 TxMessage(u8* msg, u8 length);
    virtual u16 TxMessageQueue(u8* msg, u8 length);
    virtual int AddPlugIn(u32 port);
    virtual int Trigger();
    virtual void ShowState();

protected:
    u8 triggerEnable = 0;
    int period = 0, countdown = 0;
    u32 portRef = 0;
    CPortDrv* port = nullptr;
    // Room for 29 letters and the ending zero. triggerField follows directly at the 31st byte, so
    // another size would move it.
    char name[30] = "";
    u8 triggerField = 0;
};
