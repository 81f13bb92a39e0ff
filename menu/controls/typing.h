// Typing: on the keyboard, the keypad or the one for times, as the value wants it.
#pragma once

#include "menu/controls/page.h"
#include "menu/controls/timecode_pad.h"
#include "menu/widgets/keyboard.h"

class Typing : public CYMKeyboardClient, public CYMTCNumpadClient {
public:
    void Open(const Control& newTyped, const char* text = nullptr);  // null: the value's

private:
    void SetTextValue(const char* text) override;
    void SetNumValue(double value) override;
    void SetTCValue(unsigned timecode) override;

    Control typed{};
};
