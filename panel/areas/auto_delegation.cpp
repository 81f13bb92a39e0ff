#include "panel/areas/auto_delegation.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/devices/external_keyer.h"
#include "com/devices/montage_processor.h"
#include "com/devices/transport.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/effects/master.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/messages/video_object.h"
#include "com/model/color_background.h"
#include "com/model/keyer.h"
#include "com/model/mask_store.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/positioner/positioner.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <utility>

// --- sections and objects ------------------------------------------------------------------------------------------

namespace {

// To the number of a section in a row of the panel, the row times 16 is added.
using enum electronics::Section;

constexpr u8 FIRST_MASK = 0x80, DPM_CHANNEL_1 = CTEChannelVidObj::FIRST_INSTANCE, DVE_CHANNELS = CDVxChannel::FIRST;

constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;

constexpr bool isIn(int number, int first, int last) { return first <= number && number <= last; }
constexpr bool isWipe(u8 co)  // of the M/E's transitions, or of its keyers
{
    return isTransitionWipe(co) || isIn(co, FIRST_KEY_WIPE, FIRST_KEY_WIPE + 3);
}
constexpr bool isEffects(u8 co) { return isIn(co, CTEMaster::INSTANCE, CTEChannelVidObj::LAST_INSTANCE); }
CPanelSection* sectionOf(int section) { return panelRouter().GetGroupFromLogAddr(section << 8); }

// A panel without this section has nothing to lead there.
bool lead(int section, const TDelegation& to)
{
    CPanelSection* const one = sectionOf(section);
    return one == nullptr || one->SetDelegation(to);
}

// All rows whose buses are those of this M/E.
bool leadBuses(const TDelegation& to)
{
    bool isLed = false;
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (to.cd == GetBusME(row))
            isLed |= lead(row << 4 | BUSES, to);
    return isLed;
}

// The row's section, or those of all rows that show this M/E. With a menu panel, one serves them all.
bool leadKeyers(TCmdDestObj keyer, int row)
{
    if (row < PANEL_ROWS)
        return lead(hasMenuPanel() ? int{KEYER} : row << 4 | KEYER, keyer);
    bool isLed = false;
    for (int any = 0; any < PANEL_ROWS && !(isLed && hasMenuPanel()); ++any)
        if (panelState().meOf(any << 4 | KEYER) == keyer.cd)
            isLed |= leadKeyers(keyer, any);
    return isLed;
}

// The key row of the M/E turns to its mask bus and its utility buses.
void leadKeyRows(const TDelegation& to)
{
    const int number = destinationNumber(to.address(), to.keyword);
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(row); keys != nullptr && keys->GetMyCD() == to.cd)
            keys->SetMaKEMemoAuxDelegation(number);
}

bool isNorvexMainframe() { return CSystem::GetInstance()->IsNorvexMF(); }

// A request is gone before the shell can find it. This object stays: `DebugOn "AUTODEL"` shows what all requests do.
CShellObject requests("AUTODEL", [](int) {
    io::printf("CAutoDelegation\n%sOnShowState() not implemented yet !\n", CObject::STARS);
});

}  // namespace

// --- by object -----------------------------------------------------------------------------------------------------

bool CAutoDelegation::AutoDelegation(TCmdDestObj object, Menus menus, int row, u8 auxKeyword)
{
    const auto [cd, co] = object;
    if (cd <= CD_HALF_ME) {
        if (isWipe(co) || isEffects(co))
            return DelegateToWipe(object, menus);
        if (isIn(co, FIRST_KEYER, LAST_KEYER))
            return DelegateToKeyers(object, menus, row, auxKeyword);
        if (isIn(co, LAST_KEYER + 1, CExternKey::LAST_INSTANCE))
            return DelegateToExtKeyers(object, menus);
        if (isIn(co, FIRST_MASK, FIRST_MASK + 6))
            return DelegateToMask(object);
        return co == CColorBackground::OF_ME && DelegateToMatte(object, fill, menus);
    }
    if (cd == CD_COLOR_BACKGROUND)
        return isIn(co, 1, 3) && DelegateToMatte(object, fill, menus);
    if (cd == CD_DVE && isIn(co, 1, 2))
        return DelegateToWipe(object, menus);
    const bool isMachine = (cd == CD_DVE && isIn(co, DVE_CHANNELS, DVE_CHANNELS + 3)) ||
                           (cd == CD_RECORDER && (isIn(co, 1, 4) || isIn(co, 0x10, 0x15)));
    return isMachine && DelegateToMachineControl(object);
}

