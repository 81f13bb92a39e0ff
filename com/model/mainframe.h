// Some values of the switcher differ with the mainframe: their rows are marked with the kinds that have them.

#pragma once

#include "com/core/types.h"

enum MainframeKind : u8 { OTHER_MF = 1, NORVEX_SD = 2, NORVEX_HD = 4, NORVEX_MF = NORVEX_SD | NORVEX_HD };

MainframeKind mainframeKind();  // of the one that the panel is attached to: it may change at any time
