// "devices.ini" lists the mainframes and panels of an application. In the panel's store each of them gets a directory,
// into which its archives are unpacked.

#include "com/core/lines.h"
#include "com/files/application_archives.h"
#include "com/files/object_file.h"
#include "platform/io/io.h"

namespace {

class CDevicesIniFileDriver : public CFileDriver {
public:
    explicit CDevicesIniFileDriver(const ObjectFile&) : directory(GetApplicationDir()) {}

    int Open(int mode, const char*) override { return mode == O_WRONLY && !directory.empty() ? OK : ERROR; }
    bool OpenFailedIsOk() const override { return directory.empty(); }
    int Take(int) override
    {
        const bool isWritten = io::writeWhole((directory + "/devices.ini").c_str(), contents) == OK;
        return isWritten && createDirectories() ? OK : ERROR;
    }

private:
    bool createDirectories() const
    {
        bool isGood = true;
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
            isGood = false;
        }
        return isGood;
    }

    const std::string directory;
};

const ObjectFileType served("devices.ini", serveWith<CDevicesIniFileDriver>);

}  // namespace
