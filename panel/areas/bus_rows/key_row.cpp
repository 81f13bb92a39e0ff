// What the key row of a program/preset section works on.

#include "panel/areas/bus_rows/key_row.h"

#include "com/model/keyer.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_object.h"
#include "panel/state/assignment.h"
#include "platform/io/io.h"

static constexpr int PER_KEYER = 6, PER_ME = KEYERS_OF_ME * PER_KEYER;
static constexpr TCmdDestObj MACROS_OBJECT = CMpMaKEMemo::ADDRESS;
static constexpr u8 PAUSE = CMpMaKEMemo::RecordPause;
static constexpr Range keyRow{0x80, 0xA2};

CXBarPPGroup* CXBarPPGroup::GetInstance(int row)
{
    return hasKeyRow(row) ? dynamic_cast<CXBarPPGroup*>(panelRouter().GetGroupFromLogAddr(row << 12)) : nullptr;
}

// --- delegations ---------------------------------------------------------------------------------------------------

int CXBarPPGroup::keyUse() const
{
    if (panelState().maKE(row).isOn != 0) {
        const bool isForMacros = GetMaKEMemoAuxDelegation() == Destination::MACROS;
        const bool isPause = isForMacros ? IsMacroEditButtonPressed(INSERT_PAUSE) : IsButtonPressed(PAUSE_KEY);
        return isPause ? PAUSES : isForMacros ? MACROS : DESTINATION;
    }
    const int keyer = ownKeyer(), asked = panelState().chosen.xBarKeyMaKEDelegation[row];
    const bool isKeySignal = (keyer == keyerOfSection(0) && isSplitKeyHeld(0)) ||
                             (keyer == asked / PER_KEYER && asked % PER_KEYER >= LEVELS);
    return KEYERS + keyer * PER_KEYER + (isKeySignal ? LEVELS : 0);
}

int CXBarPPGroup::GetDelegation(int key) const
{
    return keyRow.has(key) ? keyUse() + GetBusRowLevel(KEY_ROW_1) : CXBarGroup::GetDelegation(key);
}

int CXBarPPGroup::GetDisplayDelegation(int display) const
{
    constexpr int SOURCE_NAME = 0xA2;
    constexpr Range names{0x80, 0x9F};
    if (names.has(display) || display == SOURCE_NAME)
        return GetKeyDelegation();
    // Key signals are selected on the key row, and on the main rows only where these are keyers.
    const int shown = CXBarGroup::GetDisplayDelegation(display);
    return keySignals.has(shown) && !IsLayeredMode() ? shown - KEY_SIGNALS : shown;
}

TDelegation CXBarPPGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    if (delegation < KEYERS)
        return CXBarGroup::GetCdCoFromDelegation(delegation, me);
    const int level = delegation % LEVELS;
    if (destination.has(delegation)) {
        const Destination& chosen = destinationOf(GetMaKEMemoAuxDelegation());
        return TDelegation{chosen.object, chosen.kw}.onLevel(level);
    }
    if (!keyers.has(delegation))
        return TDelegation{MACROS_OBJECT, pauses.has(delegation) ? PAUSE : u8{0}}.onLevel(level);
    const int place = delegation - KEYERS;
    const TDelegation keyer{static_cast<u8>(place / PER_ME), static_cast<u8>(FIRST_KEYER + place % PER_ME / PER_KEYER),
                            place % PER_KEYER < LEVELS ? CKey::FillSource : CKey::KeySource};
    return keyer.onLevel(level);
}

int CXBarPPGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    if (object.level >= LEVELS)
        return -1;
    if (Bus{object.address()}.isKeyer())
        return KEYERS + object.cd * PER_ME + (object.co - FIRST_KEYER) * PER_KEYER +
               (object.keyword == CKey::KeySource ? LEVELS : 0) + object.level;
    if (object.address() == MACROS_OBJECT)
        return (object.keyword == PAUSE ? PAUSES : MACROS) + object.level;
    return object.cd == CD_AUX_BUS ? DESTINATION + object.level : CXBarGroup::GetDelegationFromCdCo(object);
}

