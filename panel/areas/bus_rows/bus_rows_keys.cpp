#include "com/core/database.h"
#include "com/memory/memory.h"
#include "com/model/keyer.h"
#include "com/settings/application_settings.h"
#include "panel/areas/bus_rows/bus_rows.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/model.h"
#include "panel/state/assignment.h"

// --- sources -------------------------------------------------------------------------------------------------------

// While the menu assigns inputs, it is told of the key: its place among those of the panel, counted from 1 over all
// levels. Those for M/Es have no input to assign.
static bool assignInput(const CXBarGroup& section, const Touch& touch)
{
    const TPanelStatic& now = panelState().now;
    if (now.inputAssignmentActive == 0 || CXBarGroup::memories.has(touch.delegation))
        return false;
    if (touch.index >= CXBarGroup::KEYS)
        return true;
    constexpr TCmdDestObj ASSIGNMENT = CAssign::ADDRESS;
    const int keys = panelKeys().sources, level = touch.delegation % CXBarGroup::LEVELS;
    constexpr u8 ALL_BUSES = 0xFF;
    const u8 bus = CAssign::AssignToBus(section.busOf(CXBarGroup::rowOf(touch.number), touch.delegation).assignment);
    if (bus == ALL_BUSES)
        return true;  // no bus of the switcher: a router has inputs of its own
    send(set(CAssign::InputAssign, bus, (level + 1) * keys + touch.index + 1 - CXBarGroup::KEYS,
             now.inputAssignmentCurrentInput)
             .to(ASSIGNMENT)
             .by(TO_SELF),
         1);
    return true;
}

void splitKeyer(const CXBarGroup::Bus& bus)
{
    if (bus.isKeyer() && bus.kw == CKey::KeySource)
        send(set(CKey::CoupledMode, 0).to(bus.object), 1);
}

Press takeSourceKey(CXBarGroup& section, const Touch& touch)
{
    const EBusRow row = CXBarGroup::rowOf(touch.number);
    section.endKeyMemory(row);
    const bool isShift = section.BusLevelChanged(touch);
    if (touch.value == 0)
        return goesOn;
    if (isShift || assignInput(section, touch))
        return isTaken;
    const CXBarGroup::Bus bus = section.busOf(row, touch.delegation);
    if (bus.GetInput(touch) != TAssignTable::NO_INPUT)
        splitKeyer(bus);
    return goesOn;
}

static Press takeKeyOfKeyer(CXBarGroup& section, const Touch& touch)
{
    if (touch.value != 0 && touch.index >= CXBarGroup::KEYS)
        section.traceFrom(1, "CXBarGroup::CmdFunc_KeyInME() : key=%d\n",
                          section.busOf(CXBarGroup::rowOf(touch.number), touch.delegation).object.co - FIRST_KEYER);
    return takeSourceKey(section, touch);
}

Command CmdFunc_Select(const CXBarGroup& section, const Place& place)
{
    const EBusRow row = CXBarGroup::rowOf(place.number);
    const CXBarGroup::Bus bus = section.busOf(row, place.delegation);
    const u8 input = bus.GetInput(place);
    if (input == TAssignTable::NO_INPUT || bus.assignment == CAssign::NO_BUS)
        return {};
    if (!bus.isKeyer())
        return set(bus.kw, input).to(bus.object).withPress();
    // What is selected already is pressed for the keyer's memory.
    const bool isSelected =
        bus.kw == CKey::FillSource && place.index < CXBarGroup::KEYS && bus.GetCurrentInput() == input;
    return set(bus.kw, input, 1).to(bus.object).by(isSelected ? TO_MACRO : TO_MAINFRAME_AND_MACRO);
}

// --- a keyer's memory ----------------------------------------------------------------------------------------------

void holdSource(CXBarGroup& section, const Touch& touch)
{
    const CXBarGroup::Bus bus = section.busOf(CXBarGroup::rowOf(touch.number), touch.delegation);
    if (touch.value != 0 && bus.isKeyer() && bus.kw == CKey::FillSource && touch.index < CXBarGroup::KEYS &&
        bus.GetInput(touch) == bus.GetCurrentInput())
        section.beginKeyMemory(touch, bus.object, bus.GetCurrentInput());
}

namespace {

// What a section of each kind tells of it while it is traced.
struct KeyMemoryTraces {
    const char *asks, *begins, *ends;
};
constexpr KeyMemoryTraces OF_ROW{"CXBarGroup : ptr=%p appID=%d keyMemAutoSave=%d\n",
                                 "CXBarGroup: RunBlink() successfull for key %d\n", ""},
    OF_KEY_ROW{OF_ROW.asks, "CXBarPPGroup: RunBlink() successfull\n", "Stop the blink process.\n"},
    OF_AUX{"CAUXGroup : ptr=%p appID=%d keyMemAutoSave=%d\n", "CAUXGroup: RunBlink() successfull for key3\n", ""};

const KeyMemoryTraces& tracesOf(const CXBarGroup& section)
{
    return section.GetGroupID() == electronics::AUX ? OF_AUX : hasKeyRow(section.row) ? OF_KEY_ROW : OF_ROW;
}

}  // namespace

