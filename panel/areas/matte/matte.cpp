/*
 * Sets the type and colours of one matte at a time, out of a table in which a matte's number is
 * its row. The panel's state holds the number; the row gives the address and the type's keyword,
 * from which the keywords of colours and wash are counted. For each matte, choices can remember
 * what the digipots turn: the first colour, the second, or the shape of the wash. With nothing
 * remembered, edited takes it from the type. Keys change the type, the choice or both, and lamps,
 * names and digipots read them back. followMatteType drops remembered choices, so that the
 * digipots follow the type again.
 */
#include "panel/areas/matte/matte.h"

#include "com/model/color_background.h"
#include "com/model/keyer.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/router.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

// --- the mattes ------------------------------------------------------------------------------------------------------

namespace {

// The keyword of a matte's type. Those of its colours follow, in the same order for fills and borders.
enum TypeKeyword : u8 {
    // Being 0, it also marks a matte without a type keyword. Code that reads or sets a type
    // compares with it first, as no value may be asked under it.
    PLAIN = 0,  // one colour, and no type
    FILL = CColorBackground::ColGenFloat,
    BORDER = CKey::ColBorderFloat
};
// Backgrounds and keyers share the one FILL, so their keywords have to be the same number.
static_assert(u8{FILL} == CKey::ColFillFloat);

// One row of TABLE. Its place is the matte's number, by which the panel's state and choices know
// it, so rows can't be moved freely: a keyer's border has to stand right after its fill for
// GetDelegationFromCdCo, and the first row is the background that has the special wash. The names
// are eight characters long, for two cells.
struct Matte {
    std::string_view name;
    u8 cd, co;
    TypeKeyword type;
};
// clang-format off
constexpr Matte TABLE[] = {
    {" Color 1", CD_COLOR_BACKGROUND, 0x01, FILL}, {" Color 2", CD_COLOR_BACKGROUND, 0x02, FILL},
    {" Color 3", CD_COLOR_BACKGROUND, 0x03, FILL}, {"Color PP", CD_PP, 0x50, FILL}, {"ColorME1", CD_ME1, 0x50, FILL},
    {"ColorME2", CD_ME2, 0x50, FILL}, {"ColorME3", CD_ME3, 0x50, FILL}, {" DSK1 F ", CD_PP, 0x20, FILL},
    {" DSK1 B ", CD_PP, 0x20, BORDER}, {" DSK2 F ", CD_PP, 0x21, FILL}, {" DSK2 B ", CD_PP, 0x21, BORDER},
    {" DSK3 F ", CD_PP, 0x22, FILL}, {" DSK3 B ", CD_PP, 0x22, BORDER}, {" DSK4 F ", CD_PP, 0x23, FILL},
    {" DSK4 B ", CD_PP, 0x23, BORDER}, {" DSK5 F ", CD_PP, 0x24, PLAIN}, {" DSK6 F ", CD_PP, 0x25, PLAIN},
    {" DSK7 F ", CD_PP, 0x26, PLAIN}, {"ME1 K1 F", CD_ME1, 0x20, FILL}, {"ME1 K1 B", CD_ME1, 0x20, BORDER},
    {"ME1 K2 F", CD_ME1, 0x21, FILL}, {"ME1 K2 B", CD_ME1, 0x21, BORDER}, {"ME1 K3 F", CD_ME1, 0x22, FILL},
    {"ME1 K3 B", CD_ME1, 0x22, BORDER}, {"ME1 K4 F", CD_ME1, 0x23, FILL}, {"ME1 K4 B", CD_ME1, 0x23, BORDER},
    {"ME2 K1 F", CD_ME2, 0x20, FILL}, {"ME2 K1 B", CD_ME2, 0x20, BORDER}, {"ME2 K2 F", CD_ME2, 0x21, FILL},
    {"ME2 K2 B", CD_ME2, 0x21, BORDER}, {"ME2 K3 F", CD_ME2, 0x22, FILL}, {"ME2 K3 B", CD_ME2, 0x22, BORDER},
    {"ME2 K4 F", CD_ME2, 0x23, FILL}, {"ME2 K4 B", CD_ME2, 0x23, BORDER}, {"ME3 K1 F", CD_ME3, 0x20, FILL},
    {"ME3 K1 B", CD_ME3, 0x20, BORDER}, {"ME3 K2 F", CD_ME3, 0x21, FILL}, {"ME3 K2 B", CD_ME3, 0x21, BORDER},
    {"ME3 K3 F", CD_ME3, 0x22, FILL}, {"ME3 K3 B", CD_ME3, 0x22, BORDER}, {"ME3 K4 F", CD_ME3, 0x23, FILL},
    {"ME3 K4 B", CD_ME3, 0x23, BORDER}, {" PP W1 B", CD_PP, 0x10, BORDER}, {" PP W2 B", CD_PP, 0x11, BORDER},
    {"ME1 W1 B", CD_ME1, 0x10, BORDER}, {"ME1 W2 B", CD_ME1, 0x11, BORDER}, {"ME2 W1 B", CD_ME2, 0x10, BORDER},
    {"ME2 W2 B", CD_ME2, 0x11, BORDER}, {"ME3 W1 B", CD_ME3, 0x10, BORDER}, {"ME3 W2 B", CD_ME3, 0x11, BORDER},
    {"  MPR1  ", CD_VIDEO_STORE, 0x02, FILL}, {"  MPR2  ", CD_VIDEO_STORE, 0x03, FILL},
};
// clang-format on
static_assert(std::size(TABLE) == CMatteGroup::MATTES);

// The rows that are PLAIN. Before them come three backgrounds, the four mattes of program/preset
// and the M/Es, and fill and border of four keyers: 3 + 4 + 8 = 15. A row added above them moves
// both numbers.
constexpr int FIRST_EXTERNAL = 15, LAST_EXTERNAL = 17;

bool isMatte(int number) { return number >= 0 && number < CMatteGroup::MATTES; }

// A plain matte has no type to ask for and counts as type 0.
int typeOf(const TDelegation& matte) { return matte.keyword != PLAIN ? valueOf(matte.address(), matte.keyword) : 0; }

}  // namespace

