#pragma once

#include "platform/toolkit/controls.h"

// Shows lines of text in the fixed font, with a scroll bar when there are too many.
class CYMText : public ZafText {
public:
    CYMText(int left, int top, int width, int height, const char* text, int maxLength);
};
