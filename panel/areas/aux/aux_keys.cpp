// What the keys of the aux section do, and the lamps that go with them.

#include "com/core/database.h"
#include "com/core/inputs.h"
#include "com/core/shared_numbers.h"
#include "com/devices/montage_processor.h"
#include "com/effects/dve_channel.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/aux/aux_section.h"
#include "panel/areas/aux/soft_keys.h"
#include "panel/areas/bus_rows/destinations.h"
#include "panel/areas/bus_rows/key_row.h"
#include "panel/hardware/displays.h"
#include "panel/state/assignment.h"

#include <algorithm>

using Section = CAUXGroup;

// A delegation number packs a target and a level: FIRST + LEVELS * target + level. The ranges
// below and the level arithmetic in this file rest on that layout.
static constexpr int LEVELS = Section::LEVELS;

// Both ends of a Range count. The + 2 takes in the two further levels of the last target, so on(4,
// 4) reaches from FIRST + LEVELS * 4 to two above it.
static constexpr Range on(int firstTarget, int lastTarget)
{
    return {Section::FIRST + LEVELS * firstTarget, Section::FIRST + LEVELS * lastTarget + 2};
}
// Split at EXTERNAL_1 and MENU_1. The router buses between them belong to neither range, which is
// why tests on target() treat them apart.
static constexpr Range inside = on(0, Section::EXTERNAL_1 - 1), menus = on(Section::MENU_1, Section::TARGETS - 1);
static constexpr Range use(int first, int last) { return {Section::MEMORY_KEYS + first, Section::MEMORY_KEYS + last}; }
// The four uses of the memory keys follow one another without a gap, each ending one before the
// next begins. A delegation therefore fits one of them at most, and the rows in keys() and
// displays() depend on that.
static constexpr Range macros = use(Section::MACROS, Section::REGISTERS - 1),
                       registers = use(Section::REGISTERS, Section::SIGNALS - 1),
                       signals = use(Section::SIGNALS, Section::OUTPUTS - 1), outputs = use(Section::OUTPUTS, 67);

static bool isInside(const Section& section) { return section.target() < Section::EXTERNAL_1; }

// --- sources ---------------------------------------------------------------------------------------------------------

static Command select(const CXBarGroup::Bus& bus, u8 input)
{
    // A key without a source, or with a special one, gives an empty Command. Callers test the
    // result as a condition, so this check also decides whether a press is traced and whether a
    // keyer is split.
    const bool isInput = input != TAssignTable::NO_INPUT && !isSpecialInput(input);
    return isInput ? set(bus.kw, u32{input}).to(bus.object) : Command{};
}

static void traceSource(const Section& section, const CXBarGroup::Bus& bus, u8 input)
{
    // Asks select() first, so the trace has no line for a key that would send nothing.
    if (select(bus, input))
        section.traceFrom(1, "SendAUXCrosspoint() : bus=%d cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x inp=0x%-8.8x\n",
                          section.target(), bus.object.cd, bus.object.co, bus.kw, input);
}

// Runs as the first step of a source key, before CmdFunc_Input builds the command. takeSourceKey()
// decides whether the press goes on, and its answer is handed back unchanged; the trace is a side
// effect for presses, where value isn't 0.
static Press takeInput(Section& section, const Touch& touch)
{
    const Press press = takeSourceKey(section, touch);
    if (press == goesOn && touch.value != 0 && section.traces(Section::TRACE_STEPS)) {
        const CXBarGroup::Bus bus = section.busOf(PROGRAM_ROW, touch.delegation);
        traceSource(section, bus, bus.GetInput(touch));
    }
    return press;
}

// What is selected already is pressed for the keyer's memory.
static Command CmdFunc_Input(const Section& section, const Place& place)
{
    const CXBarGroup::Bus bus = section.busOf(PROGRAM_ROW, place.delegation);
    const u8 input = bus.GetInput(place);
    // Holds for the first source of a keyer and for keys below KEYS. If such a key names the input
    // that the bus has already, the command goes to the macro alone; with another input, or on
    // another kind of bus, the mainframe gets it too.
    const bool isForMemory = bus.isKeyer() && !bus.isSecondSource() && place.index < CXBarGroup::KEYS;
    return select(bus, input).by(isForMemory && input == bus.GetCurrentInput() ? TO_MACRO : TO_MAINFRAME_AND_MACRO);
}

