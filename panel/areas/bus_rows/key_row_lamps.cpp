// What the lamps and displays of a program/preset section show.

#include "com/core/inputs.h"
#include "com/model/keyer.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/equipment.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/model.h"
#include "panel/memory/macros.h"
#include "panel/state/assignment.h"

static constexpr int MACRO_KEY = CXBarPPGroup::MACRO_KEY;

static bool serves(const CXBarPPGroup& section, int number)
{
    return panelState().maKE(section.row).isOn != 0 && section.GetMaKEMemoAuxDelegation() == number;
}

// --- lamps ---------------------------------------------------------------------------------------------------------

// Beside registers.
static bool isOutput(const CXBarPPGroup& section, const Place& place)
{
    const CXBarGroup::Bus bus = section.busOf(CXBarGroup::rowOf(place.number), place.delegation);
    return bus.GetInput(place) == bus.GetCurrentInput();
}

static Lamp keySourceLamp(const CXBarPPGroup& section, const Place& place)
{
    const int shift = CXBarGroup::shiftOf(place.index);
    return shift != 0 && shift == section.latchedShift() ? Slow : sourceLamp(section, place);
}

static bool isShiftOn(const CXBarPPGroup& section, const Place& place)
{
    const int shift = CXBarGroup::shiftOf(place.index);
    return shift != 0 && shift == section.GetBusRowLevel(KEY_ROW_1);
}

// The last one that was played, or, while the operator asks for it, all that there are.
static Lamp macroLamp(const CXBarPPGroup& section, const Place& place)
{
    const int macro = CXBarPPGroup::macroOf(place);
    if (CXBarGroup::shiftOf(place.index) != 0)
        return Lamp(isShiftOn(section, place));
    if (macro < 0)
        return Dark;
    const CMaKEMemo& macros = *CMaKEMemo::GetInstance();
    return section.showsMacros() ? Lamp(macros.GetMacroSize(macro) != 0) : macros.lampOf(macro);
}

static bool isKeyLevel(const CXBarPPGroup& section, const Place& place)
{
    return section.GetBusRowLevel(KEY_DISPLAY_ROW) == place.argument;
}

static Lamp recordingLamp() { return CMaKEMemo::GetInstance()->IsRecordOn() ? Slow : Dark; }

static Lamp macroModeLamp(const CXBarPPGroup& section, const Place&)
{
    const Lamp recording = recordingLamp();
    return recording != Dark ? recording : Lamp(panelState().maKE(section.row).isOn != 0);
}

static Lamp macrosServedLamp(const CXBarPPGroup& section, const Place&)
{
    const Lamp recording = recordingLamp();
    if (!serves(section, Destination::MACROS))
        return Dark;
    return recording != Dark ? recording : Lit;
}

static bool isKeyerServed(const CXBarPPGroup& section, const Place& place)
{
    const TDelegation served = section.GetCdCoFromDelegation(section.GetKeyDelegation(), section.GetMyCD());
    return served.address() == TCmdDestObj{section.GetMyKeyCD(), static_cast<u8>(FIRST_KEYER + place.index)};
}

static bool isChoice(const CXBarPPGroup& section, const Place& place)
{
    return serves(section, section.choiceOf(place.argument + place.index));
}

static bool isSecondPage(const CXBarPPGroup& section, const Place&) { return section.GetKeyDelLevel() == 1; }

Rows CXBarPPGroup::lamps() const
{
    // clang-format off
    static constexpr auto all = rows<CXBarPPGroup>({
        {{0x00, 0x1F}, memories, lit<registerLamp>},
        {{0x40, 0x5F}, memories, lit<registerLamp>},
        {{0x00, 0x22}, memories, lit<isOutput>},
        {{0x40, 0x62}, memories, lit<isOutput>},
        {{0x00, 0x22}, lit<sourceLamp>},
        {{0x40, 0x62}, lit<sourceLamp>},
        {{0x80, 0xA2}, macros, lit<macroLamp>},
        {{0x80, 0xA2}, pauses, lit<isShiftOn>},
        {{0x80, 0xA2}, lit<keySourceLamp>},
        {0xEA, lit<isLevel>, 1},
        {0xEB, lit<isLevel>, 2},
        {0xEC, lit<isKeyLevel>, 1},
        {0xED, lit<isKeyLevel>, 2},
        {MACRO_KEY, lit<macroModeLamp>},
        {0xEF, lit<isFunctionOn>, 29},

        {{0xB0, 0xB3}, lit<isKeyerServed>},
        {0xB4, lit<isChoice>, Destination::UTILITY_1},
        {{0xB5, 0xB9}, lit<isChoice>, Destination::AUX_1},
        {{0xA8, 0xAC}, lit<isChoice>, Destination::AUX_1 + 5},
        {{0x70, 0x78}, lit<isChoice>, Destination::AUX_1 + 10},
        {{0xBA, 0xBB}, lit<isChoice>, Destination::RECORDER_1},
        {{0xAD, 0xAE}, lit<isChoice>, Destination::RECORDER_1 + 2},
        {0xBE, lit<macrosServedLamp>},
        {0xBF, lit<isSecondPage>},
    });
    // clang-format on
    return all;
}

