#include "panel/areas/me_delegation/me_delegation.h"

#include "com/core/shared_numbers.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/model.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"

static constexpr int KEYS = 4;  // for each row

static int rowOf(const Place& key)
{
    const int block = key.index / KEYS;
    return block == 0 ? 0 : KEYS - block;
}
static bool isFitted(const Place& key) { return key.index / KEYS < panelKeys().rows; }
static u8 assigned(int row, const Place& key)
{
    return panelState().environment->meDelAssignment[row][key.index % KEYS];
}

// The key of the M/E that a row shows already leads on to the half M/E.
static void CmdFunc_Deleg(CMEDelegationGroup& section, const Touch& touch)
{
    if (!isFitted(touch))
        return;
    const int row = rowOf(touch);
    u8 me = assigned(row, touch);
    const CSystem& system = *CSystem::GetInstance();
    if (system.IsNorvexMF() && system.MEAvailable(CD_ME3) && system.MEAvailable(CD_HALF_ME) &&
        panelState().shownME(row) == me)
        me = CD_HALF_ME;
    if (section.traces(CMEDelegationGroup::TRACE_KEYS))
        DebugPrint("Medel : cpidx=%d mfme=%d\n", row, me);
    if (!panelState().mayShow(row, me))
        return;
    DelegateME(row, me);
    CCommandSender().Send({ROUTE_SIDE_PANEL, false}, AC_READ, PanelObject::ADDRESS, PanelObject::MEDelegation);
}

static void CmdFunc_KeyDeleg(const Touch& touch)
{
    const u8 me = assigned(CControlpanelState::MENU_PANEL, touch);
    const bool isShown = panelState().shownME(CControlpanelState::MENU_PANEL) == me;
    CAutoDelegation::DelegateToYMenu({isShown ? u8{CD_HALF_ME} : me});
}

static bool isShown(const Place& place)
{
    const int row = rowOf(place);
    return isFitted(place) && panelState().shownME(row) == assigned(row, place);
}
static bool isOnMenuPanel(const Place& place)
{
    return panelState().shownME(CControlpanelState::MENU_PANEL) == assigned(CControlpanelState::MENU_PANEL, place);
}

static const char* meOfRow(const Place& place)
{
    return isFitted(place) ? nameOfMe(assigned(rowOf(place), place)) : "";
}
static const char* meOfMenu(const Place& place) { return nameOfMe(assigned(CControlpanelState::MENU_PANEL, place)); }

// The panel's rows count from the top, and the first keys serve the lowest one.
static std::string rowName(const Place& place)
{
    const int rows = panelKeys().rows, block = place.number / KEYS;
    return "ROW " + std::to_string(block == 0 ? rows : rows - block);
}

Rows CMEDelegationGroup::keys() const
{
    static constexpr auto all = rows<CMEDelegationGroup>({
        {{0x00, 0x0F}, names<meOfRow>, calls<CmdFunc_Deleg>, lit<isShown>},
        {{0x20, 0x23}, names<meOfMenu>, calls<CmdFunc_KeyDeleg>, lit<isOnMenuPanel>},
    });
    return all;
}

Rows CMEDelegationGroup::lines() const
{
    static constexpr auto all = rows<CMEDelegationGroup>({
        {0x00, names<rowName>},
        {0x04, names<rowName>},
        {0x08, names<rowName>},
        {0x0C, names<rowName>},
        {0x20, "MENU"},
    });
    return all;
}
