// Streams of the C library over descriptors. They have no locks of the library's: a task may be ended inside a call,
// and only one task runs at a time.
#include "platform/io/space.h"

#include <cstring>
#include <stdio_ext.h>
#include <string>
#include <zlib.h>

namespace io {
namespace {

void* cookieOf(int fd) { return reinterpret_cast<void*>(Arg(fd)); }
int descriptorOf(void* cookie) { return int(reinterpret_cast<Arg>(cookie)); }

ssize_t readCookie(void* cookie, char* to, std::size_t count) { return io::read(descriptorOf(cookie), to, int(count)); }

// Anything but the whole count is a failure for the library, which asks for 0 then.
ssize_t writeCookie(void* cookie, const char* from, std::size_t count)
{
    return std::max(0, io::write(descriptorOf(cookie), from, int(count)));
}

int seekCookie(void* cookie, off64_t* place, int whence)
{
    const long reached = io::lseek(descriptorOf(cookie), *place, whence);
    if (reached < 0)
        return -1;
    *place = reached;
    return 0;
}

int closeCookie(void* cookie) { return io::close(descriptorOf(cookie)); }

FILE* streamOver(int fd, const char* mode)
{
    FILE* stream = fopencookie(cookieOf(fd), mode, {readCookie, writeCookie, seekCookie, closeCookie});
    if (stream)
        __fsetlocking(stream, FSETLOCKING_BYCALLER);
    return stream;
}

// -1 for a mode that doesn't exist.
int flagsOf(const char* mode)
{
    const int access = std::strchr(mode, '+') ? O_RDWR : *mode == 'r' ? O_RDONLY : O_WRONLY;
    switch (*mode) {
    case 'r':
        return access;
    case 'w':
        return access | O_CREAT | O_TRUNC;
    case 'a':
        return access | O_CREAT | O_APPEND;
    default:
        return fail(EINVAL);
    }
}

}  // namespace

FILE* fopen(const char* path, const char* mode)
{
    const int flags = flagsOf(mode);
    const int fd = flags == -1 ? -1 : io::open(path, flags);
    if (fd == -1)
        return nullptr;
    FILE* stream = streamOver(fd, mode);
    if (!stream)
        io::close(fd);
    return stream;
}

gzFile_s* gzopen(const char* path, const char* mode)
{
    // Opening it first applies what the volume allows, and empties or makes the file.
    Descriptor checked(io::open(path, std::strchr(mode, 'w') ? O_WRONLY | O_CREAT | O_TRUNC : O_RDONLY));
    if (checked == -1)
        return nullptr;
    const std::string host = hostPath(path);
    if (!host.empty())
        return ::gzopen(host.c_str(), mode);
    errno = ENOTSUP;
    return nullptr;
}

FILE* standard(int number)
{
    // Unbuffered, so that they keep their order with io::printf. The fourth is the input of all tasks that may not read
    // the console: a stream remembers that it found the end.
    static const auto streams = [] {
        const std::array all{streamOver(0, "r"), streamOver(1, "w"), streamOver(2, "w"), streamOver(0, "r")};
        for (FILE* stream : all)
            std::setvbuf(stream, nullptr, _IONBF, 0);
        return all;
    }();
    if (number != 0)
        return streams[number];
    FILE* input = streams[standardOf(0) == 0 && mayReadConsole() ? 0 : 3];
    std::clearerr(input);
    return input;
}

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept
{
    if (this != &other) {
        close();
        fd = other.release();
    }
    return *this;
}

int Descriptor::release() { return std::exchange(fd, -1); }

int Descriptor::close()
{
    if (fd == -1)
        return 0;
    const TaskKeep untilClosed;
    return io::close(release());
}

void Closer::operator()(FILE* stream) const
{
    const TaskKeep untilClosed;
    std::fclose(stream);
}

void Closer::operator()(DIR* directory) const { closedir(directory); }

}  // namespace io
