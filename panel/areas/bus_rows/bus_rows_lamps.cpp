#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/devices/router.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "panel/state/assignment.h"

static constexpr int LEVELS = CXBarGroup::LEVELS, KEYS = CXBarGroup::KEYS;
static constexpr u8 NO_INPUT = TAssignTable::NO_INPUT;

// --- lamps ---------------------------------------------------------------------------------------------------------

// The other level on which a key of this place has the source; LEVELS: none.
static int otherLevelOf(const CXBarGroup::Bus& bus, const Place& key, u8 source)
{
    int level = 0;
    while (level < LEVELS && (level == key.delegation % LEVELS || bus.GetInput(level, key.index) != source))
        ++level;
    return level;
}

// A key is lit on each level on which it has the source of its bus. When the source lies on another level, the key may
// glint for it; and where shift keys always let go to the first level, it is lit there as well.
Lamp sourceLamp(const CXBarGroup& section, const Place& key)
{
    if (CXBarGroup::noSources.has(key.delegation))
        return Dark;
    const EBusRow row = CXBarGroup::rowOf(key.number);
    const CXBarGroup::Bus bus = section.busOf(row, key.delegation);
    const u8 source = bus.GetCurrentInput();
    const int level = key.delegation % LEVELS;
    if (const int shift = CXBarGroup::shiftOf(key.index); shift != 0)
        return Lamp(shift == section.GetBusRowLevel(row) ||
                    (CXBarGroup::isTouchMode() && bus.levelOf(source, 0) == shift));
    if (source == NO_INPUT || isSpecialInput(source))
        return Dark;
    if (bus.GetInput(level, key.index) == source)
        return Lit;
    const int other = key.index < KEYS ? otherLevelOf(bus, key, source) : LEVELS;
    if (other == LEVELS)
        return Dark;
    if (level == 0 && CXBarGroup::isTouchMode() && bus.levelOf(source, 0) == other)
        return Lit;
    return panelState().personal->hiddenSourceBlinking != 0 ? Glint : Dark;
}

bool isLevel(const CXBarGroup& section, const Place& place)
{
    return section.GetBusRowLevel(DISPLAY_ROW) == place.argument;
}

bool isFunctionOn(const CXBarGroup& section, const Place& place)
{
    return section.isOn(section.functionOf(place.argument));
}

Rows CXBarGroup::lamps() const
{
    static constexpr auto all = rows<CXBarGroup>({
        {{0x00, 0x1F}, memories, lit<registerLamp>},
        {{0x40, 0x5F}, memories, lit<registerLamp>},
        {{0x00, 0x22}, lit<sourceLamp>},
        {{0x40, 0x62}, lit<sourceLamp>},
        {{0x80, 0xA2}, lit<sourceLamp>},
        {{0xC0, 0xE2}, lit<sourceLamp>},
        {0xEA, lit<isLevel>, 1},
        {0xEB, lit<isLevel>, 2},
        {0xEE, lit<isFunctionOn>, 29},
        {0xE8, lit<isFunctionOn>, 30},
    });
    return all;
}

// --- names ---------------------------------------------------------------------------------------------------------

// A router names its inputs itself.
Cell nameOf(const CXBarGroup::Bus& bus, u8 input)
{
    if (bus.assignment == 0 && !isSpecialInput(input)) {
        const CExtAuxBusName* const names = CDataBase::GetInstance()->GetEntry(CExtAuxBusName::ADDRESS);
        return names != nullptr
                   ? cellOf(names->GetInputName(bus.object.co - FIRST_ROUTER_BUS, input - 1), Letters::upper)
                   : BLANK;
    }
    return cellOf(CAssign::GetInputName(input), bus.isSecondSource() ? Letters::lower : Letters::upper);
}

Cell keyName(const CXBarGroup& section, const Place& place)
{
    if (CXBarGroup::noSources.has(place.delegation))
        return BLANK;
    const CXBarGroup::Bus bus = section.busOf(static_cast<EBusRow>(place.argument), place.delegation);
    return nameOf(bus, bus.GetInput(place));
}

Cell sourceOnKey(const CXBarGroup& section, const Place& place)
{
    const CXBarGroup::Bus bus = section.busOf(CXBarGroup::rowOf(place.number), place.delegation);
    return nameOf(bus, bus.GetInput(place));
}

