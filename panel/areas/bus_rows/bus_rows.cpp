// What the source keys of a row work on.

#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/devices/external_dve.h"
#include "com/devices/external_keyer.h"
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/assignment.h"

void createBusRows()
{
    for (u8 row = 0; row < PANEL_ROWS; ++row)
        hasKeyRow(row) ? new CXBarPPGroup(row) : new CXBarGroup(row);
}

CXBarGroup* CXBarGroup::GetInstance(int row)
{
    return row < PANEL_ROWS ? dynamic_cast<CXBarGroup*>(panelRouter().GetGroupFromLogAddr(row << 12)) : nullptr;
}

const char* CXBarGroup::GetName() const
{
    static constexpr const char* NAMES[] = {"XBARPP_GRP", "XBAR1_GRP", "XBAR2_GRP", "XBAR3_GRP"};
    return NAMES[row];
}

// --- delegations ---------------------------------------------------------------------------------------------------

TDelegation CXBarGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    const int level = delegation % LEVELS;
    switch (delegation - level) {
    case SOURCES:
        return TDelegation{me, CCrossbar::INSTANCE, CCrossbar::FillSource}.onLevel(level);
    case MASTER_MEMORY:
        return TDelegation{CMemo::MASTER}.onLevel(level);
    case ME_MEMORY:
        return TDelegation{me, CMemo::INSTANCE}.onLevel(level);
    case KEY_SIGNALS:
        return TDelegation{me, CCrossbar::INSTANCE, CCrossbar::KeySource}.onLevel(level);
    default:
        return {};
    }
}

int CXBarGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    const u8 me = GetMyCD();
    if (object.level > 2)
        return -1;
    if (object.address() == TCmdDestObj{me, CCrossbar::INSTANCE})
        return (object.keyword == CCrossbar::KeySource ? KEY_SIGNALS : SOURCES) + object.level;
    if (object.address() == TCmdDestObj{me, CMemo::INSTANCE})
        return ME_MEMORY + object.level;
    return object.address() == CMemo::MASTER ? MASTER_MEMORY + object.level : -1;
}

bool CXBarGroup::SetDelegation(const TDelegation& to)
{
    const int delegation = GetDelegationFromCdCo(to);
    const bool isMemory = memories.has(delegation);
    if (delegation < 0 || !IsGroupEnabled() || (isMemory && panelState().environment->xbarMemoEnabled[row] == 0))
        return false;
    panelState().chosen.xBarExtra[row] = isMemory;
    const bool isPstAbove = panelState().IsPstAbovePgm(row);
    if (panelState().personal->shiftButtonsPerBusRow == 0)
        SetBusRowLevel(DISPLAY_ROW, to.level);
    else if (to.keyword == CCrossbar::SetProgram || to.keyword == CCrossbar::SetPreset)
        SetBusRowLevel((to.keyword == CCrossbar::SetPreset) != isPstAbove ? PRESET_ROW : PROGRAM_ROW, to.level);
    else if (to.keyword == CCrossbar::FillSource || to.keyword == CCrossbar::KeySource)
        for (const EBusRow keyer : {KEY_ROW_1, KEY_ROW_2})
            SetBusRowLevel(keyer, to.level);
    return true;
}

// Of a panel that shows no memories any more, the operator's choice counts no longer.
bool CXBarGroup::isMemory() const
{
    return panelState().chosen.xBarExtra[row] != 0 && panelState().environment->xbarMemoEnabled[row] != 0;
}

int CXBarGroup::use() const
{
    const TControlPanel& chosen = panelState().chosen;
    if (isMemory())
        return chosen.memoDelegation[row] != 0 ? ME_MEMORY : MASTER_MEMORY;
    return !hasKeyBusMode() && isSplitKeyHeld(row) ? KEY_SIGNALS : SOURCES;
}

// The row of the keyer that the row's keyer section works on. In layered mode the main rows are those of keyers 3
// and 4.
int CXBarGroup::splitRow() const
{
    const TControlPanel& chosen = panelState().chosen;
    int keyer = keyerOfSection(row) % KEYERS_OF_ME;
    if (row != 0 && chosen.xBarKeyDelegation[row - 1] == 1)
        keyer &= 1;
    if (keyer < 2)
        return KEY_ROW_1 + keyer;
    const bool isProgram = keyer == 2;
    if (keyer > 3 || !IsLayeredMode())
        return -1;
    return isProgram != panelState().IsPstAbovePgm(row) ? PROGRAM_ROW : PRESET_ROW;
}

int CXBarGroup::GetDelegation(int key) const
{
    constexpr int LAST_OF_BUS = 0x22;
    if ((key & 0x3F) > LAST_OF_BUS)
        return OTHER_KEYS;
    const int all = use();
    const EBusRow bus = rowOf(key);
    if (memories.has(all))
        return all + GetBusRowLevel(DISPLAY_ROW);
    return (all == KEY_SIGNALS && splitRow() == bus ? KEY_SIGNALS : SOURCES) + GetBusRowLevel(bus);
}

