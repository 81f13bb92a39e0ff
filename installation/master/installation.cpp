// Installs software on a device from the stick:
//
//   sw4420.012/            a release
//     sw4410.003/          the component for the devices with this application id
//       filelist.dat       what belongs to it
//
// The device prepares one of its partitions, the master copies the component there, and the device finishes. To prepare
// a partition is to empty it, so whatever can be refused is asked before.

#include "installation/master/master.h"
#include "installation/transport/listing.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/printed.h"
#include "platform/kernel/shell.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <memory>

bool installViaFtp = true;
SHELL_VARIABLE(installViaFtp);
static int y2yUSBFileCheck = 1;
SHELL_VARIABLE(y2yUSBFileCheck);

static std::string hostOf(int slot) { return printed("slave%02d", slot); }

static constexpr const char* FINISHING = "finish installation ...";

// --- what is on the stick ------------------------------------------------------------------------------------------

// The numbers of all entries of a directory that have this form to their end: a copy beside its original has not.
static std::vector<u16> numbersIn(const std::string& directory, const char* form)
{
    std::vector<u16> numbers;
    for (const std::string& name : io::namesIn(directory)) {
        unsigned number = 0;
        int end = 0;
        if (std::sscanf(name.c_str(), form, &number, &end) == 1 && std::cmp_equal(end, name.size()))
            numbers.push_back(static_cast<u16>(number));
    }
    return numbers;
}

void CMaster::scanSource()
{
    constexpr std::size_t MOST_IDS = 32, MOST_VERSIONS = 16;
    applicationIds.clear();
    versions.clear();
    if (source.empty())
        return;
    versions = numbersIn(source, "sw4420.%3u%n");
    for (const int version : versions)
        for (const u16 id : numbersIn(printed("%s/sw4420.%03d", source.c_str(), version), "sw%4u.%*u%n"))
            if (id != 0 && applicationIds.size() < MOST_IDS && std::ranges::count(applicationIds, id) == 0)
                applicationIds.push_back(id);
    versions.resize(std::min(versions.size(), MOST_VERSIONS));
}

// A package whose files aren't those of its list was damaged or is incomplete.
static Fault checkPackage(const std::string& package)
{
    if (sysFileExists(package.c_str()) != 0) {
        io::printf("(CMaster::CheckInstallationSource) ERROR: %s not existing\n", package.c_str());
        return error(ERR_MASTER_INSTALLATION, "installation source error");
    }
    if (y2yUSBFileCheck == 0) {
        logMsg("CMaster: files of %s not checked\n", package.c_str());
        return {};
    }
    const TreeListing listing("/rdMstDirList", 100000, "srclist.dat");
    if (!listing.isOnDisk() || !listing.write(package.c_str())) {
        io::printf("(CMaster::CheckInstallationSource) WARNING: creating %s failed.\n", listing.path());
        return error(ERR_MASTER_INSTALLATION, "checksum error (USB files)");
    }
    if (sameFiles(listing.path(), (package + "/filelist.dat").c_str(), "CMaster::CheckInstallationSource")) {
        io::printf("(CMaster: Checksum OK (USB files).\n");
        return {};
    }
    return error(ERR_MASTER_INSTALLATION, "checksum error (USB files)");
}

// --- the beginning -------------------------------------------------------------------------------------------------

bool CMaster::StartInstallation(int slot, u16 version, u8 partition)
{
    Slave* const to = slave(slot);
    if (to == nullptr)
        return false;
    if (std::exchange(to->updatesLogic, false))
        return request(slot, Y2Y_CONTINUE);
    if (source.empty())
        return false;
    if (to->isPreparing || to->hasTask || isFinishing(*to))
        return fail(error(ERR_MASTER_INSTALLATION, "already in installation state"));
    if (const Fault fault = choosePackage(slot, version, partition))
        return fail(*fault);
    if (!installViaFtp)
        return prepareInstallation(slot);
    if (!startTask(slot, [](CMaster* me, int number) { me->checkTask(number); }))
        return fail(START_FAILED);
    tellStatus(slot);
    return true;
}