bool CXBarPPGroup::SetDelegation(const TDelegation& to)
{
    const int delegation = GetDelegationFromCdCo(to);
    if (delegation < KEYERS)
        return CXBarGroup::SetDelegation(to);
    if (!IsGroupEnabled())
        return false;
    const int number = destination.has(delegation) ? destinationNumber(to.address()) : Destination::MACROS;
    if (number < 0)
        return false;
    if (!keyers.has(delegation))
        SetMaKEMemoAuxDelegation(number);
    SetKeyDelegation(delegation);
    SetBusRowLevel(KEY_ROW_1, to.level);
    return true;
}

void CXBarPPGroup::SetKeyDelegation(int delegation, Hunt hunt)
{
    if (delegation < KEYERS || delegation >= END || !IsGroupEnabled())
        return;
    isAsking = false;
    const bool isKeyer = keyers.has(delegation);
    panelState().maKE(row).isOn = !isKeyer;
    const int use = delegation - KEYERS;
    // Key signals, and the level with their source, only until it is let go.
    const bool isHeldSplit = isKeyer && use % PER_KEYER >= LEVELS && isSplitKeyHeld(0);
    if (isKeyer && isNorvexPanel())
        panelState().chosen.xBarKeyMaKEDelegation[row] = static_cast<u8>(isHeldSplit ? use - LEVELS : use);
    if (isKeyer && use / PER_KEYER != ownKeyer())
        panelState().chooseKeyer(GetMyKeyCD(), use / PER_KEYER);

    const bool isHunting = hunt == toSource && (isKeyer || destination.has(delegation)) &&
                           panelState().personal->sourceHuntingEnabled != 0;
    levels.release(SPLIT_HUNT);
    const int found = isHunting ? levelOfSource(isHeldSplit ? delegation - LEVELS : delegation) : -1;
    if (found >= 0 || (panelState().personal->shiftButtonsPerBusRow == 0 && !isHeldSplit))
        SetBusRowLevel(KEY_ROW_1, found >= 0 ? found : delegation % LEVELS);
    if (const int ofKey = isHunting && isHeldSplit ? levelOfSource(delegation) : -1; ofKey >= 0)
        for (u8* const place : levelsOf(KEY_ROW_1))
            levels.hold(SPLIT_HUNT, place, ofKey);
}

// The present level if the source lies there, or else the lowest one. -1: no key has it.
int CXBarPPGroup::levelOfSource(int delegation) const
{
    const Bus bus = busOf(KEY_ROW_1, delegation);
    const u8 source = bus.GetCurrentInput();
    const int now = GetBusRowLevel(KEY_ROW_1);
    constexpr Range outputsOfMes{0xA0, 0xA3};  // have a key on each level
    return outputsOfMes.has(source) ? now : bus.levelOf(source, now);
}

// --- other destinations --------------------------------------------------------------------------------------------

// A bus of an M/E follows the M/E that the row of a panel with a menu shows.
int CXBarPPGroup::GetMaKEMemoAuxDelegation() const
{
    const int number = panelState().maKE(row).auxDelegation;
    const TCmdDestObj stored = destinationOf(number).object;
    if (!isNorvexPanel() || stored.cd > CD_HALF_ME || stored.cd == GetMyCD())
        return number;
    const int own = number + GetMyCD() - stored.cd;  // they stand side by side
    return destinationOf(own).object == TCmdDestObj{GetMyCD(), stored.co} ? own : static_cast<int>(Destination::AUX_1);
}

bool CXBarPPGroup::SetMaKEMemoAuxDelegation(int number)
{
    if (number < 0 || number >= Destination::COUNT)
        return false;
    traceFrom(1, "CXBarPPGroup::SetMaKEMemoAuxDel : del=0x%-2.2x\n", static_cast<unsigned>(number));
    isAsking = false;
    panelState().maKE(row).isOn = 1;
    panelState().maKE(row).auxDelegation = static_cast<u8>(number);
    if (row == 0)
        CCommandSender().Send(TO_SIDE_PANEL, AC_ANSWER, MACROS_OBJECT, CMpMaKEMemo::Row,
                              CMpMaKEMemo::rowServing(number));
    return true;
}

