// Outputs either have a black vertical interval, or let it pass.
#include "com/core/shared_numbers.h"
#include "com/settings/application_settings.h"
#include "com/system/system.h"
#include "menu/pages/config/config.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"

namespace {

// Buses 1 to 20 take bits 0 to 19 and buses 21 to 48 take bits 32 to 59, so bus 21 gives 21 + 11 =
// 32.
constexpr int BUSES = 48, LOW_BUSES = 20;  // the bits of the others begin with the upper word
constexpr int bitOf(int bus) { return bus <= LOW_BUSES ? bus - 1 : bus + 11; }

// lines() fills this and the name cells read it, so lines() has to run before a name can be shown.
Choices outputs;  // that there are, as the table shows them

// Builds the table from the installed options. Each line has its bit both as value, by which the
// name is found, and as index, by which the setting is addressed.
std::vector<Line> lines()
{
    // Bus 10 is bit 1 of the second option, 37, since 9 / 8 is 1 and 9 % 8 is 1. More than 48
    // buses would need more entries here.
    constexpr u8 BUS_OPTIONS[]{36, 37, 38, 39, 40, 126};  // eight buses each
    const CSystem& system = *CSystem::GetInstance();
    // Without this, each further call would append the same outputs again.
    outputs = {};
    for (int bus = 1; bus <= BUSES; ++bus)
        if (system.GetSOVecIdx(BUS_OPTIONS[(bus - 1) / 8]) >> (bus - 1) % 8 & 1)
            outputs.Add("Aux " + std::to_string(bus), "", bitOf(bus));
    if (isSDMainframe())
        for (const auto& [bit, input] : {std::pair{20, u8{160}}, std::pair{23, u8{161}}})
            outputs.Add(GetVideoInputName(input), "", bit);
    std::vector<Line> all;
    for (const auto& output : outputs)
        all.push_back({.value = output.value, .index = output.value});
    return all;
}
constexpr Behaviour name{.show = [](Look& cell, const Control& control) { cell.text = outputs.TextOf(control.line); }};
constexpr Behaviour setting{
    .show = [](Look& cell, const Control&) { cell.text = cell.pressed ? "blanked" : "transparent"; },
};

}  // namespace

// clang-format off
const Page CYMenuConfigHVBlanking{
    .id = MID_CONFIG_HV_BLANKING,
    .base = &CYMenuConfigBase,
    .title = "H/V Blanking",
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            {table({10, 33, 600, 246}, listed<lines>), {
                label({0, 0, 175}, "").as(name),
                toggle({175, 0, 350}, "", {MOT_APPSET, CAppSettings::VIntervalBlackHD}).as(setting),
            }},
            label({12, 10, 70}, "Bus").left(),
            label({187, 10, 70}, "Setting").left(),
            modify({520, 282}, "Modify", 1),
        }},
    },
};
