#include "panel/areas/machines/machine_control.h"

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "com/devices/external_dve.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/displays.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <optional>

using Section = CMachineControlGroup;

// --- the machines ----------------------------------------------------------------------------------------------------

namespace {

struct MachineRow {
    const char* name;
    TCmdDestObj object;
    std::optional<SidePanelMenu> menu;
    int key = -1;  // that chooses it
};
// clang-format off
using enum SidePanelMenu;
constexpr MachineRow TABLE[] = {
    {"Tape 1",            {CD_RECORDER, 1},      TAPE,   0}, {"Tape 2", {CD_RECORDER, 2}, TAPE, 1},
    {"Tape 3",            {CD_RECORDER, 3},      TAPE,   2}, {"Tape 4", {CD_RECORDER, 4}, TAPE, 3},
    {"DVE 1",             {CD_DVE, 1},           DVE,    6}, {"DVE 2",  {CD_DVE, 2},      DVE,  7},
    {"DVE 3",             {CD_DVE, 1},           DVE},       {"DVE 4",  {CD_DVE, 1},      DVE},  // stored panels may have them
    {"Master Sequa-Memo", CMemo::MASTER,         MEMORY, 4},
    {"Sequa-Memo PP",     {CD_PP, 0x0E},         MEMORY},    {"Sequa-Memo ME1", {CD_ME1, 0x0E},     MEMORY},
    {"Sequa-Memo ME2",    {CD_ME2, 0x0E},        MEMORY},    {"Sequa-Memo ME3", {CD_ME3, 0x0E},     MEMORY},
    {"Sequa-Memo MEh",    {CD_HALF_ME, 0x0E},    MEMORY},    {"NumKeypad",      CMpSidePanel::ADDRESS, {}},
    {"DVX 1",             {CD_DVE, 0x10},        DVE_CHANNEL},    {"DVX 2",    {CD_DVE, 0x11},      DVE_CHANNEL},
    {"DVX 3",             {CD_DVE, 0x12},        DVE_CHANNEL},    {"DVX 4",    {CD_DVE, 0x13},      DVE_CHANNEL},
    {"RamRec 1",          {CD_RECORDER, 0x10},   RAM_RECORDER},   {"RamRec 2", {CD_RECORDER, 0x11}, RAM_RECORDER},
    {"RamRec 3",          {CD_RECORDER, 0x12},   RAM_RECORDER},   {"RamRec 4", {CD_RECORDER, 0x13}, RAM_RECORDER},
    {"RamRec 5",          {CD_RECORDER, 0x14},   RAM_RECORDER},   {"RamRec 6", {CD_RECORDER, 0x15}, RAM_RECORDER},
    {"PP DPM",            {CD_PP, 0xA0},         EFFECT_CHANNEL}, {"ME1 DPM",  {CD_ME1, 0xA0},      EFFECT_CHANNEL},
    {"ME2 DPM",           {CD_ME2, 0xA0},        EFFECT_CHANNEL}, {"ME3 DPM",  {CD_ME3, 0xA0},      EFFECT_CHANNEL},
};
// clang-format on
static_assert(std::size(TABLE) == Section::MACHINES && TABLE[Section::FIRST_CHANNEL].object.co == 0x10);

bool isMachine(int number) { return 0 <= number && number < Section::MACHINES; }
bool isTapeLike(const Place& place) { return place.object.cd == CD_RECORDER; }
bool isEffects(const Place& place) { return place.object.co == CTEMaster::INSTANCE; }
bool isMemory(const Place& place) { return Range(Section::MASTER_MEMORY, Section::LAST_MEMORY).has(place.delegation); }

}  // namespace

int machineNumber(TCmdDestObj machine)
{
    const auto found = std::ranges::find(TABLE, machine, &MachineRow::object);
    return found != std::end(TABLE) ? static_cast<int>(found - TABLE) : -1;
}

const CVqVtrDev* transportOf(TCmdDestObj machine)
{
    const CVideoObject* const object = CDataBase::GetInstance()->GetEntryVideoObject(machine);
    return dynamic_cast<const CVqVtrDev*>(object);
}

