// The panel's displays, as sections see them: cells of four characters. They may be told to show the same again and
// again: only what differs goes out.

#pragma once

#include "panel/hardware/section.h"

#include <string_view>

enum class Letters : u8 { asTheyAre, upper, lower };

Cell cellOf(std::string_view text, Letters letters = Letters::asTheyAre);  // the first four characters, or blanks
Cell cellOf(int number, bool withZeros = false);                           // 0 to 9999, to the right
Cell cellAt(std::string_view text, int place);  // of a text that runs over several displays, what one of them shows
inline constexpr Cell BLANK{' ', ' ', ' ', ' '}, DASHES{'-', '-', '-', '-'};

class CDisplay : public CObject {
public:
    // Who may write: while the panel connects, only the texts that say how far it has come.
    enum EAccessLevel : u8 { ALL = 0, PROGRESS = 1, NOBODY = 255 };

    void WriteDisplay(unsigned display, const Cell& text, EAccessLevel level = ALL);
    void PrintProgress(std::string_view text);  // 16 characters, on the displays of the first keypad

    void SetAccessLevel(EAccessLevel newLevel) { accessLevel = newLevel; }
    void EnableDrive(bool on) { SetAccessLevel(on ? ALL : NOBODY); }
    void Forget() { shown.fill({}); }  // somebody else has used the displays: everything goes out anew

    const char* GetName() const override { return "DISPLAY"; }
    bool OnShowState() override;

private:
    friend CDisplay& panelDisplays();
    CDisplay() = default;

    std::array<Cell, 0x6000> shown{};  // zeros: not known
    EAccessLevel accessLevel = ALL;
};
CDisplay& panelDisplays();