// Some sources are pictures that the switcher makes: their menus open, if the operator likes that.
static void follow(u8 input)
{
    // The enumerators count on from the value before them, so MONTAGE_1 is 0x81 and MONTAGE_2 is
    // 0x82. The arithmetic below needs each group to stay consecutive.
    enum : u8 { STORE = 0x80, MONTAGE_1, MONTAGE_2, BACKGROUND_1 = 0x90, BACKGROUND_3 = 0x92 };
    const CSystem& system = *CSystem::GetInstance();
    const bool opensMenus = panelState().personal->xbarToSPDelegationEnabled != 0;
    if (opensMenus && input == STORE && system.GetSOVecIdx(HardwareOptions::VID_STORE) != 0)
        CAutoDelegation::DelegateToSidepanel(CMpVideoStore::ADDRESS, SidePanelMenu::VIDEO_STORE);
    if (opensMenus && (input == MONTAGE_1 || input == MONTAGE_2) &&
        system.GetSOVecIdx(HardwareOptions::MNTG_PROC) != 0) {
        // Input 0x81 gives co 2 and input 0x82 gives co 3, as co 2 is where the two processors
        // start under CD_VIDEO_STORE.
        const TCmdDestObj processor{CD_VIDEO_STORE, static_cast<u8>(2 + input - MONTAGE_1)};
        CAutoDelegation::DelegateToSidepanel(processor, SidePanelMenu::MONTAGE);
        CAutoDelegation().DelegateToMatte(processor);
    }
    // Unlike the two cases above, this one delegates the sections even if the operator has turned
    // the menus off; his setting governs just the side panel. Input 0x91 asks for option 1 and
    // works on background co 2.
    if (input >= BACKGROUND_1 && input <= BACKGROUND_3 && system.GetSysOptionColbgd(input - BACKGROUND_1)) {
        const TCmdDestObj background{CD_COLOR_BACKGROUND, static_cast<u8>(1 + input - BACKGROUND_1)};
        CAutoDelegation().AutoDelegation(background);
        if (opensMenus)
            CAutoDelegation::DelegateToSidepanel(background, SidePanelMenu::BACKGROUND);
    }
}

static void followInput(const Section& section, const Touch& touch)
{
    const CXBarGroup::Bus bus = section.busOf(PROGRAM_ROW, touch.delegation);
    // A bus without an assignment has no input to look up, so nothing follows.
    if (bus.assignment != 0)
        follow(bus.GetInput(touch));
}

// --- outputs of M/Es on the memory keys ------------------------------------------------------------------------------

static constexpr int OUTPUTS_OF_ME = 9;
// Each M/E takes four delegations in a row from outputs.first, so the fifth after it (offset 5)
// gives 5 / 4 = 1, the second line of the table; key index 2 there is 0xD1. The place must have a
// delegation within outputs, since a smaller one would make a wrong or negative line.
static u8 GetMEOutput(const Place& place)  // not every mainframe has them all
{
    static constexpr u8 OUTPUTS[][OUTPUTS_OF_ME] = {
        {0xA0, 0xB0, 0xD0, 0xD4, 0xD5, 0xD6, 0xA8, 0xA9, 0xC8},
        {0xA1, 0xB1, 0xD1, 0xD7, 0xD8, 0xD9, 0xAA, 0xAB, 0xC9},
        {0xA2, 0xB2, 0xD2, 0xDA, 0xDB, 0xDC, 0xAC, 0xAD, 0xCA},
        {0xA3, 0xB3, 0xD3, 0xDD, 0xDE, 0xDF, 0xAE, 0xAF, 0xCB},
    };
    const int me = (place.delegation - outputs.first) / 4;
    const bool isThere = me < std::ssize(OUTPUTS) && place.index < OUTPUTS_OF_ME;
    const u8 output = isThere ? OUTPUTS[me][place.index] : TAssignTable::NO_INPUT;
    // An output that the input list doesn't know becomes NO_INPUT. Name, lamp and command all come
    // through here, so such a key is blank, dark and without effect at once.
    return GetInputListIndex(output) >= 0 ? output : TAssignTable::NO_INPUT;
}

static Command CmdFunc_MemoMEOutput(const Section& section, const Place& place)
{
    // Router buses and menus get an empty Command, so the key sends nothing while one of them is
    // chosen.
    return isInside(section) ? select(Section::busAt(section.target()), GetMEOutput(place)) : Command{};
}

// The step before CmdFunc_MemoMEOutput sends. It builds the same command just to see if there is
// one, and splits the keyer while the new source hasn't gone out yet. Keys without an output leave
// the keyer as it is.
static Press prepareOutput(const Section& section, const Touch& touch)
{
    const CXBarGroup::Bus bus = Section::busAt(section.target());
    if (CmdFunc_MemoMEOutput(section, touch)) {
        traceSource(section, bus, GetMEOutput(touch));
        splitKeyer(bus);
    }
    return goesOn;
}

static bool isOutput(const Section& section, const Place& place)
{
    const u8 output = GetMEOutput(place);
    // The test for NO_INPUT comes first, or a key without an output would light on a bus that has
    // no input either.
    return output != TAssignTable::NO_INPUT && sourceOf(Section::busAt(section.target())).input == output;
}

static Cell outputName(const Place& place) { return cellOf(CAssign::GetInputName(GetMEOutput(place)), Letters::upper); }

// --- signals inside an M/E -------------------------------------------------------------------------------------------