static bool leadSection(DelegatedSection section, const TDelegation& to, int row)
{
    const TCmdDestObj object = to.address();
    CAutoDelegation request;
    switch (section) {
    case DelegatedSection::BY_OBJECT:
        return request.AutoDelegation(object);
    case DelegatedSection::KEYER:
        return request.DelegateToKeyers(object, keepMenus, row);
    case DelegatedSection::MASK:
        return request.DelegateToMask(object);
    case DelegatedSection::MATTE:
        return request.DelegateToMatte(object);
    case DelegatedSection::POSITIONER:
        return CAutoDelegation::DelegateToPositioner(to);
    case DelegatedSection::TRANSITION:
        return CAutoDelegation::DelegateToTransition(object);
    case DelegatedSection::WIPE:
        if (!request.DelegateToWipe(object))
            return false;
        if (to.keyword == 1 && to.option < CWipeGroup::LEVELS) {
            requests.traceFrom(1, "Autodel SP->CP : tricklevel=%d\n", to.option);
            panelState().chosen.wipeTrickLevel = to.option;
        }
        return true;
    case DelegatedSection::AUX:
        return request.DelegateToAuxBus(TDelegation{object, to.keyword}.onLevel(to.option));
    case DelegatedSection::BUS_ROW:
        return CAutoDelegation::DelegateToCrossbar(TDelegation{object, to.keyword}.onLevel(to.option));
    case DelegatedSection::KEYPAD:
        return CAutoDelegation::DelegateToExtra(object);
    default:
        return false;
    }
}

bool CAutoDelegation::AutoDelegationBySection(DelegatedSection section, const TDelegation& to, int row)
{
    requests.traceFrom(1, "Autodel SP->CP : sect=0x%-2.2x cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x opt=0x%-2.2x\n",
                       static_cast<u8>(section), to.cd, to.co, to.keyword, to.option);
    if (panelState().personal->spToCPanelMasterDelegationEnabled == 0)
        return true;
    const bool isLed = leadSection(section, to, row);
    requests.traceFrom(1, "Autodel SP->CP : result=%s\n", isLed ? "TRUE" : "FALSE");
    return isLed;
}

// --- keyers --------------------------------------------------------------------------------------------------------

// A pattern key is moved with its pattern.
static void leadPositionerToPattern(TCmdDestObj keyer)
{
    enum Pattern { KEY_WIPE = 4, MASK_BOX = 0x0F, MAIN_WIPE_1, MAIN_WIPE_2 };
    const int pattern = valueOf(keyer, CKey::PresetPatternType);
    if (pattern == MASK_BOX)
        CAutoDelegation::DelegateToPositioner(TDelegation{keyer, CKey::MaskPosH});
    if (pattern != KEY_WIPE && pattern != MAIN_WIPE_1 && pattern != MAIN_WIPE_2)
        return;
    const TCmdDestObj wipe{keyer.cd, static_cast<u8>(pattern == KEY_WIPE ? keyer.co - 8 : pattern)};
    if (valueOf(wipe, CWipe::PositionOn) != 0)
        CAutoDelegation::DelegateToPositioner(TDelegation{wipe, CWipe::PositionH});
}

// An effect is moved as the one before: the positioner keeps what it changes.
void CAutoDelegation::DelegateToEffect(TCmdDestObj keyer)
{
    const TDelegation now = panelRouter().worksOn(addressOf(POSITIONER, 0));
    const bool isEffect = now.cd <= CD_HALF_ME && isIn(now.co, DPM_CHANNEL_1, CTECommonVidObj::FIRST_GLOBAL);
    const TCmdDestObj channel{keyer.cd, static_cast<u8>(keyer.co - FIRST_KEYER + DPM_CHANNEL_1)};
    DelegateToPositioner(isEffect ? TDelegation{channel, now.keyword}.withOption(now.option) : channel);
}

static SidePanelMenu keyMatteMenu()
{
    return isNorvexMainframe() ? SidePanelMenu::NORVEX_KEY_MATTE : SidePanelMenu::KEY_MATTE;
}