// Whether the system is equipped with the matte. Numbers out of range, such as the -1 of a failed
// search, are answered with false, so callers needn't check first.
bool CMatteGroup::HasMatte(int number)
{
    if (!isMatte(number))
        return false;
    const auto& [name, cd, co, type] = TABLE[number];
    const CSystem& system = *CSystem::GetInstance();
    // Backgrounds and stores have to be dealt with before the comparison with FIRST_KEYER, because
    // their low addresses would pass there as wipes. The backgrounds count from 1 and their
    // options from 0.
    if (cd == CD_COLOR_BACKGROUND)
        return system.GetSysOptionColbgd(static_cast<u8>(co - 1));
    if (cd == CD_VIDEO_STORE)
        return system.GetSOVecIdx(HardwareOptions::MNTG_PROC) != 0;
    if (co == CColorBackground::OF_ME)
        return system.GetSysOptionColbgdME(cd);
    // What is left below the keyers are the wipes, and their borders are there in any system.
    if (co < FIRST_KEYER)
        return true;
    // A border needs the full keyer, while a fill may be there without it.
    return type == BORDER ? system.GetSysOptionKeyFullblown(cd, static_cast<u8>(co - FIRST_KEYER))
                          : hasFillMatte({cd, co});
}

int CMatteGroup::GetNextPrevMatte(int matte, int step)
{
    // Adding MATTES keeps the remainder from going negative: a step of -1 from 0 gives (0 - 1 +
    // 52) % 52 = 51.
    const auto next = [step](int from) { return (from + step + MATTES) % MATTES; };
    int found = next(matte);
    // After a full round the search is back at its start and returns that number, even if no other
    // matte is there.
    while (found != matte && !HasMatte(found))
        found = next(found);
    return found;
}

// --- what it works on ------------------------------------------------------------------------------------------------

