// Drivers: the panel's own objects as files. Their routines run in the task of whoever reads or writes.
#include "platform/io/space.h"

#include <cstdlib>
#include <cstring>

namespace io {
namespace {

struct Driver {
    Arg (*create)(Device*, char*, int);
    int (*remove)(Device*, char*);
    Arg (*open)(Device*, char*, int, int);
    int (*close)(Arg);
    int (*read)(Arg, char*, int);
    int (*write)(Arg, char*, int);
    int (*ioctl)(Arg, int, Arg);
};

// Number n is at n - 1.
std::vector<Driver>& drivers()
{
    static auto* installed = new std::vector<Driver>;
    return *installed;
}

class DriverFile final : public File {
public:
    DriverFile(const Driver& by, Arg opened) : driver(by), file(opened) {}

    int read(void* to, int count) override { return driver.read(file, static_cast<char*>(to), count); }
    int write(const void* from, int count) override
    {
        return driver.write(file, static_cast<char*>(const_cast<void*>(from)), count);
    }
    int ioctl(int request, Argument argument) override
    {
        return driver.ioctl ? driver.ioctl(file, request, argument.value) : fail(ENOTTY);
    }
    int close() override { return driver.close(file); }

private:
    const Driver driver;
    const Arg file;
};

// Drivers take the low byte for the access, and the machine's O_CREAT lies in it.
int flagsForDriver(int flags) { return (flags & O_ACCMODE) | (flags & ~O_ACCMODE) << 8; }

}  // namespace
}  // namespace io

int iosDrvInstall(Arg (*create)(io::Device*, char*, int), int (*remove)(io::Device*, char*),
                  Arg (*open)(io::Device*, char*, int, int), int (*close)(Arg), int (*read)(Arg, char*, int),
                  int (*write)(Arg, char*, int), int (*ioctl)(Arg, int, Arg))
{
    if (!create || !open || !close || !read || !write)
        return io::fail(EINVAL);
    io::drivers().push_back({create, remove, open, close, read, write, ioctl});
    return int(io::drivers().size());
}

int iosDevAdd(io::Device* device, const char* name, int driver)
{
    if (driver < 1 || driver > int(io::drivers().size()))
        return io::fail(io::DRIVER_MISSING);
    const io::Driver by = io::drivers()[driver - 1];
    io::Entry entry{.name = name, .device = device};
    entry.open = [=](const char* rest, int flags, int mode, bool create) -> std::shared_ptr<io::File> {
        std::string text = rest;
        const int given = io::flagsForDriver(flags);
        const Arg file = create ? by.create(device, text.data(), given) : by.open(device, text.data(), given, mode);
        return file == -1 ? nullptr : std::make_shared<io::DriverFile>(by, file);
    };
    if (by.remove)
        entry.remove = [=](const char* rest) { return by.remove(device, std::string(rest).data()); };
    if (io::board().add(std::move(entry)) != 0)
        return -1;
    device->driver = driver;
    device->name = strdup(name);
    return 0;
}

void iosDevDelete(io::Device* device)
{
    std::erase_if(io::board().entries, [&](const io::Entry& entry) { return entry.device == device; });
    std::free(const_cast<char*>(std::exchange(device->name, nullptr)));
}
