#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/devices/ram_recorder_channel.h"
#include "com/effects/channel.h"
#include "com/effects/dve_channel.h"
#include "com/memory/memory.h"
#include "com/model/keyer.h"
#include "com/model/mainframe.h"
#include "com/model/me_settings.h"
#include "com/model/wipe.h"
#include "com/settings/application_settings.h"
#include "com/tally/gpo.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/copying.h"
#include "panel/areas/fade_to_black/fade_to_black.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/on_air.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/transition/command_log.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/model.h"
#include "panel/memory/macro_object.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/state/panel_state.h"

#include <algorithm>
#include <bit>
#include <vector>

using Section = CTransiGroup;
using Pad = CExtraGroup;

static constexpr Range transitionKeys = Section::TRANSITION_KEYS, memoryKeys{Section::APP_MEMORY, Section::ME_MEMORY};

static bool is(const Place& place, std::initializer_list<int> functions)
{
    return std::ranges::find(functions, place.function) != functions.end();
}

// --- which menus follow ----------------------------------------------------------------------------------------------

namespace {

TCmdDestObj transitionOf(const Section& section) { return {section.GetMyCD(), CTransi::INSTANCE}; }

void showMeOnSidePanel(const Section& section, SidePanelMenu menu = SidePanelMenu::ME)
{
    if (panelState().personal->transiMEToSPDelegationEnabled != 0)
        CAutoDelegation::DelegateToSidepanel(transitionOf(section), menu);
}

void showMe(Section& section, const Touch&)
{
    showMeOnSidePanel(section);
    if (panelState().personal->transiMEToSPDelegationEnabled != 0)
        CAutoDelegation::DelegateToYMenu({section.GetMyCD(), CTransi::INSTANCE, MID_ME_MAIN});
}

void showDve(Section& section, const Touch&)
{
    const CMeMisc* const settings = CDataBase::GetInstance()->GetEntry({section.GetMyCD(), CMeMisc::INSTANCE});
    const int dve = settings != nullptr ? settings->record<TMeMisc>().selectedDve : 0;
    if (dve < 1 || dve > 6)
        return showMeOnSidePanel(section);
    const int instance = dve <= 2 ? dve : dve - 3 + CDVxChannel::FIRST;
    CAutoDelegation().AutoDelegation({CD_DVE, static_cast<u8>(instance)},
                                     Menus(panelState().personal->transiDVEToSPDelegationEnabled != 0));
}

void showKeyer(Section& section, TCmdDestObj keyer)
{
    CAutoDelegation().AutoDelegation(keyer, keepMenus, section.row);
    if (panelState().personal->transiKeyerToSPDelegationEnabled != 0) {
        CAutoDelegation::DelegateToSidepanel(keyer, SidePanelMenu::KEYER);
        CAutoDelegation::DelegateToYMenu({keyer.cd, keyer.co, MID_KEY_MODE});
    } else {
        showMeOnSidePanel(section);
    }
    if (CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(section.row);
        keys != nullptr && panelState().maKE(section.row).isOn == 0)
        keys->SetKeyDelegation(keys->GetDelegationFromCdCo({keyer.cd, keyer.co}) +
                                   keys->GetBusRowLevel(KEY_DISPLAY_ROW),
                               CXBarPPGroup::toSource);
}

void showWipeGenerator(Section& section, u8 instance)
{
    const u8 me = section.GetMyCD();
    const bool opensSidePanel = panelState().personal->transiWipeToSPDelegationEnabled != 0;
    CAutoDelegation().AutoDelegation({me, instance}, Menus(opensSidePanel));
    const bool isOfKeyer = instance >= FIRST_KEY_WIPE;
    CAutoDelegation::DelegateToYMenu(
        {me, isOfKeyer ? instance : CTransi::INSTANCE, isOfKeyer ? MID_WIPES : MID_ME_WIPE_TRANS});
    if (opensSidePanel) {
        section.traceFrom(1, "CTransiGrp::DelegateSPWipe menu=%d,cd=0x%-2.2x co=0x%-2.2x\n", 8, me, instance);
        CAutoDelegation::SetWipeTrickLevelSidepanelDelegation(panelState().chosen.wipeTrickLevel);
    } else if ((mainframeKind() & NORVEX_MF) != 0) {
        showMeOnSidePanel(section, SidePanelMenu::NORVEX_ME);
    } else {
        if (panelState().personal->transiMEToSPDelegationEnabled != 0)
            section.traceFrom(1, "CTransiGrp::DelegateSPWipe menu=%d cd=0x%-2.2x co=0x%-2.2x\n", 1, me, instance);
        showMeOnSidePanel(section);
    }
}

void showWipe(Section& section, const Touch& touch)
{
    const TTransi& state = section.state();
    const int wipe = touch.function - Section::WP1;
    if (mainframeKind() == NORVEX_HD && wipe == 1) {
        for (int keyer = 0; keyer < 4; ++keyer)  // the lowest one that changes next
            if ((state.nTB >> (VC_KEY_1 + keyer) & 1) != 0)
                return showWipeGenerator(section, static_cast<u8>(FIRST_KEY_WIPE + keyer));
    } else if ((mainframeKind() & NORVEX_MF) == 0) {
        showWipeGenerator(section, static_cast<u8>(FIRST_WIPE + wipe));
    } else if (isTransitionWipe(state.colorPatternSource)) {
        showWipeGenerator(section, state.colorPatternSource);
    } else {
        CAutoDelegation::DelegateToYMenu({section.GetMyCD(), CTransi::INSTANCE, MID_ME_WIPE_TRANS});
        showMeOnSidePanel(section, SidePanelMenu::NORVEX_ME);
    }
}

// What feeds an effect component: an external DVE, a channel of the transform engine, or one of the RAM recorder.
void showEffect(Section& section, const Touch& touch)
{
    if (!hasMenuPanel())
        return;
    const int source = section.state().miscFct[touch.function - Section::TM1];
    const bool opensSidePanel = panelState().personal->transiDVEToSPDelegationEnabled != 0;
    if (source == 1 || source == 2) {
        CAutoDelegation().AutoDelegation({CD_DVE, static_cast<u8>(source)}, Menus(opensSidePanel));
        return;
    }
    constexpr int FIRST_CHANNEL = 3, FIRST_RECORDER = 10;
    const bool isChannel = Range(FIRST_CHANNEL, FIRST_CHANNEL + CTEChannelVidObj::COUNT - 1).has(source);
    if (!isChannel && !Range(FIRST_RECORDER, FIRST_RECORDER + CRamRecChannel::COUNT - 1).has(source))
        return;
    const TCmdDestObj object =
        isChannel
            ? TCmdDestObj{section.GetMyCD(), static_cast<u8>(CTEChannelVidObj::FIRST_INSTANCE + source - FIRST_CHANNEL)}
            : TCmdDestObj{CD_RECORDER, static_cast<u8>(CRamRecChannel::FIRST_INSTANCE + source - FIRST_RECORDER)};
    CAutoDelegation::DelegateToYMenu({object.cd, object.co, isChannel ? MID_DPM : MID_RAM_RECORDER});
    if (opensSidePanel)
        CAutoDelegation::DelegateToSidepanel(object,
                                             isChannel ? SidePanelMenu::EFFECT_CHANNEL : SidePanelMenu::RAM_RECORDER);
}

void showBackground(Section& section, const Touch& touch)
{
    constexpr u8 WITHOUT_MENU = CD_ME3;
    if (section.GetMyCD() != WITHOUT_MENU)
        showMe(section, touch);
    if (section.IsLayeredMode())
        CAutoDelegation().AutoDelegation(keyerOf(section.GetMyCD(), section.componentOf(touch.function)), keepMenus,
                                         section.row);
}

void showNextKeyer(Section& section, const Touch& touch)
{
    if (const int component = section.componentOf(touch.function); component != 0)
        showKeyer(section, keyerOf(section.GetMyCD(), component));
}

void showPriority(Section& section, const Touch&)
{
    CAutoDelegation::DelegateToYMenu({.cd = section.GetMyCD(), .id = MID_KEY_PRIORITY_MISC});
}

// --- durations are entered on a keypad, while its duration key is held -----------------------------------------------

Pad& keypadOf(const Section& section) { return *Pad::GetInstance(keypadRow(section.row)); }

// --- cut, auto and the lever -----------------------------------------------------------------------------------------

void flashCut(u8 me)
{
    for (int row = 0; row < PANEL_ROWS; ++row) {
        const Section* const section = Section::GetInstance(row);
        if (section != nullptr && section->GetMyCD() == me && section->IsGroupEnabled())
            panelLamps().Flash(
                section->address(panelState().environment->cutRight != 0 ? Section::RIGHT : Section::LEFT));
    }
}

Command CmdFunc_CutAuto(const Section& section, const Place& place)
{
    return event(section.isCut(place) ? CTransi::Cut : CTransi::StartAuto, 0);
}

Press enterDuration(Section& section, const Touch& touch)
{
    if (section.isCut(touch))
        return goesOn;
    if (Pad::answer(Pad::durationOf(section.GetMyCD(), 0)))
        return isTaken;
    if (Pad& keypad = keypadOf(section); keypad.mode() == Pad::DURATION)
        keypad.SetTransDur(Pad::NO_DURATION);
    return goesOn;
}

void afterCutAuto(Section& section, const Touch& touch)
{
    Section::isByLever[section.GetMyCD()] = false;
    if (section.isCut(touch))
        flashCut(section.GetMyCD());
    CTransitionErrorBox::log(transitionOf(section), section.isCut(touch) ? 'C' : 'A');
}

Command CmdFunc_MemoCutAuto(const Section& section, const Place& place)
{
    return event(CMemo::Operation, section.isCut(place) ? CMemo::CUT : CMemo::AUTO);
}

void moveLever(Section& section, const Touch& touch)
{
    if (panelState().chosen.faderActive[section.row] == 0)
        return;
    Section::isByLever[section.GetMyCD()] = true;
    const bool isMemory = touch.delegation != Section::TRANSITION_KEYS;
    const u8 kw = isMemory ? u8{CMemo::TBar} : u8{CTransi::Fader};
    section.traceFrom(1, "%s : cd=%d value=%d\n", isMemory ? "MemoFader" : "Fader", section.GetMyCD(), touch.value);
    send(command(AC_SET_ABS_INTP, kw, static_cast<s16>(touch.value)).to(touch.object.address()).by(TO_MAINFRAME), 1);
}

// The duration keys of two rows, both held: one M/E is copied onto the other.
bool copyMe(const Section& section)
{
    const auto end = [](const Section& of) {
        return CopyEnd{{of.GetMyCD(), CopyEnd::WHOLE_ME}, of.address(Section::DURATION)};
    };
    std::vector<CopyEnd> others;
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (const Section* const other = Section::GetInstance(row); other != nullptr && other != &section)
            others.push_back(end(*other));
    const auto source = onlyHeld(others);
    if (!source || !CopyVideoObject(*source, end(section)))
        return false;
    keypadOf(*Section::GetInstance(static_cast<int>(source->key >> 12))).SetTransDur(Pad::NO_DURATION);
    keypadOf(section).SetTransDur(Pad::NO_DURATION);
    return true;
}

void CmdFunc_TransDur(Section& section, const Touch&)
{
    if (!copyMe(section))
        keypadOf(section).SetTransDur(Pad::durationOf(section.GetMyCD(), 0));
}

Lamp isDurationEntered(const Section& section, const Place&)
{
    return Lamp(panelState().chosen.transDuration[keypadOf(section).row] == Pad::durationOf(section.GetMyCD(), 0));
}

// --- what changes next -----------------------------------------------------------------------------------------------

// All keys that are held choose together. The same single choice once more chooses nothing where M/Es are coupled.
u32 nextBits(const Section& section, int pressed)
{
    using F = Section::Function;
    static constexpr F CHOICES[] = {F::TBA, F::TBB, F::TAB, F::TK1, F::TK2, F::TK3,
                                    F::TK4, F::TE1, F::TE2, F::TE3, F::TM1, F::TM2};
    constexpr u32 PRIORITY = 0x10000, BACKGROUND = 1 << VC_BGND | 1 << VC_BGND_PST;
    u32 bits = 0;
    for (const F each : CHOICES)
        if (const int component = section.heldComponentOf(each); each == pressed || section.isHeld(each))
            bits |= component <= VC_BGND_PST ? BACKGROUND : 1u << component;
    const CMeMisc* const settings = CDataBase::GetInstance()->GetEntry({section.GetMyCD(), CMeMisc::INSTANCE});
    const bool isCoupled = settings != nullptr && settings->value(CMeMisc::MeCoupleTo) != 0xFF;
    const bool isSingle = bits == BACKGROUND || std::has_single_bit(bits);
    if (isCoupled && isSingle && bits == section.state().nTB)
        bits = 0;
    return section.isHeld(F::PRT) ? bits | PRIORITY : bits;
}

Command chooseNext(const Section& section, const Place& place)
{
    const u32 bits = nextBits(section, place.function);
    return set(CTransi::NextTransBits, static_cast<u16>(bits), static_cast<int>(bits >> 16));
}

// A component has a type of its own when its key is held with that of the type.
void setComponentType(const Section& section, int component, ETransType type)
{
    const TCmdDestObj transition = transitionOf(section);
    send(set(CTransi::TransitionType, component, type).to(transition), 1);
    send(set(CTransi::TransitionType, 0, T_UNDEFINED).to(transition), 1);
}

constexpr ETransType typeOf(int function)
{
    return function == Section::MIX   ? T_MIX
           : function == Section::ADD ? T_ADD
           : function == Section::DVE ? T_DVE
           : function == Section::WP1 ? T_WIPE_1
                                      : T_WIPE_2;
}

Command chooseType(const Section&, const Place& place)
{
    return set(CTransi::TransitionType, 0, typeOf(place.function));
}

Press chooseComponentType(Section& section, const Touch& touch)
{
    using F = Section::Function;
    for (const F held : {F::TBA, F::TAB, F::TBB, F::TK1, F::TK2, F::TK3, F::TK4})
        if (section.isHeld(held)) {
            setComponentType(section, section.ownComponentOf(held), typeOf(touch.function));
            if (!mayDelegate(touch))
                return isTaken;
            if (touch.function == F::WP1 || touch.function == F::WP2)
                showWipe(section, touch);
            else if (touch.function == F::DVE)
                showDve(section, touch);
            else
                showMe(section, touch);
            return isTaken;
        }
    return goesOn;
}

void loopComponent(Section& section, int component)
{
    const int wanted = section.state().loopedComp == component ? 0 : component;
    send(set(CTransi::LoopedComp, wanted).to(transitionOf(section)), 1);
    section.hasLoopedWhileHeld = true;
}

// With other keys held, a key that chooses what changes next says what loops or what gets the DVE. The two arrows of the
// matte section make it change between layers and backgrounds.
Press chooseOtherwise(Section& section, const Touch& touch)
{
    const bool isBackground = is(touch, {Section::TBA, Section::TBB, Section::TAB});
    const int component = section.ownComponentOf(touch.function);
    if (section.componentOf(touch.function) == 0)
        return isTaken;
    if (isBackground && section.GetMyCD() != CD_PP && MagicButtonsPressed(MAGIC_ARROWS))
        send(toggle(CTransi::Layered).to(transitionOf(section)), 1);
    else if (isBackground && section.isHeld(Section::DVE))
        setComponentType(section, component, T_DVE);
    else if (section.isHeld(Section::LOP))
        loopComponent(section, component);
    else
        return goesOn;
    if (mayDelegate(touch))
        (isBackground ? showBackground : showNextKeyer)(section, touch);
    return isTaken;
}

// --- other functions -------------------------------------------------------------------------------------------------

// How far the transition has come, from whichever end the lever started.
void setLimit(Section& section, const Touch&)
{
    send(set(CTransi::Limit, section.state().transition).to(transitionOf(section)), 1);
}

Command triggerOutput(const Place& place)
{
    return event(CGPO::Trigger).to({CD_GPO, static_cast<u8>(place.function - Section::GP1 + 1)});
}

void chooseMethod(Section& section, const Touch& touch)
{
    const int method = section.state().method[0] == 0 ? touch.function - Section::VF1 + 1 : 0;
    send(set(CTransi::TransMethod, 0, method).to(transitionOf(section)), 1);
}

int keyerComponent(int function, int first, int fourth)
{
    return function == fourth ? VC_KEY_4 : VC_KEY_1 + function - first;
}

Press enterKeyerDuration(Section& section, const Touch& touch)
{
    const int component = keyerComponent(touch.function, Section::AK1, Section::AK4);
    return Pad::answer(Pad::durationOf(section.GetMyCD(), component)) ? isTaken : goesOn;
}
Command fadeKeyer(const Place& place)
{
    return event(CTransi::StartAuto, keyerComponent(place.function, Section::AK1, Section::AK4));
}
Command cutKeyer(const Place& place)
{
    return event(CTransi::Cut, keyerComponent(place.function, Section::CK1, Section::CK4));
}

// The M/E that fades to black: that of the row, or a certain one.
u8 fadingMe(const Section& section, int function)
{
    const bool isOfRow = function == Section::FBA || function == Section::FBC;
    return static_cast<u8>(isOfRow                    ? section.GetMyCD()
                           : function >= Section::FCP ? function - Section::FCP
                                                      : function - Section::FAP);
}

Press enterBlackDuration(Section& section, const Touch& touch)
{
    return enterFadeDuration(fadingMe(section, touch.function), touch) ? isTaken : goesOn;
}
Command fadeToBlack(const Section& section, const Place& place)
{
    return toBlack(fadingMe(section, place.function), fadesToBlack);
}
Command cutToBlack(const Section& section, const Place& place)
{
    return toBlack(fadingMe(section, place.function), cutsToBlack);
}
void flashKey(Section& section, const Touch& touch) { section.flashAll(touch.number); }

// Which mainframes the panel's commands go to. Without a choice it is the master.
enum Simulcast : u8 { DEFAULT, MASTER, SLAVE, BOTH };

Simulcast simulcastMode()
{
    const CMpCpEnvironment* const environment = CDataBase::GetInstance()->GetEntry(CMpCpEnvironment::ADDRESS);
    return environment != nullptr ? Simulcast(environment->value(CMpCpEnvironment::SimulcastMode) & BOTH) : DEFAULT;
}

// A key chooses its mainframe alone while it is held, or switches it on and off.
void CmdFunc_Simulcast(Section&, const Touch& touch)
{
    constexpr Simulcast MASTER_KEY[] = {DEFAULT, DEFAULT, BOTH, SLAVE}, SLAVE_KEY[] = {BOTH, BOTH, DEFAULT, MASTER};
    const bool isHeldOnly = panelState().personal->simulcastUPKMode != 0, isMaster = touch.function == Section::S_M;
    if (touch.value == 0 && !isHeldOnly)
        return;
    const Simulcast next = touch.value == 0 ? BOTH
                           : isHeldOnly     ? (isMaster ? MASTER : SLAVE)
                                            : (isMaster ? MASTER_KEY : SLAVE_KEY)[simulcastMode()];
    send(set(CMpCpEnvironment::SimulcastMode, next).to(CMpCpEnvironment::ADDRESS).by(TO_SELF), 1);
}

void showAttachments(Section&, const Touch& touch)
{
    send(set(CMpMaKEMemo::ShowButtonAttachments, touch.value != 0 ? 1 : 0).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
}

void CmdFunc_Loop(Section& section, const Touch& touch)
{
    if (touch.value != 0) {
        section.hasLoopedWhileHeld = false;
    } else if (!section.hasLoopedWhileHeld) {
        send(toggle(CTransi::Loop).to(touch.object.address()), 1);
        if (mayDelegate(touch) && section.GetMyCD() == touch.object.cd)
            showMe(section, touch);
    }
}

// The row changes to the half M/E and back, and the menu panel goes with it.
void switchHalfMe(Section& section, const Touch&)
{
    constexpr int MENU_PANEL = CControlpanelState::MENU_PANEL;
    const CControlpanelState& state = panelState();
    const u8 me = section.GetMyCD();
    const bool isBack = me == CD_HALF_ME;
    const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS);
    if (!isBack &&
        (settings == nullptr || (settings->appSet().halfMeCoupleMode != 0 && settings->appSet().halfMeCoupledTo != me)))
        return;
    const u8 target = isBack ? state.meBeforeHalfME(section.row) : u8{CD_HALF_ME};
    if (!state.IsMEDelEnabled(panelKeys().has.rowOfMenu ? MENU_PANEL : section.row, target))
        return;
    const bool isMenuBack = state.shownME(MENU_PANEL) == CD_HALF_ME;
    if (isBack && isMenuBack)
        CAutoDelegation::DelegateToYMenu({state.meBeforeHalfME(MENU_PANEL)});
    else if (!isBack && !isMenuBack && state.IsMEDelEnabled(MENU_PANEL, CD_HALF_ME))
        CAutoDelegation::DelegateToYMenu({CD_HALF_ME});
    DelegateME(section.row, target);
    CCommandSender().Send({ROUTE_SIDE_PANEL, false}, AC_READ, PanelObject::ADDRESS, PanelObject::MEDelegation);
}

// --- lamps of functions ----------------------------------------------------------------------------------------------

Lamp isLimited(const Section& section, const Place&)
{
    const int limit = section.state().limit;
    return Lamp(limit > 0 && limit < VC_AMOUNT_MAX);
}
Lamp isType(const Section& section, const Place& place)
{
    return Lamp(section.state().type[0] == typeOf(place.function));
}
Lamp isNext(const Section& section, const Place& place)
{
    const int component = section.componentOf(place.function);
    return Lamp(component != 0 && (section.state().nTB >> component & 1) != 0);
}
Lamp hasMethod(const Section& section, const Place&) { return Lamp(section.state().method[0] != 0); }
Lamp hasPriority(const Section& section, const Place&) { return Lamp(section.state().keyPriorityActive != 0); }
Lamp isLooping(const Section& section, const Place&) { return Lamp(section.state().loop != 0); }
Lamp isHalfMe(const Section& section, const Place&) { return Lamp(section.GetMyCD() == CD_HALF_ME); }
Lamp isSimulcast(const Place& place)
{
    const Simulcast mode = simulcastMode();
    return Lamp(place.function == Section::S_M ? mode != SLAVE : mode == SLAVE || mode == BOTH);
}

// Keys blink while a duration key asks whose duration shall be entered.
Lamp asksForDuration(Lamp otherwise) { return Pad::thatAsks() != nullptr ? Slow : otherwise; }
Lamp isAutoRunning(const Section& section, const Place& place)
{
    return section.isCut(place) ? Dark : asksForDuration(Lamp(section.state().countdown[0] > 0));
}

Lamp isKeyerVisible(const Section& section, const Place& place)
{
    const bool fades = is(place, {Section::AK1, Section::AK2, Section::AK3, Section::AK4});
    const int component = fades ? keyerComponent(place.function, Section::AK1, Section::AK4)
                                : keyerComponent(place.function, Section::CK1, Section::CK4);
    const Lamp visible = Lamp(hasKeyerVideo(section.GetMyCD(), component));
    return fades ? asksForDuration(visible) : visible;
}

Lamp isBlack(const Section& section, const Place& place)
{
    const int function = place.function;
    const bool fades = function == Section::FBA || Range(Section::FAP, Section::FAH).has(function);
    return blackLamp(fadingMe(section, function), FadeKey(fades));
}

Lamp isMemoryRunning(const Section& section, const Place& place)
{
    return memoryRunLamp(CDataBase::GetInstance()->GetEntry(place.object.address()), !section.isCut(place));
}

// The lever of an M/E fills its column from the end where it started; a memory that runs by itself fills it by its time.
FaderLampDisplayMode direction(bool isDown) { return isDown ? FADER_LAMPS_DOWN : FADER_LAMPS_UP; }

LampColumn leverColumn(const Section& section, const Place& place)
{
    if (place.delegation == Section::TRANSITION_KEYS) {
        const CTransi* const transition = CDataBase::GetInstance()->GetEntry(place.object.address());
        return transition != nullptr ? LampColumn{.value = section.state().transition,
                                                  .mode = direction(transition->value(CTransi::FaderDirection) != 0)}
                                     : LampColumn{};
    }
    const CMemo* const memory = CDataBase::GetInstance()->GetEntry(place.object.address());
    return columnOf(memory);
}

}  // namespace

