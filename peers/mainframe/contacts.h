// The mainframe's own outputs, for all that close and open them.

#pragma once

#include "com/messages/messages.h"

namespace peer {

class Mainframe;

void setOutput(Mainframe& mainframe, TCmdDestObj output, bool isClosed);  // and tells the panels

}  // namespace peer
