#include "menu/pages/home/identifiers.h"
#include "menu/pages/pages.h"

namespace {

constexpr int BUSES = 15;  // of a router, which the switcher drives like its own aux buses
constexpr u8 FIRST_BUS = 0x91, INPUT = 1;

constexpr Lines buses{
    .count = [] { return BUSES; },
    .at = [](int row) { return Line{.value = row + 1, .co = FIRST_BUS + row}; },
};
constexpr Behaviour name{
    .show = [](Look& cell, const Control& control) { cell.text = "Ext Aux " + std::to_string(control.line); },
};

}  // namespace

// clang-format off
const Page CYMenuExtAux{
    .id = MID_ROUTER,
    .title = "Router",
    .controls = {
        {frame({10, 42, 620, 415}, ""), {
            {table({10, 33, 600, 306}, buses), {
                label({0, 0, 190}, "").as(name),
                popup({190, 0, 350}, "Select Input", {.type = MOT_EXTAUX, .kw = INPUT, .cd = CD_AUX_BUS}),
            }},
            label({12, 10, 60}, "Aux bus").left(),
            label({202, 10, 100}, "Input").left(),
            modify({520, 342}, "Modify", 1),
        }},
    },
};
