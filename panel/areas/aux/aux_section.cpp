// What the aux section works on.

#include "panel/areas/aux/aux_section.h"

#include "com/core/event_manager.h"
#include "com/core/tasks.h"
#include "com/memory/memory.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/system/system.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/areas/bus_rows/destinations.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/state/assignment.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

CAUXGroup::CAUXGroup()
    : CXBarGroup(electronics::AUX >> 4, END), layout([] {
          constexpr int MIXED_SWITCH = 0x40, EXTENDED_SWITCH = 0x100;
          const int switches = CControlpanelHardware::ReadDilSwitch();
          return (switches & EXTENDED_SWITCH) != 0 ? EXTENDED : (switches & MIXED_SWITCH) != 0 ? MIXED : STANDARD;
      }())
{
    CEventManager::GetInstance()->CallByEvent(EV_PANEL_LAYERED, {this, &CAUXGroup::layersChanged});
}

CAUXGroup* CAUXGroup::GetInstance()
{
    return dynamic_cast<CAUXGroup*>(panelRouter().GetGroupFromLogAddr(electronics::addressOf(electronics::AUX, 0)));
}

// --- buses -----------------------------------------------------------------------------------------------------------

int CAUXGroup::target() const
{
    return withSource(std::min<int>(panelState().chosen.auxBusDelegation, TARGETS - 1), isSecondSource);
}

static constexpr TCmdDestObj menuObject(int target)
{
    const int place = target - CAUXGroup::MENU_1 - 3;
    return place < 0 ? TCmdDestObj{CD_VIDEO_STORE, static_cast<u8>(place + 4)}
                     : TCmdDestObj{static_cast<u8>(place / 2), static_cast<u8>(0x10 + place % 2)};
}

// The key rows of program/preset sections have the same buses, with numbers of their own.
int CAUXGroup::macroNumberOf(int target)
{
    return target < MASK_ME1 ? target + 1 : target < EXTERNAL_1 ? target : target - 1;
}

CXBarGroup::Bus CAUXGroup::busAt(int target)
{
    constexpr Bus NONE{{0xFF, 0xFF}, 0, CAssign::NO_BUS};
    constexpr int GAPS[] = {65, 89};
    if (target < 0 || target >= MENU_1 || std::ranges::find(GAPS, target) != std::end(GAPS))
        return NONE;
    if (target >= KEY_3 && target < EXTERNAL_1) {
        const int me = CD_ME1 + (target - KEY_3) / 2;
        const bool isFill = (target - KEY_3) % 2 == 0;
        return {{static_cast<u8>(me), KEYER_3},
                isFill ? CKey::FillSource : CKey::KeySource,
                (isFill ? CAssign::ME : CAssign::ME_KEYERS) + me,
                true};
    }
    const Destination& same = destinationOf(macroNumberOf(target));
    return {same.object, same.kw, same.assignment, true};
}

TVideoInputNumber sourceOf(const CXBarGroup::Bus& bus) { return static_cast<u32>(valueOf(bus.object, bus.kw)); }

TDelegation CAUXGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    if (delegation < FIRST || delegation >= END)
        return {};
    if (delegation >= MEMORY_KEYS) {
        const int place = delegation - MEMORY_KEYS - int{REGISTERS}, memory = place / 4;
        if (place < 0 || delegation >= MEMORY_KEYS + int{SIGNALS})
            return {};
        const TDelegation registers =
            memory > CD_HALF_ME ? TDelegation{CMemo::MASTER} : TDelegation{static_cast<u8>(memory), CMemo::INSTANCE};
        return registers.onLevel(place % 4);
    }
    const int target = targetOf(delegation);
    const TDelegation one =
        target >= MENU_1 ? TDelegation{menuObject(target), MENU} : TDelegation{busAt(target).object, busAt(target).kw};
    return one.onLevel(delegation % LEVELS);
}

int CAUXGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    for (int target = 0; target < TARGETS; ++target) {
        const TDelegation one = GetCdCoFromDelegation(FIRST + LEVELS * target, 0);
        if (one.address() == object.address() && one.keyword == object.keyword)
            return FIRST + LEVELS * target + object.level % LEVELS;
    }
    return -1;
}

