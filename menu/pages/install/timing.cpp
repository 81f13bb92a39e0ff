// How the switcher locks to the reference of its house, and which of its buses don't run with it.
#include "com/core/shared_numbers.h"
#include "com/model/async_detector.h"
#include "com/model/aux_crosspoint.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "menu/controls/phase_display.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"
#include "menu/params/inputs.h"

namespace {

using Environment = CMfEnvironment;
constexpr Parm mainframe(Environment::Kw kw, u16 index = 0) { return {.type = MOT_MFENV, .kw = kw, .index = index}; }

// --- the video standard ---

constexpr int AUTOMATIC_SD = -1, AUTOMATIC_HD = 0;  // the switcher finds it by itself

int standardChosen()
{
    const int standard = CYMParameter(mainframe(Environment::Standard)).GetIntValue();
    const bool prefersHD = CYMParameter(mainframe(Environment::AutoStandardPreselectIsHD)).GetBoolValue();
    return standard == AUTOMATIC_HD && !prefersHD ? AUTOMATIC_SD : standard;
}

Choices standards(const Control&)
{
    Choices offered;
    offered.Add("SD Auto\nDetect", "", AUTOMATIC_SD);
    offered.Add("HD Auto\nDetect", "", AUTOMATIC_HD);
    for (const CYMPopupElement* each = s_popupVideoStandard; each->text; ++each)
        if (each->value != AUTOMATIC_HD &&
            CSystem::GetInstance()->GetSysOptionVideoStandard(static_cast<EVideoStandard>(each->value)))
            offered.Add(each->text, "", each->value, each->line);
    return offered;
}
constexpr Behaviour standard{
    .show =
        [](Look& look, const Control&) {
            look.value = standardChosen();
            if (look.value == AUTOMATIC_SD)
                look.text = "SD Auto\nDetect";
        },
    .choose =
        [](const Control& control, int value) {
            if (value == AUTOMATIC_SD || value == AUTOMATIC_HD)
                CYMParameter(mainframe(Environment::AutoStandardPreselectIsHD)).SetBoolValue(value == AUTOMATIC_HD);
            CYMParameter(control.parm).SetIntValue(value == AUTOMATIC_SD ? 0 : value);
        },
};

constexpr CYMPopupElement s_offOn[]{{"off", "off", 0, 0}, {"on", "on", 0, 1}, {}};
constexpr Behaviour onlyIfHDIsFound{
    .show = [](Look& look, const Control&) { look.disabled |= standardChosen() != AUTOMATIC_HD; },
};

// --- the reference: its own socket, or one of the inputs ---

constexpr int ANALOG = -1;
enum SyncInput { FROM_SOCKET = 0, FROM_INPUT = 2 };

Choices references(const Control&)
{
    Choices offered;
    offered.Add("Analog", "", ANALOG);
    for (const auto& input : GetInputList(INPUTS_PHYSICAL))
        offered.Add(input.text, "", input.value);
    return offered;
}
template <Environment::Kw select>
constexpr Behaviour reference{
    .show =
        [](Look& look, const Control&) {
            if (CYMParameter(mainframe(select)).GetIntValue() == FROM_INPUT)
                return;
            look.text = "Analog";
            look.value = ANALOG;
        },
    .choose =
        [](const Control& control, int input) {
            CYMParameter(mainframe(select)).SetIntValue(input == ANALOG ? FROM_SOCKET : FROM_INPUT);
            if (input != ANALOG)
                CYMParameter(control.parm).SetIntValue(input);
        },
};

// --- what is measured on the first aux bus ---

enum Timing : u16 { VERTICAL, HORIZONTAL };

double microsecondsPerPixel()
{
    if (CSystem::GetInstance()->IsNorvexMF_SD())
        return 0.074074;
    return VideoStandardIsSD(GetCurrentStandard()) ? 0.037037 : 0.013475;
}

constexpr Behaviour timing{.show = [](Look& look, const Control& control) {
    constexpr int UNKNOWN = 32767, ZERO = 2;
    char text[32];
    const int value = CYMParameter(control.parm).GetIntValue();
    if (!CYMPCPhaseDisplay::ShowsAnInput())
        look.text = "(int. inp.)";
    else if (CYMParameter(mainframe(Environment::Timing, VERTICAL)).GetIntValue() == UNKNOWN)
        look.text = "(no input)";
    else if (control.parm.index == VERTICAL)
        look.text = std::to_string(value) + " lines";
    else {
        const int zero = CYMParameter(mainframe(Environment::PhasingRange, ZERO)).GetIntValue();
        std::snprintf(text, sizeof text, "%.1f \xB5s", (value - zero) * microsecondsPerPixel());
        look.text = text;
    }
}};

// --- the buses ---

// Only what isn't synchronous is seen.
constexpr Behaviour isAsync{.show = [](Look& look, const Control& control) {
    constexpr int ASYNC_OR_NO_INPUT = 3;
    look.lit = CYMParameter(control.parm).GetIntValue() & ASYNC_OR_NO_INPUT;
    if (!look.lit)
        look.text.clear();
}};
constexpr Control bus(s16 x, s16 y, s16 width, const char* name, u16 number)
{
    return Control{.kind = Kind::label,
                   .place = {x, y, width},
                   .text = name,
                   .parm = {.type = MOT_MFASYNC, .kw = CAsyncDetector::AsyncInfo, .index = number}}
        .left()
        .as(isAsync);
}
constexpr Control aux(s16 number, const char* name)
{
    constexpr s16 LINE = 10, FIRST = 59;
    const s16 place = number - 1;
    return bus(static_cast<s16>(55 + 20 * (place % LINE)), static_cast<s16>(255 + 20 * (place / LINE)), 20, name,
               static_cast<u16>(FIRST + number));
}

// clang-format off
#define AUX(number) aux(number, #number)
#define ME(name, y, first)                                                                             \
    label({10, y, 40}, name).left(), bus(55, y, 50, "Pgm", first), bus(105, y, 50, "Pst", first + 1),  \
    bus(55, y + 20, 25, "K1", first + 2), bus(80, y + 20, 25, "F1", first + 3),                        \
    bus(105, y + 20, 25, "K2", first + 4), bus(130, y + 20, 25, "F2", first + 5),                      \
    bus(155, y + 20, 25, "K3", first + 6), bus(180, y + 20, 25, "F3", first + 7),                      \
    bus(205, y + 20, 25, "K4", first + 8), bus(230, y + 20, 25, "F4", first + 9)
#define UTILITIES(y, first) bus(155, y, 50, "Util 1", first + 10), bus(205, y, 50, "Util 2", first + 11)

}  // namespace

