// The contents of objects: to be kept, and to be put back.

#pragma once

#include "peers/mainframe/mainframe.h"

namespace peer {

using Contents = std::map<TCmdDestObj, Bytes>;  // operational records

Bytes contentsOf(Mainframe& mainframe, TCmdDestObj object);
void replaceAll(Mainframe& mainframe, const Contents& contents);  // panels are told of those that differ

// For transitions, in transitions.cpp: what was under way when another state came has ended.
void settleTransition(Mainframe& mainframe, TCmdDestObj object);

}  // namespace peer
