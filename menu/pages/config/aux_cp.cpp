// What the keys of an aux panel do: one at the mainframe, or one at this panel.
#include "com/core/shared_numbers.h"
#include "com/memory/memory.h"
#include "com/remote/aux_panel.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/config/config.h"
#include "menu/pages/config/source_keys.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"

namespace {

constexpr u8 FIRST_OF_PANEL = 0x21;

const TAuxPanelApplication* settingsOf(const CYMParameter& panel)
{
    return panel.GetObject() != nullptr ? &panel.GetObject()->record<TAuxPanelApplication>() : nullptr;
}
template <EMOType type>
TAuxPanelEnvironment keysOf()
{
    const CYMParameter panel({type, CAuxCp::NoOfKeys});
    return panel.GetObject() != nullptr ? panel.GetObject()->record<TAuxPanelEnvironment>() : TAuxPanelEnvironment{};
}

// --- what a delegation key is for: first a part of the switcher, then what there is of it ---

constexpr int of(int high, int low) { return high << 8 | low; }
constexpr int MASTER = CD_MASTER_MEMORY, MEMORIES = of(TO_MEMORY, MASTER);
constexpr CYMPopupElement s_dfStart[]{
    {"None", "", 0, of(NOT_DELEGATED, 0)},
    {"2nd", "", 0, of(TO_PAGE_1, 0)},
    {"3rd", "", 0, of(TO_PAGE_2, 0)},
    {"Aux", "", 0, of(TO_BUS, CD_AUX_BUS)},
    {"Ext Aux", "", 0, of(TO_EXTERNAL_BUS, CD_AUX_BUS)},
    {"PP", "", 0, of(TO_BUS, CD_PP)},
    {"ME1", "", 0, of(TO_BUS, CD_ME1)},
    {"ME2", "", 0, of(TO_BUS, CD_ME2)},
    {"ME3", "", 0, of(TO_BUS, CD_ME3)},
    {"MEh", "", 0, of(TO_BUS, CD_HALF_ME)},
    {"RAM Rec", "", 0, of(TO_BUS, CD_RECORDER)},
    {"E-Mem", "", 0, MEMORIES},
    {},
};
// Instance code and keyword of a bus.
constexpr CYMPopupElement s_dfME[]{
    {"Program", "", 0, 0x0101},
    {"Preset", "", 0, 0x0102},
    {"Key 1 Key", "", 0, 0x2003},
    {"Key 1 Fill", "", 0, 0x2002},
    {"Key 2 Key", "", 0, 0x2103},
    {"Key 2 Fill", "", 0, 0x2102},
    {"Key 3 Key", "", 0, 0x2203},
    {"Key 3 Fill", "", 0, 0x2202},
    {"Key 4 Key", "", 0, 0x2303},
    {"Key 4 Fill", "", 0, 0x2302},
    {},
};
// clang-format off
constexpr CYMPopupElement s_dfEMem[]{
    {"Master", "", 0, of(MASTER, 1)}, {"PP", "", 0, of(CD_PP, 1)},   {"ME1", "", 0, of(CD_ME1, 1)},
    {"ME2", "", 0, of(CD_ME2, 1)},    {"ME3", "", 0, of(CD_ME3, 1)}, {"MEh", "", 0, of(CD_HALF_ME, 1)},
    {},
};
// clang-format on

Choices busesOf(int me)
{
    Choices buses(s_dfME);
    if (me == CD_HALF_ME)
        return buses;
    buses.Add("Utility 1", "", 0x6001);
    buses.Add("Utility 2", "", 0x6101);
    return buses;
}
Choices several(const char* name, int count, int first)
{
    Choices all;
    for (int number = 1; number <= count; ++number)
        all.Add(name + std::to_string(number), "", of(first + number - 1, 1));
    return all;
}

Choices GetFuncTab(int start)
{
    const int group = start >> 8, section = start & 0xFF;
    return group == TO_MEMORY         ? Choices(s_dfEMem)
           : group == TO_EXTERNAL_BUS ? several("Ext Aux ", 15, 0x91)
           : group != TO_BUS          ? Choices()
           : section == CD_AUX_BUS    ? several("Aux ", 48, 1)
           : section == CD_RECORDER   ? several("Channel ", 6, 0x10)
           : section <= CD_HALF_ME    ? busesOf(section)
                                      : Choices();
}

struct Function {
    int start = 0, function = 0;  // of the lists
};
// Memories are told by their M/E, the master's by a class of its own.
Function functionOf(const Control& control)
{
    const TAuxPanelApplication* const settings = settingsOf(CYMParameter(control.parm));
    if (settings == nullptr)
        return {};
    const auto& [function, cd, co, kw, reserved] = settings->delegations[control.line - 1];
    return function == TO_MEMORY ? Function{MEMORIES, of(cd, kw)}
                                 : Function{of(function, function < TO_BUS ? 0 : cd), of(co, kw)};
}

constexpr Behaviour functionName{.show = [](Look& cell, const Control& control) {
    const auto [start, function] = functionOf(control);
    cell.text = GetFuncTab(start).TextOf(function);
}};

void chooseFunction(const Control& control)
{
    constexpr const char* TITLE = "Select delegation function";
    const CYMParameter panel(control.parm);
    const auto [start, function] = functionOf(control);
    const u8 key = static_cast<u8>(control.line - 1);
    const auto chosen = pick(TITLE, Choices(s_dfStart), start);
    if (!chosen)
        return;
    const u8 group = static_cast<u8>(*chosen >> 8), section = static_cast<u8>(*chosen);
    Choices functions = GetFuncTab(*chosen);
    if (functions.size() == 0)
        return panel.Send(AC_SET_ABSOLUTE, CAuxCp::DelegationFunct, std::array{key, group});
    const auto next = pick(TITLE, functions, *chosen == start ? std::optional(function) : std::nullopt);
    if (!next)
        return;
    const u8 high = static_cast<u8>(*next >> 8), low = static_cast<u8>(*next);
    panel.Send(AC_SET_ABSOLUTE, CAuxCp::DelegationFunct,
               group != TO_MEMORY ? std::array{key, group, section, high, low}
               : high == MASTER   ? std::array{key, group, section, u8{0}, low}
                                  : std::array{key, group, high, CMemo::INSTANCE, low});
}

constexpr Behaviour choosesFunction{
    .show =
        [](Look& cell, const Control& control) {
            const int start = functionOf(control).start;
            cell.text = Choices(s_dfStart).TextOf(start);
        },
    .press = chooseFunction,
};

template <EMOType type>
constexpr Lines delegationKeys{
    .count =
        [] {
            constexpr int MOST = 6;
            return std::min<int>(keysOf<type>().delegationKeys, MOST);
        },
    .at = [](int row) { return Line{.value = row + 1}; },
};

// --- which sources its other keys select ---

template <EMOType type>
constexpr SourceKeys sources{
    .count = [] { return std::min<int>(keysOf<type>().inputKeys, TAuxPanelApplication::INPUTS); },
    .inALevel = [] { return int{keysOf<type>().inputKeyOffset}; },
    .lastBehind = [](int) { return sources<type>.count(); },
    .inputOf =
        [](int key) {
            const TAuxPanelApplication* const settings = settingsOf(CYMParameter({type, CAuxCp::NoOfKeys}));
            return settings != nullptr ? settings->inputs[key - 1] : SourceKeys::NO_INPUT;
        },
    .assign =
        [](int key, u8 input) {
            CYMParameter({type, CAuxCp::NoOfKeys})
                .Send(AC_SET_ABSOLUTE, CAuxCp::Assign, std::array{static_cast<u8>(key - 1), input});
        },
};

constexpr CYMPopupElement s_popupResetAssign[]{{"Default", "Default", 0, 0}, {"All to\nNone", "All None", 0, 0xFF}, {}};
constexpr Behaviour resetsKeys{.choose = [](const Control& control, int preset) {
    CYMParameter(control.parm).Send(AC_EVENT, CAuxCp::ResetAssign, std::array{static_cast<u8>(preset)});
}};

// clang-format off
constexpr CYMPopupElement s_popupAuxCpDel[]{
    {"Aux CP 1", "Aux CP 1", 0, 1}, {"Aux CP 2", "Aux CP 2", 0, 2}, {"Aux CP 3", "Aux CP 3", 0, 3},
    {"Aux CP 4", "Aux CP 4", 0, 4}, {},
};
// clang-format on

// clang-format off
template <EMOType type>
constexpr Page CYMSubmenuAuxCpFunc{
    .place = {130, 40, 510, 360},
    .title = "Deleg Func",
    .controls = {
        {frame({0, 40, 500, 300}, ""), {
            {table({10, 30, 480, 186}, delegationKeys<type>), {
                label({0, 0, 100}, "").as(numbered<"Deleg ">),
                label({100, 0, 190}, {type, CAuxCp::DelegationFunct}).as(choosesFunction),
                label({290, 0, 190}, {type, CAuxCp::DelegationFunct}).as(functionName),
            }},
            label({12, 10, 90}, "Button").left(),
            label({112, 10, 140}, "Function").left(),
            modify({400, 225}, "Modify", 1),
        }},
    },
};

template <EMOType type>
constexpr Page CYMSubmenuAuxCpAssign{
    .place = {130, 40, 510, 360},
    .title = "Assign",
    .controls = {
        {frame({0, 2, 500, 355}, ""), {
            {table({10, 33, 190, 246}, inputLines).as(choosesSourceInput), {
                label({0, 0, 40}, "").as(inputNumber),
                label({40, 0, 75}, "").as(inputName),
            }},
            {table({210, 33, 280, 246}, SOURCE_KEYS<sources<type>>).as(choosesSourceKey).turnedBy(1), {
                label({0, 0, 40}, "").as(sourceKeyNumber),
                label({40, 0, 40}, "").as(sourceKeyLevel<sources<type>>),
                label({80, 0, 25}, "").as(sourceKeyOnLevel<sources<type>>),
                label({105, 0, 40}, "").as(sourceNumber<sources<type>>),
                label({145, 0, 60}, "").as(sourceName<sources<type>>),
            }},
            label({12, 10, 100}, "Input").left(),
            label({212, 10, 100}, "Button").left(),
            label({302, 10, 186}, "Assigned Source").left(),
            actions({10, 282}, "Reset\nAssign", s_popupResetAssign, {type, CAuxCp::NoOfKeys}).titled("Reset Assignment").as(resetsKeys),
            event({105, 282}, "Insert", {}).as(insertsSource<sources<type>>),
            event({200, 282}, "Delete", {}).as(deletesSource<sources<type>>),
            event({295, 282}, "Assign None", {}).as(assignsNoSource<sources<type>>),
            event({390, 282}, "Assign", {}).as(assignsSource<sources<type>>),
        }},
    },
};

}  // namespace

