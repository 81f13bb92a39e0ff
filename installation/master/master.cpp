#include "installation/master/master.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

static int masterDebug = 0;  // 1: how second network devices are linked, 2: all that is received
SHELL_VARIABLE(masterDebug);

static constexpr int ALIVE_ROUNDS = 3;

CMaster* CMaster::m_pTheInstance = nullptr;

CMaster* CMaster::GetInstance()
{
    if (m_pTheInstance == nullptr)
        m_pTheInstance = new CMaster;
    return m_pTheInstance;
}

static void CreateConfigMaster()
{
    CMaster* const theConfigMaster = CMaster::GetInstance();
    if (!theConfigMaster->Init())
        io::printf("theConfigMaster->Init() failed\n");
    theConfigMaster->StartProcessing();
}
SHELL_COMMAND(CreateConfigMaster);

bool CMaster::Init()
{
    for (int slot = 0; slot < SLOTS; ++slot)
        clear(slot);
    if (isStarted() || start(Y2Y_MASTER_PORT, Y2Y_SLAVE_PORT, "Master"))
        return true;
    logMsg("CMaster::Init: SetupNetwork failed.\n");
    return false;
}

void CMaster::StartProcessing()
{
    if (!isStarted())
        return;
    const auto spawn = [this](const char* name, const char* title, void (*entry)(CMaster*)) {
        if (taskSpawn(name, 202, 0, 10000, entry, this) == ERROR)
            logMsg("spawn of task %s failed.\n", title);
    };
    spawn("tY2YUSBCheck", "tCIMUsbCheck", [](CMaster* master) { master->storageCheckTask(); });
    requestSlaves();
    spawn("tY2YAliveCheck", "tCIMAliveCheck", [](CMaster* master) { master->aliveCheckTask(); });
}

// --- the slots ---------------------------------------------------------------------------------------------------

CMaster::Slave* CMaster::slave(int slot, const char* operation)
{
    if (slot >= 0 && slot < SLOTS && slaves[static_cast<std::size_t>(slot)].isValid)
        return &slaves[static_cast<std::size_t>(slot)];
    if (operation != nullptr)
        io::printf("CMaster::%s: slave not valid\n", operation);
    return nullptr;
}

int CMaster::findSlave(const Mac& mac) const
{
    const auto found = std::ranges::find_if(slaves, [&](const Slave& each) { return each.isValid && each.mac == mac; });
    return found == slaves.end() ? -1 : static_cast<int>(found - slaves.begin());
}

void CMaster::clear(int slot)
{
    Slave& old = slaves[static_cast<std::size_t>(slot)];
    for (Listener& listener : listeners)
        listener.events[static_cast<std::size_t>(slot)] = 0;
    semDelete(old.taskEnded);
    old.ftp.Break();
    old = {};
}

void CMaster::enter(int slot, const Mac& mac)
{
    clear(slot);
    Slave& entered = slaves[static_cast<std::size_t>(slot)];
    entered.isValid = true;
    entered.mac = mac;
    entered.isLocal = mac == ownMac();
    entered.events = SLAVE_MAC;
    entered.taskEnded = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
}

// A device and its second network device take two neighbouring slots when there are such. Answers the device's slot, or
// -1 when none is free.
int CMaster::addSlave(const Mac& mac, const Mac& pseudoMac)
{
    if (const int known = findSlave(mac); known >= 0)
        return known;
    const auto isFree = [this](int slot) { return slot < SLOTS && slave(slot) == nullptr; };
    const auto firstFree = [&](auto isGood) {
        for (int slot = 0; slot < SLOTS; ++slot)
            if (isFree(slot) && isGood(slot))
                return slot;
        return -1;
    };
    const bool isPair = pseudoMac != Mac{};
    int device = isPair ? firstFree([&](int slot) { return isFree(slot + 1); }) : -1;
    if (device < 0)
        device = firstFree([](int) { return true; });
    if (device < 0)
        return -1;
    enter(device, mac);
    const int pseudo = isPair ? firstFree([&](int) { return true; }) : -1;
    if (pseudo < 0)
        return device;
    // The neighbour comes first whenever both slots were free.
    const int place = isFree(device + 1) ? device + 1 : pseudo;
    enter(place, pseudoMac);
    slave(place)->isPseudo = true;
    slave(place)->linked = device;
    slave(device)->linked = place;
    if (masterDebug != 0)
        io::printf("linked %d to %d, pseudo MAC is %02x:%02x:%02x:%02x:%02x:%02x\n", device, place, pseudoMac[0],
                   pseudoMac[1], pseudoMac[2], pseudoMac[3], pseudoMac[4], pseudoMac[5]);
    return device;
}

