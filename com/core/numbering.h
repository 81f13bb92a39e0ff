// Datagrams get lost. So each sender numbers its commands, and the receiver counts the numbers that are missing.

#pragma once

#include "com/core/containers.h"
#include "com/core/objects.h"

// The command that carries the number, behind the commands it counts.
struct NumberingCommand {
    u8 header = 1 << 5 | 13;  // SET ABSOLUTE
    TCmdDestObj destination{0x30, 4};
    u8 kw = 10;
    u16 stream = 0;
    u32 command = 0;
    u32 number = 0;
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
    explicit CMessageGenerate(std::uint16_t stream) { next.stream = stream; }
    const NumberingCommand& GetNextMessage();

private:
    void ShowInfo() const override;

    NumberingCommand next;
};

class CMessageCheck : public CContinuityCheck {
public:
    enum Command : std::uint32_t { EVALUATE, SET_STEP, REPORT_ALL, FORGET };

    // The key is the stream's number and, above it, the last two octets of the sender's address.
    void Evaluate(std::uint32_t key, std::uint32_t command, std::uint32_t value);

private:
    struct Stream {
        std::uint32_t last = 0;
        std::uint32_t lost = 0;
        std::uint32_t step = 1;
        bool reportsAll = false;
    };

    void ShowInfo() const override;
    void count(std::uint32_t key, Stream& stream, std::uint32_t number);

    PooledMap<std::uint32_t, Stream> streams;
};
