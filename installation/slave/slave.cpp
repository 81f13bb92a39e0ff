#include "installation/slave/slave.h"

#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"

#include <algorithm>

int slaveDebug = 0;
SHELL_VARIABLE(slaveDebug);

static constexpr u32 RESTARTED_FOR_LOGIC = 0x40;  // of the general-purpose register

CSlave* CSlave::GetInstance()
{
    static CSlave* const theInstance = new CSlave;
    return theInstance;
}

static void CreateConfigSlave()
{
    CSlave* const theConfigSlave = CSlave::GetInstance();
    if (!theConfigSlave->Init())
        io::printf("theConfigSlave->Init() failed\n");
    theConfigSlave->StartProcessing();
}
SHELL_COMMAND(CreateConfigSlave);

bool CSlave::Init()
{
    if (isStarted())
        return true;
    addressLock = semMCreate(SEM_Q_PRIORITY);
    started = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    goOn = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    programmed = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    if (!start(Y2Y_SLAVE_PORT, Y2Y_MASTER_PORT, "Slave")) {
        logMsg("CSlave::Init: SetupNetwork failed.\n");
        return false;
    }
    logRingIODrv();
    logRingIODevCreate("/lrio");
    logRing = io::open("/lrio", O_RDWR);
    if (logRing < 0) {
        io::printf("(CSlave::Init) ERROR: opening logRing device.\n");
    } else {
        logFdAdd(logRing);
        io::ioctl(logRing, io::LOG_WATCH, "is using my IP address");
    }
    constexpr const char* TASK = "tY2YCheck";
    if (taskSpawn(
            TASK, 201, 0, 10000, +[](CSlave* slave) { slave->checkTask(); }, this) != ERROR)
        return true;
    io::printf("(CSlave::Init) ERROR: taskSpawn '%s' failed.\n", TASK);
    return false;
}

void CSlave::StartProcessing()
{
    if (!isStarted())
        return;
    failUnfinishedInstallations();  // by a restart
    check();
    tell(Y2Y_FULL_ALIVE);
    if (emergency != 0)
        tellEmergency();
    semGive(started);
}

// --- what the master asks ------------------------------------------------------------------------------------------

// clang-format off
const CSlave::Setting CSlave::SETTINGS[] = {
    {Y2Y_IP_ADDRESS,        &CSlave::setAddress,       true,  true},
    {Y2Y_NETMASK,           &CSlave::setNetmask,       true,  true},
    {Y2Y_GATEWAY,           &CSlave::setGateway,       true,  true},
    {Y2Y_DATE,              &CSlave::setDate,          false, false},
    {Y2Y_DEVICE_NAME,       &CSlave::setDeviceName,    true,  false},
    {Y2Y_APPLICATION_ID,    &CSlave::setApplicationId, false, false},
    {Y2Y_PSEUDO_IP_ADDRESS, &CSlave::setPseudoAddress, true,  false},
    {Y2Y_PSEUDO_NETMASK,    &CSlave::setPseudoNetmask, true,  false},
    {Y2Y_PSEUDO_GATEWAY,    &CSlave::setPseudoGateway, true,  false},
};
// clang-format on

void CSlave::received(const Y2YDatagram& datagram)
{
    if (slaveDebug & 2) {
        io::printf("CSlave::ProcessMessage:\n");
        show(datagram, Y2YOrigin::RECEIVED);
    }
    // While logic is programmed, nothing else may reach the hardware.
    if (HWAccessForbidden != 0 && (datagram.type != Y2Y_REQUEST || datagram.command != Y2Y_SHORT_ALIVE))
        return;
    switch (datagram.type) {
    case Y2Y_REQUEST:
        return takeRequest(datagram);
    case Y2Y_INTERNAL:
        return takeInternal(datagram);
    case Y2Y_RESERVED:
        return;
    default:
        logMsg("CSlave::ProcessMessage: no command message\n");
    }
}

