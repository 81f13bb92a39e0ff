// The effects of an M/E: what they are called, and what is recalled, saved or changed.
#include "menu/controls/behaviours.h"
#include "menu/controls/chosen.h"
#include "menu/controls/menu_page.h"
#include "menu/controls/questions.h"
#include "menu/pages/effects/channels.h"
#include "menu/pages/effects/effects.h"
#include "menu/pages/home/home.h"
#include "menu/pages/pages.h"

#include <utility>

namespace {

// Lists the effects of the M/E that is worked on and lets the operator recall, save, rename, copy
// and set them up. Two effects must be kept apart: the recalled one, which the mainframe reports
// and the table marks, and the chosen one, which is touched in the table and which the buttons
// below act on. The columns and the locks of the buttons are read from the headers through
// effectAt. Changes go out as commands and are not entered in the headers here.
CYMParameter recalled() { return CYMParameter(master(CTEMaster::RecallRegister)); }
CYMParameter editing() { return CYMParameter(master(CTEMaster::EditMode)); }

// Each argument is cut down to one byte, so larger numbers do not fit. At least one is needed,
// since the type of the array is deduced from them. The address is that of the recall parameter.
void send(EArgClass argumentClass, u8 kw, auto... bytes)
{
    recalled().Send(argumentClass, kw, std::array{static_cast<u8>(bytes)...});
}

const CTEMasterRegHdr& effectAt(int number)
{
    // Stands in when there is no master. It is static because a reference to it is returned.
    static constexpr CTEMasterRegHdr NONE;
    const CTEMaster* const effects = masterNow();
    return effects ? effects->effect(number) : NONE;
}

// --- the chosen effect: the recalled one when the page opens or another M/E is worked on, then what is touched ---

Chosen chosen([] { return recalled().GetAddress().word(); }, [] { return recalled().GetIntValue(); });
int effectNow() { return chosen.now(); }
// It stays the same while others recall effects.
std::string chosenEffect()
{
    return std::to_string(effectNow()) + ' ' + CYMParameter(master(CTEMaster::EffectName, effectNow())).GetTextValue();
}
bool isEmpty() { return effectAt(effectNow()).isEmpty(); }
bool isLocked() { return effectAt(effectNow()).lock != 0; }

constexpr Lines effects{
    .count = [] { return CTEMaster::EFFECTS; },
    .at =
        [](int row) {
            // The mark belongs to the recalled effect, while the chosen row comes from chooses;
            // the two can differ.
            return Line{.value = row, .index = row, .isMarked = masterNow() && recalled().GetIntValue() == row};
        },
};
// A touch only chooses. Nothing is recalled until the Recall button is pressed.
constexpr Behaviour chooses{
    .show = [](Look& table, const Control&) { table.value = effectNow(); },
    .choose = [](const Control&, int number) { chosen.touch(number); },
};

// Makes a column out of a function that puts a header into words. An empty register shows a dash
// and its fields are not read.
template <std::string (*text)(const CTEMasterRegHdr&)>
constexpr Behaviour column{.show = [](Look& cell, const Control& control) {
    const CTEMasterRegHdr& effect = effectAt(control.line);
    cell.text = effect.isEmpty() ? "-" : text(effect);
}};
// Takes the number of texts from the array itself. A value beyond them, such as 3 for the
// holdmark, gives question marks instead of reading past the end.
template <std::size_t count>
std::string oneOf(const char* const (&texts)[count], u8 value)
{
    return value < count ? texts[value] : "???";
}
constexpr const char *OFF_ON[]{"off", "on"}, *HOLDMARKS[]{"off", "par", "conv"}, *LOOPS[]{"off", "loop", "bounce"};
std::string keyersOf(const CTEMasterRegHdr& effect) { return TEChannelMaskToText(effect.mEnables); }
// The comparison turns any value but 0 into index 1, so no check of the range is needed.
std::string prioritiesOf(const CTEMasterRegHdr& effect) { return OFF_ON[effect.mUsePriorities != 0]; }
std::string holdmarkOf(const CTEMasterRegHdr& effect) { return oneOf(HOLDMARKS, effect.savedHoldmarkMode); }
std::string loopOf(const CTEMasterRegHdr& effect) { return oneOf(LOOPS, effect.playbackMode); }
std::string lockOf(const CTEMasterRegHdr& effect) { return OFF_ON[effect.lock != 0]; }

// --- recall and edit ---

constexpr Behaviour recalls{
    .show =
        [](Look& button, const Control&) {
            // Only the text differs: recalling an empty register is how a new effect is made.
            button.text = isEmpty() ? "Create\nNew" : "Recall";
            // While an effect is being edited, the edit has to be ended with Save / Discard first.
            button.disabled |= editing().GetBoolValue();
        },
    .press = [](const Control&) { recalled().SetIntValue(effectNow()); },
};

enum End { SAVE, DISCARD };
constexpr CYMPopupElement s_popupEndEdit[]{
    {"Save\nChanges", "Save", 0, SAVE},
    {"Discard\nChanges", "Discard", 0, DISCARD},
    {},
};
constexpr Behaviour endsEdit{
    .show = [](Look& button, const Control&) { button.disabled |= !editing().GetBoolValue(); },
    .press =
        [](const Control& touched) {
            const auto end = [](double how) {
                // To discard, the recalled effect is loaded again before edit mode is left; to
                // save, leaving edit mode is all that is sent. The number is that of the recalled
                // effect, as another one may be chosen in the table.
                if (static_cast<int>(how) == DISCARD)
                    send(AC_SET_ABSOLUTE, CTEMaster::Load, recalled().GetIntValue());
                editing().SetBoolValue(false);
            };
            // Keeps the effect that was recalled when the question came up. The condition fails
            // once edit mode has ended or another effect is recalled, so that an answer does not
            // hit the wrong one.
            const auto isStillEdited = [effect = recalledEffect()] {
                return editing().GetBoolValue() && recalledEffect() == effect;
            };
            askChoice(touched, {.title = "Save / Discard", .choices = Choices(s_popupEndEdit)}, end, isStillEdited);
        },
};

// --- change ---

constexpr Behaviour ofEffect{.show = [](Look& look, const Control&) { look.disabled |= isEmpty(); }};
// For settings that a lock protects. The Lock toggle itself uses ofEffect instead, or a locked
// effect could not be unlocked.
constexpr Behaviour unlessLocked{.show = [](Look& look, const Control& control) {
    look.disabled |= isEmpty() || isLocked();
    if (control.kind == Kind::popup && isEmpty())
        look.text = "-";
}};

enum Change { RENAME, DELETE, CUT, COPY, PASTE, SWAP, UNDO };
constexpr CYMPopupElement s_popupModifyEffect[]{
    {"Rename", "Rename", 0, RENAME}, {"Delete", "Delete", 0, DELETE},
    {"Cut", "Cut", 1, CUT},          {"Copy", "Copy", 1, COPY},
    {"Paste", "Paste", 1, PASTE},    {"Swap", "Swap", 1, SWAP},
    {"Undo", "Undo", 1, UNDO},       {},
};

// An effect that was copied can be swapped with another one, also of another M/E.
struct Place {
    // 0xFF in both stands for no place. It shows that nothing has been copied, and it fills the
    // side that a command does not need.
    u8 me = 0xFF, number = 0xFF;
    bool operator==(const Place&) const = default;
} copied;

constexpr Behaviour names{.name = [](const Control& control, const char* text) {
    if (std::string_view(text) != "-")  // which stands for an empty register
        CYMParameter(control.parm).SetTextValue(text);
}};

constexpr Behaviour modifies{
    .show =
        [](Look& popup, const Control&) {
            const bool isThere = masterNow() != nullptr;
            // Assigns the list, so it must come before the lines that add to it. An empty,
            // unlocked register with nothing copied is left with Paste and Undo.
            if (isEmpty() || isLocked())
                popup.withheld = {RENAME, DELETE, CUT};
            // Copying leaves the effect as it is, so a lock does not prevent it.
            if (isEmpty())
                popup.withheld.push_back(COPY);
            // Pasting into an empty register is allowed; it needs only a master and no lock.
            if (!isThere || isLocked())
                popup.withheld.push_back(PASTE);
            if (!isThere || isLocked() || copied == Place{})
                popup.withheld.push_back(SWAP);
        },
    .choose =
        [](const Control&, int wanted) {
            // The order of the bytes is fixed: the step, then M/E and number of the source, then
            // those of the target.
            const auto carryOut = [](CTEMaster::EditStep what, Place from, Place to) {
                send(AC_EVENT, CTEMaster::EffectCutCopyPasteSwap, what, from.me, from.number, to.me, to.number);
            };
            const Place here{recalled().GetAddress().cd, static_cast<u8>(effectNow())};
            switch (wanted) {
            case RENAME:
                // Without a page to type on, nothing happens. The number of the register goes into
                // the parameter of the text field, so the name reaches this effect even if another
                // one is chosen meanwhile.
                if (CYMMOMenu* const page = CYMenuHome::GetInstance()->GetPage())
                    page->Type(text({}, "", "Enter new effect name", master(CTEMaster::EffectName, here.number))
                                   .upTo(30)
                                   .as(names));
                return;
            case DELETE:
                return send(AC_EVENT, CTEMaster::DeleteEffect, here.number);
            case CUT:
                return carryOut(CTEMaster::EDIT_CUT, here, {});
            case COPY:
                // Only Copy remembers the place, for a later Swap; Cut leaves it unchanged.
                copied = here;
                return carryOut(CTEMaster::EDIT_COPY, here, {});
            case PASTE:
                return carryOut(CTEMaster::EDIT_PASTE, {}, here);
            case SWAP:
                // Swapping an effect with itself sends nothing and keeps the copied place.
                // Otherwise exchange hands over the place and clears it, so one copy serves for
                // one swap, and Swap is withheld until the next copy.
                return copied == here ? void() : carryOut(CTEMaster::EDIT_SWAP, std::exchange(copied, {}), here);
            default:
                // Undo names no place: both sides are sent as 0xFF.
                return carryOut(CTEMaster::EDIT_UNDO, {}, {});
            }
        },
};

}  // namespace

