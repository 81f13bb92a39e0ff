#include "com/messages/local_message.h"

#include "com/core/database.h"
#include "com/logs/error_log.h"
#include "com/messages/video_object.h"

void CXVideoObjectMsg::SendToObject(TCmdDestObj newAddress, u8 keyword, EArgClass newClass)
{
    argumentClass = newClass;
    destination = newAddress;
    kw = keyword;
    data = written();
    CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(newAddress);
    if (asserted(object != nullptr, "pVideoObject != __null"))
        object->ParseMessage(*this);
}