// The newest release is the one that is meant by 0.
Fault CMaster::choosePackage(int slot, u16 version, u8 partition)
{
    Slave& to = *slave(slot);
    const int id = to.about.applicationId;
    if (id == 0) {
        io::printf("CMaster::StartInstallation: invalid application ID (%d) failed\n", id);
        return error(ERR_MASTER_APPLICATION_ID, "slave: %.20s, appID: %d", to.about.deviceName, id);
    }
    if (version == 0 && !versions.empty())
        version = *std::ranges::max_element(versions);
    const std::string release = printed("%s/sw4420.%03d", source.c_str(), version);
    int component = 0, patch = 0;
    if (sysDSVersionFind(release.c_str(), id, &component) != OK) {
        io::printf("CMaster::StartInstallation: sysDSVersionFind(%s,%d) failed\n", release.c_str(), id);
        return error(ERR_MASTER_NO_COMPONENT, "path: %s, appID: %d", release.c_str(), id);
    }
    const std::string package = printed("%s/sw%04d.%03d", release.c_str(), id, component);
    sysVersionGet((package + "/patch.ver").c_str(), nullptr, nullptr, nullptr, &patch);
    if (Fault fault = checkPackage(package))
        return fault;
    if (slave(slot) == nullptr)  // it has gone meanwhile
        return START_FAILED;
    to.package = package;
    to.version = version;
    to.patch = static_cast<u8>(patch);
    to.wantedPartition = partition;
    return {};
}

// A device that is slow to answer, or another copy, may hold this up for long. So it has a task of its own.
void CMaster::checkTask(int slot)
{
    Slave& to = *slave(slot);
    const Fault fault = checkDevice(slot);
    const bool isAborted = to.isAborted, isWanted = !to.isTaskStopped;  // a device that has gone is neither
    endTask(to);
    if (isWanted && !fault)
        prepareInstallation(slot);
    else if (!isAborted)
        fail(isWanted ? *fault : START_FAILED);
    tellStatus(slot);
}

// Would the device let the copy in, and does it have the room?
Fault CMaster::checkDevice(int slot)
{
    Slave& to = *slave(slot);
    const int other = to.about.currentPartition == PARTITION_1 ? PARTITION_2 : PARTITION_1;
    const char* const directory = CIMPartitionNames[isApplication(to.wantedPartition) ? to.wantedPartition : other];
    const std::string address = dotted(to.address), password = board::settings().text("password");
    const auto refused = [](const std::string& reason) {
        return error(ERR_MASTER_INSTALLATION, "%s\nNothing was changed there.", reason.c_str());
    };
    if (!to.ftp.Connect(address.c_str(), "target", password.c_str())) {
        const bool isPassword = to.ftp.isLoginRefused();
        to.ftp.Break();
        return refused(printed("FTP Connection (%s, %s) failed%s", hostOf(slot).c_str(), address.c_str(),
                               isPassword ? "\nThe device has another password." : ""));
    }
    u64 size = 0;
    const bool hasRoom =
        sysFileListSizeGet((to.package + "/filelist.dat").c_str(), &size) != OK || to.ftp.HasRoom(directory, size);
    to.ftp.Close();
    return hasRoom ? Fault{} : refused(printed("%s is too small for this software.", directory));
}

bool CMaster::prepareInstallation(int slot)
{
    Slave* const to = slave(slot);
    if (to == nullptr)  // it has gone meanwhile
        return fail(START_FAILED);
    to->rounds = 0;
    to->isPreparing = true;
    if (request(slot, Y2Y_PREPARE_INSTALLATION, u32(to->wantedPartition), u16(to->version), u8(to->patch)))
        return true;
    to->isPreparing = false;
    return fail(START_FAILED);
}

// --- the copy ------------------------------------------------------------------------------------------------------

bool CMaster::startCopy(int slot, const std::string& destination)
{
    Slave& to = *slave(slot);
    const std::string host = hostOf(slot);
    hostAdd(host.c_str(), dotted(to.address).c_str());
    to.partition = destination == CIMPartitionNames[PARTITION_2] ? PARTITION_2 : PARTITION_1;
    to.isViaFtp = installViaFtp;
    to.destination = to.isViaFtp ? destination : printed("%s/Slave%02d", destination.c_str(), slot);
    // Few devices are open to NFS, and by now the partition is empty. So the copy goes by FTP then.
    if (!to.isViaFtp && nfs2Mount(host.c_str(), destination.c_str(), to.destination.c_str()) != OK) {
        logMsg("CMaster::StartInstallation: nfs2Mount (%s, %s) failed\n", host.c_str(), destination.c_str());
        to.isViaFtp = true;
        to.destination = destination;
    }
    return startTask(slot, [](CMaster* me, int number) { me->copyTask(number); });
}

bool CMaster::startTask(int slot, void (*entry)(CMaster*, int))
{
    Slave& to = *slave(slot);
    const std::string task = printed("tY2YXcopy%02d", slot);
    semTake(to.taskEnded, NO_WAIT);
    to.isTaskStopped = to.isAborted = false;
    to.hasTask = true;
    if (taskSpawn(task.c_str(), 203, 0, 10000, entry, this, slot) != ERROR)
        return true;
    to.hasTask = false;
    io::printf("(CMaster::StartInstallation) ERROR: taskSpawn '%s' failed.\n", task.c_str());
    return false;
}