int CMatteGroup::GetDelegation(int) const { return panelState().chosen.matteDelegation; }

TDelegation CMatteGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    // The empty object is what callers get for a number out of range; its keyword has to be
    // compared with PLAIN before use.
    if (!isMatte(delegation))
        return {};
    const Matte& matte = TABLE[delegation];
    return {matte.cd, matte.co, matte.type};
}

// A keyer has two. The keyword tells whether one of its border is meant.
int CMatteGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    // Finds the first row with the address, which for a keyer with two mattes is the fill.
    const auto found =
        std::ranges::find_if(TABLE, [&](const Matte& any) { return any.cd == object.cd && any.co == object.co; });
    if (found == std::end(TABLE))
        return -1;
    // The range of keyers keeps wipes out of this: they have a border only, and the row found is
    // already the right one.
    const bool isBorder = Range(FIRST_KEYER, LAST_KEYER).has(object.co) &&
                          Range(CKey::ColBorderLimit, CKey::ColBorder2Illegal).has(object.keyword);
    // The second keyer of the first M/E is found at row 20, its fill; with a keyword of the border
    // it becomes 21.
    return static_cast<int>(found - TABLE) + isBorder;
}

bool CMatteGroup::SetDelegation(const TDelegation& to)
{
    // An unknown address gives -1, which HasMatte refuses along with mattes the system lacks, so
    // only a valid row is stored.
    const int matte = GetDelegationFromCdCo(to);
    if (!IsGroupEnabled() || !HasMatte(matte))
        return false;
    panelState().chosen.matteDelegation = static_cast<u8>(matte);
    return true;
}

// What the digipots turn for this matte. A remembered choice goes before the type, so in a wash
// the digipots can be on a colour as well as on the shape.
CMatteGroup::Edited CMatteGroup::edited(int matte) const
{
    // Indexed by the type's value: type 3 without a choice gives COLOUR_2. Types beyond the end
    // count as the first colour.
    constexpr Edited BY_TYPE[] = {COLOUR_1, WASH_SHAPE, WASH_SHAPE, COLOUR_2};
    if (!isMatte(matte))
        return COLOUR_1;
    const int type = typeOf(GetCdCoFromDelegation(matte, 0));
    return choices[matte].value_or(type < std::ssize(BY_TYPE) ? BY_TYPE[type] : COLOUR_1);
}

// An empty value forgets the choice, and edited goes by the type again. Numbers out of range are
// ignored.
void CMatteGroup::edit(int matte, std::optional<Edited> what)
{
    if (isMatte(matte))
        choices[matte] = what;
}

// Forgets the choices for an object. With keyword 0 both the fill and the border of a keyer are
// meant, otherwise only the matte whose type has that keyword.
void followMatteType(TCmdDestObj object, u8 keyword)
{
    // The cast also gives null if another kind of section answers at this address, and then there
    // are no choices to forget.
    auto* const section =
        dynamic_cast<CMatteGroup*>(panelRouter().GetGroupFromLogAddr(electronics::addressOf(electronics::MATTE, 0)));
    if (section == nullptr)
        return;
    // The loop doesn't stop at the first match, because a keyer can have two rows.
    for (int matte = 0; matte < CMatteGroup::MATTES; ++matte)
        if (TABLE[matte].cd == object.cd && TABLE[matte].co == object.co &&
            (keyword == 0 || TABLE[matte].type == keyword))
            section->edit(matte, {});
}

// --- keys ------------------------------------------------------------------------------------------------------------

using Section = CMatteGroup;

static void CmdFunc_ArrowUpDown(Section& section, const Touch& touch)
{
    // The new number makes the round through its address, and the type's keyword in it is what
    // tells a border from the fill there. The step, 1 or -1, is the row's argument.
    const int now = panelState().chosen.matteDelegation;
    section.SetDelegation(section.GetCdCoFromDelegation(Section::GetNextPrevMatte(now, touch.argument), 0));
}

static void showMatte(const Touch&) { CAutoDelegation::SetMatteSidepanelDelegation(); }