const CVqVtrDev* transportFor(const char* step, TCmdDestObj machine)
{
    const CVqVtrDev* const transport = transportOf(machine);
    if (transport == nullptr && CDataBase::GetInstance()->GetEntryVideoObject(machine) == nullptr)
        io::printf("%s : VideoObject cd=0x%-2.2x co=0x%-2.2x not found\n", step, machine.cd, machine.co);
    else if (transport == nullptr)
        io::printf("%s : No vtrdev\n", step);
    return transport;
}

void sendToGang(TCmdDestObj machine, const Command& command, int value)
{
    const int number = machineNumber(machine);
    const bool isGanged = panelState().IsGangMode(number);
    for (int other = 0; other < Section::MACHINES; ++other)
        if (other == number || (isGanged && TABLE[other].object.cd == CD_RECORDER && panelState().IsGangMode(other)))
            send(command.to(TABLE[other].object), value);
}

// --- what it works on ------------------------------------------------------------------------------------------------

static bool mayTypeForSidePanel() { return panelState().now.spKeyboardInMachCtrlGroup != 0; }
static bool typesForSidePanel()
{
    constexpr u8 SELECTED = 2;
    return mayTypeForSidePanel() && panelState().chosen.numPad[0].selected == SELECTED;
}

int CMachineControlGroup::GetDelegation(int) const
{
    return typesForSidePanel() ? int{SIDE_PANEL_KEYS} : panelState().chosen.controlDelegation;
}

TDelegation CMachineControlGroup::GetCdCoFromDelegation(int delegation, u8) const
{
    return isMachine(delegation) ? TDelegation{TABLE[delegation].object.cd, TABLE[delegation].object.co}
                                 : TDelegation{};
}

int CMachineControlGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    return machineNumber(object.address());
}

bool CMachineControlGroup::SetDelegation(const TDelegation& to) { return choose(machineNumber(to.address())); }

// Another machine has another time: an entry for the last one is over.
bool CMachineControlGroup::choose(int machine)
{
    if (!isMachine(machine) || !IsGroupEnabled() || (machine == SIDE_PANEL_KEYS && !mayTypeForSidePanel()))
        return false;
    const int before = GetDelegation();
    if (!(machine == SIDE_PANEL_KEYS && typesForSidePanel()))
        panelState().chosen.controlDelegation = static_cast<u8>(machine);
    if (machine != before)
        CExtraGroup::closeTimecode();
    return true;
}

static void DelegateSidepanel(const Section& section)
{
    if (const int machine = section.GetDelegation(); isMachine(machine) && TABLE[machine].menu)
        CAutoDelegation::DelegateToSidepanel(TABLE[machine].object, *TABLE[machine].menu);
}

// --- keys that choose a machine --------------------------------------------------------------------------------------

// Tapes are ganged with their keys held together, or one after the other with the record key held.
static bool isGangedByRecordKey() { return panelState().environment->gangModeSelectionMode != 0; }

static void gangHeldTapes(const Section& section)
{
    int held = 0;
    for (int tape = Section::FIRST_TAPE; tape <= Section::LAST_TAPE; ++tape)
        held += section.isHeldWithTouch(tape);
    for (int tape = Section::FIRST_TAPE; tape <= Section::LAST_TAPE; ++tape)
        panelState().SetGangMode(tape, held > 1 && section.isHeldWithTouch(tape));
}

static void CmdFunc_MPX(Section& section, const Touch& touch)
{
    if (isGangedByRecordKey() && section.IsButtonPressed(Section::RECORD_KEY)) {
        panelState().SetGangMode(touch.index, !panelState().IsGangMode(touch.index));
    } else {
        if (!isGangedByRecordKey())
            gangHeldTapes(section);
        CAutoDelegation().AutoDelegation(TABLE[touch.index].object);
    }
    DelegateSidepanel(section);
}

static void CmdFunc_Extra(Section& section, const Touch&)
{
    section.choose(Section::MASTER_MEMORY);
    DelegateSidepanel(section);
}

static TCmdDestObj dveOn(int key) { return {CD_DVE, panelState().chosen.machineDve[key - Section::FIRST_DVE_KEY]}; }

static void CmdFunc_DVE(Section& section, const Touch& touch)
{
    section.choose(machineNumber(dveOn(touch.number)));
    CAutoDelegation().AutoDelegation(dveOn(touch.number), openMenus);
    DelegateSidepanel(section);
}

