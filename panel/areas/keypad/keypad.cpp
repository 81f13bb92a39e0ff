/*
 * Runs the keypad of each panel row as a set of modes: lasting ones up to MACROS, and temporary
 * ones that hand back to lastingMode. The current mode isn't stored as such; mode() derives it
 * from the open menu and the selector in the panel state. Each mode brings its keys, lamps,
 * display lines and entry in a KeypadMode, and these are joined into tables shared by all rows. A
 * touch first checks whether the open entry was exchanged, then runs the key through the base
 * class, then notes what the entry is about; drawing starts with the same check.
 */
#include "panel/areas/keypad/keypad.h"

#include "com/core/shared_numbers.h"
#include "com/effects/channel.h"
#include "com/effects/master.h"
#include "com/memory/memory.h"
#include "panel/areas/panel_rows.h"
#include "panel/areas/text_menu/text_menu.h"
#include "panel/hardware/displays.h"
#include "panel/hardware/lamps.h"
#include "panel/hardware/model.h"
#include "panel/settings/side_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>
#include <vector>

// Filled in row order by createKeypads(), so that index and row agree. Until then GetInstance()
// returns null for every row.
static std::vector<CExtraGroup*> keypads;  // by row

void createKeypads()
{
    for (u8 row = 0; row < PANEL_ROWS; ++row)
        keypads.push_back(new CExtraGroup(row));
}

CExtraGroup::CExtraGroup(u8 newRow) : CMEControlAreaGroup(newRow, electronics::KEYPAD, MODES)
{
    TControlPanel& chosen = panelState().chosen;
    // Bit 0 tells the two memory modes apart: 0 for APP_MEMORY, 1 for ME_MEMORY. The mask keeps
    // the cast valid whatever was stored.
    lastingMode = static_cast<Mode>(chosen.memoDelegation[row] & 1);
    // Selector 0 sends mode() back to the memory mode.
    if (mode() > MACROS)  // what was entered when the panel stopped is gone
        chosen.numPad[row].selected = chosen.maKEMemoPauseMode = 0;
}

CExtraGroup* CExtraGroup::GetInstance(int row)
{
    return 0 <= row && row < std::ssize(keypads) ? keypads[static_cast<std::size_t>(row)] : nullptr;
}
std::span<CExtraGroup* const> CExtraGroup::all() { return keypads; }

const char* CExtraGroup::GetName() const
{
    static constexpr const char* NAMES[] = {"EXTRAPP_GRP", "EXTRA1_GRP", "EXTRA2_GRP", "EXTRA3_GRP"};
    return NAMES[row];
}

// --- the modes -----------------------------------------------------------------------------------------------------

namespace {

struct ModeEntry {
    const char* name;
    KeypadMode (*make)();
    u8 selector;  // by which the panel remembers it
};
// Must stand in the order of the Mode enum, because mode() turns the index found into a Mode:
// selector 8 is found at index 5, which is MACROS. The assertion below checks the count, not the
// order.
constexpr ModeEntry MODE_LIST[] = {
    {"DelMEMO_APP0", memoryMode, 0},     {"DelMEMO_ME", memoryMode, 0},    {"DelDPM", effectsMode, 5},
    {"DelRAMREC", recorderMode, 6},      {"DelMP", playerMode, 7},         {"DelMAKE", macroMode, 8},
    {"DelMENU", textMenuMode, 4},        {"DelMAKEPAUSE", pauseMode, 9},   {"DelTRANSDUR", durationMode, 1},
    {"DelSPKEYBOARD", sidePanelMode, 2}, {"DelTIMECODE", timecodeMode, 3},
};
static_assert(std::size(MODE_LIST) == CExtraGroup::MODES);

const KeypadMode& modeOf(int number)
{
    static const auto all = [] {
        std::array<KeypadMode, CExtraGroup::MODES> made;
        for (std::size_t i = 0; i < made.size(); ++i)
            made[i] = MODE_LIST[i].make();
        return made;
    }();
    // A number outside the table, such as the -1 for an unknown object, throws here, so callers
    // have to rule it out first.
    return all.at(static_cast<std::size_t>(number));
}

// The rows of all modes as one table, each row in its own mode alone.
std::vector<Row> joined(Rows common, Rows KeypadMode::*part)
{
    std::vector<Row> all(common.begin(), common.end());
    for (int mode = 0; mode < CExtraGroup::MODES; ++mode)
        for (Row row : modeOf(mode).*part) {
            // The row is a copy, so the mode's own table stays as it is.
            row.delegations = mode;
            all.push_back(row);
        }
    return all;
}

}  // namespace

