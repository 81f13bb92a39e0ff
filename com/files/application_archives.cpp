#include "com/files/application_archives.h"

#include "com/core/tasks.h"
#include "com/files/archive.h"
#include "com/files/object_file.h"
#include "com/files/tftp_copy.h"
#include "com/network/device_table.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cerrno>
#include <deque>
#include <optional>

// clang-format off
static constexpr ApplicationFileType TYPES[] = {
    {"pattmemo",     "pattmemo", "",                  ""},
    {"usrwipes",     "usrwipes", "",                  ""},
    {"tmem_app",     "tmem_app", "",                  ""},
    {"tmem_me0",     "tmem_me0", "",                  ""},
    {"tmem_me1",     "tmem_me1", "",                  ""},
    {"tmem_me2",     "tmem_me2", "",                  ""},
    {"tmem_me3",     "tmem_me3", "",                  ""},
    {"tmem_me4",     "tmem_me4", "",                  ""},
    {"dvx",          "dvx",      "",                  ""},
    {"dvh",          "dvh",      "",                  ""},
    {"te_eff0",      "te_eff0",  "",                  ""},
    {"te_eff1",      "te_eff1",  "",                  ""},
    {"te_eff2",      "te_eff2",  "",                  ""},
    {"te_eff3",      "te_eff3",  "",                  ""},
    {"upk",          "upk",      "/appdisk/upk",      ""},
    {"satpanel",     "satpanel", "/appdisk/satpanel", ""},
    {"appli_cp_ini", "",         "/appli/current",    "appli_cp.ini"},
    {"state_cp_bin", "state",    "/appli/current",    "state_cp.bin"},
};
// clang-format on
constinit const std::span<const ApplicationFileType> applicationFileTypes = TYPES;

static std::string& storeDirectory()
{
    static std::string directory = "/flash3/test";
    return directory;
}
static bool takesParts = true;
void SetApplicationDir(std::string directory, bool newTakesParts)
{
    takesParts = newTakesParts;
    storeDirectory() = std::move(directory);
}
const std::string& GetApplicationDir() { return storeDirectory(); }
bool takesApplicationParts() { return takesParts; }

// --- the files ---------------------------------------------------------------------------------------------------

namespace {

class CArchiveFileDriver : public CFileDriver {
public:
    CArchiveFileDriver(const ApplicationFileType& newType, bool newIsInStore) : type(newType), isInStore(newIsInStore)
    {
    }

    // In the store the name is the unit's, after a point that sets it apart: ".cp1". Its directory is made with the
    // list of devices.
    int Open(int mode, const char* name) override
    {
        directory = type.ownDirectory;
        isLate = isInStore && mode != O_RDONLY && !takesParts;
        if (isLate)
            return ERROR;
        if (isInStore) {
            const char* const unit = *name != 0 ? name + 1 : name;
            directory = GetApplicationDir() + '/' + unit;
            if (!io::nameOk(unit) || !io::isDirectory(directory))
                return ERROR;
            directory.append("/").append(type.directory);
        }
        const bool isOnDisk = isInStore || type.onlyFile.empty();  // and not an object of the panel
        if (isInStore && mode == O_RDONLY && !io::isDirectory(directory))
            return ERROR;  // the application was stored without it
        if (isOnDisk && io::mkdir(directory.c_str()) != OK)
            return ERROR;
        if (mode == O_RDONLY)
            packer.emplace(directory, type.onlyFile);
        // Without its only file the archive would be stored as a good one, with nothing in it.
        return mode != O_RDONLY || isOnDisk || makeMore() ? OK : ERROR;
    }
    bool OpenFailedIsOk() const override { return isLate; }
    int Take(int) override
    {
        const bool isWhole = !isInStore && type.onlyFile.empty();  // macros: those of the application, and no others
        return unpackArchive(bytes(), directory, isWhole ? io::Others::go : io::Others::stay) ? OK : ERROR;
    }

private:
    bool makeMore() override { return packer->next(contents); }

    const ApplicationFileType& type;
    const bool isInStore;
    bool isLate = false;
    std::string directory;
    std::optional<ArchivePacker> packer;
};

std::unique_ptr<CFileDriver> serve(const ObjectFile& file)
{
    const auto type = std::ranges::find(TYPES, file.type, &ApplicationFileType::name);
    const bool isInStore = file.path.starts_with(STORE_ARCHIVES);
    if (type == std::end(TYPES) || (!isInStore && type->ownDirectory.empty()))
        return nullptr;
    return std::make_unique<CArchiveFileDriver>(*type, isInStore);
}

const auto served = [] {
    std::deque<ObjectFileType> all;
    for (const ApplicationFileType& type : TYPES)
        all.emplace_back(type.name.data(), serve);
    return all;
}();

}  // namespace

// --- to a server and back ------------------------------------------------------------------------------------------

bool isKeptByPanel(std::string_view path)
{
    constexpr std::string_view STORES[] = {STORE_ARCHIVES, "/bd/", "/flash3/", "/usb/"};
    return std::ranges::any_of(STORES, [&](std::string_view store) { return path.starts_with(store); });
}

bool hasKeeperGone(std::string_view path, const char* host)
{
    if (!isKeptByPanel(path))
        return false;
    const ModelLock model;
    CDeviceTable& devices = *CDeviceTable::GetInstance();
    const u32 keeper = net::inet_addr(host);
    devices.Doubt(keeper);
    return !devices.DeviceExists(keeper);
}

static int copyArchive(std::string_view type, std::string_view unitPath, const char* host, bool isStored)
{
    constexpr int REPEATS = 25, PAUSE_TICKS = 8;
    unitPath.remove_suffix(unitPath.empty() ? 0 : 1);
    const auto number = unitPath.substr(unitPath.find_last_not_of("0123456789") + 1);
    if (number.empty() || number.size() == unitPath.size())
        return ERROR;
    std::string remote(unitPath.substr(0, unitPath.find_last_of("/\\") + 1));
    remote.append(type).append(".cp").append(number);

    const std::string local = OWN_ARCHIVES + std::string(type);
    io::Descriptor file(io::open(local.c_str(), isStored ? O_RDONLY : O_WRONLY | O_CREAT));
    if (file < 0)
        return ERROR;
    // A panel that takes no parts any more says that all are there. Who went on trying would bring his to the next
    // application that it saves, and tell an end that is not the one of that. With any other error the file may be open
    // for another panel's part.
    const auto isUseless = [&] {
        const bool isLate = isStored && errno == EEXIST && remote.starts_with(STORE_ARCHIVES);
        return isLate || hasKeeperGone(remote, host);
    };
    if (appTFTPCopy(host, remote.c_str(), isStored ? "put" : "get", file, REPEATS, PAUSE_TICKS, isUseless) == OK)
        return file.close();
    io::ioctl(file, FIODISCARD);
    return ERROR;
}

int saveArchive(std::string_view type, std::string_view unitPath, const char* host)
{
    return copyArchive(type, unitPath, host, true);
}
int loadArchive(std::string_view type, std::string_view unitPath, const char* host)
{
    return copyArchive(type, unitPath, host, false);
}
