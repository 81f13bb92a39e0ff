#include "installation/slave/environment.h"

#include "installation/transport/datagram.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"

static constexpr const char* SAVED = "/rdEnviron";
static constexpr const char* NEWEST = "/ramdisk";
static constexpr const char* ADDRESS_FILES[] = {"mymf.txt", "mysp.txt"};  // of a panel

enum Source { STAYS, GOES };

static bool isPanel() { return (sysDeviceGroupGet() & 0xFF) == 2; }
static std::string environmentFile() { return isPanel() ? "envir_cp.ini" : "environ.ini"; }

static void carry(const std::string& from, const std::string& to, const std::string& name, Source what = STAYS)
{
    const std::string source = from + '/' + name;
    if (sysFileExists(source.c_str()) != 0)
        return;
    if (copy(source.c_str(), (to + '/' + name).c_str()) != OK)
        logMsg("CSlave: copying %s to %s failed.\n", source.c_str(), to.c_str());
    else if (what == GOES)
        io::remove(source.c_str());
}

SavedEnvironment::SavedEnvironment(int running, int target, int runningVersion, int newVersion)
{
    constexpr u32 SIZE = 2 << 20;
    if (!isApplication(running) || !isApplication(target) || sysRAMDiskCreate(SAVED, SIZE, 0) != OK)
        return;
    isSaved = true;
    emptied = running == target ? running : -1;
    const bool isOlder = newVersion < runningVersion;
    if (isOlder && running == target) {
        io::remove((NEWEST + ('/' + environmentFile())).c_str());
        return;
    }
    if (isPanel())
        for (const char* const file : ADDRESS_FILES)
            carry(CIMPartitionNames[running], SAVED, file);
    moveEnvironmentTo(running);
    if (!isOlder)
        carry(CIMPartitionNames[running], SAVED, environmentFile());
}

SavedEnvironment::~SavedEnvironment()
{
    if (emptied >= 0)
        restoreTo(emptied);
    if (isSaved)
        sysRAMDiskDelete(SAVED);
}

void SavedEnvironment::restoreTo(int target) const
{
    if (!isSaved)
        return;
    for (const char* const file : ADDRESS_FILES)
        carry(SAVED, CIMPartitionNames[target], file);
    carry(SAVED, CIMPartitionNames[target], environmentFile());
}

void moveEnvironmentTo(int partition) { carry(NEWEST, CIMPartitionNames[partition], environmentFile(), GOES); }
