// What the panel serves as files: state areas, archives of applications, and lists of what lies on other devices.

#include "com/files/application_archives.h"
#include "com/files/object_file.h"
#include "com/logs/error_log.h"
#include "com/memory/registers.h"
#include "com/state/state_area.h"
#include "panel/start/mixer.h"
#include "platform/io/io.h"
#include "platform/net/transfer.h"

#include <cerrno>

static std::vector<std::unique_ptr<CObjectFile>> files;

// Peers may read and write every file whose name begins with the directory.
static void add(ObjectFile file, const char* directory = nullptr)
{
    auto made = std::make_unique<CObjectFile>(std::move(file));
    if (!asserted(made->IsThere(), "FALSE"))
        return;
    files.push_back(std::move(made));
    if (directory != nullptr)
        tftpdDirectoryAdd(directory);
}

static void addArea(const char* path, const char* type, Area which)
{
    const CStateArea& area = stateArea(which);
    ObjectFile file{path, type, "BIN_OBJECT"};
    file.objects = area.GetObjectCount();
    file.memory = area.GetUsed();
    add(std::move(file));
}

// The effects themselves stay in the mainframe: the panel has a place for them, and only knows what the registers hold.
static void installEffectFiles()
{
    add({"/TE_EFF", "TE_EFFS", "TE_BIN", "YSD1", "070328"}, "/TE_EFF");
    ObjectFile headers{"/tl_eff", "tl_eff", "TLEF_BIN", "YSD1", "050318"};
    headers.hasHeader = false;
    add(std::move(headers), "/tl_eff");
    for (const char* directory : {"/flash3/TE_EFF0/", "/flash3/TE_EFF1/", "/flash3/TE_EFF2/", "/flash3/TE_EFF3/"})
        if (io::mkdir(directory) != OK && errno != EEXIST)
            io::printf("ERROR: CTEMaster::Init() Failed to create directory %s", directory);
}

void installFiles()
{
    addArea("/appli_cp.bin", "APPLI_CP_BIN", Area::panelApplication);
    addArea("/envir_mf.bin", "ENVIR_MF_BIN", Area::environment);
    addArea("/envir_cp.bin", "ENVIR_CP_BIN", Area::panelEnvironment);
    for (const ApplicationFileType& type : applicationFileTypes)
        if (!type.ownDirectory.empty()) {
            const std::string path = OWN_ARCHIVES + std::string(type.name);
            add({path, std::string(type.name), "BIN_BYTE"}, path.c_str());
        }
    for (const ApplicationFileType& type : applicationFileTypes) {
        ObjectFile archive{STORE_ARCHIVES + std::string(type.name), std::string(type.name), "BIN_BYTE"};
        archive.isForAll = true;  // other panels store their part of an application here
        add(std::move(archive));
    }
    tftpdDirectoryAdd("/cpStore");

    ObjectFile devices{"/devFiles/devices.ini", "devices.ini", "BIN_BYTE"};
    devices.hasHeader = false;
    add(std::move(devices), "/devFiles");
    installRegisterList();
    add({"/rr_meta.bin", "RAM_REC_BIN", "BIN_OBJECT", "YSD1"}, "/rr_meta");
    add({"/fr_meta", "VIDEO_STORE1_BIN", "BIN_OBJECT"}, "/fr_meta");
    installEffectFiles();
    for (const char* directory : {"/appli", "/appli_cp", "/envir_cp", "/envir_mf"})
        tftpdDirectoryAdd(directory);
}

void removeFiles()
{
    removeRegisterList();
    files.clear();
}
