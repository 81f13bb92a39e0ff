// The effects memories: each M/E has one, and the application as a whole. The mainframe keeps what their registers
// hold, recalls it and runs sequences; the panel knows which registers are on program and preset, and how a memory
// runs.

#pragma once

#include "com/core/timecode.h"
#include "com/devices/transport.h"
#include "com/memory/registers.h"
#include "com/memory/sequence.h"
#include "com/messages/video_object.h"

#include <vector>

struct TMemoState {
    static constexpr State state = State::operational;
    static constexpr int MEMBERS = 760;
    struct Names {
        u8 shortName[5], name[9], text[128];
    };
    struct Member {  // an object that the registers control
        TCmdDestObj object;
        u8 isIncluded;
    };

    u8 pgmRegisterIndex, prstRegisterIndex, pgmRegisterType, prstRegisterType;
    u8 pgmRegisterName[32], prstRegisterName[32];
    u8 operationMode, bgdXptDisable, keyXptDisable, relocate, relocation[2];  // from an M/E to another
    u8 version, reserved1[5];
    Stored<u16> currentFields;
    Stored<s16> tBarPosition;
    u8 tBarDirection, playDirection, reverse, flipFlop, stopNextKFrame, waitStatus, reserved2[2];
    Stored<u32> waitTime;  // this and the other times as in TBinaryTime
    u8 waitGpi, waitForWhat;
    Stored<s16> autoTime, countdown;
    u8 trajectory;
    u8 defineMemoGroups;  // a bit for each M/E that is controlled as a whole
    u8 show, loop;
    Stored<s16> tension, bias, continuity, weight;
    Stored<s16> seqObjectIndex;
    Stored<u32> cursorTime;
    u8 currentSeqObject[sizeof(TSequenceObject)];  // at the cursor
    Stored<s16> numSeqObjects;
    Stored<u16> numDefineMemoObjects;
    Stored<u32> totalTime, space[2];  // total and used bytes
    Member defineMemo[MEMBERS];
    Stored<u32> effectDuration;
    u8 reserved3[12], undoEnable, defMemoAutoRecall, autoRun, effectDissolve;
    Names program, preset;
    TVtrCtlOperational transport;  // as a machine
};
static_assert(sizeof(TMemoState) == 2844 && offsetof(TMemoState, operationMode) == 68 &&
              offsetof(TMemoState, waitTime) == 92 && offsetof(TMemoState, seqObjectIndex) == 114 &&
              offsetof(TMemoState, defineMemo) == 172 && offsetof(TMemoState, effectDuration) == 2452 &&
              offsetof(TMemoState, program) == 2472 && offsetof(TMemoState, transport) == 2756);

// Machine control works a memory like a tape machine that is always there.
class CMemo : public CVideoObject, public CVqVtrDev {
public:
    // clang-format off
    enum Kw : u8 {
        Select = 1, Operation = 2, RecallSnapshot = 3, StoreSnapshot = 4, Undo = 6, ModifyAllKeyframes = 7,
        DefineMemo = 8, BgdXptDisable = 9, KeyXptDisable = 10, WholeDefineMemo = 11, Relocate = 12,
        DefineRelocation = 13, TBar = 16, TBarDirection = 17, PlayDirection = 18, Reverse = 19, FlipFlop = 20,
        StopNextKFrame = 21, Pause = 22, Loop = 23, AutoTime = 24, Trajectory = 25, Tension = 26, Bias = 27,
        Continuity = 28, Weight = 29, Countdown = 30, InitRegisterList = 31, SeqObjectRequest = 32, SequenceObject = 33,
        TotalObjects = 34, TotalTime = 35, CursorIndex = 36, CursorTime = 37, View = 38, Name = 39, Space = 40,
        FileInfo = 41, Dir = 42, Rename = 43, Reassign = 44, Copy = 45, Delete = 46, DeleteProtect = 47,
        UndoEnable = 48, DefMemoAutoRecall = 49, AutoRun = 50, UndoEdit = 51, EffectDissolve = 52, EffectDuration = 53,
        CopyRegFromTo = 58, TransportTBar = 68,
    };
    enum Side : u8 { PROGRAM, PRESET };
    // In place of an instance code, for `DefineMemo`: several objects of a class.
    enum Members : u8 { AUX_BUSES = 0xFD, ROUTER_BUSES = 0xFE, WHOLE_CLASS = 0xFF };
    enum Mode : u8 { STOP = 0, CUT = 1, AUTO = 2, EDIT = 4, FADE = 5, ATL = 6 };
    // clang-format on
    static constexpr u8 INSTANCE = 14;  // in an M/E
    static constexpr TCmdDestObj MASTER{CD_MASTER_MEMORY, 0};
    CMemo() : CVideoObject(keywords()), CVqVtrDev(*this, TRANSPORT(TMemoState, transport)) {}

    const TRegisterListEntry& registerAt(int index) const;         // an empty one where there is none
    const TSequenceObjectTriggerCmdName& stepAt(int index) const;  // an empty one where there is none
    int countSteps() const { return static_cast<int>(steps.size()); }
    bool isRunning() const;
    void requestSteps(int first, int count) const;  // the mainframe tells them one by one

    bool Init(TCmdDestObj newAddress) override;
    void ParseMessage(CVideoObjectMsg& msg) override;
    int RecallExtra(std::span<const u8> stored, unsigned modifiers = 0) override;
    using CVideoObject::RecallExtra;
    bool CheckStateDataConsistence(bool andInit) override;
    bool OnShowState() override;

private:
    static const KeywordTable& keywords();

    void select(CVideoObjectMsg& msg, const Keyword&);
    void checkSelected(CVideoObjectMsg& msg, const Keyword&);
    void answerSelected(CVideoObjectMsg& msg, const Keyword&);
    void show(Side side);
    void setMembers(CVideoObjectMsg& msg, const Keyword&);
    void takeMembers(CVideoObjectMsg& msg, const Keyword&);
    bool isMember(TCmdDestObj object) const;
    void setGroup(int bit, bool isIncluded);
    void stopNext(CVideoObjectMsg& msg, const Keyword& row);
    void pause(CVideoObjectMsg& msg, const Keyword&);
    void checkPause(CVideoObjectMsg& msg, const Keyword&);
    void goOn(Arg gpi, Arg, Arg);
    void setTime(CVideoObjectMsg& msg, const Keyword& row);
    void answerTime(CVideoObjectMsg& msg, const Keyword& row);
    void answerPause(CVideoObjectMsg& msg, const Keyword&);
    void setStep(CVideoObjectMsg& msg, const Keyword&);
    void setSpace(CVideoObjectMsg& msg, const Keyword&);
    void fetchRegisters(CVideoObjectMsg& msg, const Keyword&);
    void fetchList() const;
    void setRegister(CVideoObjectMsg& msg, const Keyword&);
    void checkRegisters(CVideoObjectMsg& msg, const Keyword&);

    std::span<TRegisterListEntry> registers;  // the panel's list of them; the mainframe has the registers themselves
    static constexpr int MOST_STEPS = 4096;
    std::vector<TSequenceObjectTriggerCmdName> steps;  // up to the last one that the mainframe has told
};
