// A volume that is a folder of the machine.
//
// The old disks took a name in any case of its letters and had no links. So names are looked up as they are written
// first and then by a search, and a link is never followed: nothing in the folder can lead out of it.
#include "platform/io/host_files.h"
#include "platform/io/space.h"

#include "platform/kernel/host.h"

#include <algorithm>
#include <climits>
#include <filesystem>
#include <sys/statvfs.h>
#include <unistd.h>

namespace io {
namespace {

namespace fs = std::filesystem;

// What a lookup brings back. `info` comes from lstat, so a link shows as a link; only the volume's
// folder itself is looked at with stat.
struct Found {
    std::string path;  // on the machine; where the file would be made when it doesn't exist
    struct stat info {};
    bool exists = false;
};

// The name in the directory that differs only in the case of its letters, else the name itself.
std::string spelledThere(const std::string& directory, std::string_view name)
{
    std::vector<std::string> names;
    // A directory that can't be read gives no match here, and the name stays as it was asked for.
    hostNames(directory, names);
    const auto found = std::ranges::find_if(names, [=](const std::string& other) { return sameName(other, name); });
    return found != names.end() ? *found : std::string(name);
}

// False with errno when the directory that would hold the file can't be reached.
bool locate(const std::string& folder, std::string_view path, Found& found)
{
    // The walk starts at the folder itself, which is also the answer for an empty path. It may be
    // reached through a link; below it each step uses lstat.
    found = {folder};
    found.exists = ::stat(folder.c_str(), &found.info) == 0;
    while (!path.empty()) {
        // Only the last component may be missing: one that isn't there is refused here as soon as
        // another follows it.
        if (!found.exists)
            return fail(ENOENT), false;
        if (!S_ISDIR(found.info.st_mode))
            return fail(S_ISLNK(found.info.st_mode) ? EACCES : ENOTDIR), false;
        const std::string_view name = path.substr(0, path.find('/'));
        // The slash goes with the name. Of "log/x" the first round takes 4 characters; in the
        // second min(2, 1) keeps the cut within the one that is left.
        path.remove_prefix(std::min(name.size() + 1, path.size()));
        const std::string directory = found.path + '/';
        found.path = directory + std::string(name);
        found.exists = ::lstat(found.path.c_str(), &found.info) == 0;
        // The exact spelling wins, and the directory is read only when the disk has no such name.
        // With "Log" and "log" side by side each can still be reached.
        if (found.exists || errno != ENOENT)
            continue;
        found.path = directory + spelledThere(directory, name);
        found.exists = ::lstat(found.path.c_str(), &found.info) == 0;
    }
    return true;
}

// As locate, but the file must exist and be no link.
bool locateFile(const std::string& folder, const std::string& path, Found& found)
{
    if (!locate(folder, path, found))
        return false;
    if (!found.exists)
        return fail(ENOENT), false;
    return S_ISLNK(found.info.st_mode) ? (fail(EACCES), false) : true;
}

// The board's date, which may be another than the machine's.
void stamp(int host, time_t date)
{
    const timespec accessedAndChanged[2] = {{date, 0}, {date, 0}};
    ::futimens(host, accessedAndChanged);
}

// A stick is pulled as soon as something is there under its name.
int keepName(const std::string& path)
{
    // Syncing the file would keep its contents but not its new name, which is an entry of the
    // directory.
    const int directory = ::open(fs::path(path).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const int result = directory < 0 ? -1 : ::fsync(directory);
    ::close(directory);
    return result;
}

// Adds up the lengths of regular files, not the blocks they take. Links are not followed, and a
// walk that fails gives the sum up to there, so a missing folder counts 0.
s64 bytesBelow(const std::string& folder)
{
    s64 sum = 0;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        struct stat info;
        if (::lstat(entry->path().c_str(), &info) == 0 && S_ISREG(info.st_mode))
            sum += info.st_size;
    }
    return sum;
}

// The disk beneath the volume and its open files, which outlive it when the stick is pulled.
struct Disk {
    // A capacity of 0 means no limit of its own: then nothing is counted, and `used` says nothing
    // about the folder.
    explicit Disk(const VolumeTraits& given) : traits(given), used(given.capacity ? bytesBelow(given.folder) : 0) {}

    template <class Work>
    auto work(Work&& host) const
    {
        return traits.slow ? kernel::hostCall(host) : host();
    }

    // How much of `growth` bytes still fits. What zlib wrote by itself is counted when it becomes tight.
    s64 fitting(s64 growth)
    {
        if (!traits.capacity || growth <= 0)
            return growth;
        if (used + growth > traits.capacity)
            used = bytesBelow(traits.folder);
        // With a capacity of 1000, 900 used and a growth of 300, 100 fit. When the folder already
        // holds more than the capacity, the answer is 0, not a negative number.
        return std::clamp<s64>(traits.capacity - used, 0, growth);
    }

