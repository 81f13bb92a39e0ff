// Records what fingers and mouse do, and does it again later, once or many times.
#pragma once

#include "platform/toolkit/types.h"

// The event loop shows it every event.
void EventSpy(const ZafEventStruct& event);

enum Logged { NOTHING_LOGGED, LOGGED_TOUCH, LOGGED_RIGHT_CLICK };
// The next touch of a running replay.
Logged nextLoggedTouch(ZafEventStruct& event);
