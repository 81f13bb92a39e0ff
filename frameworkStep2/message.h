#pragma once

// What the message kernel carries between mailboxes and their end points: a header, and contents in a chain of blocks.
// Messages and blocks come from a pool and go back to it; nothing is allocated for a sending.
//
// Who has taken a message from the pool holds it until it is released or delivered. What could not be delivered still
// belongs to the sender. Protocol modules are built against this class: its fields keep their order.

#include "frameworkStep2/address.h"
#include "frameworkStep2/clock.h"

struct CsmDataHdrBlk {
    static constexpr u32 SIZE = 1024;

    bool inUse = false;
    CsmDataHdrBlk* next = nullptr;
    u32 length = 0;  // bytes stored
    u32 read = 0;    // and those that were taken one by one
    u8 data[SIZE];
};

class CsmMsg {
public:
    enum MsgType : u32 {
        CSM_MSG_TYPE_BINARY_DATA = 0,
        CSM_MSG_TYPE_ASCII_DATA = 1,
        CSM_MSG_TYPE_NCS_DATA = 4,  // one panel message
        CSM_MSG_TYPE_CFG_MGR_SERVICE = 0x40,
        CSM_MSG_TYPE_MRM_SERVICE = 0x41,
        CSM_MSG_TYPE_SERIAL_MTA_SERVICE = 0x43,
        CSM_MSG_TYPE_HOST_MTA_SERVICE = 0x44,
        CSM_MSG_TYPE_RSE_APP_SERVICE = 0x80,
    };

    CsmMsg();
    CsmMsg(const CsmMsg& other);
    ~CsmMsg();
    CsmMsg& operator=(const CsmMsg& other);  // a copy has an id of its own, and no HAP id, protocol or times

    void SetType(MsgType value) { type = value; }
    MsgType GetType() const { return type; }
    void SetCode(u32 value) { code = value; }
    u32 GetCode() const { return code; }
    void SetHapId(u32 value) { hapId = value; }
    u32 GetHapId() const { return hapId; }
    void SetPriority(u8 value) { priority = value > NORMAL ? HIGH : NORMAL; }
    u8 GetPriority() const { return priority; }
    void SetProtocol(CepProtocol value) { protocol = value; }
    CepProtocol WhatIsProtocol() const { return protocol; }

    void SetAddr(const CsmAddr& dest, const CsmAddr& itsSource, const CsmAddr& itsOrigin);
    void GetAddr(CsmAddr& dest, CsmAddr& itsSource, CsmAddr& itsOrigin) const;
    void SetDestAddr(const CsmAddr& addr) { destination = addr; }
    void SetSourceAddr(const CsmAddr& addr) { source = addr; }
    void SetOriginAddr(const CsmAddr& addr) { origin = addr; }
    CsmAddr& GetDestAddr() { return destination; }
    CsmAddr& GetSourceAddr() { return source; }
    CsmAddr& GetOriginAddr() { return origin; }

    // In ticks. When it came in, and when it is to be carried out.
    void SetCreationTime(u32 tick);
    bool CreationTimeIsValid() const { return flags & CREATION_TIME; }
    u32 GetCreationTime() const { return creationTime; }
    void SetExecTime(u32 tick);
    bool ExecTimeIsValid() const { return flags & EXECUTION_TIME; }
    u32 GetExecTime() const { return executionTime; }

    // These are the sender's own; the kernel carries them.
    void SetExecuteTime(const TsmTime& time) { executeTime = time; }
    TsmTime& GetExecuteTime() { return executeTime; }
    void SetReplyTimeout(const TsmTime& time) { replyTimeout = time; }
    TsmTime& GetReplyTimeout() { return replyTimeout; }
    void SetOptions(bool itsOption, bool isReplyRequested);
    bool ReplyRequested() const { return replyRequested; }

    // `count` comes back as the bytes that were handled. New contents take the place of the old ones.
    RetVal PutContents(const void* bytes, u32& count);
    RetVal GetContents(void* buffer, u32& count) const;
    u32 GetContentsLen() const;
    RetVal StoreNextContentsByte(u8 byte);  // behind the others, within the first block
    u8 GetNextContentsByte();               // 0 when all are taken
    RetVal ClearContents();

    u32 WhatIsId() const { return id; }
    void Lock() { locked = true; }
    void Unlock() { locked = false; }
    bool IsLocked() const { return locked; }
    bool IsInUse() const { return inUse; }
    bool Validate() const { return self == this; }

    void Init();
    bool Acquire();    // from the pool
    RetVal Release();  // to the pool

    static u32 NumOfMsgs, NextMsgId;

private:
    enum Flags : u32 { WRITTEN = 0x01, CREATION_TIME = 0x08, EXECUTION_TIME = 0x10 };
    static constexpr u8 NORMAL = 1, HIGH = 100;

    void copy(const CsmMsg& other);

    u32 id;  // of its place in the pool, not of one sending
    u32 hapId = 0;
    CsmAddr destination, source, origin;
    MsgType type = CSM_MSG_TYPE_BINARY_DATA;
    u32 code = 0;
    CepProtocol protocol{};
    u8 priority = NORMAL;
    u32 creationTime = 0, executionTime = 0;
    TsmTime executeTime, replyTimeout;
    CsmDataHdrBlk* contents = nullptr;
    u32 flags = 0;
    u8 NumOfRefs = 0;  // 1 while it is handed out
    const CsmMsg* self = this;
    bool replyRequested = false, option = true, locked = false, inUse = false;
};

// Into the log, while the dump is on.
void DumpCsmMsg(const CsmMsg* msg);
void DumpCsmMsg(const CsmMsg* msg, const char* module, int line, const char* function);
void CsmDumpEnable(bool on);
extern u32 dumpCsmMsg;
