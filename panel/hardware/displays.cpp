/*
 * Turns texts and numbers into cells of four characters and sends them to the panel's displays.
 * WriteDisplay remembers in shown what went out and drops a text that is already there, that the
 * access level forbids or that comes outside user mode. What does go out is handed to the test
 * daemon, too.
 */
#include "panel/hardware/displays.h"

#include "panel/hardware/hardware.h"
#include "panel/hardware/test_daemon.h"
#include "platform/io/io.h"

#include <algorithm>
#include <cctype>
#include <cstdio>

CDisplay& panelDisplays()
{
    static CDisplay& displays = *new CDisplay;
    return displays;
}

// --- cells -------------------------------------------------------------------------------------------------------

Cell cellOf(std::string_view text, Letters letters)
{
    Cell result = BLANK;
    for (std::size_t i = 0; i < result.size() && i < text.size() && text[i] != '\0'; ++i) {
        const unsigned char letter = static_cast<unsigned char>(text[i]);
        result[i] = static_cast<char>(letters == Letters::upper   ? std::toupper(letter)
                                      : letters == Letters::lower ? std::tolower(letter)
                                                                  : letter);
    }
    return result;
}

Cell cellOf(int number, bool withZeros)
{
    // Clamped to four digits, so a cell is filled exactly: 12 gives two blanks and 12, or 0012
    // with zeros.
    char text[8];
    std::snprintf(text, sizeof text, withZeros ? "%04d" : "%4d", std::clamp(number, 0, 9999));
    return cellOf(text);
}

Cell cellAt(std::string_view text, int place)
{
    // Place 1 begins at character 4; past the end of the text the cell is blank, which clears
    // leftover displays.
    const std::size_t begin = 4 * static_cast<std::size_t>(place);
    return place >= 0 && begin < text.size() ? cellOf(text.substr(begin)) : BLANK;
}

// --- out to the panel --------------------------------------------------------------------------------------------

void CDisplay::WriteDisplay(unsigned display, const Cell& text, EAccessLevel level)
{
    CControlpanelHardware& hardware = *CControlpanelHardware::GetInstance();
    if (accessLevel > level || !hardware.IsUserMode() || display >= shown.size() || shown[display] == text)
        return;
    // Set after the tests above, so that a text held back is not taken for shown.
    shown[display] = text;
    hardware.WriteDisplay(display, {text.data(), text.size()});
    CCpTestD::GetInstance()->WriteDisplay(display, text);
}

void CDisplay::PrintProgress(std::string_view text)
{
    constexpr unsigned KEYPAD = electronics::addressOf(electronics::KEYPAD, 0);
    for (int place = 0; place < 4; ++place)
        WriteDisplay(KEYPAD + static_cast<unsigned>(place), cellAt(text, place), PROGRESS);
}

bool CDisplay::OnShowState()
{
    io::printf("CDisplay\n%sAccessLevel = 0x%-2.2x\n%s", STARS, accessLevel, STARS);
    return true;
}