// The keys that choose buses have one use, wherever the section stands. While that of the chosen bus is held, the keys
// for signals stand for those that cut.
int CAUXGroup::GetDelegation(int key) const
{
    constexpr Range signals{0x29, 0x2D}, memoryKeys{0x60, 0x6F};
    const int now = FIRST + LEVELS * target();
    if (key <= LAST_OUTPUT)
        return now + GetBusRowLevel(PROGRAM_ROW);
    if (memoryKeys.has(key))
        return MEMORY_KEYS + memoryUse();
    if (!signals.has(key))
        return FIRST;
    for (int other = 0x32; other <= 0x7F; ++other)
        if (IsButtonPressed(other) && programmed(other) - FUNCTIONS == keyOf(target()))
            return now + 1;
    return now + GetBusRowLevel(PROGRAM_ROW);
}

int CAUXGroup::GetDisplayDelegation(int display) const
{
    constexpr Range memoryKeys{0x40, 0x4F};
    return memoryKeys.has(display) ? MEMORY_KEYS + memoryUse()
                                   : FIRST + LEVELS * target() + GetBusRowLevel(DISPLAY_ROW);
}

bool CAUXGroup::SetDelegation(const TDelegation& to)
{
    const int delegation = GetDelegationFromCdCo(to);
    const bool isLevel = to.level < LEVELS;
    if (delegation < 0 || !choose(targetOf(delegation), isLevel ? to.level : 0, Hunt{!isLevel}))
        return false;
    if (isLevel)
        SetBusRowLevel(PROGRAM_ROW, to.level);
    return true;
}

bool CAUXGroup::choose(int target, int level, Hunt hunt)
{
    TControlPanel& chosen = panelState().chosen;
    const TCpPersonalSettings& likes = *panelState().personal;
    if (target < 0 || target >= TARGETS || !IsGroupEnabled())
        return false;
    const int found = hunt == toSource && likes.sourceHuntingEnabled != 0 ? levelOfSource(target) : -1;
    if (found >= 0)
        level = found;
    else if (likes.shiftButtonsPerBusRow != 0)
        level = GetBusRowLevel(DISPLAY_ROW);
    SetBusRowLevel(PROGRAM_ROW, level % LEVELS);
    const auto first = static_cast<u8>(withSource(target, false));
    chosen.auxBusDelegation = first;
    isSecondSource = target != first;
    signalChoice = NO_CHOICE;
    if (target < MENU_1)
        chosen.lastAuxDelegation[std::min(pageOf(target), FIRST_OUTSIDE)] = first;
    return true;
}

int CAUXGroup::withSource(int target, bool isSecond)
{
    const Range pairs = dves.has(target) ? dves : keyers3;
    return pairs.has(target) ? target - (target - pairs.first) % 2 + isSecond : target;
}

// The outputs of M/Es have keys of their own, on each level.
int CAUXGroup::levelOfSource(int target) const
{
    const TVideoInputNumber source = sourceOf(busAt(target));
    const int now = GetBusRowLevel(panelState().personal->shiftButtonsPerBusRow != 0 ? PROGRAM_ROW : DISPLAY_ROW);
    for (int key = KEYS; key <= LAST_OUTPUT; ++key)
        if (CAssign::GetInstance()->GetInput(CAssign::AUX, LEVELS * KEYS + key - KEYS) == source.input)
            return now;
    return source.isExtended() ? now : busAt(target).levelOf(source.input, now);
}

// --- shift levels ----------------------------------------------------------------------------------------------------

u8* CAUXGroup::placeOf(EBusRow bus) const
{
    TControlPanel& chosen = panelState().chosen;
    return bus == DISPLAY_ROW ? &chosen.auxDisplayLevel : &chosen.auxInputLevel;
}

