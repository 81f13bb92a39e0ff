// Settings of the whole mainframe, and how the keys of this panel are laid out.
#include "com/core/shared_numbers.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/mainframe_misc.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/widgets/dialog.h"
#include "panel/settings/environment.h"

namespace {

constexpr Behaviour asksFirst{.press = [](const Control& control) {
    if (confirm("Store Operational Preset?"))
        CYMParameter(control.parm).Trigger();
}};
// Pressed while the switcher works in its own way, not in the American one.
constexpr Behaviour ownWay = between<1, 0>;

constexpr Parm panel(CMpCpEnvironment::Kw kw) { return {MOT_CPENV, kw}; }
constexpr Parm mainframe(CMfEnvironment::Kw kw) { return {MOT_MFENV, kw}; }

constexpr Control meOf(s16 x, s16 y, u16 button)
{
    return popup({x, y}, "Select M/E", {.type = MOT_CPENV, .kw = CMpCpEnvironment::MEDelAssignment, .index = button});
}
#define ME_BUTTONS(y, first) \
    meOf(10, y, first), meOf(110, y, first + 1), meOf(210, y, first + 2), meOf(310, y, first + 3)

}  // namespace

// clang-format off
const Page CYMenuInstallMisc{
    .id = MID_INSTALL_MISC,
    .base = &CYMenuInstallBase,
    .title = "Misc",
    .controls = {
        {frame({10, 10, 110, 100}, "Store Preset"), {
            event({10, 4}, "Store\nPreset", {MOT_MFMISC, CMFMisc::DefineDefault}).as(asksFirst),
        }},
        {frame({10, 120, 210, 100}, "Use VQ Mode for..."), {
            toggle({10, 4}, "Key", {MOT_SYSTEM, CSystem::SetAmericanizedKey}).as(ownWay),
            toggle({110, 4}, "E-Mem", {MOT_SYSTEM, CSystem::SetAmericanizedTMem}).as(ownWay),
        }},
        {frame({10, 230, 210, 100}, "Load/Save Install Data"), {
            event({10, 4}, "Load", mainframe(CMfEnvironment::LoadEnvironment)).as(copiesEnvironment),
            event({110, 4}, "Save", mainframe(CMfEnvironment::StoreEnvironment)).as(copiesEnvironment),
        }},
    },
};

const Page CYMenuInstallPanelMisc{
    .id = MID_INSTALL_PANEL_MISC,
    .base = &CYMenuInstallBase,
    .title = "Panel Misc",
    .controls = {
        {frame({10, 8, 110, 100}, "Pgm / Pst Pos"), {
            popup({10, 4}, "Program / Preset Bus Position", panel(CMpCpEnvironment::PgmPstMode)),
        }},
        {frame({130, 8, 110, 100}, "Cut / Auto Pos"), {
            popup({10, 4}, "Cut / Auto Button Position", panel(CMpCpEnvironment::CutRight)),
        }},
        {frame({10, 232, 210, 100}, "Load/Save Install Data"), {
            event({10, 4}, "Load", panel(CMpCpEnvironment::LoadEnvironment)).as(copiesEnvironment),
            event({110, 4}, "Save", panel(CMpCpEnvironment::StoreEnvironment)).as(copiesEnvironment),
        }},
        {frame({10, 120, 110, 100}, "XBar shift btns"), {
            popup({10, 4}, "XBar shift buttons", panel(CMpCpEnvironment::NumShiftButtons)),
        }},
    },
};

const Page CYMenuInstallPanelMEDelAss{
    .id = MID_INSTALL_ME_DEL_ASSIGN,
    .base = &CYMenuInstallBase,
    .title = "M/E Deleg Button Assignment",
    .layout = rowsNow,
    .controls = {
        {frame({115, 45, 410, 100}, "Delegation Buttons").on(ANY_PANEL), {ME_BUTTONS(4, 16)}},
        {frame({115, 45, 410, 100}, "Menu, Key and Positioner Delegation Buttons").on(TWO_ROWS | THREE_ROWS), {
            ME_BUTTONS(4, 16),
        }},
        {frame({115, 150, 410, 175}, "Panel M/E Delegation Buttons").on(TWO_ROWS), {
            ME_BUTTONS(4, 12), ME_BUTTONS(79, 0),
        }},
        {frame({115, 150, 410, 250}, "Panel M/E Delegation Buttons").on(THREE_ROWS), {
            ME_BUTTONS(4, 8), ME_BUTTONS(79, 12), ME_BUTTONS(154, 0),
        }},
    },
};
#undef ME_BUTTONS