    int statfs(struct statfs& result)
    {
        if (work([&] { return ::statfs(traits.folder.c_str(), &result); }) != 0)
            return -1;
        if (traits.writeProtected)
            result.f_flags |= ST_RDONLY;
        if (!traits.capacity)
            return 0;
        used = work([&] { return bytesBelow(traits.folder); });
        // Sizes in whole blocks, rounded down: a capacity of 1000000 with 400000 used gives 1953
        // blocks, 1171 of them free. Without a capacity the numbers of the machine's disk stand.
        result.f_bsize = 512;
        result.f_blocks = traits.capacity / 512;
        result.f_bfree = result.f_bavail = std::max<s64>(0, traits.capacity - used) / 512;
        return 0;
    }

    const VolumeTraits traits;
    // A running count, right only after bytesBelow: FolderFile adds what it wrote, FolderVolume
    // takes off what it removed or emptied, and fitting and statfs count anew.
    s64 used;
    // Set once by removed() and never taken back. Open files then answer ENXIO, but their
    // descriptors are still closed by their destructors.
    bool gone = false;
};

// An open file of the volume. It owns the host descriptor it is given and shares the Disk, so it
// may live longer than the volume.
class FolderFile final : public File {
public:
    FolderFile(int fd, int flags, std::shared_ptr<Disk> on) : host(fd), access(flags), disk(std::move(on)) {}
    ~FolderFile() override { ::close(host); }

    int read(void* to, int count) override
    {
        if (disk->gone)
            return fail(ENXIO);
        return disk->work([&] { return int(::read(host, to, count)); });
    }

    int write(const void* from, int count) override
    {
        if (disk->gone)
            return fail(ENXIO);
        // Only what goes past the present end needs room. At place 80 of a file of 100 bytes, a
        // write of 50 grows it by 30; if 10 fit, 20 are missing and 30 bytes are written.
        const s64 growth = disk->traits.capacity ? std::max<s64>(0, place() + count - size()) : 0;
        const s64 missing = growth - disk->fitting(growth);
        // Not one byte would fit. A count of 0 is no error even then.
        if (missing >= count && count > 0)
            return fail(ENOSPC);
        const int before = errno;
        const time_t date = io::time();
        const int written = disk->work([&] {
            const int result = int(::write(host, from, count - missing));
            stamp(host, date);
            return result;
        });
        if (written < 0)
            return -1;
        // Bytes that were not written didn't add to the file either: in the example above 30 - (50
        // - 30) = 10 are counted.
        disk->used += std::max<s64>(0, growth - (count - written));
        // A short write still returns its count, and ENOSPC tells why. After a full one errno is
        // put back, since stamp may have changed it.
        errno = written < count ? ENOSPC : before;
        return written;
    }

    long seek(long offset, int whence) override { return disk->gone ? fail(ENXIO) : ::lseek(host, offset, whence); }

    int ioctl(int request, Argument argument) override
    {
        if (disk->gone)
            return fail(ENXIO);
        // The caller's int can't hold a large size: 5 GB free is answered as INT_MAX, and a
        // negative number as 0.
        const auto answer = [&](s64 value) {
            *argument.to<int>() = int(std::clamp<s64>(value, 0, INT_MAX));
            return 0;
        };
        switch (request) {
        case FIONREAD:
            // What lies between the position and the end; 0 when the position is past it.
            return answer(size() - ::lseek(host, 0, SEEK_CUR));
        case FIONFREE: {
            struct statfs free;
            if (disk->statfs(free) != 0)
                return -1;
            return answer(s64(free.f_bsize) * s64(free.f_bavail));
        }
        case FIOSYNC:
            // A volume that isn't kept is emptied when it is added, so its files needn't reach the
            // disk.
            return disk->traits.kept ? disk->work([&] { return ::fsync(host); }) : 0;
        case FIOFLUSH:
        case FIOSETOPTIONS:
        case FIODISCARD:
            return 0;
        default:
            return fail(ENOTTY);
        }
    }

private:
    s64 size() const
    {
        struct stat info;
        return ::fstat(host, &info) == 0 ? info.st_size : 0;
    }

    // With O_APPEND the host writes at the end wherever the position stands, so growth has to be
    // reckoned from there.
    s64 place() const { return access & O_APPEND ? size() : ::lseek(host, 0, SEEK_CUR); }

    const int host;
    const int access;
    const std::shared_ptr<Disk> disk;
};

// Each call looks its path up anew with locate and does its host work through Disk::work. The
// methods that change something refuse a write-protected volume with EROFS and correct `used` only
// after the host call has succeeded.
class FolderVolume final : public Volume {
public:
    explicit FolderVolume(const VolumeTraits& traits) : disk(std::make_shared<Disk>(traits)) {}

