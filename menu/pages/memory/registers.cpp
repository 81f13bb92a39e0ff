// The registers of a memory: what they are called, and what is stored there, recalled or changed.
#include "com/core/text.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/chosen.h"
#include "menu/controls/questions.h"
#include "menu/pages/memory/memory.h"
#include "menu/pages/pages.h"
#include "menu/widgets/dialog.h"
#include "panel/state/panel_state.h"

#include <cmath>
#include <utility>

namespace {

// --- the memory ---

CYMParameter operation() { return CYMParameter(memory(CMemo::Operation)); }
CYMParameter motion() { return CYMParameter(memory(CMemo::TapeMotion)); }

// The operator has to tell whether he keeps his changes.
bool isAsked() { return isEdited() && (isStandardMemory() || panelState().personal->askEditModeLeaveAMM != 0); }

// --- the chosen register: what the operator touches, until he turns to another memory. Others may work with it too ---

int presetNow()
{
    const CMemo* const memory = memoryNow();
    return memory ? memory->record<TMemoState>().prstRegisterIndex : 0;
}

// Gets the address of the memory worked on, by which it can tell that the operator turned to
// another one, and presetNow() as the register to start from there.
Chosen chosen([] { return operation().GetAddress().word(); }, presetNow);
int registerNow() { return chosen.now(); }

void preselect(int number) { tellMemory(AC_SET_ABSOLUTE, CMemo::Select, CMemo::PRESET, number); }

TRegisterListEntry entryOf(int number)
{
    const CMemo* const memory = memoryNow();
    return memory ? memory->registerAt(number) : TRegisterListEntry{};
}
bool isEmpty(int number) { return entryOf(number).registerType == EMPTY_REGISTER; }
// Without a memory this is true, so that Store and Edit are disabled, and renaming, deleting,
// cutting and pasting are withheld.
bool isProtected(int number) { return !memoryNow() || entryOf(number).deleteProtection != 0; }

constexpr Lines registers{
    .count = [] { return REGISTERS; },
    .at =
        [](int row) {
            const CMemo* const memory = memoryNow();
            return Line{.value = row, .isMarked = memory && memory->record<TMemoState>().pgmRegisterIndex == row};
        },
};
constexpr Behaviour chooses{
    .show = [](Look& table, const Control&) { table.value = registerNow(); },
    .choose =
        [](const Control&, int number) {
            chosen.touch(number);
            // While a register is edited, preset names that one, so a touch then moves only the
            // choice. Otherwise preset follows the touch, and a message goes out only if it
            // differs.
            if (!isEdited() && registerNow() != presetNow())
                preselect(registerNow());
        },
};

// The text function is a template argument because the lambda captures nothing, so each column
// becomes a constant of its own. An empty register shows "-" in whichever column, without text()
// being asked.
template <std::string (*text)(const TRegisterListEntry&)>
constexpr Behaviour column{.show = [](Look& cell, const Control& control) {
    const TRegisterListEntry entry = entryOf(control.line);
    cell.text = entry.registerType == EMPTY_REGISTER ? "-" : text(entry);
}};
std::string typeOf(const TRegisterListEntry& entry)
{
    return entry.registerType == SNAPSHOT ? "SN" : entry.registerType == TIMELINE ? "TL" : "-";
}
std::string shortName(const TRegisterListEntry& entry) { return std::string(shortNameOf(entry)); }
std::string name(const TRegisterListEntry& entry) { return std::string(nameOf(entry)); }
std::string lockOf(const TRegisterListEntry& entry) { return entry.deleteProtection != 0 ? "on" : "off"; }
// An unlocked timeline in register 12 with the name Intro reads "12 TL off Intro". For an empty
// register the type is "-".
std::string chosenRegister()
{
    const TRegisterListEntry entry = entryOf(registerNow());
    return std::to_string(registerNow()) + ' ' + typeOf(entry) + ' ' + lockOf(entry) + ' ' + name(entry);
}

// --- run ---

enum Waiting { FOR_NOTHING, FOR_USER, IN_PAUSE = 4, AT_KEYFRAME = 8 };
enum Motion { STANDS, PLAYS, PLAYS_BACK, PAUSES = 10 };

void recall() { tellMemory(AC_EVENT, CMemo::RecallSnapshot, registerNow(), 0xFE, 0xFF); }

// Starts a stopped memory and halts or continues a running one. The label tells which: Pause or
// Resume while the mode is neither STOP nor EDIT, otherwise Run or Cut by the way of editing in
// use.
constexpr Behaviour cuts{
    .show =
        [](Look& button, const Control&) {
            const int mode = operation().GetIntValue();
            const int waiting = CYMParameter(memory(CMemo::Pause)).GetIntValue();
            // A standing tape counts as something to resume only in these two modes; in AUTO only
            // the three kinds of waiting make the button read Resume.
            const bool canStand = mode == CMemo::CUT || mode == CMemo::FADE;
            const bool goesOn = waiting == IN_PAUSE || waiting == FOR_USER || waiting == AT_KEYFRAME ||
                                (canStand && motion().GetIntValue() == STANDS);
            button.text = mode != CMemo::STOP && mode != CMemo::EDIT ? goesOn ? "Resume" : "Pause"
                          : isAmericanMemory()                       ? "Run"
                                                                     : "Cut";
            button.disabled |= isAsked() || mode > CMemo::FADE;  // then the keypad cuts nothing either
        },
    .press =
        [](const Control&) {
            const int waiting = CYMParameter(memory(CMemo::Pause)).GetIntValue();
            // A wait for the operator or at a keyframe is ended first, and the tape motion isn't
            // touched. The last byte is 1 for FOR_USER and 0 for AT_KEYFRAME.
            if (waiting == FOR_USER || waiting == AT_KEYFRAME)
                return tellMemory(AC_SET_ABSOLUTE, CMemo::Pause, 0, waiting == FOR_USER);
            if (operation().GetIntValue() == CMemo::STOP)
                return recall();
            const bool isReverse = CYMParameter(memory(CMemo::Reverse)).GetBoolValue();
            // A pause counts as running, so PAUSES is sent both to halt and to go on from a pause.
            // PLAYS or PLAYS_BACK goes only to a tape that stands and isn't in a pause.
            const bool isRunning = waiting == IN_PAUSE || motion().GetIntValue() != STANDS;
            motion().SetIntValue(isRunning ? PAUSES : isReverse ? PLAYS_BACK : PLAYS);
        },
};

constexpr Behaviour runs{
    .show =
        [](Look& button, const Control&) {
            const int mode = operation().GetIntValue();
            button.text = mode == CMemo::STOP || mode == CMemo::EDIT ? "Auto" : "Abort";
            button.disabled |= isAsked();
        },
    .press =
        [](const Control&) {
            // AUTO carries no register number, so the chosen one has to be on preset before the
            // mode changes. In the other modes preset is left as it is.
            if (operation().GetIntValue() == CMemo::STOP)
                preselect(registerNow());
            operation().SetIntValue(CMemo::AUTO);
        },
};

// --- store and edit ---

constexpr Behaviour stores{
    .show = [](Look& button, const Control&) { button.disabled |= isEdited() || isProtected(registerNow()); },
    .press =
        [](const Control&) {
            // Kept from before the question, so that the register named in it is the one stored
            // to, even if another is chosen meanwhile.
            const int number = registerNow();
            const std::string question = "Do you really want to store the current state\nto register " +
                                         std::to_string(number) + ", overwriting its content?";
            if (confirm(question))
                tellMemory(AC_EVENT, CMemo::StoreSnapshot, number, 0xFE, 0xFF);
        },
};

// This button is on the page only while isAsked() is false. So it ends an edit only for
// americanized memories whose operator isn't to be asked; else Save / Discard is in its place. It
// ends with STOP, the value that Save sends too.
constexpr Behaviour edits{
    .show =
        [](Look& button, const Control&) {
            button.pressed = isEdited();
            button.disabled |= isProtected(registerNow());
        },
    .press =
        [](const Control&) {
            const bool ends = isEdited();
            // Editing works on the preset register, so it is set before the mode changes.
            if (!ends)
                preselect(registerNow());
            operation().SetIntValue(ends ? CMemo::STOP : CMemo::EDIT);
        },
};

constexpr int DISCARD = 3;  // in place of the mode
constexpr CYMPopupElement s_popupEndEdit[]{
    {"Save\nChanges", "Save", 0, CMemo::STOP},
    {"Discard\nChanges", "Discard", 0, DISCARD},
    {},
};
constexpr Behaviour endsEdit{
    .choose = [](const Control&, int how) { operation().SetIntValue(how); },
};

constexpr Behaviour protects{
    .show =
        [](Look& button, const Control&) {
            button.pressed = isProtected(registerNow());
            button.disabled |= isEdited();
        },
    .press =
        [](const Control&) {
            // Sends the reverse of the present state as a byte: 1 locks the register, 0 unlocks
            // it.
            tellMemory(AC_SET_ABSOLUTE, CMemo::DeleteProtect, registerNow(), !isProtected(registerNow()));
        },
};

// --- names, and registers that are moved or copied ---

enum Name : u8 { SHORT, NORMAL };
void rename(Name which)
{
    const int number = registerNow();
    const TRegisterListEntry entry = entryOf(number);
    // Captures by value, since the keyboard may call it after rename() has returned, when another
    // register may be chosen. The message is the number, which name it is, then the text.
    const auto store = [=](std::string_view text) {
        std::vector<u8> data{static_cast<u8>(number), which};
        putText(data, text);
        operation().Send(AC_SET_ABSOLUTE, CMemo::Name, data);
    };
    // The keyboard stays open while others work with the memory.
    const auto isStillThere = [=] { return nameOf(entryOf(number)) == nameOf(entry); };
    which == SHORT ? askText("Enter new 4 character name", shortName(entry), 4, store, isStillThere)
                   : askText("Enter new 8 character name", name(entry), 8, store, isStillThere);
}

// CUT and COPY must not be 0, since clipboard.change uses 0 for nothing to paste.
enum Change { RENAME_SHORT, RENAME, DELETE, CUT, COPY, PASTE };
constexpr CYMPopupElement s_popupModifyReg[]{
    {"Rename\nShort", "Rename\nShort", 0, RENAME_SHORT},
    {"Rename\nNormal", "Rename\nNormal", 0, RENAME},
    {"Delete", "Delete", 0, DELETE},
    {"Cut", "Cut", 1, CUT},
    {"Copy", "Copy", 1, COPY},
    {"Paste", "Paste", 1, PASTE},
    {},
};

// What was cut or copied is known by its number. So it can be pasted only in its own memory, and while it is there: in
// another one the number is another register's, and an empty register would delete the one that it is pasted to.
struct {
    int change = 0;  // CUT or COPY; 0: nothing to paste
    int number = 0;
    TCmdDestObj memory;
} clipboard;

bool canPaste(int number)
{
    // A cut takes the register away from its place, so its source must not be locked; a copy may
    // come from a locked one.
    const bool isThere = clipboard.memory == operation().GetAddress() && !isEmpty(clipboard.number) &&
                         (clipboard.change == COPY || !isProtected(clipboard.number));
    return clipboard.change != 0 && isThere && !isProtected(number);
}

constexpr Behaviour modifies{
    .show =
        [](Look& popup, const Control&) {
            const int number = registerNow();
            // This assigns the whole list, so it has to come before the additions below. A locked
            // register that isn't empty still offers Copy; an empty one offers at most Paste.
            if (isEmpty(number) || isProtected(number))
                popup.withheld = {RENAME_SHORT, RENAME, DELETE, CUT};
            if (isEmpty(number))
                popup.withheld.push_back(COPY);
            if (!canPaste(number))
                popup.withheld.push_back(PASTE);
        },
    .choose =
        [](const Control&, int change) {
            const int number = registerNow();
            switch (change) {
            case RENAME_SHORT:
                return rename(SHORT);
            case RENAME:
                return rename(NORMAL);
            case DELETE:
                return tellMemory(AC_EVENT, CMemo::Delete, number);
            case CUT:
            case COPY:
                // Nothing is sent yet; the register stays where it is until Paste.
                clipboard = {change, number, operation().GetAddress()};
                return;
            default:
                // Asked again, because the register may have been locked or emptied after the
                // popup was filled.
                if (!canPaste(number))
                    return;
                // A copy stays on the clipboard and can be pasted again. A cut is good for one
                // paste: std::exchange empties the clipboard and hands over the old number, as
                // that register has moved.
                if (clipboard.change == COPY)
                    tellMemory(AC_EVENT, CMemo::Copy, clipboard.number, number);
                else
                    tellMemory(AC_EVENT, CMemo::Reassign, std::exchange(clipboard, {}).number, number);
            }
        },
};

// All registers share it, so it can be typed whichever is chosen meanwhile.
constexpr Behaviour setsAutoTime{.press = [](const Control& touched) {
    const CYMParameter time(touched.parm);
    // Where rename() passes a check on its register, this passes a constant yes, as no single
    // register is involved.
    const auto always = [] { return true; };
    askNumber(
        "Set auto time", time.GetIntValue(), 0, time.GetRange(), [=](double frames) { time.SetFloatValue(frames); },
        always);
}};

// Bits for .on(). The layout is editing also while nothing is edited; leaving applies when
// isAsked(). Edit and Save / Discard share one place, so only one of them may be on the page.
enum Layout { editing = 1, leaving = 2 };

}  // namespace

