// The names of the inputs, the key signals that belong to them, and the inputs that the aux buses have for good.
#include "com/model/aux_crosspoint.h"
#include "com/model/input.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/home/identifiers.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"
#include "platform/kernel/kernel.h"

namespace {

constexpr Parm of(CVideoInput::Kw kw) { return {MOT_INPUT, kw}; }

constexpr Lines inputs{
    .count = [] { return static_cast<int>(GetInputList(INPUTS_ALL).size()); },
    .at =
        [](int row) {
            Choices all = GetInputList(INPUTS_ALL);
            const int input = all.Elements()[row].value;
            return Line{.value = input, .co = input};
        },
};

// --- keys ---

// Only a linear key has levels of its own.
bool isLinear(u8 input) { return CYMParameter({MOT_INPUT, CVideoInput::EnvKeyKnown, input}).GetBoolValue(); }
// The buttons change the input of the selected line, so there must be one for it.
void workOnListedInput()
{
    Choices all = GetInputList(INPUTS_ALL);
    const CYMPopupElement* const first = all.Elements();
    for (const CYMPopupElement* each = first; each->text; ++each)
        if (each->value == workedOn(Last::INPUT))
            return;
    workOn(Last::INPUT, static_cast<u8>(first->value));
}
bool isLinearNow() { return isLinear(workedOn(Last::INPUT)); }

constexpr Behaviour ofLinearKeys{.show = [](Look& look, const Control& control) {
    if (isLinear(CYMParameter(control.parm).GetAddress().co))
        return;
    look.disabled = true;
    if (control.kind == Kind::label)
        look.text = "-";
}};

void selectKeyInput()
{
    const CYMParameter keyInput(of(CVideoInput::EnvKeyCoupled));
    const std::string title = "Select key input for " + GetVideoInputName(keyInput.GetAddress().co);
    if (const auto chosen = pick(title, GetInputList(INPUTS_ALL), keyInput.GetIntValue()))
        keyInput.SetIntValue(*chosen);
}

enum KeyInputs { MODIFY, ALL_TO_WHITE, ALL_TO_DEFAULT };

void resetKeyInputs(KeyInputs to)
{
    constexpr int WHITE = 240, BURST = 32, PAUSE_TICKS = 5;
    Choices all = GetInputList(INPUTS_ALL);
    int sent = 0;
    for (const CYMPopupElement* input = all.Elements(); input->text; ++input) {
        const auto co = static_cast<u8>(input->value);
        CYMParameter({MOT_INPUT, CVideoInput::EnvKeyCoupled, co}).SetIntValue(to == ALL_TO_WHITE ? WHITE : co);
        if (sent++ % BURST == 0)
            taskDelay(PAUSE_TICKS);
    }
}

constexpr CYMPopupElement s_popupKCReset[]{
    {"Modify", "", 0, MODIFY}, {"All to\nWhite", "", 0, ALL_TO_WHITE}, {"All to\nDefault", "", 0, ALL_TO_DEFAULT}, {},
};
constexpr Behaviour modifiesKeyInputs{
    .show =
        [](Look& look, const Control&) {
            look.text = "Modify\nKey input";
            look.value = -1;
        },
    .choose =
        [](const Control&, double what) {
            const auto to = static_cast<KeyInputs>(static_cast<int>(what));
            to == MODIFY ? selectKeyInput() : resetKeyInputs(to);
        },
};

// --- aux buses ---

constexpr Lines auxBuses{
    .count = [] { return int{CSystem::GetInstance()->GetSysOptionMaxAux()}; },
};
constexpr char AUX_NAME[] = "Aux %d";

}  // namespace

// clang-format off
const Page CYMenuInstallInput{
    .id = MID_INSTALL_INPUT,
    .base = &CYMenuInstallBase,
    .title = "Input",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, inputs), {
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

const Page CYMenuInstallKeyCouple{
    .id = MID_INSTALL_KEYER,
    .base = &CYMenuInstallBase,
    .title = "Keyer",
    .opened = workOnListedInput,
    .controls = {
        {frame({10, 42, 628, 355}, ""), {
            {table({10, 33, 520, 246}, inputs).as(worksOn<Last::INPUT>), {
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
            popup({137, 282}, "Modify key input(s)").of(s_popupKCReset).as(modifiesKeyInputs),
            toggle({237, 282}, "Linear", of(CVideoInput::EnvKeyKnown)),
            toggle({337, 282}, "Shaped\nVideo", of(CVideoInput::EnvShapedVideo)).as(ofLinearKeys),
            event({535, 282}, "Set to\nUnity", of(CVideoInput::EnvSetClipLoHiUnity)).when(isLinearNow),
            digipot(1, "Clip Hi", of(CVideoInput::EnvClipHi)).when(isLinearNow),
            digipot(2, "Clip Lo", of(CVideoInput::EnvClipLo)).when(isLinearNow),
        }},
    },
};

const Page CYMenuInstallAux{
    .id = MID_INSTALL_AUX_BUS,
    .base = &CYMenuInstallBase,
    .title = "Aux Bus",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, auxBuses), {
                label({0, 0, 250}, "").as(numbered<AUX_NAME>),
                popup({250, 0, 275}, "Select Input", {MOT_AUX, CAuxCrosspoint::PermanentInput}),
            }},
            label({12, 10, 60}, "Aux bus").left(),
            label({262, 10, 200}, "Permanent input").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};
