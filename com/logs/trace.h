// The last hundred messages that the panel handled, kept over a restart: after a fault they tell what led to it. The
// shell prints, filters, saves and replays them.

#pragma once

#include "com/logs/trace_filter.h"
#include "com/messages/video_object.h"

// Messages with passwords or communities are kept in no trace and no log.
bool isConfidential(TCmdDestObj destination, u8 kw);

struct TCmdTraceEntry {
    Stored<u32> time;  // seconds since 1970
    std::array<u8, 20> bytes;

    std::span<const u8> message() const;  // what was kept of it
    bool isWhole() const;
};

struct TCmdTrace {
    static constexpr State state = State::operational;

    Stored<u32> reserved;
    Stored<u16> actIndex;  // the entry that is written next
    Stored<u32> logCount;  // since the last clear
    Stored<u32> cmdCount;  // and with those that the filter left out
    TCmdTraceEntry entries[100];
    Stored<u16> reservedBehind;
};
static_assert(sizeof(TCmdTrace) == 2416 && offsetof(TCmdTrace, entries) == 14);

class CCmdTrace : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SYSTEM, 0x10};
    CCmdTrace();
    ~CCmdTrace() override;

    static void HookMessage(const CVideoObjectMsg& msg)
    {
        if (recording)
            recording->TraceMessage(msg);
    }

    void StartTrace() { recording = this; }
    void StopTrace() { recording = nullptr; }
    bool isRecording() const { return recording == this; }
    void ClearState();
    bool SetFilter(const char* text);  // empty: everything is recorded
    void PrintBuffer(std::FILE* to) const;
    void ReplayTrace(int start, int count);  // asks before each message
    bool showsOnScreen = false;

    void ParseMessage(CVideoObjectMsg& msg) override;
    int SaveExtra(std::span<u8>) const override { return 0; }
    bool OnShowState() override;

private:
    static CCmdTrace* recording;

    bool isOfPanel() const override { return true; }
    void TraceMessage(const CVideoObjectMsg& msg);
    int GetBufferIndex(int i) const;

    CCmdFilter filter;
    bool isFiltered = false;
};