bool CMaster::deleteSlave(int slot)
{
    const Slave* const old = slave(slot);
    if (old == nullptr || old->isPseudo)
        return false;
    if (old->linked >= 0)
        clear(old->linked);
    clear(slot);
    notify(MASTER_SLAVE_DELETED);
    return true;
}

// --- what devices tell -------------------------------------------------------------------------------------------

void CMaster::received(const Y2YDatagram& datagram)
{
    if (masterDebug & 2) {
        io::printf("CMaster::ProcessMessage:\n");
        show(datagram, Y2YOrigin::RECEIVED);
    }
    if (datagram.type == Y2Y_INTERNAL)
        return takeInternal(datagram);
    int slot = findSlave(datagram.sourceMac);
    if (slot < 0) {
        if (datagram.type != Y2Y_REPLY || datagram.command != (Y2Y_FULL_ALIVE | Y2Y_ANSWERED)) {
            send(Y2Y_REQUEST, Y2Y_FULL_ALIVE, {.address = datagram.sourceAddress}, u8{0});
            return;
        }
        const bool tellsPseudo = datagram.major > 1 || (datagram.major == 1 && datagram.minor > 1);
        Reader data(datagram.data());
        slot = addSlave(datagram.sourceMac, tellsPseudo ? data.take<Y2YAliveRecord>().pseudoMac : Mac{});
        if (slot < 0) {
            logMsg("master database: out of memory\n");
            return;
        }
    }
    switch (datagram.type) {
    case Y2Y_EMERGENCY:
        takeEmergency(*slave(slot), datagram);
        return notifySlot(slot);
    case Y2Y_REPLY:
        return takeReply(slot, datagram);
    case Y2Y_ERROR:
        return takeError(slot, datagram);
    case Y2Y_INFORMATION:
        return takeInformation(slot, datagram);
    case Y2Y_RESERVED:
        return;
    default:
        logMsg("CMaster::ProcessMessage: unknown message type\n");
    }
}

void CMaster::takeEmergency(Slave& from, const Y2YDatagram& datagram)
{
    const u32 bits = Reader(datagram.data()).take<u32>();
    if (datagram.command == Y2Y_EMERGENCY_SET)
        from.emergency |= bits;
    else if (datagram.command == Y2Y_EMERGENCY_CLEAR)
        from.emergency &= ~bits;
    else if (datagram.command == Y2Y_EMERGENCY_WORD)
        from.emergency = bits;
    else
        logMsg("CMaster::ProcessMessage: invalid emergency message\n");
    from.events |= SLAVE_EMERGENCY;
}

