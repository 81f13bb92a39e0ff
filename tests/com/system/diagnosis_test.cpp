#include "com/system/diagnosis.h"

#include "com/core/text.h"
#include "com/network/device_table.h"
#include "com/system/snmp.h"
#include "panel/system/diagnosis.h"
#include "platform/kernel/shell.h"
#include "tests/com/system/installation.h"

namespace {

using board::Notification;

std::string notified()
{
    std::string all;
    for (const Notification& one : board::notifications())
        if (one.target == 3)
            all += std::to_string(static_cast<int>(one.of)) + ":" + std::to_string(one.severity) + "," +
                   std::to_string(one.status) + " ";
    return all;
}

// --- the status of parts -------------------------------------------------------------------------------------------

struct Snmp : BoardTest {};

TEST_F(Snmp, WorksOutEachPartsStatus)
{
    run([] {
        CSnmpDevice& device = *CSnmpDevice::GetInstance();
        CSnmpModule& module = *device.RegisterModule(31, 0, 0, true);
        CSnmpTemperatureSensor& sensor = *device.RegisterSensor(2);
        struct Case {
            CSnmpComponent& part;
            u32 conditions, status;
            int severity;
        };
        const Case cases[] = {
            {module, 0, 2, 4},    {module, 0x5, 3, 6},   {module, 0x4, 6, 5},
            {module, 0x2, 11, 6}, {module, 0x102, 7, 6}, {module, 0x40000, 12, 5},
            {sensor, 0x3, 5, 6},  {sensor, 0x2, 2, 6},   {sensor, 0, 1, 4},
        };
        for (const Case& row : cases) {
            row.part.SetStatusInfo(row.conditions);
            row.part.CalculateOperationalState();
            EXPECT_EQ(row.part.GetStatus(), row.status) << &row - cases;
            EXPECT_EQ(row.part.GetSeverity(), row.severity) << &row - cases;
        }
        module.SetStatus(4);
        module.SetStatusInfo(1);
        module.CalculateOperationalState();
        EXPECT_EQ(module.GetStatus(), 4u) << "locked";

        EXPECT_FALSE(sensor.AppendStatusInfoDesc("none"));
        EXPECT_FALSE(module.AppendStatusInfoDesc(std::string(252, 'x')));
        EXPECT_TRUE(module.AppendStatusInfoDesc(std::string(251, 'x')));
        EXPECT_FALSE(module.AppendStatusInfoDesc("x"));

        for (int i = 1; i < 20; ++i)
            EXPECT_NE(device.RegisterModule(1, i, i, false), nullptr);
        EXPECT_EQ(device.RegisterModule(1, 0, 0, false), nullptr);
        EXPECT_EQ(sysSNMPDeviceData()->moduleCount, 20u);
    });
}

TEST_F(Snmp, TellsManagersWhenTheDeviceFails)
{
    run([&] {
        CSnmpDevice& device = *CSnmpDevice::GetInstance();
        const auto check = [&] {
            device.CheckAndNotifyDeviceStatus();
            device.CheckAndNotifyPanelStatus();
            return notified();
        };
        EXPECT_EQ(check(), "5:0,1 6:4,2 ");
        EXPECT_EQ(check(), "");
        CSnmpModule& module = *device.RegisterModule(31, 0, 0, true);
        module.SetStatusInfoBit(2, true);
        EXPECT_TRUE(module.SeverityChanged());
        EXPECT_FALSE(module.SeverityChanged());
        module.NotifyStatus();
        EXPECT_EQ(check(), "0:6,11 5:0,3 6:6,8 ");

        // A board that is too hot counts for the summary of all temperatures.
        CSnmpTemperatureOverall& all = *device.RegisterTemperatureOverall();
        device.RegisterSensor(2)->SetValue(41);
        module.SetStatusInfo(4);
        device.SummariseTemperatures();
        EXPECT_EQ(all.GetStatusInfo(), 2u);
        EXPECT_EQ(all.GetValue(), 41);

        EXPECT_TRUE(device.SetTrapTargetIPAddress(0, 1) && device.SetTrapTargetCommunity(0, "a"));
        EXPECT_TRUE(device.SetTrapTargetIPAddress(2, 1));
        EXPECT_EQ(sysSNMPDeviceData()->nextTrapTarget, 2u);
        EXPECT_FALSE(device.TrapTargetChanged(2, 5, "")) << "it isn't active";
        EXPECT_TRUE(device.TrapTargetChanged(0, 1, "b"));
        for (int i = 1; i < 4; ++i)
            device.SetTrapTargetIPAddress(i, 1), device.SetTrapTargetCommunity(i, "b");
        EXPECT_EQ(sysSNMPDeviceData()->nextTrapTarget, 0u);
        EXPECT_FALSE(device.SetTrapTargetCommunity(0, std::string(64, 'x')) || device.SetTrapTargetIPAddress(4, 1));

        takeConsole();
        shellCall("snmpDeviceShow 0x12");
        EXPECT_TRUE(console.starts_with("DeviceModules:\n--------------\nmodule 0:\nCSnmpModule (this: 0x")) << console;
        EXPECT_NE(console.find("  slot index(id): 0\n"), console.npos);
        EXPECT_NE(console.find("\nSensors:\n--------\nsensors 0:\n"), console.npos);
        EXPECT_NE(console.find("  current value : 41)\n"), console.npos);
        EXPECT_EQ(console.find("Fans"), console.npos);
    });
}

// --- the objects -------------------------------------------------------------------------------------------------

struct Diagnosis : Installation {};

TEST_F(Diagnosis, CountsTheErrorsOfAllDevices)
{
    runPanel([&] {
        Device mainframe(9), panel(5);
        CDeviceTable& devices = *CDeviceTable::GetInstance();
        for (const Device* const device : {&mainframe, &panel})
            devices.IAmCommand(CDeviceTable::OTHER, std::array<u8, 21>{2, 0, 0, 0, 0, static_cast<u8>(device->host), 10,
                                                                       1, 2, static_cast<u8>(device->host), 0x81});
        panel.send(DIAGNOSIS_CP, CDiagnoseBase::Diagnostics, {7, 0, 1, 0}, AC_ANSWER);
        panel.send(DIAGNOSIS_MF, CDiagnoseBase::Diagnostics, {7, 0, 1, 0}, AC_ANSWER);
        EXPECT_EQ(devices.GetDeviceErrorCount(panel.address).all, 7);
        EXPECT_FALSE(diagnosis(DIAGNOSIS_CP).HasErrors());
        mainframe.send(DIAGNOSIS_MF, CDiagnoseBase::Diagnostics, {5, 0, 2, 0}, AC_ANSWER);
        EXPECT_EQ(devices.GetDeviceErrorCount(mainframe.address).fatal, 2);
        EXPECT_EQ(diagnosis(DIAGNOSIS_MF).GetOwnErrors(), 5);
        EXPECT_EQ(diagnosis(DIAGNOSIS_CP).GetPartnerErrors(), 5);
        EXPECT_EQ(diagnosis(DIAGNOSIS_CP).GetPartnerFatalErrors(), 2);
        EXPECT_EQ(board::outputs(), 0) << "the contact is for the panel's own errors";
    });
}

TEST_F(Diagnosis, KeepsWhoIsNotified)
{
    runPanel([&] {
        Device device(5);
        CIPAddress::GetInstance()->SetMySPAddress(device.address);
        CSnmpDevice& agent = *CSnmpDevice::GetInstance();
        device.send(DIAGNOSIS_CP, CDiagnoseBase::DiagnosisEnable, {}, AC_READ);
        EXPECT_EQ(device.take(), "4 30:05.04 01");
        device.send(DIAGNOSIS_CP, CDiagnoseBase::DiagnosisEnable, {0});
        EXPECT_EQ(device.take(), "4 30:05.04 00");
        device.send(DIAGNOSIS_CP, CDiagnoseBase::DiagnosisEnable, {1}, AC_ANSWER);
        EXPECT_EQ(device.take(), "") << "an answer isn't answered";
        EXPECT_EQ(diagnosis(DIAGNOSIS_CP).value(CDiagnoseBase::DiagnosisEnable), 1);

        device.send(DIAGNOSIS_CP, CDiagnoseBase::TrapTargetIPAddress, {}, AC_READ);
        device.send(DIAGNOSIS_CP, CDiagnoseBase::TrapTargetIPAddress, {4, 1, 2, 3, 4});
        EXPECT_EQ(device.take(), "") << "nothing is new, and there is no fifth one";
        device.send(DIAGNOSIS_CP, CDiagnoseBase::TrapTargetIPAddress, {1, 10, 1, 2, 8});
        device.send(DIAGNOSIS_CP, CDiagnoseBase::TrapTargetCommunity, {1, 2, 'n', 'm'});
        EXPECT_EQ(device.take(), "4 30:05.07 010a010208\n4 30:05.08 01026e6d");
        EXPECT_FALSE(agent.TrapTargetChanged(1, net::inet_addr("10.1.2.8"), "nm"));
        EXPECT_EQ(agent.GetTrapTargetCommunity(1), "nm");
        device.send(DIAGNOSIS_MF, CDiagnoseBase::TrapTargetIPAddress, {1, 10, 1, 2, 7});
        EXPECT_FALSE(agent.TrapTargetChanged(1, net::inet_addr("10.1.2.8"), "nm")) << "that is the mainframe's";

        std::FILE* const file = io::fopen("/flash/envir_cp.ini", "w");
        EXPECT_EQ(diagnosis(DIAGNOSIS_CP).SaveEnvironmentSettings(file), 1);
        EXPECT_EQ(diagnosis(DIAGNOSIS_MF).SaveEnvironmentSettings(file), 0);
        std::fclose(file);
        const std::string text = contents("/flash/envir_cp.ini");
        EXPECT_TRUE(text.starts_with("[DIAGNOSIS_CP]\r\nDiagnosisEnable=Yes\r\n")) << text;
        EXPECT_NE(text.find("\r\nTrapTargetCommunity2=nm\r\n"), text.npos);
    });
}

// --- the task that watches the board -------------------------------------------------------------------------------

struct Watch : Diagnosis {
    CDiagnoseBase* newDiagnosis() const override { return new CDiagnose; }
};

TEST_F(Watch, TellsWhatIsWrongWithThePanel)
{
    constexpr int PERIOD = 2000;
    runPanel([&] {
        Device other(5);
        const CDiagnoseBase& panel = diagnosis(DIAGNOSIS_CP);
        semGive(semBStart);
        taskDelay(PERIOD + 10);
        EXPECT_EQ(contents("/ramdisk/error.txt"), "");
        EXPECT_EQ(other.take(), "4 30:05.01 00000000");
        EXPECT_EQ(notified(), "5:0,1 6:4,2 ");

        board::temperature(56, true);
        board::battery(false);
        taskDelay(PERIOD);
        EXPECT_EQ(panel.GetOwnErrors(), 2);
        EXPECT_EQ(contents("/ramdisk/error.txt"), "controller temperature too high\r\ncontroller battery low\r\n");
        EXPECT_EQ(other.take(), "4 30:05.01 02000000");
        EXPECT_EQ(board::outputs(), 0x20);
        EXPECT_EQ(notified(), "0:6,6 3:6,2 ") << "the board, then all temperatures";

        // Switched off, the errors are still listed, but nobody is told.
        other.send(DIAGNOSIS_CP, CDiagnoseBase::DiagnosisEnable, {0});
        other.send(DIAGNOSIS_CP, CDiagnoseBase::DiagnosisDisableMask, {1, 0, 0, 0});
        taskDelay(PERIOD);
        EXPECT_FALSE(panel.HasErrors());
        EXPECT_EQ(board::outputs(), 0);
        EXPECT_EQ(contents("/ramdisk/error.txt"), "controller battery low\r\n");

        // A network manager has changed something.
        CSnmpDevice& agent = *CSnmpDevice::GetInstance();
        CIPAddress::GetInstance()->SetMySPAddress(other.address);
        agent.SetContact("Control room");
        agent.SetTrapTargetIPAddress(0, net::inet_addr("10.1.2.8"));
        agent.SetTrapTargetCommunity(0, "tv");
        other.take();
        taskDelay(PERIOD);
        EXPECT_EQ(textIn(panel.record<TDiagnosis>().contact), "Control room");
        EXPECT_EQ(other.take(), "4 30:05.01 00000000\n4 30:05.07 000a010208\n4 30:05.08 00027476");

        CDataBase::DeleteInstance();
        EXPECT_EQ(taskNameToId("Diagnosis"), ERROR) << "it works on an object that is gone";
    });
}

}  // namespace
