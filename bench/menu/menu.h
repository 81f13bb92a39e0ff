// All benchmarks here run in the menu's task of one board, which has all objects.
#pragma once

#include "platform/toolkit/application.h"

#include <benchmark/benchmark.h>

extern ZafApplication* menu;

// Until nothing is left to be done or painted.
inline void settle()
{
    while (menu->Pass()) {
    }
}
