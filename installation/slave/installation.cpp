// Brings new software into one of the two application partitions, beside the one that runs:
//
//   prepared      the partition is empty and open to the master, which copies the package into it
//   finishing     the copy is whole, and its boot files are being exchanged
//   installed     the next start runs from it
//
// Only the very end changes what the device starts from. Whatever goes wrong before leaves it with its old software,
// and the partition is marked as failed. A request that is refused changes nothing: the partition is emptied last.
//
// The master copies by FTP, with the password that both devices have. NFS asks for no password, so a partition is open
// to it only when the device's settings allow that: whoever writes a package decides what the device runs.

#include "installation/slave/logic.h"
#include "installation/slave/slave.h"
#include "installation/transport/listing.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/net/transfer.h"

static constexpr const char* BOOT_TASK = "tY2YBootInst";

static bool allowsNfs() { return board::settings().number("install.nfs") != 0; }
static constexpr int otherThan(int partition) { return partition == PARTITION_1 ? PARTITION_2 : PARTITION_1; }

// --- the beginning -------------------------------------------------------------------------------------------------

Fault CSlave::prepareInstallation(const Y2YDatagram& request)
{
    Reader data(request.data());
    const u32 wanted = data.take<u32>();
    const int version = data.take<u16>();
    const u8 patch = data.take<u8>();
    if (isInstalling()) {
        logMsg("CSlave::PrepareInstallation: already in installation state.\n");
        return error(ERR_INSTALLATION, "already in installation state");
    }
    if (bootWork)  // it reads from one partition, and may make it the next to start
        return error(ERR_INSTALLATION, "'%s' already running.\n", BOOT_TASK);
    if (version < sysMinVersionToInstall()) {
        logMsg("CSlave::PrepareInstallation: newer version required.\n");
        return error(ERR_INSTALLATION, "hardware requires newer software version");
    }
    if (!allowsNfs() && board::settings().text("password").empty()) {
        logMsg("CSlave::PrepareInstallation: no password, so nobody can copy software.\n");
        return error(ERR_INSTALLATION, "no password set on this device");
    }
    const int running = runningPartition();
    const int target = isApplication(static_cast<int>(wanted)) ? static_cast<int>(wanted) : otherThan(running);
    u16 runningVersion = 0;
    u8 runningPatch = 0;
    if (running >= 0)
        sysApplicationVersionGet(CIMPartitionNames[running], &runningVersion, &runningPatch);

    installing = target;
    environment.emplace(running, target, runningVersion, version);
    if (Fault fault = emptyPartition(target, version, patch, request.sourceAddress)) {
        nfsUnexport(CIMPartitionNames[target]);
        failUnfinishedInstallations();
        environment.reset();
        installing = -1;
        return fault;
    }
    tell(Y2Y_PARTITION_STATUS);
    status |= SLAVE_INSTALLS;
    tell(Y2Y_COMMON_STATUS);
    const std::string directory = CIMPartitionNames[target];
    send(Y2Y_REPLY, Y2Y_PREPARE_INSTALLATION | Y2Y_ANSWERED, {.address = request.sourceAddress},
         std::span(reinterpret_cast<const u8*>(directory.c_str()), directory.size() + 1));
    return {};
}

void failUnfinishedInstallations()
{
    for (const int partition : {PARTITION_1, PARTITION_2}) {
        u16 found = 0;
        if (sysPartitionStatusGet(CIMPartitionNames[partition], &found) == OK &&
            (found & PARTITION_BEING_INSTALLED) != 0)
            sysPartitionStatusSet(CIMPartitionNames[partition], PARTITION_FAILED);
    }
}

static bool startFileServer()
{
    constexpr const char* TABLE = "/rdNfsHash";
    constexpr u32 TABLE_SIZE = 2 << 20;
    if (taskNameToId("tNfsd") == ERROR && nfsdInit(1, 1, 25, 0, 0, 0) != OK)
        return false;
    if (sysFileExists(TABLE) != 0 && sysRAMDiskCreate(TABLE, TABLE_SIZE, 0) == OK)
        nfsdHashTableParamsSet(TABLE);
    return true;
}

