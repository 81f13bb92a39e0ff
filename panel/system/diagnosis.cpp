#include "panel/system/diagnosis.h"

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/logs/error_log.h"
#include "com/messages/command.h"
#include "com/network/device_table.h"
#include "com/system/snmp.h"
#include "panel/hardware/model.h"
#include "panel/start/version.h"
#include "platform/board/bus.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

static int s_PrintDiag = 0;  // above 0 the errors are also printed
SHELL_VARIABLE(s_PrintDiag);

bool CDiagnose::Init(TCmdDestObj newAddress)
{
    constexpr int PRIORITY = 253, STACK = 5000;
    const bool result = CDiagnoseBase::Init(newAddress);
    if (isOfPanel()) {
        task = taskSpawn(
            "Diagnosis", PRIORITY, 0, STACK, +[](CDiagnose* me) { me->diagnosisTask(); }, this);
        asserted(task != ERROR, "FALSE");
    }
    return result;
}

CDiagnose::~CDiagnose()
{
    if (task > 0 && taskIdVerify(task) == OK)
        taskDelete(task);
}

void CDiagnose::diagnosisTask()
{
    constexpr int PERIOD_TICKS = 2000;
    semTake(semBStart, WAIT_FOREVER);
    semGive(semBStart);
    registerComponents();
    while (true) {
        taskDelay(PERIOD_TICKS);
        if (operationPhase <= OP_INIT)
            continue;
        const int errors = checkBoard();
        {
            const ModelLock model;
            own.all = static_cast<u16>(record<TDiagnosis>().enable != 0 ? errors : 0);
            DriveDiagnosisIndicators();
            tellErrors();
            CheckAndReadTrapTargets();
            semGive(semBSignalMenu);
        }
        if (s_PrintDiag != 0)
            io::copyStream(io::Descriptor(io::open(ERROR_FILE, O_RDONLY)), 1);
        watchTemperature();
        notifyChanges();
    }
}

// --- what is wrong -----------------------------------------------------------------------------------------------

// Answers how many errors there are. All of them stand in the file, one a line.
int CDiagnose::checkBoard()
{
    static constexpr struct {
        u32 statusRegister, goodBit, disabledBy, condition;
        const char *inWords, *line;
    } CHECKS[] = {
        {0xC2000018, 1u << 0, 1u << 0, 4, "'temperature too high'", "controller temperature too high"},
        {0xC200010C, 1u << 23, 1u << 16, 2, "'battery low or dead'", "controller battery low"},
    };
    if (controller != nullptr)
        controller->ClearStatusInfoDesc();
    io::Draft file(ERROR_FILE);
    std::FILE* const stream = io::fopen(file.path(), "w");
    if (stream == nullptr)
        return 0;
    int errors = 0;
    for (const auto& check : CHECKS) {
        if ((record<TDiagnosis>().disableMask & check.disabledBy) != 0)
            continue;
        const bool isWrong = (bus::read32(check.statusRegister) & check.goodBit) == 0;
        if (controller != nullptr)
            controller->SetStatusInfoBit(check.condition, isWrong);
        if (!isWrong)
            continue;
        ++errors;
        std::fprintf(stream, "%s\r\n", check.line);
        if (controller != nullptr)
            controller->AppendStatusInfoDesc(check.inWords);
    }
    if (std::fclose(stream) == 0)
        file.place();
    return errors;
}

void CDiagnose::tellErrors()
{
    CCommandSender().SendTo(ADDR_SYSTEM, 0, AC_ANSWER, address, Diagnostics, u16(own.all), u16(own.fatal));
    CDeviceTable& devices = *CDeviceTable::GetInstance();
    devices.SetDeviceErrorCount(devices.GetMyIpAddr(), {own.all, own.fatal});
}

// --- for the network's manager -------------------------------------------------------------------------------------

static std::string versionText()
{
    int version = 0, patch = 0;
    if (sysVersionGet("/flash/install.sys", nullptr, &version, nullptr, &patch) == ERROR)
        return {};
    char software[52] = "", text[65];
    GetSwVersionDateTime(software, sizeof software);
    std::snprintf(text, sizeof text, "V%d.%d (%s)", version, patch, software);
    return text;
}