void CSlave::takeRequest(const Y2YDatagram& request)
{
    const auto isIt = [&](const Setting& setting) { return setting.command == request.command; };
    if (const auto setting = std::ranges::find_if(SETTINGS, isIt); setting != std::end(SETTINGS))
        return change(*setting, request);

    const u32 master = request.sourceAddress;
    Reader data(request.data());
    Fault fault;
    switch (request.command) {
    case Y2Y_COMMON_STATUS:
    case Y2Y_PARTITION_STATUS:
    case Y2Y_APPLICATION_VERSIONS:
    case Y2Y_KERNEL_VERSIONS:
        return tell(Y2YCommand{request.command}, master);
    case Y2Y_DATE_REQUEST:
        return tell(Y2Y_DATE, master);
    case Y2Y_SHORT_ALIVE:
        if (data.take<u8>() != 1 || request.destinationMac == ownMac())
            tell(Y2Y_SHORT_ALIVE, master);
        return;
    case Y2Y_FULL_ALIVE:
        tell(Y2Y_FULL_ALIVE, master);
        if (emergency != 0) {
            check();
            tellEmergency(master);
        }
        return;
    case Y2Y_RESET:
        fault = reset(request);
        break;
    case Y2Y_REINIT:
        fault = reinitialise(data.take<u32>());
        break;
    case Y2Y_CONTINUE:
        semGive(goOn);
        break;
    case Y2Y_PREPARE_INSTALLATION:
        fault = prepareInstallation(request);
        break;
    case Y2Y_FINISH_INSTALLATION:
        finishInstallation(request);
        break;
    case Y2Y_ACTIVATE_PARTITION:
        fault = activateOnRequest(request);
        break;
    case Y2Y_REINSTALL_BOOTFILES:
        fault = reinstallBootFiles(request);
        break;
    default:
        break;
    }
    tellFault(fault, master);
}

void CSlave::change(const Setting& setting, const Y2YDatagram& request)
{
    if (setting.command == Y2Y_IP_ADDRESS && request.destinationMac != ownMac())
        return;
    const u32 master = request.sourceAddress;
    if (setting.waitsForInstallation && isInstalling())
        return tellFault(LastError{ERR_INSTALLING}, master);
    Reader data(request.data());
    if (const Fault fault = (this->*setting.set)(data))
        return tellFault(fault, master);
    tell(setting.command, setting.isToldToAll ? Y2Y_EVERYBODY : master);
}

Fault CSlave::reset(const Y2YDatagram& request) const
{
    enum Kind { SOFTWARE = 1, HARDWARE = 2, INTO_LOGIC_UPDATE = 3 };
    constexpr int KERNEL_MODULES_ONLY = 3, LOGIC_UPDATE = 7;
    if (isInstalling() || bootWork)
        return error(ERR_COMMON, "installation running");
    switch (Reader(request.data()).take<u8>()) {
    case SOFTWARE:
        sysSWReset(resetCode);
        break;
    case HARDWARE:
        sysHWReset(resetCode | KERNEL_MODULES_ONLY);
        break;
    case INTO_LOGIC_UPDATE:
        SRAM->masterAddress = request.sourceAddress;
        sysCPLDUpdateConfirm();
        sysHWReset(LOGIC_UPDATE);
        break;
    default:
        sysHWReset(resetCode);
    }
    return {};
}

// --- what it tells -------------------------------------------------------------------------------------------------

static Stored<u16> partitionStatus(int partition)
{
    u16 status = 0;
    sysPartitionStatusGet(CIMPartitionNames[partition], &status);
    return status;
}

static Y2YPartition aboutPartition(int partition)
{
    u16 version = 0;
    u8 patch = 0;
    sysApplicationVersionGet(CIMPartitionNames[partition], &version, &patch);
    return {partitionStatus(partition), version, patch};
}

static Y2YVersion versionIn(const char* file)
{
    int version = 0, patch = 0;
    sysVersionGet(file, nullptr, &version, nullptr, &patch);
    return {static_cast<u16>(version), static_cast<u16>(patch)};
}
static Y2YVersion bootRomVersion() { return versionIn("/flash0/bootrom.ver"); }
static Y2YVersion kernelVersion() { return versionIn("/flash0/kernel.ver"); }
static Y2YVersion modulesVersion() { return versionIn("/flash0/modules/modules.ver"); }

