// The keypad as the panel of an effects memory: of the M/E that the row shows, or of the application. What the keys do
// stands in panel/areas/keypad/register_entry.cpp.

#include "com/core/database.h"
#include "com/core/shared_numbers.h"
#include "panel/areas/auto_delegation.h"
#include "panel/areas/copying.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/keypad/keypad_steps.h"
#include "panel/areas/keypad/register_entry.h"
#include "panel/areas/transition/transition.h"
#include "panel/hardware/model.h"
#include "panel/state/key_functions.h"
#include "panel/state/panel_state.h"

#include <algorithm>
#include <vector>

using Pad = CExtraGroup;
using Entry = RegisterEntry;

static RegisterEntry* entryOf(const Place& place) { return registerEntry(place.object.address()); }
static const TMemoState* memoryOf(const Place& place)
{
    const CMemo* const memory = CDataBase::GetInstance()->GetEntry(place.object.address());
    return memory != nullptr ? &memory->record<TMemoState>() : nullptr;
}
static TCmdDestObj memoryOf(const Pad& keypad)
{
    return keypad.GetCdCoFromDelegation(keypad.mode(), keypad.GetMyCD()).address();
}

// --- keys ----------------------------------------------------------------------------------------------------------

template <auto act>
static void onEntry(const Touch& touch)
{
    if (RegisterEntry* const entry = entryOf(touch); entry != nullptr)
        act(*entry, touch);
}

static void pressKey(RegisterEntry& entry, const Touch& touch)
{
    const auto key = static_cast<Entry::Key>(touch.argument);
    touch.value != 0 ? entry.press(key, touch.index) : entry.release(key);
}

static void typeDigit(Pad& keypad, const Touch& touch)
{
    if (RegisterEntry* const entry = entryOf(touch); entry != nullptr)
        entry->press(keypad.isHeldWithTouch(Pad::BANK) ? Entry::BANK_DIGIT : Entry::DIGIT, touch.index);
}

// The side panel goes with what is edited.
static void enter(RegisterEntry& entry, const Touch& touch)
{
    if (touch.value == 0)
        return entry.release(Entry::ENTER);
    const bool isForEdit = Range{Entry::EDIT_CONFIRM, Entry::EDIT_ASKED}.has(entry.state());
    entry.press(Entry::ENTER);
    if (isForEdit)
        CAutoDelegation::DelegateToSidepanel(touch.object.address(), SidePanelMenu::MEMORY_EDIT);
}

static void pressBank(RegisterEntry& entry, const Touch& touch)
{
    const auto key = touch.number == Pad::BANK ? Entry::BANK : Entry::BANK_NUMBER;
    const int number = touch.argument + touch.index;
    touch.value != 0 ? entry.press(key, number) : entry.release(key, number);
}

static void cut(RegisterEntry& entry, const Touch& touch)
{
    entry.press(static_cast<Entry::Key>(touch.argument), touch.argument == Entry::AUTO);
}

static void pressUndo(RegisterEntry& entry, const Touch&)
{
    entry.press(isAmericanizedMemory() ? Entry::COPY : Entry::UNDO);
}

// Held on two rows that show different memories, Store copies the register and Edit the whole content. An operator who
// does without it is asked on both rows.
static Press copyMemory(Pad& keypad, const Touch& touch)
{
    const bool isStore = touch.number == Pad::STORE;
    const auto end = [&](const Pad& pad, TCmdDestObj memory) {
        return CopyEnd{memory, pad.address(touch.number), isStore ? registerEntry(memory)->current() : CopyEnd::ALL};
    };
    if (entryOf(touch) == nullptr || touch.value == 0)
        return goesOn;
    std::vector<CopyEnd> others;
    for (const Pad* const other : Pad::all())
        if (const TCmdDestObj memory = memoryOf(*other);
            other->mode() <= Pad::ME_MEMORY && memory != touch.object.address() && registerEntry(memory) != nullptr &&
            !registerEntry(memory)->hasEnded())
            others.push_back(end(*other, memory));
    const auto source = onlyHeld(others);
    if (!source)
        return goesOn;
    if (!CopyVideoObject(*source, end(keypad, touch.object.address())))
        return goesOn;
    registerEntry(source->object)->press(isStore ? Entry::STORE : Entry::EDIT);  // its own question ends
    return isTaken;
}