// The names follow the keys. Only with shift keys in each row they can be elsewhere.
CXBarGroup::Places CAUXGroup::levelsOf(EBusRow bus) const
{
    TControlPanel& chosen = panelState().chosen;
    if (bus != DISPLAY_ROW || panelState().personal->shiftButtonsPerBusRow == 0 || target() >= MENU_1)
        return {&chosen.auxDisplayLevel, &chosen.auxInputLevel};
    return {&chosen.auxDisplayLevel};
}

// --- the keys that choose buses --------------------------------------------------------------------------------------

std::span<const u8> CAUXGroup::auxKeys() const
{
    static constexpr u8 OF_STANDARD[] = {0x32, 0x34, 0x36, 0x38, 0x3A, 0x3C, 0x3E, 0x33, 0x35, 0x37},
                        OF_MIXED[] = {0x32, 0x34, 0x36, 0x38, 0x3A, 0x3C, 0x3E, 0x42,
                                      0x44, 0x5B, 0x7F, 0x5C, 0x5D, 0x5E, 0x5F},
                        OF_EXTENDED[] = {0x32, 0x34, 0x36, 0x38, 0x3A, 0x3C, 0x3E, 0x33, 0x35, 0x37,
                                         0x39, 0x3B, 0x3D, 0x3F, 0x41, 0x56, 0x57, 0x58, 0x59, 0x5A};
    return layout == STANDARD ? std::span(OF_STANDARD)
           : layout == MIXED  ? std::span<const u8>(OF_MIXED)
                              : std::span<const u8>(OF_EXTENDED);
}

int CAUXGroup::programmed(int key) const
{
    constexpr u8 DEVICES[] = {0x42, 0x44, 0x5B, 0x7F, 0x5C, 0x5D, 0x5E, 0x5F}, MIXED_DEVICES[] = {0x35, 0x37, 0x40};
    // Seven keys are the operator's: which place of the installation's settings, and what they do to begin with.
    const int busOfPP = layout == MIXED ? 0x33 : 0x40;
    const struct {
        int key, place, function;
    } own[] = {{busOfPP, 2, BUS_OF_PP}, {0xEE, 3, SECOND_PAGE},    {0xE7, 4, SECOND_PAGE + 1}, {0xE8, 5, FOURTH_PAGE},
               {0x43, 6, BUS_OF_ME1},   {0x45, 7, BUS_OF_ME1 + 1}, {0x47, 8, BUS_OF_ME3}};
    const auto auxes = auxKeys();
    const auto devices = layout == MIXED ? std::span<const u8>(MIXED_DEVICES) : std::span<const u8>(DEVICES);
    if (const auto found = std::ranges::find(auxes, key); found != auxes.end())
        return FUNCTIONS + CHOOSE + static_cast<int>(found - auxes.begin());
    if (const auto found = std::ranges::find(devices, key); found != devices.end())
        return FUNCTIONS + (layout == MIXED ? STORE_KEY : DEVICE_KEYS) + static_cast<int>(found - devices.begin());
    for (const auto& one : own)
        if (one.key == key) {
            const int chosen = panelState().environment->nonMEUpkFunctions[one.place];
            return FUNCTIONS + (chosen != 0 ? chosen : one.function);
        }
    return key;
}

int CAUXGroup::pageOf(int target) const
{
    const int auxes = static_cast<int>(auxKeys().size()), channel = target - STORE_CHANNEL_1;
    const bool isChannel = Range(STORE_CHANNEL_1, KEY_3 - 1).has(target);
    if (target >= MENU_1)
        return 0;
    if (target >= EXTERNAL_1)
        return FIRST_OUTSIDE + (target - EXTERNAL_1) / auxes;
    if (target < VIDEO_STORE)
        return target / auxes <= lastPage() ? target / auxes : 0;
    if (Range(SPECIAL_PP, SPECIAL_PP + 3).has(target))
        return 1;
    if (layout != MIXED)
        return isChannel || target == VIDEO_STORE ? 1 : 0;
    if (isChannel)
        return channel <= lastPage() ? channel : 0;
    if (Range(RECORDER_1, RECORDER_1 + 3).has(target))
        return 2 + (target - RECORDER_1) / 2;
    return Range(DVE_1 + 4, RECORDER_1 - 1).has(target) ? 1 : 0;
}

