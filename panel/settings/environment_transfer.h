// Two keywords of the panel's environment: they copy its file to another device, and back. A file that was fetched
// counts from the next start on, so the panel resets itself, and asks before.

#pragma once

#include "com/messages/keywords.h"

void loadEnvironment(CMessageTarget& environment, CVideoObjectMsg& msg, const Keyword& row);
void storeEnvironment(CMessageTarget& environment, CVideoObjectMsg& msg, const Keyword& row);
