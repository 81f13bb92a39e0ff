// The interface of the installation master by hand, from the shell, and a task that prints what changes.

#include "installation/master/config_master.h"
#include "platform/io/io.h"
#include "platform/kernel/command.h"
#include "platform/kernel/kernel.h"

static CConfigMasterIfc* masterIfc = nullptr;

// An operation of the interface as a command: nothing happens while there is no master.
template <auto operation>
struct Command;
template <class Result, class... Values, Result (CConfigMasterIfc::*operation)(Values...)>
struct Command<operation> {
    static void run(Values... values)
    {
        if (masterIfc != nullptr)
            (masterIfc->*operation)(values...);
    }
    static int call(Values... values) { return masterIfc != nullptr ? int{(masterIfc->*operation)(values...)} : 0; }
};
#define COMMAND(name, operation) SHELL_COMMAND_AS(name, &Command<&CConfigMasterIfc::operation>::run)

COMMAND("testSetDate", SendDate);
COMMAND("testSetDateToAll", SendDateToAllSlaves);
COMMAND("testSetNetwork", SendNetworkParameter);
COMMAND("testSetIPAddress", SendIPAddress);
COMMAND("testSetNetmask", SendNetmask);
COMMAND("testSetGateway", SendGateway);
COMMAND("testSetDeviceName", SendDeviceName);
COMMAND("testSetAppID", SendApplicationID);
COMMAND("testActivatePartition", ActivatePartition);
COMMAND("testReinstallBootfiles", ReinstallBootfiles);
COMMAND("testStartInstall", StartInstallation);
COMMAND("testAbortInstall", AbortInstallation);
COMMAND("testRequestDate", RequestDate);
COMMAND("testRequestData", RequestSlaveData);
COMMAND("testReInit", SendReInit);
COMMAND("testRescanSlaves", RescanSlaves);
SHELL_COMMAND_AS("testReset", &Command<&CConfigMasterIfc::SendReset>::call);
static const kernel::Usage nameUsage("testSetDeviceName", &Command<&CConfigMasterIfc::SendDeviceName>::run,
                                     "testSetDeviceName DEVICE,\"NAME\"; \"\" takes the name away");
static const kernel::Usage idUsage("testSetAppID", &Command<&CConfigMasterIfc::SendApplicationID>::run,
                                   "testSetAppID DEVICE,NUMBER; with 0 nothing can be installed");

static int testGetSlaveCount() { return masterIfc != nullptr ? masterIfc->GetSlaveCount() : -1; }
static int testMSPresent() { return masterIfc != nullptr ? masterIfc->MassStorageDevicePresent() : 999; }
static int testISPresent() { return masterIfc != nullptr ? masterIfc->InstallationSourcePresent() : 999; }
SHELL_COMMAND(testGetSlaveCount);
SHELL_COMMAND(testMSPresent);
SHELL_COMMAND(testISPresent);

static void testGetAppID(int slot)
{
    u16 id = 0;
    if (masterIfc == nullptr)
        return;
    masterIfc->GetApplicationID(slot, &id);
    io::printf("applicationID: %04d\n", id);
}
SHELL_COMMAND(testGetAppID);

static void printNumbers(bool isThere, const u16* numbers, int count, const char* operation)
{
    if (!isThere)
        io::printf("%s failed\n", operation);
    for (int i = 0; isThere && i < count; ++i)
        io::printf("appID %d: %04d\n", i, numbers[i]);
}

static void testGetAllAppIDs()
{
    u16 ids[32];
    int count = 0;
    if (masterIfc == nullptr)
        return;
    const bool isThere = masterIfc->GetAllApplicationIDs(ids, &count);
    printNumbers(isThere, ids, count, "GetAllApplicationIDs");
}
SHELL_COMMAND(testGetAllAppIDs);

static void testGetAllVersions(int slot)
{
    u16 versions[16];
    int count = 0;
    if (masterIfc == nullptr)
        return;
    const bool isThere = masterIfc->GetAllVersionsForUpdate(slot, versions, &count);
    printNumbers(isThere, versions, count, "GetAllVersionsForUpdate");
}
SHELL_COMMAND(testGetAllVersions);

// --- what changes --------------------------------------------------------------------------------------------------

