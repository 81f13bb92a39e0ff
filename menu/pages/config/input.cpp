// What the sources are called in this production, what the virtual ones carry, and which source keys which.
#include "com/model/input.h"
#include "com/core/shared_numbers.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "platform/kernel/kernel.h"

namespace {

using Input = CVideoInput;
constexpr Parm input(Input::Kw kw) { return {MOT_INPUT, kw}; }

// In the American key mode the installation says which source keys which.
bool isCoupledHere() { return !CSystem::GetInstance()->IsAmericanizedKey(); }

// Common to both columns that point to another input. The line number is the input being edited,
// and its name completes the title. The present value is handed to the list, and when nothing is
// picked the parameter isn't written.
void choose(const Control& control, const char* title, int inputs)
{
    const CYMParameter parameter(control.parm);
    const std::string source = GetVideoInputName(static_cast<u8>(control.line));
    if (const auto chosen = pick(title + source, GetInputList(inputs), parameter.GetIntValue()))
        parameter.SetIntValue(*chosen);
}
constexpr Behaviour onlyVirtual{
    .show = [](Look& cell, const Control& control) { cell.disabled |= control.line < 224 || control.line >= 240; },
    .press = [](const Control& control) { choose(control, "Select real input for ", INPUTS_WITHOUT_INTERNAL); },
};
// Where keys aren't coupled here the text is cleared, so that no stored value is shown that
// doesn't apply.
constexpr Behaviour coupledKey{
    .show =
        [](Look& cell, const Control&) {
            if (!isCoupledHere())
                cell.text.clear();
        },
    .press = [](const Control& control) { choose(control, "Select coupled key for ", INPUTS_ALL); },
};

// The two entries differ in their last number, which tells resetsAll whether to restore the
// default.
constexpr CYMPopupElement s_popupKCReset[]{{"White", "", 0, 0}, {"Default", "", 0, 1}, {}};
// 0 sets all to white; any other value gives each input itself as its key.
constexpr Behaviour resetsAll{.choose = [](const Control&, int isDefault) {
    resetKeyInputs(Input::KeyCoupled, isDefault != 0 ? KeyInputs::OWN : KeyInputs::WHITE);
}};

}  // namespace

// The mainframe gets time to take so many commands.
void resetKeyInputs(u8 kw, KeyInputs to)
{
    // WHITE is the input number that is written. The pause is in system ticks, so its length
    // depends on the clock rate.
    constexpr int WHITE = 240, BURST = 32, PAUSE_TICKS = 5;
    int sent = 0;
    for (const auto& input : GetInputList(INPUTS_ALL)) {
        const auto co = static_cast<u8>(input.value);
        // Input 7, for instance, gets 7 when it is to key itself, and 240 for white.
        CYMParameter({MOT_INPUT, kw, co}).SetIntValue(to == KeyInputs::WHITE ? WHITE : co);
        // The count is tested before it goes up, so the pauses come after commands 1, 33, 65 and
        // so on. A hundred inputs make four pauses. The calling task is held up meanwhile.
        if (sent++ % BURST == 0)
            taskDelay(PAUSE_TICKS);
    }
}

// clang-format off
const Page CYMenuConfigKeyCouple{
    .id = MID_CONFIG_INPUT,
    .base = &CYMenuConfigBase,
    .title = "Input",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, inputLines), {
                label({0, 0, 55}, "").as(inputNumber),
                label({55, 0, 90}, input(Input::EnvShortVideoIdent)),
                text({145, 0, 80}, "", "Enter short input name", input(Input::VideoIdent)),
                text({225, 0, 95}, "", "Enter long input name", input(Input::LongVideoIdent)),
                label({320, 0, 100}, input(Input::RealInput)).as(onlyVirtual),
                label({420, 0, 110}, input(Input::KeyCoupled)).as(coupledKey),
            }},
            label({12, 10, 45}, "Input").left(),
            label({67, 10, 80}, "Inst. Name").left(),
            label({157, 10, 75}, "Name").left(),
            label({237, 10, 90}, "Long Name").left(),
            label({332, 10, 95}, "Real input").left(),
            label({432, 10, 110}, "Coupled Key").left().when(isCoupledHere),
            modify({157, 282, 70}, "Modify\nName", 2),
            modify({237, 282, 70}, "Modify\nLng N", 3),
            modify({332, 282}, "Modify\nReal Inp", 4),
            modify({432, 282}, "Modify\nCpld Key", 5).when(isCoupledHere),
            actions({532, 282, 70}, "Reset\nAll", s_popupKCReset).titled("Set all coupled keys to").as(resetsAll).when(isCoupledHere),
        }},
    },
};
