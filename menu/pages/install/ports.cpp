// What is connected to serial ports, each with its protocol: machines, editors, aux panels and emulated machines.
#include "com/core/shared_numbers.h"
#include "com/devices/editor.h"
#include "com/devices/machine_port.h"
#include "com/devices/vtr_emulation.h"
#include "com/remote/aux_panel.h"
#include "menu/controls/behaviours.h"
#include "menu/pages/install/install.h"
#include "menu/pages/pages.h"
#include "menu/params/choices.h"

namespace {

// clang-format off
#define PORT_WITH_OPTIONS(type, Device, co)                                                             \
    label({5, 20, 90}, "Port"), label({105, 20, 90}, "Options"), label({200, 10, 100}, "Type:"),        \
    label({200, 30, 100}, {type, Device::Type, co}), popup({5, 55}, "Select Port", {type, Device::Port, co}), \
    list({105, 55}, "Select\nOptions", "Select Options", {type, Device::SetOption, co}).as(switchesOptions), \
    list({205, 55}, "Select\nType", "Select Type", {type, Device::Type, co})
#define AUX_PANEL(type, co)                                                                             \
    label({5, 20, 90}, "Port"), label({105, 10, 100}, "MPK Address:"),                                  \
    label({105, 30, 100}, {type, CAuxCp::MpkAddr, co}), label({200, 10, 100}, "Type:"),                 \
    label({200, 30, 100}, {type, CAuxCp::Type, co}), popup({5, 55}, "Select Port", {type, CAuxCp::Port, co}), \
    text({105, 55}, "Set MPK\nAddress", "Enter MPK Address", {type, CAuxCp::MpkAddr, co}),              \
    list({205, 55}, "Select\nType", "Select Type", {type, CAuxCp::Type, co})

constexpr CYMPopupElement s_popupVTREmuDel[]{
    {"VTR\nEmu 1", "VTR E1", 0, 1}, {"VTR\nEmu 2", "VTR E2", 0, 2}, {"VTR\nEmu 3", "VTR E3", 0, 3},
    {"VTR\nEmu 4", "VTR E4", 0, 4}, {"VTR\nEmu 5", "VTR E5", 0, 5}, {},
};

}  // namespace

const Page CYMenuInstallMachine{
    .id = MID_INSTALL_MACHINE_CONTROL,
    .base = &CYMenuInstallBase,
    .title = "Machine Control",
    .controls = {
        {frame({10, 50, 300, 160}, "Machine 1"), {PORT_WITH_OPTIONS(MOT_MACHINE, CVtrCtl, 1)}},
        {frame({330, 50, 300, 160}, "Machine 2"), {PORT_WITH_OPTIONS(MOT_MACHINE, CVtrCtl, 2)}},
        {frame({10, 230, 300, 160}, "Machine 3"), {PORT_WITH_OPTIONS(MOT_MACHINE, CVtrCtl, 3)}},
        {frame({330, 230, 300, 160}, "Machine 4"), {PORT_WITH_OPTIONS(MOT_MACHINE, CVtrCtl, 4)}},
    },
};

const Page CYMenuInstallEditor{
    .id = MID_INSTALL_EDITOR,
    .base = &CYMenuInstallBase,
    .title = "Editor",
    .controls = {
        {frame({10, 50, 300, 160}, "Editor 1"), {PORT_WITH_OPTIONS(MOT_EDITOR, CVsdCtl, 1)}},
        {frame({330, 50, 300, 160}, "Editor 2"), {PORT_WITH_OPTIONS(MOT_EDITOR, CVsdCtl, 2)}},
        {frame({10, 230, 300, 160}, "Editor 3"), {PORT_WITH_OPTIONS(MOT_EDITOR, CVsdCtl, 3)}},
        {frame({330, 230, 300, 160}, "Editor 4"), {PORT_WITH_OPTIONS(MOT_EDITOR, CVsdCtl, 4)}},
    },
};

const Page CYMenuInstallAuxCp{
    .id = MID_INSTALL_AUX_CP,
    .base = &CYMenuInstallBase,
    .title = "Aux CP",
    .controls = {
        {frame({10, 50, 300, 160}, "Aux CP 1"), {AUX_PANEL(MOT_AUXCP, 1)}},
        {frame({330, 50, 300, 160}, "Aux CP 2"), {AUX_PANEL(MOT_AUXCP, 2)}},
        {frame({10, 230, 300, 160}, "Aux CP 3"), {AUX_PANEL(MOT_AUXCP, 3)}},
        {frame({330, 230, 300, 160}, "Aux CP 4"), {AUX_PANEL(MOT_AUXCP, 4)}},
    },
};

const Page CYMenuInstallCPAuxCp{
    .id = MID_INSTALL_PANEL_AUX_CP,
    .base = &CYMenuInstallBase,
    .titleNow = [] { return "Panel Aux CP " + std::to_string(workedOn(Last::PANEL_AUX_PANEL) - 0x20); },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Select Aux CP").of(s_popupCpAuxCpDel).as(worksOn<Last::PANEL_AUX_PANEL>),
        }},
        {frame({10, 120, 300, 140}, ""), {AUX_PANEL(MOT_AUXCP_LOCAL, Parm::theLast)}},
    },
};

const Page CYMenuInstallVtrEmu{
    .id = MID_INSTALL_VTR_EMULATION,
    .base = &CYMenuInstallBase,
    .titleNow = [] { return "VTR Emulation " + std::to_string(workedOn(Last::VTR_EMULATION)); },
    .controls = {
        {frame({10, 8, 110, 100}, "Delegation"), {
            popup({10, 4}, "Select VTR Emulation").of(s_popupVTREmuDel).as(worksOn<Last::VTR_EMULATION>),
        }},
        {frame({10, 120, 450, 140}, ""), {
            label({10, 20, 130}, "Port"),
            label({160, 10, 130}, "Type:"),
            label({160, 30, 130}, {MOT_VTREMU, CVtrEmulation::Type}),
            label({310, 10, 130}, "Device:"),
            label({310, 30, 130}, {MOT_VTREMU, CVtrEmulation::Attach}),
            popup({30, 55}, "Select Port", {MOT_VTREMU, CVtrEmulation::Port}),
            list({180, 55}, "Select\nType", "Select Type", {MOT_VTREMU, CVtrEmulation::Type}),
            list({330, 55}, "Select\nDevice", "Select Device", {MOT_VTREMU, CVtrEmulation::Attach}),
        }},
    },
};
#undef PORT_WITH_OPTIONS
#undef AUX_PANEL