CXBarGroup::Bus CXBarPPGroup::busOf(EBusRow bus, int delegation) const
{
    if (delegation < KEYERS)
        return CXBarGroup::busOf(bus, delegation);
    constexpr Bus NO_BUS{{0xFF, 0xFF}, 0, CAssign::NO_BUS};
    const TDelegation object = GetCdCoFromDelegation(delegation, GetMyCD());
    if (keyers.has(delegation) && object.cd != CD_PP && object.co > LAST_KEYER)
        return NO_BUS;  // only the program/preset M/E has downstream keyers outside
    if (keyers.has(delegation))
        return {object.address(), object.keyword,
                (object.keyword == CKey::KeySource ? CAssign::ME_KEYERS : CAssign::ME) + GetMyCD()};
    if (!destination.has(delegation))
        return NO_BUS;
    return {object.address(), object.keyword, destinationOf(GetMaKEMemoAuxDelegation()).assignment};
}

// --- shift levels --------------------------------------------------------------------------------------------------

// Macros have levels of their own. Without shift keys in each row the keys are on the level of the names above them.
bool CXBarPPGroup::isMacroUse() const
{
    return panelState().maKE(row).isOn != 0 && GetMaKEMemoAuxDelegation() == Destination::MACROS;
}

u8* CXBarPPGroup::placeOf(EBusRow bus) const
{
    if (bus < KEY_ROW_1)
        return CXBarGroup::placeOf(bus);
    const bool isOfNames = bus == KEY_DISPLAY_ROW || panelState().personal->shiftButtonsPerBusRow == 0;
    TControlPanel& chosen = panelState().chosen;
    TControlPanel::MaKE& macro = panelState().maKE(row);
    if (isMacroUse())
        return isOfNames ? &macro.displayLevel : &macro.inputLevel;
    return isOfNames ? &chosen.xBarKey2Level[row] : &chosen.xBarKey1Level[row];
}

// The names follow the keys.
CXBarGroup::Places CXBarPPGroup::levelsOf(EBusRow bus) const
{
    TControlPanel& chosen = panelState().chosen;
    TControlPanel::MaKE& macro = panelState().maKE(row);
    if (bus < KEY_ROW_1)
        return CXBarGroup::levelsOf(bus);
    Places places = {isMacroUse() ? &macro.displayLevel : &chosen.xBarKey2Level[row]};
    if (bus != KEY_DISPLAY_ROW)
        places.push_back(isMacroUse() ? &macro.inputLevel : &chosen.xBarKey1Level[row]);
    return places;
}

void CXBarPPGroup::shiftKeys(const Touch& touch)
{
    const bool hasOwn = panelState().personal->shiftButtonsPerBusRow != 0;
    shift(KEY_DISPLAY_ROW, levelsOf(hasOwn && !isMacroUse() ? KEY_DISPLAY_ROW : KEY_ROW_1), touch);
}

void CXBarPPGroup::unlatchShift()
{
    if (!isSplitKeyHeld(0))  // that of another section may have been let go
        levels.release(SPLIT_HUNT);
    if (latched >= 0)
        levels.release(keyRow.first + std::exchange(latched, -1));
}

bool CXBarPPGroup::latchesShift(const Touch& touch)
{
    if (touch.value != 0 || !isTouchMode())
        return false;
    if (latched >= 0)
        unlatchShift();
    else if (shiftOf(touch.index) != 0 && isSplitKeyHeld(0) && keyerOfSection(0) == ownKeyer())
        latched = touch.index;
    return latched >= 0;
}

// --- the rest ------------------------------------------------------------------------------------------------------

void CXBarPPGroup::draw()
{
    CXBarGroup::draw();
    CControlpanelHardware::GetInstance()->SetMnemonicsDisplayInversion(row, GetMyKeyCD() == CD_HALF_ME);
}

bool CXBarPPGroup::OnShowState()
{
    io::printf("CXBarPPGroup\n%sBgndDelegation = %d\nKeyDelegation  = %d\nMaKEMemo Aux   = 0x%-2.2x\n%s", STARS,
               GetDisplayDelegation(0), GetKeyDelegation() - KEYERS, GetMaKEMemoAuxDelegation(), STARS);
    return CXBarGroup::OnShowState();
}
