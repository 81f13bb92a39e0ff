// The contents of objects: to be kept, and to be put back.

#pragma once

#include "peers/mainframe/mainframe.h"

namespace peer {

using Contents = std::map<unsigned, Bytes>;  // operational records by object

Bytes contentsOf(Mainframe& mainframe, TCmdDestObj object);
void replaceAll(Mainframe& mainframe, const Contents& contents);  // panels are told of those that differ

}  // namespace peer
