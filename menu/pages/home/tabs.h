// The pages that a tab offers when there are several: tabs(place, "Misc", "Misc", pages).
#pragma once

#include "com/core/shared_numbers.h"
#include "menu/widgets/host.h"
#include "menu/widgets/popup.h"

// `line` of the popup; the short text is that of the tab while the page is shown.
constexpr CYMPopupElement to(int page, const char* text, int line, const char* shortText = nullptr)
{
    return {text, shortText ? shortText : text, line, static_cast<int>(YM_EVENT_GOTO_MENU) + page};
}
