#pragma once

// The time in video frames, as the panel told it last, and timers that call back once. The time does not run by itself.

#include "frameworkStep2/types.h"

class TsmTime {
public:
    enum SubFrameTime : u32 { NONE = 0, EVEN = 1, ODD = 3 };

    constexpr TsmTime() = default;
    constexpr TsmTime(u32 itsFrames, SubFrameTime itsSubFrames) : frames(itsFrames), subFrames(itsSubFrames) {}

    constexpr void SetFrames(u32 count) { frames = count; }
    constexpr u32 GetFrames() const { return frames; }
    constexpr void SetSubFrames(SubFrameTime position) { subFrames = position; }
    constexpr SubFrameTime GetSubFrames() const { return subFrames; }

    constexpr TsmTime& operator=(u32 count) { return *this = TsmTime(count, EVEN); }
    constexpr bool operator==(u32 count) const { return frames == count; }
    constexpr bool operator==(const TsmTime&) const = default;
    constexpr bool operator<(const TsmTime& other) const
    {
        return frames != other.frames ? frames < other.frames : subFrames < other.subFrames;
    }
    constexpr TsmTime& operator+=(u32 count) { return *this = frames + count; }
    constexpr TsmTime& operator-=(u32 count) { return frames == 0 ? *this : *this = frames - count; }
    constexpr TsmTime& operator+=(const TsmTime& other)
    {
        frames += other.frames;
        return *this;
    }
    constexpr TsmTime& operator-=(const TsmTime& other)
    {
        frames -= other.frames;
        return *this;
    }
    constexpr TsmTime& operator++()
    {
        ++frames;
        return *this;
    }
    constexpr TsmTime& operator--()
    {
        --frames;
        return *this;
    }

private:
    u32 frames = 0;
    SubFrameTime subFrames = NONE;
};

TsmTime& TsmGetCurrSysTime();
u32 TsmGetCurrSysFrameTime();
RetVal TsmSetSysClock(const TsmTime& time);

// The panel's ticks per second, or '-' when it could not tell.
void SetClkRate(s8 rate);
s8 GetClkRate();

// The callback runs at interrupt level, so it does not wait. 0 is no timer; there are 31.
u32 TsmAcquireWdogTimer(u32 ticks, int (*callback)(int), int argument);
RetVal TsmStartWdogTimer(u32 id);
RetVal TsmStartWdogTimer(u32 id, u32 ticks);
RetVal TsmStopWdogTimer(u32 id);
RetVal TsmReleaseWdogTimer(u32 id);
// A callback that takes its own id as argument calls that of another timer with it.
RetVal TsmWdogTimerExpired(u32 id);

int TsmStart();
extern u8 Tsm_is_ready_;