// The partition may have been made the next to start, by an installation before this one.
static void keepStartable(int emptied)
{
    const int other = otherThan(emptied);
    u16 found = 0;
    sysPartitionStatusGet(CIMPartitionNames[other], &found);
    if (other == runningPartition() || (found & PARTITION_INSTALLED) != 0)
        sysPartitionActivate(CIMPartitionNames[other]);
}

Fault CSlave::emptyPartition(int partition, int version, u8 patch, u32 master)
{
    const char* const directory = CIMPartitionNames[partition];
    if (allowsNfs() && !startFileServer()) {
        logMsg("CSlave::PrepareInstallation: starting nfs server failed.\n");
        return error(ERR_INSTALLATION, "starting nfs server failed");
    }
    if (allowsNfs() && nfsExport(directory, master) != OK) {
        logMsg("CSlave::PrepareInstallation: exporting filesystem failed.\n");
        return error(ERR_INSTALLATION, "exporting filesystem failed");
    }
    if (slaveDebug & 0x4)
        io::printf("CSlave::PrepareInstallation: preparing %s\n", directory);
    keepStartable(partition);
    // It says so before it is emptied, in case the power fails meanwhile.
    if (sysPartitionStatusSet(directory, PARTITION_BEING_INSTALLED) != OK ||
        sysApplicationVersionSet(directory, static_cast<u16>(version), patch) != OK)
        return error(ERR_INSTALLATION, "access to partition failed");
    io::printf("formating %s ... ", directory);
    if (dosFsVolFormat(directory, 5) != OK) {
        logMsg("CSlave::PrepareInstallation: ERROR formating failed.\n");
        io::printf("failed.\n");
        return error(ERR_INSTALLATION, "formating failed");
    }
    io::printf("done.\n");
    return {};
}

// --- the end -------------------------------------------------------------------------------------------------------

void CSlave::finishInstallation(const Y2YDatagram& request)
{
    if (!isInstalling()) {
        logMsg("CSlave::FinishInstallation: no installation running.\n");
        return;
    }
    if (isFinishing)  // the copy was taken, and the boot files are on their way
        return;
    isFinishing = true;
    requester = request.sourceAddress;
    SRAM->masterAddress = requester;
    const char* const directory = CIMPartitionNames[installing];
    if (nfsUnexport(directory) != OK && allowsNfs())
        logMsg("CSlave::FinishInstallation: unexporting filesystem failed.\n");

    const int result = Reader(request.data()).take<u8>();
    if (result == MASTER_COPY_DONE) {
        if (const Fault fault = takeCopy())
            endInstallation(SLAVE_FAILED, fault);
        return;  // else the boot files' report ends it
    }
    if (result < MASTER_COPY_DONE)
        chkdsk(directory, 2, 0xff00);
    endInstallation(SLAVE_FAILED);
}

static Fault checkFiles(const std::string& directory)
{
    const TreeListing listing("/rdSlvDirList", 100000, "srclist.dat", "/flash/srclist.dat");
    if (!listing.isOnDisk())
        io::printf("CSlave::FinishInstallationProlog: Warning: sysRAMDiskCreate(/rdSlvDirList) failed\n");
    if (!listing.write(directory.c_str())) {
        io::printf("(CSlave::FinishInstallationProlog) ERROR: creating %s failed.\n", listing.path());
        return error(ERR_INSTALLATION, "creating %s failed", listing.path());
    }
    if (!sameFiles(listing.path(), (directory + "/filelist.dat").c_str(), "CSlave::FinishInstallationProlog"))
        return error(ERR_INSTALLATION, "checksum error");
    io::printf("(CSlave::FinishInstallationProlog) Checksum OK.\n");
    return {};
}

