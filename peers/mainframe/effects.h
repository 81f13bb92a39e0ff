// The file that tells a panel what lies in the registers of an M/E's transform effects.

#pragma once

#include "peers/mainframe/mainframe.h"

namespace peer {

std::string effectHeaders(Mainframe& mainframe, u8 me);

}  // namespace peer
