#include "panel/areas/dsk_transition/dsk_transition.h"

#include "com/core/database.h"
#include "com/devices/external_keyer.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/on_air.h"
#include "panel/areas/panel_rows.h"
#include "panel/hardware/displays.h"
#include "panel/state/assignment.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

static constexpr int SLOTS = 8, COLUMNS = 4;

// --- what keys stand for -------------------------------------------------------------------------------------------

static bool hasFunctionBanks()
{
    return panelState().environment->ppDskTransDelMode == CDskTransiGroup::DSK_DEL_FUNCTION_BANKS;
}

// The bank that sets keyers up is there only while the shift key is held: the keys that cut are soon needed again.
int CDskTransiGroup::GetDelegation(int key) const
{
    if (key == SHIFT)
        return 0;
    return hasFunctionBanks() ? int{IsButtonPressed(SHIFT)} : panelState().chosen.keyPPDSKLevel & 1;
}

TDelegation CDskTransiGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    return TDelegation{me, CTransi::INSTANCE}.onLevel(delegation);
}

int CDskTransiGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    return object.co == CTransi::INSTANCE && object.level < 2 ? object.level : -1;
}

bool CDskTransiGroup::SetDelegation(const TDelegation& to)
{
    const int delegation = GetDelegationFromCdCo(to);
    traceFrom(1, "CDskTransiGroup::SetTransitionDelegation : del=%d\n", delegation);
    if (delegation < 0 || !IsGroupEnabled())
        return false;
    panelState().chosen.keyPPDSKLevel = static_cast<u8>(delegation);
    return true;
}

// The second bank holds the other four keyers. Or all eight can be cut and faded at once, with the upper keys for the
// last four, and the second bank sets them up.
CDskTransiGroup::Use CDskTransiGroup::useOf(const Place& key)
{
    const auto function = static_cast<Function>(key.argument);
    const int column = key.number >= 0x20 ? 3 : key.number % 3;
    if (!hasFunctionBanks())
        return {function, column + COLUMNS * key.delegation};
    const bool isUpper = function == COUPLING || function == DURATION,
               isTimed = function == DURATION || function == AUTO;
    const Function first = isTimed ? AUTO : CUT, second = isTimed ? DURATION : COUPLING;
    return {key.delegation == 0 ? first : second, column + (isUpper ? COLUMNS : 0)};
}

// --- the keyers ----------------------------------------------------------------------------------------------------

namespace {

struct Slot {
    u8 me = 0, component = 0xFF;  // of the M/E's transition
    const CTransi* transition = nullptr;

    explicit operator bool() const { return component < VID_COMP_COUNT && transition != nullptr; }
    const TTransi& state() const { return transition->record<TTransi>(); }
};

Slot slotOf(u8 shownMe, int number)
{
    const auto target = panelState().GetKeyTarget(0, shownMe, number);
    return {target.cd, target.ci, CDataBase::GetInstance()->GetEntry({target.cd, CTransi::INSTANCE})};
}
Slot slotOf(const CDskTransiGroup& section, int number) { return slotOf(section.GetMyCD(), number); }

bool isCoupled(int slot) { return (panelState().chosen.keyPPCoupledDsks >> slot & 1) != 0; }

// The keypad counts the durations that it types.
bool isDurationTyped(const Slot& slot)
{
    return slot && panelState().chosen.transDuration[0] == CExtraGroup::durationOf(slot.me, slot.component);
}

}  // namespace

// --- keys ----------------------------------------------------------------------------------------------------------

// Durations are entered on the keypad of the first row.
static Press setUp(CDskTransiGroup& section, const Touch& touch)
{
    const auto [function, number] = CDskTransiGroup::useOf(touch);
    CExtraGroup& keypad = *CExtraGroup::GetInstance(0);
    if (function == CDskTransiGroup::COUPLING)
        panelState().chosen.keyPPCoupledDsks ^= static_cast<u8>(1 << number);
    if (const Slot slot = slotOf(section, number); slot && function == CDskTransiGroup::DURATION)
        keypad.SetTransDur(CExtraGroup::durationOf(slot.me, slot.component));
    else if (slot && function == CDskTransiGroup::AUTO && keypad.mode() == CExtraGroup::DURATION)
        keypad.SetTransDur(CExtraGroup::NO_DURATION);
    return function == CDskTransiGroup::CUT || function == CDskTransiGroup::AUTO ? goesOn : isTaken;
}

static Command start(CDskTransiGroup::Function function, const Slot& slot)
{
    const u8 kw = function == CDskTransiGroup::CUT ? CTransi::Cut : CTransi::StartAuto;
    return slot ? event(kw, slot.component).to({slot.me, CTransi::INSTANCE}) : Command{};
}

static Command startOne(const CDskTransiGroup& section, const Place& place)
{
    const auto [function, slot] = CDskTransiGroup::useOf(place);
    return start(function, slotOf(section, slot));
}

static void startCoupled(CDskTransiGroup& section, const Touch& touch)
{
    const auto [function, pressed] = CDskTransiGroup::useOf(touch);
    for (int slot = 0; slot < SLOTS; ++slot)
        if (slot != pressed && isCoupled(slot) && isCoupled(pressed))
            send(start(function, slotOf(section, slot)), 1);
}

static void CmdFunc_2ndDSK(CDskTransiGroup&, const Touch&)
{
    u8& level = panelState().chosen.keyPPDSKLevel;
    if (!hasFunctionBanks())
        level = level == 0;
}

static bool isSecond(const CDskTransiGroup& section, const Place&) { return section.GetDelegation(0) == 1; }