static Fault checkBootFiles(int partition)
{
    const std::string boot = std::string(CIMPartitionNames[partition]) + "/boot/";
    for (const char* const file : {"bootline.dat", "script"})
        if (sysFileExists((boot + file).c_str()) != 0)
            return error(ERR_INVALID_BOOTFILES, "no %s", file);
    return {};
}

Fault CSlave::takeCopy()
{
    if (Fault fault = checkFiles(CIMPartitionNames[installing]))
        return fault;
    if (environment)
        environment->restoreTo(installing);
    if (Fault fault = checkBootFiles(installing)) {
        io::printf("CSlave::FinishInstallation: boot files not ok.\n");
        return fault;
    }
    return startBootWork({.partition = installing});
}

// Results above SLAVE_FAILED tell that an update of the logic follows.
void CSlave::endInstallation(ECCIMSlaveInstResult result, const Fault& fault)
{
    const int partition = std::exchange(installing, -1);
    Fault ended = fault;
    if (result != SLAVE_FAILED &&
        (sysPartitionStatusSet(CIMPartitionNames[partition], PARTITION_INSTALLED) != OK || activate(partition)))
        ended = error(ERR_INSTALLATION, "access to partition failed");  // the master waits for an error of this kind
    if (result == SLAVE_FAILED || ended)
        sysPartitionStatusSet(CIMPartitionNames[partition], PARTITION_FAILED);
    environment.reset();
    tell(Y2Y_PARTITION_STATUS);
    status &= ~SLAVE_INSTALLS;
    tell(Y2Y_COMMON_STATUS);
    isFinishing = false;
    if (ended)
        tellFault(ended, requester);
    else if (requester != 0)
        send(Y2Y_REPLY, Y2Y_FINISH_INSTALLATION | Y2Y_ANSWERED, {.address = requester}, u8{result});
}

Fault CSlave::activate(int partition)
{
    if (!isApplication(partition) || sysPartitionActivate(CIMPartitionNames[partition]) != OK)
        return error(ERR_PARTITION_STATUS, "activating partition %d failed", partition);
    if ((emergency & EMERGENCY_NO_SOFTWARE) != 0) {
        setEmergency(EMERGENCY_NO_SOFTWARE, false);
        tellEmergency();
    }
    resetCode |= 1;
    return {};
}

// --- boot files ----------------------------------------------------------------------------------------------------

Fault CSlave::activateOnRequest(const Y2YDatagram& request)
{
    Reader data(request.data());
    const int partition = data.take<u8>(), compare = data.take<u8>();
    if (isInstalling())
        return LastError{ERR_INSTALLING};
    u16 found = 0;
    if (!isApplication(partition) || sysPartitionStatusGet(CIMPartitionNames[partition], &found) != OK ||
        (found & PARTITION_INSTALLED) == 0)
        return error(ERR_PARTITION_STATUS, "no valid installation");
    if (Fault fault = checkBootFiles(partition))
        return fault;
    if (Fault fault = startBootWork({.partition = partition, .compare = compare, .movesEnvironment = true}))
        return fault;
    requester = request.sourceAddress;
    return {};
}

Fault CSlave::reinstallBootFiles(const Y2YDatagram& request)
{
    if (isInstalling())
        return LastError{ERR_INSTALLING};
    const int running = std::max<int>(runningPartition(), PARTITION_SYSTEM);
    if (Fault fault = checkBootFiles(running))
        return fault;
    if (Fault fault = startBootWork({.partition = running, .isForced = true}))
        return fault;
    requester = request.sourceAddress;
    return {};
}

Fault CSlave::startBootWork(const BootWork& work)
{
    if (bootWork) {
        io::printf("(CSlave::SpawnBootfileInstallion) ERROR: '%s' already running.\n", BOOT_TASK);
        return error(ERR_INSTALLATION, "'%s' already running.\n", BOOT_TASK);
    }
    bootWork = work;
    if (taskSpawn(
            BOOT_TASK, 198, 0, 10000, +[](CSlave* slave) { slave->bootFileTask(); }, this) != ERROR)
        return {};
    bootWork.reset();
    io::printf("(CSlave::SpawnBootfileInstallion) ERROR: taskSpawn '%s' failed.\n", BOOT_TASK);
    return error(ERR_INSTALLATION, "taskSpawn '%s' failed.\n", BOOT_TASK);
}

