#include "com/files/application_archives.h"

#include "com/core/lines.h"
#include "com/core/tasks.h"
#include "com/files/archive.h"
#include "com/files/object_file.h"
#include "com/files/running_application.h"
#include "com/files/tftp_copy.h"
#include "com/network/device_table.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <cerrno>
#include <deque>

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

static std::string savedDirectory;
void SetApplicationDir(std::string directory) { savedDirectory = std::move(directory); }

// --- the files ---------------------------------------------------------------------------------------------------

namespace {

// A panel fetches the settings of its unit by their path, and the rest from "/cpStore/". That is the same application
// then, whatever is saved or loaded meanwhile. A mainframe may begin with either, and has the one that it was asked to load.
std::string directoryToRead(std::string_view unit)
{
    if (unit.starts_with("mf"))
        return running::directoryNotedLast();
    const std::string& file = net::tftpdFileBefore();
    const std::size_t end = file.rfind('/' + std::string(unit) + '/');
    return end != file.npos ? file.substr(0, end) : std::string();
}

class CArchiveFileDriver : public CFileDriver {
public:
    explicit CArchiveFileDriver(const ObjectFile& file)
        : type(*std::ranges::find(TYPES, file.type, &ApplicationFileType::name)),
          isInStore(file.path.starts_with(STORE_ARCHIVES))
    {
    }

    // In the store the name is the unit's, after a point that sets it apart: ".cp1". Its directory is made with the
    // list of devices.
    int Open(int mode, const char* name) override
    {
        const bool isRead = mode == O_RDONLY, isObject = !isInStore && !type.onlyFile.empty();
        directory = isInStore ? directoryInStore(isRead, *name != 0 ? name + 1 : name) : type.ownDirectory;
        if (directory.empty() || (!isObject && io::mkdir(directory.c_str()) != OK))
            return ERROR;
        if (isRead)
            contents = packArchive(directory, type.onlyFile);
        // Without its only file the archive would be stored as a good one, with nothing in it.
        return isRead && isObject && contents.empty() ? ERROR : OK;
    }
    bool OpenFailedIsOk() const override { return isUsual; }
    int Take(int) override
    {
        const bool isWhole = !isInStore && type.onlyFile.empty();  // macros: those of the application, and no others
        return unpackArchive(bytes(), directory, isWhole ? io::Others::go : io::Others::stay) ? OK : ERROR;
    }

private:
    // Empty when nothing may be written any more, or when the application was stored without it: a mainframe gets an empty
    // archive then.
    std::string directoryInStore(bool isRead, const std::string& unit)
    {
        const std::string application = isRead ? directoryToRead(unit) : savedDirectory;
        const std::string part = application + '/' + unit, place = part + '/' + std::string(type.directory);
        isUsual = !isRead && application.empty();
        if (isUsual || !io::nameOk(unit) || !io::isDirectory(part))
            return {};
        isUsual = isRead && unit.starts_with("cp") && !io::isDirectory(place);
        return isUsual ? std::string() : place;
    }

    const ApplicationFileType& type;
    const bool isInStore;
    bool isUsual = false;  // that it can't be opened
    std::string directory;
};

const auto servedArchives = [] {
    std::deque<ObjectFileType> all;
    for (const ApplicationFileType& type : TYPES)
        all.emplace_back(type.name.data(), serveWith<CArchiveFileDriver>);
    return all;
}();

// "devices.ini" lists the mainframes and panels of an application. Each of them gets a directory, into which its archives
// are unpacked.
class CDevicesIniFileDriver : public CFileDriver {
public:
    explicit CDevicesIniFileDriver(const ObjectFile&) : directory(savedDirectory) {}

    int Open(int mode, const char*) override { return mode == O_WRONLY && !directory.empty() ? OK : ERROR; }
    bool OpenFailedIsOk() const override { return directory.empty(); }
    int Take(int) override
    {
        if (io::writeWhole((directory + "/devices.ini").c_str(), contents) != OK)
            return ERROR;
        int result = OK;
        for (std::string_view left = contents; !left.empty();) {
            const std::string line(takeLine(left));
            unsigned number = 0;
            char name[2];
            const bool isMainframe = std::sscanf(line.c_str(), "MF%u = %1s", &number, name) == 2;
            if (!isMainframe && std::sscanf(line.c_str(), "CP%u = %1s", &number, name) != 2)
                continue;
            const std::string path = directory + (isMainframe ? "/mf" : "/cp") + std::to_string(number);
            if (io::mkdir(path.c_str()) == OK)
                continue;
            io::printf("CDevicesIniFileDriver::CreateDirectories: creating %s failed!\n", path.c_str());
            result = ERROR;
        }
        return result;
    }

private:
    const std::string directory;
};
const ObjectFileType servedList("devices.ini", serveWith<CDevicesIniFileDriver>);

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

// The archive lies beside the unit's directory. Empty when the path names no unit.
static std::string remoteArchive(std::string_view type, std::string_view unitPath)
{
    unitPath.remove_suffix(unitPath.empty() ? 0 : 1);
    const auto number = unitPath.substr(unitPath.find_last_not_of("0123456789") + 1);
    if (number.empty() || number.size() == unitPath.size())
        return {};
    const auto directory = unitPath.substr(0, unitPath.find_last_of("/\\") + 1);
    return std::string(directory).append(type).append(".cp").append(number);
}

static constexpr int REPEATS = 25, PAUSE_TICKS = 8;

int saveArchive(std::string_view type, std::string_view unitPath, const char* host)
{
    const std::string remote = remoteArchive(type, unitPath), local = OWN_ARCHIVES + std::string(type);
    int file = remote.empty() ? ERROR : io::open(local.c_str(), O_RDONLY);
    if (file < 0)
        return ERROR;
    // A panel that takes no parts any more says that all are there. Who went on trying would bring his to the next
    // application that it saves, and tell an end that is not the one of that. With any other error the file may be open
    // for another panel's part, or its keeper has died and saves the application anew: then it gets what there is now.
    const auto isUseless = [&] {
        if ((errno == EEXIST && remote.starts_with(STORE_ARCHIVES)) || hasKeeperGone(remote, host))
            return true;
        io::close(file);
        return (file = io::open(local.c_str(), O_RDONLY)) < 0;
    };
    const int result = appTFTPCopy(host, remote.c_str(), "put", file, REPEATS, PAUSE_TICKS, isUseless);
    io::close(file);
    return result;
}

int loadArchive(std::string_view type, std::string_view unitPath, const char* host)
{
    const std::string remote = remoteArchive(type, unitPath), local = OWN_ARCHIVES + std::string(type);
    io::Descriptor file(remote.empty() ? ERROR : io::open(local.c_str(), O_WRONLY | O_CREAT));
    const auto isUseless = [&] { return hasKeeperGone(remote, host); };
    if (file < 0 || appTFTPCopy(host, remote.c_str(), "get", file, REPEATS, PAUSE_TICKS, isUseless) == OK)
        return file.release();
    const int reason = errno;
    io::ioctl(file, FIODISCARD);
    file.close();
    errno = reason;
    return ERROR;
}