// --- names above the keys ------------------------------------------------------------------------------------------

static constexpr std::string_view EDIT_NAMES[] = {"REC ", "INSP", "DEL "};

static Cell editName(int place)
{
    const int function = place - CXBarPPGroup::macroPageSize();
    return function < std::ssize(EDIT_NAMES) ? cellOf(EDIT_NAMES[function]) : BLANK;
}

Cell shiftName(int shift)
{
    return cellOf(CAssign::GetInputName(shift == 1 ? TO_SECOND_LEVEL : TO_THIRD_LEVEL), Letters::upper);
}

Cell macroName(const Place& place)
{
    const int key = CXBarPPGroup::placeOfKey(place.index), macro = CXBarPPGroup::macroOf(place);
    if (key < 0)
        return BLANK;
    if (macro < 0)
        return editName(key);
    if (const int shift = CXBarGroup::shiftOf(place.index); shift != 0)
        return shiftName(shift);
    return cellOf(CMaKEMemo::GetInstance()->GetMaKEMemoName(macro));
}

Cell pauseLength(const Place& place)
{
    const int key = CXBarPPGroup::placeOfKey(place.index), tenths = key + 1;
    if (key < 0)
        return BLANK;
    return key < CXBarPPGroup::macroPageSize()
               ? Cell{static_cast<char>('0' + tenths / 10), '.', static_cast<char>('0' + tenths % 10), 's'}
               : editName(key);
}

// --- what the key row serves ---------------------------------------------------------------------------------------

// The keyers of the program/preset M/E are counted as downstream keyers. Without a fourth one its place is the border.
static Cell keyerName(TCmdDestObj keyer)
{
    const int number = keyer.co - FIRST_KEYER;
    const bool hasKey4 = hasKeyer4(CD_PP);
    const auto digit = [](int value) { return static_cast<char>('0' + value); };
    if (keyer.cd != CD_PP)
        return number > 3 ? BLANK : Cell{'M', keyer.cd == CD_HALF_ME ? 'h' : digit(keyer.cd), 'K', digit(number + 1)};
    if (number == 3 && !hasKey4)
        return {'B', 'D', 'G', 'B'};
    return {'D', 'S', 'K', digit(number + (number > 3 && !hasKey4 ? 0 : 1))};
}

static Cell useName(const CXBarPPGroup& section, const Place&)
{
    using Section = CXBarPPGroup;
    const int delegation = section.GetKeyDelegation();
    if (section.asksForDestination() && section.IsButtonPressed(MACRO_KEY))
        return cellOf("AUX?");
    if (Section::pauses.has(delegation))
        return cellOf("PAUS");
    if (Section::macros.has(delegation) && section.IsMacroEditButtonPressed(Section::RECORD))
        return cellOf("REC ");
    if (Section::macros.has(delegation) && section.IsMacroEditButtonPressed(Section::DELETE))
        return cellOf("DEL ");
    if (Section::keyers.has(delegation))
        return keyerName(section.GetCdCoFromDelegation(delegation, section.GetMyCD()).address());
    return cellOf(destinationOf(section.GetMaKEMemoAuxDelegation()).name.data());
}

static Cell keySourceName(const CXBarPPGroup& section, const Place& place)
{
    const CXBarGroup::Bus bus = section.busOf(KEY_ROW_1, place.delegation);
    return nameOf(bus, bus.GetCurrentInput());
}

Rows CXBarPPGroup::displays() const
{
    static constexpr auto all = rows<CXBarPPGroup>({
        {0xA0, memories, shows<memoryTitle>},
        {{0x00, 0x1F}, memories, shows<registerName>},
        {{0x00, 0x1F}, shows<keyName>, KEY_ROW_1},
        {0xA0, shows<sourceName>, PROGRAM_ROW},
        {0xA5, shows<sourceName>, PRESET_ROW},
        {0xA4, shows<meName>},
        {0xA1, shows<useName>},
        {{0x80, 0x9F}, macros, shows<macroName>},
        {{0x80, 0x9F}, pauses, shows<pauseLength>},
        {{0x80, 0x9F}, shows<keyName>, KEY_ROW_1},
        {0xA2, macros},
        {0xA2, pauses},
        {0xA2, shows<keySourceName>},
    });
    return all;
}

Rows CXBarPPGroup::lines() const
{
    static constexpr auto all = rows<CXBarPPGroup>({
        {0x00, names<rowName>},
        {0x40, names<rowName>},
        {0x80, names<useName>},
        {0xB0, "KEY FOR"},
    });
    return all;
}
