// Datagrams get lost. So each sender numbers its commands, and the receiver counts the numbers that are missing.

#pragma once

#include "com/core/containers.h"
#include "com/core/objects.h"

#include <map>

// The command that carries the number, after the commands it counts.
struct NumberingCommand {
    u8 header = 1 << 5 | 13;  // SET ABSOLUTE
    TCmdDestObj destination{0x30, 4};
    u8 kw = 10;
    Stored<u16> stream = 0;
    Stored<u32> command = 0;
    Stored<u32> number = 0;
};
static_assert(sizeof(NumberingCommand) == 14);

// One state display shows the counters of all of them.
class CContinuityCheck : public CObject {
public:
    const char* GetName() const override { return "ContinuityCheck"; }
    bool OnShowState() override;

private:
    virtual void ShowInfo() const = 0;
};

class CMessageGenerate : public CContinuityCheck {
public:
    explicit CMessageGenerate(u16 stream) { next.stream = stream; }
    const NumberingCommand& GetNextMessage();

private:
    void ShowInfo() const override;

    NumberingCommand next;
};

class CMessageCheck : public CContinuityCheck {
public:
    enum Command : u32 { EVALUATE = 0, SET_STEP = 1, REPORT_ALL = 2, FORGET = 3 };

    // The key is the stream's number and, above it, the last two octets of the sender's address.
    void Evaluate(u32 key, u32 command, u32 value);

private:
    struct Stream {
        u32 last = 0;
        u32 lost = 0;
        u32 step = 1;
        bool reportsAll = false;
        s64 heardAt = 0;  // tick
    };

    void ShowInfo() const override;
    void begin(u32 key, u32 number);
    void count(u32 key, Stream& stream, u32 number);

    std::pmr::map<u32, Stream> streams{nodePools()};
};
