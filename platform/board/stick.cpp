// The USB stick: a folder of the machine that comes and goes as the volume /bd.
#include "platform/board/kept.h"
#include "platform/board/outside.h"
#include "platform/board/parts.h"
#include "platform/board/settings.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"

#include <filesystem>

int BulkPlugged = 0;
SEM_ID BulkPluggedSema = nullptr;

namespace {

constexpr const char* STICK = "/bd";

void plug(const std::string& folder)
{
    if (BulkPlugged)
        io::volumeRemove(STICK);
    BulkPlugged = std::filesystem::is_directory(folder) && io::volumeAdd(STICK, {.folder = folder, .slow = true}) == OK;
    board::answer(BulkPlugged ? folder : "", board::kept().stick, sizeof board::kept().stick);
}

}  // namespace

void board::stickStart()
{
    const std::string plugged = kept().stick;
    plug(plugged.empty() ? settings().text("usb") : plugged);
    BulkPluggedSema = semBCreate(SEM_Q_FIFO, BulkPlugged ? SEM_FULL : SEM_EMPTY);
}

void board::stick(const std::string& hostDirectory)
{
    kernel::interrupt([=] {
        plug(hostDirectory);
        semGive(BulkPluggedSema);
    });
}

void sysUSBIgnoreWriteProtection(int) {}
