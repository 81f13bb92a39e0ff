/*
 * Writes the menu's screen bitmap to the flash disk as a JPEG file, when the shell command asks
 * for it. Folder, free space, display and bitmap are checked first, and only then is a name used
 * up and the file created.
 */
#include "menu/pages/home/home.h"
#include "platform/graphics/graphics.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/shell.h"
#include "platform/toolkit/display.h"
#include "platform/toolkit/files.h"

namespace {

constexpr const char* FOLDER = "/flash/screenshots";

// Of those not used by this run or an earlier one; empty when all 200 are.
std::string nextName()
{
    // Goes on from call to call, so a number is used up even when the writing fails. With sshot000
    // and sshot001 on the disk, the first call returns sshot002.
    static int next = 0;
    while (next < 200) {
        char name[64];
        std::snprintf(name, sizeof name, "%s/sshot%03d.jpg", FOLDER, next++);
        if (!io::exists(name))
            return name;
    }
    return "";
}

}  // namespace

void CYMenuHome::Screenshot()
{
    constexpr long ROOM = 1048576;
    if (!io::exists(FOLDER))
        io::mkdir(FOLDER);
    struct statfs volume;
    if (io::statfs(FOLDER, &volume) != 0)
        return;
    // With blocks of 512 bytes, 2048 free ones make exactly 1048576 and are still too few.
    if (static_cast<long>(volume.f_bsize) * static_cast<long>(volume.f_bavail) <= ROOM) {
        io::printf("screenshot failed: less than 1 MB of free space left on flash disk!\n");
        return;
    }
    const auto* screen = dynamic_cast<ZafScreenDisplay*>(display);
    const std::string name = screen && m_bmpBuffer ? nextName() : "";
    if (name.empty())
        return;
    const std::unique_ptr<ugl_jpeg, void (*)(ugl_jpeg*)> encoder(uglJpegInit(screen->Device()), uglJpegDeinit);
    std::unique_ptr<FILE, io::Closer> file(ZafFOpen(name.c_str(), "w"));
    const ugl_jpeg_mode mode{1, 100, 30};
    const ugl_rect all{0, 0, 639, 479};
    // Closing counts as a step of its own, because buffered data may fail to be written only then;
    // release() keeps the file from being closed twice.
    if (!file || uglJpegModeSet(encoder.get(), &mode) != 0 ||
        uglJpegFromDDB(encoder.get(), m_bmpBuffer, &all, file.get()) != 0 || fclose(file.release()) != 0) {
        io::printf("screenshot failed: can't write %s\n", name.c_str());
        return;
    }
    io::printf("wrote screenshot to %s\n", name.c_str());
}

void screenshot() { CYMenuHome::GetInstance()->Screenshot(); }
SHELL_COMMAND(screenshot);