// Either all of them are exchanged, or the old ones are back.
static Fault exchangeBootFiles(const std::string& boot, int compare, bool areAllNew)
{
    int hasBootRom = 1, hasKernel = 1, hasModules = 1;
    if (!areAllNew && sysBootfilesUpdateCheck(boot.c_str(), compare, &hasBootRom, &hasKernel, &hasModules) != OK)
        return error(ERR_BOOTFILES, "checking boot files failed");
    struct Step {
        bool isNeeded;
        int (*install)(const char*);
        const char* name;
    };
    const Step steps[] = {
        {hasBootRom != 0, sysBootromInstall, "bootrom"},
        {hasBootRom != 0 || hasKernel != 0, sysKernelInstall, "kernel"},  // a boot ROM starts only its own kernel
        {hasModules != 0, sysModulesInstall, "modules"},
    };
    if (hasBootRom == 0 && hasKernel == 0 && hasModules == 0)
        return {};
    if (saveSystemFilesToRamdisk() != OK) {
        io::printf("CSlave::ExchangeBootfiles: saveSystemFilesToRamdisk() failed\n");
        return error(ERR_BOOTFILES, "saveSystemFilesToRamdisk() failed");
    }
    Fault fault;
    for (const Step& step : steps) {
        if (!step.isNeeded || step.install(boot.c_str()) == OK)
            continue;
        const bool isRestored = restoreSystemFilesFromRamdisk() == OK;
        fault = error(ERR_BOOTFILES, "installing %s failed%s", step.name, isRestored ? " (restored)" : "");
        break;
    }
    destroySystemFilesRamdisk();
    return fault;
}

static ECCIMSlaveInstResult resultWith(const LogicPlan& logic)
{
    if (logic.updates.empty())
        return SLAVE_INSTALLED;
    return logic.updates.back().type == DOUBTFUL ? SLAVE_DOUBTFUL_LOGIC_FOLLOWS : SLAVE_LOGIC_FOLLOWS;
}

void CSlave::bootFileTask()
{
    constexpr const char* LOG = "/ramdisk/bootTask.log";
    io::remove(LOG);
    const io::Descriptor output(io::creat(LOG, O_WRONLY));
    io::taskStdSet(1, output);

    const std::string directory = CIMPartitionNames[bootWork->partition], boot = directory + "/boot";
    io::attributesSet(boot.c_str(), "+R");
    bootWork->fault = exchangeBootFiles(boot, bootWork->compare, bootWork->isForced);
    const auto partition = static_cast<u8>(bootWork->partition);
    if (!bootWork->fault) {
        bootWork->result = resultWith(planLogic(directory, false));
        const int running = runningPartition();
        if (bootWork->movesEnvironment)
            moveEnvironmentTo(isApplication(running) ? running : otherThan(partition));
    }
    io::taskStdSet(1, -1);
    if (bootWork->fault)
        sendMyself(Y2Y_BOOTFILES_FAILED, partition);
    else
        sendMyself(Y2Y_BOOTFILES_DONE, partition, bootWork->result);
}

void CSlave::takeInternal(const Y2YDatagram& datagram)
{
    const bool isDone = datagram.command == Y2Y_BOOTFILES_DONE;
    if (!bootWork || (!isDone && datagram.command != Y2Y_BOOTFILES_FAILED)) {
        logMsg("CSlave::ProcessMessage: invalid internal message\n");
        return;
    }
    const BootWork work = *std::exchange(bootWork, std::nullopt);
    if (isInstalling())
        return endInstallation(isDone ? work.result : SLAVE_FAILED, work.fault);
    const Fault fault = isDone ? activate(work.partition) : work.fault;
    if (!fault)
        tell(Y2Y_PARTITION_STATUS);
    tellFault(fault, requester);
}
