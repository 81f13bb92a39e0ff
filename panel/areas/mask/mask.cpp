/*
 * Keeps one mask number in the panel's state and turns it into the address of a keyer, on which
 * the keys, lamps, digipots and names below work. The arrows step the number past masks that
 * aren't there. The other keys send a command and, but for the reset, then bring the side panel to
 * the mask; some bring the positioner, an aux bus or the wipe section along too. What a digipot
 * turns, and whether it has a name, depends on the mask's type, read through typeOf at each call.
 * The keyers outside count as boxes there, whatever type is stored.
 */
#include "panel/areas/mask/mask.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/model/keyer.h"
#include "com/model/mask_bus.h"
#include "com/model/mask_store.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/lamps.h"
#include "panel/state/panel_state.h"

using Section = CMaskGroup;

namespace {

// A mask's own addresses run parallel to those of the keyers: 0x80 belongs to FIRST_KEYER, 0x86 to
// the seventh keyer from there.
constexpr u8 FIRST_MASK = 0x80, LAST_MASK = 0x86;

// The stored type isn't read for the externals, so everything that asks here treats them as boxes.
int typeOf(const Place& mask)
{
    return Section::externals.has(mask.delegation) ? int{CKey::MASK_BOX} : valueAt(mask, CKey::MaskType);
}

}  // namespace

// --- what it works on ------------------------------------------------------------------------------------------------

int CMaskGroup::GetDelegation(int) const { return panelState().chosen.maskDelegation; }

// Four of each M/E, and then those of program/preset with the ones outside.
TDelegation CMaskGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    // Three M/Es with four masks each come first, 3 * 4 = 12, so program/preset starts at 12 and
    // has the remaining seven.
    constexpr int OF_PP = 12;
    if (delegation < 0 || delegation >= MASKS)
        return {};
    // Mask 6 is the second M/E's third keyer: 6 / 4 = 1 and 6 % 4 = 2. Mask 16 is the fifth of
    // program/preset: 16 - 12 = 4.
    const bool isOfPP = delegation >= OF_PP;
    return {static_cast<u8>(isOfPP ? int{CD_PP} : CD_ME1 + delegation / 4),
            static_cast<u8>(FIRST_KEYER + (isOfPP ? delegation - OF_PP : delegation % 4))};
}

int CMaskGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    // Both kinds of address are brought to the keyer's before the search: 0x82 becomes FIRST_KEYER
    // + 2, and a keyer's own stays as it is.
    const bool isMask = Range(FIRST_MASK, LAST_MASK).has(object.co);
    const TCmdDestObj keyer{object.cd, static_cast<u8>(isMask ? object.co - FIRST_MASK + FIRST_KEYER : object.co)};
    // Searching with GetCdCoFromDelegation keeps the two directions in step, as the layout is
    // written down only there. The M/E it is given doesn't matter, since the mask number already
    // implies it.
    for (int mask = 0; mask < MASKS; ++mask)
        if (GetCdCoFromDelegation(mask, 0).address() == keyer)
            return mask;
    // Also the answer for a fifth keyer of an M/E, as only program/preset has more than four.
    return -1;
}

bool CMaskGroup::SetDelegation(const TDelegation& to)
{
    // The number has to be checked before it is stored: -1 as a u8 would be 255, which is no mask.
    const int mask = GetDelegationFromCdCo(to);
    if (mask < 0 || !IsGroupEnabled())
        return false;
    panelState().chosen.maskDelegation = static_cast<u8>(mask);
    return true;
}

// The keyer section that belongs to the M/E has to be on.
bool CMaskGroup::HasMask(int mask) const
{
    // A number out of range gives an empty object here. That does no harm, because the range is
    // checked before the keyer is asked for.
    const TCmdDestObj keyer = GetCdCoFromDelegation(mask, 0).address();
    return mask >= 0 && mask < MASKS && panelState().IsGroupEnabled(keyer.cd << 4 | electronics::KEYER) &&
           hasMask(keyer);
}

// --- what follows a key ----------------------------------------------------------------------------------------------

static void showMenu(const Touch& touch)  // argument: its column
{
    // The column is the last number of the key's row in keys(); a row without one leaves it to the
    // default.
    CAutoDelegation::DelegateToSidepanel(touch.object.address(), SidePanelMenu::MASK, touch.argument);
}

static void movePositioner(const Touch& touch)
{
    CAutoDelegation::DelegateToPositioner({touch.object.cd, touch.object.co, CKey::MaskPosH});
}

// Program/preset gets only the menu; on an M/E the aux bus also goes to the input of that M/E's
// mask bus.
static void followBus(const Touch& touch)
{
    showMenu(touch);
    if (touch.object.cd != CD_PP)
        CAutoDelegation().DelegateToAuxBus(
            TDelegation{touch.object.cd, CMaskBus::INSTANCE, CMaskBus::Input}.onLevel(CAutoDelegation::HUNT));
}

