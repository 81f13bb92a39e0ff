// The panel's own settings.
#include "menu/params/tables/rows.h"
#include "menu/params/tables/tables.h"
#include "panel/hardware/model.h"
#include "panel/settings/application.h"
#include "panel/settings/control_panel.h"
#include "panel/settings/environment.h"
#include "panel/settings/personal.h"
#include "panel/state/panel_state.h"

// clang-format off
namespace shown::panelEnvironment {

using enum CMpCpEnvironment::Kw;

// The number of the step comes last in an element. The steps 0, 1, 2 and 4 are those that goOn
// works with; 3 has no text here.
constexpr CYMPopupElement s_popupFaderCal_1ME[]{
    {"Move fader to upper\nposition and press OK!", "OK", 0, 0}, {"not adjusted", "Start\nCalibr.", 0, 1},
    {"Move fader to lower\nposition and press OK!", "OK", 0, 2}, {"adjusted", "Start\nCalibr.", 0, 4}, {},
};
// The steps have to be the same as in the list for one row, since goOn does not know which of the
// two is shown.
constexpr CYMPopupElement s_popupFaderCal_multiME[]{
    {"Move all faders to upper\nposition and press OK!", "OK", 0, 0}, {"not adjusted", "Start\nCalibr.", 0, 1},
    {"Move all faders to lower\nposition and press OK!", "OK", 0, 2}, {"adjusted", "Start\nCalibr.", 0, 4}, {},
};

// A calibration goes step by step, each after the operator has done what the last one asked for.
constexpr int NOT_ADJUSTED = 1, FADERS_ADJUSTED = 4, JOYSTICK_ADJUSTED = 5;

// Answers a press according to the step reached and ignores the number it is given. The parameter
// is the step at which this calibration is complete, 4 for the faders and 5 for the joystick, so
// one function serves both.
template <int adjusted>
void goOn(const CYMParameter& value, int)
{
    const int step = value.GetIntValue();
    // From not adjusted or adjusted it starts anew at 0. From 0 it goes to 2, as 1 would mean not
    // adjusted. After that it counts up: the joystick goes from 2 to 3 and from 3 to 4.
    send(value, step == NOT_ADJUSTED || step == adjusted ? 0 : step == 0 ? 2 : step + 1);
}

// The state comes from the panel's own state and not from the value's object. Pressing goes
// through step; there is no setter.
constexpr Handling faders{
    .get = [](const CYMParameter&) -> int { return panelState().now.faderAdjustState; },
    .step = goOn<FADERS_ADJUSTED>,
    .choices = [](const CYMParameter&) -> const CYMPopupElement* {
        // One row of keys gets the text that speaks of a single fader. Just a pointer is returned,
        // without a length, so the empty element at the end of each list is needed.
        return panelKeys().rows == 1 ? s_popupFaderCal_1ME : s_popupFaderCal_multiME;
    },
};
// Its texts don't depend on the panel, so the row names the list and no choices are needed here.
constexpr Handling joystick{
    .get = [](const CYMParameter&) -> int { return panelState().now.joystickAdjustState; },
    .step = goOn<JOYSTICK_ADJUSTED>,
};

// The functions that keys have where none is chosen.
constexpr int KEYS = 35;  // of a row
// There is one entry for each key of a row, and every row uses the same ones. A missing entry
// would compile and leave a 0 at the end, so the list has to be kept at 35.
constexpr u8 s_usualFunctions[KEYS]{2,  3,  7,  22, 4,  5,  27, 18, 33, 34, 38, 39, 40, 41, 21, 1, 1, 35,
                                    23, 36, 24, 37, 25, 45, 44, 56, 55, 1,  1,  46, 47, 43, 6,  57, 54};

constexpr Handling userKey{
    .get = [](const CYMParameter& value) {
        // Index 73 is row 2, key 3. For reading, recordRow turns the row into the one that the
        // record uses; the setter sends the row as the menu counts it.
        const int row = recordRow(value.GetParm().index / KEYS), key = value.GetParm().index % KEYS;
        const auto chosen = value.GetObject()->value(UserProgrammableKey, row * KEYS + key);  // 0 also without a row
        // A stored 0 means that nothing is chosen, so the menu shows the usual function instead:
        // for key 3 of a row that is 22.
        return chosen != 0 ? static_cast<int>(chosen) : s_usualFunctions[key];
    },
    .set = [](const CYMParameter& value, int function) {
        send(value, value.GetParm().index / KEYS, value.GetParm().index % KEYS, function);
    },
};
// The buttons are numbered through, row by row: index 14 is row 3, button 2. The 20 elements in
// the table make five rows.
constexpr Handling meButton{.set = [](const CYMParameter& value, int me) {
    constexpr int BUTTONS = 4;  // of a row
    send(value, value.GetParm().index / BUTTONS, value.GetParm().index % BUTTONS, me);
}};

// The steps are 0 to 3 and 5, the end that goOn is given for the joystick. Step 4, which follows
// 3, has no text here.
constexpr CYMPopupElement s_popupJoystickCal[]{
    is(0, "Move joystick to bottom\nright corner, twist to\nleft stop and press OK!", "OK"),
    is(1, "not adjusted", "Start\nCalibr."), is(2, "Let Joystick return to\ncenter position and\npress OK!", "OK"),
    is(3, "Move joystick to top\nleft corner, twist to\nright stop and press OK!", "OK"),
    is(5, "adjusted", "Start\nCalibr."), {},
};
constexpr CYMPopupElement s_popupPgmPstMode[]{
    is(0, "Program\nPreset"), is(1, "Preset\nProgram"), is(2, "Follow\nFader"), {},
};
constexpr CYMPopupElement s_popupCutRight[]{is(0, "Cut btn\nleft"), is(1, "Cut btn\nright"), {}};
constexpr CYMPopupElement s_popupNumShiftButtons[]{is(0, "None"), is(1, "2nd"), is(2, "2nd+3rd"), {}};
// None is 5 here, while 0 means PP, so a zero is a real assignment.
constexpr CYMPopupElement s_popupMEDelAss[]{
    is(5, "None"), is(0, "PP"), is(1, "ME1"), is(2, "ME2"), is(3, "ME3"), is(4, "MEh"), {},
};

// FaderAdjust names no list because its handling picks one while the program runs. The 140 user
// keys are four rows of 35; this number, KEYS and the table of usual functions depend on each
// other.
constexpr Row rows[]{
    choice(PgmPstMode, s_popupPgmPstMode), event(LoadEnvironment), event(StoreEnvironment),
    choice(CutRight, s_popupCutRight), choice(NumShiftButtons, s_popupNumShiftButtons),
    choice(FaderAdjust, nullptr).by(faders), choice(UserProgrammableKey, s_popupUPKFunctions).of(140).by(userKey),
    choice(JoystickAdjust, s_popupJoystickCal).by(joystick),
    choice(MEDelAssignment, s_popupMEDelAss).of(20).by(meButton),
};

}  // namespace shown::panelEnvironment

