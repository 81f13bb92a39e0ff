// What the source keys of a row work on.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/devices/external_dve.h"
#include "com/devices/external_keyer.h"
#include "com/memory/memory.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/assignment.h"

// The pointers aren't kept here; GetInstance looks the sections up in the panel's router.
void createBusRows()
{
    for (u8 row = 0; row < PANEL_ROWS; ++row)
        hasKeyRow(row) ? new CXBarPPGroup(row) : new CXBarGroup(row);
}

CXBarGroup* CXBarGroup::GetInstance(int row)
{
    // Row addresses lie 0x1000 apart, so row 2 is asked for at 0x2000. The cast also gives null
    // where a group of another type has that address.
    return row < PANEL_ROWS ? dynamic_cast<CXBarGroup*>(panelRouter().GetGroupFromLogAddr(row << 12)) : nullptr;
}

const char* CXBarGroup::GetName() const
{
    // There are names for rows 0 to 3; a further row needs its own entry.
    static constexpr const char* NAMES[] = {"XBARPP_GRP", "XBAR1_GRP", "XBAR2_GRP", "XBAR3_GRP"};
    return NAMES[row];
}

// --- delegations ---------------------------------------------------------------------------------------------------

TDelegation CXBarGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    // The uses start at multiples of three, so the remainder is the level: 7 is level 1 of
    // ME_MEMORY. OTHER_KEYS has no object and ends in the default.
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
    // Keywords other than KeySource count as sources, so a program or preset bus finds its
    // delegation too.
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
    // This comes before the first change, so a refusal leaves the panel's state as it was.
    if (delegation < 0 || !IsGroupEnabled() || (isMemory && panelState().environment->xbarMemoEnabled[row] == 0))
        return false;
    panelState().chosen.xBarExtra[row] = isMemory;
    const bool isPstAbove = panelState().IsPstAbovePgm(row);
    // With common shift keys the level belongs to the whole row. Otherwise the keyword picks the
    // bus row, and a keyer's source moves both keyer rows.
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
    // The stored choice isn't cleared, so it counts again once the setting allows memories.
    return panelState().chosen.xBarExtra[row] != 0 && panelState().environment->xbarMemoEnabled[row] != 0;
}

bool CXBarGroup::isOn(int function) const
{
    constexpr int FIRST_KEY = 29, SECOND_KEY = 30;  // which a key row doesn't have
    const TControlPanel& chosen = panelState().chosen;
    if (function == key_functions::MEM)
        return isMemory();
    // Key 29 can carry the mode in any row, key 30 only where there is no key row. When neither
    // has the function, the mode is off although its stored flag stays.
    if (functionOf(FIRST_KEY) != function && (hasKeyRow(row) || functionOf(SECOND_KEY) != function))
        return false;
    // Row 0 has no entry in this array; row 1 uses index 0.
    if (function == key_functions::K34)
        return row != 0 && chosen.xBarKeyDelegation[row - 1] == 1;
    return (function == key_functions::KPR && chosen.xBarKeybusPresetMode[row] != 0) ||
           (function == key_functions::KPP && chosen.xBarKeybusPresetProgramMode[row] != 0);
}

int CXBarGroup::use() const
{
    const TControlPanel& chosen = panelState().chosen;
    // Memories come first, so a held split key changes nothing while the keys are registers. In
    // the key bus modes it is ignored as well, because the keyers' rows then carry main buses.
    if (isMemory())
        return chosen.memoDelegation[row] != 0 ? ME_MEMORY : MASTER_MEMORY;
    return !hasKeyBusMode() && isSplitKeyHeld(row) ? KEY_SIGNALS : SOURCES;
}

// The row of the keyer that the row's keyer section works on. In layered mode the main rows are those of keyers 3
// and 4.
int CXBarGroup::splitRow() const
{
    int keyer = keyerOfSection(row) % KEYERS_OF_ME;
    // The keyers' rows now serve the third and fourth keyer, so index 3 becomes 1 and means
    // KEY_ROW_2.
    if (isOn(key_functions::K34))
        keyer &= 1;
    if (keyer < 2)
        return KEY_ROW_1 + keyer;
    const bool isProgram = keyer == 2;
    // Outside layered mode the third and fourth keyer have no row unless K34 is on; -1 stands for
    // that.
    if (keyer > 3 || !IsLayeredMode())
        return -1;
    return isProgram != panelState().IsPstAbovePgm(row) ? PROGRAM_ROW : PRESET_ROW;
}