static Y2YDate dateNow()
{
    int year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0;
    sysDateGet(&year, &month, &day);
    sysTimeGet(&hour, &minute, &second);
    const auto byte = [](int value) { return static_cast<u8>(value); };
    return {static_cast<u16>(year), byte(month), byte(day), byte(hour), byte(minute), byte(second)};
}

static Stored<u32> mask(int (*get)(u32*, int), int interface = 0)
{
    u32 value = 0;
    get(&value, interface);
    return value;
}

template <class... Interface>
static Stored<u32> address(int (*get)(char*, Interface...), Interface... interface)
{
    char text[20] = "";
    return get(text, interface...) == OK ? net::inet_addr(text) : 0;
}

static std::array<char, 20> deviceName()  // 19 characters and a zero
{
    std::array<char, 20> name{};
    char stored[32] = "";
    if (sysDeviceNameGet(stored, sizeof stored) == OK)
        std::string_view(stored).copy(name.data(), name.size() - 1);
    return name;
}

int runningPartition()
{
    char directory[20] = "";
    if (sysCurrentPartitionGet(directory) != OK)
        return -1;
    const auto found = std::ranges::find(CIMPartitionNames, std::string_view(directory));
    return found == std::end(CIMPartitionNames) ? -1 : static_cast<int>(found - CIMPartitionNames);
}

Y2YAliveRecord CSlave::aboutMe() const
{
    Y2YAliveRecord me;
    me.deviceType = static_cast<u16>(sysDeviceTypeGet());
    me.rackType = static_cast<u16>(sysRackTypeGet());
    me.commonStatus = status;
    me.currentPartition = static_cast<u16>(runningPartition());
    me.partition[0] = aboutPartition(PARTITION_1);
    me.partition[1] = aboutPartition(PARTITION_2);
    me.netmask = mask(sysSubnetMaskGet);
    me.deviceGroup = static_cast<u16>(sysDeviceGroupGet() & 0xFF);
    me.applicationId = static_cast<u16>(sysApplicationIDGet());
    me.protocolVersion = Y2Y_PROTOCOL_VERSION;
    me.bootRom = bootRomVersion();
    me.kernel = kernelVersion();
    me.modules = modulesVersion();
    std::ranges::copy(deviceName(), me.deviceName);
    me.serialNumber = static_cast<u16>(sysSerialNoGet());
    me.gateway = address<int>(sysGatewayGet, 0);
    if (sysNetworkDevicePresent() != 0)
        sysNetworkDeviceMACGet(me.pseudoMac.data());
    return me;
}

void CSlave::tell(Y2YCommand what, u32 to) const
{
    const auto say = [&](const auto&... values) {
        send(Y2Y_REPLY, static_cast<u8>(what | Y2Y_ANSWERED), {.address = to}, values...);
    };
    if (to == 0)
        return;
    switch (what) {
    case Y2Y_COMMON_STATUS:
        return say(u16(status));
    case Y2Y_SHORT_ALIVE:
        return say();
    case Y2Y_FULL_ALIVE:
        say(aboutMe());
        if (sysNetworkDevicePresent() != 0)
            tell(Y2Y_PSEUDO_DEVICE, to);
        return;
    case Y2Y_PSEUDO_DEVICE:
        return say(static_cast<u8>(sysNetworkDeviceGroupGet()), static_cast<u16>(sysNetworkDeviceTypeGet()),
                   address<>(sysNetworkDeviceIPGet));
    case Y2Y_IP_ADDRESS:
        return say(u32(ownAddress()));
    case Y2Y_NETMASK:
        return say(mask(sysSubnetMaskGet));
    case Y2Y_GATEWAY:
        return say(address<int>(sysGatewayGet, 0));
    case Y2Y_PSEUDO_IP_ADDRESS:
        return say(u8{0}, address<>(sysNetworkDeviceIPGet));
    case Y2Y_PSEUDO_NETMASK:
        return say(u8{0}, mask([](u32* value, int) { return sysNetworkDeviceNetmaskGet(value); }));
    case Y2Y_PSEUDO_GATEWAY:
        return say(u8{0}, address<>(sysNetworkDeviceGatewayGet));
    case Y2Y_DATE:
        return say(dateNow());
    case Y2Y_DEVICE_NAME:
        return say(deviceName(), u8{0});
    case Y2Y_APPLICATION_ID:
        return say(static_cast<u16>(sysApplicationIDGet()));
    case Y2Y_PARTITION_STATUS:
        return say(partitionStatus(PARTITION_1), partitionStatus(PARTITION_2));
    case Y2Y_APPLICATION_VERSIONS: {
        const Y2YPartition one = aboutPartition(PARTITION_1), two = aboutPartition(PARTITION_2);
        return say(one.version, one.patch, u8{0}, two.version, two.patch);
    }
    case Y2Y_KERNEL_VERSIONS:
        return say(bootRomVersion(), kernelVersion(), modulesVersion());
    default:
        return;
    }
}