void CMaster::endTask(Slave& of)
{
    of.hasTask = false;
    semGive(of.taskEnded);
}

void CMaster::copyTask(int slot)
{
    const Fault fault = copyPackage(slot);
    Slave& to = *slave(slot);
    if (to.isAborted)
        io::printf("installation terminated.\n");
    else if (fault)
        fail(*fault);
    if (!to.isTaskStopped || to.isAborted)  // else the device has gone
        sendMyself(fault ? Y2Y_COPY_FAILED : Y2Y_COPY_DONE, static_cast<u8>(slot));
    endTask(to);
}

Fault CMaster::copyPackage(int slot)
{
    constexpr int MAINFRAME_GROUP = 1;
    Slave& to = *slave(slot);
    if (to.package.empty() || to.destination.empty())
        return START_FAILED;
    const std::string address = dotted(to.address), password = board::settings().text("password");
    if (to.isViaFtp && !to.ftp.Connect(address.c_str(), "target", password.c_str())) {
        const std::string failure = printed("FTP Connection (%s, %s) failed", hostOf(slot).c_str(), address.c_str());
        logMsg("CMaster::StartInstallation: %s\n", failure.c_str());
        return error(ERR_MASTER_INSTALLATION, "%s", failure.c_str());
    }
    const bool isMainframe = (to.about.deviceGroup & 0xFF) == MAINFRAME_GROUP;
    const char* const log = isMainframe ? "/ramdisk/installMF.log" : "/ramdisk/installCP.log";
    io::remove(log);
    const io::Descriptor output(io::creat(log, O_WRONLY));
    io::taskStdSet(1, output);
    Fault fault = copyFiles(slot);
    io::taskStdSet(1, -1);
    if (to.isViaFtp)
        to.ftp.Close();
    return fault;
}

Fault CMaster::copyFiles(int slot)
{
    Slave& to = *slave(slot);
    const std::string package = to.package, destination = to.destination;
    const auto failed = [](const char* operation, const char* what) {
        io::printf("(CMaster::CopyFiles) ERROR: %s %s failed.\n", operation, what);
        return error(ERR_MASTER_INSTALLATION, "%s %s failed", operation, what);
    };
    const std::string file = printed("list%02d.dat", slot);
    const TreeListing listing(printed("/rdDirList%02d", slot), 100000, file, "/flash/" + file);
    if (!listing.isOnDisk())
        io::printf("CMaster::CopyFiles: Warning: sysRAMDiskCreate(/rdDirList) failed\n");
    if (!listing.write(package.c_str()))
        return failed("creating", listing.path());
    u64 total = 0, copied = 0;
    const std::unique_ptr<SysFileList, void (*)(SysFileList*)> list(
        sysFileListSizeGet(listing.path(), &total) == OK ? sysFileListInfoPrepare(listing.path()) : nullptr,
        sysFileListInfoEnd);
    if (!list) {
        io::printf("(CMaster::CopyFiles) ERROR: sysFileListInfoPrepare(%s) failed.\n", listing.path());
        return error(ERR_MASTER_INSTALLATION, "generating fileinfo failed");
    }

    std::string from = package, target = destination;
    for (SysFileEntry entry; !to.isTaskStopped && sysFileListInfoNext(list.get(), &entry) == OK;) {
        if (entry.isDirectory) {
            char relative[256];
            if (sysBaseDirEtch(entry.name, package.c_str(), relative, sizeof relative) != OK)
                return failed("mkdir", entry.name);
            const bool isTop = std::string_view(relative) == ".";
            from = entry.name;
            target = isTop ? destination : destination + '/' + relative;
            if (!isTop && (!io::pathOk(relative) || !makeDirectory(to, target)))
                return failed("mkdir", target.c_str());
            continue;
        }
        copied += entry.size;
        const int percent = total == 0 ? 99 : static_cast<int>(std::min<u64>(copied * 100 / total, 99));
        setProgress(slot, percent, printed("installing %s ...", entry.name));
        if (!io::nameOk(entry.name) || !copyFile(to, from + '/' + entry.name, target + '/' + entry.name))
            return failed("copiing", entry.name);
    }
    return {};
}

bool CMaster::makeDirectory(Slave& to, const std::string& directory) const
{
    io::printf("%smkdir ( %s )\n", to.isViaFtp ? "ftp::" : "", directory.c_str());
    return to.isViaFtp ? to.ftp.MkDir(directory.c_str()) : io::mkdir(directory.c_str()) == OK;
}

