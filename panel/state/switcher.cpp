#include "panel/state/switcher.h"

#include "com/core/database.h"
#include "com/core/keywords.h"
#include "com/system/system.h"

bool isMEAvailable(int me) { return me >= 0 && me <= 255 && CSystem::GetInstance()->MEAvailable(static_cast<u8>(me)); }

bool hasFourthKeyer(int me)
{
    const CSystem& system = *CSystem::GetInstance();
    return system.GetSysOptionKeyFullblown(static_cast<u8>(me), 3) || system.GetSysOptionHDKey4(static_cast<u8>(me));
}

bool isLayered(int me)
{
    constexpr u8 TRANSITION = 8, LAYERED = 1;
    const CMessageTarget* const transition =
        CDataBase::GetInstance()->GetEntryMsgTarget({static_cast<u8>(me), TRANSITION});
    return transition != nullptr && transition->value(LAYERED) != 0;
}
