// The sequence that is edited: the steps of the memory that the pages work on. What the operator does with them goes to
// the mainframe, which then tells all steps anew.
//
//     SequenceStep hold{};
//     hold.seqObjType = HOLD_STEP;
//     hold.duration = u32{50};
//     insertStep(hold, BEFORE);
//
//     SequenceStep changed = *currentStep();
//     changed.loopCount = 3;
//     changeStep(changed);
#pragma once

#include "menu/pages/memory/memory.h"

using SequenceStep = TSequenceObjectTriggerCmdName;

// --- as the operator reads it ---

const char* nameOfStep(u8 type);                 // "Keyframe"
std::string describe(const SequenceStep& step);  // a line

int framesPerSecond();  // 25 or 30, as effects count them

// The numbers of outputs and trigger inputs lie in four ranges of a step's identity.
struct ContactRange {
    const char* name;
    int first, last;
    int identity;  // of the first one
};
inline constexpr ContactRange CONTACTS[]{
    {"GPO", 0, 64, 0}, {"GPO", 65, 96, 160}, {"GPO", 97, 128, 224}, {"T-GPI", 1, 32, 65}};

// --- the step at the memory's cursor ---

// Null: there is no memory, or nothing at its cursor.
const SequenceStep* currentStep();
// Nothing can be changed: the register that is edited, or else the one on program, is locked.
bool isSequenceLocked();

// The transition that belongs to a step: it leads there, or in an americanized memory it begins there. Null: none does.
const SequenceStep* transitionOf(const SequenceStep& step);
// The other way round: the keyframe of a transition, and of any other step itself.
const SequenceStep& keyframeOf(const SequenceStep& transition);

// --- changes ---

enum Side : bool { BEFORE, AFTER };  // of the step at the cursor
void insertStep(const SequenceStep& step, Side side);
// Each command of the macro becomes a step. The operator is told when there is no such macro.
void insertMacro(int macro, Side side);
// `step` is a changed copy. Its keyframe stays as it was recorded, unless it is changed as a whole: CHANGE_STEP.
void changeStep(const SequenceStep& step, StepOperation how = CHANGE_STEP_VALUE);
// The time of the transition that belongs to the step at the cursor.
void changeTransition(u32 frames);
void deleteStep(int index);
// Cuts, copies or pastes at the step; the memory has a clipboard of its own.
void useClipboard(StepOperation how, u16 index);
