// The operations of the interface: what the master knows, and what it asks of devices.

#include "installation/master/master.h"
#include "platform/io/io.h"
#include "platform/net/net.h"

#include <algorithm>
#include <chrono>

// Y2Y_EVERYBODY when the text is no address. No device can have that one, so it is never sent.
static u32 addressOf(const char* text) { return net::inet_addr(text != nullptr ? text : ""); }

static void copyText(char* to, std::string_view text)  // the callers' fields hold the longest
{
    to[text.copy(to, text.size())] = '\0';
}

// --- who listens -------------------------------------------------------------------------------------------------

bool CMaster::Connect(int task)
{
    constexpr u32 ALL_THAT_IS_KNOWN = 0xFFFE;  // who a device is and what it has, in place of what changed
    std::erase_if(listeners, [=](const Listener& each) {
        return task == -1 || each.task == task || taskIdVerify(each.task) == ERROR;
    });
    if (task == -1)
        return true;
    Listener listener{task};
    u32 events = MassStorageDevicePresent() ? u32{MASTER_MASS_STORAGE} : 0;
    for (int slot = 0; slot < SLOTS; ++slot)
        if (Slave* const known = slave(slot)) {
            listener.events[static_cast<std::size_t>(slot)] = std::exchange(known->events, 0) | ALL_THAT_IS_KNOWN;
            events |= 1u << slot;
        }
    listeners.push_back(listener);
    eventSend(task, events);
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
    if (slave(slot) == nullptr)
        return 0;
    const auto asking = std::ranges::find(listeners, taskIdSelf(), &Listener::task);
    return asking != listeners.end() ? std::exchange(asking->events[static_cast<std::size_t>(slot)], 0) : 0;
}

u8 CMaster::GetSlaveCount() { return static_cast<u8>(std::ranges::count(slaves, true, &Slave::isValid)); }

// --- what it knows -----------------------------------------------------------------------------------------------

bool CMaster::GetMACAddress(int slot, u8* address)
{
    return read(slot, [&](const Slave& of) { std::ranges::copy(of.mac, address); });
}

bool CMaster::GetIPAddress(int slot, char* address)
{
    return read(slot, [&](const Slave& of) { copyText(address, dotted(of.address)); });
}

bool CMaster::GetNetmask(int slot, int* netmask)
{
    return read(slot, [&](const Slave& of) { *netmask = static_cast<int>(u32{of.about.netmask}); });
}

bool CMaster::GetGateway(int slot, char* gateway)
{
    return read(slot, [&](const Slave& of) { copyText(gateway, dotted(of.about.gateway)); });
}

bool CMaster::GetDeviceType(int slot, u8* group, u16* type)
{
    return read(slot, [&](const Slave& of) {
        *group = static_cast<u8>(of.about.deviceGroup);
        *type = of.about.deviceType;
    });
}

bool CMaster::GetRackType(int slot, u16* type)
{
    return read(slot, [&](const Slave& of) { *type = of.about.rackType; });
}

bool CMaster::GetDeviceName(int slot, char* name)
{
    return read(slot, [&](const Slave& of) {
        copyText(name, {of.about.deviceName, strnlen(of.about.deviceName, sizeof of.about.deviceName)});
    });
}

// An installation begins before its device knows of it: first the master asks whether a copy would get in.
bool CMaster::GetCommonStatus(int slot, u16* status)
{
    return read(slot, [&](const Slave& of) {
        const bool hasBegun = of.hasTask || of.isPreparing;
        *status = static_cast<u16>(of.about.commonStatus | (hasBegun ? SLAVE_INSTALLS : 0));
    });
}

bool CMaster::GetCurrentPartition(int slot, u8* partition)
{
    return read(slot, [&](const Slave& of) { *partition = static_cast<u8>(of.about.currentPartition); });
}

bool CMaster::GetPartitionStatus(int slot, int partition, u16* status)
{
    return isApplication(partition) &&
           read(slot, [&](const Slave& of) { *status = of.about.partition[partition - 1].status; });
}

bool CMaster::GetAppVersion(int slot, int partition, u16* version, u8* patch)
{
    return isApplication(partition) && read(slot, [&](const Slave& of) {
               *version = of.about.partition[partition - 1].version;
               *patch = of.about.partition[partition - 1].patch;
           });
}

