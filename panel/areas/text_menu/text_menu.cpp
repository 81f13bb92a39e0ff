#include "panel/areas/text_menu/text_menu.h"

#include "com/core/shared_numbers.h"
#include "com/messages/command.h"
#include "panel/areas/keypad/keypad.h"
#include "panel/areas/text_menu/entries.h"
#include "panel/hardware/model.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/board/sys.h"
#include "platform/kernel/kernel.h"

#include <algorithm>
#include <optional>
#include <vector>

using Pad = CExtraGroup;
using enum EntryKind;

// --- where the operator is -------------------------------------------------------------------------------------------

namespace {

struct Level {
    Directory directory;
    int entry = 0;  // of all that its rows make
};

struct Shown {
    const Entry* row = nullptr;
    int number = 0;  // among those that the row makes
};

std::vector<Level> path{{mainDirectory()}};  // from the main directory to the one that is open

// What the operator has chosen or typed. The line shows it, and Enter takes it, as often as it is pressed.
std::optional<int> edited;
bool isCleared = false;
struct Taken {
    int before;  // the setting
    s64 at;
};
std::optional<Taken> taken;  // with Enter

int countOf(const Entry& row) { return row.own.count != nullptr ? row.own.count() : 1; }
int countOf(Directory directory)
{
    int count = 0;
    for (const Entry& row : directory)
        count += countOf(row);
    return count;
}

Shown shown()
{
    int place = path.back().entry;
    for (const Entry& row : path.back().directory) {
        if (place < countOf(row))
            return {&row, place};
        place -= countOf(row);
    }
    return {&mainDirectory().front()};
}

bool isPanelLocked() { return panelState().now.isLocked != 0; }

bool isSetting(const Entry& row) { return row.own.value != nullptr || row.object != TCmdDestObj{}; }
int heldValue(const Shown& entry)
{
    const Entry& row = *entry.row;
    return !isSetting(row)            ? row.first
           : row.own.value != nullptr ? row.own.value(entry.number)
                                      : valueOf(row.object, row.kw, entry.number);
}

// A setting is shown again once it has changed, or would have. Other choices stay until the entry is left.
bool isInHand(const Shown& entry)
{
    constexpr int TICKS_TO_CHANGE = 100;
    return edited && (!taken || !isSetting(*entry.row) ||
                      (heldValue(entry) == taken->before && ticksSince(taken->at) < TICKS_TO_CHANGE));
}
int valueOf(const Shown& entry) { return isInHand(entry) ? *edited : heldValue(entry); }

void edit(std::optional<int> value, bool clears = false)
{
    edited = value;
    isCleared = clears;
    taken.reset();
}

// From the entry that is shown to another one.
void go(auto change)
{
    if (const auto leave = shown().row->own.leave; leave != nullptr)
        leave();
    edit({});
    change();
    if (const auto enter = shown().row->own.enter; enter != nullptr)
        enter();
}

// Whoever locks the panel: the menu shows how to unlock it.
bool staysLocked()
{
    if (isPanelLocked() && (path.size() > 1 || path.front().entry != 0))
        restartTextMenu();
    return isPanelLocked();
}

}  // namespace

void restartTextMenu()
{
    go([] { path = {{mainDirectory()}}; });
}

// --- keys ------------------------------------------------------------------------------------------------------------

static void walk(Pad&, const Touch& touch)
{
    if (staysLocked())
        return;
    const int count = countOf(path.back().directory), next = (path.back().entry + touch.argument + count) % count;
    go([next] { path.back().entry = next; });
}

static void goBack(Pad& keypad, const Touch&)
{
    if (staysLocked())
        return;
    if (path.size() == 1)
        return keypad.ShowExtraMenu(false);
    go([] { path.pop_back(); });
}

static int lastOf(const Entry& row)
{
    return row.last != 0 ? row.last : static_cast<int>(std::ranges::count(row.values, '|'));
}

static int nextValue(const Shown& entry, int step)
{
    const Entry& row = *entry.row;
    const int now = valueOf(entry), last = lastOf(row);
    if (row.own.next != nullptr)
        return row.own.next(entry.number, now, step);
    return step > 0 ? (now >= last ? row.first : now + 1) : now <= row.first ? last : now - 1;
}

// A setting of the panel goes round by itself, and forward with either key.
static void step(Pad&, const Touch& touch)
{
    const Shown entry = shown();
    const Entry& row = *entry.row;
    if (staysLocked())
        return;
    if (row.kind == CHOICE || row.kind == NUMBER) {
        if (const int next = nextValue(entry, touch.argument); next != valueOf(entry))
            edit(next);
    } else if (row.kind == STEP && row.own.send != nullptr) {
        row.own.send(entry.number, nextValue(entry, touch.argument));
    } else if (row.kind == STEP) {
        CCommandSender().Send(TO_SELF, AC_INCREMENT, row.object, row.kw, u8{1});
    }
}