static void followPreview(const Touch& touch)
{
    showMenu(touch);
    // Only a box is moved by the positioner from here; for other types it stays with what it had.
    if (typeOf(touch) == CKey::MASK_BOX)
        movePositioner(touch);
}

static void followBox(const Touch& touch)
{
    // The last one followed is the third mask of program/preset, 12 + 2 = 14. From 15 on the key
    // shows the menu and leaves the positioner alone.
    constexpr int LAST_MOVED = 14;
    showMenu(touch);
    if (touch.delegation <= LAST_MOVED)
        movePositioner(touch);
}

static void followStore(const Touch& touch)
{
    // The positioner moves the store of the whole M/E, not the mask, and only if the first or
    // second keyer was touched and the paint mode is this one.
    constexpr int SHIFTS = 3;
    const auto [cd, co] = touch.object.address();
    CAutoDelegation::DelegateToSidepanel({cd, co}, SidePanelMenu::MASK_STORE);
    if (co < FIRST_KEYER + 2 && valueOf({cd, CMaskStore::INSTANCE}, CMaskStore::PaintMode) == SHIFTS)
        CAutoDelegation::DelegateToPositioner({cd, CMaskStore::INSTANCE, CMaskStore::PositionH});
}

static void followPattern(const Touch& touch)
{
    showMenu(touch);
    // The row's argument serves twice: as the menu's column and, less MASK_PATTERN_1, as the
    // number of the wipe. Changing a column in keys() would therefore also change which wipe is
    // chosen.
    const int pattern = touch.argument - CKey::MASK_PATTERN_1;
    CAutoDelegation().DelegateToWipe({touch.object.cd, static_cast<u8>(FIRST_WIPE + pattern)});
}

// --- keys ------------------------------------------------------------------------------------------------------------

// The first mask is taken as it is.
static void CmdFunc_ArrowUP(Section& section, const Touch&)
{
    // From the last mask, 18, the search starts at 19 and ends at once, which gives 0. As 0 isn't
    // tested, the search ends even if no mask is there.
    int mask = panelState().chosen.maskDelegation + 1;
    while (mask < Section::MASKS && !section.HasMask(mask))
        ++mask;
    panelState().chosen.maskDelegation = static_cast<u8>(mask < Section::MASKS ? mask : 0);
}

static void CmdFunc_ArrowDOWN(Section& section, const Touch&)
{
    const int now = panelState().chosen.maskDelegation;
    // Mask 0, or a stored number out of range, continues from the top: 19 - 1 = 18. Going down,
    // the search stops at 0 without testing it, as the other arrow does.
    int mask = (now > 0 && now < Section::MASKS ? now : int{Section::MASKS}) - 1;
    while (mask > 0 && !section.HasMask(mask))
        --mask;
    panelState().chosen.maskDelegation = static_cast<u8>(mask);
}

static void followMask(Section& section, const Touch& touch)
{
    // The arrow has already changed the number, so the object is taken anew from the state and the
    // touch is copied with it.
    Touch now = touch;
    now.object = section.GetCdCoFromDelegation(panelState().chosen.maskDelegation, 0);
    CAutoDelegation().AutoDelegation({now.object.cd, static_cast<u8>(now.object.co - FIRST_KEYER + FIRST_MASK)});
    showMenu(now);
}

// The M/E's third keyer has the bus, unless it isn't in use.
static Command CmdFunc_Bus(const Place& place)
{
    // The command stays empty if the M/E has no transition entry or its mask bus isn't active, and
    // the type is then left as it was.
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({place.object.cd, CTransi::INSTANCE});
    return transition != nullptr && transition->MaskBusActive() ? set(CKey::MaskType, CKey::MASK_BUS) : Command{};
}

static void flash(Section& section, const Touch& touch) { panelLamps().Flash(section.address(touch.number)); }

Rows CMaskGroup::keys() const
{
    // The keys 0x02 and 0x05 have two rows each: for the externals they set the value to 1, for
    // the others they toggle it. The number at the end of a row is its argument, which the
    // functions that follow the key use as the menu's column.
    static constexpr auto all = rows<CMaskGroup>({
        {0x00, "UP", calls<CmdFunc_ArrowUP>, delegates<followMask>},
        {0x01, "DOWN", calls<CmdFunc_ArrowDOWN>, delegates<followMask>},
        {0x02, externals, "FORCE FGD", set(CKey::MaskForcedFgd, 1), delegates<showMenu>},
        {0x02, "FORCE FGD", toggle(CKey::MaskForcedFgd), delegates<showMenu>},
        {0x03, "INV", toggle(CKey::MaskInvert), delegates<showMenu>},
        {0x04, "BUS", sends<CmdFunc_Bus>, delegates<followBus>, 1},
        {0x05, externals, "PVW", set(CKey::MaskPreview, 1), delegates<followPreview>},
        {0x05, "PVW", toggle(CKey::MaskPreview), delegates<followPreview>},
        {0x06, "BOX", set(CKey::MaskType, CKey::MASK_BOX), delegates<followBox>, 4},
        {0x07, "STORE", set(CKey::MaskType, CKey::MASK_STORE), delegates<followStore>},
        {0x08, "PATT 1", set(CKey::MaskType, CKey::MASK_PATTERN_1), delegates<followPattern>, 2},
        {0x09, "PATT 2", set(CKey::MaskType, CKey::MASK_PATTERN_2), delegates<followPattern>, 3},
        {0x0A, "RESET", event(CKey::MaskBoxReset), calls<flash>},
    });
    return all;
}

