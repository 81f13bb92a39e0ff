// A message as an object gets it: from the mainframe, or as a command that it carries out itself.

#pragma once

#include "com/messages/video_object.h"

#include <vector>

// Driven: what follows from it on the panel is prepared as well.
enum class Tell : u8 { stored, driven };

inline CVideoObjectMsg tell(CMessageTarget& object, u8 kw, const std::vector<u8>& data,
                            EArgClass argumentClass = AC_ANSWER, Tell how = Tell::stored)
{
    CVideoObjectMsg msg;
    msg.argumentClass = argumentClass;
    msg.destination = object.GetCmdDestObj();
    msg.kw = kw;
    msg.bfd.actuate = true;
    msg.bfd.drive = how == Tell::driven;
    msg.data = data;
    object.ParseMessage(msg);
    return msg;
}