static void openKeyerMenus(TCmdDestObj keyer)
{
    const int mode = valueOf(keyer, CKey::KeyMode);
    const auto open = [keyer](SidePanelMenu menu, EYMenuID page) {
        CAutoDelegation::DelegateToSidepanel(keyer, menu);
        CAutoDelegation::DelegateToYMenu({keyer.cd, keyer.co, page});
    };
    if (isNorvexMainframe() && valueOf(keyer, CKey::DpmOn) != 0) {
        CAutoDelegation::DelegateToSidepanel(keyer, SidePanelMenu::EFFECT);
        CAutoDelegation::DelegateToYMenu({keyer.cd, static_cast<u8>(keyer.co - FIRST_KEYER + DPM_CHANNEL_1), MID_DPM});
    } else if (mode == CKey::CHROMA_KEY) {
        open(SidePanelMenu::CHROMA_KEY, MID_KEY_MODE);
    } else if (valueOf(keyer, CKey::BorderOn) != 0 || valueOf(keyer, CKey::FillMatte) != 0) {
        open(keyMatteMenu(), MID_KEY_MATTES);
    } else {
        open(mode == CKey::MASK_KEY && !isNorvexMainframe() ? SidePanelMenu::MASK : SidePanelMenu::KEYER, MID_KEY_MODE);
    }
}

bool CAutoDelegation::DelegateToKeyers(TCmdDestObj keyer, Menus menus, int row, u8 auxKeyword)
{
    const CDataBase& database = *CDataBase::GetInstance();
    const auto [cd, co] = keyer;
    requests.traceFrom(1, "CAutoDel::DelegateToKeyers : cd=0x%-2.2x co=0x%-2.2x\n", cd, co);
    if (!asserted(database.GetEntryVideoObject(keyer) != nullptr, "key != NULL") ||
        !asserted(database.GetEntryVideoObject({cd, CTransi::INSTANCE}) != nullptr, "transi != NULL"))
        return false;
    for (u8 other = FIRST_KEYER; other <= LAST_KEYER; ++other)  // one is aligned at a time
        if (other != co)
            CCommandSender().Send(TO_MAINFRAME_AND_MACRO, AC_SET_ABSOLUTE, {cd, other}, CKey::AutoAlign, u8{0});
    if (!leadKeyers(keyer, row))
        return false;

    const int mode = valueOf(keyer, CKey::KeyMode);
    if (const bool isBorder = valueOf(keyer, CKey::BorderOn) != 0; isBorder || valueOf(keyer, CKey::FillMatte) != 0)
        DelegateToMatte(keyer, Matte{isBorder});
    if (valueOf(keyer, CKey::AutoAlign) == 1) {
        isPositionerTaken = true;
        DelegateToPositioner(TDelegation{keyer, CKey::AutoCurPosH});
    } else if (isNorvexPanel() && valueOf(keyer, CKey::DpmOn) != 0) {
        DelegateToEffect(keyer);
    } else if (isNorvexPanel() && mode == CKey::MASK_KEY) {
        leadPositionerToPattern(keyer);
    }
    DelegateToMask(keyer);
    if (mode == CKey::PATTERN_KEY_1 || mode == CKey::PATTERN_KEY_2)
        DelegateToWipe({cd, static_cast<u8>(FIRST_WIPE + mode - CKey::PATTERN_KEY_1)});
    if (row != 0 && cd != CD_PP && co == KEYER_3 && isKeyerInUse(keyer))
        DelegateToAuxBus(TDelegation{keyer, auxKeyword != 0 ? auxKeyword : u8{CKey::FillSource}}.onLevel(HUNT));
    if (menus == openMenus && isKeyerInUse(keyer))
        openKeyerMenus(keyer);
    return true;
}

static SidePanelMenu menuOfExtKeyer(TCmdDestObj keyer)
{
    const int mode = valueOf(keyer, CKey::KeyMode);
    if (mode == CKey::CHROMA_KEY || valueOf(keyer, CKey::ForegroundFade) != 0)
        return SidePanelMenu::CHROMA_KEY;
    if (valueOf(keyer, CKey::FillMatte) != 0)
        return keyMatteMenu();
    return mode == CKey::MASK_KEY && !isNorvexMainframe() ? SidePanelMenu::MASK : SidePanelMenu::KEYER;
}

