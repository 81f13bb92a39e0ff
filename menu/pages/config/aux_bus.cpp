// The safe-title frame and the crosshair that an aux bus shows over its picture.
#include "com/core/shared_numbers.h"
#include "com/model/aux_crosspoint.h"
#include "com/system/system.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"

namespace {

using Aux = CAuxCrosspoint;
constexpr Parm aux(Aux::Kw kw) { return {MOT_AUX, kw}; }
constexpr Bounds BESIDE{305, 40, 335, 440};

Choices buses(const Control&)
{
    Choices all;
    for (int bus = 1; bus <= CSystem::GetInstance()->GetSysOptionMaxAux(); ++bus)
        all.Add("Aux " + std::to_string(bus), "", bus);
    return all;
}
std::string titleNow() { return "Aux Bus " + std::to_string(workedOn(Last::AUX)); }

// clang-format off
constexpr Page CYMSubmenuAuxTitle{
    .place = BESIDE,
    .title = "Safe Title",
    .controls = {
        {frame({135, 42, 198, 316}, ""), {
            toggle({10, 82}, "Safe\nTitle on", aux(Aux::TitleOn)),
            event({10, 162}, "Set to\nDefault", aux(Aux::TitleDefault)),
            digipot(0, "Top", aux(Aux::TitleTop)),
            digipot(1, "Left", aux(Aux::TitleLeft)),
            digipot(2, "Right", aux(Aux::TitleRight)),
            digipot(3, "Bottom", aux(Aux::TitleBottom)),
        }},
    },
};
constexpr Page CYMSubmenuAuxCCross{
    .place = BESIDE,
    .title = "Crosshair",
    .controls = {
        {frame({135, 122, 198, 156}, ""), {
            toggle({10, 2}, "Crossh.\non", aux(Aux::CenterCrossOn)),
            event({10, 82}, "Center", aux(Aux::CenterCrossDefault)),
            digipot(1, "Horz.", aux(Aux::CenterCrossHPos)),
            digipot(2, "Vert.", aux(Aux::CenterCrossVPos)),
        }},
    },
};

}  // namespace

const Page CYMenuConfigAux{
    .id = MID_CONFIG_AUX_BUS,
    .base = &CYMenuConfigBase,
    .titleNow = titleNow,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {popup({10, 4}, "Delegation").offers(buses).as(worksOn<Last::AUX>)}},
        {frame({10, 126, 140, 122}, "Safe Title"), {
            {group({60, 5}, 0).opens(CYMSubmenuAuxTitle), {
                line({5, 8, 50}, "Top", aux(Aux::TitleTop), aux(Aux::TitleOn)),
                line({5, 26, 50}, "Left", aux(Aux::TitleLeft), aux(Aux::TitleOn)),
                line({5, 44, 50}, "Right", aux(Aux::TitleRight), aux(Aux::TitleOn)),
                line({5, 62, 50}, "Bottom", aux(Aux::TitleBottom), aux(Aux::TitleOn)),
            }},
        }},
        {frame({10, 261, 140, 86}, "Crosshair"), {
            {group({60, 5}, 1).opens(CYMSubmenuAuxCCross), {
                line({5, 8, 50}, "Horz.", aux(Aux::CenterCrossHPos), aux(Aux::CenterCrossOn)),
                line({5, 26, 50}, "Vert.", aux(Aux::CenterCrossVPos), aux(Aux::CenterCrossOn)),
            }},
        }},
    },
};
