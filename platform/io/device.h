// For those who serve files or bytes: drivers and their devices, volumes, ports, and whatever else has a descriptor.
#pragma once

#include "platform/io/io.h"
#include "platform/kernel/numbers.h"

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <sys/select.h>
#include <vector>

namespace io {

// --- drivers ---

// First member of every device record.
struct Device {
    Device* next = nullptr;
    int driver = 0;
    const char* name = nullptr;
};

// errno when a device is added without a driver.
inline constexpr int DRIVER_MISSING = 0xC0001;

// --- descriptors ---

// What stands behind a descriptor. Sockets and the files of a mount derive from it.
//
// A call keeps its file alive: closing it while a task waits in it is allowed and ends that wait.
// What a file does not override answers -1 with a fitting errno.
class File {
public:
    File() = default;
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    virtual ~File();

    virtual int read(void* to, int count);
    virtual int write(const void* from, int count);
    virtual long seek(long offset, int whence);
    virtual int ioctl(int request, Argument argument);
    // Called once, after the descriptor is free; its result is that of io::close.
    virtual int close() { return 0; }

    // Would a read answer at once, with bytes, the end or a failure?
    virtual bool readable() const { return true; }
    virtual bool writable() const { return true; }

    // Waits until it is; ticks as in semTake. False with errno: EWOULDBLOCK when the time is up, EBADF when the
    // descriptor was closed meanwhile.
    bool waitReadable(int ticks);
    bool waitWritable(int ticks);

    // Gives back what was read but not used: the next io::read gets it first. For files without a position.
    void unread(std::string_view bytes) { returned.insert(0, bytes); }

protected:
    // Readable, writable or closed may have changed: lets those who wait look again. Also at interrupt level.
    void changed();

private:
    friend struct Waiter;
    friend int read(int fd, void* to, int count);
    std::vector<struct Waiter*> waiters;
    std::string returned;
    bool closed = false;
};

// Gives the file the smallest free descriptor; -1 (EMFILE) when there is none.
int descriptorAdd(std::shared_ptr<File> file);
// The file behind a descriptor, null (EBADF) when it is closed. A socket call casts it to its own class.
std::shared_ptr<File> descriptorFile(int fd);
// Beneath net::select, and like it, but for the time in ticks: NO_WAIT, WAIT_FOREVER or a number.
int select(int highestPlusOne, fd_set* readable, fd_set* writable, fd_set* exceptional, int ticks);

// --- volumes ---

// A tree of files at a name of the name space: a folder of the machine or a mount.
//
// Paths are relative to the volume, their components between single slashes, never "." or ".."; the volume itself is
// "". Results are 0 or -1 with errno. A name that exists in another case of A-Z is meant by it (`sameName`).
class Volume {
public:
    virtual ~Volume() = default;

    // Null with errno when refused. Directories open read-only.
    virtual std::shared_ptr<File> open(const std::string& path, int flags, int mode) = 0;
    virtual int unlink(const std::string& path) = 0;
    virtual int rmdir(const std::string& path) = 0;
    virtual int mkdir(const std::string& path) = 0;
    // Takes the place of a file at `to`; the callers have looked whether that is wanted.
    virtual int rename(const std::string& from, const std::string& to) = 0;
    // Names without "." and "..", in any order.
    virtual int list(const std::string& path, std::vector<std::string>& names) = 0;
    virtual int stat(const std::string& path, struct stat& result) = 0;
    virtual int statfs(struct statfs& result) = 0;
    // The path on the machine, empty when there is none.
    virtual std::string hostPath(const std::string&) { return {}; }
    // Was taken away: files that are still open fail from now on.
    virtual void removed() {}
};

// Equal but for the case of A-Z.
bool sameName(std::string_view a, std::string_view b);

struct VolumeTraits {
    std::string folder{};  // on the machine; made when it is missing
    s64 capacity = 0;      // bytes; 0: what the machine has
    bool kept = true;      // false: a RAM disk, empty when it is added
    bool writeProtected = false;
    bool slow = false;  // a stick or a disk: other tasks run while it works
};

// A folder of the machine becomes a volume of the caller's board.
int volumeAdd(const char* name, const VolumeTraits& traits);
// Any other kind of volume: an NFS mount. Its name may stand below another volume.
int volumeAdd(const char* name, std::shared_ptr<Volume> volume);
// A second name for a volume or a folder of one: "/usb" for "/bd", "/firmware" for "/flash/firmware".
int volumeAlias(const char* name, const char* path);
// Takes a volume or a second name away: a pulled stick. Open files on it fail.
int volumeRemove(const char* name);
// The path on the machine, empty when it is not on a plain volume.
std::string hostPath(const char* path);

// --- ports ---

// Makes a byte stream that is fed from outside the tasks. `output` gets what tasks write to it.
int portAdd(const char* name, std::function<void(std::string_view)> output = {});
// Delivers input as an interrupt; any host thread may call it.
int portFeed(const char* name, const void* bytes, int count);

// --- date and console ---

// Moves the board's date, not the machine's.
void timeSet(time_t date);

// Sees everything that is printed to the console; an empty function ends it.
void consoleWatch(std::function<void(std::string_view)> watcher);
// Typed input for the shell's task, or for one that has taken the input; an empty text is its end. Any host thread may
// call it. A board that was never fed has no console: every read finds the end at once.
void consoleFeed(std::string_view typed);
// Connects the input with the process's own. By line, nothing is read before a task wants it, so that the process that
// follows after a reset finds the rest.
enum class Typing { ahead, byLine };
void consoleStart(Typing typing);
// Returns when no other task has the input.
void consoleAwait();
// From now on only this task prints to the process's output, and another one while it has taken the console's input.
// What all others tell goes to the error output. With 0 the output is nobody's.
void consoleAnswers(int task);
// Before the process ends: hands over what its output has not taken yet, as long as somebody takes it.
void consoleFlush();

}  // namespace io

// Installs a driver for the whole run and answers its number, -1 on failure. `remove` and `ioctl` may be null.
// `open` and `create` answer the value that the later calls get as `file`, or -1 with errno. The access is in the low
// byte of `flags`, everything else above it.
int iosDrvInstall(Arg (*create)(io::Device*, char* rest, int flags), int (*remove)(io::Device*, char* rest),
                  Arg (*open)(io::Device*, char* rest, int flags, int mode), int (*close)(Arg file),
                  int (*read)(Arg file, char* to, int count), int (*write)(Arg file, char* from, int count),
                  int (*ioctl)(Arg file, int request, Arg argument));
// All paths that begin with the name's characters reach the device, with the rest. -1 for a name that exists.
int iosDevAdd(io::Device* device, const char* name, int driver);
// The caller frees the record and has no file open on it.
void iosDevDelete(io::Device* device);

// The log ring: a device that keeps lines of logMsg, see io::LOG_WATCH.
int logRingIODrv();
int logRingIODevCreate(const char* name);