bool CMaster::copyFile(Slave& to, const std::string& from, const std::string& target) const
{
    io::printf("%s ( %s, %s )\n", to.isViaFtp ? "ftp::put" : "copy", from.c_str(), target.c_str());
    if (to.isViaFtp)
        return to.ftp.PutWithRetries(from.c_str(), target.c_str());
    return copy(from.c_str(), target.c_str()) == OK || copy(from.c_str(), target.c_str()) == OK;
}

// --- the end -------------------------------------------------------------------------------------------------------

// Of a device that has gone.
void CMaster::breakCopy(Slave& to)
{
    if (!to.hasTask)
        return;
    to.isTaskStopped = true;
    to.ftp.Break();
    semTake(to.taskEnded, WAIT_FOREVER);
}

bool CMaster::isFinishing(const Slave& device) { return device.progressText == FINISHING; }

void CMaster::finishCopy(int slot)
{
    Slave& to = *slave(slot);
    setProgress(slot, 99, FINISHING);
    if (!to.isViaFtp && !to.destination.empty())
        nfsUnmount(to.destination.c_str());
    to.package.clear();
    to.destination.clear();
    to.isPreparing = false;
    to.rounds = 0;
    hostDelete(hostOf(slot).c_str(), dotted(to.address).c_str());
}

bool CMaster::finishInstallation(int slot, ECCIMMasterInstResult result)
{
    if (slave(slot) == nullptr)
        return false;
    finishCopy(slot);
    slave(slot)->copyResult = result;
    return request(slot, Y2Y_FINISH_INSTALLATION, u8{result});
}

// Each end says only once that it is done, and either word may be lost. A device that still installs after a minute is
// told to abort: it ignores that while it exchanges its boot files, and otherwise it has waited in vain. It would take a
// second "copied" as a new end, and check the copy again with its own settings in it.
void CMaster::seekEnd(int slot, const Y2YAliveRecord& now)
{
    Slave& from = *slave(slot);
    const u16 status = now.partition[from.partition - PARTITION_1].status;
    const bool isInstalled = from.copyResult == MASTER_COPY_DONE && (status & PARTITION_INSTALLED) != 0;
    if ((now.commonStatus & SLAVE_INSTALLS) == 0)
        takeEnd(slot, isInstalled ? SLAVE_INSTALLED : SLAVE_FAILED);
    else if (from.rounds > ROUNDS_A_MINUTE)
        request(slot, Y2Y_FINISH_INSTALLATION, u8{MASTER_ABORTED});
}

// A device that fails tells the reason as an error. After a whole copy there is none when a word was lost.
void CMaster::takeEnd(int slot, u8 result)
{
    Slave& from = *slave(slot);
    if (result == SLAVE_FAILED && isFinishing(from) && from.copyResult == MASTER_COPY_DONE) {
        from.error = {ERR_INSTALLATION, LastError{ERR_INSTALLATION}.text()};
        from.events |= SLAVE_ERROR;
    }
    endInstallation(slot, result);
}

void CMaster::endInstallation(int slot, u8 result)
{
    setProgress(slot, -1);
    taskDelay(sysClkRateGet() / 2);
    Slave* const to = slave(slot);
    if (to == nullptr || (std::exchange(to->isAborted, false) && result == SLAVE_FAILED))
        return;
    // A failure was told as the device's error. An abort may have come too late.
    if (result == SLAVE_LOGIC_FOLLOWS || result == SLAVE_DOUBTFUL_LOGIC_FOLLOWS)
        to->progress = result == SLAVE_LOGIC_FOLLOWS ? -2 : -3;
    if (result != SLAVE_FAILED && result <= SLAVE_DOUBTFUL_LOGIC_FOLLOWS) {
        to->events |= SLAVE_INSTALLATION_FINISHED;
        RequestSlaveData(slot);  // it has other versions now
    }
    notifySlot(slot);
}

// A copy goes on to the end of the present file. The operator doesn't wait for that.
bool CMaster::AbortInstallation(int slot)
{
    Slave* const to = slave(slot);
    if (to == nullptr)
        return false;
    // It may have ended while the operator was asked whether he means it.
    if (!to->hasTask && !to->isPreparing && !isFinishing(*to) && (to->about.commonStatus & SLAVE_INSTALLS) == 0)
        return true;
    if (!std::exchange(to->isAborted, true))
        to->rounds = 0;
    if (to->hasTask)
        to->isTaskStopped = true;
    else
        finishInstallation(slot, MASTER_ABORTED);
    return true;
}