bool CMaster::GetKernelVersion(int slot, u16* bootRom, u16* bootRomPatch, u16* kernel, u16* kernelPatch, u16* modules,
                               u16* modulesPatch)
{
    return read(slot, [&](const Slave& of) {
        *bootRom = of.about.bootRom.version;
        *bootRomPatch = of.about.bootRom.patch;
        *kernel = of.about.kernel.version;
        *kernelPatch = of.about.kernel.patch;
        *modules = of.about.modules.version;
        *modulesPatch = of.about.modules.patch;
    });
}

static Y2YDate later(const Y2YDate& date, std::chrono::seconds elapsed)
{
    using namespace std::chrono;
    const year_month_day day{year(date.year), month(date.month), std::chrono::day(date.day)};
    if (!day.ok())  // the device hasn't told it yet, or has none
        return date;
    const sys_seconds now = sys_days(day) + hours(date.hour) + minutes(date.minute) + seconds(date.second) + elapsed;
    const year_month_day today(floor<days>(now));
    const hh_mm_ss time(now - floor<days>(now));
    const auto byte = [](auto value) { return static_cast<u8>(value); };
    return {static_cast<u16>(int(today.year())), byte(unsigned(today.month())), byte(unsigned(today.day())),
            byte(time.hours().count()),          byte(time.minutes().count()),  byte(time.seconds().count())};
}

bool CMaster::GetDate(int slot, int* year, int* month, int* day, int* hour, int* minute, int* second)
{
    return read(slot, [&](const Slave& of) {
        const Y2YDate now = later(of.date, std::chrono::seconds(ticksSince(of.dateTick) / sysClkRateGet()));
        *year = now.year;
        *month = now.month;
        *day = now.day;
        *hour = now.hour;
        *minute = now.minute;
        *second = now.second;
    });
}

bool CMaster::GetEmergencyStatus(int slot, u32* status)
{
    return read(slot, [&](const Slave& of) { *status = of.emergency; });
}

bool CMaster::GetSlaveError(int slot, u32* code, char* text)
{
    return read(slot, [&](const Slave& of) {
        *code = of.error.code;
        copyText(text, of.error.detail);
    });
}

bool CMaster::GetInstallationProgress(int slot, char* text, int* progress)
{
    return read(slot, [&](const Slave& of) {
        copyText(text, of.progressText);
        *progress = of.progress;
    });
}

bool CMaster::GetApplicationID(int slot, u16* id)
{
    return read(slot, [&](const Slave& of) { *id = of.about.applicationId; });
}

bool CMaster::GetSerialNo(int slot, u16* number)
{
    return read(slot, [&](const Slave& of) { *number = of.about.serialNumber; });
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
    const u32 newAddress = addressOf(address), newGateway = addressOf(gateway);
    return slave(slot, "SendNetworkParameter") != nullptr && newAddress != Y2Y_EVERYBODY &&
           newGateway != Y2Y_EVERYBODY &&
           request(slot, Y2Y_NETWORK_PARAMETERS, newAddress, static_cast<u32>(netmask), newGateway);
}

// A device whose own address is in doubt is found by its Ethernet address.
bool CMaster::SendIPAddress(int slot, const char* address)
{
    const Slave* const to = slave(slot, "SendIPAddress");
    const u32 newAddress = addressOf(address);
    if (to == nullptr || newAddress == Y2Y_EVERYBODY)
        return false;
    if (to->isPseudo)
        return sendPseudo(to->linked, "SendPseudoIP", Y2Y_PSEUDO_IP_ADDRESS, newAddress);
    const bool isLost = (to->emergency & EMERGENCY_ADDRESS) != 0;
    return send(Y2Y_REQUEST, Y2Y_IP_ADDRESS,
                {.address = isLost ? Y2Y_EVERYBODY : to->address, .mac = to->mac, .oldAddress = to->address},
                newAddress);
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
    const u32 newGateway = addressOf(gateway);
    if (to == nullptr || newGateway == Y2Y_EVERYBODY)
        return false;
    if (to->isPseudo)
        return sendPseudo(to->linked, "SendPseudoGateway", Y2Y_PSEUDO_GATEWAY, newGateway);
    return request(slot, Y2Y_GATEWAY, newGateway);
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
