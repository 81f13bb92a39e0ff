// What an object answers when its values were checked.

#pragma once

#include "com/messages/messages.h"

inline unsigned checkResult(const CVideoObjectMsg& msg, bool wasSound = true)
{
    return msg.bfd.andInit ? CHK_INIT_OK : wasSound ? CHK_OK : CHK_NOK;
}
