#pragma once

#include "com/messages/messages.h"

// Prints a message to a pattern generator, if somebody at the shell wants to see it.
void traceWipe(const CVideoObjectMsg& msg, TCmdDestObj address);
