#pragma once

// What the environment and the panel say to each other, through two queues of the kernel. The panel has these messages
// for itself: the bytes are what both agree on. Numbers are little-endian.
//
// A queue message holds one or more messages behind each other. All but the last say that another follows.

#include "frameworkStep2/types.h"
#include "platform/kernel/record.h"

enum HapType : u8 {
    ADMIN_MSG_TYPE = 1,
    CONFIG_MSG_TYPE = 2,
    ASCII_MSG_TYPE = 64,     // data of a session
    VQ70NCS_MSG_TYPE = 128,  // one panel message of a session
    MPK_MSG_TYPE = 129,
    OTHER_MSG_TYPE = 130,
};

enum HapCode : u8 {
    HST_TICKLE = 1,
    RMT_TICKLE = 2,
    HAP_MSG_REJECT = 3,
    HAP_MSG_ACK = 4,
    RMT_MSG_RQST_SERVICE = 5,
    HST_MSG_RQST_SERVICE_RPLY = 6,
    HAP_TERMINATE_SERVICE = 7,
    HST_SET_SYSTEM_CLOCK = 8,

    HST_RQST_PROTOCOLS = 64,
    RMT_PROTOCOLS_RPLY = 65,
    HST_RQST_SESSION = 66,
    RMT_SESSION_RPLY = 67,
    HST_ACTIVATE_SESSION = 68,
    HST_DEACTIVATE_SESSION = 69,
    HST_TERMINATE_SESSION = 70,
};

// The header is followed by its parameters, also in memory.
class HapHeader {
public:
    enum Flags : u16 {
        HAS_TYPE = 0x01,
        HAS_SESSION = 0x02,
        HAS_TIME = 0x08,
        HAS_SEGMENT = 0x10,
        IS_TIME_STAMP = 0x20,
        IS_EXECUTION_TIME = 0x40,
    };

    u32 GetHeaderSize() const { return headerSize; }
    void SetId(u32 value) { id = value; }
    u32 GetId() const { return id; }
    void SetType(u8 itsType, u8 itsCode);
    u8 GetType() const { return flags & HAS_TYPE ? type : 0; }
    u8 GetCode() const { return flags & HAS_TYPE ? code : 0; }
    void SetSession(u8 number);
    u8 GetSession() const { return flags & HAS_SESSION ? session : 0; }
    void SetSegmentNum(u8 number);
    u8 GetSegmentNum() const { return flags & HAS_SEGMENT ? segment : 0; }
    void SetLastMsg(bool isLast) { moreFollows = !isLast; }
    bool IsLastMsg() const { return !moreFollows; }
    void SetTime(u32 tick, u16 kind);  // IS_TIME_STAMP, IS_EXECUTION_TIME or 0
    u32 GetTime() const { return flags & HAS_TIME ? u32(time) : 0; }
    u16 GetFlags() const { return flags; }
    u16 GetParamSize() const { return paramSize; }
    std::span<const u8> params() const { return {reinterpret_cast<const u8*>(this + 1), paramSize}; }
    std::span<const u8> bytes() const { return {reinterpret_cast<const u8*>(this), sizeof *this + paramSize}; }

protected:
    Stored<u32> headerSize = u32(26);
    Stored<u32> id;
    u8 version = 1, session = 0, type = 0, code = 0, segment = 0, moreFollows = 0;
    Stored<u16> flags;
    Stored<u32> time;
    Stored<u16> check, reserved;
    Stored<u16> paramSize;
};
static_assert(sizeof(HapHeader) == 26);

// A message that the environment builds. Longer contents go as several.
class HapMsg : public HapHeader {
public:
    static constexpr u32 MOST = 256;

    HapMsg() = default;
    HapMsg(u32 itsId, u8 itsType, u8 itsCode, u8 itsSession, std::span<const u8> params = {});

    RetVal SetParams(std::span<const u8> bytes);

private:
    u8 parameters[MOST] = {};
};

// Into the log, while the dump is on.
void DumpHapMsg(const HapHeader& msg);