CExtraGroup::Mode CExtraGroup::mode() const
{
    // The menu only covers the stored selector, which therefore still holds the mode to return to
    // when it closes.
    if (isMenuOpen)
        return TEXT_MENU;
    const u8 selected = panelState().chosen.numPad[row].selected;
    const auto found = std::ranges::find(MODE_LIST, selected, &ModeEntry::selector);
    const auto number = static_cast<Mode>(found - std::begin(MODE_LIST));
    // Three cases end in a memory mode. Selector 0 is listed twice and finds APP_MEMORY first, so
    // memoDelegation has to decide; an unknown selector gives MODES; and effects give way on the
    // half M/E, though their selector is kept and counts again once another M/E is shown.
    if (number == APP_MEMORY || number == MODES || (number == EFFECTS && effectsMe() == CD_HALF_ME))
        return static_cast<Mode>(panelState().chosen.memoDelegation[row] & 1);
    return number;
}

u8 CExtraGroup::effectsMe() const
{
    // Full keypads work on the M/E of their own row; otherwise all rows share the one shown at the
    // menu panel.
    return panelKeys().has.fullKeypads ? GetMyCD() : panelState().shownME(CControlpanelState::MENU_PANEL);
}

bool CExtraGroup::enter(Mode next, Following following)
{
    // Reports success without changing anything, so giveBack() doesn't try a second mode.
    if (isMenuOpen || next == TEXT_MENU)  // which ShowExtraMenu opens and closes
        return true;
    // Refused before anything is written, so the old mode and its entry stay as they were.
    if (!IsGroupEnabled() || next >= MODES || (next == EFFECTS && effectsMe() == CD_HALF_ME))
        return false;
    TControlPanel& chosen = panelState().chosen;
    const Mode before = mode();
    // Has to come before the selector changes, since forgetEntry() asks mode() which temporary
    // mode is being left.
    if (next <= MACROS)
        forgetEntry();
    chosen.numPad[row].selected = MODE_LIST[next].selector;
    // Both memory modes share selector 0, so this is the only record of which one was chosen.
    if (next <= ME_MEMORY)
        chosen.memoDelegation[row] = next;
    // Only a return to a lasting mode from another one counts as coming back. Temporary modes are
    // begun by takeFor().
    if (KeypadEntry* const open = entry(next); open != nullptr && next != before && next <= MACROS)
        open->comeBack();
    if (following == leadsMenus && modeOf(next).leadMenus != nullptr)
        modeOf(next).leadMenus(*this);
    return true;
}

// --- temporary modes -------------------------------------------------------------------------------------------------

void CExtraGroup::endEntries()
{
    switch (mode()) {
    case MACRO_PAUSE:
        return SetMaKEMemoPause(false);
    case SIDE_PANEL_KEYS:
        return SetSPNumericKeypad(false);
    case TIMECODE:
        return closeTimecode();
    default:
        // A pending duration is recognised by its stored value, so it ends under the text menu
        // too, where mode() no longer names it.
        if (panelState().chosen.transDuration[row] != NO_DURATION)
            SetTransDur(NO_DURATION);
    }
}

// A lasting mode takes the place of an entry, whether that was finished or not.
void CExtraGroup::forgetEntry() const
{
    // Clears the panel state directly and enters no mode, because enter() is about to write the
    // next one.
    TControlPanel& chosen = panelState().chosen;
    chosen.transDuration[row] = NO_DURATION;
    if (mode() == MACRO_PAUSE)
        chosen.maKEMemoPauseMode = 0;
    if (mode() == TIMECODE)
        chosen.timecodeDelegation = chosen.timecodeCD = chosen.timecodeCO = NO_TIMECODE;
}

void CExtraGroup::takeFor(Mode next)
{
    // Going from one temporary mode to another keeps what was remembered: from MACROS to timecode
    // and on to a duration, lastingMode is still MACROS.
    if (mode() <= MACROS)
        lastingMode = mode();
    enter(next, staysAlone);
    if (KeypadEntry* const open = entry(next))
        open->begin();
}

// The menu may have gone to the half M/E meanwhile, which has no effects.
void CExtraGroup::giveBack()
{
    // The second try is a memory mode, which enter() refuses only while the group is disabled.
    if (!enter(lastingMode, staysAlone))
        enter(static_cast<Mode>(panelState().chosen.memoDelegation[row] & 1), staysAlone);
}

CExtraGroup* CExtraGroup::thatAsks()
{
    // The first row whose duration key is held wins. A keypad showing the text menu is passed
    // over.
    const auto asking = std::ranges::find_if(
        keypads, [](const CExtraGroup* pad) { return !pad->isMenuOpen && pad->IsButtonPressed(DURATION_KEY); });
    return hasMenuPanel() && asking != keypads.end() ? *asking : nullptr;
}