namespace {

// Two numberings share these values. CROSSBAR is a source; the others are signals, whose meaning
// depends on the source: 1 is PROGRAM on the crossbar but FILL on a keyer, and 2 is PRESET or KEY.
// Read a signal together with its source.
enum : u8 { CROSSBAR = 1, FILL = 1, KEY = 2, PROGRAM = 1, PRESET = 2 };

// In layered mode keyers 3 and 4 are the background.
TVideoInputNumber signalOfKey(const Section& section, const Place& place)
{
    // Five keys have a signal here: two for the background, three for keyers. The limit matters to
    // sendSignals() too, which looks at ten keys in a row: the five beyond these give an empty
    // signal and drop out.
    constexpr int SIGNALS = 5;
    const u8 me = section.signalME(), part = place.delegation % LEVELS == 1 ? KEY : FILL;
    const bool isLayered = CControlpanelState::IsLayered(me);
    // Index 0 gives KEYER_3 + 1 and index 1 gives KEYER_3, so the order is turned round as it is
    // with preset and program below.
    if (place.index < 2 && isLayered)
        return {0xFF, me, static_cast<u8>(KEYER_3 + 1 - place.index), part};
    if (place.index < 2)
        return {0xFF, me, CROSSBAR, place.index == 0 ? PRESET : PROGRAM};
    const u8 keyer = static_cast<u8>(FIRST_KEYER + place.index - 2);
    // The third keyer counts as a keyer of its own when NonLayeredKey3 is set. Otherwise its key
    // gives an empty signal and stays blank.
    const bool isInUse = keyer != KEYER_3 || valueOf({me, CTransi::INSTANCE}, CTransi::NonLayeredKey3) != 0;
    return place.index < SIGNALS && isInUse ? TVideoInputNumber(0xFF, me, keyer, part) : TVideoInputNumber();
}

// Fill and key of the four keyers have a memory key each.
TVideoInputNumber signalOfMemoryKey(const Section& section, const Place& place)
{
    const u8 me = section.signalME();
    // Index 2 to 5 are the fills and 6 to 9 the keys of the four keyers. Index 8 gives (8 - 2) % 4
    // = 2, the third keyer, and as 8 isn't below 6 it is the KEY signal. For index 0 and 1 the
    // result is negative, but they return before it is used.
    const int keyer = (place.index - 2) % 4;
    if (place.index < 2)
        return {0xFF, me, CROSSBAR, place.index == 0 ? PRESET : PROGRAM};
    // In contrast to signalOfKey(), layered mode also makes the third keyer available here, since
    // the first two keys stay preset and program in that mode.
    const bool isInUse = keyer != 2 || valueOf({me, CTransi::INSTANCE}, CTransi::NonLayeredKey3) != 0 ||
                         CControlpanelState::IsLayered(me);
    return place.index < 10 && isInUse
               ? TVideoInputNumber(0xFF, me, static_cast<u8>(FIRST_KEYER + keyer), place.index < 6 ? FILL : KEY)
               : TVideoInputNumber();
}

// Aux buses and DVE channels can have several.
bool hasSource(const CXBarGroup::Bus& bus, auto fits)
{
    constexpr u8 LAST_AUX = 48;
    // Looks the object up if its class fits and gives an empty entry otherwise, so both pointers
    // below are null for a bus of another kind and the plain source of the bus decides.
    const auto objectOf = [&](bool isOfClass) {
        return isOfClass ? CDataBase::GetInstance()->GetEntry(bus.object) : PDataBaseEntry();
    };
    const CAuxCrosspoint* const aux = objectOf(bus.object.cd == CD_AUX_BUS && bus.object.co <= LAST_AUX);
    if (aux != nullptr)
        return std::ranges::any_of(aux->sources(), fits);
    // The second source of a DVE isn't part of the list in front; it falls through to sourceOf()
    // like an ordinary bus.
    const CDVxChannel* const dve = objectOf(bus.object.cd == CD_DVE && !bus.isSecondSource());
    if (dve == nullptr)
        return fits(sourceOf(bus));
    const TDVxChannel& channel = dve->record<TDVxChannel>();
    const auto isOne = [=](u32 source) { return fits(TVideoInputNumber(source)); };
    // The count comes from the record and is cut to the size of the array, so the span can't reach
    // past its end.
    return std::ranges::any_of(std::span(channel.front).first(std::min<int>(channel.frontCount, channel.SOURCES)),
                               isOne);
}

bool carries(const CXBarGroup::Bus& bus, TVideoInputNumber signal)
{
    // An empty signal is ruled out before any comparison, or keys without a signal could light up.
    return signal.isExtended() && hasSource(bus, [=](TVideoInputNumber source) { return source == signal; });
}

// Only these buses take such signals; 0: the object is none of them.
u8 keywordOfSignals(TCmdDestObj object)
{
    return object.cd == CD_AUX_BUS ? u8{CAuxCrosspoint::SetExtAux}
           : object.cd == CD_DVE   ? u8{CDVxChannel::SourceExt}
                                   : u8{0};
}

// All that are held go out together, but for keys that were pressed for something else.
template <auto signalOf>
void sendSignals(const Section& section, const Touch& touch)
{
    // Also the size of the array, and the loop stops there. With eight keys held, the one with the
    // highest index is left out.
    constexpr int MOST = 7;
    const TCmdDestObj object = Section::busAt(section.target()).object;
    const u8 kw = keywordOfSignals(object);
    if (kw == 0 || !isInside(section))
        return;
    CCommandSender sender;
    u8 count = 0;
    std::array<TVideoInputNumber, MOST> held;
    // A held key counts if it was pressed in the same area as this one: the memory keys while they
    // show signals, or the source keys of an inside bus. A key pressed as a macro and still held
    // is thus skipped.
    const Range uses = signals.has(touch.delegation) ? signals : inside;
    // A copy of the touch in which just the index changes, so the signals of all held keys are
    // worked out with the delegation of the newest press. The order in the command is that of the
    // keys, not that in which they were pressed.
    Place key = touch;
    for (key.index = 0; key.index < 10 && count < MOST; ++key.index)
        if (const Touch* const press = section.pressOf(touch.number - touch.index + key.index);
            press != nullptr && uses.has(press->delegation))
            if (const TVideoInputNumber signal = signalOf(section, key); signal.isExtended()) {
                held[count++] = signal;
                section.traceFrom(1, "extinp #%d : cd=0x%-2.2x co=0x%-2.2x kw=0x%-2.2x\n", key.index, signal.me,
                                  signal.source, signal.signal);
            }
    // Without this a press on a blank key would send a list of length 0.
    if (count == 0)
        return;
    // The list is absolute: it holds the signals of this moment and doesn't add to the earlier
    // ones. The count goes first, then one 32-bit number per signal.
    sender.New(AC_SET_ABSOLUTE, object, kw);
    sender.Append(count);
    for (int i = 0; i < count; ++i)
        sender.Append(Stored<u32>(held[i].number()));
    sender.DoSend(TO_MAINFRAME_AND_MACRO);
}

// The lamp of a keyer stands for both of its signals.
bool isSignal(const Section& section, const Place& place)
{
    TVideoInputNumber signal = signalOfKey(section, place);
    const CXBarGroup::Bus bus = Section::busAt(section.target());
    // Crossbar signals leave here whatever the answer. Turning the signal round below would make
    // PROGRAM into PRESET, and both lamps would light for either.
    if (carries(bus, signal) || signal.source == CROSSBAR)
        return carries(bus, signal);
    signal.signal = signal.signal == KEY ? FILL : KEY;
    return carries(bus, signal);
}

bool isSignalOfMemoryKey(const Section& section, const Place& place)
{
    return carries(Section::busAt(section.target()), signalOfMemoryKey(section, place));
}

bool takesSignals(const Section& section)
{
    // Decides on the names of the signal keys and repeats the conditions under which sendSignals()
    // sends, so that a key with a name is one that works.
    return isInside(section) && keywordOfSignals(Section::busAt(section.target()).object) != 0;
}

std::string nameOf(TVideoInputNumber signal)
{
    if (!signal.isExtended())
        return "";
    if (signal.source == CROSSBAR)
        return signal.signal == PROGRAM ? "PGM" : "PST";
    // The third keyer has the source FIRST_KEYER + 2, so its key signal is called KEY3.
    return (signal.signal == FILL ? "FIL" : "KEY") + std::to_string(signal.source - FIRST_KEYER + 1);
}

std::string signalOnKey(const Section& section, const Place& place)
{
    return takesSignals(section) ? nameOf(signalOfKey(section, place)) : "";
}
std::string signalOnMemoryKey(const Section& section, const Place& place)
{
    return takesSignals(section) ? nameOf(signalOfMemoryKey(section, place)) : "";
}

Cell signalName(const Place& place)
{
    static constexpr std::string_view NAMES[] = {"PST ", "PGM ", "FIL1", "FIL2", "FIL3",
                                                 "FIL4", "KEY1", "KEY2", "KEY3", "KEY4"};
    // Fixed names by index, whatever the M/E has in use; the displays beyond the tenth are blank.
    return place.index < std::ssize(NAMES) ? cellOf(NAMES[place.index]) : BLANK;
}

// The keys are those of M/E 1 to 3 and program/preset.
constexpr u8 meOf(const Place& place) { return static_cast<u8>((place.index + 1) % (CD_ME3 + 1)); }

// Sends nothing. It changes which M/E the signal keys stand for, and with that what the next press
// on one of them sends.
void CmdFunc_DveME(Section& section, const Touch& touch) { section.chooseSignalME(meOf(touch)); }
bool isSignalME(const Section& section, const Place& place)
{
    // With a plain input on the bus and no choice made for it, none of the four lamps is lit.
    return section.hasSignalME() && section.signalME() == meOf(place);
}

}  // namespace

