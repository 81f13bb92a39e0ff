// The operations of the interface: what the master knows, and what it asks of devices.

#include "installation/master/master.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>

static Stored<u32> addressOf(const char* text) { return net::inet_addr(text != nullptr ? text : ""); }

static void copyText(char* to, std::string_view text)  // the callers' fields hold the longest
{
    to[text.copy(to, text.size())] = '\0';
}

// --- who listens -------------------------------------------------------------------------------------------------

bool CMaster::Connect(int task)
{
    connectedTask = task;
    u32 events = MassStorageDevicePresent() ? u32{MASTER_MASS_STORAGE} : 0;
    for (int slot = 0; slot < SLOTS; ++slot)
        events |= slave(slot) != nullptr ? 1u << slot : 0;
    notify(events);
    return true;
}

bool CMaster::GetMasterError(u32* code, char* text)
{
    *code = masterError.code;
    copyText(text, masterError.text());
    return true;
}

u32 CMaster::GetSlaveEvents(int slot)
{
    Slave* const asked = slave(slot);
    return asked != nullptr ? std::exchange(asked->events, 0) : 0;
}

u8 CMaster::GetSlaveCount()
{
    return static_cast<u8>(std::ranges::count(slaves, true, &Slave::isValid));
}

// --- what it knows -----------------------------------------------------------------------------------------------

bool CMaster::GetMACAddress(int slot, u8* address)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        std::ranges::copy(asked->mac, address);
    return asked != nullptr;
}

bool CMaster::GetIPAddress(int slot, char* address)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        copyText(address, dotted(asked->address));
    return asked != nullptr;
}

bool CMaster::GetNetmask(int slot, int* netmask)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *netmask = static_cast<int>(asked->about.netmask + 0u);
    return asked != nullptr;
}

bool CMaster::GetGateway(int slot, char* gateway)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        copyText(gateway, dotted(asked->about.gateway));
    return asked != nullptr;
}

bool CMaster::GetDeviceType(int slot, u8* group, u16* type)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr) {
        *group = static_cast<u8>(asked->about.deviceGroup);
        *type = asked->about.deviceType;
    }
    return asked != nullptr;
}

bool CMaster::GetRackType(int slot, u16* type)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *type = asked->about.rackType;
    return asked != nullptr;
}

bool CMaster::GetDeviceName(int slot, char* name)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        copyText(name, {asked->about.deviceName, strnlen(asked->about.deviceName, sizeof asked->about.deviceName)});
    return asked != nullptr;
}

bool CMaster::GetCommonStatus(int slot, u16* status)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *status = asked->about.commonStatus;
    return asked != nullptr;
}

bool CMaster::GetCurrentPartition(int slot, u8* partition)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *partition = static_cast<u8>(asked->about.currentPartition);
    return asked != nullptr;
}

bool CMaster::GetPartitionStatus(int slot, int partition, u16* status)
{
    const Slave* const asked = slave(slot);
    if (asked == nullptr || partition < PARTITION_1 || partition > PARTITION_2)
        return false;
    *status = asked->about.partition[partition - 1].status;
    return true;
}

bool CMaster::GetAppVersion(int slot, int partition, u16* version, u8* patch)
{
    const Slave* const asked = slave(slot);
    if (asked == nullptr || partition < PARTITION_1 || partition > PARTITION_2)
        return false;
    *version = asked->about.partition[partition - 1].version;
    *patch = asked->about.partition[partition - 1].patch;
    return true;
}

bool CMaster::GetKernelVersion(int slot, u16* bootRom, u16* bootRomPatch, u16* kernel,
                               u16* kernelPatch, u16* modules, u16* modulesPatch)
{
    const Slave* const asked = slave(slot);
    if (asked == nullptr)
        return false;
    *bootRom = asked->about.bootRom.version;
    *bootRomPatch = asked->about.bootRom.patch;
    *kernel = asked->about.kernel.version;
    *kernelPatch = asked->about.kernel.patch;
    *modules = asked->about.modules.version;
    *modulesPatch = asked->about.modules.patch;
    return true;
}

bool CMaster::GetDate(int slot, int* year, int* month, int* day, int* hour, int* minute, int* second)
{
    const Slave* const asked = slave(slot);
    if (asked == nullptr)
        return false;
    *year = asked->date.year;
    *month = asked->date.month;
    *day = asked->date.day;
    *hour = asked->date.hour;
    *minute = asked->date.minute;
    *second = asked->date.second;
    return true;
}

bool CMaster::GetEmergencyStatus(int slot, u32* status)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *status = asked->emergency;
    return asked != nullptr;
}

bool CMaster::GetSlaveError(int slot, u32* code, char* text)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr) {
        *code = asked->error.code;
        copyText(text, asked->error.detail);
    }
    return asked != nullptr;
}

bool CMaster::GetInstallationProgress(int slot, char* text, int* progress)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr) {
        copyText(text, asked->progressText);
        *progress = asked->progress;
    }
    return asked != nullptr;
}

bool CMaster::GetApplicationID(int slot, u16* id)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *id = asked->about.applicationId;
    return asked != nullptr;
}

