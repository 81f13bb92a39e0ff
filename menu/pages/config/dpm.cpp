// What of the picture effects keep in the frame of the production's format.
#include "com/core/shared_numbers.h"
#include "com/settings/application_settings.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

using Settings = CAppSettings;
// Makes the parameter of a production setting from its keyword alone; the other members of Parm
// keep their defaults. The eight crop lines differ in nothing but this keyword, four for each
// picture format, so a line with the wrong one would show and change another edge. Reset goes
// through here as well, but with a single keyword that stands outside both groups.
constexpr Parm setting(Settings::Kw kw) { return {MOT_APPSET, kw}; }

}  // namespace

// clang-format off
const Page CYMenuConfigDPM{
    .id = MID_CONFIG_DPM,
    .base = &CYMenuConfigBase,
    .title = "DPM",
    .controls = {
        {frame({10, 50, 385, 135}, "Production Crop"), {
            label({65, 5, 70}, "4 : 3"),
            {group({65, 25}, 0).titled("Prod. Crop 4:3"), {
                line({10, 28, 50}, "Top", setting(Settings::ProductionCrop4To3Top)),
                line({10, 46, 50}, "Left", setting(Settings::ProductionCrop4To3Left)),
                line({10, 64, 50}, "Right", setting(Settings::ProductionCrop4To3Right)),
                line({10, 82, 50}, "Bottom", setting(Settings::ProductionCrop4To3Bottom)),
            }},
            label({205, 5, 70}, "16 : 9"),
            {group({205, 25}, 1).titled("Prod. Crop 16:9"), {
                line({150, 28, 50}, "Top", setting(Settings::ProductionCrop16To9Top)),
                line({150, 46, 50}, "Left", setting(Settings::ProductionCrop16To9Left)),
                line({150, 64, 50}, "Right", setting(Settings::ProductionCrop16To9Right)),
                line({150, 82, 50}, "Bottom", setting(Settings::ProductionCrop16To9Bottom)),
            }},
            event({285, 31}, "Reset", setting(Settings::ProductionCropUnity)),
        }},
    },
};
