// What the keys of a program/preset section do.

#include "com/core/inputs.h"
#include "com/core/shared_numbers.h"
#include "com/model/crossbar.h"
#include "com/model/keyer.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/areas/keyer/keyer.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/hardware/model.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_object.h"
#include "panel/memory/macros.h"
#include "panel/state/assignment.h"

static constexpr int MACRO_KEY = CXBarPPGroup::MACRO_KEY, RECORD_KEY = 0xBC, DELETE_KEY = 0xBD, MACROS_KEY = 0xBE;

// Chooses anew what the key row serves, on the level with its source.
static void show(CXBarPPGroup& section)
{
    section.SetKeyDelegation(section.GetKeyDelegation(), CXBarPPGroup::toSource);
}

// --- sources -------------------------------------------------------------------------------------------------------

// With the macro key held, the keys for M/Es lead back to the macros.
static bool returnsToMacros(CXBarPPGroup& section, const Touch& touch)
{
    if (touch.index < CXBarGroup::KEYS || !section.IsButtonPressed(MACRO_KEY))
        return false;
    if (touch.value != 0)
        section.SetMaKEMemoAuxDelegation(Destination::MACROS);
    return true;
}

static void tracePress(const CXBarPPGroup& section, const Touch& touch)
{
    if (CXBarPPGroup::keyers.has(touch.delegation))
        return;
    if (touch.index >= CXBarGroup::KEYS)
        section.traceFrom(1, "CXBarPPGrp : AUX inp=ME%d\n", touch.index - CXBarGroup::KEYS + 1);
    else
        section.traceFrom(1, "CXBarPPGrp : AUX inp=%d\n", touch.index);
}

static void traceSource(const CXBarPPGroup& section, const Touch& touch)
{
    constexpr int LAST_BUS = 88;
    if (touch.index >= CXBarGroup::KEYS)
        return;
    const CXBarGroup::Bus bus = section.busOf(KEY_ROW_1, touch.delegation);
    const int input = bus.GetInput(touch);
    if (CXBarPPGroup::keyers.has(touch.delegation)) {
        section.traceFrom(1, "CXBarPPGroup::CmdFunc_KeyIn() : del=%d\n", touch.delegation - CXBarPPGroup::KEYERS);
        if (bus.isSecondSource())
            section.traceFrom(1, "SendMeCrsPnt co=0x%-2.2x inp=%d\n", bus.object.co, input);
    } else if (section.GetMaKEMemoAuxDelegation() <= LAST_BUS) {
        section.traceFrom(1, "bus=0x%-4.4x inp=0x%-2.2x\n", static_cast<unsigned>(bus.assignment),
                          static_cast<unsigned>(input));
    }
}

static Press takeKey(CXBarPPGroup& section, const Touch& touch)
{
    const bool isTraced = touch.value != 0 && section.traces(CObject::TRACE_STEPS);
    if (isTraced)
        tracePress(section, touch);
    if (returnsToMacros(section, touch) || section.latchesShift(touch))
        return isTaken;
    const Press press = takeSourceKey(section, touch);
    if (press == goesOn && isTraced)
        traceSource(section, touch);
    return press;
}

static Command CmdFunc_MaKEMemoAuxIn(const CXBarPPGroup& section, const Place& place)
{
    const CXBarGroup::Bus bus = section.busOf(KEY_ROW_1, place.delegation);
    const u8 input = bus.GetInput(place);
    return input != TAssignTable::NO_INPUT && !isSpecialInput(input) ? set(bus.kw, u32{input}).to(bus.object)
                                                                     : Command{};
}

static void followDestination(const CXBarPPGroup& section, const Touch& touch)
{
    constexpr u8 FIRST_OUTPUT = 0xA0;  // of M/Es: nothing opens for them, nor for higher numbers
    const CXBarGroup::Bus bus = section.busOf(KEY_ROW_1, touch.delegation);
    if (const u8 input = bus.GetInput(touch); input < FIRST_OUTPUT)
        followSource(section.GetMyCD(), input);
}

// Who selects a recorder on a main bus of a panel with a menu finds its own source on the key row.
static void followBackground(CXBarPPGroup& section, const Touch& touch)
{
    const CXBarGroup::Bus bus = section.busOf(CXBarGroup::rowOf(touch.number), touch.delegation);
    const TCmdDestObj opened = followSource(section.GetMyCD(), bus.GetInput(touch));
    if (opened.cd == CD_RECORDER && bus.object.co == CCrossbar::INSTANCE && isNorvexPanel())
        section.SetMaKEMemoAuxDelegation(destinationNumber(opened));
}