static int relocateFunction(const Pad& keypad)
{
    constexpr int KEY = 7;
    const int chosen = panelState().environment->upkFunctions[keypad.row][KEY];
    return chosen != key_functions::DEF ? chosen : int{key_functions::RLC};
}

static void relocate(const Pad& keypad, const Touch& touch)
{
    RegisterEntry* const entry = entryOf(touch);
    if (entry == nullptr)
        return;
    switch (relocateFunction(keypad)) {
    case key_functions::RLC:
        return entry->relocate();
    case key_functions::R99:
        return entry->recallLast();
    case key_functions::UPS:
        return entry->recallUserPreset();
    default:
        return;
    }
}

// Held, the key opens the durations of transitions, and the text menu; alone it opens that of the memory.
static void openDuration(Pad& keypad, const Touch& touch)
{
    if (touch.value != 0)
        keypad.isDurationKeyAlone = true;
    else if (RegisterEntry* const entry = entryOf(touch); entry != nullptr && keypad.isDurationKeyAlone)
        entry->press(Entry::TIME);
}

static void inhibit(RegisterEntry& entry, const Touch& touch) { entry.inhibit(static_cast<CMemo::Kw>(touch.argument)); }
static void toggleAutoRecall(RegisterEntry& entry, const Touch&) { entry.toggleAutoRecall(); }
static void include(RegisterEntry& entry, const Touch& touch) { entry.include(static_cast<u8>(touch.argument)); }
static void includeMisc(RegisterEntry& entry, const Touch& touch) { entry.includeMisc(touch.argument + touch.index); }

// --- lamps ---------------------------------------------------------------------------------------------------------

// The digits that work, or in a bank the register on program; of the functions for a sequence, those that are on.
static Lamp isDigitLit(const Place& place)
{
    const RegisterEntry* const entry = entryOf(place);
    const TMemoState* const memory = memoryOf(place);
    if (entry == nullptr || memory == nullptr)
        return Dark;
    if (memory->operationMode == CMemo::EDIT || memory->operationMode == CMemo::ATL)
        return Lamp(entry->state() == Entry::DURATION ||
                    (entry->state() == Entry::EDITING &&
                     ((place.index == 0 && memory->loop != 0) || (place.index == 2 && memory->show != 0))));
    return Lamp(entry->state() == Entry::DURATION ||
                (memory->pgmRegisterType != EMPTY_REGISTER && entry->bank() == memory->pgmRegisterIndex / 10 &&
                 memory->pgmRegisterIndex % 10 == place.index));
}

static Lamp isAsking(const Place& place)
{
    const RegisterEntry* const entry = entryOf(place);
    return Lamp(entry != nullptr && place.argument == Entry::CLEAR
                    ? Range{Entry::CLEAR_CONFIRM, Entry::CLEARING}.has(entry->state())
                    : entry != nullptr && Range{Entry::STORE_CONFIRM, Entry::STORING}.has(entry->state()));
}

static Lamp isEditing(const Place& place)
{
    const RegisterEntry* const entry = entryOf(place);
    return Lamp(entry != nullptr &&
                (Range{Entry::EDIT_CONFIRM, Entry::LOOP_COUNT}.has(entry->state()) ||
                 memoryOf(place)->operationMode == CMemo::EDIT || memoryOf(place)->operationMode == CMemo::ATL));
}

