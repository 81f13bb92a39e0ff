#include "com/model/me_settings.h"
#include "com/settings/application_settings.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/me/me.h"
#include "menu/pages/me/misc_function.h"
#include "menu/pages/pages.h"

namespace {

constexpr Parm settings(CMeMisc::Kw kw) { return {MOT_MEMISC, kw}; }
constexpr Parm application(CAppSettings::Kw kw) { return {MOT_APPSET, kw}; }

bool isOnWholeME() { return !isOnMEh(); }
bool hasPolymix() { return isOnWholeME() && isHDMainframe(); }

// While the half M/E serves as a downstream keyer, it has no background that could fade.
constexpr Behaviour ofThisME{.show = [](Look& popup, const Control&) {
    constexpr int WHITE = 240, UTILITY_BUS_1 = 254, UTILITY_BUS_2 = 253;
    popup.withheld = isOnMEh() ? std::vector{UTILITY_BUS_1, UTILITY_BUS_2} : std::vector{WHITE};
    popup.disabled |= isOnMEh() && CYMParameter(application(CAppSettings::HalfMeCoupleMode)).GetIntValue() != 0;
}};
constexpr Behaviour ifAllowed{.show = [](Look& button, const Control&) {
    const CYMParameter polymix(application(CAppSettings::NorvexPolymixMode));
    button.disabled |= polymix && !polymix.GetBoolValue();
}};

}  // namespace

// clang-format off
const Page CYMenuMEBase{
    .titleNow = [] { return std::string(nameOfME()) + " - "; },
    .controls = {
        tab({10, 400}, "Main", MID_ME_MAIN),
        tab({100, 400}, "Wipe\nTrans", MID_ME_WIPE_TRANS),
        tab({190, 400}, "Border\nMatte", MID_ME_BORDER_MATTE),
    },
};

const Page CYMenuMEMain{
    .id = MID_ME_MAIN,
    .base = &CYMenuMEBase,
    .title = "Main",
    .controls = {
        {frame({10, 8, 110, 100}, "BlkPST Mode"), {
            popup({10, 4}, "Select Black Preset - One Cycle Only", transition(CTransi::TransMethod)),
        }},
        {frame({130, 8, 110, 100}, "V-Fade via"), {
            popup({10, 4}, "Select V-Fade via", transition(CTransi::VFadeVia)).as(ofThisME),
        }},
        {frame({10, 120, 230, 100}, ""), {
            label({10, 2, 130}, "ME Couple: follow").left(),
            label({140, 2, 85}, settings(CMeMisc::MeCoupleTo)).left(),
            toggle({10, 25}, "Key\nCouple", settings(CMeMisc::MeCoupleKeyEnable)),
            toggle({130, 25}, "Comp\nCouple", settings(CMeMisc::MeCoupleTransEnable)),
        }},
        toggle({20, 230}, "Polymix", transition(CTransi::EnableNorvexPolymix)).when(hasPolymix).as(ifAllowed),
        {frame({400, 120, 110, 100}, "Misc 1 Func").when(isOnWholeME), {
            own<MiscFunctionButton>({10, 4}, "Select Misc 1 Func", miscFunctions(0)),
        }},
        {frame({520, 120, 110, 100}, "Misc 2 Func").when(isOnWholeME), {
            own<MiscFunctionButton>({10, 4}, "Select Misc 2 Func", miscFunctions(1)),
        }},
        toggle({410, 230}, "NxtTrans\nMisc 1", {.type = MOT_TRANSI, .kw = CTransi::NextTransBits, .index = 13}).when(isOnWholeME),
        toggle({530, 230}, "NxtTrans\nMisc 2", {.type = MOT_TRANSI, .kw = CTransi::NextTransBits, .index = 14}).when(isOnWholeME),
    },
};
