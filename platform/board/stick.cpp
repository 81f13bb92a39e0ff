// The USB stick: a folder of the machine that comes and goes as the volume /bd. Sticks are pulled while somebody
// writes, so each one is put in order before the board tells that it is there.
#include "platform/board/kept.h"
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/io/device.h"
#include "platform/io/file_set.h"
#include "platform/io/host_files.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"

int BulkPlugged = 0;
SEM_ID BulkPluggedSema = nullptr;

namespace {

constexpr const char* STICK = "/bd";

std::string folder;         // of the stick that is plugged, or empty
SEM_ID inserted = nullptr;  // given when another one is plugged, or pulled

void pull()
{
    if (folder.empty())
        return;
    io::volumeRemove(STICK);
    folder.clear();
    BulkPlugged = 0;
}

void insert(const std::string& newFolder)
{
    pull();
    if (io::hostFolderFault(newFolder).empty() && io::volumeAdd(STICK, {.folder = newFolder, .slow = true}) == OK)
        folder = newFolder;
    board::answer(folder, board::kept().stick, sizeof board::kept().stick);
}

void settle()
{
    const std::string settled = folder;
    if (!settled.empty())
        io::settleDrafts(STICK);
    BulkPlugged = !settled.empty() && folder == settled;
}

void settleInserted()
{
    while (true) {
        semTake(inserted, WAIT_FOREVER);
        settle();
        semGive(BulkPluggedSema);
    }
}

}  // namespace

void board::stickStart()
{
    constexpr int PRIORITY = 150, STACK = 20000;
    const std::string plugged = kept().stick;
    const std::string wanted = plugged.empty() ? settings().text("usb") : plugged;
    insert(wanted);
    if (const std::string fault = io::hostFolderFault(wanted); !wanted.empty() && !fault.empty())
        printErr("there is no USB stick: %s is no folder to work in: %s\n", wanted.c_str(), fault.c_str());
    settle();
    BulkPluggedSema = semBCreate(SEM_Q_FIFO, BulkPlugged ? SEM_FULL : SEM_EMPTY);
    inserted = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    taskSpawn("tStick", PRIORITY, 0, STACK, settleInserted);
}

void board::stick(const std::string& hostDirectory)
{
    kernel::interrupt([=] {
        insert(hostDirectory);
        semGive(inserted);
    });
}

void sysUSBIgnoreWriteProtection(int) {}
