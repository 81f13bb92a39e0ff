// The release of the panel's software. All its modules bear it, and a new board has it.
#pragma once

#define PANEL_RELEASE "693"