const Page CYMenuInstallGenlock{
    .id = MID_INSTALL_TIMING,
    .base = &CYMenuInstallBase,
    .title = "Timing",
    .controls = {
        {frame({288, 50, 110, 100}, "Video Std."), {
            popup({10, 3}, "Select Video Standard", mainframe(Environment::Standard)).offers(standards).as(standard),
        }},
        {frame({408, 50, 110, 100}, "SD Ref Inp"), {
            popup({10, 3}, "Select SD Reference Input", mainframe(Environment::DigitalRefInputSDStandard))
                .offers(references).as(reference<Environment::SyncInputSelect>),
        }},
        {frame({408, 160, 110, 70}, "Ext. Ref."), {label({10, 3, 90}, mainframe(Environment::ExternRef))}},
        {frame({288, 240, 350, 80}, ""), {
            label({15, 5, 170}, "Measuring on AUX 1:").left(),
            label({187, 5, 58}, {.type = MOT_AUX, .kw = CAuxCrosspoint::SetAux, .co = 1}),
            label({15, 25, 45}, "Vert.:").left(),
            label({62, 25, 76}, mainframe(Environment::Timing, VERTICAL)).left().as(timing),
            label({140, 25, 45}, "Horz.:").left(),
            label({187, 25, 76}, mainframe(Environment::Timing, HORIZONTAL)).left().as(timing),
            own<CYMPCPhaseDisplay>({15, 45, 230, 30}),
            digipot(2, "Phase", mainframe(Environment::GenlockPhase)),
        }},
        {frame({10, 10, 260, 385}, "Asynchronous buses"), {
            ME("PP:", 5, 0), UTILITIES(5, 0), ME("ME1:", 55, 12), UTILITIES(55, 12), ME("ME2:", 105, 24),
            UTILITIES(105, 24), ME("ME3:", 155, 36), UTILITIES(155, 36), ME("MEh:", 205, 48),
            label({10, 255, 40}, "Aux:").left(),
            AUX(1), AUX(2), AUX(3), AUX(4), AUX(5), AUX(6), AUX(7), AUX(8), AUX(9), AUX(10), AUX(11), AUX(12),
            AUX(13), AUX(14), AUX(15), AUX(16), AUX(17), AUX(18), AUX(19), AUX(20), AUX(21), AUX(22), AUX(23), AUX(24),
            AUX(25), AUX(26), AUX(27), AUX(28), AUX(29), AUX(30), AUX(31), AUX(32), AUX(33), AUX(34), AUX(35), AUX(36),
            AUX(37), AUX(38), AUX(39), AUX(40), AUX(41), AUX(42), AUX(43), AUX(44), AUX(45), AUX(46), AUX(47), AUX(48),
        }},
        {frame({288, 160, 110, 70}, "Current Std."), {label({10, 3, 90}, mainframe(Environment::CurrentStandard))}},
        {frame({528, 50, 110, 100}, "HD Ref Inp"), {
            popup({10, 3}, "Select HD Reference Input", mainframe(Environment::DigitalRefInputHDStandard))
                .offers(references).as(reference<Environment::SyncInputSelectMultiStandardHD>),
        }},
        {frame({288, 330, 140, 120}, "HD Auto Preselect"), {
            label({25, 3, 90}, "SF Mode"),
            popup({25, 23}, "Select SF mode", mainframe(Environment::SegmentedFrame)).of(s_offOn).as(onlyIfHDIsFound),
        }},
    },
};
#undef AUX
#undef ME
#undef UTILITIES