static void type(Pad&, const Touch& touch)
{
    constexpr int NINE_DIGITS = 100'000'000;
    const bool isLocked = staysLocked();
    const Shown entry = shown();
    if (entry.row->kind == LOCK && edited.value_or(0) < NINE_DIGITS)
        edit(10 * edited.value_or(0) + touch.index);
    else if (entry.row->kind == NUMBER && !isLocked)
        edit(entry.row->own.typed(10 * valueOf(entry) + touch.index));
}

static void clear(Pad&, const Touch&)
{
    staysLocked();
    if (const EntryKind kind = shown().row->kind; kind == LOCK || kind == NUMBER)
        edit(0, true);
}

// The number itself is told nowhere.
static void turnLock()
{
    if (edited.value_or(0) == sysPanelLockGet())
        CCommandSender().Send(TO_SELF, AC_EVENT, PanelObject::ADDRESS, PanelObject::PanelLock, u8{!isPanelLocked()});
    edit({});
}

static void enter(Pad&, const Touch&)
{
    staysLocked();
    const Shown entry = shown();
    const Entry& row = *entry.row;
    const int value = row.kind == LOCK || row.kind == DIRECTORY ? 0 : valueOf(entry);
    if (row.own.accepts != nullptr && !row.own.accepts(value))
        return edit(row.own.typed(value));
    switch (row.kind) {
    case LOCK:
        return turnLock();
    case DIRECTORY:
        return go([&] { path.push_back({directoryOf(row)}); });
    case STEP:
        return;
    default:
        taken = {heldValue(entry), ticksUp()};
        isCleared = false;
        if (row.own.send != nullptr)
            row.own.send(entry.number, value);
        else
            CCommandSender().Send(row.object.cd == CD_PANEL ? TO_SELF : TO_MAINFRAME, AC_SET_ABSOLUTE, row.object,
                                  row.kw, static_cast<u8>(value));
    }
}

// --- lamps and line --------------------------------------------------------------------------------------------------

// The keys that do something now.
static Lamp isUsable(const Place& place)
{
    const EntryKind kind = isPanelLocked() ? LOCK : shown().row->kind;
    const bool takesNumbers = kind == NUMBER || kind == LOCK;
    switch (place.number) {
    case Pad::STORE:
    case Pad::BANK:
    case Pad::EDIT:
        return Lamp(!isPanelLocked());
    case Pad::DURATION_KEY:
    case Pad::KEY_INHIBIT:
        return Lamp(!isPanelLocked() && kind != DIRECTORY);
    case Pad::ENTER:
        return Lamp(kind != STEP);
    default:
        return Lamp(takesNumbers);
    }
}

static std::string valueText(const Shown& entry)
{
    const Entry& row = *entry.row;
    const int value = valueOf(entry);
    if (isCleared && isInHand(entry) && !row.values.empty())
        return std::string(row.values);
    return row.own.text != nullptr ? row.own.text(entry.number, value) : std::string(nameAt(row.values, value));
}

// A mark for each level stands before the name of a directory.
static std::string menuLine(const Pad&, int number)
{
    constexpr char LEVEL_MARK = 2;
    const Shown entry = shown();
    if (number != 0)
        return {};
    if (isPanelLocked())
        return "UnlockPanel:";
    if (entry.row->kind == LOCK)
        return "LockPanel";
    if (entry.row->kind == DIRECTORY)
        return std::string(path.size(), LEVEL_MARK) + ' ' + std::string(entry.row->text);
    std::string line;
    for (const char letter : entry.row->text)
        if (letter == '$')
            line += valueText(entry);
        else if (letter == '@')
            line += nameAt("PP |ME1|ME2|ME3", entry.number);
        else if (letter == '#')
            line += std::to_string(entry.number + 1);
        else
            line += letter;
    return line;
}

// What was chosen or typed belongs to the line that shows it.
static std::string aboutTyped(const Pad& keypad) { return isInHand(shown()) ? menuLine(keypad, 0) : ""; }
static void dropTyped(Pad&) { edit({}); }

KeypadMode textMenuMode()
{
    static constexpr auto keys = rows<CExtraGroup>({
        {{0, 9}, DIGITS, calls<type>, lit<isUsable>},
        {Pad::CLEAR, "CLEAR", calls<clear>, lit<isUsable>},
        {Pad::ENTER, "ENTER", calls<enter>, lit<isUsable>},
        {Pad::STORE, "PREV", calls<walk>, lit<isUsable>, -1},
        {Pad::BANK, "NEXT", calls<walk>, lit<isUsable>, 1},
        {Pad::EDIT, "BACK", calls<goBack>, lit<isUsable>},
        {Pad::DURATION_KEY, "+", calls<step>, lit<isUsable>, 1},
        {Pad::KEY_INHIBIT, "-", calls<step>, lit<isUsable>, -1},
    });
    return {.keys = keys, .line = menuLine, .entry = plainEntry<aboutTyped, dropTyped>};
}
