// The two main buses of an M/E: what is on air, and what comes next.

#pragma once

#include "com/messages/video_object.h"

struct TCrossbar {
    static constexpr State state = State::operational;
    TVideoInputNumber program, preset;
    u8 reserved1[4];
    u8 programHold[2], presetHold[2];  // a recall leaves the bus alone: the M/E's own memory, the master memory
    u8 reserved2[4];
};
static_assert(sizeof(TCrossbar) == 20 && offsetof(TCrossbar, programHold) == 12);

class CCrossbar : public CVideoObject {
public:
    enum Kw : u8 { SetProgram = 1, SetPreset = 2, FillSource = 3, KeySource = 4, MemoPgmHold = 7, MemoPstHold = 8 };
    static constexpr u8 INSTANCE = 1;
    CCrossbar() : CVideoObject(keywords()) {}

    bool OnShowState() override;

private:
    static const KeywordTable& keywords();
    int GetMemoHoldOffset(TCmdDestObj memory) const;  // which of the hold flags belongs to a memory; -1: none
    void setHold(CVideoObjectMsg& msg, const Keyword& row);
    void answerHold(CVideoObjectMsg& msg, const Keyword& row);
};
