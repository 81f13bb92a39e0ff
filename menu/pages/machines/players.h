// What the pages of the media players share. They show the player that is worked on; what is on its way to a gang reaches
// each of its players.
#pragma once

#include "com/devices/machine_port.h"
#include "menu/controls/page.h"
#include "menu/pages/home/identifiers.h"

extern const Page CYMenuMPBase;

constexpr Parm player(u8 kw, u16 part = 0) { return {MOT_MACHINE, kw, Parm::theLast, part}; }
const CVtrCtl* playerNow();