// With both arrows held, the second colour's key opens a menu for engineers, if the panel has it.
static Press openExtraMenu(const Touch& touch)
{
    // A single bit of the DIL switch, tested on its own, so the other switches don't matter.
    constexpr int HAS_EXTRA_MENU = 0x400;
    // Without the arrows, or on the first colour's key, this only decides whether the key works: a
    // plain matte has no type to change, so the press ends here and chooseColour isn't reached
    // with an empty keyword.
    if (touch.argument != Section::COLOUR_2 || !MagicButtonsPressed(MAGIC_ARROWS))
        return touch.object.keyword != PLAIN ? goesOn : isTaken;
    if (CExtraGroup* const keypad = CExtraGroup::GetInstance(0);
        keypad != nullptr && (CControlpanelHardware::ReadDilSwitch() & HAS_EXTRA_MENU) != 0)
        keypad->ShowExtraMenu(!keypad->isTextMenuOpen());
    // Taken even if no menu could be opened, so that the matte doesn't change while the arrows are
    // held.
    return isTaken;
}

// A flat matte takes the colour. A wash has both: the key chooses what the digipots turn.
static void chooseColour(Section& section, const Touch& touch)
{
    const auto colour = static_cast<Section::Edited>(touch.argument);
    // Each colour key has its own flat type, so which colour a flat matte shows is part of the
    // type.
    const int type = typeOf(touch.object),
              flat = colour == Section::COLOUR_1 ? Section::FLAT : Section::FLAT_IN_COLOUR_2;
    // In a wash the type stays as it is. Pressing the key of the colour already chosen goes back
    // to the shape: with COLOUR_1 edited, the first key gives WASH_SHAPE, and pressed again
    // COLOUR_1.
    if (type == Section::WASH || type == Section::SPECIAL_WASH) {
        section.edit(touch.delegation, section.edited(touch.delegation) == colour ? Section::WASH_SHAPE : colour);
    } else if (type != flat) {
        // From flat in the first colour, the second key moves the digipots to COLOUR_2 and sends
        // FLAT_IN_COLOUR_2. If the matte is already flat in the key's colour, nothing is sent.
        section.edit(touch.delegation, colour);
        send(set(touch.object.keyword, flat).to(touch.object.address()), 1);
    }
}

static Command CmdFunc_Flat(const Section& section, const Place& place)
{
    // A wash becomes flat in the colour being edited. If its shape was edited, the first colour is
    // taken, and editColour moves the digipots to the same one.
    const bool isSecond = section.edited(place.delegation) == Section::COLOUR_2;
    return place.object.keyword != PLAIN
               ? set(place.object.keyword, isSecond ? Section::FLAT_IN_COLOUR_2 : Section::FLAT)
               : Command{};
}

static void editColour(Section& section, const Touch& touch)
{
    // A flat matte has no shape to turn, so only that choice is replaced; a chosen colour stays.
    if (section.edited(touch.delegation) == Section::WASH_SHAPE)
        section.edit(touch.delegation, Section::COLOUR_1);
}

// The special one is for the first background and the borders of wipes.
static Command CmdFunc_Wash(const Place& place)
{
    const TDelegation& matte = place.object;
    // typeName asks this command as well, so the special key has no name where this leaves it
    // empty.
    const bool hasSpecial = place.delegation == 0 || isTransitionWipe(matte.co);
    return matte.keyword != PLAIN && (place.argument == Section::WASH || hasSpecial)
               ? set(matte.keyword, place.argument)
               : Command{};
}

static void editWash(Section& section, const Touch& touch) { section.edit(touch.delegation, Section::WASH_SHAPE); }

// Only flips the flag. SetDelegation doesn't look at it, so the arrows still change the matte
// while the lock is on.
static void CmdFunc_LockDeleg(const Touch&)
{
    u8& isLocked = panelState().chosen.matteDelegationLocked;
    isLocked = isLocked == 0;
}