bool CExtraGroup::answer(u8 timed, CExtraGroup* asking)
{
    // False tells the caller that no keypad took the duration.
    if (asking == nullptr)
        return false;
    asking->SetTransDur(timed);
    return true;
}

// --- what a mode works on --------------------------------------------------------------------------------------------

TDelegation CExtraGroup::GetCdCoFromDelegation(int delegation, u8 me) const
{
    switch (delegation) {
    case APP_MEMORY:
        return CMemo::MASTER;
    case ME_MEMORY:
        return {me, CMemo::INSTANCE};
    case TEXT_MENU:
        return PanelObject::ADDRESS;
    case SIDE_PANEL_KEYS:
        return CMpSidePanel::ADDRESS;
    case EFFECTS:
        return {};
    default:  // it works on none; but satellite panels and attached macros know a key by its object
        return {PanelObject::ADDRESS, static_cast<u8>(delegation)};
    }
}

int CExtraGroup::GetDelegationFromCdCo(const TDelegation& object) const
{
    struct Works {
        u8 cd;
        Range instances;
        Mode mode;
    };
    // This isn't the inverse of GetCdCoFromDelegation(): a recorder object with instance 2 leads
    // to PLAYERS and one with 0x11 to RECORDER, while the other way both modes give an address on
    // the panel.
    static constexpr Works ALL[] = {
        {CD_MASTER_MEMORY, 0, APP_MEMORY}, {CD_SIDE_PANEL, 1, SIDE_PANEL_KEYS},
        {CD_PANEL, 1, TEXT_MENU},          {CD_PANEL, 2, MACROS},
        {CD_RECORDER, {1, 4}, PLAYERS},    {CD_RECORDER, {0x10, 0x20}, RECORDER},
    };
    if (object.cd <= CD_HALF_ME) {
        // A memory belongs to this keypad only if it is that of its own M/E, whereas effects are
        // accepted from any M/E.
        if (object.co == CMemo::INSTANCE)
            return object.cd == GetMyCD() ? ME_MEMORY : -1;
        return Range{CTEMaster::INSTANCE, CTECommonVidObj::LAST_GLOBAL}.has(object.co) ? EFFECTS : -1;
    }
    for (const Works& each : ALL)
        if (each.cd == object.cd && each.instances.has(object.co))
            return each.mode;
    return -1;
}

bool CExtraGroup::SetDelegation(const TDelegation& to)
{
    const int found = GetDelegationFromCdCo(to);
    // The test for -1 comes first, because enter() would index the mode table with it.
    return found >= 0 && enter(static_cast<Mode>(found));
}

// --- keys ------------------------------------------------------------------------------------------------------------

static void choose(CExtraGroup& keypad, const Touch& touch)
{
    // One key serves both memories and returns to the one used last.
    const auto next =
        touch.argument == CExtraGroup::APP_MEMORY ? panelState().chosen.memoDelegation[keypad.row] & 1 : touch.argument;
    // Runs only if exactly this mode is shown. During a macro pause the macro key simply leads
    // back to MACROS, although its lamp is already lit.
    if (const auto again = modeOf(next).again; again != nullptr && keypad.mode() == next)
        again(keypad);
    keypad.enter(static_cast<CExtraGroup::Mode>(next));
}

static Lamp isChosen(const CExtraGroup& keypad, const Place& place)
{
    const int mode = keypad.mode();
    return Lamp(mode == place.argument ||
                (mode == CExtraGroup::ME_MEMORY && place.argument == CExtraGroup::APP_MEMORY) ||
                (mode == CExtraGroup::MACRO_PAUSE && place.argument == CExtraGroup::MACROS));
}

Rows CExtraGroup::keys() const
{
    static constexpr auto common = rows<CExtraGroup>({
        {EFFECTS_KEY, "EFF", calls<choose>, lit<isChosen>, EFFECTS},
        {RECORDER_KEY, "RAM REC", calls<choose>, lit<isChosen>, RECORDER},
        {PLAYERS_KEY, "PLAYERS", calls<choose>, lit<isChosen>, PLAYERS},
        {MEMORY_KEY, "MEMO", calls<choose>, lit<isChosen>, APP_MEMORY},
        {MACROS_KEY, "MACROS", calls<choose>, lit<isChosen>, MACROS},
    });
    // Built at the first call and then shared by all keypads, so a row can't hold anything that
    // differs between them.
    static const std::vector<Row> all = joined(common, &KeypadMode::keys);
    return all;
}

Rows CExtraGroup::lamps() const
{
    static const std::vector<Row> all = joined({}, &KeypadMode::lamps);
    return all;
}