// Compares the record with the one before, part by part, and notes an event for each part that changed.
void CMaster::learn(Slave& slave, const Y2YAliveRecord& news)
{
    struct Part {
        std::size_t offset, size;
        u32 event;
    };
    using R = Y2YAliveRecord;
    constexpr std::size_t SECOND = sizeof(Y2YPartition);
    static constexpr Part parts[] = {
        {offsetof(R, deviceType), 2, SLAVE_DEVICE_TYPE},
        {offsetof(R, deviceGroup), 2, SLAVE_DEVICE_TYPE},
        {offsetof(R, rackType), 2, SLAVE_RACK_TYPE},
        {offsetof(R, commonStatus), 2, SLAVE_COMMON_STATUS},
        {offsetof(R, currentPartition), 2, SLAVE_CURRENT_PARTITION},
        {offsetof(R, partition), 2, SLAVE_PARTITION_STATUS},
        {offsetof(R, partition) + SECOND, 2, SLAVE_PARTITION_STATUS},
        {offsetof(R, partition) + 2, 3, SLAVE_PARTITION_VERSIONS},
        {offsetof(R, partition) + SECOND + 2, 3, SLAVE_PARTITION_VERSIONS},
        {offsetof(R, netmask), 4, SLAVE_NETMASK},
        {offsetof(R, applicationId), 2, SLAVE_APPLICATION_ID},
        {offsetof(R, bootRom), 12, SLAVE_KERNEL_VERSIONS},
        {offsetof(R, deviceName), 20, SLAVE_DEVICE_NAME},
        {offsetof(R, serialNumber), 2, SLAVE_SERIAL_NUMBER},
        {offsetof(R, gateway), 4, SLAVE_GATEWAY},
    };
    const bool isNew = (slave.events & SLAVE_MAC) != 0;  // then all is news
    const u8* const before = reinterpret_cast<const u8*>(&slave.about);
    const u8* const after = reinterpret_cast<const u8*>(&news);
    for (const Part& part : parts)
        if (isNew || !std::equal(before + part.offset, before + part.offset + part.size, after + part.offset))
            slave.events |= part.event;
    slave.about = news;
}

void CMaster::learnAddress(Slave& slave, u32 address)
{
    if (std::exchange(slave.address, address) != address || (slave.events & SLAVE_MAC) != 0)
        slave.events |= SLAVE_IP_ADDRESS;
}

void CMaster::takeReply(int slot, const Y2YDatagram& datagram)
{
    Slave& from = *slave(slot);
    Y2YAliveRecord news = from.about;
    Reader data(datagram.data());
    switch (datagram.command & ~Y2Y_ANSWERED) {
    case Y2Y_COMMON_STATUS:
        data.take(news.commonStatus);
        break;
    case Y2Y_SHORT_ALIVE:
        from.aliveCounter = ALIVE_ROUNDS;
        break;
    case Y2Y_FULL_ALIVE:
        from.aliveCounter = ALIVE_ROUNDS;
        data.take(news);
        learnAddress(from, datagram.sourceAddress);
        if (isFinishing(from))
            seekEnd(slot, news);
        break;
    case Y2Y_IP_ADDRESS:
        if (Stored<u32> address; data.take(address))
            learnAddress(from, address);
        break;
    case Y2Y_NETMASK:
        data.take(news.netmask);
        break;
    case Y2Y_GATEWAY:
        data.take(news.gateway);
        break;
    case Y2Y_DATE:
        data.take(from.date);
        from.dateTick = ticksUp();
        from.events |= SLAVE_DATE;
        break;
    case Y2Y_DEVICE_NAME:
        data.take(news.deviceName);
        break;
    case Y2Y_APPLICATION_ID:
        data.take(news.applicationId);
        break;
    case Y2Y_PSEUDO_DEVICE:
    case Y2Y_PSEUDO_IP_ADDRESS:
    case Y2Y_PSEUDO_NETMASK:
    case Y2Y_PSEUDO_GATEWAY:
        takePseudoReply(from, datagram);
        break;
    case Y2Y_PARTITION_STATUS:
        endActivation(slot, true);
        data.take(news.partition[0].status);
        data.take(news.partition[1].status);
        break;
    case Y2Y_APPLICATION_VERSIONS:
        data.take(news.partition[0].version);
        data.take(news.partition[0].patch);
        data.take<u8>();
        data.take(news.partition[1].version);
        data.take(news.partition[1].patch);
        break;
    case Y2Y_PREPARE_INSTALLATION: {
        const auto text = data.rest();
        const std::string directory(text.begin(), std::ranges::find(text, u8{0}));
        if (!std::exchange(from.isPreparing, false) || !io::pathOk(directory)) {
            logMsg("CMaster::ProcessMessage: no installation for slave %d\n", slot);
        } else if (!startCopy(slot, directory)) {
            fail(START_FAILED);
            AbortInstallation(slot);
        }
        break;
    }
    case Y2Y_FINISH_INSTALLATION:
        takeEnd(slot, data.take<u8>());
        break;
    case Y2Y_KERNEL_VERSIONS:
        data.take(news.bootRom);
        data.take(news.kernel);
        data.take(news.modules);
        break;
    default:
        break;
    }
    learn(from, news);
    notifySlot(slot);
}

