// The stills of the recorder, and which one a channel shows.
#include "com/core/shared_numbers.h"
#include "menu/pages/pages.h"
#include "menu/pages/ramrec/ramrec.h"
#include "menu/params/choices.h"

namespace {

constexpr Parm MOTION = channel(CVqVtrDev::TapeMotion);

// A stopped channel shows its input.
enum Shown { INPUT = 1, RECORDED = 2 };
int shownNow() { return CYMParameter(MOTION).GetIntValue() == TAPE_STOP ? INPUT : RECORDED; }

PairMode modeNow() { return static_cast<PairMode>(CYMParameter(pairMode(recorderChannel().co)).GetIntValue()); }

constexpr Behaviour setsMode{
    .show =
        [](Look& popup, const Control&) {
            popup.value = modeNow();
            popup.text = s_popupVideoKeyMode[popup.value].text;
        },
    .choose = [](const Control&, int mode) { CYMParameter(pairMode(recorderChannel().co)).SetIntValue(mode); },
};

// Also over a still that is there. A key alone needs one that it belongs to.
constexpr Behaviour recordsStill{
    .show =
        [](Look& button, const Control&) {
            const int number = selected(stills);
            button.disabled |= number == NO_LINE || (modeNow() == KEY_ONLY && !stills.has(number));
        },
    .press =
        [](const Control&) {
            toChannel(CRamRecChannel::RecordStill).put(stills.id(selected(stills))).Send(TO_MAINFRAME_AND_MACRO);
        },
};

template <TapeMotion motion>
constexpr Behaviour steps{.press = [](const Control& control) {
    selectLoaded();
    CYMParameter(control.parm).SetIntValue(motion);
}};

constexpr Behaviour renames{.press = [](const Control&) { renameImage(stills); }};

}  // namespace

// clang-format off
const Page CYMenuEditRamRecStills{
    .id = MID_RR_STILLS,
    .base = &CYMenuEditRamRecBase,
    .title = "Stills",
    .layout = shownNow,
    .about = selectedOne<stills>,
    .opened = selectLoaded,
    .receive = {{MOVED, takeMoved}, {JOINED, takeMoved}},
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            pairDelegation({10, 4}),
        }},
        {frame({130, 42, 500, 286}, ""), {
            {table({10, 33, 480, 246}, allStills).as(selects<stills>), stillColumns},
            label({10, 10, 50}, "No.").left(),
            label({60, 10, 100}, "Still Name").left(),
            label({350, 10, 100}, "V+K").left(),
        }},
        {frame({10, 118, 110, 100}, "Readout E/E").on(INPUT), {
            popup({10, 4}, "Readout E/E", channel(CRamRecChannel::ReadOutPlay)),
        }},
        {frame({10, 118, 110, 100}, "Readout Still").on(RECORDED), {
            popup({10, 4}, "Readout Still", channel(CRamRecChannel::ReadOutStill)),
        }},
        {frame({10, 228, 110, 100}, "Mode"), {
            popup({10, 4}, "Mode").of(s_popupVideoKeyMode).when(isSDMainframe).as(setsMode),
            pairModeButton({10, 4}).when(isHDMainframe),
        }},
        event({5, 333}, "Load\nStill", {}).as(does<loadImage, stills>),
        event({95, 333}, "Next\nStill", MOTION).as(steps<TAPE_STEP_FORWARD>),
        event({185, 333}, "Previous\nStill", MOTION).as(steps<TAPE_STEP_REVERSE>),
        event({275, 333}, "Rename\nStill", {}).as(renames),
        toggle({365, 333}, "E/E", MOTION).as(between<TAPE_STILL, TAPE_STOP>),
        event({455, 333}, "Delete\nStill", {}).when(isSDMainframe).as(does<deleteImage, stills>),
        list({455, 333}, "Modify / Delete", "Modify / Delete", {}).when(isHDMainframe).as(modifiesStills),
        event({545, 333}, "Record\nStill", {}).as(recordsStill),
    },
};
