// All classes of the model, for what must hold for each of them.

#pragma once

#include "com/devices/router.h"
#include "com/messages/video_object.h"
#include "com/model/crossbar.h"
#include "com/settings/application_settings.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/mainframe_misc.h"
#include "com/system/system.h"
#include "com/tally/gpo.h"
#include "panel/start/mixer.h"
#include "panel/start/objects.h"
#include "tests/com/messages/tell.h"

#include <string>

// Each with its defaults, those that no check looks at included.
inline void setDefaults(CVideoObject& object)
{
    for (const char type : {'O', 'A', 'E', 'o', 'a', 'e', '-'})
        object.SetStateDataToDefault(type);
}
inline void createAllObjects()
{
    createObjects();
    CDataBase& database = *CDataBase::GetInstance();
    database.InitAllObjects();
    connectPorts();
    database.SetApplication();
    database.forEach<CVideoObject>(setDefaults);
}

// Many values depend on the mainframe, which tells what it is when the panel attaches.
enum MainframeType : u8 { ANY_MAINFRAME = 0, NORVEX_SD_MAINFRAME = 0x70, NORVEX_HD_MAINFRAME = 0x80 };
inline void attachTo(MainframeType type)
{
    std::vector<u8> options(HardwareOptions::COUNT);
    for (const SystemOption& option : sysOptionList())
        options[option.entry] = option.start;
    options[HardwareOptions::MF_TYPE] = type;
    tell(*CSystem::GetInstance(), CSystem::HWOptions, options);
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

// A whole record is as the mainframe tells it, and so are numbers that only a check limits: after such a message it may
// have something to repair.
inline bool mayNeedRepair(const CVideoObject& object, const CVideoObjectMsg& msg)
{
    const Keyword* const row = object.row(msg.kw);
    const bool isWhole = !msg.data.empty() && msg.data[0] == 0;
    const bool isRoutersPort =
        object.GetCmdDestObj() == CXBar::ADDRESS && msg.kw == CXBar::Port && msg.argumentClass == AC_ANSWER;
    return row != nullptr &&
           (row->rule.kind == Rule::parts ? isWhole : isRoutersPort || row->rule.keptHigh < row->rule.high);
}

// A message to an object, and what follows from it on the panel.
inline void take(CVideoObject& object, u8 kw, const std::vector<u8>& data, EArgClass argumentClass)
{
    tell(object, kw, data, argumentClass, Tell::driven);
    CVideoObjectMsg drive;
    drive.bfd.drive = true;
    for (int position = 0; object.DriveDevice(drive, position);) {
    }
}
