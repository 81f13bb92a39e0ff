// What all configuration pages share: the tabs at the bottom, and "Config - " before the title.
#pragma once

#include "menu/controls/page.h"

extern const Page CYMenuConfigBase;

bool isHDMainframe();
bool isSDMainframe();
enum { HD_STANDARD = 1, SD_STANDARD = 2 };
int standardNow();  // one of the two
