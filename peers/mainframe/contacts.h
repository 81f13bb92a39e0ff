// The mainframe's own outputs, for all that close and open them.

#pragma once

#include "com/messages/messages.h"

namespace peer {

class Mainframe;

bool isPulse(Mainframe& mainframe, TCmdDestObj output);
void pulse(Mainframe& mainframe, TCmdDestObj output);                     // for as long as its installation says
void setOutput(Mainframe& mainframe, TCmdDestObj output, bool isClosed);  // and tells the panels

}  // namespace peer