namespace shown::personal {
using enum CMpCpPersonalSettings::Kw;
constexpr CYMPopupElement s_popupOnAirHLMode[]{is(0, "Red\nLight", "Red"), is(1, "Bright\nLight", "Bright"), {}};
constexpr CYMPopupElement s_popupMacroPlayMode[]{
    is(0, "Function\nonly", "Function"), is(1, "Function\n& Macro", "Fct & Macro"), is(2, "Macro\nonly", "Macro"),
    {},
};
constexpr CYMPopupElement s_popupMomentaryMode[]{is(0, "Latch Mode"), is(1, "Moment. Mode"), is(2, "Touch Mode"), {}};

constexpr Row rows[]{
    percent(LowLight), percent(DigipotGain).between(0, 4095), onOff(EnableAsync),
    choice(MaKEMemoAttachmentPlayMode, s_popupMacroPlayMode), choice(MomentaryMode, s_popupMomentaryMode),
    onOff(MaKEMemoAttachmentBlinking), choice(OnAirHighlightMode, s_popupOnAirHLMode), onOff(AskEditModeLeaveAMM),
    percent(LCDContrast), percent(MLCDContrast), percent(TFTBacklightIntensity), percent(LCDBacklightIntensity),
};
}  // namespace shown::personal

namespace shown::controlPanel {
using enum CMpControlPanel::Kw;
// The long texts say just the direction, so 1 and 3 read alike, as do 2 and 4; the short texts
// tell TFTP from FTP.
constexpr CYMPopupElement s_popupFileXferMode[]{
    is(0, "idle", "Idle"), is(1, "downloading data", "TFTP Get"), is(2, "uploading data", "TFTP Put"),
    is(3, "downloading data", "FTP Get"), is(4, "uploading data", "FTP Put"), is(255, "aborting transfer", "abort"),
    {},
};
constexpr CYMPopupElement s_popupFileXferError[]{
    is(0, "none"), is(1, "couldn't open local file"), is(2, "couldn't set up transfer"), is(3, "transfer failed"),
    {},
};

// A file transfer takes three rows: what it is doing, how far it has come and what went wrong. The
// first and the last have a 0 for idle and for no error.
constexpr Row rows[]{
    number(YMenuTableIncr), real(YMenuDPMZoom), effectTime(YMenuDPMOffset), choice(FileTransfer, s_popupFileXferMode),
    megabytes(FileTransferProgress), choice(FileTransferError, s_popupFileXferError),
};
}  // namespace shown::controlPanel

namespace shown::panelApplication {
using enum CMpCpApplication::Kw;
constexpr Row rows[]{
    bits(MEDelEnableMask),
};
}  // namespace shown::panelApplication
// clang-format on

constinit const Definitions s_cpEnvParms = shown::panelEnvironment::rows, s_cpPersParms = shown::personal::rows,
                            s_cpOperatParms = shown::controlPanel::rows, s_cpAppliParms = shown::panelApplication::rows;