Lamp memoryRunLamp(const CMemo* memory, bool isAuto)
{
    if (memory == nullptr)
        return Dark;
    const TMemoState& state = memory->record<TMemoState>();
    if (state.operationMode == CMemo::STOP || isAuto != (state.operationMode == CMemo::AUTO))
        return Dark;
    return state.waitStatus != 0
               ? Slow
               : Lamp(isAuto || state.operationMode == CMemo::CUT || state.operationMode == CMemo::FADE);
}

LampColumn columnOf(const CMemo* memory)
{
    if (memory == nullptr)
        return {};
    const TMemoState& state = memory->record<TMemoState>();
    if (state.operationMode == CMemo::FADE)
        return {.value = state.tBarDirection != 0 ? int{state.tBarPosition} : VC_AMOUNT_MAX - state.tBarPosition,
                .mode = direction(state.tBarDirection != 0)};
    const bool isTimed = state.operationMode == CMemo::AUTO;
    return {.value = isTimed ? state.autoTime - state.countdown : 0,
            .maximum = isTimed ? int{state.autoTime} : VC_AMOUNT_MAX,
            .mode = direction(state.reverse == 0)};
}

// --- names -----------------------------------------------------------------------------------------------------------

static const char* cutAutoName(const Section& section, const Place& place)
{
    return section.isCut(place) ? "CUT" : "AUTO";
}

