// What stands around the keys: the lamps below those that choose what changes next, and the displays.

#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/model/mainframe.h"
#include "com/model/wipe.h"
#include "panel/areas/on_air.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "platform/kernel/printed.h"

#include <algorithm>

using Section = CTransiGroup;

static constexpr Range transitionKeys = Section::TRANSITION_KEYS, memoryKeys{Section::APP_MEMORY, Section::ME_MEMORY};

static const CMemo* memoryOf(const Place& place) { return CDataBase::GetInstance()->GetEntry(place.object.address()); }

static int functionAt(const Section& section, u8 Section::Position::*part, int number)
{
    const auto found = std::ranges::find(Section::positions(), number, part);
    return found != Section::positions().end() ? section.functionOf(*found) : int{Section::NONE};
}
static int componentAt(const Section& section, u8 Section::Position::*part, int number)
{
    return section.componentOf(functionAt(section, part, number));
}

// --- lamps -----------------------------------------------------------------------------------------------------------

static Lamp isOnAir(const Section& section, const Place& place)
{
    const int component = componentAt(section, &Section::Position::onLamp, place.number);
    return Lamp(component > VC_BGND && onAirSource(section.GetMyCD(), component).hasVideo);
}

// Components whose effects are combined have the loop lamps for themselves.
static Lamp loops(const Section& section, const Place& place)
{
    const TTransi& state = section.state();
    const int function = functionAt(section, &Section::Position::loopLamp, place.number),
              component = section.componentOf(function);
    const bool isCombined = std::ranges::any_of(state.FxComponenten, [](u8 each) { return each != 0; });
    const bool isLooped = state.loopedComp == component || state.loopedComp == section.ownComponentOf(function);
    return Lamp(component != 0 && (isCombined ? state.FxComponenten[component] != 0 : isLooped));
}

static Lamp isLayered(const Section& section, const Place&) { return Lamp(section.state().layered != 0); }

static Lamp moves(const Section& section, const Place& place)
{
    bool isDown = false;
    if (place.delegation == Section::TRANSITION_KEYS) {
        isDown = valueOf({section.GetMyCD(), CTransi::INSTANCE}, CTransi::FaderDirection) != 0;
    } else if (const CMemo* const memory = memoryOf(place); memory != nullptr) {
        isDown = memory->record<TMemoState>().tBarDirection != 0;
    }
    return Lamp(isDown == (place.argument != 0));
}

Rows CTransiGroup::lamps() const
{
    static constexpr auto all = rows<CTransiGroup>({
        {{0x11, 0x15}, transitionKeys, lit<isOnAir>},
        {0x21, transitionKeys, lit<isOnAir>},
        {{0x16, 0x1A}, transitionKeys, lit<loops>},
        {0x1B, transitionKeys, lit<isLayered>},
        {0x1F, lit<moves>, 1},
        {0x20, lit<moves>, 0},
    });
    return all;
}

// --- displays --------------------------------------------------------------------------------------------------------

static constexpr const char* TYPES[] = {"--- ", "MIX ", "ADD ", "WP1 ", "WP2 ", "DVE "};

static const char* textOfType(const TTransi& state, int component)
{
    static constexpr const char* POLYMIX_WIPES[] = {"MW1 ", "MW2 "};
    const int type = state.type[component];
    const bool isWipe = type == T_WIPE_1 || type == T_WIPE_2, isKeyer = component >= VC_KEY_1;
    if (type > T_DVE)
        return "    ";
    if (!isWipe || (mainframeKind() & NORVEX_MF) == 0)
        return TYPES[type];
    const bool isPolymix = state.enablePolymix != 0;
    if (isKeyer && type == T_WIPE_2 && isPolymix)
        return "KWP ";
    switch (state.colorPatternSource) {
    case 5:
        return "UT1 ";
    case 6:
        return "UT2 ";
    case FIRST_WIPE:
    case FIRST_WIPE + 1:
        return isPolymix && mainframeKind() == NORVEX_HD ? POLYMIX_WIPES[state.colorPatternSource - FIRST_WIPE]
                                                         : TYPES[T_WIPE_1 + state.colorPatternSource - FIRST_WIPE];
    default:
        return isPolymix && mainframeKind() == NORVEX_HD ? POLYMIX_WIPES[type - T_WIPE_1] : TYPES[type];
    }
}

// When no key stands for the preset background, its DVE shows above the other background's key.
static Cell typeText(const Section& section, const Place& place)
{
    const TTransi& state = section.state();
    int component = componentAt(section, &Section::Position::display, place.number);
    const bool hasPresetKey = std::ranges::any_of(
        Section::positions(), [&](const Section::Position& each) { return section.functionOf(each) == Section::TBB; });
    if (component == VC_BGND && !hasPresetKey && state.type[VC_BGND_PST] == T_DVE)
        component = VC_BGND_PST;
    if (component == 0 || component > VC_KEY_4)
        return BLANK;
    // A keyer that is a background in layered mode is named as one.
    const int function = functionAt(section, &Section::Position::display, place.number);
    const bool isLayer = component >= VC_KEY_1 && Range(Section::TBB, Section::TBA).has(function);
    return cellOf(isLayer && state.type[component] <= T_DVE ? TYPES[state.type[component]]
                                                            : textOfType(state, component));
}

static Cell timeText(const Section& section, const Place& place)
{
    if (place.delegation == Section::TRANSITION_KEYS) {
        const TTransi& state = section.state();
        return cellOf(state.countdown[0] > 0 ? state.countdown[0] : state.autoTime[0]);
    }
    const CMemo* const memory = memoryOf(place);
    if (memory == nullptr)
        return BLANK;
    const TMemoState& state = memory->record<TMemoState>();
    return cellOf(state.operationMode == CMemo::AUTO ? state.countdown : state.autoTime);
}

// "Limit : 49.9 %" over four displays.
static Cell limitText(const Section& section, const Place& place)
{
    const TTransi& state = section.state();
    if (state.limitOn == 0)
        return BLANK;
    const int tenths = state.limit * 1000 / VC_AMOUNT_MAX;
    return cellAt(printed("Limit : %2d.%d %%", tenths / 10, tenths % 10), place.argument);
}

static Cell memoryTitle(const Section& section, const Place& place)
{
    static constexpr std::string_view TITLES[] = {"APP 0-E X T R A ", "M/E - E X T R A "};
    const int first = section.row == 0 && panelKeys().variant == electronics::Variant::vq70 ? 1 : 0;
    return cellAt(TITLES[place.delegation - 1], place.number - first);
}

Rows CTransiGroup::displays() const
{
    static constexpr auto all = rows<CTransiGroup>({
        {{0x00, 0x04}, transitionKeys, shows<typeText>},
        {0x06, transitionKeys, shows<typeText>},
        {{0x00, 0x04}, memoryKeys, shows<memoryTitle>},
        {0x05, shows<timeText>},
        {0x24, transitionKeys, shows<limitText>, 0},
        {0x34, transitionKeys, shows<limitText>, 1},
        {0x26, transitionKeys, shows<limitText>, 2},
        {0x36, transitionKeys, shows<limitText>, 3},
    });
    return all;
}