// The M/E whose signal the bus has, until the operator chooses another one.
bool CAUXGroup::hasSignalME() const { return signalChoice == target() || sourceOf(busAt(target())).isExtended(); }

u8 CAUXGroup::signalME() const
{
    const TVideoInputNumber source = sourceOf(busAt(target()));
    // A choice made for this very bus goes before the M/E in its source. If the bus has a plain
    // input, the shared value auxDVEDelegation is used even without a choice.
    const u8 me = source.isExtended() && signalChoice != target() ? source.me : panelState().chosen.auxDVEDelegation;
    // Anything above the half M/E counts as program/preset, so callers can build addresses from
    // the result.
    return me <= CD_HALF_ME ? me : u8{CD_PP};
}

void CAUXGroup::chooseSignalME(u8 me)
{
    // The choice is tied to the bus: with another target, signalChoice no longer matches and the
    // source of that bus leads again. The M/E itself is kept in the panel's state and outlives the
    // change.
    signalChoice = target();
    panelState().chosen.auxDVEDelegation = me;
}

void CAUXGroup::followSignalME(TCmdDestObj object, u8 kw)
{
    // Goes through the router buses too. If several buses have the object, the last one with a
    // signal sets the M/E.
    for (int bus = AUX_1; bus < MENU_1; ++bus) {
        const Bus one = busAt(bus);
        // kw 0 stands for any keyword. Otherwise it must be the one of the bus or the one that
        // carries signals, as either can change the source.
        if (one.object != object || (kw != 0 && kw != one.kw && kw != keywordOfSignals(object)))
            continue;
        // Gives up the operator's choice, so that the lamps and keys go by the new source. A plain
        // input also ends the choice but leaves auxDVEDelegation alone.
        if (signalChoice == bus)
            signalChoice = NO_CHOICE;
        if (const TVideoInputNumber source = sourceOf(one); source.isExtended() && source.me <= CD_HALF_ME)
            panelState().chosen.auxDVEDelegation = source.me;
    }
}