// In layered mode the backgrounds are keyers. A keyer that isn't there has no key.
static std::string functionName(const Section& section, const Place& place)
{
    using F = Section::Function;
    static constexpr F BACKGROUNDS[] = {F::TBA, F::TBB, F::TAB}, UPPER_KEYERS[] = {F::TK3, F::TK4};
    const auto function = static_cast<F>(place.function);
    const int component = section.componentOf(function);
    const bool isLayer = std::ranges::find(BACKGROUNDS, function) != std::end(BACKGROUNDS) && component >= VC_KEY_1;
    if (isLayer)
        return "KEY " + std::to_string(component - VC_KEY_1 + 1);
    const bool isMissing = std::ranges::find(UPPER_KEYERS, function) != std::end(UPPER_KEYERS) && component == 0;
    return isMissing ? "" : key_functions::at(function).name;
}

// --- rows ------------------------------------------------------------------------------------------------------------

// What a programmable key may be set to.
static constexpr RowOf<Section> function(Range functions, auto... columns)
{
    return {{FUNCTIONS + functions.first, FUNCTIONS + functions.last}, names<functionName>, columns...};
}

Rows CTransiGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CTransiGroup>({
        {{LEFT, RIGHT}, transitionKeys, names<cutAutoName>, first<enterDuration>, sends<CmdFunc_CutAuto>, calls<afterCutAuto>, lit<isAutoRunning>},
        {{LEFT, RIGHT}, memoryKeys, names<cutAutoName>, sends<CmdFunc_MemoCutAuto>, lit<isMemoryRunning>},
        {DURATION, transitionKeys, "DUR", calls<CmdFunc_TransDur>, lit<isDurationEntered>},
        {{0x00, 0x0C}},  // programmable
        {0x0E},
        {{0x50, 0x51}},
        {{0x60, 0x6B}},
        {{0x70, 0x73}},
        {{FUNCTIONS, FUNCTIONS + 0xFF}, memoryKeys},  // a row that runs a memory has none
        function(LST, calls<setLimit>, lit<isLimited>),
        function(LON, toggle(CTransi::LimitOn)),
        function({WP1, WP2}, first<chooseComponentType>, sends<chooseType>, delegates<showWipe>, lit<isType>),
        function(ADD, first<chooseComponentType>, sends<chooseType>, delegates<showMe>, lit<isType>),
        function(MIX, first<chooseComponentType>, sends<chooseType>, delegates<showMe>, lit<isType>),
        function(DVE, first<chooseComponentType>, sends<chooseType>, delegates<showDve>, lit<isType>),
        function({GP1, GP8}, sends<triggerOutput>),
        function({TM1, TM2}, sends<chooseNext>, delegates<showEffect>, lit<isNext>),
        function({TK1, TK2}, first<chooseOtherwise>, sends<chooseNext>, delegates<showNextKeyer>, lit<isNext>),
        function(TK3, first<chooseOtherwise>, sends<chooseNext>, delegates<showNextKeyer>, lit<isNext>),
        function(TK4, first<chooseOtherwise>, sends<chooseNext>, delegates<showNextKeyer>, lit<isNext>),
        function({TBB, TBA}, first<chooseOtherwise>, sends<chooseNext>, delegates<showBackground>, lit<isNext>),
        function(TAB, first<chooseOtherwise>, sends<chooseNext>, delegates<showBackground>, lit<isNext>),
        function({TE1, TE3}, sends<chooseNext>, delegates<showNextKeyer>, lit<isNext>),
        function(PRT, sends<chooseNext>, calls<showPriority>, lit<hasPriority>),
        function({AK1, AK3}, first<enterKeyerDuration>, sends<fadeKeyer>, lit<isKeyerVisible>),
        function(AK4, first<enterKeyerDuration>, sends<fadeKeyer>, lit<isKeyerVisible>),
        function({CK1, CK3}, sends<cutKeyer>, lit<isKeyerVisible>),
        function(CK4, sends<cutKeyer>, lit<isKeyerVisible>),
        function({VF1, VF4}, calls<chooseMethod>, delegates<showMe>, lit<hasMethod>),
        function({S_M, S_S}, calls<CmdFunc_Simulcast>, onRelease, lit<isSimulcast>),
        function(SBA, calls<showAttachments>, onRelease),
        function(LOP, calls<CmdFunc_Loop>, onRelease, lit<isLooping>),
        function(TPV, toggle(CTransi::TransPVW), delegates<showMe>),
        function(HME, calls<switchHalfMe>, lit<isHalfMe>),
        function(FBA, first<enterBlackDuration>, sends<fadeToBlack>, lit<isBlack>),
        function(FBC, sends<cutToBlack>, calls<flashKey>, lit<isBlack>),
        function({FAP, FAH}, first<enterBlackDuration>, sends<fadeToBlack>, lit<isBlack>),
        function({FCP, FCH}, sends<cutToBlack>, calls<flashKey>, lit<isBlack>),
    });
    // clang-format on
    return all;
}

Rows CTransiGroup::faders() const
{
    static constexpr auto all = rows<CTransiGroup>({{0, "LEVER", calls<moveLever>, stands<leverColumn>}});
    return all;
}
