// The contacts of the mainframe: what closes one from outside, and how the switcher's own ones close.
#include "com/core/shared_numbers.h"
#include "com/tally/gpi.h"
#include "com/tally/gpo.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"

// clang-format off
const Page CYMenuInstallGPI{
    .id = MID_INSTALL_GPI,
    .base = &CYMenuInstallBase,
    .title = "GPI",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, GPI_LINES), {
                label({0, 0, 70}, "").as(numbered<"GPI">),
                popup({70, 0, 455}, "Select Edge", {MOT_GPI, CGPI::Edge}),
            }},
            label({12, 10, 60}, "GPI").left(),
            label({82, 10, 100}, "Edge").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};

// The last argument of modify() is a column of the table, counted from 0: 1 is the shape, 2 the
// idle state and 3 the pulse duration. Column 0 only shows the contact's number and has no button.
// Whoever inserts or moves a column must change these numbers too. The headings lie outside the
// table, so their x is that of the table plus that of the column plus 2: the pulse duration is at
// 10 + 370 + 2 = 382.
const Page CYMenuInstallGPO{
    .id = MID_INSTALL_GPO,
    .base = &CYMenuInstallBase,
    .title = "GPO",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, GPO_LINES), {
                label({0, 0, 100}, "").as(numbered<"GPO">),
                popup({100, 0, 100}, "Select Shape", {MOT_GPO, CGPO::Shape}),
                popup({200, 0, 170}, "Select Idle State", {MOT_GPO, CGPO::IdleState}),
                number({370, 0, 155}, "Pulse Duration (fields)", {MOT_GPO, CGPO::PulseDuration}),
            }},
            label({12, 10, 90}, "GPO").left(),
            label({112, 10, 90}, "Shape").left(),
            label({212, 10, 90}, "Idle State").left(),
            label({382, 10, 160}, "Pulse Duration (fields)").left(),
            modify({90, 282}, "Modify\nShape", 1),
            modify({190, 282}, "Modify\nIdle St.", 2),
            modify({340, 282}, "Modify\nPulse D.", 3),
        }},
    },
};