void followSignalME(TCmdDestObj object, u8 kw)
{
    // Without an aux section there is nothing to follow.
    if (CAUXGroup* const section = CAUXGroup::GetInstance())
        section->followSignalME(object, kw);
}

// --- which bus -------------------------------------------------------------------------------------------------------

// The source whose key is held goes to the bus that is chosen now. What the key stands for by then doesn't matter.
static bool CheckForPressedInputButton(const Section& section, int target)
{
    constexpr int MEMORY_KEY = 0x60, MEMORY_KEYS = 16;
    // Those of program/preset count before those of M/E 1 to 3: the outputs, the previews, the clean output.
    static constexpr int OUTPUTS[] = {0x23, 0x20, 0x21, 0x22, 0x27, 0x24, 0x25, 0x26, Section::LAST_OUTPUT};
    // The input is looked up on the bus about to be chosen, not on the present one, so the same
    // key may give another source there.
    const CXBarGroup::Bus bus = Section::busAt(target);
    const auto take = [&](u8 input) {
        // Larger values count as no source; the search then goes on with the next held key. The
        // first one that is taken ends it, so one source at most is sent.
        const bool isInput = input <= 0xF0;
        if (isInput) {
            traceSource(section, bus, input);
            send(select(bus, input), 1);
            follow(input);
        }
        return isInput;
    };
    const auto takeHeld = [&](int key) {
        const Touch* const press = section.pressOf(key);
        // Keys pressed as soft keys don't stand for a source.
        return press != nullptr && !menus.has(press->delegation) &&
               take(bus.GetInput(section.GetBusRowLevel(PROGRAM_ROW), key));
    };
    for (int key = 0; key < Section::KEYS; ++key)
        if (takeHeld(key))
            return true;
    if (std::ranges::any_of(OUTPUTS, takeHeld))
        return true;
    // The memory keys come last, and go by the delegation that they had when pressed. By now they
    // may show another use.
    for (int key = MEMORY_KEY; key < MEMORY_KEY + MEMORY_KEYS; ++key)
        if (const Touch* const press = section.pressOf(key);
            press != nullptr && outputs.has(press->delegation) && take(GetMEOutput(*press)))
            return true;
    return false;
}

// While the macro key of a key row is held, that row takes the bus.
static void attachMacroKeys(int target)
{
    // Rows that the panel doesn't have give no instance and are passed over.
    for (int row = 0; row < PANEL_ROWS; ++row)
        if (CXBarPPGroup* const keys = CXBarPPGroup::GetInstance(row);
            keys != nullptr && keys->IsButtonPressed(CXBarPPGroup::MACRO_KEY))
            keys->SetMaKEMemoAuxDelegation(Section::macroNumberOf(target));
}

static int menuOf(int target)
{
    // The devices and their menus lie in the same order, so VIDEO_STORE + 2 gives MENU_1 + 2. A
    // target without a menu gives -1.
    return Range(Section::VIDEO_STORE, Section::DVE_1 - 1).has(target) ? Section::MENU_1 + target - Section::VIDEO_STORE
                                                                       : -1;
}

// A device that is chosen once more may open its soft keys.
static bool opensMenu(const Section& section, int target)
{
    // A menu is a target of its own. Once it is open, target() is no longer the device, so the
    // next press on the device's key doesn't count as again and chooses the bus. The magic buttons
    // open the menu at the first press, whatever the setting.
    const bool isAgain = section.target() == target && panelState().personal->auxDoubleClickMenuEnabled != 0;
    return menuOf(target) >= 0 && (isAgain || MagicButtonsPressed(MAGIC_ARROWS_MATTE1));
}

