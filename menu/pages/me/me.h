// What the pages of an M/E's transition share.
#pragma once

#include "com/core/shared_numbers.h"
#include "com/model/transition.h"
#include "menu/controls/page.h"

extern const Page CYMenuMEBase;

constexpr Parm transition(CTransi::Kw kw) { return {MOT_TRANSI, kw}; }
