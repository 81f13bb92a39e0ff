// What the mainframe stores of an application: the values of its objects, its settings, and the registers of memories,
// effects and keyers.

#pragma once

#include "peers/mainframe/mainframe.h"

namespace peer {

std::string stateOf(Mainframe& mainframe);
bool takeState(Mainframe& mainframe, std::string_view state);  // and tells the panels. False: there is something missing

}  // namespace peer
