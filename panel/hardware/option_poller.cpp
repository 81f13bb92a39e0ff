#include "panel/hardware/option_poller.h"

#include "com/core/event_manager.h"
#include "com/system/panel_options.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "platform/io/io.h"

CCpSysConfig* CCpSysConfig::GetInstance()
{
    static CCpSysConfig* const instance = new CCpSysConfig;
    return instance;
}

void CCpSysConfig::Start()
{
    UpdateSystemOptions();
    CEventManager::GetInstance()->CallByEvent(EV_TICK, {this, &CCpSysConfig::CheckStatus});
}

void CCpSysConfig::tell() { CEventManager::GetInstance()->TriggerEvent(EV_SYSTEM_OPTION_INDEX); }

void CCpSysConfig::CheckStatus(Arg, Arg, Arg)
{
    constexpr int POLL_TICKS = 502;
    if (++ticks < POLL_TICKS)
        return;
    ticks = 0;
    if (const bool hasChanged = UpdateSystemOptions(); hasChanged || std::exchange(mustTell, false))
        tell();
}

bool CCpSysConfig::UpdateSystemOptions()
{
    constexpr int SWITCH = 1 << 9;
    const bool hasStrips = panelKeys().variant != electronics::Variant::vq70;
    const u8 now = hasStrips && (CControlpanelHardware::ReadDilSwitch() & SWITCH) != 0;
    if (now == option)
        return false;
    option = now;
    CMpCpSystem::GetInstance()->SetSOVec(option);
    return true;
}

bool CCpSysConfig::OnShowState()
{
    io::printf("*********** cp system options ***********\n\r%-10.10s:%x ", "ONAIR_HIGHLIGHTING", option);
    return true;
}