int CXBarGroup::GetDisplayDelegation(int display) const
{
    if (display < KEYS)
        return use() + GetBusRowLevel(DISPLAY_ROW);
    switch (display) {
    case 0xA2:
        return GetDelegation(0x80);
    case 0xA3:
        return GetDelegation(0xC0);
    case 0xA5:
        return GetDelegation(0x40);
    default:
        return GetDelegation(0x00);
    }
}

// --- buses ---------------------------------------------------------------------------------------------------------

CXBarGroup::Bus CXBarGroup::busOf(EBusRow bus, int delegation) const
{
    const TControlPanel& chosen = panelState().chosen;
    const u8 me = GetMyCD();
    const bool isPstAbove = panelState().IsPstAbovePgm(row), isKeySignal = keySignals.has(delegation);
    const auto main = [&](bool isProgram) -> Bus {
        return {{me, CCrossbar::INSTANCE}, isProgram ? CCrossbar::SetProgram : CCrossbar::SetPreset, CAssign::ME + me};
    };
    const auto keyer = [&](int number) -> Bus {
        return {{me, static_cast<u8>(FIRST_KEYER + number)},
                isKeySignal ? CKey::KeySource : CKey::FillSource,
                (isKeySignal ? CAssign::ME_KEYERS : CAssign::ME) + me};
    };
    const bool isFirst = bus == PROGRAM_ROW || bus == KEY_ROW_1, isProgram = isFirst != isPstAbove;
    if (bus == PROGRAM_ROW || bus == PRESET_ROW)
        return me != CD_PP && CControlpanelState::IsLayered(me) ? keyer(isProgram ? 2 : 3) : main(isProgram);
    if (!isKeySignal && chosen.xBarKeybusPresetMode[row] != 0)
        return main(false);
    if (!isKeySignal && chosen.xBarKeybusPresetProgramMode[row] != 0)
        return main(isProgram);
    const bool isSecondPair = row != 0 && chosen.xBarKeyDelegation[row - 1] == 1;
    return keyer((isFirst ? 0 : 1) + (isSecondPair ? 2 : 0));
}

u8 CXBarGroup::Bus::GetCurrentInput() const
{
    const CMessageTarget* const bus = CDataBase::GetInstance()->GetEntryMsgTarget(object);
    return bus != nullptr ? static_cast<u8>(bus->value(kw)) : u8{0};
}

bool CXBarGroup::Bus::isKeyer() const
{
    return object.cd <= CD_HALF_ME && Range(FIRST_KEYER, CExternKey::LAST_INSTANCE).has(object.co);
}

bool CXBarGroup::Bus::isSecondSource() const
{
    return isKeyer() ? kw == CKey::KeySource : object.cd == CD_DVE && kw == CExtDve::FillFar;
}

int CXBarGroup::Bus::levelOf(u8 source, int first) const
{
    const auto isOn = [&](int level) {
        for (int key = KEYS - panelKeys().sources; key < KEYS; ++key)
            if (GetInput(level, key) == source)
                return true;
        return false;
    };
    if (source == TAssignTable::NO_INPUT)
        return -1;
    if (isOn(first))
        return first;
    for (int level = 0; level < LEVELS; ++level)
        if (isOn(level))
            return level;
    return -1;
}

u8 CXBarGroup::Bus::GetInput(int level, int key) const
{
    if (assignment == 0) {
        if (shiftOf(key) != 0)
            return panelState().personal->busLevelDelAssignment[key];
        const int keys = panelKeys().sources, place = key - KEYS + keys;
        return key < KEYS && place >= 0 ? static_cast<u8>(level * keys + place + 1) : TAssignTable::NO_INPUT;
    }
    return key < KEYS ? CAssign::GetInstance()->GetInput(assignment, level * KEYS + key)
                      : CAssign::GetInstance()->GetInput(hasAllOutputs ? int{CAssign::AUX} : assignment,
                                                         (LEVELS - 1) * KEYS + key);
}

// --- shift levels --------------------------------------------------------------------------------------------------

bool CXBarGroup::hasKeyBusMode() const
{
    const TControlPanel& chosen = panelState().chosen;
    return chosen.xBarKeybusPresetMode[row] != 0 || chosen.xBarKeybusPresetProgramMode[row] != 0;
}

u8 CXBarGroup::GetBusRowLevel(EBusRow bus) const
{
    const bool hasOwn = panelState().personal->shiftButtonsPerBusRow != 0 || (bus >= KEY_ROW_1 && hasKeyBusMode());
    const u8* const level = panelState().xBarLevel(row, hasOwn ? bus : DISPLAY_ROW);
    return level != nullptr ? *level : u8{0};
}

void CXBarGroup::SetBusRowLevel(EBusRow bus, int level)
{
    for (u8* const place : levelsOf(bus))
        *place = static_cast<u8>(level);
}

