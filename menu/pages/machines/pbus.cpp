// What machines on the P-Bus do now: a trigger, or a register that they recall or save.
#include "com/devices/pbus.h"
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/controls/questions.h"
#include "menu/pages/memory/pbus_dialog.h"
#include "menu/pages/pages.h"
#include "menu/runtime/command.h"

namespace {

constexpr Parm bus(u8 kw, u16 number = 0) { return {.type = MOT_PBUS, .kw = kw, .index = number}; }

// --- the order, which is forgotten with its page ---

constexpr u32 ALL_MACHINES = (1u << TExtPBusEnvironment::MACHINES) - 1;
PBusOrder order;
int line = 0;  // that is selected

bool isActive(int machine) { return CYMParameter(bus(CExtPBus::Activate)).GetBit(machine); }
PBusOrder& orderNow()
{
    order.machines &= static_cast<u32>(CYMParameter(bus(CExtPBus::Activate)).GetIntValue());
    return order;
}

template <u8 kw>
constexpr Behaviour sends{.press = [](const Control&) {
    const PBusOrder& now = orderNow();
    CYMCommand(AC_EVENT, CYMParameter(bus(kw)).GetAddress(), kw)
        .put(now.number)
        .put(now.machines)
        .Send(TO_MAINFRAME_AND_MACRO);
}};
template <u32 machines>
constexpr Behaviour means{.press = [](const Control&) { order.machines = machines; }};

// --- lines: the number, then the machines ---

constexpr Lines lines{
    .count = [] { return 1 + TExtPBusEnvironment::MACHINES; },
    .at = [](int row) { return Line{.value = row}; },
};
constexpr Behaviour selects{
    .show = [](Look& table, const Control&) { table.value = line; },
    .choose = [](const Control&, int chosen) { line = chosen; },
};

constexpr Behaviour numbers{.show = [](Look& cell, const Control& control) {
    cell.text = control.line > 0 ? std::to_string(control.line - 1) : "";
}};
constexpr Behaviour names{.show = [](Look& cell, const Control& control) {
    const auto machine = static_cast<u16>(control.line - 1);
    cell.text = control.line > 0                    ? CYMParameter(bus(CExtPBus::Machine, machine)).GetTextValue()
                : order.kind == PBusOrder::TRIGGERS ? "Trigger"
                                                    : "Register";
}};
constexpr Behaviour states{.show = [](Look& cell, const Control& control) {
    cell.text = control.line == 0 ? "No." : isActive(control.line - 1) ? "active" : "";
}};
constexpr Behaviour does{
    .show =
        [](Look& cell, const Control& control) {
            const PBusOrder& now = orderNow();
            const int machine = control.line - 1;
            cell.disabled = machine >= 0 && !isActive(machine);
            cell.text = machine < 0                       ? std::to_string(now.number)
                        : !now.isMeant(machine)           ? ""
                        : now.kind == PBusOrder::TRIGGERS ? now.commandOf(machine)
                                                          : "save/recall";
        },
    .press =
        [](const Control& control) {
            if (control.line > 0)
                return order.Change(control.line - 1);
            constexpr int NO_DECIMALS = 0;
            askNumber(order.askedNumber(), order.number, NO_DECIMALS, order.numbers(),
                      [](double typed) { order.number = static_cast<u16>(typed); });
        },
};

// clang-format off
constexpr Page CYMenuPBusBase{
    .title = "P-Bus - ",
    .controls = {
        tab({10, 400}, "Trigger", MID_PBUS_TRIGGER),
        tab({100, 400}, "Register", MID_PBUS_REGISTER),
    },
};

template <PBusOrder::Kind kind>
constexpr Page page{
    .id = kind == PBusOrder::TRIGGERS ? MID_PBUS_TRIGGER : MID_PBUS_REGISTER,
    .base = &CYMenuPBusBase,
    .title = kind == PBusOrder::TRIGGERS ? "Trigger" : "Register",
    .opened = [] { order = {.kind = kind}; line = 0; },
    .controls = {
        {frame({10, 42, 620, 355}, ""), {
            label({215, 10, 140}, "Machine").left(),
            label({420, 10, 140}, kind == PBusOrder::TRIGGERS ? "Trigger" : "Register").left(),
            {table({210, 30, 400, 306}, lines).as(selects), {
                label({0, 0, 30}, "").as(numbers),
                label({0, 0, 100}, "").as(names),
                label({0, 0, 80}, "").as(states),
                label({0, 0, 115}, "").as(does),
            }},
            toggle({60, 30}, "Enable\nP-Bus", bus(CExtPBus::Enable)).as(between<0, -1>),
            modify({60, 110}, "Modify", 3),
            event({10, 190}, "Set all\nMachines", {}).as(means<ALL_MACHINES>),
            event({110, 190}, "Remove\nall Mach.", {}).as(means<0>),
            event({60, 270}, "Trigger", {}).when([] { return kind == PBusOrder::TRIGGERS; }).as(sends<CExtPBus::CmdTrigger>),
            event({10, 270}, "Save\nRegister", {}).when([] { return kind == PBusOrder::RECALLS; }).as(sends<CExtPBus::CmdLearn>),
            event({110, 270}, "Recall\nRegister", {}).when([] { return kind == PBusOrder::RECALLS; }).as(sends<CExtPBus::CmdRegister>),
        }},
    },
};
// clang-format on

}  // namespace

const Page CYMenuPBusTrigger = page<PBusOrder::TRIGGERS>, CYMenuPBusRegister = page<PBusOrder::RECALLS>;
