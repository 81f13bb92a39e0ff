/*
 * Lays out the freeze page of a key, where one button stands for fill and key together, two stand
 * for each of them alone, and three choices set whether a field or the frame is displayed.
 */
#include "com/system/system.h"
#include "menu/pages/keyers/keyers.h"
#include "menu/pages/pages.h"
#include "menu/params/worked_on.h"

namespace {

constexpr Parm fill = key(CKey::ColorCancel1), source = key(CKey::ColorCancel2), readout = key(CKey::DynColorCancel);

// The button looks pressed only while both single freezes are on, but pressing it triggers its own
// parameter and doesn't write those two here. With just the fill frozen it stays up. The |= keeps
// a disabling that was there before.
constexpr Behaviour bothFrozen{
    .show =
        [](Look& button, const Control&) {
            button.pressed = CYMParameter(fill).GetBoolValue() && CYMParameter(source).GetBoolValue();
            button.disabled |= !CSystem::GetInstance()->IsNorvexMF();
        },
    .press = [](const Control& control) { CYMParameter(control.parm).Trigger(); },
};

}  // namespace

// clang-format off
const Page CYMenuEditKeyFreeze{
    .id = MID_KEY_FREEZE,
    .base = &CYMenuEditKeyBase,
    .title = "Freeze",
    .instead = [] { return isOnMEh() ? int{MID_KEY_MODE} : 0; },
    .controls = {
        {frame({10, 115, 310, 100}, "Freeze"), {
            toggle({10, 4}, "Freeze\nFill+Key", key(CKey::NoiseReductionOn)).as(bothFrozen),
            toggle({110, 4}, "Freeze\nFill", fill),
            toggle({210, 4}, "Freeze\nKey", source),
        }},
        {frame({10, 225, 310, 100}, "Display"), {
            choice({10, 4}, "Field 1", 1, readout),
            choice({110, 4}, "Field 2", 2, readout),
            choice({210, 4}, "Frame", 0, readout),
        }},
    },
};
