// A page with kinds of controls that the menu's own pages don't have yet.
#pragma once

#include "menu/controls/page.h"

extern const Page SAMPLE;