void CMaster::takePseudoReply(const Slave& device, const Y2YDatagram& datagram)
{
    Slave* const pseudo = slave(device.linked);
    if (pseudo == nullptr)
        return;
    Y2YAliveRecord news = pseudo->about;
    Reader data(datagram.data());
    const auto group = data.take<u8>();  // 0 in the other reports
    Stored<u32> address(pseudo->address);
    switch (datagram.command & ~Y2Y_ANSWERED) {
    case Y2Y_PSEUDO_DEVICE:
        news.deviceGroup = group;
        data.take(news.deviceType);
        data.take(address);
        std::snprintf(news.deviceName, sizeof news.deviceName, "RR on %u", datagram.sourceAddress >> 24);
        break;
    case Y2Y_PSEUDO_IP_ADDRESS:
        data.take(address);
        break;
    case Y2Y_PSEUDO_NETMASK:
        data.take(news.netmask);
        break;
    default:
        data.take(news.gateway);
    }
    learn(*pseudo, news);
    learnAddress(*pseudo, address);
    notifySlot(device.linked);
}

void CMaster::takeError(int slot, const Y2YDatagram& datagram)
{
    Reader data(datagram.data());
    const u32 code = data.take<u32>();
    if (code != 0) {
        const auto text = data.rest();
        slave(slot)->error = {code, std::string(text.begin(), std::ranges::find(text, u8{0})).substr(0, 118)};
        slave(slot)->events |= SLAVE_ERROR;
        notifySlot(slot);
    }
    // One that installs for another master refuses, and tells the state of its partitions when that ends.
    if (code == ERR_PARTITION_STATUS || code == ERR_INSTALLING)
        endActivation(slot, false);
    // While the copy runs, only a second request to begin can have been refused.
    const bool isAboutInstallation = code == ERR_INVALID_BOOTFILES || code == ERR_INSTALLATION || code == ERR_BOOTFILES;
    if (isAboutInstallation && !slave(slot)->hasTask) {
        slave(slot)->isPreparing = false;
        endInstallation(slot, SLAVE_FAILED);
        RequestSlaveData(slot);  // it may still be installing, for another master
    }
}

void CMaster::takeInternal(const Y2YDatagram& datagram)
{
    const int slot = Reader(datagram.data()).take<u8>();
    const Slave* const to = slave(slot);
    if (datagram.command != Y2Y_COPY_DONE && datagram.command != Y2Y_COPY_FAILED)
        logMsg("CMaster::ProcessMessage: invalid internal message\n");
    else if (to != nullptr && to->isAborted)
        finishInstallation(slot, MASTER_ABORTED);
    else
        finishInstallation(slot, datagram.command == Y2Y_COPY_DONE ? MASTER_COPY_DONE : MASTER_COPY_FAILED);
}

// --- an update of a device's programmable logic ----------------------------------------------------------------------

static std::string logicFailure(s32 index)
{
    constexpr const char* TABLE[] = {
        "",
        "unknown parameter",
        "missing parameter",
        "missing input file",
        "can't open input file",
        "can't open report file",
        "insufficient memory for parser",
        "wrong bridge id code,\ncheck test switch (EXT. BSCAN -> OFF!)",
        "unknown bridge,\ncheck test switch (EXT. BSCAN -> OFF!)",
        "validating chain failed,\ncheck test switch (EXT. BSCAN -> OFF!)",
        "TDO verify failed",
        "in TESTRESET command",
        "in instruction",
        "missing ",
        "in stabel state",
        "in hexstring parsing",
        "in string parsing",
        "in PIOMAP",
        "in state",
        "in number parsing",
        "in frequency instruction",
        "in run test instruction",
    };
    constexpr const char* OTHERS[] = {"DS file not found", "i2c error", "DS file checksum error",
                                      "loading module failed"};
    const std::string failed = "CPLD update failed";
    if (index >= 0 && index < std::ssize(TABLE))
        return failed + ":\n" + TABLE[index];
    return index < 0 && index >= -std::ssize(OTHERS) ? failed + ": " + OTHERS[-index - 1] : failed;
}

