// Files, directories, streams and the console: one name space for volumes, drivers' devices, ports and sockets.
//
// The calls behave as the C library's of the same name, on the board's own name space: "/flash/config.ini" lies in the
// board's folder, "reglst.bin" is an object of the panel. Success is 0 or a count and leaves errno alone; failure is -1
// and sets it, to be compared by name.
#pragma once

#include "platform/kernel/kernel.h"

#include <cstdarg>
#include <cstdio>
#include <ctime>
#include <dirent.h>
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/vfs.h>

struct gzFile_s;  // zlib's

// Requests of io::ioctl beside FIONREAD.
inline constexpr int FIOFLUSH = 0x201;       // a port throws its waiting input away
inline constexpr int FIOSETOPTIONS = 0x202;  // 0: raw mode
inline constexpr int FIONFREE = 0x203;       // int*: free bytes of the volume, at most 0x7FFFFFFF
inline constexpr int FIOSYNC = 0x204;        // what was written reaches the disk
inline constexpr int FIODISCARD = 0x205;     // nothing good was written: the close applies nothing

namespace io {

inline constexpr int LOG_WATCH = 121;  // const char*: keep lines that hold this text, from the text on
inline constexpr int LOG_NEXT = 124;   // char[64]: takes the oldest kept line; -1 when none is left

// The last argument of ioctl: a pointer or a number.
class Argument {
public:
    Argument(Arg number) : value(number) {}
    template <class T>
    Argument(T* pointer) : value(reinterpret_cast<Arg>(pointer))
    {
    }

    template <class T>
    T* to() const
    {
        return reinterpret_cast<T*>(value);
    }

    const Arg value;
};

// --- files ---

// The smallest free descriptor from 3 on. A file is emptied only with O_TRUNC. A directory opens read-only.
int open(const char* path, int flags, int mode = 0644);
// Creates or empties a file, opened with that access.
int creat(const char* path, int access);
int read(int fd, void* to, int count);
// Less than `count` means a full volume.
int write(int fd, const void* from, int count);
long lseek(int fd, long offset, int whence);
// Object files take their data over here: the result counts.
int close(int fd);
int ioctl(int fd, int request, Argument argument = 0);
// Copies from the present position to the end.
int copyStream(int from, int to);

int remove(const char* path);
int unlink(const char* path);
int rmdir(const char* path);
// Removes all files whose last component matches `*` and `?`; 0 also when there are none.
int removeMatching(const char* pattern);
// Refuses an existing target (EEXIST).
int rename(const char* from, const char* to);
// Returns when the disk has kept what a file holds, or the names in a directory. 0 or -1.
int keep(const char* path);
// Puts a file that was written beside its target in the target's place, in one step.
int replace(const char* written, const char* target);

// A file that is written beside its target: write and close path(), then place() it. Otherwise it is gone again, and
// the target is as it was. An object is written itself and takes its data over at the close, so what breaks off needs
// a FIODISCARD before.
class Draft {
public:
    explicit Draft(const char* target);
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;
    ~Draft();

    const char* path() const { return name.c_str(); }
    int place();

private:
    const std::string target;
    std::string name;
    const bool direct;  // an object
    bool placed = false;
};

// All that a file holds. 0 or -1.
int readWhole(const char* path, std::string& contents);
// Replaces a file in one step, or has an object take the contents. 0 or -1.
int writeWhole(const char* path, std::string_view contents);

// --- directories ---

// One level; 0 when the directory is there afterwards, also when it was before.
int mkdir(const char* path);

struct DIR;
// Entries come sorted by name, without "." and "..".
DIR* opendir(const char* path);
dirent* readdir(DIR* directory);
int closedir(DIR* directory);

int stat(const char* path, struct stat* result);
// Multiply f_bsize and f_bavail in 64 bits; a negative f_bavail means unknown.
int statfs(const char* path, struct statfs* result);
// "+R" and the like: answers 0 and changes nothing.
int attributesSet(const char* path, const char* change);

// The board's date.
time_t time(time_t* result = nullptr);

// --- streams: fprintf, fgets, fseek, fclose and the others are the C library's ---

// Works on every path. Belongs to one task; has no fileno.
FILE* fopen(const char* path, const char* mode);
// zlib's file on a volume: "rb" or "wb9".
gzFile_s* gzopen(const char* path, const char* mode);

// --- console: descriptors 0, 1 and 2, the calling task's own or else the global ones ---

// The text of one call stays together, appears at once, and never holds the task up.
[[gnu::format(printf, 1, 2)]] int printf(const char* format, ...);
[[gnu::format(printf, 1, 0)]] int vprintf(const char* format, va_list arguments);
// Standard input, output or error as a stream, for what takes a FILE*. Not to be closed.
FILE* standard(int number);

// The calling task's own standard descriptor, -1 when it uses the global one.
int taskStdGet(int number);
// Redirects the calling task alone; -1 gives it back the global one. (0, 0) takes the console's input.
void taskStdSet(int number, int fd);

// --- names that come from outside: everything typed, received or read from a stick passes one of these first ---

// One component of a path or one argument of a command. Of a std::string give all, not its c_str(): a zero inside would
// hide what follows it.
bool nameOk(std::string_view name, int longest = 255);
// Components of that kind between '/' or '\', with or without a leading one.
bool pathOk(std::string_view path);

// --- owners, so that what is open is closed when its task is ended ---

class Descriptor {
public:
    explicit Descriptor(int open = -1) : fd(open) {}
    Descriptor(Descriptor&& other) noexcept : fd(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept;
    ~Descriptor() { close(); }

    operator int() const { return fd; }
    int release();
    // 0 when there is nothing to close.
    int close();

private:
    int fd;
};

// For std::unique_ptr<FILE, io::Closer> and std::unique_ptr<io::DIR, io::Closer>.
struct Closer {
    void operator()(FILE* stream) const;
    void operator()(DIR* directory) const;
};

}  // namespace io

// Copies a whole file, from and to any path. A plain target is replaced only by a complete copy.
int copy(const char* source, const char* target);
int cd(const char* path);

[[gnu::format(printf, 1, 2)]] int printErr(const char* format, ...);
// The descriptor in force for all tasks without their own.
int ioGlobalStdGet(int number);
void ioGlobalStdSet(int number, int fd);
// One more output of logMsg.
int logFdAdd(int fd);

// Options 5: empties the volume, which stays usable.
int dosFsVolFormat(const char* volume, int options);
// 0 when the volume is there.
int chkdsk(const char* volume, int level, int flags);
// Plain tar, into `into` or the current directory. Members that would leave it are left out and make the result -1.
int tarExtract(const char* archive, int blocking = 0, int verbose = 0, const char* into = nullptr);
// Writes `D <path>` for each directory, then `F <size> <name>` for each of its files; depth first, sorted.
int dirList(int fd, const char* directory, int recursive, int details);