// Unless the mainframe keeps it up to date by itself.
void CXBarGroup::beginKeyMemory(const Touch& touch, TCmdDestObj keyer, u8 source)
{
    constexpr unsigned SECONDS = 2;
    const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(CAppSettings::ADDRESS);
    const bool isKeptAnyway = settings != nullptr && settings->appSet().keyMemoryAutoSave != 0;
    traceFrom(1, tracesOf(*this).asks, settings != nullptr ? static_cast<const void*>(&settings->appSet()) : nullptr,
              CAppSettings::ADDRESS.co, isKeptAnyway);
    if (isKeptAnyway)
        return;
    CTickScheduler::GetInstance()->ScheduleAfter(
        SECONDS * static_cast<unsigned>(sysClkRateGet()), &keyMemoryJobs[rowOf(touch.number) - PROGRAM_ROW],
        {this, &CXBarGroup::saveKeyMemory}, static_cast<Arg>(keyer.word() | unsigned{source} << 16), touch.number,
        touch.isSatellite);
    traceFrom(1, tracesOf(*this).begins, keyer.co - FIRST_KEYER + 1);
}

void CXBarGroup::endKeyMemory(EBusRow bus)
{
    JobHandle& job = keyMemoryJobs[bus - PROGRAM_ROW];
    if (job != 0) {
        traceFrom(1, "%s", tracesOf(*this).ends);
        CTickScheduler::GetInstance()->StopBlink(&job);
    }
    job = 0;
}

// The key may have been let go while it stood for something else, and the keyer may have got another source, which has
// a memory of its own.
void CXBarGroup::saveKeyMemory(Arg keyerAndSource, Arg key, Arg isOfSatellite)
{
    const int number = static_cast<int>(key);
    const TCmdDestObj keyer{static_cast<u8>(keyerAndSource), static_cast<u8>(keyerAndSource >> 8)};
    keyMemoryJobs[rowOf(number) - PROGRAM_ROW] = 0;
    if (!IsGroupEnabled() || (isOfSatellite == 0 && !IsButtonPressed(number)) ||
        static_cast<u8>(valueOf(keyer, CKey::FillSource)) != static_cast<u8>(keyerAndSource >> 16))
        return;
    send(event(CKey::KeyMemorySave).to(keyer).by(TO_MAINFRAME), 1);
    panelState().now.keyMemSaveButton = static_cast<u16>(address(number));
    traceFrom(1, "SendKeyMemCmd : Deleting blink process.\n");
}

void CXBarGroup::confirmKeyMemory()
{
    constexpr Stored<u16> NO_BUTTON = 0xFFFF;
    Stored<u16>& button = panelState().now.keyMemSaveButton;
    CControlpanelHardware::GetInstance()->Beep(200);
    if (button != NO_BUTTON)
        panelLamps().Flash(button);
    button = NO_BUTTON;
}

// --- shift keys and programmable keys ------------------------------------------------------------------------------

void CmdFunc_2nd3rd(CXBarGroup& section, const Touch& touch)
{
    section.shift(DISPLAY_ROW, section.levelsOf(DISPLAY_ROW), touch);
}

int CXBarGroup::functionOf(int programmableKey) const
{
    const int chosen = panelState().environment->upkFunctions[row][programmableKey];
    return chosen != 0 ? chosen : programmableKey == 30 ? key_functions::K34 : key_functions::MEM;
}

void CmdFunc_Extra(CXBarGroup& section, const Touch& touch)
{
    TControlPanel& chosen = panelState().chosen;
    const int row = section.row;
    switch (section.functionOf(touch.argument)) {
    case key_functions::MEM:
        if (section.isMemory()) {
            send(set(CMemo::Operation, CMemo::STOP).to({section.GetMyCD(), CMemo::INSTANCE}), 1);
            chosen.xBarExtra[row] = 0;
        } else if (panelState().environment->xbarMemoEnabled[row] != 0) {
            chosen.xBarExtra[row] = 1;
        }
        break;
    case key_functions::K34:
        if (row != 0)
            chosen.xBarKeyDelegation[row - 1] = chosen.xBarKeyDelegation[row - 1] != 1;
        break;
    case key_functions::KPR:
        section.SetKeyBusPreset(!section.isOn(key_functions::KPR));
        break;
    case key_functions::KPP:
        section.SetKeyBusPresetProgram(!section.isOn(key_functions::KPP));
        break;
    default:
        break;
    }
}

// --- the keys ------------------------------------------------------------------------------------------------------

Rows CXBarGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CXBarGroup>({
        {{0x00, 0x1F}, memories, names<registerName>, first<takeSourceKey>, sends<CmdFunc_RecallSnapshot>, comesBack},
        {{0x40, 0x5F}, memories, names<registerName>, first<takeSourceKey>, sends<CmdFunc_RecallSnapshot>, comesBack},
        {{0x00, 0x22}, noSources},
        {{0x40, 0x62}, noSources},
        {{0x80, 0xA2}, noSources},
        {{0xC0, 0xE2}, noSources},
        {{0x20, 0x22}, keySignals},  // outputs of M/Es have no key signal
        {{0x60, 0x62}, keySignals},
        {{0x00, 0x22}, names<sourceOnKey>, first<takeSourceKey>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followKey>, comesBack},
        {{0x40, 0x62}, names<sourceOnKey>, first<takeSourceKey>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followKey>, comesBack},
        {{0x80, 0xA2}, names<sourceOnKey>, first<takeKeyOfKeyer>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followKey>, comesBack},
        {{0xC0, 0xE2}, names<sourceOnKey>, first<takeKeyOfKeyer>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followKey>, comesBack},
        {0xEA, names<levelName>, calls<CmdFunc_2nd3rd>, onRelease, 1},
        {0xEB, names<levelName>, calls<CmdFunc_2nd3rd>, onRelease, 2},
        {0xEE, names<extraName>, calls<CmdFunc_Extra>, 29},
        {0xE8, names<extraName>, calls<CmdFunc_Extra>, 30},
        {0xE7},
        {0xE9},
        {0xEC},
    });
    // clang-format on
    return all;
}
