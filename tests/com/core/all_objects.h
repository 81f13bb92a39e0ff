// All classes of the model, for what must hold for each of them.

#pragma once

#include "com/core/video_object.h"
#include "com/model/crossbar.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/mainframe_misc.h"
#include "com/tally/gpo.h"
#include "panel/start/objects.h"

#include <string>

// Each with its defaults, as after the first start.
inline void createAllObjects()
{
    createObjects();
    CDataBase& database = *CDataBase::GetInstance();
    database.InitAllObjects();
    database.SetApplication();
    database.forEach<CVideoObject>([](CVideoObject& object) {
        for (const char type : {'O', 'A', 'E', 'o', 'a', 'e'})
            object.SetStateDataToDefault(type);
    });
}

// The keywords whose values a check had to repair.
inline std::string wrongValues(CVideoObject& object)
{
    std::string wrong;
    for (int kw = 0; kw <= object.GetLastKeyword(); ++kw) {
        CVideoObjectMsg msg;
        msg.destination = object.GetCmdDestObj();
        msg.kw = static_cast<u8>(kw);
        msg.bfd.check = true;
        object.ParseMessage(msg);
        if (msg.returnValue == CHK_NOK || msg.returnValue == CHK_INIT_NOK)
            wrong += ' ' + std::to_string(kw);
    }
    return wrong;
}