static void describeDevice(CSnmpDevice& device)
{
    constexpr u32 CONTROL_PANEL = 13;
    char name[32] = "", description[65];
    device.SetDeviceGroup(static_cast<u32>(sysDeviceGroupGet()));
    device.SetDeviceType(static_cast<u32>(sysDeviceTypeGet()));
    device.SetRackType(static_cast<u32>(sysRackTypeGet()));
    sysDeviceNameGet(name, sizeof name);
    device.SetDeviceName(name);
    std::snprintf(description, sizeof description, "Norvex VQ-%d Production Switcher - Control Panel",
                  panelKeys().has.fiveBoards ? 2 : 1);
    device.SetDescription(description, "", CONTROL_PANEL, versionText());
    device.RegisterNetworkIfc(sysNetworkIfcGet());
}

void CDiagnose::registerComponents()
{
    static constexpr struct {
        u32 type;
        const char *name, *condition;
    } BOARDS[] = {
        {31, "Norvex Panel Controller", "m_snmpComps.board[EController] != NULL"},
        {32, "Norvex Display Controller", "m_snmpComps.board[EDisplayBoard] != NULL"},
        {33, "Norvex SwitchBoard 1", "m_snmpComps.board[ESwitchBoard1] != NULL"},
        {33, "Norvex SwitchBoard 2", "m_snmpComps.board[ESwitchBoard2] != NULL"},
        {33, "Norvex SwitchBoard 3", "m_snmpComps.board[ESwitchBoard3] != NULL"},
    };
    CSnmpDevice* const device = CSnmpDevice::GetInstance();
    if (device == nullptr) {
        io::printf("WARNING: SNMP agent not available or SNMP data compatibility problem!\n"
                   "         -> components are not monitored.\n");
        return;
    }
    device->Clear();
    describeDevice(*device);
    for (int i = 0; i < (panelKeys().has.fiveBoards ? 5 : 3); ++i) {
        CSnmpModule* const board = device->RegisterModule(BOARDS[i].type, 0, i, true);
        if (i == 0)
            controller = board;
        if (!asserted(board != nullptr, BOARDS[i].condition))
            continue;
        board->SetRevision(0, 0, 0);
        board->SetDescription("", BOARDS[i].name, static_cast<u32>(i));
    }
    constexpr u32 BOARD_SENSOR = 2;
    sensor = device->RegisterSensor(BOARD_SENSOR);
    if (asserted(sensor != nullptr, "m_snmpComps.sensor[ESensor1] != NULL"))
        sensor->SetDescription("main sensor");
    allTemperatures = device->RegisterTemperatureOverall();
}

void CDiagnose::watchTemperature() const
{
    constexpr int SENSOR = 0x90, HIGHEST = 55;
    constexpr u32 FAILED = 1, TOO_HOT = 2;
    if (sensor == nullptr)
        return;
    std::array<u8, 2> bytes{};
    const bool answers = i2cRead(0, SENSOR, 0, bytes.size(), bytes.data()) == OK;
    sensor->SetStatusInfoBit(FAILED, !answers);
    if (!answers)
        return;
    const int degrees = std::bit_cast<u16>(bytes) & 0x7FFF;
    sensor->SetValue(degrees);
    sensor->SetStatusInfoBit(TOO_HOT, degrees > HIGHEST);
}

void CDiagnose::notifyChanges() const
{
    CSnmpDevice* const device = CSnmpDevice::GetInstance();
    if (device == nullptr)
        return;
    device->SummariseTemperatures();
    for (CSnmpComponent* const part :
         {controller, static_cast<CSnmpComponent*>(sensor), static_cast<CSnmpComponent*>(allTemperatures)})
        if (part != nullptr && part->SeverityChanged())
            part->NotifyStatus();
    device->CheckAndNotifyDeviceStatus();
    device->CheckAndNotifyPanelStatus();
}

// --- for the shell -----------------------------------------------------------------------------------------------

bool CDiagnose::OnShowState()
{
    const TDiagnosis& settings = record<TDiagnosis>();
    io::printf("\n-----%s-----------------------------------------------\n",
               isOfPanel() ? "DIAGNOSIS CONTROL PANEL " : "DIAGNOSIS MAINFRAME");
    io::printf("diagnosisEnable = %02x, redundantPowerSupply = %02x, diagn.Mask=%08x\n", settings.enable,
               settings.redundantPowerSupply, settings.disableMask + 0);
    io::printf("microTempValid = %02x, microtemp = %i C\n", 0, 0);  // the board's sensor is the network manager's
    io::printf("ownErrors = %u; partnerErrors = %u\n\n", own.all, partner.all);
    return true;
}