// Their keywords have the numbers of the other keyers'.
bool CAutoDelegation::DelegateToExtKeyers(TCmdDestObj keyer, Menus menus)
{
    if (!lead(KEYER, keyer))
        return false;
    DelegateToMask(keyer);
    if (valueOf(keyer, CKey::FillMatte) != 0)
        DelegateToMatte(keyer, fill, menus);
    if (menus == openMenus)
        DelegateToSidepanel(keyer, menuOfExtKeyer(keyer));
    return true;
}

// --- what belongs to a keyer ---------------------------------------------------------------------------------------

bool CAutoDelegation::DelegateToMask(TCmdDestObj keyer, Menus menus)
{
    constexpr int PAINTS = 3;
    if (keyer.co >= FIRST_MASK)
        keyer.co -= FIRST_MASK - FIRST_KEYER;
    if (!lead(MASK, keyer))
        return false;
    requests.traceFrom(1, "CAutoDel::DelegateToMask : cd=0x%-2.2x co=0x%-2.2x del=%d\n", keyer.cd, keyer.co,
                       panelState().chosen.maskDelegation);
    if (keyer.cd > CD_ME3)
        return false;
    requests.traceFrom(1, "CAutoDel::DelegateToMask : huhu\n");
    const bool isExternal = keyer.co > LAST_KEYER, isOn = valueOf(keyer, CKey::MaskOn) != 0;
    const int mode = valueOf(keyer, CKey::KeyMode), type = valueOf(keyer, CKey::MaskType);
    const TDelegation box{keyer, CKey::MaskPosH};
    if (isExternal || (isOn && valueOf(keyer, CKey::MaskPreview) != 0)) {
        if (isExternal && !isPositionerTaken)
            requests.traceFrom(1, "CAutoDel : EXTDXT Mask --> Trackball\n");
        if (!isPositionerTaken)
            DelegateToPositioner(box);
    } else if (isOn || mode == CKey::MASK_KEY || valueOf(keyer, CKey::SelDuoOn) != 0) {
        const TCmdDestObj store{keyer.cd, CMaskStore::INSTANCE};
        if (type == CKey::MASK_BOX)
            takePositioner(box);
        else if (type == CKey::MASK_PATTERN_1 || type == CKey::MASK_PATTERN_2)
            DelegateToWipe({keyer.cd, static_cast<u8>(FIRST_WIPE + type - CKey::MASK_PATTERN_1)});
        else if (type == CKey::MASK_STORE && valueOf(store, CMaskStore::PaintMode) == PAINTS)
            takePositioner(TDelegation{store, CMaskStore::PositionH});
    }
    requests.traceFrom(1, "CAutoDel::DelegateToMask : maskOn=%d sidepan=%d cd=0x%-2.2x co=0x%-2.2x\n", isOn, menus,
                       keyer.cd, keyer.co);
    if (menus == openMenus && (isOn || mode == CKey::MASK_KEY) && !isNorvexMainframe())
        DelegateToSidepanel(keyer, SidePanelMenu::MASK);
    return true;
}

bool CAutoDelegation::DelegateToMatte(TCmdDestObj object, Matte which, Menus menus)
{
    const u8 keyword = which == border ? CKey::ColBorderLimit : CKey::ColFillLimit;
    if (panelState().chosen.matteDelegationLocked == 0 && !lead(MATTE, TDelegation{object, keyword}))
        return false;
    if (menus == openMenus)
        SetMatteSidepanelDelegation();
    return true;
}

bool CAutoDelegation::DelegateToWipe(TCmdDestObj object, Menus menus)
{
    if (!lead(WIPE, object))
        return false;
    const auto [cd, co] = object;
    if (cd == CD_DVE) {
        if (menus == openMenus)
            DelegateToSidepanel(object, co < DVE_CHANNELS ? SidePanelMenu::DVE : SidePanelMenu::DVE_CHANNEL);
        return true;
    }
    const bool isEffect = isEffects(co);
    if (isEffect)
        DelegateToPositioner(object);
    if (!isEffect && valueOf(object, CWipe::BorderOn) != 0)
        DelegateToMatte(object, border);
    if (!isEffect && (valueOf(object, CWipe::PositionOn) != 0 || valueOf(object, CWipe::ExtPositionOn) != 0))
        takePositioner(TDelegation{object, CWipe::PositionH});
    if (menus == openMenus) {
        DelegateToSidepanel(object, isEffect ? SidePanelMenu::EFFECT_CHANNEL : SidePanelMenu::WIPE);
        DelegateToYMenu({cd, co, isEffect ? MID_DPM : MID_WIPES});
    }
    return true;
}

