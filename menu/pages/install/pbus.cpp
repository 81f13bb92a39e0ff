// The P-Bus: the machines on it, and what each does at a trigger.
#include "com/devices/pbus.h"
#include "com/core/shared_numbers.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/inputs.h"

namespace {

using Record = TExtPBusEnvironment;
constexpr Parm bus(CExtPBus::Kw kw) { return {MOT_PBUS, kw}; }

template <int lines>
constexpr Lines fromZero{.count = [] { return lines; }, .at = [](int row) { return Line{.value = row, .index = row}; }};
constexpr Behaviour nameOfName{
    .show = [](Look& cell, const Control& control) { cell.text = "Name " + std::to_string(control.line + 1); },
};
// Commas stand between the names where the mainframe keeps them: another one would move all names behind it.
constexpr Behaviour withoutCommas{.name = [](const Control& control, const char* text) {
    std::string name = text;
    std::erase(name, ',');
    CYMParameter(control.parm).SetTextValue(name.c_str());
}};

// --- triggers of the selected machine ---

int machine = 0;

constexpr Behaviour selectsMachine{
    .show = [](Look& table, const Control&) { table.value = machine; },
    .choose = [](const Control&, int row) { machine = row; },
};

const CExtPBus* pbus() { return dynamic_cast<const CExtPBus*>(CYMParameter(bus(CExtPBus::Trigger)).GetObject()); }

Choices triggers(const Control&)
{
    Choices all;
    for (int usual = 0; usual < CExtPBus::USUAL; ++usual) {
        const std::string name(CExtPBus::GetDefaultTriggerName(usual));
        all.Add(name, name, CExtPBus::FIRST_USUAL + usual);
    }
    for (u16 own = 0; own < Record::TRIGGERS; ++own) {
        const std::string name =
            CYMParameter({.type = MOT_PBUS, .kw = CExtPBus::TriggerName, .index = own}).GetTextValue();
        all.Add(name, name, own);
    }
    return all;
}
constexpr Behaviour trigger{
    .show =
        [](Look& cell, const Control& control) {
            const CExtPBus* const object = pbus();
            cell.text = object ? object->triggerName(machine, control.line) : "???";
            cell.value = object ? object->record<Record>().references[machine][control.line] : -1;
        },
    .choose =
        [](const Control& control, int reference) {
            const std::array<u8, 3> data{static_cast<u8>(machine), static_cast<u8>(control.line),
                                         static_cast<u8>(reference)};
            CYMParameter(control.parm).Send(AC_SET_ABSOLUTE, CExtPBus::Trigger, data);
        },
};

// clang-format off
constexpr Page CYMSubmenuInstallPBusSetup{
    .place = {0, 40, 640, 360},
    .title = "Setup",
    .controls = {
        {frame({60, 50, 200, 140}, ""), {
            label({5, 20, 90}, "Port"),
            label({100, 10, 100}, "Type:"),
            label({100, 30, 100}, bus(CExtPBus::Type)),
            popup({5, 55}, "Select Port", bus(CExtPBus::Port)),
            list({105, 55}, "Select\nType", "Select Type", bus(CExtPBus::Type)),
        }},
    },
};

constexpr Page CYMSubmenuInstallPBusMachines{
    .place = {0, 40, 640, 360},
    .title = "Machines / Triggers",
    .controls = {
        {frame({10, 2, 620, 355}, ""), {
            {table({10, 33, 310, 246}, fromZero<Record::MACHINES>).as(selectsMachine), {
                label({0, 0, 30}, "").as(numbered<"">),
                text({30, 0, 150}, "", "Enter machine name", bus(CExtPBus::Machine)),
                toggle({180, 0, 55}, "", bus(CExtPBus::Activate)).as(yesOrNo),
            }},
            modify({42, 282}, "Modify\nName", 1),
            modify({192, 282}, "Toggle\nActive", 2),
            {table({330, 33, 280, 246}, fromZero<Record::TRIGGERS>).turnedBy(1), {
                label({0, 0, 60}, "").as(numbered<"">),
                popup({60, 0, 145}, "Select trigger name", bus(CExtPBus::Trigger)).offers(triggers).as(trigger),
            }},
            modify({392, 282}, "Modify", 1),
            label({12, 10, 100}, "Machine").left(),
            label({192, 10, 100}, "Active").left(),
            label({332, 10, 58}, "Trigger").left(),
            label({392, 10, 130}, "Name").left(),
        }},
    },
};

constexpr Page CYMSubmenuInstallPBusNames{
    .place = {0, 40, 640, 360},
    .title = "Names",
    .controls = {
        {frame({10, 2, 620, 355}, ""), {
            {table({10, 33, 600, 246}, fromZero<Record::TRIGGERS>), {
                label({0, 0, 250}, "").as(nameOfName),
                text({250, 0, 280}, "", "Enter name", bus(CExtPBus::TriggerName)).as(withoutCommas),
            }},
            label({12, 10, 100}, "Parameter").left(),
            label({262, 10, 130}, "Setting").left(),
            modify({262, 282}, "Modify\nSetting", 1),
        }},
    },
};

}  // namespace

const Page CYMenuInstallPBus{
    .id = MID_INSTALL_PBUS,
    .base = &CYMenuInstallBase,
    .title = "PBus",
    .controls = {
        subpage({360, 405}, "Setup", 0).opens(CYMSubmenuInstallPBusSetup),
        subpage({450, 405}, "Mach. /\nTrig.", 1).opens(CYMSubmenuInstallPBusMachines),
        subpage({540, 405}, "Trig.\nNames", 2).opens(CYMSubmenuInstallPBusNames),
    },
};