// A DVE shows its far side as long as its key is held.
static void chooseBus(Section& section, const Touch& touch)  // argument: the function of the first key
{
    const int now = section.target(), level = section.GetBusRowLevel(PROGRAM_ROW),
              function = touch.argument + touch.index;
    // A release matters just if its key still has the chosen DVE. Otherwise letting go of an
    // earlier key would take away the far side of a DVE that is being held now.
    if (touch.value == 0) {
        if (section.keyOf(now) == function && Section::dves.has(now))
            section.isSecondSource = false;
        return;
    }
    const int page = section.pageOf(now), target = section.chosenBy(function, page);
    // Done before the return for targets below 0, because a key row can take a bus that this
    // section can't choose. With both at -1 there is nothing to attach.
    if (const int bus = std::max(target, section.auxOf(function, page)); bus >= 0)  // also one that isn't fitted
        attachMacroKeys(bus);
    if (target < 0)
        return;
    // Leaves before the held source is looked for: opening a menu must not switch anything.
    if (opensMenu(section, target)) {
        section.choose(menuOf(target), level);
        return;
    }
    const bool isOutside = target >= Section::EXTERNAL_1;  // a router's buses are only chosen
    // The call sends the held source, so it must run once and ahead of the choice. The && spares
    // router buses from it. If a source was sent, or the bus is a router's, the section stays on
    // its level; otherwise it looks for the level that has the source.
    const auto hunt = Section::Hunt{!isOutside && !CheckForPressedInputButton(section, target)};
    const CXBarGroup::Bus bus = Section::busAt(target);
    // The video store goes through the delegation so that its menus open along with the bus; HUNT
    // there means the same as toSource here.
    if (bus.object.cd == CD_VIDEO_STORE)
        CAutoDelegation().DelegateToAuxBus(
            TDelegation{bus.object, bus.kw}.onLevel(hunt == Section::toSource ? CAutoDelegation::HUNT : level),
            openMenus);
    else
        section.choose(target, level, hunt);
    if (Section::dves.has(target))
        section.isSecondSource = true;
}

static bool isChosen(const Section& section, const Place& place)
{
    return section.keyOf(section.target()) == place.argument + place.index;
}

// Each page remembers its last bus.
static void showPage(Section& section, const Touch& touch)
{
    const TControlPanel& chosen = panelState().chosen;
    // The menus have no pages, so the page keys rest while one is open.
    if (section.target() >= Section::MENU_1)
        return;
    // Inside and outside pages are counted from bases of their own. From page 0, the second key
    // wants 0 + 1 + 1 = 2 and shows it; pressed again, it finds 2 already there and returns to
    // page 0.
    const int now = section.pageOf(section.target()),
              first = now >= Section::FIRST_OUTSIDE ? Section::FIRST_OUTSIDE : 0, wanted = first + touch.index + 1,
              page = now == wanted ? first : wanted;
    // The remembered bus may lie on another page, and a page beyond the array has none. The check
    // below then takes the first bus of the page.
    const int last = page < std::ssize(chosen.lastAuxDelegation) ? chosen.lastAuxDelegation[page] : 0;
    section.choose(section.pageOf(last) == page ? last : section.firstOf(page), section.GetBusRowLevel(DISPLAY_ROW));
}

static std::string pageName(const Section& section, const Place& place)
{
    const int now = section.pageOf(section.target()),
              page = (now >= Section::FIRST_OUTSIDE ? int{Section::FIRST_OUTSIDE} : 0) + place.index + 1;
    // The page on show keeps its name even if it has no first bus, so the key that leads back from
    // it isn't blank.
    const bool isThere = section.target() < Section::MENU_1 && (page == now || section.firstOf(page) >= 0);
    return isThere ? "PAGE " + std::to_string(place.index + 2) : "";
}

static bool isPage(const Section& section, const Place& place)
{
    const int page = section.pageOf(section.target());
    // Outside pages don't start at 0, so the first key needs a test of its own for the second of
    // them.
    return page == place.index + 1 || (page == Section::FIRST_OUTSIDE + 1 && place.index == 0);
}

static void CmdFunc_ExternAux(Section& section, const Touch&)
{
    // Goes back and forth between inside and router buses. A remembered bus from the wrong side is
    // replaced by AUX_1 or EXTERNAL_1. With a menu open, neither branch applies and the key does
    // nothing.
    const auto& last = panelState().chosen.lastAuxDelegation;  // of each page
    const int lastInside = last[0], lastOutside = last[Section::FIRST_OUTSIDE];
    const int now = section.target(), level = section.GetBusRowLevel(DISPLAY_ROW);
    constexpr Range external{Section::EXTERNAL_1, Section::MENU_1 - 1};
    if (external.has(now))
        section.choose(lastInside < Section::EXTERNAL_1 ? lastInside : int{Section::AUX_1}, level);
    else if (now < Section::EXTERNAL_1)
        section.choose(external.has(lastOutside) ? lastOutside : int{Section::EXTERNAL_1}, level);
}
static bool isExternal(const Section& section, const Place&)
{
    return !isInside(section) && section.target() < Section::MENU_1;
}

