#include "menu/widgets/start.h"

#include "menu/widgets/text.h"
#include "platform/board/sys.h"
#include "platform/graphics/config.h"
#include "platform/io/io.h"

#include <zlib.h>

#include <memory>

namespace {

constexpr int PICTURES = 4435;
constexpr const char* ARCHIVE = "/bitmaps/menubmps.tar";

bool isSound(const ps2ts_calibration& limits, short checksum, u8 valid)
{
    return valid && limits.minX + limits.maxX + limits.minY + limits.maxY == checksum && limits.minX != limits.maxX &&
           limits.minY != limits.maxY;
}

int giveAtRightPress(void* semaphore, ugl_event* event, unsigned*)
{
    if (event->type == UGL_POINTER_INPUT && event->buttonState & event->buttonChange & UGL_RIGHT)
        semGive(static_cast<SEM_ID>(semaphore));
    return 0;
}

}  // namespace

void prepareMenuDisks(const char* packages)
{
    sysRAMDiskCreate("/errtxt", 0x100000, 0);
    sysRAMDiskCreate("/bitmaps", 0x800000, 0);
    int version = 0;
    if (sysDSVersionFind(packages, PICTURES, &version) != OK) {
        io::printf("ERROR: couldn't determine version no. for SW%04d in directory %s\n", PICTURES, packages);
        return;
    }
    char name[100];
    std::snprintf(name, sizeof name, "%s/sw%04d.%03d", packages, PICTURES, version);
    if (zcat(name, ARCHIVE) == 0)
        tarExtract(ARCHIVE, 0, 0, "/bitmaps");
    io::remove(ARCHIVE);
}

// The last word of a packed file is the size of what it holds. zlib itself doesn't notice each file that was cut off.
static u32 sizeInTrailer(const char* source)
{
    u32 size = 0;
    const io::Descriptor file(io::open(source, O_RDONLY));
    io::lseek(file, -static_cast<long>(sizeof size), SEEK_END);
    return io::read(file, &size, sizeof size) == sizeof size ? size : 0;
}

int zcat(const char* source, const char* destination)
{
    std::unique_ptr<gzFile_s, int (*)(gzFile)> input(io::gzopen(source, "rb"), gzclose);
    if (!input)
        return -1;
    io::Descriptor file;
    int output = ioGlobalStdGet(1);
    if (destination && *destination) {
        file = io::Descriptor(io::open(destination, O_WRONLY | O_CREAT | O_TRUNC, 0644));
        output = file;
    }
    if (output < 0)
        return -1;
    char bytes[8192];
    int count;
    u32 total = 0;
    while ((count = gzread(input.get(), bytes, sizeof bytes)) > 0) {
        total += static_cast<u32>(count);
        if (io::write(output, bytes, count) != count)
            return -1;
    }
    const bool isWhole = count == 0 && (gzdirect(input.get()) != 0 || total == sizeInTrailer(source));
    return file.close() == 0 && isWhole ? 0 : -1;
}

void copyVersion(char* buffer, unsigned long size, const char* version, const char* date)
{
    if (size == 0)
        return;
    const std::string both = std::string(version) + ", " + date;
    safe_strcpy(buffer, both.size() < size ? both.c_str() : version, size);
}

void loadTouchCalibration()
{
    ps2ts_calibration& limits = ps2ts_cal;
    short checksum = 0;
    u8 valid = 0;
    sysTouchPanelAdjustmentLoad(&limits.minX, &limits.maxX, &limits.minY, &limits.maxY, &checksum, &limits.xyswap,
                                &valid);
    if (!isSound(limits, checksum, valid)) {
        limits.minX = limits.minY = 50;
        limits.maxX = limits.maxY = 950;
        io::printf("Touch screen not adjusted or invalid checksum, setting to default values\n");
    }
    limits.active = 0;
    limits.state = -1;
}

SEM_ID watchRightButton(ugl_input_service*& service, ugl_event_q*& queue)
{
    const SEM_ID semaphore = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
    uglDriverFind(UGL_INPUT_SERVICE, 0, &service);
    queue = uglEventQCreate(service, 10);
    ugl_event_handler* handler = nullptr;
    uglEventHandlerGet(service, &handler);
    uglEventCallbackChain(handler, UGL_POINTER_INPUT, 1, giveAtRightPress, semaphore);
    return semaphore;
}

int startMenuTask(int (*body)())
{
    if (taskSpawn("tMenu", 141, 8, 150000, body) != ERROR)
        return 0;
    io::printf("failed to spawn tMenu\n");
    return -1;
}
