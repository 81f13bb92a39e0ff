// A message from inside the panel straight to one of its objects, in the calling task and under the model mutex. Who
// sends it says in `bfd` which steps the object shall take.
//
//     CXVideoObjectMsg message;
//     message.bfd.actuate = message.bfd.drive = true;
//     message.put(s16(-2));
//     message.SendToObject({CD_PP, 0x20}, CKey::ClipLumKey, AC_INCREMENT);

#pragma once

#include "com/messages/messages.h"

class CXVideoObjectMsg : public CVideoObjectMsg, public Writer {
public:
    CXVideoObjectMsg() : Writer(buffer) {}
    CXVideoObjectMsg(const CXVideoObjectMsg&) = delete;
    CXVideoObjectMsg& operator=(const CXVideoObjectMsg&) = delete;

    void SendToObject(TCmdDestObj address, u8 keyword, EArgClass newClass);

private:
    std::array<u8, 20> buffer{};
};
