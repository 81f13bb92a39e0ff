// The choices of values that are shown as words: texts for buttons and popups, and the value that each stands for. A list
// stands beside the rows that use it; these are for several files, or have much in common.
#pragma once

#include "menu/widgets/popup.h"

// The short text stands where space is tight; `line` is the row in the popup.
constexpr CYMPopupElement is(int value, const char* text, const char* shortText = nullptr, int line = 0)
{
    return {text, shortText ? shortText : text, line, value};
}

extern const CYMPopupElement s_popupCpAuxCpDel[];
extern const CYMPopupElement s_popupTallyDel[];
extern const CYMPopupElement s_popupUPKFunctions[];
extern const CYMPopupElement s_popupUPKFunctionsYVQ[];
extern const CYMPopupElement s_popupTMCStateTE[];
extern const CYMPopupElement s_popupVideoStandard[];
extern const CYMPopupElement s_popupAuxMapping[];
extern const CYMPopupElement s_popupTMCState[];
extern const CYMPopupElement s_popupVideoKeyMode[];
extern const CYMPopupElement s_popupAuxPVWBus[];
extern const CYMPopupElement s_popupAssign[];