// --- soft keys -------------------------------------------------------------------------------------------------------

static SoftKeyPlace softKeyAt(const Place& place)
{
    // Soft keys are numbered on across the levels: key 3 on level 1 is number KEYS + 3.
    return {place.object.address(), CXBarGroup::KEYS * place.object.level + place.index};
}
static void CmdFunc_Menu(const Touch& touch) { pressSoftKey(softKeyAt(touch)); }
static Lamp isSoftKeyLit(const Place& place) { return softKeyLamp(softKeyAt(place)); }
static Cell softKeyName(const Place& place) { return softKeyText(softKeyAt(place)); }

// Turns each soft key that is held, not just the first. The result tells the caller if there was
// one; without a section it is false.
bool SendMenuAnalogValue(int steps)
{
    const Section* const section = Section::GetInstance();
    bool isHeld = false;
    for (int key = 0; section != nullptr && key < CXBarGroup::KEYS; ++key) {
        const int delegation = section->GetDelegation(key);
        if (!menus.has(delegation) || !section->IsButtonPressed(key))
            continue;
        Place place{key, delegation, key};
        // softKeyAt() takes the address and the level from the object, so it must be filled in
        // before the call.
        place.object = section->GetCdCoFromDelegation(delegation, CD_PP);
        turnSoftKey(softKeyAt(place), steps);
        isHeld = true;
    }
    return isHeld;
}

// --- names -----------------------------------------------------------------------------------------------------------

// Signals are named for their M/E, in small letters when all of them cut.
static Cell nameOfSource(int target)
{
    static constexpr std::string_view MES[] = {"-PP-", "-M1-", "-M2-", "-M3-", "-Mh-"};
    const CXBarGroup::Bus bus = Section::busAt(target);
    const TVideoInputNumber source = sourceOf(bus);
    if (!source.isExtended())
        return nameOf(bus, source.input);
    // One fill among the signals is enough for capitals. A second source is written small even if
    // it is a fill, and an M/E beyond the five names gives a blank.
    const bool hasFill = hasSource(bus, [](TVideoInputNumber any) { return any.isExtended() && any.signal == FILL; });
    return source.me < std::size(MES)
               ? cellOf(MES[source.me], hasFill && !bus.isSecondSource() ? Letters::upper : Letters::lower)
               : BLANK;
}

static Cell busName(const Section& section, const Place&) { return nameOfSource(section.target()); }

// The last four keys do what the operator has chosen.
int CAUXGroup::busBeside(int function) const
{
    // These functions aren't fixed to a key. The key beside the display is looked up, its
    // programmed function read, and that turned back into a function of this group. A key
    // programmed for something else gives -1 and a blank display.
    if (Range(ME_KEYS, ME_KEYS + 3).has(function)) {
        const int keys[] = {0x43, 0x45, 0x47, layout == MIXED ? 0x33 : 0x40};
        const int chosen = programmed(keys[function - ME_KEYS]) - FUNCTIONS;
        if (!Range(BUS_OF_PP, BUS_OF_ME3).has(chosen))
            return -1;
        // Program/preset comes first among the functions but last among the keys, so BUS_OF_PP
        // becomes ME_KEYS + 3 and BUS_OF_ME1 becomes ME_KEYS.
        function = ME_KEYS + (chosen == BUS_OF_PP ? 3 : chosen - BUS_OF_ME1);
    }
    const int now = target(), page = pageOf(now);
    const bool isOutside = page >= FIRST_OUTSIDE && function >= DEVICE_KEYS;
    // If the key has the present bus, that one is shown, not what a further press would choose.
    // The device keys are blank on outside pages. While a menu is open its own target is passed
    // over.
    return keyOf(now) == function && now < MENU_1 ? now : isOutside ? -1 : chosenBy(function, page);
}

static Cell nameOfChoice(const Section& section, const Place& place)
{
    const int target = section.busBeside(Section::CHOOSE + place.index);
    return target >= 0 ? nameOfSource(target) : BLANK;
}

// The line of the sources is called like the bus that they go to.
static const char* lineName(const Section& section, const Place&)
{
    return destinationOf(Section::macroNumberOf(section.target())).name.data();
}

// What a key would choose: the buses have names of their own.
static const char* choiceName(const Section& section, const Place& place)
{
    const int target = section.chosenBy(place.argument + place.index, section.pageOf(section.target()));
    return destinationOf(target < 0 ? -1 : Section::macroNumberOf(target)).name.data();
}

// --- the keys --------------------------------------------------------------------------------------------------------

static constexpr Command enable(u8 kw) { return toggle(kw).to(CAppSettings::ADDRESS); }