bool CMaster::GetSerialNo(int slot, u16* number)
{
    const Slave* const asked = slave(slot);
    if (asked != nullptr)
        *number = asked->about.serialNumber;
    return asked != nullptr;
}

bool CMaster::GetAllApplicationIDs(u16* ids, int* count)
{
    if (!MassStorageDevicePresent())
        return false;
    std::ranges::copy(applicationIds, ids);
    *count = static_cast<int>(applicationIds.size());
    return true;
}

bool CMaster::GetAllVersionsForUpdate(int slot, u16* list, int* count)
{
    if (!MassStorageDevicePresent() || slave(slot) == nullptr)
        return false;
    std::ranges::copy(versions, list);
    *count = static_cast<int>(versions.size());
    return true;
}

// --- what it asks of devices ---------------------------------------------------------------------------------------

bool CMaster::SendDate(int slot, int year, int month, int day, int hour, int minute, int second)
{
    // What doesn't fit stays wrong, so the device refuses it.
    const auto byte = [](int value) { return static_cast<u8>(std::clamp(value, 0, 255)); };
    return request(slot, Y2Y_DATE,
                   Y2YDate{static_cast<u16>(std::clamp(year, 0, 65535)), byte(month), byte(day), byte(hour),
                           byte(minute), byte(second)});
}

bool CMaster::SendDateToAllSlaves(int year, int month, int day, int hour, int minute, int second)
{
    bool isSent = true;
    for (int slot = 0; slot < SLOTS; ++slot)
        if (slave(slot) != nullptr)
            isSent &= SendDate(slot, year, month, day, hour, minute, second);
    return isSent;
}

bool CMaster::SendNetworkParameter(int slot, const char* address, int netmask, const char* gateway)
{
    return slave(slot, "SendNetworkParameter") != nullptr &&
           request(slot, Y2Y_NETWORK_PARAMETERS, addressOf(address), static_cast<u32>(netmask), addressOf(gateway));
}

// A device whose own address is in doubt is found by its Ethernet address.
bool CMaster::SendIPAddress(int slot, const char* address)
{
    const Slave* const to = slave(slot, "SendIPAddress");
    if (to == nullptr)
        return false;
    if (to->isPseudo)
        return sendPseudo(to->linked, "SendPseudoIP", Y2Y_PSEUDO_IP_ADDRESS, addressOf(address));
    const bool isLost = (to->emergency & EMERGENCY_ADDRESS) != 0;
    return send(Y2Y_REQUEST, Y2Y_IP_ADDRESS,
                {.address = isLost ? Y2Y_EVERYBODY : to->address, .mac = to->mac, .oldAddress = to->address},
                addressOf(address));
}

bool CMaster::SendNetmask(int slot, int netmask)
{
    const Slave* const to = slave(slot);
    if (to != nullptr && to->isPseudo)
        return sendPseudo(to->linked, "SendPseudoNetmask", Y2Y_PSEUDO_NETMASK, static_cast<u32>(netmask));
    return request(slot, Y2Y_NETMASK, static_cast<u32>(netmask));
}

bool CMaster::SendGateway(int slot, const char* gateway)
{
    const Slave* const to = slave(slot, "SendGateway");
    if (to != nullptr && to->isPseudo)
        return sendPseudo(to->linked, "SendPseudoGateway", Y2Y_PSEUDO_GATEWAY, addressOf(gateway));
    return request(slot, Y2Y_GATEWAY, addressOf(gateway));
}

bool CMaster::sendPseudo(int slot, const char* operation, Y2YCommand command, Stored<u32> value)
{
    return slave(slot, operation) != nullptr && request(slot, command, u8{0}, value);
}

bool CMaster::SendDeviceName(int slot, const char* name)
{
    std::array<u8, 21> text{};
    std::string_view(name != nullptr ? name : "").copy(reinterpret_cast<char*>(text.data()), text.size() - 1);
    return request(slot, Y2Y_DEVICE_NAME, text);
}

bool CMaster::SendReInit(int slot, u32 components)
{
    constexpr u32 COPY_BY_NFS = 0x4000;
    if ((components & COPY_BY_NFS) != 0)
        installViaFtp = false;
    return request(slot, Y2Y_REINIT, components);
}

// --- partitions and boot files -------------------------------------------------------------------------------------

static constexpr const char* EXCHANGING = "exchanging bootfiles ...";

bool CMaster::ActivatePartition(int slot, u8 partition, u8 withBootFiles)
{
    if (slave(slot) == nullptr)
        return false;
    setProgress(slot, 99, EXCHANGING);
    return request(slot, Y2Y_ACTIVATE_PARTITION, partition, withBootFiles);
}

bool CMaster::ReinstallBootfiles(int slot)
{
    if (slave(slot) == nullptr)
        return false;
    setProgress(slot, 90, EXCHANGING);
    return request(slot, Y2Y_REINSTALL_BOOTFILES);
}

// A device also tells the state of its partitions when it is only asked for it.
void CMaster::endActivation(int slot, bool isDone)
{
    if (slave(slot)->progressText == EXCHANGING)
        setProgress(slot, -1, "", isDone ? SLAVE_INSTALLATION_FINISHED : 0u);
}
