// What the operator does with the keyframes of an effect. The mainframe carries it out, and tells the timeline anew.
#pragma once

#include "menu/controls/page.h"

extern const CYMPopupElement s_popupGoto[], s_popupModify[], s_popupInsert[], s_popupDelete[], s_popupDuration[];

// Of buttons that offer these lists,
extern const Behaviour goesToKeyframe, modifiesKeyframes, insertsKeyframes, editsKeyframes, setsTimes;
// and of a plain one.
extern const Behaviour setsKeyframeDuration;
