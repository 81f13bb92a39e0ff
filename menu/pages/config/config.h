// What all configuration pages share: the tabs at the bottom, and "Config - " before the title.
#pragma once

#include "menu/controls/page.h"
#include "menu/params/inputs.h"

extern const Page CYMenuConfigBase;

bool isHDMainframe();
bool isSDMainframe();
enum { HD_STANDARD = 1, SD_STANDARD = 2 };
int standardNow();  // one of the two

// The contacts that the mainframe has.
inline constexpr Lines GPI_LINES{.count = [] { return isHDMainframe() ? 32 : 8; }};
inline constexpr Lines GPO_LINES{.count = [] { return isHDMainframe() ? 128 : 32; }};

// The substitution tables as choices, with 0 for none.
Choices substitutions(const Control&);
std::string nameOfSubstitution(int table);  // "3 - Studio A"