// Where each row has shift keys of its own, these move only the names above the keys, if there are any.
std::string levelName(const CXBarGroup&, const Place& place)
{
    const std::string level = place.argument == 1 ? "2ND" : "3RD";
    if (panelState().personal->shiftButtonsPerBusRow == 0)
        return level;
    return panelKeys().has.names ? "SHOW " + level : "";
}

const char* extraName(const CXBarGroup& section, const Place& place)
{
    switch (section.functionOf(place.argument)) {
    case key_functions::MEM:
        return panelState().environment->xbarMemoEnabled[section.row] != 0 ? "MEMO" : "";
    case key_functions::K34:
        return section.row != 0 ? "KEY 3/4" : "";
    case key_functions::KPR:
        return "PST ROWS";
    case key_functions::KPP:
        return "PGM/PST ROWS";
    default:
        return "";
    }
}

std::string rowName(const CXBarGroup& section, const Place& place)
{
    const EBusRow row = CXBarGroup::rowOf(place.number);
    const CXBarGroup::Bus bus = section.busOf(row, place.delegation);
    const bool isMemory = CXBarGroup::memories.has(place.delegation);
    if (isMemory && row >= KEY_ROW_1)
        return "";
    if (bus.isKeyer() && !isMemory)
        return nameOfKeyer(bus.object, section.GetMyCD());
    const bool isProgram = (row == PROGRAM_ROW || row == KEY_ROW_1) != panelState().IsPstAbovePgm(section.row);
    return std::string(isMemory ? "MEMO " : "") +
           ((isMemory ? isProgram : bus.kw == CCrossbar::SetProgram) ? "PGM" : "PST");
}

Rows CXBarGroup::lines() const
{
    static constexpr auto all = rows<CXBarGroup>({
        {0x00, names<rowName>},
        {0x40, names<rowName>},
        {0x80, names<rowName>},
        {0xC0, names<rowName>},
    });
    return all;
}

// Which layer lies where: A and B the backgrounds, 1 and 2 the keys, the first one on top.
static Cell layerOrder(u8 me)
{
    constexpr char LAYERS[] = {'A', 'B', '1', '2'};
    Cell text{'*', '*', '*', '*'};
    const CTransi* const transition = CDataBase::GetInstance()->GetEntry({me, CTransi::INSTANCE});
    if (transition != nullptr)
        for (std::size_t layer = 0; layer < text.size(); ++layer)
            if (const u8 place = transition->record<TTransi>().layerPriority[layer]; place < text.size())
                text[place] = LAYERS[layer];
    return text;
}

// The oldest panels have one name, that of the program bus.
Cell sourceName(const CXBarGroup& section, const Place& place)
{
    const bool isOldPanel = panelKeys().variant == electronics::Variant::vq70, isFirst = place.argument == PROGRAM_ROW;
    const u8 me = section.GetMyCD();
    if ((isOldPanel && !isFirst) || CXBarGroup::noSources.has(place.delegation))
        return BLANK;
    if (isFirst && CXBarGroup::sources.has(place.delegation) && CControlpanelState::IsLayered(me))
        return layerOrder(me);
    const bool isProgramBelow = isOldPanel && panelState().IsPstAbovePgm(section.row);
    const CXBarGroup::Bus bus =
        section.busOf(isProgramBelow ? PRESET_ROW : static_cast<EBusRow>(place.argument), place.delegation);
    return nameOf(bus, bus.GetCurrentInput());
}

Cell meName(const CXBarGroup& section, const Place&)
{
    constexpr std::string_view NAMES[] = {" PP ", "ME-1", "ME-2", "ME-3", "ME-h"};
    const u8 me = section.GetMyCD();
    return me < std::size(NAMES) ? cellOf(NAMES[me]) : BLANK;
}

Cell memoryTitle(const Place&) { return {'M', 'e', 'm', 'o'}; }

Rows CXBarGroup::displays() const
{
    static constexpr auto all = rows<CXBarGroup>({
        {0xA0, memories, shows<memoryTitle>},
        {0xA4, shows<meName>},
        {{0x00, 0x1F}, memories, shows<registerName>},
        {{0x00, 0x1F}, shows<keyName>, KEY_ROW_1},
        {0xA0, shows<sourceName>, PROGRAM_ROW},
        {0xA5, shows<sourceName>, PRESET_ROW},
        {0xA2, shows<sourceName>, KEY_ROW_1},
        {0xA3, shows<sourceName>, KEY_ROW_2},
    });
    return all;
}
