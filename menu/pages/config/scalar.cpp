/*
 * Lists sixteen scalers with the input each belongs to, a bypass switch and the input format. The
 * buttons below the table name their column counting from 0, so 2 is the switch and 3 the format;
 * a column put in front of these would shift both.
 */
#include "com/core/shared_numbers.h"
#include "com/model/scaler.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

// The input follows from the line number alone, so this column is only shown and can't be
// modified.
constexpr Behaviour scaledInput{
    .show = [](Look& cell, const Control& control) { cell.text = std::to_string(inputOfScaler(control.line)); },
};

}  // namespace

// clang-format off
const Page CYMenuConfigScalar{
    .id = MID_CONFIG_SCALAR,
    .base = &CYMenuConfigBase,
    .title = "Scalar",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, 16), {
                label({0, 0, 75}, "").as(numbered<"">),
                label({75, 0, 100}, "").as(scaledInput),
                toggle({175, 0, 175}, "", {MOT_SCALAR, CScaler::Bypass}),
                popup({350, 0, 175}, "Select Input Format", {MOT_SCALAR, CScaler::InputVideoStandard}),
            }},
            label({12, 10, 70}, "Scalar").left(),
            label({87, 10, 70}, "Input").left(),
            label({187, 10, 150}, "Enabled").left(),
            label({362, 10, 150}, "Input Format").left(),
            modify({187, 282}, "Toggle\nEnable", 2),
            modify({362, 282}, "Modify\nInp Fmt", 3),
        }},
    },
};