// clang-format off
const Page CYMenuEditEMemTimeline{
    .id = MID_EMEM_SAVE_RECALL,
    .base = &CYMenuEditEMemTimelineTabs,
    .layout = [] { return isAsked() ? int{leaving} : int{editing}; },
    .about = chosenRegister,
    .asks = [] { chosen.touch(showProgramRegister()); },
    .controls = {
        {frame({10, 42, 620, 280}, ""), {
            {table({210, 25, 400, 246}, registers).as(chooses), {
                label({0, 0, 40}, "").as(numbered<" ">),
                label({40, 0, 40}, "").as(column<typeOf>),
                label({80, 0, 75}, "").as(column<shortName>),
                label({155, 0, 135}, "").as(column<name>),
                label({290, 0, 35}, "").as(column<lockOf>),
            }},
            label({245, 3, 40}, "Type").left(),
            label({285, 3, 70}, "Short   /").left(),
            label({360, 3, 130}, "Normal Name").left(),
            label({495, 3, 70}, "Lock").left(),
            event({10, 33}, "Cut", memory(CMemo::Operation)).as(cuts),
            choice({110, 33}, "Auto", CMemo::AUTO, memory(CMemo::Operation)).as(runs),
            event({10, 113}, "Store", memory(CMemo::StoreSnapshot)).as(stores),
            toggle({110, 113}, "Edit", memory(CMemo::Operation)).on(editing).as(edits),
            actions({110, 113}, "Save /\nDiscard", s_popupEndEdit).titled("Save / Discard").on(leaving).as(endsEdit),
            actions({10, 193}, "Modify", s_popupModifyReg).as(modifies),
            toggle({110, 193}, "Lock\nRegister", memory(CMemo::DeleteProtect)).as(protects),
        }},
        event({10, 330, 70}, "Auto\nTime", memory(CMemo::AutoTime)).as(setsAutoTime),
        toggle({80, 330}, "Normal\nReverse", memory(CMemo::FlipFlop)),
        toggle({170, 330}, "Reverse", memory(CMemo::Reverse)),
        toggle({260, 330, 70}, "View", memory(CMemo::View)),
        toggle({330, 330, 70}, "Auto\nRun", memory(CMemo::AutoRun)),
        toggle({400, 330, 70}, "Auto\nRecall", memory(CMemo::DefMemoAutoRecall)),
        event({470, 330, 70}, "Undo", memory(CMemo::UndoEdit)).when(isAmericanMemory),
        event({470, 330, 70}, "Undo", memory(CMemo::Undo)).when(isStandardMemory),
        toggle({540, 330}, "Effect\nDissolve", memory(CMemo::EffectDissolve)).when(isAmericanMemory),
        toggle({540, 330}, "Undo\nEnable", memory(CMemo::UndoEnable)).when(isStandardMemory),
    },
};
// clang-format on
