// What the mainframe stores of an application: the values of its objects, its settings, and the registers of memories,
// effects and keyers.

#pragma once

#include "peers/mainframe/archive.h"
#include "peers/mainframe/mainframe.h"

namespace peer {

std::string stateOf(Mainframe& mainframe);

// Tells the panels too. False: it isn't whole, and nothing has changed.
bool takeState(Mainframe& mainframe, std::string state);

// From where the application was loaded, and which panels still lack their part.
void passProduction(Mainframe& mainframe, Archive& archive);

}  // namespace peer
