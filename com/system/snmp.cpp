#include "com/system/snmp.h"

#include "com/core/low32.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cstring>

static int NotifyDebug = 0;  // above 0 each notification is also printed
SHELL_VARIABLE(NotifyDebug);

template <std::size_t size>
static void setText(char (&field)[size], std::string_view text)
{
    const std::string_view kept = text.substr(0, size - 1);
    std::ranges::fill(field, '\0');
    std::ranges::copy(kept, field);
}

template <std::size_t size>
static std::string_view textOf(const char (&field)[size])
{
    return {field, strnlen(field, size)};
}

// --- what the parts are ------------------------------------------------------------------------------------------

static constexpr u32 MODULE_LOCKED = 4;  // a status that no condition changes

static constexpr PartNature::Rule MODULE_RULES[] = {{0x1, 3}, {0x4, 6}, {0x33F00, 7}, {0x2, 11}, {0xC0000, 12}},
                                  SENSOR_RULES[] = {{0x1, 5}, {0x2, 2}};
static constexpr PartNature
    // clang-format off
    //                                        quiet, warnings, faults
    MODULE           {"CSnmpModule",             2,    0xF3F04,  0x3, MODULE_RULES},
    SENSOR           {"CSnmpTemperatureSensor",  1,    0x1,      0x2, SENSOR_RULES},
    ALL_TEMPERATURES {"CSnmpTemperatureOverall", 1,    0x1,      0x2, SENSOR_RULES};
// clang-format on

// --- any part ----------------------------------------------------------------------------------------------------

void CSnmpComponent::start()
{
    *status = nature.quietStatus;
    lastStatusInfo = 0;
}

void CSnmpComponent::SetStatus(u32 value)
{
    if (status != nullptr)
        *status = value;
}

void CSnmpComponent::SetStatusInfo(u32 bits)
{
    if (statusInfo != nullptr)
        *statusInfo = bits;
}

u32 CSnmpComponent::SetStatusInfoBit(u32 bits, bool on)
{
    SetStatusInfo(on ? GetStatusInfo() | bits : GetStatusInfo() & ~bits);
    return GetStatusInfo();
}

bool CSnmpComponent::AppendStatusInfoDesc(std::string_view text)
{
    constexpr std::size_t ROOM = 255, SPARE = 4;
    const bool fits = hasDescription && description.size() + text.size() + SPARE <= ROOM;
    if (fits)
        description.append(text) += ' ';
    return fits;
}

ESeverityLevel CSnmpComponent::GetSeverity() const
{
    const u32 conditions = GetStatusInfo();
    return (conditions & nature.faults) != 0     ? SEVERITY_FAULT
           : (conditions & nature.warnings) != 0 ? SEVERITY_WARNING
                                                 : SEVERITY_NONE;
}

bool CSnmpComponent::SeverityChanged() { return std::exchange(lastStatusInfo, GetStatusInfo()) != GetStatusInfo(); }

void CSnmpComponent::CalculateOperationalState()
{
    const auto rule =
        std::ranges::find_if(nature.rules, [this](const auto& row) { return (row.bits & GetStatusInfo()) != 0; });
    SetStatus(rule != nature.rules.end() ? rule->status : nature.quietStatus);
}

void CSnmpComponent::NotifyStatus()
{
    if (!Valid())
        return;
    CalculateOperationalState();
    const ESeverityLevel severity = GetSeverity();
    if (NotifyDebug != 0)
        io::printf("%s::NotifyStatus %p (%d)\n", nature.className, static_cast<void*>(this), severity);
    for (int target = 0; target < CSnmpDevice::TRAP_TARGETS; ++target)
        notify(target, severity);
}

void CSnmpComponent::show(const void* record, Ends ends, std::initializer_list<Shown> lines) const
{
    const char* const end = ends == BRACKET ? ")\n" : "\n";
    io::printf("  data pointer  : 0x%08x%s", low32(record), end);
    for (const Shown& line : lines) {
        io::printf("  %-14s: ", line.label);
        io::printf(line.format, line.value);
        io::printf("%s", end);
    }
    if (ends == PLAIN)
        io::printf("  statusInfoDesc: %s\n", description.c_str());
}

// --- boards ------------------------------------------------------------------------------------------------------

CSnmpModule::CSnmpModule() : CSnmpComponent(MODULE) {}

