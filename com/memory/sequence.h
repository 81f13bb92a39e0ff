// The steps of a timeline register: keyframes, what is between them, loops, waits and triggers.

#pragma once

#include "com/memory/fields.h"

#include <string>

// clang-format off
enum StepType : u8 {
    NO_STEP = 0, START_STEP = 1, END_STEP = 2, KEYFRAME = 3, SNAPSHOT_STEP = 4, TIMELINE_STEP = 5, LOOP_BEGIN = 6,
    LOOP_END = 7, TRANSITION_STEP = 8, LINEAR_STEP = 9, S_LINEAR_STEP = 10, SMOOTH_STEP = 11, GPO_STEP = 12,
    GPI_STEP = 13, WAIT_FOR_USER = 14, HOLD_STEP = 15, WAIT_FOR_TIME = 16, WAIT_FOR_MASTER = 17, TRACK_FRAME = 18,
    TRANSPORT_STEP = 19, WAIT_FOR_TIMECODE = 20, MACRO_STEP = 21, PBUS_STEP = 22, COMMAND_STEP = 23,
    STEP_TYPES = 24,
};
// clang-format on
constexpr bool isTransition(u8 type) { return type >= TRANSITION_STEP && type <= SMOOTH_STEP; }
constexpr bool isKeyframe(u8 type) { return type == KEYFRAME || type == SNAPSHOT_STEP || type == TRACK_FRAME; }

// What a message does with a step. With a clipboard its number follows in place of the step; with none, the clipboard is
// emptied when the step is NOWHERE.
// clang-format off
enum StepOperation : u8 {
    INSERT_STEP = 1, CHANGE_STEP = 2, DELETE_STEP = 3, CHANGE_STEP_VALUE = 4, CUT_STEP = 5, COPY_STEP = 6,
    PASTE_BEFORE = 7, INSERT_AFTER = 8, PASTE_AFTER = 9,
};
// clang-format on
inline constexpr u16 NOWHERE = 0xFFFF;

// How a machine moves at a TRANSPORT_STEP. The numbers are not those of TapeMotion.
// clang-format off
enum StepMotion : u32 {
    TMC_STOP = 0, TMC_PLAY = 1, TMC_VARIABLE = 2, TMC_WIND = 3, TMC_JOG = 4, TMC_STEP = 5, TMC_GO_TO = 6,
    TMC_CUE_IN = 7, TMC_CUE_OUT = 8, TMC_RECORD = 9, TMC_REVERSE = 10, TMC_RECORD_CLIP = 17,
};
// clang-format on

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

// Reads what a message says of a step. False: it isn't whole, or there is no such type.
bool takeStep(Fields& data, u8& operation, u8& clipboard, TSequenceObjectTriggerCmdName& step);
// Writes the same, from the type on. A command that a step triggers is only named.
void putStep(Writer& data, const TSequenceObjectTriggerCmdName& step);

std::string SeqObjTypeName(const TSequenceObjectTriggerCmdName& step);  // 5 characters
const char* TransTypeName(u8 type);                                     // 10 characters