    std::shared_ptr<File> open(const std::string& path, int flags, int mode) override
    {
        // Creating or emptying changes the volume even when the file is opened for reading only.
        const bool writes = (flags & O_ACCMODE) != O_RDONLY || flags & (O_CREAT | O_TRUNC);
        if (writes && disk->traits.writeProtected)
            return fail(EROFS), nullptr;
        Found found;
        const time_t date = io::time();
        const int fd = disk->work([&] {
            if (!locate(folder(), path, found))
                return -1;
            if (found.exists && S_ISLNK(found.info.st_mode))
                return fail(EACCES);
            // Pipes, sockets and devices of the machine are refused before the open, which could
            // wait forever on a pipe.
            if (found.exists && !S_ISREG(found.info.st_mode) && !S_ISDIR(found.info.st_mode))
                return fail(EACCES);
            // O_NOFOLLOW covers a link that took the file's place after the lookup. With 0600
            // added, a new file can be opened again by its owner whatever mode was asked for.
            const int host = ::open(found.path.c_str(), flags | O_CLOEXEC | O_NOFOLLOW, mode | 0600);
            // Only a new or emptied file gets the board's date here; opening an existing one
            // leaves its date alone.
            if (host >= 0 && (!found.exists || flags & O_TRUNC))
                stamp(host, date);
            return host;
        });
        if (fd < 0)
            return nullptr;
        // `found` was filled before the open emptied the file, so it still has the old size that
        // is now free.
        if (flags & O_TRUNC && found.exists)
            forget(found);
        return std::make_shared<FolderFile>(fd, flags, disk);
    }

    int unlink(const std::string& path) override
    {
        // A link may be removed, since unlink takes away the link and not what it leads to.
        return change(path, [](const Found& found) { return ::unlink(found.path.c_str()); });
    }

    int rmdir(const std::string& path) override
    {
        return change(path, [](const Found& found) { return ::rmdir(found.path.c_str()); });
    }

    int mkdir(const std::string& path) override
    {
        return disk->work([&] {
            Found found;
            if (!locate(folder(), path, found))
                return -1;
            // This comes before the write protection: a directory that is there gives EEXIST on a
            // protected volume too.
            if (found.exists)
                return fail(EEXIST);
            return disk->traits.writeProtected ? fail(EROFS) : ::mkdir(found.path.c_str(), 0755);
        });
    }

    int rename(const std::string& from, const std::string& to) override
    {
        if (disk->traits.writeProtected)
            return fail(EROFS);
        Found source, target;
        const int result = disk->work([&] {
            if (!locateFile(folder(), from, source) || !locate(folder(), to, target))
                return -1;
            // For "readme.txt" to "README.TXT" the search finds the old file as the target, so
            // both paths are equal. The new spelling must come from `to`, or the file would be
            // renamed to itself.
            if (source.path == target.path) {  // only the case of its letters changes
                const std::string name = fs::path(to).filename();
                return ::rename(source.path.c_str(), fs::path(target.path).replace_filename(name).c_str());
            }
            const int renamed = ::rename(source.path.c_str(), target.path.c_str());
            return renamed == 0 && disk->traits.slow ? keepName(target.path) : renamed;
        });
        // The host's rename replaced the target, so its bytes are free. The source only moved and
        // stays counted.
        if (result == 0 && target.exists && source.path != target.path)
            forget(target);
        return result;
    }

    int list(const std::string& path, std::vector<std::string>& names) override
    {
        return disk->work([&] {
            Found found;
            if (!locateFile(folder(), path, found))
                return -1;
            return hostNames(found.path, names) ? 0 : -1;
        });
    }

    int stat(const std::string& path, struct stat& result) override
    {
        return disk->work([&] {
            Found found;
            if (!locateFile(folder(), path, found))
                return -1;
            result = found.info;
            // Reading lets the machine set the access date by its own clock, so the date of the
            // last change is given for both.
            result.st_atim = result.st_mtim;
            return 0;
        });
    }

    int statfs(struct statfs& result) override { return disk->statfs(result); }

    std::string hostPath(const std::string& path) override
    {
        Found found;
        // A file that doesn't exist yet has a path too, the one where it would be made. A link, or
        // a directory that can't be reached, gives an empty string.
        return locate(folder(), path, found) && !S_ISLNK(found.info.st_mode) ? found.path : std::string();
    }

    void removed() override { disk->gone = true; }

private:
    const std::string& folder() const { return disk->traits.folder; }
    // Needs the info from before the removal. Directories count nothing, as in bytesBelow.
    void forget(const Found& file) { disk->used -= S_ISREG(file.info.st_mode) ? file.info.st_size : 0; }

    template <class Call>
    int change(const std::string& path, Call call)
    {
        if (disk->traits.writeProtected)
            return fail(EROFS);
        Found found;
        const int result = disk->work([&] { return locate(folder(), path, found) ? call(found) : -1; });
        if (result == 0)
            forget(found);
        return result;
    }

    const std::shared_ptr<Disk> disk;
};

}  // namespace

int volumeAdd(const char* name, const VolumeTraits& traits)
{
    // Must come before the removal below, or adding a name twice would empty the folder of the
    // volume in use.
    if (board().find(name))
        return fail(EEXIST);
    if (!traits.kept)
        hostRemove(traits.folder);
    if (hostMakeFolder(traits.folder) != 0)
        return -1;
    return volumeAdd(name, std::make_shared<FolderVolume>(traits));
}

}  // namespace io