void CSnmpModule::SetRevision(u16 ry, u16 firmware, u16 hardware)
{
    if (data == nullptr)
        return;
    data->ryCode = ry;
    data->firmwareRevision = firmware;
    data->hardwareRevision = hardware;
    std::snprintf(data->revision, sizeof data->revision, "RY %04d  (FW %02x HW %02x)", ry, firmware & 0xFF,
                  hardware & 0xFF);
}

void CSnmpModule::SetDescription(std::string_view text1, std::string_view text2, u32 value)
{
    if (data == nullptr)
        return;
    setText(data->description1, text1);
    setText(data->description2, text2);
    data->value = value;
}

void CSnmpModule::CalculateOperationalState()
{
    if (GetStatus() != MODULE_LOCKED)
        CSnmpComponent::CalculateOperationalState();
}

void CSnmpModule::notify(int target, ESeverityLevel severity) const
{
    sysSNMPSendModuleStatusChanged(target, severity, static_cast<int>(data->index), static_cast<int>(data->typeIndex),
                                   data->description1, data->description2, static_cast<int>(data->status),
                                   description.c_str());
}

void CSnmpModule::ShowData() const
{
    io::printf("CSnmpModule (this: 0x%08x\n", low32(this));
    show(data, PLAIN,
         {{"type", "%d", data->type},
          {"type index", "%d", data->typeIndex},
          {"slot index(id)", "%d", data->slotIndex},
          {"RY code", "%04d", data->ryCode},
          {"firmnware rev", "%04d", data->firmwareRevision},
          {"hardware rev", "%04d", data->hardwareRevision},
          {"status", "%08x", data->status},
          {"statusInfo", "%08x", data->statusInfo}});
}

// --- single temperatures, and all of them together -----------------------------------------------------------------

CSnmpTemperatureSensor::CSnmpTemperatureSensor() : CSnmpComponent(SENSOR) {}
CSnmpTemperatureOverall::CSnmpTemperatureOverall() : CSnmpTemperatureSensor(ALL_TEMPERATURES) {}

void CSnmpTemperatureSensor::SetDescription(std::string_view text)
{
    if (data != nullptr)
        setText(data->description, text);
}

void CSnmpTemperatureSensor::SetValue(int degrees)
{
    if (data != nullptr)
        data->value = static_cast<u32>(degrees);
}

void CSnmpTemperatureOverall::notify(int target, ESeverityLevel severity) const
{
    sysSNMPSendTempStatusChanged(target, severity, static_cast<int>(data->status));
}

void CSnmpTemperatureSensor::ShowData() const
{
    io::printf("CSnmpTemperatureSensor (this: 0x%08x)\n", low32(this));
    show(data, BRACKET,
         {{"type", "%d", data->type},
          {"status", "%08x", data->status},
          {"statusInfo", "%08x", data->statusInfo},
          {"current value", "%d", data->value},
          {"threshold", "%d", data->threshold},
          {"histerese", "%d", data->hysteresis}});
}

// --- the device --------------------------------------------------------------------------------------------------

CSnmpDevice* CSnmpDevice::GetInstance()
{
    static SnmpDeviceData* const agent = sysSNMPDeviceData();
    if (agent == nullptr || textOf(agent->layout) != "16APR2005")
        return nullptr;
    static CSnmpDevice device(*agent);
    return &device;
}

void CSnmpDevice::SetDeviceName(std::string_view name)
{
    if (name.size() < sizeof data.deviceName)
        setText(data.deviceName, name);
}

void CSnmpDevice::SetDescription(std::string_view text1, std::string_view text2, u32 kind, std::string_view text3)
{
    setText(data.description1, text1);
    setText(data.description2, text2);
    data.deviceKind = kind;
    setText(data.description3, text3);
}

void CSnmpDevice::Clear()
{
    data.moduleCount = data.powerSupplyCount = data.fanCount = data.temperatureCount = data.networkCount = 0;
}

// The next record of its kind; null when all are taken.
template <class Record, std::size_t size>
static Record* take(Record (&records)[size], u32& count)
{
    if (count >= size)
        return nullptr;
    Record& record = records[count];
    record = {};
    record.index = count++;
    return &record;
}

CSnmpModule* CSnmpDevice::RegisterModule(u32 type, int typeIndex, int slotIndex, bool hasDescription)
{
    SnmpModuleData* const record = take(data.modules, data.moduleCount);
    if (record == nullptr)
        return nullptr;
    record->type = type;
    record->typeIndex = static_cast<u32>(typeIndex);
    record->slotIndex = static_cast<u32>(slotIndex);
    record->number = record->index + 1;
    CSnmpModule& module = modules[record->index];
    module.bind(module.data, *record, hasDescription);
    return &module;
}