// --- macros --------------------------------------------------------------------------------------------------------

bool CXBarPPGroup::IsMacroEditButtonPressed(EMacroEditFunction function) const
{
    constexpr int FIRST_ME_KEY = 0xA0, FIRST_KEY = 0x80, WITHOUT[] = {RECORD_KEY, PAUSE_KEY, DELETE_KEY};
    const int inRow = FIRST_KEY + KEYS - panelKeys().sources + macroPageSize() + function;
    return IsButtonPressed(FIRST_ME_KEY + function) || IsButtonPressed(WITHOUT[function]) ||
           (panelState().personal->macroEditButtons != 0 && IsButtonPressed(inRow));
}

int CXBarPPGroup::macroPageSize()
{
    constexpr int EDIT_KEYS = 3;
    return panelKeys().sources - (panelState().personal->macroEditButtons != 0 ? EDIT_KEYS : 0);
}

int CXBarPPGroup::placeOfKey(int index) { return index - KEYS + panelKeys().sources; }

int CXBarPPGroup::macroOf(const Place& key)
{
    const int place = placeOfKey(key.index);
    return place < macroPageSize() ? key.delegation % LEVELS * macroPageSize() + place : -1;
}

void CXBarPPGroup::pressMacro(int macro, Range rows)
{
    const auto isHeld = [=](EMacroEditFunction function) {
        for (int row = rows.first; row <= rows.last; ++row)
            if (const CXBarPPGroup* const keys = GetInstance(row);
                keys != nullptr && keys->IsMacroEditButtonPressed(function))
                return true;
        return false;
    };
    if (isHeld(RECORD))
        send(set(CMpMaKEMemo::Record, macro + 1, 1).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
    else if (isHeld(INSERT_PAUSE))
        return;
    else if (isHeld(DELETE))
        send(set(CMpMaKEMemo::Delete, macro + 1).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
    else
        CMaKEMemo::GetInstance()->Play(macro);
}

static void CmdFunc_MaKEMemoIn(CXBarPPGroup& section, const Touch& touch)
{
    const int macro = CXBarPPGroup::macroOf(touch);
    if (macro < 0) {
        returnsToMacros(section, touch);
        return;
    }
    if (!section.BusLevelChanged(touch) && touch.value != 0)
        CXBarPPGroup::pressMacro(macro, section.row);
}

// Each key is a pause of so many tenths of a second.
static void CmdFunc_MaKEMemoPause(const Touch& touch)
{
    if (const int place = CXBarPPGroup::placeOfKey(touch.index); place < CXBarPPGroup::macroPageSize())
        send(set(CMpMaKEMemo::RecordPause, place + 1).to(CMpMaKEMemo::ADDRESS).by(TO_SELF), 1);
}

static void CmdFunc_MaKEMemo(CXBarPPGroup& section, const Touch& touch)
{
    constexpr unsigned MACHINE_SHIFT = electronics::addressOf(electronics::MACHINES, CMachineControlGroup::MEMORY_KEY);
    if (panelRouter().IsButtonPressed(MACHINE_SHIFT))
        return CmdFunc_Extra(section, touch);
    u8& isOn = panelState().maKE(section.row).isOn;
    isOn = isOn == 0;
    show(section);
    section.askForDestination();
}

static void CmdFunc_KeyDel_MakeMemo(CXBarPPGroup& section, const Touch& touch)
{
    section.showMacros(touch.value != 0);
    if (touch.value != 0)
        section.SetMaKEMemoAuxDelegation(Destination::MACROS);
}

void CXBarPPGroup::showMacros(bool isPressed)
{
    isShowingMacros = false;
    if (isPressed)
        panelRouter().whenHeld({address(MACROS_KEY)}, [this] { isShowingMacros = true; });
}

static void CmdFunc_KeyDel_Pause(CXBarPPGroup& section, const Touch&)
{
    if (section.IsButtonPressed(MACRO_KEY))
        section.SetMaKEMemoAuxDelegation(Destination::MACROS);
    panelState().maKE(section.row).isOn = 1;
}

// The record and the delete key together: the keypad takes the length of a pause.
static void enterPause(const CXBarPPGroup& section, const Touch& touch)
{
    CExtraGroup* const keypad = CExtraGroup::GetInstance(keypadRow(section.row));
    if (keypad != nullptr && section.IsButtonPressed(touch.number == RECORD_KEY ? DELETE_KEY : RECORD_KEY))
        keypad->SetMaKEMemoPause(true);
}

// --- shift keys ----------------------------------------------------------------------------------------------------

// The key row may go with the sources, whatever it serves.
static void shiftSources(CXBarPPGroup& section, const Touch& touch)
{
    const TCpPersonalSettings& likes = *panelState().personal;
    TControlPanel& chosen = panelState().chosen;
    TControlPanel::MaKE& macro = panelState().maKE(section.row);
    CXBarGroup::Places places = section.levelsOf(DISPLAY_ROW);
    if (likes.ppKeyLevelFollowBgdLevelEnabled != 0)
        places.insert(places.end(), {&macro.displayLevel, &chosen.xBarKey2Level[section.row]});
    if (likes.ppKeyLevelFollowBgdLevelEnabled != 0 && likes.shiftButtonsPerBusRow == 0)
        places.insert(places.end(), {&macro.inputLevel, &chosen.xBarKey1Level[section.row]});
    section.shift(DISPLAY_ROW, places, touch);
}

static void CmdFunc_Key2nd3rd(CXBarPPGroup& section, const Touch& touch) { section.shiftKeys(touch); }

// --- keys that choose what the key row serves ----------------------------------------------------------------------

namespace {

// The second page holds the aux buses and recorders that follow those of the first.

constexpr int UTILITIES = 4;

bool isOnSecondPage(int number)
{
    const int aux = panelKeys().has.auxKeys, recorders = panelKeys().has.recorderKeys;
    const int lastRecorder = std::min<int>(Destination::RECORDER_1 + 2 * recorders - 1, Destination::LAST_RECORDER);
    return Range(Destination::AUX_1 + aux, 2 * aux).has(number) ||
           Range(Destination::RECORDER_1 + recorders, lastRecorder).has(number) ||
           Range(Destination::UTILITY_2, Destination::UTILITY_2 + UTILITIES - 1).has(number);
}

// What lies at the same place of the other page; -1: nothing.
int onOtherPage(int number)
{
    const int aux = panelKeys().has.auxKeys, recorders = panelKeys().has.recorderKeys;
    const int sign = isOnSecondPage(number) ? -1 : 1;
    const CSystem& system = *CSystem::GetInstance();
    if (Range(Destination::AUX_1, 2 * aux).has(number)) {
        const int other = number + sign * aux;
        return system.GetSysOptionAuxBus(static_cast<u8>(other - Destination::AUX_1)) ? other : -1;
    }
    if (Range(Destination::RECORDER_1, Destination::LAST_RECORDER).has(number)) {
        const int other = number + sign * recorders;
        return other <= Destination::LAST_RECORDER ? other : -1;
    }
    if (Range(Destination::UTILITY_1, Destination::UTILITY_2 + UTILITIES - 1).has(number))
        return sign < 0 || system.GetSysOptionSpecBus(1) ? number + sign * UTILITIES : -1;
    return -1;
}

void openRecorder(int number)
{
    const TCmdDestObj recorder = destinationOf(number).object;
    if (recorder.cd != CD_RECORDER || panelState().personal->xbarToSPDelegationEnabled == 0)
        return;
    CAutoDelegation::DelegateToYMenu({recorder.cd, recorder.co, MID_RAM_RECORDER});
    CAutoDelegation::DelegateToSidepanel(recorder, SidePanelMenu::RAM_RECORDER);
}

}  // namespace

int CXBarPPGroup::GetKeyDelLevel() const
{
    return panelState().maKE(row).isOn != 0 && isOnSecondPage(GetMaKEMemoAuxDelegation()) ? 1 : 0;
}

int CXBarPPGroup::choiceOf(int firstPage) const
{
    const bool isUtility = firstPage == Destination::UTILITY_1;
    if (isUtility && GetMyCD() > CD_ME3)
        return -1;
    const int number = isUtility ? firstPage + GetMyCD() : firstPage;
    if (GetKeyDelLevel() != 0)
        return isUtility && onOtherPage(number) < 0 ? number : onOtherPage(number);
    const bool isAux = number < Destination::RECORDER_1;
    return !isAux || CSystem::GetInstance()->GetSysOptionAuxBus(static_cast<u8>(number - Destination::AUX_1)) ? number
                                                                                                              : -1;
}

static void CmdFunc_KeyDel(CXBarPPGroup& section, const Touch& touch)
{
    const int number = section.choiceOf(touch.argument + touch.index);
    if (!section.SetMaKEMemoAuxDelegation(number))
        return;
    openRecorder(number);
    show(section);
}

static void CmdFunc_KeyDel_Shift(CXBarPPGroup& section, const Touch&)
{
    const int other = onOtherPage(section.GetMaKEMemoAuxDelegation());
    if (panelState().maKE(section.row).isOn != 0 && section.SetMaKEMemoAuxDelegation(other))
        openRecorder(other);
    show(section);
}

static void CmdFunc_KeyDel_Key(CXBarPPGroup& section, const Touch& touch)
{
    const TCmdDestObj keyer{section.GetMyKeyCD(), static_cast<u8>(FIRST_KEYER + touch.index)};
    section.SetKeyDelegation(section.GetDelegationFromCdCo({keyer.cd, keyer.co}), CXBarPPGroup::toSource);
    CAutoDelegation().AutoDelegation(keyer, openMenus, section.row);
}

// --- names -----------------------------------------------------------------------------------------------------------

static std::string keyLevelName(const CXBarPPGroup& section, const Place& place)
{
    const std::string level = place.argument == 1 ? "KEY 2ND" : "KEY 3RD", ofRow = levelName(section, place);
    return ofRow.empty() ? "" : ofRow.starts_with("SHOW") ? "SHOW " + level : level;
}

static const char* choiceName(const CXBarPPGroup& section, const Place& place)
{
    return destinationOf(section.choiceOf(place.argument + place.index)).name.data();
}

// --- the keys ------------------------------------------------------------------------------------------------------

Rows CXBarPPGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CXBarPPGroup>({
        {{0x00, 0x1F}, memories, names<registerName>, first<takeSourceKey>, sends<CmdFunc_RecallSnapshot>, comesBack},
        {{0x40, 0x5F}, memories, names<registerName>, first<takeSourceKey>, sends<CmdFunc_RecallSnapshot>, comesBack},
        {{0x00, 0x22}, memories, names<sourceOnKey>, sends<CmdFunc_Select>, comesBack},  // outputs of M/Es, beside the registers
        {{0x40, 0x62}, memories, names<sourceOnKey>, sends<CmdFunc_Select>, comesBack},
        {{0x00, 0x22}, noSources},
        {{0x40, 0x62}, noSources},
        {{0x00, 0x22}, names<sourceOnKey>, first<takeSourceKey>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followBackground>,
                       comesBack},
        {{0x40, 0x62}, names<sourceOnKey>, first<takeSourceKey>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followBackground>,
                       comesBack},
        {{0x80, 0xA2}, keyers, names<sourceOnKey>, first<takeKey>, sends<CmdFunc_Select>, calls<holdSource>, delegates<followKey>,
                               comesBack},
        {{0x80, 0xA2}, macros, names<macroName>, calls<CmdFunc_MaKEMemoIn>, onRelease},
        {{0x80, 0xA2}, pauses, names<pauseLength>, calls<CmdFunc_MaKEMemoPause>},
        {{0x80, 0xA2}, destination, names<sourceOnKey>, first<takeKey>, sends<CmdFunc_MaKEMemoAuxIn>, delegates<followDestination>,
                               comesBack},
        {0xEA, names<levelName>, calls<shiftSources>, onRelease, 1},
        {0xEB, names<levelName>, calls<shiftSources>, onRelease, 2},
        {0xEC, names<keyLevelName>, calls<CmdFunc_Key2nd3rd>, onRelease, 1},
        {0xED, names<keyLevelName>, calls<CmdFunc_Key2nd3rd>, onRelease, 2},
        {MACRO_KEY, "MACRO", calls<CmdFunc_MaKEMemo>, 29},
        {0xEF, names<extraName>, calls<CmdFunc_Extra>, 29},

        {{0xB0, 0xB3}, "KEY #", calls<CmdFunc_KeyDel_Key>},
        {0xB4, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::UTILITY_1},
        {{0xB5, 0xB9}, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::AUX_1},
        {{0xA8, 0xAC}, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::AUX_1 + 5},
        {{0x70, 0x78}, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::AUX_1 + 10},
        {{0xBA, 0xBB}, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::RECORDER_1},
        {{0xAD, 0xAE}, names<choiceName>, calls<CmdFunc_KeyDel>, Destination::RECORDER_1 + 2},
        {CXBarPPGroup::PAUSE_KEY, "PAUSE", calls<CmdFunc_KeyDel_Pause>},
        {RECORD_KEY, "MACRO REC", calls<enterPause>},
        {DELETE_KEY, "MACRO DEL", calls<enterPause>},
        {MACROS_KEY, "MACROS", calls<CmdFunc_KeyDel_MakeMemo>, onRelease},
        {0xBF, "SHIFT", calls<CmdFunc_KeyDel_Shift>},
    });
    // clang-format on
    return all;
}
