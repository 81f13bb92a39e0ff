// The modules of the panel's software, and the script that starts them.
#pragma once

#include <string>
#include <vector>

namespace board {

// The modules to load: those named ("none" for the bare board), or all that are built. Throws std::runtime_error for
// one that is not to be had.
std::vector<std::string> chooseModules(const std::vector<std::string>& named);

// Puts the software packages that the build has made where the board looks for them.
void layOutPackages();

bool hasDisplay();  // that windows could be on

// Loads them, opens a window for the touch screen if there is to be one, and calls the modules' entry points, as the
// board's start script does. False when one can't be loaded.
bool startModules(const std::vector<std::string>& modules, bool hasScreen);

}  // namespace board