const Page CYMenuConfigAuxCp{
    .id = MID_CONFIG_AUX_CP,
    .base = &CYMenuConfigBase,
    .titleNow = [] { return "Aux CP " + std::to_string(workedOn(Last::AUX_PANEL)); },
    .opened = selectFirstSource,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Delegation").of(s_popupAuxCpDel).as(worksOn<Last::AUX_PANEL>),
        }},
        subpage({450, 405}, "Deleg\nFunc", 0).opens(CYMSubmenuAuxCpFunc<MOT_AUXCP>),
        subpage({540, 405}, "Assign", 1).opens(CYMSubmenuAuxCpAssign<MOT_AUXCP>),
    },
};

const Page CYMenuConfigPanelAuxCp{
    .id = MID_CONFIG_PANEL_AUX_CP,
    .base = &CYMenuConfigBase,
    .twin = &CYMenuConfigAuxCp,
    .titleNow = [] { return "CP Aux CP " + std::to_string(workedOn(Last::PANEL_AUX_PANEL) - FIRST_OF_PANEL + 1); },
    .opened = selectFirstSource,
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Delegation").of(s_popupCpAuxCpDel).as(worksOn<Last::PANEL_AUX_PANEL>),
        }},
        subpage({450, 405}, "Deleg\nFunc", 0).opens(CYMSubmenuAuxCpFunc<MOT_AUXCP_LOCAL>),
        subpage({540, 405}, "Assign", 1).opens(CYMSubmenuAuxCpAssign<MOT_AUXCP_LOCAL>),
    },
};