int CAUXGroup::firstOf(int page) const
{
    const int auxes = static_cast<int>(auxKeys().size()), outside = page - FIRST_OUTSIDE;
    if (outside >= 0)
        return outside * auxes < MENU_1 - EXTERNAL_1 ? EXTERNAL_1 + outside * auxes : -1;
    if (page > lastPage())
        return -1;
    return layout == MIXED && page == lastPage() ? STORE_CHANNEL_1 + page : page * auxes;
}

int CAUXGroup::auxOf(int function, int page) const
{
    const int auxes = static_cast<int>(auxKeys().size()), aux = function - CHOOSE;
    if (aux < 0 || aux >= auxes)
        return -1;
    const bool isOutside = page >= FIRST_OUTSIDE;
    const int first = isOutside ? int{EXTERNAL_1} : int{AUX_1},
              last = isOutside            ? MENU_1 - 1
                     : layout == EXTENDED ? 37
                                          : VIDEO_STORE - 1,
              bus = first + aux + (isOutside ? page - FIRST_OUTSIDE : page) * auxes;
    return bus <= last ? bus : -1;
}

// Where a device is missing, its key may stand for a montage processor.
int CAUXGroup::chosenBy(int function, int page) const
{
    const CSystem& system = *CSystem::GetInstance();
    const auto fitted = [](bool isFitted, int target) { return isFitted ? target : -1; };
    const auto dve = [&](int n) { return fitted(system.GetSysOptionDVxChannel(static_cast<u8>(n)), DVE_1 + 2 * n); };
    const auto recorder = [&](int n) {
        return fitted(system.GetSysOptionRamRecChannel(static_cast<u8>(n)), RECORDER_1 + n);
    };
    const auto device = [&](int n) {
        const bool hasMontage = n < 2 && page == 0 && system.GetSOVecIdx(HardwareOptions::MNTG_PROC) != 0;
        return dve(n) < 0 && hasMontage ? MONTAGE_1 + n : dve(n);
    };

    if (const int bus = auxOf(function, page); bus >= 0)
        return fitted(bus >= EXTERNAL_1 || system.GetSysOptionAuxBus(static_cast<u8>(bus)), bus);
    if (Range(ME_KEYS, ME_KEYS + 3).has(function))
        return busOfME((function - ME_KEYS + 1) % 4, page);
    if (function == STORE_KEY) {
        const bool hasStore = page == 0 && system.GetSOVecIdx(HardwareOptions::VID_STORE) != 0;
        return hasStore ? VIDEO_STORE : fitted(page <= lastPage(), STORE_CHANNEL_1 + page);
    }
    if (function >= MIXED_KEYS) {
        const int n = function - MIXED_KEYS;
        return page == 0   ? device(n)
               : page == 1 ? dve(n + 2)
               : page == 2 ? recorder(n)
               : page == 3 ? recorder(n + 2)
                           : -1;
    }
    const int n = function - DEVICE_KEYS;
    if (n < 0)
        return -1;
    if (page == 1 && n <= KEY_3 - 1 - STORE_CHANNEL_1)
        return STORE_CHANNEL_1 + n;
    return function < RECORDER_KEYS ? device(n) : recorder(function - RECORDER_KEYS);
}

static bool isAnySplitKeyHeld()
{
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (isSplitKeyHeld(row))
            return true;
    return false;
}

// Of what has no keys in a row of its own: first the mask bus, or key 3 where that is in use, then a special bus.
int CAUXGroup::busOfME(int me, int page)
{
    if (page == 1)
        return CSystem::GetInstance()->GetSysOptionSpecBus(0) ? SPECIAL_PP + me : -1;
    if (page != 0 || me == CD_PP)
        return -1;
    return isKeyerInUse({static_cast<u8>(me), KEYER_3}) ? KEY_3 + 2 * (me - 1) + isAnySplitKeyHeld()
                                                        : MASK_ME1 + me - 1;
}

