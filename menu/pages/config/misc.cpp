/*
 * Lays out switches and choices for settings of the whole system, from the preview bus to the
 * remote interfaces. Each control is bound to one parameter by its keyword, so no code here copies
 * values between screen and settings. What depends on the equipment is decided in two ways: the
 * behaviours below adjust a control as it is shown, while conditions in the page itself pick
 * controls by mainframe or standard.
 */
#include "com/core/shared_numbers.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

using Settings = CAppSettings;

// Only type and keyword are given, as none of these settings is divided by M/E or row.
constexpr Parm setting(Settings::Kw kw) { return {MOT_APPSET, kw}; }

// Holds back the M/Es that this system lacks, so that the half M/E can't be coupled to one of them
// here. Only these three are tested; other entries stay on offer.
constexpr Behaviour existingMEs{.show = [](Look& popup, const Control&) {
    for (const u8 me : {CD_ME1, CD_ME2, CD_ME3})
        if (!CSystem::GetInstance()->MEAvailable(me))
            popup.withheld.push_back(me);
}};
// The button keeps its place on an SD mainframe and is merely disabled. The |= leaves it disabled
// if something else has made it so.
constexpr Behaviour notOnSD{
    .show = [](Look& look, const Control&) { look.disabled |= CSystem::GetInstance()->IsNorvexMF_SD(); },
};

}  // namespace

// clang-format off
const Page CYMenuConfigMisc{
    .id = MID_CONFIG_MISC,
    .base = &CYMenuConfigBase,
    .title = "Miscellaneous",
    .layout = standardNow,
    .controls = {
        {frame({10, 70, 110, 200}, "Aux PVW"), {
            toggle({10, 4}, "Auto\nAux PVW", setting(Settings::AuxPvwMode)),
            label({10, 84, 90}, "Bus"),
            popup({10, 104}, "Select Aux PVW Bus", setting(Settings::AuxPvwBus)),
        }},
        {frame({130, 170, 110, 100}, "Field Dom."), {
            popup({10, 4}, "Select Field Dominance", setting(Settings::FieldDominance)),
        }},
        {frame({250, 170, 110, 100}, "Key Memory"), {
            toggle({10, 4}, "Auto\nSave", setting(Settings::KeyMemoryAutoSave)),
        }},
        {frame({370, 170, 110, 100}, "Format").on(SD_STANDARD), {
            popup({10, 4}, "Select Format", setting(Settings::Format16To9)),
        }},
        toggle({140, 95}, "Replace\nAsync", setting(Settings::ReplaceAsync)).as(notOnSD),
        toggle({260, 95}, "Polymix\nEnable", setting(Settings::NorvexPolymixMode)).when(isHDMainframe),
        {frame({10, 290, 510, 100}, "Remote I/O Enable"), {
            toggle({10, 4}, "AUX CP\nEnable", setting(Settings::AuxCPEnable)),
            toggle({110, 4}, "VTR\nEmulation\nEnable", setting(Settings::VtrEnable)),
            toggle({210, 4}, "Editor\nControl\nEnable", setting(Settings::EditEnable)),
            toggle({310, 4}, "GPI\nEnable", setting(Settings::GpiEnable)),
            toggle({410, 4}, "GPO\nEnable", setting(Settings::GpoEnable)),
        }},
        {frame({490, 50, 110, 220}, "Half ME"), {
            label({10, 4, 90}, "Mode"),
            popup({10, 24}, "Select Half ME Mode", setting(Settings::HalfMeCoupleMode)),
            label({10, 104, 90}, "Coupled To"),
            popup({10, 124}, "Select Coupled ME", setting(Settings::HalfMeCoupledTo)).as(existingMEs),
        }},
    },
};