static bool isInUse(const CDskTransiGroup& section, const Place& place)
{
    const auto [function, number] = CDskTransiGroup::useOf(place);
    const Slot slot = slotOf(section, number);
    switch (function) {
    case CDskTransiGroup::COUPLING:
        return isCoupled(number);
    case CDskTransiGroup::DURATION:
        return isDurationTyped(slot);
    default:
        return slot && hasKeyerVideo(slot.me, slot.component);
    }
}

static bool isSlotCoupled(const Place& place) { return isCoupled(place.argument); }

static std::string useName(const CDskTransiGroup& section, const Place& place)
{
    constexpr const char* FUNCTIONS_OF_KEYS[] = {"CPL ", "DUR ", "CUT ", "AUTO "};
    const auto [function, number] = CDskTransiGroup::useOf(place);
    const Slot slot = slotOf(section, number);
    if (!slot && function == CDskTransiGroup::COUPLING)
        return "CPL " + std::to_string(number + 1);
    return slot ? FUNCTIONS_OF_KEYS[function] + nameOfKeyer(keyerOf(slot.me, slot.component), section.GetMyCD()) : "";
}

static const char* shiftName(const Place&) { return hasFunctionBanks() ? "SET UP" : "2ND"; }

Rows CDskTransiGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CDskTransiGroup>({
        {{0x00, 0x02}, names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, COUPLING},
        {0x20,         names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, COUPLING},
        {{0x03, 0x05}, names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, DURATION},
        {0x21,         names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, DURATION},
        {{0x18, 0x1A}, names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, CUT},
        {0x28,         names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, CUT},
        {{0x1B, 0x1D}, names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, AUTO},
        {0x29,         names<useName>, first<setUp>, sends<startOne>, calls<startCoupled>, lit<isInUse>, AUTO},
        {SHIFT, names<shiftName>, calls<CmdFunc_2ndDSK>, lit<isSecond>},
        {{0x2C, 0x2F}},  // for macros
    });
    // clang-format on
    return all;
}

Rows CDskTransiGroup::lamps() const
{
    static constexpr auto all = rows<CDskTransiGroup>({
        {0x06, lit<isSlotCoupled>, 0},
        {0x09, lit<isSlotCoupled>, 1},
        {0x0C, lit<isSlotCoupled>, 2},
        {0x22, lit<isSlotCoupled>, 3},
        {0x0F, lit<isSlotCoupled>, 4},
        {0x12, lit<isSlotCoupled>, 5},
        {0x15, lit<isSlotCoupled>, 6},
        {0x25, lit<isSlotCoupled>, 7},
    });
    return all;
}

// --- displays ------------------------------------------------------------------------------------------------------

// While the split key of the first keyer section is held, the keyer that the section works on shows its key signal.
static bool isSplit(const Slot& slot)
{
    const int keyer = keyerOfSection(0);  // those of program/preset come first
    return isSplitKeyHeld(0) && slot.me == CD_PP && keyer < KEYERS_OF_ME &&
           keyerOf(slot.me, slot.component).co == FIRST_KEYER + keyer;
}

// What the keyer cuts with, where that isn't its fill.
static Cell nameOf(const auto& keyer, bool isSplit)
{
    constexpr std::string_view SIGNALS[] = {"pat1", "pat2", "mask"};
    constexpr int LAST_WITH_SOURCE = 3;
    const int signal = keyer.keyMode - LAST_WITH_SOURCE - 1;
    if (signal >= std::ssize(SIGNALS))
        return cellOf("****");
    if (keyer.fillMatte == 0 && !isSplit)
        return cellOf(CAssign::GetInputName(keyer.fillSource.input), Letters::upper);
    return signal >= 0 ? cellOf(SIGNALS[signal]) : cellOf(CAssign::GetInputName(keyer.keySource.input), Letters::lower);
}

static Cell nameOf(const Slot& slot)
{
    const PDataBaseEntry object = CDataBase::GetInstance()->GetEntry(keyerOf(slot.me, slot.component));
    if (slot.component <= VC_KEY_4) {
        const CKey* const keyer = object;
        return keyer != nullptr ? nameOf(keyer->record<TKey>(), isSplit(slot)) : BLANK;
    }
    const CExternKey* const external = object;
    return external != nullptr ? nameOf(external->record<TExternKey>(), isSplit(slot)) : BLANK;
}

// The source, unless something is timed: how long it still takes, or how long it shall take.
static Cell slotText(const CDskTransiGroup& section, const Place& place)
{
    const Slot first = slotOf(section, place.index), second = slotOf(section, place.index + COLUMNS);
    const bool setsUp = hasFunctionBanks() && place.delegation == 1;
    if (setsUp) {
        for (const Slot& slot : {first, second})
            if (isDurationTyped(slot))
                return cellOf(slot.state().autoTime[slot.component]);
        return section.GetMyCD() == CD_PP && second ? nameOf(second) : BLANK;
    }
    const Slot& slot = place.delegation == 0 ? first : second;
    if (!slot)
        return BLANK;
    if (const int left = slot.state().countdown[slot.component]; left > 0)
        return cellOf(left);
    return isDurationTyped(slot) && !hasFunctionBanks() ? cellOf(slot.state().autoTime[slot.component]) : nameOf(slot);
}

Rows CDskTransiGroup::displays() const
{
    static constexpr auto all = rows<CDskTransiGroup>({{{0x00, 0x03}, shows<slotText>}});
    return all;
}

bool CDskTransiGroup::OnShowState()
{
    io::printf("CDskTransiGroup\n%smyIDX=0x%-2.2x\nmyCD =0x%-2.2x\n%s", STARS, row, GetMyCD(), STARS);
    return true;
}
