/*
 * Turns the system's current device type into one kind bit; unlisted types become OTHER_MF.
 */
#include "com/model/mainframe.h"

#include "com/network/device_table.h"
#include "com/system/system.h"

MainframeKind mainframeKind()
{
    const EDeviceType type = CSystem::GetInstance()->mainframeType();
    return type == DEV_NORVEX_SD ? NORVEX_SD : type == DEV_NORVEX_HD ? NORVEX_HD : OTHER_MF;
}
