// What the operator is asked for a step of a sequence. For each type it is the same, whether the step is new or changed.
#pragma once

#include "menu/controls/questions.h"
#include "menu/pages/memory/sequence.h"

// The step at the cursor is still the one that the operator has seen.
Question::MakesSense whileAtCursor();

// A step as far as the operator has told it.
struct Draft {
    enum Kind : bool { CHANGED, NEW };

    const Control& touched;  // popups stand beside it
    Kind kind;
    SequenceStep step;
    std::function<void(const SequenceStep&)> finish;
    Question::MakesSense makesSense = whileAtCursor();

    std::string title(const std::string& rest) const { return (kind == NEW ? "Insert " : "Modify ") + rest; }
    // The menu may have gone on while a dialog was open.
    void Finish() const
    {
        if (makesSense())
            finish(step);
    }
};

// Whatever its type needs; a type without questions is finished at once.
void ask(const Draft& draft);
bool hasQuestions(u8 type);

// Popups offer families of machines beside types of steps.
enum Family : u8 { EXTERNAL_DVE = STEP_TYPES, DPM, PLAYER, RECORDER, FAMILIES_END };
void askMachine(const Draft& draft, int family);
void askMacro(const Draft& draft, const char* title);

// Of a step's duration.
inline constexpr NumberRange FRAMES{.high = 0xFFFFFFFF};