// An index counts from the start of its row, and the number at the end of a row is added to it:
// the key for BUS_OF_ME2 has index 1 and gives chooseBus() the function ME_KEYS + 1. Changing
// where a row starts shifts what its keys do. Keys 0x60 to 0x6F have four rows, told apart by
// delegation ranges that don't overlap, and the rows for menus stand ahead of those for the same
// keys in general.
Rows CAUXGroup::keys() const
{
    // clang-format off
    static constexpr auto all = rows<CAUXGroup>({
        {{0x00, 0x1F}, menus, names<softKeyName>, calls<CmdFunc_Menu>, lit<isSoftKeyLit>},
        {{0x20, 0x31}, menus},
        {{0x00, 0x28}, names<sourceOnKey>, first<takeInput>, sends<CmdFunc_Input>, calls<holdSource>, delegates<followInput>,
                       lit<sourceLamp>, comesBack},
        {{0x29, 0x2D}, inside, names<signalOnKey>, calls<sendSignals<signalOfKey>>, lit<isSignal>},
        {{0x2E, 0x31}, "M/E 1|M/E 2|M/E 3|PP", calls<CmdFunc_DveME>, lit<isSignalME>},

        {{0x32, 0x45}},  // by layout and installation
        {0x47},
        {{0x5B, 0x5F}},
        {0x7F},
        {{0xE7, 0xE8}},
        {0xEE},
        {{FUNCTIONS + CHOOSE, FUNCTIONS + MIXED_KEYS + 1}, names<choiceName>, calls<chooseBus>, onRelease, lit<isChosen>, CHOOSE},
        {FUNCTIONS + BUS_OF_PP, names<choiceName>, calls<chooseBus>, lit<isChosen>, ME_KEYS + 3},
        {{FUNCTIONS + BUS_OF_ME1, FUNCTIONS + BUS_OF_ME3}, names<choiceName>, calls<chooseBus>, lit<isChosen>, ME_KEYS},
        {{FUNCTIONS + SECOND_PAGE, FUNCTIONS + FOURTH_PAGE}, names<pageName>, calls<showPage>, lit<isPage>},
        {0xEC, "EXT AUX", calls<CmdFunc_ExternAux>, lit<isExternal>},
        {0xEA, names<levelName>, calls<CmdFunc_2nd3rd>, onRelease, lit<isLevel>, 1},
        {0xEB, names<levelName>, calls<CmdFunc_2nd3rd>, onRelease, lit<isLevel>, 2},

        {0x48, "AUX ON", enable(CAppSettings::AuxCPEnable)},
        {0x49, "VTR ON", enable(CAppSettings::VtrEnable)},
        {0x4A, "EDIT ON", enable(CAppSettings::EditEnable)},
        {0x4B, "GPI ON", enable(CAppSettings::GpiEnable)},
        {0x52, "GPO ON", enable(CAppSettings::GpoEnable)},

        {{0x56, 0x5A}},
        {{0x60, 0x6F}, macros, names<nameOfMacro>, calls<CmdFunc_MemoMaKE>, lit<lampOfMacro>},
        {{0x60, 0x6F}, registers, names<memoryName>, sends<CmdFunc_MemoTiME>, lit<memoryLamp>},
        {{0x60, 0x6F}, signals, names<signalOnMemoryKey>, calls<sendSignals<signalOfMemoryKey>>, lit<isSignalOfMemoryKey>},
        {{0x60, 0x6F}, outputs, names<outputName>, first<prepareOutput>, sends<CmdFunc_MemoMEOutput>, lit<isOutput>},
        {{0x70, 0x75}, names<memoryUseName>, calls<CmdFunc_MemoDel>, lit<isMemoryUse>},
        {{0x76, 0x78}, names<memoryMEName>, calls<CmdFunc_MemoME>, lit<isMemoryME>, 1},
        {0x79, names<memoryMEName>, calls<CmdFunc_MemoME>, lit<isMemoryME>, 0},
        {0x7D, names<memoryMEName>, calls<CmdFunc_MemoME>, lit<isMemoryME>, 5},
        {{0x7A, 0x7C}, names<memoryPageName>, calls<CmdFunc_MemoLevel>, onRelease, lit<isMemoryPage>, 1},
    });
    // clang-format on
    return all;
}

// Displays have numbers of their own: the memory keys 0x60 to 0x6F are named on 0x40 to 0x4F, with
// the same four ranges as in keys(), so a new use of these keys needs a row in both. The row for
// 0x50 with menus shows nothing, as a menu has no source to name.
Rows CAUXGroup::displays() const
{
    static constexpr auto all = rows<CAUXGroup>({
        {{0x00, 0x1F}, menus, shows<softKeyName>},
        {{0x00, 0x1F}, shows<keyName>, PROGRAM_ROW},
        {{0x20, 0x3F}, shows<nameOfChoice>},
        {{0x40, 0x4F}, macros, shows<nameOfMacro>},
        {{0x40, 0x4F}, registers, shows<memoryName>},
        {{0x40, 0x4F}, signals, shows<signalName>},
        {{0x40, 0x4F}, outputs, shows<outputName>},
        {0x50, menus},
        {0x50, shows<busName>},
    });
    return all;
}

Rows CAUXGroup::lines() const
{
    static constexpr auto all = rows<CAUXGroup>({
        {0x00, names<lineName>},
        {0x32, "BUS"},
        {0x60, "MEMO"},
    });
    return all;
}
