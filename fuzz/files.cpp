// Headers, archives, and the files of an application. The first byte chooses. Whatever is written, a header ends at the
// same byte however it is cut, and no archive leaves its directory.

#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/files/application_archives.h"
#include "com/files/archive.h"
#include "com/files/file_header.h"
#include "com/files/object_file.h"
#include "com/messages/command.h"
#include "fuzz/board.h"
#include "platform/io/io.h"
#include "tests/com/core/all_objects.h"

static constexpr const char* FILES[] = {"/appli/default/appli.ini",
                                        "/appli/current/appli_cp.ini",
                                        "/appli/current/state_cp.bin",
                                        "/appli/default/state.bin",
                                        "/envir_mf.bin",
                                        "/devFiles/devices.ini",
                                        "/cpStore/satpanel.cp1"};

static void prepare()
{
    createSemaphores();
    operationPhase = OP_NORMAL;
    createAllObjects();
    io::mkdir("/ramdisk/archive");
    SetApplicationDir("/ramdisk/archive");
    const ObjectFile files[] = {
        {"/envir_mf.bin", "ENVIR_MF_BIN", "BIN_OBJECT"},
        {"/cpStore/satpanel", "satpanel", "BIN_BYTE"},
        {.path = "/devFiles/devices.ini", .type = "devices.ini", .format = "BIN_BYTE", .hasHeader = false},
    };
    for (const ObjectFile& file : files)
        new CObjectFile(file);  // until the end
}

static void tryHeader(std::string_view data)
{
    for (const bool isBinary : {false, true}) {
        const TFileHeader header{"DEVICE:VQ70", "upk", "BIN_BYTE", {"VERSION: 1.0"}, isBinary, isBinary};
        CFileHeaderParser whole(header), bytes(header);
        std::string_view left = data, cut = data;
        const auto result = whole.ParseFileHeader(left);
        auto last = CFileHeaderParser::INCOMPLETE;
        while (!cut.empty() && last == CFileHeaderParser::INCOMPLETE) {
            std::string_view one = cut.substr(0, 1);
            last = bytes.ParseFileHeader(one);
            cut.remove_prefix(1 - one.size());
        }
        if (last != result || whole.objects() != bytes.objects() || left != cut)
            std::abort();
    }
}

static int tryFile(const u8* data, std::size_t size)
{
    if (size == 0)
        return 0;
    const std::string_view text(reinterpret_cast<const char*>(data) + 1, size - 1);
    const unsigned choice = data[0] % (std::size(FILES) + 2);
    if (choice == std::size(FILES))
        tryHeader(text);
    else if (choice > std::size(FILES))
        unpackArchive({data + 1, size - 1}, "/ramdisk/archive");
    else
        io::writeWhole(FILES[choice], text);
    return 0;
}

int main(int argc, char** argv) { return fuzzOnBoard(argc, argv, prepare, tryFile); }
