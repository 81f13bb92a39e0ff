#include "menu/pages/machines/players.h"

#include "com/core/database.h"
#include "platform/kernel/shell.h"

int mpmenu = 0;  // 1: the clips can be looked at, whatever the player says of itself
SHELL_VARIABLE(mpmenu);

const CVtrCtl* playerNow()
{
    return CDataBase::GetInstance()->GetEntry(CYMParameter(player(CVqVtrDev::TapeMotion)).GetAddress());
}

static constexpr Behaviour needsClips{.show = [](Look& tab, const Control& control) {
    tab.disabled |= mpmenu == 0 && !CYMParameter(control.parm).GetBoolValue();
}};

const Page CYMenuMPBase{
    .title = "Media Player - ",
    .controls =
        {
            tab({5, 408}, "Clip\nSelect", MID_MP_CLIP_SELECT, player(CVqVtrDev::IsFileHandling)).as(needsClips),
            tab({95, 408}, "Clips\nPlay", MID_MP_CLIPS_PLAY),
        },
};