static Lamp isSelected(const Section& section, const Place& place)
{
    const bool isDve = Range(Section::FIRST_DVE_KEY, Section::FIRST_DVE_KEY + 1).has(place.number);
    const auto onKey = std::ranges::find(TABLE, place.number, &MachineRow::key);
    const int machine = isDve ? machineNumber(dveOn(place.number)) : static_cast<int>(onKey - TABLE);
    const bool isGanged = panelState().IsGangMode(machine), isShown = machine == place.delegation;
    if (!isGangedByRecordKey())
        return Lamp(isGanged || isShown);
    return Lamp(section.IsButtonPressed(Section::RECORD_KEY) ? isGanged : isShown);
}

// --- transport -------------------------------------------------------------------------------------------------------

static void move(Section& section, const Touch& touch)
{
    const bool isStopHeld = isTapeLike(touch) && section.isHeldWithTouch(Section::STOP_KEY);
    auto how = static_cast<TapeMotion>(touch.argument);
    if (how == TAPE_PLAY && isStopHeld)
        how = TAPE_STEP_FORWARD;
    else if (how == TAPE_PLAY && isTapeLike(touch) && section.isHeldWithTouch(Section::RECORD_KEY))
        how = TAPE_RECORD;
    else if (how == TAPE_REVERSE && isStopHeld)
        how = TAPE_STEP_REVERSE;
    moveTape(touch.object.address(), how);
}

static void moveTapeLike(Section& section, const Touch& touch)
{
    if (isTapeLike(touch))
        move(section, touch);
}
static void jogWithPositioner(const Touch& touch)
{
    if (isTapeLike(touch))
        CAutoDelegation::DelegateToPositioner({touch.object.cd, touch.object.co, CVqVtrDev::TrackBall});
}

static Lamp isMoving(const Place& place)
{
    const int now = transportOf(place.object.address()) != nullptr ? valueAt(place, CVqVtrDev::TapeMotion) : -1;
    return Lamp(now == place.argument || (now == TAPE_RECORD && place.argument == TAPE_PLAY));
}

// --- marks and times -------------------------------------------------------------------------------------------------

static bool hasTimecode(const CVqVtrDev* machine) { return machine != nullptr && machine->HasTimecode(); }

static bool givesTimecode(const Touch& touch)
{
    return hasTimecode(transportFor("HasTimecode", touch.object.address()));
}

static CExtraGroup* keypad() { return CExtraGroup::GetInstance(0); }

// Goes to the mark while a time to go to is being entered, sets it here with the machine's own key held, and else asks
// for its time.
static void CmdFunc_InOut(Section& section, const Touch& touch)
{
    const auto mark = static_cast<CExtraGroup::Timecode>(touch.argument);
    const TCmdDestObj machine = touch.object.address();
    const int key = TABLE[touch.delegation].key;
    if (!givesTimecode(touch) || isEffects(touch) || keypad() == nullptr)
        return;
    if (panelState().chosen.timecodeDelegation == CExtraGroup::GO_TO) {
        CExtraGroup::closeTimecode();
        sendToGang(machine, set(CVqVtrDev::Goto, u8{mark}));
    } else if (key >= 0 && section.isHeldWithTouch(key)) {
        sendToGang(machine, set(mark == CExtraGroup::IN_POINT ? CVqVtrDev::InMark : CVqVtrDev::OutMark, 0));
    } else {
        keypad()->SetTimecode(machine, mark);
    }
}
static void CmdFunc_Goto(const Touch& touch)
{
    if (givesTimecode(touch) && keypad() != nullptr)
        keypad()->SetTimecode(touch.object.address(), CExtraGroup::GO_TO);
}

static Lamp hasMark(const Place& place)
{
    const CVqVtrDev* const machine = transportOf(place.object.address());
    const TControlPanel& chosen = panelState().chosen;
    if (chosen.timecodeDelegation == place.argument &&
        place.object.address() == TCmdDestObj{chosen.timecodeCD, chosen.timecodeCO})
        return Slow;
    if (machine == nullptr)
        return Dark;
    return Lamp(place.argument == CExtraGroup::GO_TO      ? machine->isGoingTo()
                : place.argument == CExtraGroup::IN_POINT ? machine->hasInMark()
                                                          : machine->hasOutMark());
}