static void CmdFunc_Unused(Section& section, const Touch& touch)
{
    io::printf("CMatteGroup : unused button 0x%-4.4x pressed.\n", section.address(touch.number));
}

// --- lamps -----------------------------------------------------------------------------------------------------------

static bool isFlatIn(Section::Edited colour, const TDelegation& matte)
{
    return typeOf(matte) == (colour == Section::COLOUR_1 ? Section::FLAT : Section::FLAT_IN_COLOUR_2);
}

// A colour's lamp is lit if the matte is flat in it or the digipots turn it. In a wash whose shape
// is edited both colours stay dark.
static bool isColour(const Section& section, const Place& place)
{
    const auto colour = static_cast<Section::Edited>(place.argument);
    return isFlatIn(colour, place.object) || section.edited(place.delegation) == colour;
}

static bool isFlat(const Place& place)
{
    return isFlatIn(Section::COLOUR_1, place.object) || isFlatIn(Section::COLOUR_2, place.object);
}

static bool isType(const Place& place) { return typeOf(place.object) == place.argument; }

// Of the colour that is chosen, or else of both.
static bool isIllegal(const Section& section, const Place& place)
{
    // Counted from the type's keyword, so the same distances serve fills and borders. This needs
    // their keywords to stay in the same order.
    constexpr int FIRST_FLAG = CKey::ColFill1Illegal - CKey::ColFillFloat, SECOND_FLAG = FIRST_FLAG + 4;
    const auto isSet = [&](int flag) {
        return place.object.keyword != PLAIN &&
               valueOf(place.object.address(), static_cast<u8>(place.object.keyword + flag)) == 1;
    };
    // isColour takes the colour from the argument, so it is asked with two copies that differ only
    // there.
    Place first = place, second = place;
    first.argument = Section::COLOUR_1;
    second.argument = Section::COLOUR_2;
    if (isColour(section, first))
        return isSet(FIRST_FLAG);
    // With the second colour chosen only its own flag counts. With neither chosen, as when a
    // wash's shape is edited, either flag lights the lamp.
    return isSet(SECOND_FLAG) || (!isColour(section, second) && isSet(FIRST_FLAG));
}

static bool isLocked(const Place&) { return panelState().chosen.matteDelegationLocked != 0; }

// A plain matte has one colour, and few have the special wash.
static const char* typeName(const Place& place)
{
    // Indexed by the key's distance from FIRST_COLOUR, so the five keys have to stay next to each
    // other in this order.
    constexpr const char* NAMES[] = {"COLOUR 1", "COLOUR 2", "FLAT", "WASH", "SPEC WASH"};
    const bool isThere =
        place.number == Section::SPECIAL_KEY ? bool(CmdFunc_Wash(place)) : place.object.keyword != PLAIN;
    return isThere ? NAMES[place.number - Section::FIRST_COLOUR] : "";
}

Rows CMatteGroup::keys() const
{
    // The last value of a row is its argument: the step of an arrow, the colour of a colour key,
    // the type of a wash key. ILLEGAL is a lamp without a function for its key.
    static constexpr auto all = rows<CMatteGroup>({
        {UP, "UP", calls<CmdFunc_ArrowUpDown>, delegates<showMatte>, 1},
        {DOWN, "DOWN", calls<CmdFunc_ArrowUpDown>, delegates<showMatte>, -1},
        {FIRST_COLOUR, names<typeName>, first<openExtraMenu>, calls<chooseColour>, delegates<showMatte>, lit<isColour>,
         COLOUR_1},
        {SECOND_COLOUR, names<typeName>, first<openExtraMenu>, calls<chooseColour>, delegates<showMatte>, lit<isColour>,
         COLOUR_2},
        {FLAT_KEY, names<typeName>, sends<CmdFunc_Flat>, calls<editColour>, lit<isFlat>},
        {WASH_KEY, names<typeName>, sends<CmdFunc_Wash>, calls<editWash>, lit<isType>, WASH},
        {SPECIAL_KEY, names<typeName>, sends<CmdFunc_Wash>, calls<editWash>, lit<isType>, SPECIAL_WASH},
        {ILLEGAL, lit<isIllegal>},
        {LOCK, "LOCK", calls<CmdFunc_LockDeleg>, lit<isLocked>},
        {{0x11, 0x13}, calls<CmdFunc_Unused>},
    });
    return all;
}

