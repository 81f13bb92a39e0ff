// The router: how it is connected, and which of its outputs the switcher drives or takes names from.
#include "com/devices/router.h"
#include "com/core/shared_numbers.h"
#include "com/model/input.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"

namespace {

constexpr Parm router(CExtAuxBus::Kw kw) { return {MOT_EXTAUXBUS, kw}; }
constexpr Parm names(CXBar::Kw kw) { return {MOT_XBARIDENT, kw}; }
constexpr Parm input(CVideoInput::Kw kw) { return {MOT_INPUT, kw}; }

constexpr Lines buses{
    .count = [] { return 15; },
    .at = [](int row) { return Line{.value = row + 1, .index = row}; },
};

constexpr Lines inputs{
    .count = [] { return static_cast<int>(GetInputList(INPUTS_PHYSICAL).size()); },
};

Choices levels(const Control&)
{
    Choices all;
    for (int level = 0; level <= CYMParameter(router(CExtAuxBus::LevelCount)).GetIntValue(); ++level)
        all.Add(std::to_string(level), std::to_string(level), level);
    return all;
}

// clang-format off
constexpr Page CYMSubmenuInstallRouterSetup{
    .place = {0, 40, 640, 360},
    .title = "Setup",
    .controls = {
        {frame({10, 50, 300, 160}, "Mnemonics Transfer"), {
            label({5, 20, 90}, "Port"),
            label({105, 20, 90}, "Options"),
            label({200, 10, 100}, "Type:"),
            label({200, 30, 100}, names(CXBar::Type)),
            popup({5, 55}, "Select Port", names(CXBar::Port)),
            list({105, 55}, "Select\nOptions", "Select Options", names(CXBar::SetOption)).as(switchesOptions),
            list({205, 55}, "Select\nType", "Select Type", names(CXBar::Type)),
        }},
        {frame({320, 50, 300, 160}, "Crosspoint Control"), {
            label({5, 20, 90}, "Port"),
            label({105, 20, 90}, "Options"),
            label({200, 10, 100}, "Type:"),
            label({200, 30, 100}, router(CExtAuxBus::Type)),
            popup({5, 55}, "Select Port", router(CExtAuxBus::Port)),
            list({105, 55}, "Select\nOptions", "Select Options", router(CExtAuxBus::SetOption)).as(switchesOptions),
            list({205, 55}, "Select\nType", "Select Type", router(CExtAuxBus::Type)),
        }},
    },
};

constexpr Page CYMSubmenuInstallRouterOutput{
    .place = {0, 40, 640, 360},
    .title = "Router Outputs",
    .controls = {
        {frame({10, 2, 620, 355}, ""), {
            {table({10, 33, 600, 246}, buses), {
                label({0, 0, 110}, "").as(numbered<"">),
                number({110, 0, 210}, "Enter router output", router(CExtAuxBus::Output)),
                popup({320, 0, 205}, "Select router level", router(CExtAuxBus::Level)).offers(levels),
            }},
            label({12, 10, 100}, "ExtAux Bus").left(),
            label({122, 10, 200}, "Router Output").left(),
            label({332, 10, 200}, "Router Level").left(),
            modify({122, 282}, "Modify\nOutput", 1),
            modify({332, 282}, "Modify\nLevel", 2),
        }},
    },
};

constexpr Page CYMSubmenuInstallRouterInput{
    .place = {0, 40, 640, 360},
    .title = "Switcher Inputs",
    .controls = {
        {frame({10, 2, 620, 355}, ""), {
            {table({10, 33, 600, 246}, inputs), {
                label({0, 0, 40}, "").as(numbered<"">),
                label({40, 0, 70}, "").as(inputName),
                toggle({110, 0, 140}, "", input(CVideoInput::IdentXBarActive)).as(yesOrNo),
                number({250, 0, 140}, "Enter router output", input(CVideoInput::IdentXBarOutput)),
                popup({390, 0, 135}, "Select router level", input(CVideoInput::IdentXBarLevel)).offers(levels),
            }},
            label({12, 10, 100}, "Input").left(),
            label({122, 10, 130}, "Ext. Name").left(),
            label({262, 10, 130}, "Router Output").left(),
            label({402, 10, 130}, "Router Level").left(),
            modify({122, 282}, "Modify\nExt.Name\nactive", 2),
            modify({262, 282}, "Modify\nOutput", 3),
            modify({402, 282}, "Modify\nLevel", 4),
        }},
    },
};

}  // namespace

const Page CYMenuInstallRouter{
    .id = MID_INSTALL_ROUTER,
    .base = &CYMenuInstallBase,
    .title = "Router",
    .controls = {
        subpage({360, 405}, "Setup", 0).opens(CYMSubmenuInstallRouterSetup),
        subpage({450, 405}, "Router\nOutputs", 1).opens(CYMSubmenuInstallRouterOutput),
        subpage({540, 405}, "Switcher\nInputs", 2).opens(CYMSubmenuInstallRouterInput),
    },
};
