// Calibrations of what the operator touches: faders, joystick and the screen itself.
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/install/install.h"
#include "menu/pages/install/touch_screen.h"
#include "menu/pages/pages.h"
#include "panel/settings/environment.h"

namespace {

// The value of such a parameter is the step that the calibration has reached. The status label
// shows it, the button moves it on, and giveUp() reads it when the page closes.
constexpr Parm step(CMpCpEnvironment::Kw kw) { return {MOT_CPENV, kw}; }
// There is no parameter behind this status: the text is worked out whenever the label is shown,
// which is why the label itself is given an empty one.
constexpr Behaviour touchScreen{
    .show = [](Look& look, const Control&) { look.text = isTouchScreenAdjusted() ? "adjusted" : "not adjusted"; },
};
constexpr Bounds STATUS{15, 35, 175, 60};  // an instruction has up to three lines

// Levers and joystick do nothing until the last step, or until somebody gives up.
void giveUp()
{
    // The two calibrations end at different values, 4 and 5, so each is compared with its own.
    // Faders left at step 3 are set to 1, while those at 4 keep their result. A joystick at 4
    // isn't finished yet and is set to 1 as well. A value that is already 1 isn't written again.
    constexpr int GIVEN_UP = 1, FADERS_ADJUSTED = 4, JOYSTICK_ADJUSTED = 5;
    for (const auto& [kw, adjusted] : {std::pair{CMpCpEnvironment::FaderAdjust, FADERS_ADJUSTED},
                                       {CMpCpEnvironment::JoystickAdjust, JOYSTICK_ADJUSTED}}) {
        const CYMParameter reached(step(kw));
        if (reached.GetIntValue() != GIVEN_UP && reached.GetIntValue() != adjusted)
            reached.SetIntValue(GIVEN_UP);
    }
}

}  // namespace

// clang-format off
const Page CYMenuInstallCalibrate{
    .id = MID_INSTALL_CALIBRATION,
    .base = &CYMenuInstallBase,
    .title = "Calibration",
    .closed = giveUp,
    .controls = {
        {frame({10, 50, 300, 120}, "Fader Calibration"), {
            label({15, 15, 175}, "Status:").left(),
            label(STATUS, step(CMpCpEnvironment::FaderAdjust)).left(),
            event({195, 15}, "", step(CMpCpEnvironment::FaderAdjust)).as(stepsOn),
        }},
        {frame({330, 50, 300, 120}, "Joystick Calibration"), {
            label({15, 15, 175}, "Status:").left(),
            label(STATUS, step(CMpCpEnvironment::JoystickAdjust)).left(),
            event({195, 15}, "", step(CMpCpEnvironment::JoystickAdjust)).as(stepsOn),
        }},
        {frame({10, 190, 300, 120}, "Touchscreen Calibration"), {
            label({15, 15, 175}, "Status:").left(),
            label(STATUS, "").left().as(touchScreen),
            tab({195, 15}, "Start\nCalibr.", MID_TS_CALIBRATE),
        }},
    },
};
