#include "panel/settings/side_panel.h"

#include "com/core/text.h"

const KeywordTable& CMpSidePanel::keywords()
{
    using T = TSidePanel;
    static constexpr Step notice = [](CMessageTarget&, CVideoObjectMsg&, const Keyword&) {};  // goes on to others
    // clang-format off
    static constexpr Keyword rows[] = {
        {CpAction,           {.actuate = notice}},
        {MenuCursorH,        AT(T, menuCursorH),  range(-2048, 2047), 0, {.letter = '-'}},
        {MenuCursorV,        AT(T, menuCursorV),  range(-2048, 2047), 0, {.letter = '-'}},
        {MouseButtonPressed, {.actuate = notice}},
        {KeyPressed,         TEXT(T, keypadText), text(), "0.0", {.manner = unmarked, .letter = '-'}},
    };
    // clang-format on
    static constexpr KeywordTable table(records<T>(), rows, KeyPressed, usual, byRecord, refusedOnConsole);
    return table;
}

// The keypad's text comes from the mainframe, all else from panel and side panel.
void CMpSidePanel::ParseMessage(CVideoObjectMsg& msg)
{
    if ((msg.argumentClass == AC_ANSWER) != (msg.kw == KeyPressed))
        msg.refuse();
    else if (msg.kw == KeyPressed)
        isUntouched = false;
    CVideoObject::ParseMessage(msg);
}

std::string CMpSidePanel::KeypadLine() const
{
    std::string line = "SP NumKeypad:";
    if (!isUntouched)
        line = "SP:" + std::string(textIn(record<TSidePanel>().keypadText).substr(0, 13));
    line.resize(16, ' ');
    return line;
}
