#include "panel/areas/keyer/equipment.h"

#include "com/core/database.h"
#include "com/devices/external_keyer.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/state/panel_state.h"

static bool isExternal(TCmdDestObj keyer)
{
    return keyer.cd == CD_PP && keyer.co >= CExternKey::FIRST_INSTANCE && keyer.co <= CExternKey::LAST_INSTANCE;
}

static bool isInstalledWith(TCmdDestObj keyer, u8 TExternKeyEnvironment::*option)
{
    const CExternKey* const object = isExternal(keyer) ? CDataBase::GetInstance()->GetEntry(keyer) : PDataBaseEntry();
    return object != nullptr && object->record<TExternKeyEnvironment>().*option != 0;
}

bool hasKeyer4(u8 me)
{
    const CSystem& system = *CSystem::GetInstance();
    return system.GetSysOptionKeyFullblown(me, 3) || system.GetSysOptionHDKey4(me);
}

bool isKeyerInUse(TCmdDestObj keyer)
{
    if (keyer.cd > CD_HALF_ME || keyer.co < FIRST_KEYER || keyer.co > LAST_KEYER)
        return isExternal(keyer);
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({keyer.cd, CTransi::INSTANCE});
    if (keyer.co < KEYER_3 || transition == nullptr)
        return keyer.co < KEYER_3;
    return keyer.co == KEYER_3
               ? transition->Key3Active()
               : CControlpanelState::IsLayered(keyer.cd) || (hasKeyer4(keyer.cd) && transition->Key4Active());
}

bool hasFillMatte(TCmdDestObj keyer)
{
    if (keyer.co >= FIRST_KEYER && keyer.co <= LAST_KEYER)
        return CSystem::GetInstance()->GetSysOptionKeyFillMatte(keyer.cd, static_cast<u8>(keyer.co - FIRST_KEYER));
    return isInstalledWith(keyer, &TExternKeyEnvironment::optionFillMatte);
}

bool hasMask(TCmdDestObj keyer)
{
    if (keyer.co >= FIRST_KEYER && keyer.co <= LAST_KEYER)
        return keyer.co < LAST_KEYER || CSystem::GetInstance()->GetSysOptionKeyFullblown(keyer.cd, 3);
    return isInstalledWith(keyer, &TExternKeyEnvironment::optionMask);
}
