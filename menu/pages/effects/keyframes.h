// What the operator does with the keyframes of an effect. The mainframe carries it out, and tells the timeline anew.
#pragma once

#include "menu/controls/page.h"

extern const CYMPopupElement s_popupGoto[];
extern const Behaviour goesToKeyframe;                                                  // of a button that offers these
extern const Behaviour modifiesKeyframes, insertsKeyframes, editsKeyframes, setsTimes;  // of a `list`
extern const Behaviour setsKeyframeDuration;
extern const Behaviour changesEffect;  // of an event: not while the effect is locked
