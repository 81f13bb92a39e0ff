// For the shell: the panel's memory, and the settings that are tried from there.

#include "panel/state/panel_state.h"

#include "panel/state/fields.h"
#include "platform/io/io.h"
#include "platform/kernel/command.h"

static void printFields(const char* format, std::span<const PanelField> fields, const void* record)
{
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const u8 byte = static_cast<const u8*>(record)[i];
        io::printf(format, std::string(fields[i].name).c_str(), byte, byte);
    }
}

bool CControlpanelState::OnShowState()
{
    const auto at = [](const auto* object) { return static_cast<const void*>(object); };
    io::printf("CControlpanelState\n%sthis    =%p\nm_ptCP  =%p\n@m_ptEnv=%p\n m_ptEnv=%p\nm_ptApp =%p\nm_ptPSet=%p\n%s",
               STARS, at(this), at(&chosen), at(&environment), at(environment), at(application), at(personal), STARS);
    printFields("%-20.20s : 0x%-2.2x (=%d)\n", panelFields(), &chosen);
    io::printf("Personal settings :\n");
    printFields("%-35.35s : 0x%-2.2x (=%d)\n", personalFields(), personal);
    io::printf("%sFader adjustment :\n", STARS);
    for (int i = 0; const auto& [lower, upper, checksum, adjusted, reserved] : environment->faderAdjust)
        io::printf("fader %d : lower=0x%-4.4x upper=0x%-4.4x chk=0x%-4.4x adj=0x%-2.2x\n", i++, lower & 0xFFFF,
                   upper & 0xFFFF, checksum & 0xFFFF, adjusted);
    io::printf("%sUser Wipe Names:\n", STARS);
    for (int i = 0; const std::string& name : userWipeNames)
        io::printf("%d: %s\n", i++, name.c_str());
    io::printf("%s", STARS);
    return true;
}

void CpStateClear() { panelState().ClearStateOperational(); }
SHELL_COMMAND(CpStateClear);

static constexpr struct {
    const char* label;
    u8 TCpPersonalSettings::*field;
} TRIED[] = {
    {"transDVEEnable          ", &TCpPersonalSettings::transiDVEToSPDelegationEnabled},
    {"transiKeyerEnable       ", &TCpPersonalSettings::transiKeyerToSPDelegationEnabled},
    {"transiMEEnable          ", &TCpPersonalSettings::transiMEToSPDelegationEnabled},
    {"transiWipeEnable        ", &TCpPersonalSettings::transiWipeToSPDelegationEnabled},
    {"xbarAUXEnable           ", &TCpPersonalSettings::xbarToAUXDelegationEnabled},
    {"xbarSPEnable            ", &TCpPersonalSettings::xbarToSPDelegationEnabled},
    {"auxDoubleClickMenuEnable", &TCpPersonalSettings::auxDoubleClickMenuEnabled},
    {"beeperEnabled           ", &TCpPersonalSettings::beeperEnabled},
    {"keyClickEnabled         ", &TCpPersonalSettings::keyClickEnabled},
    {"satPanelCPEnable        ", &TCpPersonalSettings::satPanelToCPDelegationEnabled},
};

static void printTried()
{
    for (const auto& [label, field] : TRIED)
        io::printf("%s=%d\n", label, panelState().personal->*field);
}

void CPPersonalSettingsSet(u8 transDVE, u8 transKeyer, u8 transME, u8 transWipe, u8 xbarAUX, u8 xbarSP,
                           u8 auxDoubleClick, u8 beeper, u8 keyClick, u8 satPanel)
{
    const u8 values[] = {transDVE, transKeyer,     transME, transWipe, xbarAUX,
                         xbarSP,   auxDoubleClick, beeper,  keyClick,  satPanel};
    for (std::size_t i = 0; i < std::size(values); ++i)
        panelState().personal->*TRIED[i].field = values[i];
    printTried();
}
SHELL_COMMAND(CPPersonalSettingsSet);
SHELL_USAGE(CPPersonalSettingsSet, "ten numbers, in the order in which CPPersonalSettingsShow prints them");

void CPPersonalSettingsShow()
{
    io::printf("VQ70 ControlPanel personal settings :\n");
    printTried();
}
SHELL_COMMAND(CPPersonalSettingsShow);

void CPStaticSettingsSet(u8 isOn)
{
    panelState().now.spKeyboardInMachCtrlGroup = isOn != 0;
    io::printf("spKeyboardInMachGrp=%d\n", isOn);
}
SHELL_COMMAND(CPStaticSettingsSet);
SHELL_USAGE(CPStaticSettingsSet, "CPStaticSettingsSet ON: 1 or 0");

void CPStaticSettingsShow()
{
    io::printf("VQ70 ControlPanel static settings :\nspKeyboardInMachGrp=%d\n",
               panelState().now.spKeyboardInMachCtrlGroup);
}
SHELL_COMMAND(CPStaticSettingsShow);
