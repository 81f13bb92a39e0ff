// The panel's menu: started once the panel runs, it has the touch screen from then on.
#pragma once

#include "platform/kernel/kernel.h"

extern SEM_ID semBRightMouseClick;  // given at each press of the mouse's right button
extern MSG_Q_ID evSpyMsgQ;          // touches of a replay