int CXBarGroup::GetDelegation(int key) const
{
    constexpr int LAST_OF_BUS = 0x22;
    // The low six bits are the place within a bus: 0xA2 is the last M/E key of the first keyer
    // row, 0xA3 already one of the other keys.
    if ((key & 0x3F) > LAST_OF_BUS)
        return OTHER_KEYS;
    const int all = use();
    const EBusRow bus = rowOf(key);
    if (memories.has(all))
        return all + GetBusRowLevel(DISPLAY_ROW);
    // Only the split keyer's row turns to key signals; the other buses keep their sources, each on
    // its own row's level.
    return (all == KEY_SIGNALS && splitRow() == bus ? KEY_SIGNALS : SOURCES) + GetBusRowLevel(bus);
}

int CXBarGroup::GetDisplayDelegation(int display) const
{
    // The names above the keys follow the use of the whole row. The remaining displays tell of a
    // single bus, so its first key is asked in its place.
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
    // The rows are named for their position: where preset lies above, PROGRAM_ROW carries the
    // preset bus and isProgram is false.
    const bool isFirst = bus == PROGRAM_ROW || bus == KEY_ROW_1, isProgram = isFirst != isPstAbove;
    // The main rows are settled first, since the key bus modes below concern the keyers' rows
    // only.
    if (bus == PROGRAM_ROW || bus == PRESET_ROW)
        return me != CD_PP && CControlpanelState::IsLayered(me) ? keyer(isProgram ? 2 : 3) : main(isProgram);
    // A key signal belongs to the keyer itself, so it passes over both key bus modes.
    if (!isKeySignal && isOn(key_functions::KPR))
        return main(false);
    if (!isKeySignal && isOn(key_functions::KPP))
        return main(isProgram);
    // The second keyer row with K34 on gives 1 + 2 = 3, counted from 0: the fourth keyer.
    return keyer((isFirst ? 0 : 1) + (isOn(key_functions::K34) ? 2 : 0));
}

u8 CXBarGroup::Bus::GetCurrentInput() const
{
    // An object that the database doesn't have reads as input 0.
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
        // The fitted source keys are the last of the 32: with 24 of them, keys 8 to 31 are
        // searched. The M/E keys are left out, as the level makes no difference to them.
        for (int key = KEYS - panelKeys().sources; key < KEYS; ++key)
            if (GetInput(level, key) == source)
                return true;
        return false;
    };
    // A key can answer NO_INPUT too, so without this check an empty source could be found on it.
    if (source == TAssignTable::NO_INPUT)
        return -1;
    // The preferred level is tried first, so a row doesn't jump when several levels have the
    // source.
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
        // Router inputs count from 1 over the fitted keys: with 24 keys, key 8 on level 1 is 1 *
        // 24 + 0 + 1 = 25.
        const int keys = panelKeys().sources, place = key - KEYS + keys;
        return key < KEYS && place >= 0 ? static_cast<u8>(level * keys + place + 1) : TAssignTable::NO_INPUT;
    }
    // The M/E keys follow the three levels of 32 in the table, so key 32 reads entry 2 * 32 + 32 =
    // 96 on whatever level. Source key 5 on level 1 reads entry 37.
    return key < KEYS ? CAssign::GetInstance()->GetInput(assignment, level * KEYS + key)
                      : CAssign::GetInstance()->GetInput(hasAllOutputs ? int{CAssign::AUX} : assignment,
                                                         (LEVELS - 1) * KEYS + key);
}

// --- shift levels --------------------------------------------------------------------------------------------------

// Each row has a level in the panel's memory, whether it counts now or not.
static u8* storedLevel(int row, EBusRow bus)
{
    TControlPanel& chosen = panelState().chosen;
    // HeldLevels tells places apart by their address, so a row and bus must lead to the same
    // element at each call.
    return &(bus == DISPLAY_ROW   ? chosen.xBarInputLevel
             : bus == PROGRAM_ROW ? chosen.xBarPgmLevel
             : bus == PRESET_ROW  ? chosen.xBarPstLevel
             : bus == KEY_ROW_1   ? chosen.xBarKey1Level
                                  : chosen.xBarKey2Level)[row];
}

