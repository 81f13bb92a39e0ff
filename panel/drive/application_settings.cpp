#include "com/settings/application_settings.h"

#include "com/core/panel.h"
#include "panel/state/panel_state.h"

// The half M/E coupled to another one is worked on there: its row shows the partner.
void CAppSettings::drive(const CVideoObjectMsg& msg)
{
    if (msg.kw != HalfMeCoupleMode && msg.kw != HalfMeCoupledTo)
        return;
    const TAppSet& now = appSet();
    const bool isCoupled = now.halfMeCoupleMode == 1 && now.halfMeCoupledTo != 255;
    for (int row = 0; row < 4; ++row) {
        const u8 shown = panelState().chosen.meDelegation[row];
        if (!isCoupled || shown == CD_HALF_ME)
            thePanel->showMe(row, isCoupled ? now.halfMeCoupledTo : shown);
    }
}