static Lamp waitsForOperator(const Place& place)
{
    const TMemoState* const memory = memoryOf(place);
    return memory != nullptr && memory->waitStatus != 0 && memory->operationMode != CMemo::STOP &&
                   (memory->waitForWhat == 1 || memory->waitForWhat == 8)
               ? Slow
               : Dark;
}

static Lamp isBankLit(const Place& place)
{
    const RegisterEntry* const entry = entryOf(place);
    return Lamp(entry != nullptr &&
                (place.number == Pad::BANK ? entry->bank() >= 0 : entry->bank() == place.argument + place.index));
}

static Lamp isRelocating(const Place& place)
{
    const TMemoState* const memory = memoryOf(place);
    return Lamp(memory != nullptr && place.object.cd == CD_MASTER_MEMORY && memory->relocate != 0);
}

static Lamp isTiming(const Place& place)
{
    return Lamp(entryOf(place) != nullptr && entryOf(place)->state() == Entry::DURATION);
}

static Lamp isOn(const Place& place)
{
    const CMemo* const memory = CDataBase::GetInstance()->GetEntry(place.object.address());
    return Lamp(memory != nullptr && memory->value(static_cast<u8>(place.argument)) != 0);
}

static Lamp isCopying(const Place& place)
{
    return Lamp(entryOf(place) != nullptr && Range{Entry::GET, Entry::PUT}.has(entryOf(place)->state()));
}

static Lamp runs(const Place& place, bool isAuto)
{
    return memoryRunLamp(CDataBase::GetInstance()->GetEntry(place.object.address()), isAuto);
}

static Lamp cutLamp(const Place& place)
{
    const TMemoState* const memory = memoryOf(place);
    return !isAmericanizedMemory() ? runs(place, false) : Lamp(memory != nullptr && memory->effectDissolve != 0);
}
static Lamp autoLamp(const Place& place)
{
    return !isAmericanizedMemory() ? runs(place, true) : Lamp(entryOf(place) != nullptr && entryOf(place)->isShifted());
}
static Lamp runLamp(const Place& place)
{
    return !isAmericanizedMemory() ? Dark : std::max(runs(place, false), runs(place, true));
}

static Lamp isIncluded(const Place& place)
{
    const TMemoState* const memory = memoryOf(place);
    if (memory == nullptr)
        return Dark;
    if (memory->relocate != 0)
        return Lamp(memory->relocation[1] == place.argument);
    const auto count = std::min<std::size_t>(memory->numDefineMemoObjects, TMemoState::MEMBERS);
    return Lamp(std::ranges::any_of(std::span(memory->defineMemo).first(count), [&](const TMemoState::Member& member) {
        return member.object.cd == place.argument && member.isIncluded != 0;
    }));
}

static Lamp isMiscIncluded(const Place& place)
{
    const TMemoState* const memory = memoryOf(place);
    return Lamp(memory != nullptr && memory->relocate == 0 &&
                (memory->defineMemoGroups >> (place.argument + place.index) & 1) != 0);
}

// --- names ---------------------------------------------------------------------------------------------------------

static const char* relocateName(const Pad& keypad, const Place&)
{
    return key_functions::at(relocateFunction(keypad)).name;
}
static const char* undoName(const Place&) { return isAmericanizedMemory() ? "COPY" : "UNDO"; }
static const char* cutName(const Place&) { return isAmericanizedMemory() ? "DISS" : "CUT"; }
static const char* autoName(const Place&) { return isAmericanizedMemory() ? "SHIFT" : "AUTO"; }

// --- the mode ------------------------------------------------------------------------------------------------------

static std::string memoryLine(const Pad& keypad, int number)
{
    const RegisterEntry* const entry = registerEntry(memoryOf(keypad));
    return entry == nullptr ? "" : hasTwoLines() ? entry->line(number) : entry->onlyLine();
}

static KeypadEntry* entryIn(Pad& keypad, int mode)
{
    return registerEntry(keypad.GetCdCoFromDelegation(mode, keypad.GetMyCD()).address());
}