// --- digipots and displays -------------------------------------------------------------------------------------------

static Command turnColour(const Section& section, const Place& place)
{
    // Distances from the type's keyword to the first of three keywords in a row, in the order of
    // Edited. For a border with COLOUR_2 edited, the middle digipot gets BORDER, plus the distance
    // to the second hue, plus 1.
    constexpr int FIRST_KEYWORDS[] = {CKey::ColFill1Hue - CKey::ColFillFloat, CKey::ColFill2Hue - CKey::ColFillFloat,
                                      CKey::ColFillSoft - CKey::ColFillFloat};
    if (!isMatte(place.delegation))
        return {};
    // A plain matte does have a colour, but its keyword is 0, so the distances are counted from
    // FILL instead.
    const int type = place.object.keyword != PLAIN ? place.object.keyword : u8{FILL};
    return increment(static_cast<u8>(type + FIRST_KEYWORDS[section.edited(place.delegation)] + place.index));
}

// A soft key of the aux section that is held has the first one for itself.
static Press turnSoftKeys(const Touch& touch)
{
    // The order matters: SendMenuAnalogValue passes the value on, so it may be called only for the
    // first digipot and not for a satellite's. If it takes the value, the matte's colour isn't
    // turned.
    return touch.index == 0 && !touch.isSatellite && SendMenuAnalogValue(touch.value) ? isTaken : goesOn;
}

// Goes by the same choice as turnColour, so the names change together with what the digipots do.
static const char* digipotName(const Section& section, const Place& place)
{
    constexpr const char *COLOUR[] = {"HUE", "CHR", "LUM"}, *WASH[] = {"SOFT", "POS", "ANGLE"};
    return (section.edited(place.delegation) == Section::WASH_SHAPE ? WASH : COLOUR)[place.index];
}

Rows CMatteGroup::digipots() const
{
    static constexpr auto all =
        rows<CMatteGroup>({{{0x00, 0x02}, names<digipotName>, first<turnSoftKeys>, sends<turnColour>}});
    return all;
}

// Without a full fourth keyer the downstream keyers outside are numbered from there.
static Cell halfOfName(const Place& place)
{
    if (!isMatte(place.delegation))
        return BLANK;
    // Only the name is taken from another row; the matte worked on stays the same.
    int named = place.delegation;
    if (Range(FIRST_EXTERNAL, LAST_EXTERNAL).has(named) && !CSystem::GetInstance()->GetSysOptionKeyFullblown(CD_PP, 3))
        named -= named == FIRST_EXTERNAL ? 2 : 1;
    return cellAt(TABLE[named].name, place.index);
}

Rows CMatteGroup::displays() const
{
    static constexpr auto all = rows<CMatteGroup>({{{0x00, 0x01}, shows<halfOfName>}});
    return all;
}

// Prints the state of the chosen matte to the console. It changes nothing, and a plain matte or a
// number out of range shows 0 for the flags and the type.
bool CMatteGroup::OnShowState()
{
    const int now = GetDelegation(0);
    const TDelegation matte = GetCdCoFromDelegation(now, 0);
    const auto flag = [&](int offset) {
        return matte.keyword != PLAIN ? valueOf(matte.address(), static_cast<u8>(matte.keyword + offset)) : 0;
    };
    // The offsets 7 and 11 are those of the two illegal flags and lie four apart, as in isIllegal;
    // they are counted from the type's keyword.
    io::printf("CMatteGroup\n%sDelegation=%d (0x%-2.2x)\nDigipotDel=%d\nIllegal1=%d\nIllegal2=%d\nFloating=%d\n%s",
               STARS, now, now, edited(now), flag(7), flag(11), typeOf(matte), STARS);
    return true;
}