KeypadEntry* CExtraGroup::entry(int inMode)
{
    // Guards modeOf() against the -1 of a satellite's object that belongs to no mode.
    const auto entryIn = inMode >= 0 ? modeOf(inMode).entry : nullptr;
    return entryIn != nullptr ? entryIn(*this, inMode) : nullptr;
}

void CExtraGroup::watch(KeypadEntry* open)
{
    // Kept even after the mode has changed, until a press gets through in touch(), so that keys
    // meant for the lost entry are still recognised.
    if (open != nullptr && open->endIfExchanged())
        ended = open;
}

// With the duration key held, Store opens the text menu on the keypad of the first row. The keys that choose the mode
// are meant for no entry. A satellite panel can finish an entry, but none that isn't open.
void CExtraGroup::touch(electronics::Kind control, int number, int value, const TDelegation* satellite)
{
    if (row == 0 && control == electronics::Kind::key && number == STORE && value != 0 && !isMenuOpen &&
        IsButtonPressed(DURATION_KEY))
        return ShowExtraMenu(true);
    // A satellite's key works in the mode of its object, which may differ from the one this keypad
    // shows.
    const int inMode = satellite != nullptr ? find(*satellite, nameCD()) : mode();
    const bool isForEntry = !Range(EFFECTS_KEY, MACROS_KEY).has(number);
    // Releases pass, so that a key pressed earlier can still be let go. The side panel's keys are
    // exempt and work without being open here.
    if (value != 0 && isForEntry && inMode > MACROS && inMode != SIDE_PANEL_KEYS && inMode != mode())
        return;
    KeypadEntry* const open = entry(inMode);
    // Must come before isMissed(), so that an exchange discovered by this very key already stops
    // it.
    watch(open);
    if (value != 0 && ended != nullptr && isForEntry && ended->isMissed())
        return;
    if (value != 0) {
        ended = nullptr;
        if (open != nullptr)
            open->begin();
    }
    CMEControlAreaGroup::touch(control, number, value, satellite);
    // Taken after the key has worked: a subject that the operator changed himself must not look
    // like an exchange at the next check.
    if (open != nullptr)
        open->note();
}

// An entry goes on after the menu, unless its machine was left meanwhile. The next digit then begins a new number.
void CExtraGroup::ShowExtraMenu(bool on)
{
    if (row != 0 || on == isMenuOpen)
        return;
    restartTextMenu();
    // Has to be written before mode() is asked below, which would otherwise still answer
    // TEXT_MENU.
    isMenuOpen = on;
    isDurationKeyAlone = false;
    if (on)
        return;
    TControlPanel& chosen = panelState().chosen;
    chosen.numPad[row].counter = 0;
    macroPause = 0;
    if (mode() != TIMECODE)
        return;
    chosen.timecodeCounter = 0;
    // The timecode was closed under the menu, so its selector is stale and the lasting mode takes
    // over.
    if (chosen.timecodeDelegation == NO_TIMECODE)
        giveBack();
}

// --- displays --------------------------------------------------------------------------------------------------------

static constexpr int CELLS = 4;  // of a line

static Cell cellOfLine(const CExtraGroup& keypad, const Place& place)
{
    const KeypadMode& mode = modeOf(place.delegation);
    return mode.line != nullptr ? cellAt(mode.line(keypad, place.index / CELLS), place.index % CELLS) : BLANK;
}

Rows CExtraGroup::displays() const
{
    static constexpr auto all = rows<CExtraGroup>({{{0, 2 * CELLS - 1}, shows<cellOfLine>}});
    return all;
}

void CExtraGroup::draw()
{
    // Checked before drawing, so that an exchanged entry is never shown with its new subject.
    watch(entry(mode()));
    CMEControlAreaGroup::draw();
    // Asked anew after the check above, because an entry's end() is free to change the mode.
    const auto [red, green, blue] = modeOf(mode()).colour;
    if (IsGroupEnabled())
        panelLamps().SetEffectsColorRGB(row, red, green, blue);
}

bool CExtraGroup::OnShowState()
{
    const TControlPanel::NumPad& entry = panelState().chosen.numPad[row];
    // Prints the mode after all fallbacks, which can differ from the stored selector.
    io::printf("CExtraGroup\n%sDelegation=%d (%s)\nTransdur :\n", STARS, mode(), MODE_LIST[mode()].name);
    io::printf("  cd     =0x%-2.2x\n  co     =0x%-2.2x\n  kw     =0x%-2.2x\n  ci     =0x%-2.2x\n  counter=%d\n%s",
               entry.cd, entry.co, entry.keyword, entry.componentIndex, entry.counter, STARS);
    return true;
}
