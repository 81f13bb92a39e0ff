// Flash partitions, the versions in them, and the exchange of boot files. What is known of a partition stands in the
// settings, since its files must equal the package they came from.
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/io/file_set.h"
#include "platform/io/listing.h"

#include <strings.h>

using board::settings;

namespace {

// Turns directory names into flash partitions and keeps their status and version in the settings,
// under keys such as "flash1.status". The calls for these go through partition() and fail when it
// returns an empty name. The rest compares version records, copies boot files to /flash0 and keeps
// a copy of that volume on a RAM disk, which has to be saved before it can be restored.
constexpr const char* SYSTEM = "/flash0";
constexpr const char* SAVED = "/rdSystem";
constexpr u16 INSTALLED = 0x2, COMPLETE = 0x100;

// Set by partitionsStart alone. sysPartitionActivate changes just the setting, so the choice
// counts from the next start.
std::string running = "/flash1";  // the partition of this start

// "flash1" for /flash1 and, when that is running, for /flash; "" for what is no partition.
std::string partition(const char* directory)
{
    std::string name = directory ? directory : "";
    if (name == "/flash")
        name = running;
    return name == "/flash0" || name == "/flash1" || name == "/flash2" ? name.substr(1) : "";
}

// --- trees of files ---

// Removes what the other tree does not have.
void prune(const std::string& tree, const std::string& other)
{
    for (const std::string& name : io::namesIn(tree)) {
        const std::string path = tree + '/' + name, same = other + '/' + name;
        // A file where the other tree has a directory, or the reverse, goes as well, so that a
        // later copy finds the place free.
        if (sysFileExists(same.c_str()) != 0 || io::isDirectory(path) != io::isDirectory(same))
            io::removeTree(path);
        else if (io::isDirectory(path))
            prune(path, same);
    }
}

// Does the version record of a part differ from the installed one?
int isNew(const std::string& directory, const char* record)
{
    std::array<int, 4> there{}, installed{};
    const auto read = [&](const std::string& from, std::array<int, 4>& numbers) {
        return sysVersionGet((from + record).c_str(), &numbers[0], &numbers[1], &numbers[2], &numbers[3]) == OK;
    };
    // Any difference counts, an older version too. Without a readable record in the directory
    // nothing is new; without an installed one, everything is.
    return read(directory, there) && (!read(SYSTEM, installed) || there != installed);
}

}  // namespace

bool board::hasOwnSoftware() { return !settings().has(partition("/flash") + ".status"); }

void board::partitionsStart(const std::string& folder)
{
    running = '/' + partition(settings().text("partition").c_str());
    // An empty or unknown setting leaves just the slash.
    if (running == "/")
        running = "/flash1";
    for (const char* volume : {"/flash0", "/flash1", "/flash2", "/flash3", "/ramdisk", "/appdisk"})
        volumeStart(folder, volume);
    // Ignores the lowest bit: rack types 0x10 and 0x11 have the disk.
    if ((sysRackTypeGet() & ~1) == 0x10)
        volumeStart(folder, "/hd0");
    aliasStart("/flash", running);
    aliasStart("/firmware", "/flash/firmware");
    aliasStart("/usb", "/bd");
}

// The caller gives no size; its buffer needs 8 bytes, for "/flash1" and the terminating zero.
int sysCurrentPartitionGet(char* directory) { return board::answer(running, directory, running.size() + 1); }

int sysPartitionActivate(const char* directory)
{
    const std::string name = partition(directory);
    return name.empty() ? ERROR : settings().store("partition", '/' + name);
}

int sysPartitionStatusGet(const char* directory, u16* status)
{
    const std::string name = partition(directory);
    if (name.empty() || !status)
        return ERROR;
    // COMPLETE is derived here and taken out again before storing, so it can't outlive INSTALLED:
    // a stored 0x2 reads as 0x102.
    const auto written = u16(settings().number(name + ".status"));
    *status = written & INSTALLED ? written | COMPLETE : written;
    return OK;
}

int sysPartitionStatusSet(const char* directory, u16 status)
{
    const std::string name = partition(directory);
    return name.empty() ? ERROR : settings().store(name + ".status", status & ~COMPLETE);
}

int sysMinVersionToInstall() { return int(settings().number("minimum")); }

int sysApplicationVersionGet(const char* directory, u16* version, u8* patch)
{
    const std::string name = partition(directory);
    if (name.empty() || !version || !patch)
        return ERROR;
    auto numbers = settings().numbers(name + ".version");
    // A version never stored, or stored without its patch, reads as 0 in the missing places.
    numbers.resize(2);
    *version = u16(numbers[0]);
    *patch = u8(numbers[1]);
    return OK;
}

int sysApplicationVersionSet(const char* directory, u16 version, u8 patch)
{
    const std::string name = partition(directory);
    if (name.empty())
        return ERROR;
    return settings().store(name + ".version", std::to_string(version) + ' ' + std::to_string(patch));
}

int sysVersionGet(const char* file, int* number, int* version, int* build, int* patch)
{
    const std::unique_ptr<FILE, io::Closer> stream(file ? io::fopen(file, "r") : nullptr);
    int values[4];
    char line[128];
    if (!stream || !std::fgets(line, sizeof line, stream.get()) ||
        std::sscanf(line, "%d %d %d %d", values, values + 1, values + 2, values + 3) != 4)
        return ERROR;
    int next = 0;
    // Reached only when all four numbers were read, so a failure leaves the answers untouched. The
    // index also moves past a null pointer, so that the later numbers keep their places.
    for (int* const answer : {number, version, build, patch}) {
        if (answer)
            *answer = values[next];
        next++;
    }
    return OK;
}

int sysBootfilesUpdateCheck(const char* directory, int, int* bootrom, int* kernel, int* modules)
{
    if (!directory)
        return ERROR;
    *bootrom = isNew(directory, "/bootrom.ver");
    *kernel = isNew(directory, "/kernel.ver");
    *modules = isNew(directory, "/modules/modules.ver");
    return OK;
}

int sysBootromInstall(const char* directory) { return directory ? io::copyTree(directory, SYSTEM, "bootrom.") : ERROR; }

int sysKernelInstall(const char* directory) { return directory ? io::copyTree(directory, SYSTEM, "kernel.") : ERROR; }

int sysModulesInstall(const char* directory)
{
    return directory ? io::copyTree(std::string(directory) + "/modules", std::string(SYSTEM) + "/modules") : ERROR;
}

int saveSystemFilesToRamdisk()
{
    // An earlier copy goes first, so that its files can't mix with the new ones. There may be
    // none, hence the ignored result.
    sysRAMDiskDelete(SAVED);
    if (sysRAMDiskCreate(SAVED, 0, 0) == OK && io::copyTree(SYSTEM, SAVED) == OK)
        return OK;
    // A partial copy must not stay: restoring only checks that the directory exists.
    sysRAMDiskDelete(SAVED);
    return ERROR;
}

int restoreSystemFilesFromRamdisk()
{
    // Without this test, prune would find no counterpart for anything and empty /flash0.
    if (!io::isDirectory(SAVED))
        return ERROR;
    prune(SYSTEM, SAVED);  // makes room: the partition may be full of what didn't fit
    return io::copyTree(SAVED, SYSTEM);
}

int destroySystemFilesRamdisk() { return sysRAMDiskDelete(SAVED); }
