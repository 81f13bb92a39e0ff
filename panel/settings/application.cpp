#include "panel/settings/application.h"

#include "com/messages/check_result.h"
#include "com/messages/warning_dialog.h"
#include "com/settings/parser.h"
#include "panel/areas/machines/machine_control.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "platform/io/io.h"

#include <algorithm>

static constexpr int ALL_ME_BUTTONS = 0x1FFFFFF;
static constexpr int NO_MACHINE = 0xFFFF;

// VTRs, channels of the RAM recorder, the effects memory, and the transform effects of each M/E.
static constexpr u16 MACHINES[16] = {0x1D01, 0x1D02, 0x1D03,     0x1D04, 0x1D10, 0x1D11, 0x1D12, 0x1D13,
                                     0x1D14, 0x1D15, NO_MACHINE, 0x1E00, 0x01A0, 0x02A0, 0x03A0, 0x00A0};

const KeywordTable& CMpCpApplication::keywords()
{
    using T = TCpApplication;
    static constexpr u32 logoModes[] = {0, 1, 2};
    // clang-format off
    static constexpr Keyword rows[] = {
        {OnAirORedWithCoupledAux, AT(T, ordAux),          onOff, 0, {.then = call<&CMpCpApplication::warn>}},
        {LogoOnAir,               AT(T, logoOnAir),       oneOf(logoModes, wraps)},
        {MEDelEnableMask,         AT(T, meDelEnableMask), range(0, ALL_ME_BUTTONS), ALL_ME_BUTTONS},
        {MachineCtrlAssign,       AT(T, machCtrlAssign),  range(0, NO_MACHINE), NO_MACHINE, {.manner = together,
                                  .actuate = call<&CMpCpApplication::assignMachine>,
                                  .check = call<&CMpCpApplication::checkMachines>}},
    };
    // clang-format on
    static constexpr TraceLine traces[] = {
        {eachKeyword, 1, "CMpCpApplication::ParseMessage() : kw=0x%-2.2x\n"},
        {LogoOnAir, 1, "logomode=%d\n", TraceLine::driven},
    };
    static constexpr KeywordTable table(records<T>(), rows, MachineCtrlAssign, answered, byRecord, refusedOnConsole,
                                        traces);
    return table;
}

bool CMpCpApplication::Init(TCmdDestObj newAddress)
{
    const bool result = CVideoObject::Init(newAddress);
    if (has<TCpApplication>())
        panelState().application = &record<TCpApplication>();
    return result;
}

void CMpCpApplication::InitApplicationSettings()
{
    traceFrom(1, "LOGO-ONAIR=%d\n", record<TCpApplication>().logoOnAir);
}

void CMpCpApplication::warn(CVideoObjectMsg&, const Keyword&)
{
    CWarningDialog dialog;
    dialog.New(100, "Controlpanel application settings", "Warning",
               "OnAir ORed with coupled AUX : This feature is not implemented yet !");
    dialog.ExecuteWithDevice(TO_SIDE_PANEL);
}

void CMpCpApplication::drive(const CVideoObjectMsg& msg)
{
    CMpControlPanel* const panel = CMpControlPanel::find();
    if (msg.kw == MEDelEnableMask && panel != nullptr)
        panel->CheckMEDelegation();
}

// --- the buttons of the machine control ----------------------------------------------------------------------------

// Bank, column, class code, instance code.
void CMpCpApplication::assignMachine(CVideoObjectMsg& msg, const Keyword&)
{
    Reader data(msg.data);
    const u8 bank = data.take<u8>(), column = data.take<u8>();
    TCmdDestObj device;
    if (!data.take(device) || bank > 3 || column > 3 || msg.isStep())
        return;
    const auto machine = static_cast<u16>(device.cd << 8 | device.co);
    if (machine == NO_MACHINE || machineNumber(device) >= 0)
        record<TCpApplication>().machCtrlAssign[4 * bank + column] = machine;
}

void CMpCpApplication::checkMachines(CVideoObjectMsg& msg, const Keyword&)
{
    msg.returnValue = checkResult(msg);
    for (int button = 0; Stored<u16> & machine : record<TCpApplication>().machCtrlAssign) {
        const TCmdDestObj device{static_cast<u8>(machine >> 8), static_cast<u8>(machine + 0)};
        const bool isSound = machine == NO_MACHINE || machineNumber(device) >= 0;
        if (!isSound || msg.bfd.andInit)
            machine = MACHINES[button];
        if (!isSound)
            msg.returnValue = CHK_NOK;
        ++button;
    }
}

// --- in the application's files ------------------------------------------------------------------------------------

std::span<const TextLine> CMpCpApplication::applicationLines(std::string_view) const
{
    using T = TCpApplication;
    // clang-format off
    static constexpr TextLine lines[] = {
        {"OnAirORedWithCoupledAux = %i", AT(T, ordAux)},
        {"LogoOnAir = %i",               AT(T, logoOnAir)},
        {"MEDelEnableMask = %i",         AT(T, meDelEnableMask)},
        {"MachCtrlAssign# = %i",         AT(T, machCtrlAssign[0]), {.repeated = {16, sizeof(Stored<u16>), 0}}},
    };
    // clang-format on
    traceFrom(1, "CMpCpApplication::CreateAppDataFD()\n");
    return lines;
}

void CMpCpApplication::prepareSettings(std::span<u8> settings) const
{
    TCpApplication start{0, 0, {}, ALL_ME_BUTTONS, {}};
    std::ranges::copy(MACHINES, start.machCtrlAssign);
    std::memcpy(settings.data(), &start, std::min(settings.size(), sizeof start));
}

bool CMpCpApplication::OnShowState()
{
    constexpr char LINE[] = "*******************************************\n";
    const TCpApplication& a = record<TCpApplication>();
    io::printf(
        "CMpCpApplication\n%sptCpAppli      =%p\nordAux         =%d\nlogoOnAir      =%d\nmeDelEnableMask=0x%08x\n",
        LINE, static_cast<const void*>(&a), a.ordAux, a.logoOnAir, a.meDelEnableMask + 0);
    for (int i = 0; const Stored<u16> machine : a.machCtrlAssign)
        io::printf("machCtrlAssign%d=0x%04x\n", i++, machine + 0);
    io::printf("%s", LINE);
    return true;
}