void CMaster::takeInformation(int slot, const Y2YDatagram& datagram)
{
    Slave& from = *slave(slot);
    Reader data(datagram.data());
    const s32 value = data.take<Stored<s32>>(), second = data.take<Stored<s32>>();
    data.take<u32>();
    const auto text = data.rest();
    if (datagram.command == Y2Y_LOGIC_PROGRESS) {
        const std::string part(text.begin(), std::ranges::find(text, u8{0}));
        return setProgress(slot, value,
                           value == -1    ? ""
                           : text.empty() ? "updating CPLD ..."
                                          : "updating CPLD (" + part + ")");
    }
    if (datagram.command != Y2Y_LOGIC_STATE) {
        logMsg("CMaster::ProcessMessage: invalid info message (slvID: %d, cmd: %x\n", slot, datagram.command);
        return;
    }
    from.updatesLogic = value == 0;
    if (value == 0) {
        from.rounds = 0;
        from.events |= SLAVE_LOGIC_UPDATE_BEGINS;
        return notifySlot(slot);
    }
    if (value != 1)
        from.error = {ERR_LOGIC, logicFailure(second)};
    setProgress(slot, -1, "", value == 1 ? SLAVE_LOGIC_UPDATE_ENDS : SLAVE_ERROR);
}

// --- supervision -------------------------------------------------------------------------------------------------

// A task that is woken may connect another one at once, so the list may grow meanwhile.
void CMaster::notify(u32 events) const
{
    for (std::size_t i = 0; i < listeners.size(); ++i)
        eventSend(listeners[i].task, events);
}

void CMaster::notifySlot(int slot)
{
    const auto place = static_cast<std::size_t>(slot);
    if (!listeners.empty()) {
        const u32 news = std::exchange(slaves[place].events, 0);
        for (Listener& listener : listeners)
            listener.events[place] |= news;
    }
    notify(1u << slot);
}

void CMaster::tellStatus(int slot)
{
    slaves[static_cast<std::size_t>(slot)].events |= SLAVE_COMMON_STATUS;
    notifySlot(slot);
}

void CMaster::setProgress(int slot, int progress, const std::string& text, u32 moreEvents)
{
    constexpr std::size_t LONGEST = 63;
    Slave& shown = *slave(slot);
    shown.progress = progress;
    shown.progressText = text.substr(0, LONGEST);
    shown.events |= SLAVE_PROGRESS | moreEvents;
    notifySlot(slot);
}

bool CMaster::fail(const LastError& newError)
{
    masterError = newError;
    notify(MASTER_ERROR);
    return false;
}

void CMaster::aliveCheckTask()
{
    constexpr int INTERVAL_SECONDS = 5;
    io::printf("CMaster::AliveCheckTask\n");
    while (true) {
        taskDelay(INTERVAL_SECONDS * sysClkRateGet());
        for (int slot = 0; slot < SLOTS; ++slot)
            checkSlave(slot);
    }
}

void CMaster::checkSlave(int slot)
{
    Slave* const checked = slave(slot);
    if (checked == nullptr || checked->isPseudo)
        return;
    if (--checked->aliveCounter > 0) {
        const bool isLost = (checked->emergency & EMERGENCY_ADDRESS) != 0;
        const To to = isLost ? To{.mac = checked->mac} : To{.address = checked->address};
        if (!send(Y2Y_REQUEST, Y2Y_SHORT_ALIVE, to, static_cast<u8>(isLost)))
            logMsg("CMaster::AliveCheckTask(): SendAliveRequest failed.\n");
        return urge(slot);
    }
    if (checked->isPreparing)
        fail(START_FAILED);
    if ((checked->about.commonStatus & SLAVE_INSTALLS) != 0 || checked->hasTask) {
        breakCopy(*checked);
        finishCopy(slot);
        endInstallation(slot, SLAVE_FAILED);
    }
    deleteSlave(slot);
}