// --- positioner, machines, buses -----------------------------------------------------------------------------------

void CAutoDelegation::takePositioner(const TDelegation& to)
{
    if (!std::exchange(isPositionerTaken, true))
        DelegateToPositioner(to);
}

bool CAutoDelegation::DelegateToPositioner(const TDelegation& to)
{
    return panelState().chosen.positionerDelegationLocked != 0 || lead(POSITIONER, to);
}

bool CAutoDelegation::DelegateToShadowStore(TCmdDestObj keyer)
{
    constexpr int SHADOW_STORE = 4;
    const bool hasStore = isIn(keyer.co, FIRST_KEYER, LAST_KEYER) && valueOf(keyer, CKey::BorderType) == SHADOW_STORE;
    return !hasStore || DelegateToPositioner(TDelegation{keyer, CKey::ShadStorePosH});
}

bool CAutoDelegation::DelegateToMachineControl(TCmdDestObj machine)
{
    if (!lead(MACHINES, machine))
        return false;
    if (valueOf(machine, CVqVtrDev::TapeMotion) == TAPE_JOG)
        DelegateToPositioner(TDelegation{machine, CVqVtrDev::TrackBall});
    else if (machine.cd == CD_DVE && isIn(machine.co, DVE_CHANNELS, DVE_CHANNELS + 3))
        DelegateToWipe(machine, openMenus);
    return true;
}

bool CAutoDelegation::DelegateToTransition(TCmdDestObj transition)
{
    return asserted(transition.cd <= CD_ME3, "pcTG != NULL") && lead(transition.cd << 4 | TRANSITION, transition);
}

bool CAutoDelegation::DelegateToCrossbar(const TDelegation& to, int row)
{
    return row < PANEL_ROWS ? lead(row << 4 | BUSES, to) : leadBuses(to);
}

bool CAutoDelegation::DelegateToExtra(TCmdDestObj object) { return lead(KEYPAD, object); }

bool CAutoDelegation::DelegateToAuxBus(const TDelegation& to, Menus menus)
{
    constexpr u8 LAST_MONTAGE_PROCESSOR = 3;
    const bool isStore = to.address() == CMpVideoStore::ADDRESS;
    const TCmdDestObj object = to.address();
    leadKeyRows(to);
    if (!lead(AUX, to)) {
        const CAUXGroup* const aux = CAUXGroup::GetInstance();
        const int delegation = aux != nullptr ? aux->GetDelegationFromCdCo(to) : -1;
        if (delegation >= 0)
            io::printf("E R R O R = cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x del=%d\n", to.cd, to.co, to.keyword,
                       delegation - CAUXGroup::FIRST);
        return delegation < 0;  // the panel has no keys for this bus
    }
    if (to.cd != CD_VIDEO_STORE || to.co > LAST_MONTAGE_PROCESSOR)
        return true;
    if (!isStore)
        DelegateToMatte(object);
    if (valueOf(object, CMpMontProc::PositionOn) != 0)
        DelegateToPositioner(TDelegation{object, CMpMontProc::PositionH});
    if (menus == openMenus && panelState().personal->xbarToSPDelegationEnabled != 0)
        DelegateToSidepanel(object, isStore ? SidePanelMenu::VIDEO_STORE : SidePanelMenu::MONTAGE);
    return true;
}

// --- menus ---------------------------------------------------------------------------------------------------------