u8* CXBarGroup::placeOf(EBusRow bus) const
{
    // Without a level of its own, a bus shares the place of DISPLAY_ROW, and so a key held for one
    // bus shifts the others that share it.
    const bool hasOwn = panelState().personal->shiftButtonsPerBusRow != 0 || (bus >= KEY_ROW_1 && hasKeyBusMode());
    return storedLevel(row, hasOwn ? bus : DISPLAY_ROW);
}

u8 CXBarGroup::GetBusRowLevel(EBusRow bus) const
{
    const u8 level = levels.shown(placeOf(bus));
    // A stored value above 2 counts as the first level.
    return level < LEVELS ? level : u8{0};
}

void CXBarGroup::SetBusRowLevel(EBusRow bus, int level)
{
    // choose would drop the holds on a place. One that already shows the level keeps its hold and
    // still falls back when the key is let go.
    for (u8* const place : levelsOf(bus))
        if (levels.shown(place) != level)  // or it was only taken along
            levels.choose(place, level);
}

// A key row has levels of its own.
CXBarGroup::Places CXBarGroup::levelsOf(EBusRow bus) const
{
    const bool areTogether = panelState().personal->shiftButtonsPerBusRow == 0;
    const EBusRow last = hasKeyRow(row) || hasKeyBusMode() ? PRESET_ROW : KEY_ROW_2;
    Places places;
    // The comparison relies on the enumeration's order, with the keyers' rows last. DISPLAY_ROW is
    // included whatever the bus, so that the names follow the row last shifted.
    for (const EBusRow any : {DISPLAY_ROW, PROGRAM_ROW, PRESET_ROW, KEY_ROW_1, KEY_ROW_2})
        if (any == bus || any == DISPLAY_ROW || (areTogether && any <= last))
            places.push_back(storedLevel(row, any));
    return places;
}

int CXBarGroup::shiftOf(int key)
{
    constexpr u8 NONE = 0xFF;
    const TCpPersonalSettings& likes = *panelState().personal;
    // The marks count only while the rows have shift keys of their own, and not for the M/E keys
    // from 32 on.
    const u8 mark = likes.shiftButtonsPerBusRow != 0 && key < KEYS ? likes.busLevelDelAssignment[key] : NONE;
    return mark == NONE ? 0 : mark == TO_SECOND_LEVEL ? 1 : 2;
}

bool CXBarGroup::isTouchMode()
{
    constexpr u8 BACK_TO_FIRST = 2;
    return panelState().personal->momentaryMode == BACK_TO_FIRST;
}

void CXBarGroup::HeldLevels::hold(int key, u8* place, int level)
{
    std::erase_if(held, [=](const Held& any) { return any.key == key && any.place == place; });  // its release was lost
    // The newest hold goes to the end, where shown looks first.
    held.push_back({key, place, static_cast<u8>(level)});
}

void CXBarGroup::HeldLevels::release(int key)
{
    // A key can hold several places, and they end together. Then an older key's hold shows again,
    // or else the stored level.
    std::erase_if(held, [=](const Held& any) { return any.key == key; });
}

u8 CXBarGroup::HeldLevels::shown(const u8* place) const
{
    const auto last = std::find_if(held.rbegin(), held.rend(), [=](const Held& any) { return any.place == place; });
    return last != held.rend() ? last->level : *place;
}

void CXBarGroup::HeldLevels::choose(u8* place, int level)
{
    // With the holds gone the new level shows at once, and a later release of those keys changes
    // nothing.
    std::erase_if(held, [=](const Held& any) { return any.place == place; });
    *place = static_cast<u8>(level);
}

void CXBarGroup::HeldLevels::settle(int key, u8* place)
{
    const auto isIt = [=](const Held& any) { return any.key == key && any.place == place; };
    // If the key holds nothing here, the stored level stays as it is.
    if (const auto found = std::ranges::find_if(held, isIt); found != held.end())
        *place = found->level;
    std::erase_if(held, isIt);
}

