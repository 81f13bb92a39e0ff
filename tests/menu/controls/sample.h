// A page with kinds of controls that the menu's own pages don't have yet.
#pragma once

#include "menu/controls/page.h"

extern const Page SAMPLE;
// A list of 2,400 clips; a touch chooses the input that is worked on.
extern const Page LONG_LIST;
