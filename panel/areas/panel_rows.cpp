#include "panel/areas/panel_rows.h"

#include "com/core/database.h"
#include "com/settings/application_settings.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"

#include <array>
#include <utility>

static constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;

void DelegateME(int row, u8 me)
{
    constexpr u8 NONE = 0xFF;
    if (row < 0 || row >= PANEL_ROWS || (me > CD_HALF_ME && me != NONE))
        return;
    panelState().showME(row, me);
    for (unsigned group = static_cast<unsigned>(row) << 4, last = group | 0xF; group <= last; ++group)
        if (const auto* const section =
                dynamic_cast<const CMEControlAreaGroup*>(panelRouter().GetGroupFromLogAddr(group << 8)))
            section->traceFrom(1, "DelegateME : ID=%-4.4x idx=%d me=%d\n", group, row, section->GetMyCD());
    followMEs();
}

// What was begun for the M/E that the row showed before. A keypad may serve several rows, each with an M/E of its own, and
// a duration stays open whatever M/E the menu turns to.
static void leaveME(int row, int me)
{
    const bool isOfMenu = row == MENU_PANEL;
    const auto durationOf = [me](const CExtraGroup& keypad) {
        return keypad.mode() == CExtraGroup::DURATION && panelState().chosen.transDuration[keypad.row] >> 4 == me;
    };
    CExtraGroup* const keypad = isOfMenu ? nullptr : CExtraGroup::GetInstance(keypadRow(row));
    if (keypad != nullptr && durationOf(*keypad))
        keypad->SetTransDur(CExtraGroup::NO_DURATION);
}

bool followMEs()
{
    constexpr int UNKNOWN = -1;
    static std::array shown{UNKNOWN, UNKNOWN, UNKNOWN, UNKNOWN, UNKNOWN};
    bool hasChanged = false;
    for (int row = 0; row <= MENU_PANEL; ++row) {
        const int now = panelState().shownME(row), before = std::exchange(shown[row], now);
        if (now == before || before == UNKNOWN)
            continue;
        leaveME(row, before);
        if (row == MENU_PANEL)
            followMenuPanel();
        hasChanged = true;
    }
    return hasChanged;
}

void followMenuPanel()
{
    const u8 me = panelState().shownME(MENU_PANEL);
    if (CTrackballGroup* const positioner = CTrackballGroup::GetInstance(); positioner != nullptr && hasMenuPanel())
        positioner->DelegateME(me);
    CAutoDelegation::DelegateToYMenu({me});
}

u8 GetBusME(int row)
{
    constexpr u8 ALONE = 0xFF;
    const u8 me = panelState().shownME(row);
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
    constexpr u8 WITH_THE_LEVER = 2;  // the rows change roles, and so keep their pictures
    const TCpPersonalSettings& likes = *panelState().personal;
    if (likes.shiftButtonsPerBusRow == 0 || likes.pgmPstLevelSwitchEnabled == 0 ||
        (panelState().environment->pgmPstMode == WITH_THE_LEVER && CTransiGroup::isByLever[me]))
        return;
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (CXBarGroup* const buses = CXBarGroup::GetInstance(row); buses != nullptr && GetBusME(row) == me)
            buses->swapLevels();
}
