/*
 * Tells the configuration pages which mainframe and standard they deal with, and holds the base
 * page from which they take their title prefix and bottom tabs. The mainframe type is asked from
 * the system at each call and not kept here. The tab bar uses the same two questions as
 * conditions, so that one of two E-Box tabs at the same position appears.
 */
#include "menu/pages/config/config.h"

#include "com/core/video_standard.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "menu/pages/home/tabs.h"

bool isHDMainframe() { return CSystem::GetInstance()->IsNorvexVO_DI(); }
bool isSDMainframe() { return !isHDMainframe(); }
int standardNow() { return VideoStandardIsSD(GetCurrentStandard()) ? SD_STANDARD : HD_STANDARD; }

namespace {

// clang-format off
#define EBOX_PAGES                                                                                  \
    to(MID_CONFIG_GPI, "GPI", 0), to(MID_CONFIG_GPO, "GPO", 0), to(MID_CONFIG_INPUT, "Input", 0),   \
    to(MID_CONFIG_AUX_BUS, "Aux Bus", 0), to(MID_CONFIG_AUX_COUPLE, "Aux\nCouple", 0, "Aux Cpl"),   \
    to(MID_CONFIG_AUX_CP, "Aux CP", 0), to(MID_CONFIG_ME, "M/E", 1),                                \
    to(MID_CONFIG_ME_COUPLE, "M/E\nCouple", 1, "M/E Cpl"), to(MID_CONFIG_DPM, "DPM", 1),            \
    to(MID_CONFIG_SUBSTAB, "Subst.\nTables", 1, "Substab"), to(MID_CONFIG_EDITOR, "Editor", 1),     \
    to(MID_CONFIG_HV_BLANKING, "H/V\nBlanking", 1, "H/V Blank"),                              \
    to(MID_CONFIG_TALLY_IN, "Tally In", 2, "Tally In "), to(MID_CONFIG_MISC, "Misc", 2)
constexpr CYMPopupElement s_popupEBoxYVQ[]{EBOX_PAGES, {}};
constexpr CYMPopupElement s_popupEBoxYHD[]{EBOX_PAGES, to(MID_CONFIG_SCALAR, "Scalar", 2), {}};
#undef EBOX_PAGES
// The empty last element ends the list.
constexpr CYMPopupElement s_popupPanel[]{
    to(MID_CONFIG_CP_ASSIGN, "Assign", 0), to(MID_CONFIG_ME_DEL_MASK, "M/E Del\nMask", 0, "ME Mask"),
    to(MID_CONFIG_PANEL_AUX_CP, "Aux CP", 0), {},
};

}  // namespace

// The two E-Box tabs may share the position {95, 405} because their conditions are exact
// opposites.
const Page CYMenuConfigBase{
    .title = "Config - ",
    .controls = {
        tab({5, 405}, "Appli\nControl", MID_CONFIG_APPLI_CONTROL),
        tabs({95, 405}, "E-Box", "E-Box Configuration", s_popupEBoxYVQ).when(isSDMainframe),
        tabs({95, 405}, "E-Box", "E-Box Configuration", s_popupEBoxYHD).when(isHDMainframe),
        tabs({185, 405}, "Panel", "Panel Configuration", s_popupPanel),
    },
};