// Nobody waits for ever when a word is lost.
void CMaster::urge(int slot)
{
    constexpr int UNTIL_PREPARED = 2, UNTIL_LOGIC = 5;  // rounds
    Slave& urged = *slave(slot);
    if (isFinishing(urged))
        RequestSlaveData(slot);
    if (urged.aliveCounter != ALIVE_ROUNDS - 1)  // it hasn't answered the last time
        return;
    ++urged.rounds;
    if (urged.hasTask && urged.isTaskStopped && urged.rounds > ROUNDS_A_MINUTE)
        urged.ftp.Break();
    // Devices do one thing after the other. This one has answered a later request, so it won't tell any more that it has
    // got ready.
    if (urged.isPreparing && urged.rounds >= UNTIL_PREPARED) {
        fail(START_FAILED);
        AbortInstallation(slot);
    }
    // A panel waits half a minute for the word to go on, until its own touch screen is up. Its operator has agreed before
    // the restart, so it gets the word also when he doesn't give it here. This board's menu gives it itself, since it has
    // to leave the hardware alone first.
    if (urged.updatesLogic && !urged.isLocal && urged.rounds == UNTIL_LOGIC)
        request(slot, Y2Y_CONTINUE);
}

void CMaster::storageCheckTask()
{
    while (true) {
        semTake(BulkPluggedSema, WAIT_FOREVER);
        source = BulkPlugged != 0 ? "/bd" : "";
        scanSource();
        io::printf("USBCheckTask: device %s\n", source.empty() ? "removed" : "installed");
        notify(MASTER_MASS_STORAGE);
    }
}

// --- for the shell -----------------------------------------------------------------------------------------------

void CMaster::ShowDB() const
{
    for (int slot = 0; slot < SLOTS; ++slot) {
        if (slave(slot) == nullptr) {
            io::printf("entry %02d not valid\n", slot);
            continue;
        }
        io::printf("entry %02d:\n", slot);
        ShowDBEntry(slot);
    }
}

void CMaster::ShowDBEntry(int slot) const
{
    if (slot < 0 || slot >= SLOTS) {
        io::printf("CMaster::ShowDBEntry: invalid id %d\n", slot);
        return;
    }
    const Slave& shown = slaves[static_cast<std::size_t>(slot)];
    const Y2YAliveRecord& about = shown.about;
    const Mac& mac = shown.mac;
    io::printf("  valid       : %d\n  localSlave  : %d\n  deviceGroup : %02x\n  deviceType  : %02x\n"
               "  rackType    : %02x\n  name        : %.20s\n",
               shown.isValid, shown.isLocal, about.deviceGroup + 0u, about.deviceType + 0u, about.rackType + 0u,
               about.deviceName);
    io::printf("  macAddr     : %02x:%02x:%02x:%02x:%02x:%02x\n  ipAddr      : %s\n  netmask     : %08x\n"
               "  status      : %04x\n  emergency   : %08x\n  partition   : %d\n",
               mac[0], mac[1], mac[2], mac[3], mac[4], mac[5], dotted(shown.address).c_str(), about.netmask + 0u,
               about.commonStatus + 0u, shown.emergency, about.currentPartition + 0);
    for (int i = 0; i < 2; ++i)
        io::printf("  status%d     : %04x\n  version%d    : %d\n  patch%d      : %d\n", i + 1,
                   about.partition[i].status + 0u, i + 1, about.partition[i].version + 0, i + 1,
                   about.partition[i].patch);
    io::printf("  appID       : %04d\n  y2yVersion  : %04d\n", about.applicationId + 0, about.protocolVersion + 0);
    io::printf("  bootromVersion : %04d, %04d\n  kernelVersion  : %04d, %04d\n  modulesVersion : %04d, %04d\n",
               about.bootRom.version + 0, about.bootRom.patch + 0, about.kernel.version + 0, about.kernel.patch + 0,
               about.modules.version + 0, about.modules.patch + 0);
    io::printf("  lastErr     : %08x\n  lastErrMsg  : %s\n", shown.error.code, shown.error.detail.c_str());
}

static void showDB(int slot)
{
    if (const CMaster* const master = CMaster::existing())
        master->ShowDBEntry(slot);
}
SHELL_COMMAND(showDB);

static void ShowDB()
{
    if (const CMaster* const master = CMaster::existing())
        master->ShowDB();
}
SHELL_COMMAND(ShowDB);