void CXBarGroup::HeldLevels::swap(u8* one, u8* other)
{
    std::swap(*one, *other);
    // The holds move along with the levels, so a held key goes on acting on the level it shifted,
    // now in the other row.
    for (Held& any : held)
        any.place = any.place == one ? other : any.place == other ? one : any.place;
}

void CXBarGroup::shiftRow(EBusRow shown, const Places& places, int key, int level, bool isMomentary)
{
    const bool isToFirst = isMomentary && returnsToFirst();
    // A level held by SPLIT_HUNT becomes the chosen one first. Otherwise a latching key would
    // compare itself with the older stored level, and the hunt's hold would outlast a return to
    // the first level.
    for (u8* const place : places)
        if (!isMomentary || isToFirst)
            levels.settle(SPLIT_HUNT, place);
    // Pressing the level that is already there leads to the first: with 1 stored, a latching key
    // for 1 stores 0, and a momentary one shows 0 until it is let go. With isToFirst, 0 is stored
    // and the level held over it, so letting go ends on the first.
    const int now = isMomentary ? GetBusRowLevel(shown) : *placeOf(shown),
              wanted = !isToFirst && now == level ? 0 : level;
    for (u8* const place : places) {
        if (isToFirst)
            *place = 0;
        isMomentary ? levels.hold(key, place, wanted) : levels.choose(place, wanted);
    }
}

bool CXBarGroup::BusLevelChanged(const Touch& key)
{
    const EBusRow bus = rowOf(key.number);
    const int level = shiftOf(key.index);
    // A release counts whether or not the key is a shift key now, so a change of settings while it
    // is held leaves no level behind.
    if (key.value == 0)
        levels.release(key.number);
    else if (level != 0)
        shiftRow(bus, levelsOf(bus), key.number, level, panelState().personal->momentaryMode != 0);
    return level != 0;
}

void CXBarGroup::shift(EBusRow shown, const Places& places, const Touch& touch)
{
    // These keys are momentary only as common shift keys; when the rows have their own, they
    // latch.
    const TCpPersonalSettings& likes = *panelState().personal;
    if (touch.value == 0)
        levels.release(touch.number);
    else
        shiftRow(shown, places, touch.number, touch.argument,
                 likes.momentaryMode != 0 && likes.shiftButtonsPerBusRow == 0);
}

// Uses the rows' own places, because placeOf would give one shared place for both under common
// shift keys.
void CXBarGroup::swapLevels() { levels.swap(storedLevel(row, PROGRAM_ROW), storedLevel(row, PRESET_ROW)); }

// --- the rows of the keyers as further rows of the main buses ------------------------------------------------------

// A key row serves the same as before, and its names go with its keys.
void CXBarGroup::setKeyBusMode(bool isPreset, bool isBoth, int level1, int level2)
{
    TControlPanel& chosen = panelState().chosen;
    const bool isKeyRow = hasKeyRow(row);
    u8 *const first = storedLevel(row, KEY_ROW_1), *const second = storedLevel(row, KEY_ROW_2);
    // Saved only on the way in: between one mode and the other, these places hold the mode's
    // levels and not the keyers'.
    if (!hasKeyBusMode())
        keyerLevels = {*first, *second};
    chosen.xBarKeybusPresetMode[row] = isPreset;
    chosen.xBarKeybusPresetProgramMode[row] = isBoth;
    std::array<u8, 2> next = {static_cast<u8>(level1), static_cast<u8>(isKeyRow ? level1 : level2)};
    // The flags are already new here, so this is the way out. Rows with levels of their own get
    // the saved ones back, the others join the common level.
    if (!hasKeyBusMode() && (isKeyRow || panelState().personal->shiftButtonsPerBusRow != 0))
        next = keyerLevels;
    else if (!hasKeyBusMode())
        next.fill(*storedLevel(row, DISPLAY_ROW));
    *first = next[0];
    *second = next[1];
}

// Levels count from 0: the first keyer row starts on the third level and the second on the second,
// but in a key row both take the third. Both flags are rewritten, so turning one mode off ends the
// other too.
void CXBarGroup::SetKeyBusPreset(bool on) { setKeyBusMode(on, false, 2, 1); }
void CXBarGroup::SetKeyBusPresetProgram(bool on) { setKeyBusMode(false, on, 1, 1); }
