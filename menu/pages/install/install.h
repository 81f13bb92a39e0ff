// What all installation pages share: the tabs at the bottom, and "Install - " before the title.
#pragma once

#include "menu/controls/page.h"

extern const Page CYMenuInstallBase;

// Switches the options of the protocol that runs on a port, one after the other: of a list with their names.
extern const Behaviour switchesOptions;
