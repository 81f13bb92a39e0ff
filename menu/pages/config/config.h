// What all configuration pages share: the tabs at the bottom, and "Config - " before the title. Other pages ask here as
// well which mainframe and panel they are for.
#pragma once

#include "menu/controls/page.h"
#include "menu/params/inputs.h"

extern const Page CYMenuConfigBase;

bool isHDMainframe();
bool isSDMainframe();
enum { HD_STANDARD = 1, SD_STANDARD = 2 };
int standardNow();  // one of the two
// A panel with more rows has more that can be put on an M/E.
enum { ANY_PANEL = 1, TWO_ROWS = 2, THREE_ROWS = 4 };
int rowsNow();  // one of the three

// The contacts that the mainframe has.
inline constexpr Lines GPI_LINES{.count = [] { return isHDMainframe() ? 32 : 8; }};
inline constexpr Lines GPO_LINES{.count = [] { return isHDMainframe() ? 128 : 32; }};

// Gives all inputs white as their key signal, or each one itself. What the production has set and what is installed
// have a keyword each.
enum class KeyInputs { WHITE, OWN };
void resetKeyInputs(u8 kw, KeyInputs to);

// The substitution tables as choices, with 0 for none.
Choices substitutions(const Control&);
std::string nameOfSubstitution(int table);  // "3 - Studio A"
