// All that the mainframe keeps, held against the panel's model.

#pragma once

#include "peers/mainframe/mainframe.h"

// What the panel holds otherwise than the mainframe, a line for each value with these letters (see
// CMessageTarget::KeywordType).
std::string differences(const peer::Mainframe& mainframe, std::string_view letters = "OAE");

// Gives each value another one, as far as its class lets it. Another turn leads to others.
void changeAll(peer::Mainframe& mainframe, int turn);

// What the mainframe keeps, in the same form.
std::string valuesOf(const peer::Mainframe& mainframe, std::string_view letters);
