// The object "SIDEPANEL": what panel and side panel tell each other: a button was pressed, the cursor of the menu, and
// the text that the mainframe makes of the keys typed on the keypad.

#pragma once

#include "com/messages/video_object.h"

#include <string>

struct TSidePanel {
    static constexpr State state = State::operational;
    Stored<s16> menuCursorH, menuCursorV;
    u8 reserved1;
    u8 keypadText[16];
    u8 reserved2;
};
static_assert(sizeof(TSidePanel) == 22);

class CMpSidePanel : public CVideoObject {
public:
    static constexpr TCmdDestObj ADDRESS{CD_SIDE_PANEL, 1};
    // clang-format off
    enum Kw : u8 {
        CpAction = 1, MenuCursorH = 2, MenuCursorV = 3, MouseButtonPressed = 4, KeyPressed = 5, OpenMenu = 6,
        TrickLevel = 7,
    };
    // clang-format on
    CMpSidePanel() : CVideoObject(keywords()) {}

    void ParseMessage(CVideoObjectMsg& msg) override;
    std::string KeypadLine() const;                 // 16 characters, for the display of the keypad
    void BeginKeypadLine() { isUntouched = true; }  // it has a title until the mainframe answers the first key

private:
    static const KeywordTable& keywords();

    bool isUntouched = false;
};