// A key row has levels of its own.
CXBarGroup::Places CXBarGroup::levelsOf(EBusRow bus) const
{
    const bool areTogether = panelState().personal->shiftButtonsPerBusRow == 0;
    const EBusRow last = hasKeyRow(row) || hasKeyBusMode() ? PRESET_ROW : KEY_ROW_2;
    Places places;
    for (const EBusRow any : {DISPLAY_ROW, PROGRAM_ROW, PRESET_ROW, KEY_ROW_1, KEY_ROW_2})
        if (u8* const place = panelState().xBarLevel(row, any);
            place != nullptr && (any == bus || any == DISPLAY_ROW || (areTogether && any <= last)))
            places.push_back(place);
    return places;
}

int CXBarGroup::shiftOf(int key)
{
    constexpr u8 NONE = 0xFF;
    const TCpPersonalSettings& likes = *panelState().personal;
    const u8 mark = likes.shiftButtonsPerBusRow != 0 && key < KEYS ? likes.busLevelDelAssignment[key] : NONE;
    return mark == NONE ? 0 : mark == TO_SECOND_LEVEL ? 1 : 2;
}

bool CXBarGroup::fallsBack()
{
    constexpr u8 BACK_TO_FIRST = 2;
    return panelState().personal->momentaryMode == BACK_TO_FIRST;
}

void CXBarGroup::Shift::press(int key, int level, const Places& places, Back back)
{
    std::erase_if(keys, [=](const Key& any) { return any.number == key; });  // its release was lost
    keys.push_back({key, static_cast<u8>(level)});
    for (u8* const place : places) {
        if (std::ranges::find(levels, place, &Level::place) == levels.end())
            levels.push_back({place, back == TO_FIRST ? u8{0} : *place});
        *place = static_cast<u8>(level);
    }
}

bool CXBarGroup::Shift::release(int key)
{
    const auto found = std::ranges::find(keys, key, &Key::number);
    if (found == keys.end())
        return false;
    const u8 now = keys.back().level;
    keys.erase(found);
    for (const auto& [place, before] : levels)
        if (*place == now)
            *place = keys.empty() ? before : keys.back().level;
    if (keys.empty())
        levels.clear();
    return true;
}

void CXBarGroup::Shift::exchange(u8* one, u8* other)
{
    for (Level& level : levels)
        level.place = level.place == one ? other : level.place == other ? one : level.place;
}

void CXBarGroup::shiftRow(EBusRow shown, const Places& levels, int key, int level, bool isMomentary)
{
    const bool isToFirst = isMomentary && returnsToFirst();
    const int wanted = !isToFirst && GetBusRowLevel(shown) == level ? 0 : level;
    if (isMomentary)
        return shifts[shown].press(key, wanted, levels, Shift::Back(isToFirst));
    for (u8* const place : levels)
        *place = static_cast<u8>(wanted);
}

bool CXBarGroup::BusLevelChanged(EBusRow bus, int key, bool isPressed)
{
    if (!isPressed)
        return shifts[bus].release(key);
    const int level = shiftOf(key);
    if (level != 0)
        shiftRow(bus, levelsOf(bus), key, level, panelState().personal->momentaryMode != 0);
    return level != 0;
}

void CXBarGroup::shift(EBusRow shown, const Places& levels, const Touch& touch)
{
    const TCpPersonalSettings& likes = *panelState().personal;
    if (touch.value == 0)
        shifts[shown].release(touch.number);
    else
        shiftRow(shown, levels, touch.number, touch.argument,
                 likes.momentaryMode != 0 && likes.shiftButtonsPerBusRow == 0);
}

void CXBarGroup::swapLevels()
{
    u8* const program = panelState().xBarLevel(row, PROGRAM_ROW);
    u8* const preset = panelState().xBarLevel(row, PRESET_ROW);
    std::swap(*program, *preset);
    for (const EBusRow bus : {PROGRAM_ROW, PRESET_ROW})
        shifts[bus].exchange(program, preset);
}

// --- the rows of the keyers as further rows of the main buses ------------------------------------------------------

// A key row serves the same as before, and its names go with its keys.
void CXBarGroup::setKeyBusMode(bool isPreset, bool isBoth, int level1, int level2)
{
    TControlPanel& chosen = panelState().chosen;
    const bool isKeyRow = hasKeyRow(row);
    u8* const first = panelState().xBarLevel(row, KEY_ROW_1);
    u8* const second = panelState().xBarLevel(row, isKeyRow ? KEY_DISPLAY_ROW : KEY_ROW_2);
    if (!hasKeyBusMode())
        keyerLevels = {*first, *second};
    chosen.xBarKeybusPresetMode[row] = isPreset;
    chosen.xBarKeybusPresetProgramMode[row] = isBoth;
    std::array<u8, 2> levels = {static_cast<u8>(level1), static_cast<u8>(isKeyRow ? level1 : level2)};
    if (!hasKeyBusMode() && (isKeyRow || panelState().personal->shiftButtonsPerBusRow != 0))
        levels = keyerLevels;
    else if (!hasKeyBusMode())
        levels.fill(GetBusRowLevel(DISPLAY_ROW));
    *first = levels[0];
    *second = levels[1];
}

void CXBarGroup::SetKeyBusPreset(bool on) { setKeyBusMode(on, false, 2, 1); }
void CXBarGroup::SetKeyBusPresetProgram(bool on) { setKeyBusMode(false, on, 1, 1); }