CSnmpTemperatureSensor* CSnmpDevice::RegisterSensor(u32 type)
{
    SnmpTemperatureData* const record = take(data.temperatures, data.temperatureCount);
    if (record == nullptr)
        return nullptr;
    record->type = type;
    record->sensor = record->index + 1;
    CSnmpTemperatureSensor& sensor = sensors[record->index];
    sensor.bind(sensor.data, *record);
    return &sensor;
}

CSnmpTemperatureOverall* CSnmpDevice::RegisterTemperatureOverall()
{
    allTemperatures.bind(allTemperatures.data, data.temperatureSummary);
    return &allTemperatures;
}

bool CSnmpDevice::RegisterNetworkIfc(std::string_view name)
{
    SnmpNetworkData* const record = take(data.networks, data.networkCount);
    if (record == nullptr)
        return false;
    if (name.size() < sizeof record->name)
        setText(record->name, name);
    record->type = 1;
    char text[18] = "";
    if (sysIPAddressGet(text) == OK)
        record->address = net::inet_addr(text);
    if (sysGatewayGet(text) == OK)
        record->gateway = net::inet_addr(text);
    u32 mask = 0;
    if (sysSubnetMaskGet(&mask) == OK)
        record->mask = htonl(mask);
    return true;
}

// A board may tell of its temperature itself.
void CSnmpDevice::SummariseTemperatures()
{
    constexpr u32 BOARD_TOO_HOT = 4, TOO_HOT = 2;
    u32 conditions = 0;
    int highest = 0;
    for (const CSnmpTemperatureSensor& sensor : sensors) {
        conditions |= sensor.GetStatusInfo();
        highest = std::max(highest, sensor.GetValue());
    }
    for (const CSnmpModule& module : modules)
        if ((module.GetStatusInfo() & BOARD_TOO_HOT) != 0)
            conditions |= TOO_HOT;
    allTemperatures.SetStatusInfo(conditions);
    allTemperatures.SetValue(highest);
}

// --- good or faulty ----------------------------------------------------------------------------------------------

bool CSnmpDevice::isFaulty() const
{
    return std::ranges::any_of(modules,
                               [](const auto& module) { return module.GetStatus() == 7 || module.GetStatus() == 11; });
}

void CSnmpDevice::CheckAndNotifyDeviceStatus()
{
    const int state = isFaulty() ? 3 : 1;
    data.deviceState = static_cast<u32>(state);
    if (std::exchange(notifiedDeviceState, state) == state)
        return;
    if (NotifyDebug != 0)
        io::printf("CSnmpDevice::NotifyDeviceStatus %d\n", state);
    for (int target = 0; target < TRAP_TARGETS; ++target)
        sysSNMPSendDeviceStateChanged(target, state);
}

void CSnmpDevice::CheckAndNotifyPanelStatus()
{
    const int state = isFaulty() ? 8 : 2;
    data.panelState = static_cast<u32>(state);
    if (std::exchange(notifiedPanelState, state) == state)
        return;
    if (NotifyDebug != 0)
        io::printf("CSnmpDevice::NotifyPanelStatus %d\n", state);
    for (int target = 0; target < TRAP_TARGETS; ++target)
        sysSNMPSendPanelStateChanged(target, state == 8 ? SEVERITY_FAULT : SEVERITY_NONE, data.deviceName, state);
}

// --- trap targets ------------------------------------------------------------------------------------------------

static constexpr u32 ACTIVE = 1, INACTIVE = 2;
static bool isTarget(int index) { return index >= 0 && index < CSnmpDevice::TRAP_TARGETS; }

void CSnmpDevice::updateTrapTarget(int index)
{
    SnmpTrapTarget& target = data.trapTargets[index];
    target.status = target.address != 0 && target.community[0] != 0 ? ACTIVE : INACTIVE;
    const auto free = std::ranges::find_if(data.trapTargets, [](const auto& other) { return other.status != ACTIVE; });
    data.nextTrapTarget = free != std::end(data.trapTargets) ? static_cast<u32>(free - data.trapTargets) + 1 : 0;
}

bool CSnmpDevice::SetTrapTargetIPAddress(int index, u32 address)
{
    if (!isTarget(index))
        return false;
    data.trapTargets[index].address = address;
    updateTrapTarget(index);
    return true;
}

bool CSnmpDevice::SetTrapTargetCommunity(int index, std::string_view community)
{
    if (!isTarget(index) || community.size() >= sizeof data.trapTargets->community)
        return false;
    setText(data.trapTargets[index].community, community);
    updateTrapTarget(index);
    return true;
}

