// What a mainframe holds, so that it goes on in the next life of a test's panel, which is a process of its own. That may
// be a new panel.

#pragma once

#include "peers/mainframe/mainframe.h"

#include <string>

void keep(peer::Mainframe& mainframe, const std::string& file);
void goOn(peer::Mainframe& mainframe, const std::string& file);

void replacePanel(const std::string& folder);  // with one that remembers nothing
