#include "panel/areas/panel_rows.h"

#include "com/core/database.h"
#include "com/settings/application_settings.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"

#include <utility>

static void enable(int row, electronics::Section kind, u8 me)
{
    if (kind != electronics::DSK || row == 0)
        panelState().SetGroupEnabled(row << 4 | kind, me <= CD_HALF_ME);
}

void DelegateME(int row, u8 me)
{
    constexpr u8 NONE = 0xFF;
    if (row < 0 || row >= PANEL_ROWS || (me > CD_HALF_ME && me != NONE))
        return;
    if (!panelKeys().has.keypadOfMenu) {
        CExtraGroup* const keypad = CExtraGroup::GetInstance(row);
        if (keypad != nullptr && keypad->mode() == CExtraGroup::DURATION && keypad->GetMyCD() != me)
            keypad->SetTransDur(CExtraGroup::NO_DURATION);  // it was of the M/E that the row showed
        enable(row, electronics::KEYPAD, me);
    }
    panelState().chosen.meDelegation[row] = me;
    enable(row, electronics::DSK, me);
    if (!panelKeys().has.keyerOfMenu)
        enable(row, electronics::KEYER, me);
    enable(row, electronics::TRANSITION, me);
    enable(row, electronics::BUSES, me);
    if (CKeyGroup* const keyers = CKeyGroup::GetInstance(row))
        keyers->settle();
}

void DriveMEDelegation()
{
    const TControlPanel& chosen = panelState().chosen;
    for (int row = 0; row < PANEL_ROWS; ++row) {
        const u8 me = chosen.meDelegation[row];
        for (const auto kind : {electronics::DSK, electronics::TRANSITION, electronics::BUSES})
            enable(row, kind, me);
        enable(row, electronics::KEYPAD, row == 0 && panelKeys().has.keypadOfMenu ? chosen.norvexYMPDelegation : me);
        enable(row, electronics::KEYER, row == 0 && panelKeys().has.keyerOfMenu ? chosen.norvexYMPDelegation : me);
    }
    if (!hasMenuPanel())
        return;
    if (CTrackballGroup* const positioner = CTrackballGroup::GetInstance())
        positioner->DelegateME(chosen.norvexYMPDelegation);
    CAutoDelegation::DelegateToYMenu({chosen.norvexYMPDelegation});
}

u8 GetBusME(int row)
{
    constexpr u8 ALONE = 0xFF;
    const u8 me = panelState().chosen.meDelegation[row];
    const CAppSettings* const settings =
        me == CD_HALF_ME ? CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS) : PDataBaseEntry();
    const bool isCoupled = settings != nullptr && settings->appSet().halfMeCoupleMode == 1;
    return isCoupled && settings->appSet().halfMeCoupledTo != ALONE ? settings->appSet().halfMeCoupledTo : me;
}

bool isSplitKeyHeld(int row)
{
    if (!panelRouter().IsButtonPressed(electronics::addressOf(electronics::KEYER, CKeyGroup::SPLIT, row)))
        return false;
    const CKeyGroup* const keyers = CKeyGroup::GetInstance(row);
    return keyers != nullptr && keyers->isSplitting;
}

void swapProgramPreset(u8 me)
{
    const TCpPersonalSettings& likes = *panelState().personal;
    if (likes.shiftButtonsPerBusRow == 0 || likes.pgmPstLevelSwitchEnabled == 0)
        return;
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (CXBarGroup* const buses = CXBarGroup::GetInstance(row); buses != nullptr && GetBusME(row) == me)
            buses->swapLevels();
}