// Two arrows beside the fader: where a shuttle goes, or which way the memory's lever works.
static Lamp isDirection(const Place& place)
{
    const bool isForward = place.index == 0;
    if (isMemory(place))
        return Lamp((valueAt(place, CMemo::TBarDirection) != 0) == isForward);
    const CVqVtrDev* const machine = transportOf(place.object.address());
    const int lit = machine != nullptr ? machine->directionLamps() : CVqVtrDev::NO_DIRECTION;
    return Lamp((lit & (isForward ? CVqVtrDev::FORWARD : CVqVtrDev::REVERSE)) != 0);
}

// --- all keys --------------------------------------------------------------------------------------------------------

static void typeForSidePanel(Section& section, const Touch& touch)
{
    if (CMpControlPanel* const panel = CMpControlPanel::find())
        panel->KeyPressed(static_cast<int>(section.address(touch.number)));
}
static Lamp isTyping(const Place& place) { return Lamp(place.number <= Section::FORWARD_KEY); }

static void CmdFunc_Unused(Section& section, const Touch& touch)
{
    io::printf("CMachineControlGroup : unused button 0x%-4.4x pressed.\n", section.address(touch.number));
}

// --- names -----------------------------------------------------------------------------------------------------------

static const char* dveName(const Place& place)
{
    const int machine = machineNumber(dveOn(place.number));
    return isMachine(machine) ? TABLE[machine].name : "";
}

// Not every machine moves, and not every one that does has times.
static const char* transportName(const Place& place)
{
    constexpr const char* NAMES[] = {"REW", "REV PLAY", "STOP", "PLAY", "FAST FWD"};
    return transportOf(place.object.address()) != nullptr ? NAMES[place.number - Section::REWIND_KEY] : "";
}
static const char* markName(const Place& place)
{
    constexpr const char* NAMES[] = {"IN", "GO TO", "OUT"};
    const bool isKnown =
        hasTimecode(transportOf(place.object.address())) && (place.number == Section::GOTO_KEY || !isEffects(place));
    return isKnown ? NAMES[place.number - Section::IN_KEY] : "";
}
static const char* tapeKeyName(const Place& place)
{
    constexpr const char* NAMES[] = {"SHUTTLE", "VAR", "JOG"};
    return isTapeLike(place) ? NAMES[place.number - Section::SHUTTLE_KEY] : "";
}

Rows CMachineControlGroup::keys() const
{
    static constexpr Range typing = SIDE_PANEL_KEYS, memory = MASTER_MEMORY;
    // clang-format off
    static constexpr auto all = rows<Section>({
        {{REWIND_KEY, OUT_KEY}, typing, "SIDE PANEL|SIDE PANEL|SIDE PANEL|SIDE PANEL|SIDE PANEL|||", calls<typeForSidePanel>, lit<isTyping>},
        {{0x00, 0x14}, typing},
        {{0x00, 0x03}, "TAPE #",       calls<CmdFunc_MPX>,   lit<isSelected>},
        {MEMORY_KEY,   "MEMO",         calls<CmdFunc_Extra>, lit<isSelected>},
        {{0x06, 0x07}, names<dveName>, calls<CmdFunc_DVE>,   lit<isSelected>},
        {RECORD_KEY,   "REC", lit<isMoving>, TAPE_RECORD},
        {REWIND_KEY,   names<transportName>, calls<move>, lit<isMoving>, TAPE_REWIND},
        {REVERSE_KEY,  names<transportName>, calls<move>, lit<isMoving>, TAPE_REVERSE},
        {STOP_KEY,     names<transportName>, calls<move>, lit<isMoving>, TAPE_STOP},
        {PLAY_KEY,     names<transportName>, calls<move>, lit<isMoving>, TAPE_PLAY},
        {FORWARD_KEY,  names<transportName>, calls<move>, lit<isMoving>, TAPE_FORWARD},
        {IN_KEY,       names<markName>, calls<CmdFunc_InOut>, lit<hasMark>, CExtraGroup::IN_POINT},
        {GOTO_KEY,     names<markName>, calls<CmdFunc_Goto>,  lit<hasMark>, CExtraGroup::GO_TO},
        {OUT_KEY,      names<markName>, calls<CmdFunc_InOut>, lit<hasMark>, CExtraGroup::OUT_POINT},
        {SHUTTLE_KEY,  memory, "FLIP FLOP", toggle(CMemo::FlipFlop)},
        {VARIABLE_KEY, memory, "REVERSE", toggle(CMemo::Reverse)},
        {JOG_KEY,      memory, "STOP NEXT", toggle(CMemo::StopNextKFrame)},
        {SHUTTLE_KEY,  names<tapeKeyName>, calls<moveTapeLike>, lit<isMoving>, TAPE_SHUTTLE},
        {VARIABLE_KEY, names<tapeKeyName>, calls<moveTapeLike>, lit<isMoving>, TAPE_VARIABLE},
        {JOG_KEY,      names<tapeKeyName>, calls<moveTapeLike>, delegates<jogWithPositioner>, lit<isMoving>, TAPE_JOG},
        {{0x13, 0x14}, lit<isDirection>},
        {{0x20, 0x24}, calls<CmdFunc_Unused>},
    });
    // clang-format on
    return all;
}