static void printSlave(int slot)
{
    CConfigMasterIfc& master = *masterIfc;
    const u32 events = master.GetSlaveEvents(slot);
    char text[256] = "";
    u8 byte = 0, mac[6]{};
    u16 word = 0;
    int number = 0;
    u32 code = 0;
    const auto has = [&](u32 event) { return (events & event) != 0; };

    if (has(SLAVE_MAC) && master.GetMACAddress(slot, mac))
        io::printf("slave %02d -> MAC address : %02x:%02x:%02x:%02x:%02x:%02x\n", slot, mac[0], mac[1], mac[2], mac[3],
                   mac[4], mac[5]);
    if (has(SLAVE_IP_ADDRESS) && master.GetIPAddress(slot, text))
        io::printf("slave %02d -> IP address : %s\n", slot, text);
    if (has(SLAVE_NETMASK) && master.GetNetmask(slot, &number))
        io::printf("slave %02d -> Netmask: %08x\n", slot, static_cast<unsigned>(number));
    if (has(SLAVE_DEVICE_TYPE) && master.GetDeviceType(slot, &byte, &word))
        io::printf("slave %02d -> DeviceGroup: %02d, DeviceType: %04x\n", slot, byte, word);
    if (has(SLAVE_RACK_TYPE) && master.GetRackType(slot, &word))
        io::printf("slave %02d -> RackType: %04x\n", slot, word);
    if (has(SLAVE_SERIAL_NUMBER) && master.GetSerialNo(slot, &word))
        io::printf("slave %02d -> SerialNo: %d\n", slot, word);
    if (has(SLAVE_DEVICE_NAME) && master.GetDeviceName(slot, text))
        io::printf("slave %02d -> DeviceName: %s\n", slot, text);
    if (has(SLAVE_COMMON_STATUS) && master.GetCommonStatus(slot, &word))
        io::printf("slave %02d -> DeviceState: %04x\n", slot, word);
    if (has(SLAVE_CURRENT_PARTITION) && master.GetCurrentPartition(slot, &byte))
        io::printf("slave %02d -> Partition: %d\n", slot, byte);
    for (int partition = 1; partition <= 2; ++partition)
        if (has(SLAVE_PARTITION_STATUS) && master.GetPartitionStatus(slot, partition, &word))
            io::printf("slave %02d -> Partition%dState: %04x\n", slot, partition, word);
    for (int partition = 1; partition <= 2; ++partition)
        if (has(SLAVE_PARTITION_VERSIONS) && master.GetAppVersion(slot, partition, &word, &byte))
            io::printf("slave %02d -> Partition%d: version: %d, patch: %d\n", slot, partition, word, byte);
    int year, month, day, hour, minute, second;
    if (has(SLAVE_DATE) && master.GetDate(slot, &year, &month, &day, &hour, &minute, &second))
        io::printf("slave %02d -> Date: %04d.%02d.%02d  %02d:%02d:%02d\n", slot, year, month, day, hour, minute,
                   second);
    if (has(SLAVE_APPLICATION_ID) && master.GetApplicationID(slot, &word))
        io::printf("slave %02d -> applicationID: %04d\n", slot, word);
    if (has(SLAVE_INSTALLATION_FINISHED)) {
        io::printf("installation for slave %d finished\n", slot);
        if (master.GetInstallationProgress(slot, text, &number) && number == -2)
            io::printf("slave %02d -> CPLD update after reboot\n", slot);
    }
    if (has(SLAVE_LOGIC_UPDATE_BEGINS))
        io::printf("begin of CPLD update for slave %d\n", slot);
    if (has(SLAVE_LOGIC_UPDATE_ENDS))
        io::printf("end of CPLD update for slave %d\n", slot);
    if (has(SLAVE_EMERGENCY) && master.GetEmergencyStatus(slot, &code))
        io::printf("emergency state for slave %d changed: %08x\n", slot, code);
    if (has(SLAVE_ERROR) && master.GetSlaveError(slot, &code, text))
        io::printf("slave %02d -> Error: %08x\n  (reason: %s)\n", slot, code, text);
    if (has(SLAVE_PROGRESS) && master.GetInstallationProgress(slot, text, &number))
        io::printf("slave %02d -> Progress: %s, %d\n", slot, text, number);
}

static void testLoop()
{
    for (u32 events = 0; eventReceive(0xFFFFFFFF, EVENTS_ANY, WAIT_FOREVER, &events) == OK;) {
        if ((events & MASTER_MASS_STORAGE) != 0)
            io::printf("MassStorage: %d\nInstSource : %d\n", masterIfc->MassStorageDevicePresent(),
                       masterIfc->InstallationSourcePresent());
        u32 code = 0;
        char text[256];
        if ((events & MASTER_ERROR) != 0 && masterIfc->GetMasterError(&code, text))
            io::printf("master error %08x (%s)\n", code, text);
        for (int slot = 0; slot < CConfigMasterIfc::SLOTS; ++slot)
            if ((events >> slot & 1) != 0)
                printSlave(slot);
    }
}

static void testCreate()
{
    static int listener = ERROR;
    masterIfc = CConfigMasterIfc::GetInstance();
    if (masterIfc == nullptr)
        return;
    if (taskIdVerify(listener) != OK)
        listener = shellSpawn(&testLoop);
    masterIfc->Connect(listener);
}
SHELL_COMMAND(testCreate);
