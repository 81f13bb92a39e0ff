#include "com/model/scaler.h"
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"
#include "menu/widgets/table.h"

namespace {

using Scaler = CScaler;
constexpr Parm scaler(Scaler::Kw kw) { return {MOT_SCALAR, kw}; }

constexpr int SCALERS = 16;
enum Group { MATTE, CROP };

Choices scalers(const Control&)
{
    // clang-format off
    static constexpr CYMTableColumnDef COLUMNS[]{
        {CYMTableColumnDef::TEXT_LEFT, 100}, {CYMTableColumnDef::TEXT_LEFT, 100}, {CYMTableColumnDef::TEXT_LEFT, 150},
        {CYMTableColumnDef::TEXT_LEFT, 175}, {0, -1},
    };
    // clang-format on
    Choices all(COLUMNS);
    for (u8 number = 1; number <= SCALERS; ++number) {
        const CYMParameter bypass({MOT_SCALAR, Scaler::Bypass, number});
        const CYMParameter standard({MOT_SCALAR, Scaler::InputVideoStandard, number});
        const char* const state = !bypass ? "" : bypass.GetBoolValue() ? "enabled" : "disabled";
        all.Add("Scalar " + std::to_string(number) + "\tInput " + std::to_string(inputOfScaler(number)) + "\t" + state +
                    "\t" + standard.GetTextValue(),
                "", number);
    }
    return all;
}

constexpr Behaviour choosesScaler{
    .show =
        [](Look& button, const Control&) {
            button.value = workedOn(Last::SCALER);
            button.text = "Scalar " + std::to_string(button.value);
            if (button.value <= SCALERS)
                button.text += "\nInput " + std::to_string(inputOfScaler(button.value));
        },
    .choose = worksOn<Last::SCALER>.choose,
};

constexpr Behaviour setsDefault{.press = [](const Control& control) {
    constexpr std::array<u8, 2> EVERYTHING{0xFF, 0};
    CYMParameter(control.parm).Send(AC_EVENT, Scaler::DefaultSetting, EVERYTHING);
}};

}  // namespace

// clang-format off
const Page CYMenuScalar{
    .id = MID_SCALARS,
    .titleNow = [] { return "Fitvane Scalar " + std::to_string(workedOn(Last::SCALER)); },
    .controls = {
        {frame({10, 10, 110, 100}, "Delegation"), {popup({10, 4}, "Select Scalar").offers(scalers).as(choosesScaler)}},
        {frame({130, 10, 110, 100}, "Asp Ratio Conv"), {
            popup({10, 4}, "Aspect Ratio Conversion", scaler(Scaler::AspectRatioConversion)),
        }},
        {frame({10, 130, 150, 110}, "Background Matte"), {
            {group({67, 13}, MATTE).titled("BGD Matte"), {
                line({5, 16, 60}, "Hue", scaler(Scaler::ColorBGNDHue)),
                line({5, 34, 60}, "Chroma", scaler(Scaler::ColorBGNDChroma)),
                line({5, 52, 60}, "Lum", scaler(Scaler::ColorBGNDLum)),
            }},
        }},
        {frame({170, 130, 150, 110}, "Crop"), {
            {group({67, 4}, CROP).titled("Crop"), {
                line({5, 7, 60}, "Top", scaler(Scaler::CropTop)),
                line({5, 25, 60}, "Left", scaler(Scaler::CropLeft)),
                line({5, 43, 60}, "Right", scaler(Scaler::CropRight)),
                line({5, 61, 60}, "Bottom", scaler(Scaler::CropBottom)),
            }},
        }},
        event({20, 250}, "Set to\nDefault", scaler(Scaler::DefaultSetting)).as(setsDefault),
        toggle({200, 250}, "Crop On", scaler(Scaler::CropOn)),
    },
};