static void leadMenus(Pad& keypad)
{
    const TCmdDestObj memory = memoryOf(keypad);
    if (registerEntry(memory) == nullptr)
        return;
    CAutoDelegation::DelegateToYMenu({memory.cd, memory.co, MID_EMEM});
    CAutoDelegation::DelegateToSidepanel(memory, SidePanelMenu::MEMORY);
}

KeypadMode memoryMode()
{
    // clang-format off
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9},                  DIGITS,              calls<typeDigit>,                 lit<isDigitLit>},
        {Pad::CLEAR,              "CLEAR",             calls<onEntry<pressKey>>,         lit<isAsking>,     Entry::CLEAR},
        {Pad::ENTER,              "ENTER",             calls<onEntry<enter>>,            lit<waitsForOperator>, onRelease},
        {Pad::STORE,              "STORE",             calls<onEntry<pressKey>>,         lit<isAsking>,     Entry::STORE, first<copyMemory>},
        {Pad::BANK,               "BANK",              calls<onEntry<pressBank>>,        lit<isBankLit>,    onRelease},
        {Pad::EDIT,               "EDIT",              calls<onEntry<pressKey>>,         lit<isEditing>,    onRelease, Entry::EDIT, first<copyMemory>},
        {Pad::RELOCATE,           names<relocateName>, calls<relocate>,                  lit<isRelocating>},
        {{Pad::BANK_0, Pad::BANK_2}, "BANK 0|BANK 1|BANK 2", calls<onEntry<pressBank>>,  lit<isBankLit>,    onRelease, 0},
        {{Pad::BANK_3, Pad::BANK_7}, "BANK 3|BANK 4|BANK 5|BANK 6|BANK 7", calls<onEntry<pressBank>>, lit<isBankLit>, onRelease, 3},
        {Pad::DURATION_KEY,       "DUR",               calls<openDuration>,              lit<isTiming>,     onRelease},
        {Pad::KEY_INHIBIT,        "KEY INH",           calls<onEntry<inhibit>>,          lit<isOn>,         CMemo::KeyXptDisable},
        {Pad::BACKGROUND_INHIBIT, "BGD INH",           calls<onEntry<inhibit>>,          lit<isOn>,         CMemo::BgdXptDisable},
        {Pad::UNDO,               names<undoName>,     calls<onEntry<pressUndo>>,        lit<isCopying>},
        {Pad::CUT,                names<cutName>,      calls<onEntry<cut>>,              lit<cutLamp>,      Entry::CUT},
        {Pad::AUTO,               names<autoName>,     calls<onEntry<cut>>,              lit<autoLamp>,     Entry::AUTO},
        {Pad::PP,                 "PP",                calls<onEntry<include>>,          lit<isIncluded>,   CD_PP},
        {Pad::ME_1,               "M/E 1",             calls<onEntry<include>>,          lit<isIncluded>,   CD_ME1},
        {Pad::ME_2,               "M/E 2",             calls<onEntry<include>>,          lit<isIncluded>,   CD_ME2},
        {Pad::ME_3,               "M/E 3",             calls<onEntry<include>>,          lit<isIncluded>,   CD_ME3},
        {{Pad::MISC_INTERNAL, Pad::MISC_EXTERNAL}, "MISC INT|MISC EXT", calls<onEntry<includeMisc>>, lit<isMiscIncluded>, 4},
        {Pad::AUTO_RECALL,        "AUTO RCL",          calls<onEntry<toggleAutoRecall>>, lit<isOn>,         CMemo::DefMemoAutoRecall},
    });
    static constexpr auto lamps = rows<CExtraGroup>({{Pad::MISC_EXTERNAL + 1, lit<runLamp>}});
    // clang-format on
    return {.keys = keys,
            .lamps = lamps,
            .line = memoryLine,
            .leadMenus = leadMenus,
            .entry = entryIn,
            .colour = {32, 32, 0}};
}