u32 CSnmpDevice::GetTrapTargetIPAddress(int index) const
{
    return isTarget(index) ? data.trapTargets[index].address : 0;
}

std::string_view CSnmpDevice::GetTrapTargetCommunity(int index) const
{
    return isTarget(index) ? textOf(data.trapTargets[index].community) : std::string_view();
}

bool CSnmpDevice::TrapTargetChanged(int index, u32 address, std::string_view community) const
{
    return isTarget(index) && data.trapTargets[index].status == ACTIVE &&
           (GetTrapTargetIPAddress(index) != address || GetTrapTargetCommunity(index) != community);
}

// --- asset tag, contact, location ----------------------------------------------------------------------------------

std::string_view CSnmpDevice::GetAssetTag() const { return textOf(data.assetTag); }

bool CSnmpDevice::SetAssetTag(std::string_view text)
{
    const bool fits = text.size() < sizeof data.assetTag;
    if (fits)
        setText(data.assetTag, text);
    return fits;
}

static std::string textFrom(int (*get)(char*, int))
{
    char text[128] = "";
    return get(text, sizeof text) == OK ? text : "";
}

std::string CSnmpDevice::GetContact() const { return textFrom(&sysSNMPContactGet); }
std::string CSnmpDevice::GetLocation() const { return textFrom(&sysSNMPLocationGet); }
bool CSnmpDevice::SetContact(const std::string& text) { return sysSNMPContactSet(text.c_str()) == OK; }
bool CSnmpDevice::SetLocation(const std::string& text) { return sysSNMPLocationSet(text.c_str()) == OK; }

// --- for the shell -----------------------------------------------------------------------------------------------

template <class Parts>
static void showAll(const char* title, const char* name, const Parts& parts)
{
    io::printf("%s", title);
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (parts[i].Valid()) {
            io::printf("%s %d:\n", name, static_cast<int>(i));
            parts[i].ShowData();
        }
}

static void showNetwork(const SnmpNetworkData& network, int index)
{
    io::printf("networks ifcs %d:\nCSnmpNetworkIfc (this: 0x%08x)\n  data pointer  : 0x%08x)\n", index, low32(&network),
               low32(&network));
    io::printf("  type          : %d)\n  ifc name      : %s)\n  ip address    : %08x)\n  netmask       : %08x)\n"
               "  gateway       : %08x)\n",
               static_cast<int>(network.type), network.name, network.address, network.mask, network.gateway);
}

void CSnmpDevice::ShowData(int verbose) const
{
    if ((verbose & 0x01) != 0)
        io::printf("DeviceGroup  : %02x\nDeviceType   : %04x\nRackType     : %04x\nDeviceName   : %s\n\n"
                   "KernelVersion: %d.%d\nAppVersion   : %d.%d\n\n",
                   data.deviceGroup, data.deviceType, data.rackType, data.deviceName,
                   static_cast<int>(data.kernelVersion[0]), static_cast<int>(data.kernelVersion[1]),
                   static_cast<int>(data.applicationVersion[0]), static_cast<int>(data.applicationVersion[1]));
    if ((verbose & 0x02) != 0)
        showAll("DeviceModules:\n--------------\n", "module", modules);
    if ((verbose & 0x04) != 0)
        io::printf("\nPower Supplies:\n---------------\n");  // they have no agent here, nor have fans and reference
    if ((verbose & 0x08) != 0)
        io::printf("\nFans:\n-----\n");
    if ((verbose & 0x10) != 0)
        showAll("\nSensors:\n--------\n", "sensors", sensors);
    if ((verbose & 0x20) != 0) {
        io::printf("\nNetwork Interfaces:\n-------------------\n");
        for (u32 i = 0; i < data.networkCount; ++i)
            showNetwork(data.networks[i], static_cast<int>(i));
    }
    if ((verbose & 0x40) != 0)
        io::printf("\nVideo Timing:\n-------------\n");
}

static void snmpDeviceShow(int verbose)
{
    const CSnmpDevice* const device = CSnmpDevice::GetInstance();
    if (verbose == 0)
        io::printf("usage: snmpShowDevice <verbose>\n  verbose: 0x01 - device\n           0x02 - modules\n"
                   "           0x04 - power supplies\n           0x08 - fans\n           0x10 - temperature sensors\n"
                   "           0x20 - network interfaces\n           0x40 - video timing\n");
    else if (device != nullptr)
        device->ShowData(verbose);
}
SHELL_COMMAND(snmpDeviceShow);