// --- displays and fader ----------------------------------------------------------------------------------------------

// Four cells: what the machine says, or a sign for each tape when they are ganged.
static Cell showMachine(const Place& place)
{
    static constexpr std::string_view SIGNS[] = {" #  ", " >  ", " <  ", " #  ", " >> ", " << ", " S# ", "S>> ",
                                                 "<<S ", " J# ", " J> ", " J< ", " V# ", " V> ", " <V ", "Rec "};
    if (!isGangedByRecordKey() && panelState().IsGangMode(place.delegation)) {
        const CVqVtrDev* const tape = transportOf(TABLE[place.index].object);
        const auto state = tape != nullptr ? std::size_t{tape->GetCurrentTMCStatus()} : std::size(SIGNS);
        return state < std::size(SIGNS) ? cellOf(SIGNS[state]) : BLANK;
    }
    const CVqVtrDev* const machine = transportOf(place.object.address());
    return machine != nullptr ? cellAt(machine->statusText(), place.index) : BLANK;
}

Rows CMachineControlGroup::displays() const
{
    static constexpr auto all = rows<Section>({{{0x00, 0x03}, shows<showMachine>}});
    return all;
}

static void moveFader(const Section& section, const Touch& touch)
{
    constexpr u8 MACHINES = 4, DVE_CONTROL = CExtDve::Control, EFFECT_CONTROL = 4;
    const auto moved = [&](u8 kw) {
        return command(AC_SET_ABS_INTP, kw, static_cast<s16>(touch.value)).by(TO_MAINFRAME);
    };
    const TCmdDestObj machine = touch.object.address();
    if (panelState().chosen.faderActive[MACHINES] == 0)
        return;
    if (isTapeLike(touch))
        sendToGang(machine, moved(CVqVtrDev::TransportTBar));
    else if (isMemory(touch))
        send(moved(CMemo::TBar).to(machine), 1);
    else if (machine.cd == CD_DVE || isEffects(touch)) {
        send(moved(machine.cd == CD_DVE ? DVE_CONTROL : EFFECT_CONTROL).to(machine), 1);
        section.traceFrom(2, "Fader=%d\n", touch.value);
    }
}

static LampColumn faderColumn(const Place& place)
{
    const TCmdDestObj machine = place.object.address();
    if (isMemory(place)) {
        const CMemo* const memory = CDataBase::GetInstance()->GetEntry(machine);
        return columnOf(memory);
    }
    return machine.cd == CD_DVE ? LampColumn{.value = valueOf(machine, CExtDve::Control), .mode = FADER_LAMPS_UP}
                                : LampColumn{};
}

Rows CMachineControlGroup::faders() const
{
    static constexpr auto all = rows<Section>({{0x00, "LEVER", calls<moveFader>, stands<faderColumn>}});
    return all;
}

bool CMachineControlGroup::OnShowState()
{
    const int now = GetDelegation();
    io::printf("CMachineControlGroup\n*************\nCurrent delegation: %s\n", isMachine(now) ? TABLE[now].name : "");
    return true;
}