static bool isType(const Place& place) { return typeOf(place) == place.argument; }

Rows CMaskGroup::lamps() const
{
    // Both lamps go through typeOf, so BOX is lit for an external although its stored type isn't
    // read.
    static constexpr auto all = rows<CMaskGroup>({
        {0x04, lit<isType>, CKey::MASK_BUS},
        {0x06, lit<isType>, CKey::MASK_BOX},
    });
    return all;
}

// --- digipots and displays -------------------------------------------------------------------------------------------

// The edges of a box, the size of a pattern, or clip and gain of the mask bus.
static Command turnMask(const Place& place)
{
    // The names are in the order of the digipots' indices, and EDGES and the names in digipotName
    // have to keep to it.
    enum Digipot { TOP, LEFT, RIGHT, BOTTOM };
    constexpr u8 EDGES[] = {CKey::MaskTop, CKey::MaskLeft, CKey::MaskRight, CKey::MaskBottom};
    const u8 me = place.object.cd;
    const int type = typeOf(place);
    if (type == CKey::MASK_BOX)
        return increment(EDGES[place.index]);
    // Gain and clip belong to the M/E's mask bus, not to the keyer, hence the other address. The
    // two digipots between them turn nothing.
    if (type == CKey::MASK_BUS && (place.index == TOP || place.index == BOTTOM))
        return increment(place.index == TOP ? CMaskBus::Gain : CMaskBus::Clip).to({me, CMaskBus::INSTANCE});
    // This relies on the two patterns and the store lying side by side among the types. For them
    // only the second digipot works.
    if (place.index != LEFT || type < CKey::MASK_PATTERN_1 || type > CKey::MASK_STORE)
        return {};
    // A store takes its size from the pattern it is made from: source 1 turns the second wipe, as
    // PATTERN_2 does. A source above 1 is no wipe here and gives an empty command.
    const int pattern = type == CKey::MASK_STORE ? valueOf({me, CMaskStore::INSTANCE}, CMaskStore::StoreSource)
                                                 : type - CKey::MASK_PATTERN_1;
    return pattern <= 1 ? increment(CWipe::Size).to({me, static_cast<u8>(FIRST_WIPE + pattern)}) : Command{};
}

static const char* digipotName(const Place& place)
{
    constexpr const char *EDGES[] = {"TOP", "LEFT", "RIGHT", "BOTTOM"}, *OF_BUS[] = {"GAIN", "", "", "CLIP"};
    // Asking turnMask itself keeps the names true: a digipot that would turn nothing has none.
    // What is left below is a box, an outer digipot of the bus, or a size.
    if (!turnMask(place))
        return "";
    const int type = typeOf(place);
    return type == CKey::MASK_BOX ? EDGES[place.index] : type == CKey::MASK_BUS ? OF_BUS[place.index] : "SIZE";
}

Rows CMaskGroup::digipots() const
{
    static constexpr auto all = rows<CMaskGroup>({{{0x00, 0x03}, names<digipotName>, sends<turnMask>}});
    return all;
}

// Without a full fourth keyer the downstream keyers outside are numbered from there.
static Cell halfOfName(const Place& place)
{
    // In the order of the mask numbers. Each name is shown in two cells, and place.index tells
    // which part is wanted.
    constexpr std::string_view NAMES[Section::MASKS] = {"ME1 MSK1", "ME1 MSK2", "ME1 MSK3", "ME1 MSK4", "ME2 MSK1",
                                                        "ME2 MSK2", "ME2 MSK3", "ME2 MSK4", "ME3 MSK1", "ME3 MSK2",
                                                        "ME3 MSK3", "ME3 MSK4", " PP MSK1", " PP MSK2", " PP MSK3",
                                                        " PP MSK4", " PP MSK5", " PP MSK6", "PP MSK7"};
    if (place.delegation < 0 || place.delegation >= Section::MASKS)
        return BLANK;
    // Only the name is shifted, not the mask: without the full fourth keyer, mask 16 is shown as
    // MSK4, 16 - 1 = 15, and mask 18 as MSK6.
    const bool isOneLower =
        Section::externals.has(place.delegation) && !CSystem::GetInstance()->GetSysOptionKeyFullblown(CD_PP, 3);
    return cellAt(NAMES[place.delegation - isOneLower], place.index);
}

Rows CMaskGroup::displays() const
{
    static constexpr auto all = rows<CMaskGroup>({{{0x00, 0x01}, shows<halfOfName>}});
    return all;
}
