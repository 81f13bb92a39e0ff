// Thirty keys that choose the pattern of a wipe generator, or the effect of a DVE, on four levels; and the modifiers of
// the pattern. The section works on one of 34 objects.

#pragma once

#include "panel/areas/section.h"

class CWipeGroup final : public CControlAreaGroup {
public:
    static constexpr int OBJECTS = 34, LEVELS = 4, TRICKS = 30, USER_WIPES = 3;  // the last level
    CWipeGroup() : CControlAreaGroup(electronics::WIPE, OBJECTS * LEVELS) {}

    // By object and level.
    int GetDelegation(int) const override;
    TDelegation GetCdCoFromDelegation(int delegation, u8 me) const override;
    bool SetDelegation(const TDelegation& to) override;
    Rows keys() const override;
    Rows lamps() const override;
    const char* GetName() const override { return "WIPE_GRP"; }
    bool OnShowState() override;

    static TCmdDestObj objectOf(int number);
    static int numberOf(TCmdDestObj object);  // -1: the section doesn't work on it
};

u16 GetPatternIndex(int level, int trick);  // 0: there is none

// A generator keeps the number of the last user wipe when a plain pattern follows it: which of both was chosen last?
enum UserWipe : bool { IS_OVER, IS_CHOSEN };
void followUserWipe(TCmdDestObj generator, UserWipe now);

// The keys show the level on which the object's pattern stands, if they show this object.
void followPattern(TCmdDestObj object, u8 keyword = 0);
void findPattern();  // at a start: it may be another one than before