// clang-format off
const Page CYMenuEditTERegisters{
    .id = MID_DPM_SAVE_RECALL,
    .base = &CYMenuEditTETimelineTabs,
    .about = chosenEffect,
    .opened = [] { chosen.begin(); },
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            label({50, 3, 140}, "Effect name").left(),
            label({190, 3, 90}, "Keyers").left(),
            label({280, 3, 70}, "Use Prio.").left(),
            label({350, 3, 70}, "Holdmrk").left(),
            label({420, 3, 70}, "Loop").left(),
            label({490, 3, 70}, "Lock").left(),
            {table({10, 30, 600, 246}, effects).as(chooses), {
                label({0, 0, 40}, "").as(numbered<" ">),
                label({40, 0, 140}, master(CTEMaster::EffectName)),
                label({180, 0, 90}, "").as(column<keyersOf>),
                label({270, 0, 70}, "").as(column<prioritiesOf>),
                label({340, 0, 70}, "").as(column<holdmarkOf>),
                label({410, 0, 80}, "").as(column<loopOf>),
                label({490, 0, 35}, "").as(column<lockOf>),
            }},
            list({10, 280}, "Save /\nDiscard", "Save / Discard", {}).as(endsEdit),
            event({100, 280}, "Recall", master(CTEMaster::RecallRegister)).as(recalls),
            actions({190, 280}, "Modify", s_popupModifyEffect).as(modifies),
            toggle({280, 280, 70}, "Use\nPrio.", master(CTEMaster::UsePriorities)).ofLine().as(unlessLocked),
            popup({350, 280, 70}, "Holdmark", master(CTEMaster::SavedHoldmarkMode)).ofLine().as(unlessLocked),
            popup({420, 280, 70}, "Loop", master(CTEMaster::PlaybackMode)).ofLine().as(unlessLocked),
            toggle({490, 280, 70}, "Lock\nEffect", master(CTEMaster::Lock)).ofLine().as(ofEffect),
        }},
    },
};
