// The names of the inputs, the key signals that belong to them, and the inputs that the aux buses have for good.
#include "menu/params/inputs.h"
#include "com/core/shared_numbers.h"
#include "com/model/aux_crosspoint.h"
#include "com/model/input.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"

namespace {

// Names no input. Where the code needs to know which one is meant, it asks GetAddress().co;
// isLinear() names its input outright instead.
constexpr Parm of(CVideoInput::Kw kw) { return {MOT_INPUT, kw}; }

// --- keys ---

// Only a linear key has levels of its own.
bool isLinear(u8 input) { return CYMParameter({MOT_INPUT, CVideoInput::EnvKeyKnown, input}).GetBoolValue(); }
// For the controls beside the table, which follow the input worked on. Cells can't use it, as each
// line has an input of its own.
bool isLinearNow() { return isLinear(workedOn(Last::INPUT)); }

// Goes by the input in the control's own parameter, so it serves the table's cells as well as the
// button below. If the key isn't linear, both are disabled, but only the label's text becomes "-";
// the button keeps its name.
constexpr Behaviour ofLinearKeys{.show = [](Look& look, const Control& control) {
    if (isLinear(CYMParameter(control.parm).GetAddress().co))
        return;
    look.disabled = true;
    if (control.kind == Kind::label)
        look.text = "-";
}};

// The list starts at the present key input. When pick() returns nothing, the parameter isn't
// written.
void selectKeyInput()
{
    const CYMParameter keyInput(of(CVideoInput::EnvKeyCoupled));
    const std::string title = "Select key input for " + GetVideoInputName(keyInput.GetAddress().co);
    if (const auto chosen = pick(title, GetInputList(INPUTS_ALL), keyInput.GetIntValue()))
        keyInput.SetIntValue(*chosen);
}

// The popup's entries carry these values, and they come back as `what`. Whatever isn't MODIFY
// resets the key inputs, and whatever isn't ALL_TO_WHITE resets them to KeyInputs::OWN, so a
// further entry needs a branch of its own.
enum { MODIFY, ALL_TO_WHITE, ALL_TO_DEFAULT };
// clang-format off
constexpr CYMPopupElement s_popupKCReset[]{
    {"Modify", "", 0, MODIFY}, {"All to\nWhite", "", 0, ALL_TO_WHITE}, {"All to\nDefault", "", 0, ALL_TO_DEFAULT}, {},
};
// clang-format on
constexpr Behaviour modifiesKeyInputs{.choose = [](const Control&, int what) {
    if (what == MODIFY)
        selectKeyInput();
    else
        resetKeyInputs(CVideoInput::EnvKeyCoupled, what == ALL_TO_WHITE ? KeyInputs::WHITE : KeyInputs::OWN);
}};

}  // namespace

// clang-format off
const Page CYMenuInstallInput{
    .id = MID_INSTALL_INPUT,
    .base = &CYMenuInstallBase,
    .title = "Input",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, inputLines), {
                label({0, 0, 50}, "").as(inputNumber),
                text({50, 0, 100}, "", "Enter short input name", of(CVideoInput::EnvShortVideoIdent)),
                text({150, 0, 375}, "", "Enter long input name", of(CVideoInput::EnvLongVideoIdent)),
            }},
            label({12, 10, 48}, "Inp").left(),
            label({62, 10, 75}, "Name").left(),
            label({162, 10, 100}, "Long Name").left(),
            modify({62, 282}, "Modify\nName", 1),
            modify({162, 282}, "Modify\nLng Nme", 2),
        }},
    },
};

// Opening the page settles on an input from the full list, as the buttons and digipots outside the
// table need one. After that worksOn<Last::INPUT> ties the table to the same choice, which
// isLinearNow() reads. The clip levels and "Set to Unity" depend on that, while "Shaped Video" is
// only disabled for a key that isn't linear.
const Page CYMenuInstallKeyCouple{
    .id = MID_INSTALL_KEYER,
    .base = &CYMenuInstallBase,
    .title = "Keyer",
    .opened = [] { workOnOneOf(GetInputList(INPUTS_ALL)); },
    .controls = {
        {frame({10, 42, 628, 355}, ""), {
            {table({10, 33, 520, 246}, inputLines).as(worksOn<Last::INPUT>), {
                label({0, 0, 45}, "").as(inputNumber),
                label({45, 0, 100}, "").as(inputName),
                label({145, 0, 100}, of(CVideoInput::EnvKeyCoupled)),
                label({245, 0, 100}, of(CVideoInput::EnvKeyKnown)),
                label({345, 0, 100}, of(CVideoInput::EnvShapedVideo)).as(ofLinearKeys),
            }},
            label({12, 10, 120}, "Video input").left(),
            label({157, 10, 100}, "Key input").left(),
            label({257, 10, 100}, "Linear").left(),
            label({357, 10, 100}, "Shaped Video").left(),
            actions({137, 282}, "Modify\nKey input", s_popupKCReset).titled("Modify key input(s)").as(modifiesKeyInputs),
            toggle({237, 282}, "Linear", of(CVideoInput::EnvKeyKnown)),
            toggle({337, 282}, "Shaped\nVideo", of(CVideoInput::EnvShapedVideo)).as(ofLinearKeys),
            event({535, 282}, "Set to\nUnity", of(CVideoInput::EnvSetClipLoHiUnity)).when(isLinearNow),
            digipot(1, "Clip Hi", of(CVideoInput::EnvClipHi)).when(isLinearNow),
            digipot(2, "Clip Lo", of(CVideoInput::EnvClipLo)).when(isLinearNow),
        }},
    },
};

// The two cells are described once and serve each line that auxBusLines gives. The 1 of the button
// means the popup's column, counted from 0. The heading's 262 is made of the table's 10, the
// column's 250 and 2 more, so it must move along with them.
const Page CYMenuInstallAux{
    .id = MID_INSTALL_AUX_BUS,
    .base = &CYMenuInstallBase,
    .title = "Aux Bus",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, auxBusLines), {
                label({0, 0, 250}, "").as(numbered<"Aux ">),
                popup({250, 0, 275}, "Select Input", {MOT_AUX, CAuxCrosspoint::PermanentInput}),
            }},
            label({12, 10, 60}, "Aux bus").left(),
            label({262, 10, 200}, "Permanent input").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};