int CAUXGroup::keyOf(int target) const
{
    struct Unit {
        Range targets;
        int key, targetsOfKey = 1;
    };
    static constexpr Unit UNITS[] = {
        {VIDEO_STORE, DEVICE_KEYS},
        {{MONTAGE_1, DVE_1 - 1}, DEVICE_KEYS},
        {{DVE_1, RECORDER_1 - 1}, DEVICE_KEYS, 2},
        {{RECORDER_1, RECORDER_1 + 3}, RECORDER_KEYS},
        {{MASK_ME1, SPECIAL_PP - 1}, ME_KEYS},
        {SPECIAL_PP, ME_KEYS + 3},
        {{SPECIAL_PP + 1, SPECIAL_PP + 3}, ME_KEYS},
        {{STORE_CHANNEL_1, KEY_3 - 1}, DEVICE_KEYS},
        {{KEY_3, KEY_3 + 5}, ME_KEYS, 2},
        {{MENU_1 + 1, MENU_1 + 2}, DEVICE_KEYS},
    };
    const int auxes = static_cast<int>(auxKeys().size());
    if (target < VIDEO_STORE)
        return target / auxes <= lastPage() ? CHOOSE + target % auxes : -1;
    if (target >= EXTERNAL_1 && target < MENU_1)
        return CHOOSE + (target - EXTERNAL_1) % auxes;
    const auto found = std::ranges::find_if(UNITS, [=](const Unit& any) { return any.targets.has(target); });
    if (found == std::end(UNITS))
        return -1;
    const int key = found->key + (target - found->targets.first) / found->targetsOfKey;
    if (layout != MIXED || key >= ME_KEYS)
        return key;
    const int channel = target - STORE_CHANNEL_1;
    const bool isStore = target == VIDEO_STORE || channel >= 0;
    return !isStore || target >= MENU_1 ? MIXED_KEYS + (key - DEVICE_KEYS) % 2
           : channel <= lastPage()      ? int{STORE_KEY}
                                        : -1;
}

// --- what moves it ---------------------------------------------------------------------------------------------------

// Key 3 takes the place of the mask bus when it comes into use, and the other way round.
void CAUXGroup::layersChanged(Arg me, Arg, Arg)
{
    const int place = static_cast<int>(me) - CD_ME1, now = target();
    if (place < 0 || place >= 3)
        return;
    const int mask = MASK_ME1 + place, key3 = KEY_3 + 2 * place;
    const bool isInUse = isKeyerInUse({static_cast<u8>(me), KEYER_3});
    if (isInUse && now == mask)
        choose(key3, 0, toSource);
    else if (!isInUse && Range(key3, key3 + 1).has(now))
        choose(mask, 0, toSource);
}

bool SetMenuDelegation(TCmdDestObj object)
{
    CAUXGroup* const section = CAUXGroup::GetInstance();
    return hasSoftKeys(object) && section != nullptr &&
           section->SetDelegation(TDelegation{object, CAUXGroup::MENU}.onLevel(section->GetBusRowLevel(DISPLAY_ROW)));
}

// --- for the shell ---------------------------------------------------------------------------------------------------

bool CAUXGroup::OnShowState()
{
    const int now = LEVELS * target() + GetBusRowLevel(DISPLAY_ROW);
    io::printf("CAUXGroup\n%sDel = 0x%-2.2x\nVideo inputs :\n", STARS, now);
    for (int delegation = 0; delegation < LEVELS * TARGETS; ++delegation) {
        const TVideoInputNumber source = sourceOf(busAt(delegation / LEVELS));
        io::printf("  del=0x%-2.2x inp=0x%-2.2x", delegation, source.input);
        if (source.isExtended())
            io::printf(" cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x", source.me, source.source, source.signal);
        io::printf("\n");
    }
    io::printf("%s", STARS);
    return true;
}

static bool SetAuxDelegationTest(int delegation)
{
    constexpr int LEVELS = CAUXGroup::LEVELS;
    const ModelLock model;
    CAUXGroup* const section = CAUXGroup::GetInstance();
    return section != nullptr && delegation >= 0 && section->choose(delegation / LEVELS, delegation % LEVELS);
}
SHELL_COMMAND(SetAuxDelegationTest);
