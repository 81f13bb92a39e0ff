// The steps of a timeline register: keyframes, what is between them, loops, waits and triggers.

#pragma once

#include "com/core/timecode.h"

#include <string>

enum StepType : u8 {
    NO_STEP, START_STEP, END_STEP, KEYFRAME, SNAPSHOT_STEP, TIMELINE_STEP, LOOP_BEGIN, LOOP_END, TRANSITION_STEP,
    LINEAR_STEP, S_LINEAR_STEP, SMOOTH_STEP, GPO_STEP, GPI_STEP, WAIT_FOR_USER, HOLD_STEP, WAIT_FOR_TIME,
    WAIT_FOR_MASTER, TRACK_FRAME, TRANSPORT_STEP, WAIT_FOR_TIMECODE, MACRO_STEP, PBUS_STEP, COMMAND_STEP,
    STEP_TYPES
};
constexpr bool isTransition(u8 type) { return type >= TRANSITION_STEP && type <= SMOOTH_STEP; }

// What a message does with a step. With a clipboard its number follows in place of the step; with none, the clipboard is
// emptied when the step is NOWHERE.
enum StepOperation : u8 {
    INSERT_STEP = 1, CHANGE_STEP, DELETE_STEP, CHANGE_STEP_VALUE, CUT_STEP, COPY_STEP, PASTE_BEFORE, INSERT_AFTER,
    PASTE_AFTER
};
inline constexpr u16 NOWHERE = 0xFFFF;

// How a machine moves at a TRANSPORT_STEP. The numbers are not those of TapeMotion.
enum StepMotion : u32 {
    TMC_STOP, TMC_PLAY, TMC_VARIABLE, TMC_WIND, TMC_JOG, TMC_STEP, TMC_GO_TO, TMC_CUE_IN, TMC_CUE_OUT, TMC_RECORD,
    TMC_REVERSE, TMC_RECORD_CLIP = 17
};

struct TSequenceObject {
    Stored<u16> seqObjIndex;
    u8 seqObjType, reserved1;
    Stored<u32> holdTime, duration;
    TBinaryTime absoluteTime;
    u8 loopCount, reserved2;
    Stored<u16> objectIdentity;  // of a keyframe, register, port or macro
    Stored<u16> tension, bias, continuity, weight;
    u8 reserved3[4];
    Stored<u32> tmc;  // a StepMotion; of the P-Bus the machines, a bit each
};
static_assert(sizeof(TSequenceObject) == 36);

struct TSequenceObjectTriggerCmdName : TSequenceObject {
    u8 name[32];
    Stored<u32> ip;
    Stored<u16> port;
    u8 destination, reserved4;
};
static_assert(sizeof(TSequenceObjectTriggerCmdName) == 76);

// Reads a time, which a message has in BCD. False: it isn't whole.
bool takeTime(Reader& data, TBinaryTime& time, TBinaryTime::Bits bits = TBinaryTime::maskBits);

// Reads what a message says of a step. False: it isn't whole, or there is no such type.
bool takeStep(Reader& data, u8& operation, u8& clipboard, TSequenceObjectTriggerCmdName& step);
// Writes the same, from the type on. A command that a step triggers is only named.
void putStep(Writer& data, const TSequenceObjectTriggerCmdName& step);

std::string SeqObjTypeName(const TSequenceObjectTriggerCmdName& step);  // 5 characters
const char* TransTypeName(u8 type);                                     // 10 characters
