/*
 * Describes a page with a table of one row for each router bus, where a popup selects the input
 * that the bus of that row gets.
 */
#include "com/devices/router.h"
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/pages.h"

namespace {

// Row 0 is shown as bus 1 and addresses component FIRST_ROUTER_BUS, so number and component rise
// together.
constexpr Lines buses{
    .count = [] { return ROUTER_BUSES; },
    .at = [](int row) { return Line{.value = row + 1, .co = FIRST_ROUTER_BUS + row}; },
};

}  // namespace

// clang-format off
const Page CYMenuExtAux{
    .id = MID_ROUTER,
    .title = "Router",
    .controls = {
        {frame({10, 42, 620, 415}, ""), {
            {table({10, 33, 600, 306}, buses), {
                label({0, 0, 190}, "").as(numbered<"Ext Aux ">),
                popup({190, 0, 350}, "Select Input", {.type = MOT_EXTAUX, .kw = CExtAuxBusCom::SetRouter, .cd = CD_AUX_BUS}),
            }},
            label({12, 10, 60}, "Aux bus").left(),
            label({202, 10, 100}, "Input").left(),
            modify({520, 342}, "Modify", 1),
        }},
    },
};
