// Switches the board on: lays its folder out, and gives every part its first state.
//
// Nothing of an earlier start in the same process is left but what a board keeps: settings, kept memory and volumes.
#include "platform/board/kept.h"
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/io/device.h"
#include "platform/io/file_set.h"
#include "platform/io/host_files.h"
#include "platform/kernel/host.h"
#include "platform/net/lan.h"

#include <cstring>
#include <stdexcept>

using board::settings;

namespace {

std::string boardFolder;
std::vector<std::string> volumes, ramDisks;

std::string folderOf(const std::string& volume) { return boardFolder + volume; }

void removeRamDisks()
{
    while (!ramDisks.empty())
        sysRAMDiskDelete(std::string(ramDisks.back()).c_str());
}

// The switch boards of some panels are dead without their logic, so the board's own software has a file for each kind
// of them, and what is missing of it comes with each start.
void layOutFirmware()
{
    if (!board::hasOwnSoftware())
        return;
    io::mkdir("/flash/firmware");
    for (const int number : {820, 830, 920, 930, 940, 952}) {
        char path[40];
        std::snprintf(path, sizeof path, "/flash/firmware/sw%04d.001", number);
        struct stat found {};
        if ((io::stat(path, &found) != OK || found.st_size == 0) &&
            io::writeWhole(path, "logic " + std::to_string(number) + '\n') != OK)
            printErr("%s can't be written: %s\n", path, std::strerror(errno));
    }
}

}  // namespace

void board::aliasStart(const char* name, const std::string& path)
{
    io::volumeAlias(name, path.c_str());
    volumes.push_back(name);
}

void board::volumeStart(const std::string& folder, const char* name)
{
    if (io::volumeAdd(name, {.folder = folder + name}) != OK)
        throw std::runtime_error("can't make " + folder + name + ": " + std::strerror(errno));
    io::settleDrafts(name);
    volumes.push_back(name);
}

void board::start(const std::string& folder, const std::vector<std::string>& lines)
{
    removeRamDisks();
    for (const std::string& volume : volumes)
        io::volumeRemove(volume.c_str());
    volumes.clear();

    if (io::hostMakeFolder(folder) != OK)
        throw std::runtime_error("can't make the board's folder " + folder + ": " + std::strerror(errno));
    boardFolder = io::hostWhole(folder);

    if (!keptLock(boardFolder))
        throw std::runtime_error("another board runs in " + boardFolder);
    for (const std::string& wrong : settings().open(boardFolder + "/board.ini"))
        printErr("%s; this line is left alone\n", wrong.c_str());
    for (const std::string& line : lines)
        settings().enter(line);
    keptOpen(boardFolder, sysDeviceTypeGet());

    identityStart();
    partitionsStart(boardFolder);
    layOutFirmware();
    addressesStart();
    dateStart();
    pointerStart();
    serialStart();
    stickStart();
    climateStart(boardFolder);
    logicStart();
    snmpStart();
    runningLightStart();
}

void board::set(const std::string& key, const std::string& value)
{
    settings().set(key, value);
    if (key == "address")
        kernel::interrupt([=] { net::boardAddressSet(value.c_str()); });
    if (key == "usb")
        stick(value);
}

int sysRAMDiskCreate(const char* name, u32 bytes, int)
{
    if (!name || *name != '/' || !io::nameOk(name + 1))
        return ERROR;
    if (sysFileExists(name) == 0)
        return OK;
    if (io::volumeAdd(name, {.folder = folderOf(name), .capacity = bytes, .kept = false}) != OK)
        return ERROR;
    ramDisks.push_back(name);
    return OK;
}

int sysRAMDiskDelete(const char* name)
{
    if (!name || !std::erase(ramDisks, name))
        return ERROR;
    const int result = io::volumeRemove(name);
    io::hostRemove(folderOf(name));
    return result;
}
