// A contact closes while something is on air.
#include "com/tally/gpo.h"
#include "com/core/shared_numbers.h"
#include "com/tally/tally.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/config/tally_dialog.h"
#include "menu/pages/pages.h"
#include "menu/params/tally.h"

namespace {

constexpr u8 FOLLOWS_TALLY = 0x19, FOLLOWS_NOTHING = 0xFF;

// The record that is sent to a contact as it stands in memory, so the order and sizes of the
// fields matter. As first made, it follows nothing.
struct Trigger {
    u8 code = FOLLOWS_NOTHING, cd = 0, co = 0;
    Stored<u16> colour{u16{0}}, bit{u16{0}};
};
// Three single bytes and two values of two bytes make 7; a padding byte would shift what follows
// it.
static_assert(sizeof(Trigger) == 7);

// Without a contact the result follows nothing, so both cells stay blank. cd and co aren't copied
// and remain 0; the callers here use only code, colour and bit.
Trigger triggerOf(const Control& cell)
{
    const CMessageTarget* const contact = CYMParameter(cell.parm).GetObject();
    if (!contact)
        return {};
    const UCdCoPlus& event = contact->record<TGPOApplication>().trigger;
    Trigger trigger;
    trigger.code = event.code;
    trigger.colour = event.value1;
    trigger.bit = event.value2;
    return trigger;
}

// The two values are read as colour and output only under this code; with any other the cell is
// empty.
constexpr Behaviour colour{.show = [](Look& cell, const Control& control) {
    const Trigger trigger = triggerOf(control);
    cell.text = trigger.code == FOLLOWS_TALLY ? nameOfTallyColour(trigger.colour) : "";
}};
constexpr Behaviour output{.show = [](Look& cell, const Control& control) {
    const Trigger trigger = triggerOf(control);
    cell.text = trigger.code == FOLLOWS_TALLY ? GetTallyOutBits(true).TextOf(trigger.bit) : "";
}};

// Shows the output like a plain cell, and opens the dialog for both colour and output when
// pressed.
constexpr Behaviour chooses{
    .show = output.show,
    .press =
        [](const Control& control) {
            const CYMParameter contact(control.parm);
            const Trigger now = triggerOf(control);
            const bool isFollowing = now.code == FOLLOWS_TALLY;
            Choices bits = GetTallyOutBits(false);
            const std::string title = "Select Tally Output for GPO " + std::to_string(control.line);
            CYMGPIOSelectDlg dialog(title.c_str(), bits.Elements(), CYMTable::SM_SINGLE);
            // Adding 0u makes the stored value a plain number before it is cast. A contact that
            // follows no tally starts without a colour.
            dialog.SetColor(isFollowing ? static_cast<int>(now.colour + 0u) : CYMGPIOSelectDlg::NO_COLOUR);
            dialog.table().SetSelectedValue(isFollowing ? static_cast<int>(now.bit + 0u) : 0);
            // Leaving the dialog any other way sends nothing, so the contact keeps its trigger.
            if (dialog.Control() != S_DLG_OK)
                return;
            // It follows nothing until both a colour and an output are chosen. Confirming with one
            // of them missing therefore releases the contact.
            Trigger next;
            const int bit = dialog.table().GetSelectedValue();
            if (dialog.GetColor() != CYMGPIOSelectDlg::NO_COLOUR && bit != NO_TALLY) {
                // This replaces the whole record and sets colour and bit back to 0, so they have
                // to be filled in afterwards.
                next = {FOLLOWS_TALLY, CD_TALLY, 0};
                next.colour = static_cast<u16>(dialog.GetColor());
                next.bit = static_cast<u16>(bit);
            }
            contact.SendRecord(AC_SET_ABSOLUTE, CGPO::TriggerEvent, next);
        },
};

}  // namespace

// clang-format off
const Page CYMenuConfigGPO{
    .id = MID_CONFIG_GPO,
    .base = &CYMenuConfigBase,
    .title = "GPO / Tally",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 3, 600, 276}, GPO_LINES), {
                label({0, 0, 80}, "").as(numbered<"GPO">),
                label({80, 0, 80}, {MOT_GPO, CGPO::TriggerEvent}).as(colour),
                label({160, 0, 365}, {MOT_GPO, CGPO::TriggerEvent}).as(chooses),
            }},
            modify({520, 282}, "Modify", 2),
        }},
    },
};