bool CAutoDelegation::DelegateToSidepanel(TCmdDestObj object, SidePanelMenu menu, int column, int misc)
{
    if (panelState().personal->cpanelToSPMasterDelegationEnabled == 0)
        return false;
    requests.traceFrom(1, "CAutoDelegation::DelegateToSidepanel() : cd=0x%-2.2x co=0x%-2.2x menuID=%d col=%d misc=%d\n",
                       object.cd, object.co, static_cast<u8>(menu), column, misc);
    const std::array data{object.cd, object.co, static_cast<u8>(menu), static_cast<u8>(column), static_cast<u8>(misc)};
    CCommandSender().Send(TO_SIDE_PANEL, AC_SET_ABSOLUTE, CMpSidePanel::ADDRESS, CMpSidePanel::OpenMenu, data);
    return true;
}

void CAutoDelegation::SetWipeTrickLevelSidepanelDelegation(u8 level)
{
    CCommandSender().Send(TO_SIDE_PANEL, AC_SET_ABSOLUTE, CMpSidePanel::ADDRESS, CMpSidePanel::TrickLevel, level);
}

void CAutoDelegation::SetMatteSidepanelDelegation()
{
    const CPanelSection* const matte = sectionOf(MATTE);
    if (matte == nullptr)
        return;
    const TCmdDestObj object = matte->worksOn(0).address();
    const auto [cd, co] = object;
    if (cd == CD_COLOR_BACKGROUND) {
        DelegateToSidepanel(object, SidePanelMenu::BACKGROUND);
        DelegateToYMenu({cd, co, MID_BGND_MATTES});
    } else if (cd == CD_VIDEO_STORE) {
        DelegateToSidepanel(object, SidePanelMenu::MONTAGE_MATTE);
    } else if (co == CColorBackground::OF_ME) {
        DelegateToSidepanel(object, SidePanelMenu::ME_BACKGROUND);
    } else if (isIn(co, FIRST_KEYER, LAST_KEYER)) {
        DelegateToSidepanel(object, keyMatteMenu());
        DelegateToYMenu({cd, co, MID_KEY_MATTES});
    } else if (isTransitionWipe(co)) {
        DelegateToSidepanel(object, SidePanelMenu::WIPE_MATTE);
    }
}

static CAutoDelegation::MenuPage nextPage;

// Who opens a page of a keyer chooses that keyer for the panel's keys, too. The pages find the M/E of the menu panel by
// themselves: a request that names nothing else leaves one for a page waiting.
bool CAutoDelegation::DelegateToYMenu(const MenuPage& page)
{
    CControlpanelState& state = panelState();
    const bool isME = page.cd <= CD_HALF_ME, isAnotherME = isME && page.cd != state.shownME(MENU_PANEL);
    if (!hasMenuPanel() || (isAnotherME && !state.mayShow(MENU_PANEL, page.cd)))
        return false;
    requests.traceFrom(1, "CAutoDelegation::DelegateToYMenu() : cd=0x%-2.2x co=0x%-2.2x menuID=%d subdel=%d\n", page.cd,
                       page.co, page.id, page.part);
    if (const int keyer = KEYERS_OF_ME * page.cd + page.co - FIRST_KEYER;
        isME && isIn(page.co, FIRST_KEYER, LAST_KEYER) && state.keyerOf(page.cd) != keyer)
        state.chooseKeyer(page.cd, keyer);
    if (isAnotherME) {
        state.showME(MENU_PANEL, page.cd);
        followMEs();
        if (panelKeys().has.rowOfMenu)
            CCommandSender().Send({ROUTE_SIDE_PANEL, false}, AC_READ, PanelObject::ADDRESS, PanelObject::MEDelegation);
    }
    if (nextPage.cd == MenuPage{}.cd || page.co != MenuPage{}.co || page.id >= 0)
        nextPage = page;
    CCommandSender().Send(TO_SELF, AC_EVENT, PanelObject::ADDRESS, PanelObject::MenuDelegation);
    return true;
}

CAutoDelegation::MenuPage CAutoDelegation::GetAndResetYMenuDelegation() { return std::exchange(nextPage, {}); }

// --- for the shell -------------------------------------------------------------------------------------------------

static bool DelegationTest(int cd, int co)
{
    return CAutoDelegation().AutoDelegation({static_cast<u8>(cd), static_cast<u8>(co)});
}
SHELL_COMMAND(DelegationTest);

static void SetPositionerDelegation(int delegation)
{
    panelState().chosen.positionerDelegation = static_cast<u16>(delegation);
}
SHELL_COMMAND(SetPositionerDelegation);