void CSlave::tellEmergency(u32 to) const
{
    if (to != 0)
        send(Y2Y_EMERGENCY, Y2Y_EMERGENCY_WORD, {.address = to}, u32(emergency));
}

void CSlave::tellFault(const Fault& fault, u32 to) const
{
    constexpr std::size_t LONGEST = 117;
    if (!fault || to == 0)
        return;
    std::array<u8, sizeof(Y2YDatagram::parameters)> data{};
    Writer writer(data);
    writer.put(u32(fault->code));
    if (fault->code != 0) {
        const std::string text = fault->text().substr(0, LONGEST);
        writer.putBytes({reinterpret_cast<const u8*>(text.c_str()), text.size() + 1});
    }
    send(Y2Y_ERROR, 0, {.address = to}, std::span<const u8>(writer.written()));
}

// --- how the device does -------------------------------------------------------------------------------------------

static bool isDateValid()
{
    const Y2YDate date = dateNow();
    return (date.year > 2003 || (date.year == 2003 && date.month >= 5)) && date.year <= 2030;
}

void CSlave::check()
{
    constexpr int COMPLETE = 0x100;
    const auto isComplete = [](int partition) { return (partitionStatus(partition) & COMPLETE) != 0; };
    setEmergency(EMERGENCY_DATE, !isDateValid());
    setEmergency(EMERGENCY_ADDRESS, !claimAddress());
    setEmergency(EMERGENCY_NO_SOFTWARE, !isComplete(PARTITION_1) && !isComplete(PARTITION_2));
}

void CSlave::checkTask()
{
    constexpr int INTERVAL_SECONDS = 5;
    semTake(started, WAIT_FOREVER);
    if ((sysGPRGet() & RESTARTED_FOR_LOGIC) != 0 && updateLogicAfterRestart())
        return;  // it only waits for its reset
    io::printf("CSlave::CheckTask\n");
    while (true) {
        taskDelay(INTERVAL_SECONDS * sysClkRateGet());
        checkRound();
    }
}

void CSlave::checkRound()
{
    const u32 emergencyBefore = emergency;
    const bool isRunning = taskNameToId("Command") != ERROR;  // the switcher's own task
    status = static_cast<u16>(isRunning ? status | SLAVE_RUNS_APPLICATION : status & ~SLAVE_RUNS_APPLICATION);
    if (std::exchange(toldStatus, status) != status)
        tell(Y2Y_COMMON_STATUS);
    // Others complain when the address is taken; whether it is free again shows only when it is claimed once more.
    if ((emergency & EMERGENCY_ADDRESS) != 0)
        setEmergency(EMERGENCY_ADDRESS, !claimAddress());
    else
        setEmergency(EMERGENCY_ADDRESS, isAddressReported());
    if (emergency != emergencyBefore)
        tellEmergency();
}
