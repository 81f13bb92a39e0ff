// The calls that take a path: each finds its place and hands it to the volume or the device.
#include "platform/io/space.h"

#include <algorithm>
#include <cstring>

namespace io {
namespace {

int openAt(const char* path, int flags, int mode, bool create)
{
    const Outcome outcome;
    const Place place = placeOf(path);
    if (!place)
        return -1;
    auto file = place.volume ? place.volume->open(place.path, flags, mode)
                             : place.device.open(place.path.c_str(), flags, mode, create);
    if (!file)
        return -1;
    const int fd = descriptorAdd(file);
    if (fd == -1) {
        file->close();
        errno = EMFILE;
    }
    return outcome(fd);
}

// Runs a call of the volume that the path lies on; devices refuse it.
template <class Call>
int onVolume(const char* path, Call call)
{
    const Outcome outcome;
    const Place place = placeOf(path);
    if (!place)
        return -1;
    return place.volume ? outcome(call(*place.volume, place.path)) : fail(EPERM);
}

int removeDevice(const Place& place)
{
    return place.device.remove ? place.device.remove(place.path.c_str()) : fail(EPERM);
}

int statDevice(struct stat& result)
{
    result = {};
    result.st_mode = S_IFREG | 0666;
    result.st_nlink = 1;
    result.st_mtime = result.st_atime = result.st_ctime = io::time();
    return 0;
}

int move(const char* from, const char* to, bool over)
{
    const Outcome outcome;
    const Place source = placeOf(from);
    if (!source)
        return -1;
    const Place target = placeOf(to);
    if (!target)
        return -1;
    if (source.volume != target.volume || !source.volume)
        return fail(EXDEV);
    struct stat found;
    if (source.volume->stat(source.path, found) != 0)
        return -1;
    // A name may be given other letters: it then finds itself.
    if (!over && !sameName(source.path, target.path) && target.volume->stat(target.path, found) == 0) {
        return fail(EEXIST);
    }
    return outcome(source.volume->rename(source.path, target.path));
}

}  // namespace

int open(const char* path, int flags, int mode) { return openAt(path, flags, mode, false); }

int creat(const char* path, int access) { return openAt(path, access | O_CREAT | O_TRUNC, 0644, true); }

int remove(const char* path)
{
    const Outcome outcome;
    const Place place = placeOf(path);
    if (!place)
        return -1;
    if (!place.volume)
        return outcome(removeDevice(place));
    struct stat found;
    if (place.volume->stat(place.path, found) != 0)
        return -1;
    return outcome(S_ISDIR(found.st_mode) ? place.volume->rmdir(place.path) : place.volume->unlink(place.path));
}

int unlink(const char* path)
{
    const Outcome outcome;
    const Place place = placeOf(path);
    if (!place)
        return -1;
    return outcome(place.volume ? place.volume->unlink(place.path) : removeDevice(place));
}

int rmdir(const char* path)
{
    return onVolume(
        path, [](Volume& volume, const std::string& rest) { return rest.empty() ? fail(EBUSY) : volume.rmdir(rest); });
}

int mkdir(const char* path)
{
    return onVolume(path, [](Volume& volume, const std::string& rest) {
        if (volume.mkdir(rest) == 0)
            return 0;
        struct stat found;
        return errno == EEXIST && volume.stat(rest, found) == 0 && S_ISDIR(found.st_mode) ? 0 : fail(errno);
    });
}

int rename(const char* from, const char* to) { return move(from, to, false); }

int keep(const char* path)
{
    const Descriptor file(io::open(path, O_RDONLY));
    return file == -1 ? -1 : io::ioctl(file, FIOSYNC);
}

int replace(const char* written, const char* target)
{
    // Otherwise a power failure could leave an empty file with the new name. What is part of a draft is kept with it.
    if (!isInDraft(written) && keep(written) != 0)
        return -1;
    return move(written, target, true);
}

int stat(const char* path, struct stat* result)
{
    const Outcome outcome;
    const Place place = placeOf(path);
    if (!place)
        return -1;
    return outcome(place.volume ? place.volume->stat(place.path, *result) : statDevice(*result));
}

int statfs(const char* path, struct statfs* result)
{
    return onVolume(path, [&](Volume& volume, const std::string& rest) {
        struct stat found;
        return volume.stat(rest, found) == 0 ? volume.statfs(*result) : -1;
    });
}

int attributesSet(const char* path, const char*)
{
    struct stat found;
    return io::stat(path, &found);
}

// --- directories ---

struct DIR {
    std::vector<std::string> names;
    std::size_t next = 0;
    dirent entry{};
};

DIR* opendir(const char* path)
{
    std::vector<std::string> names;
    const auto list = [&](Volume& volume, const std::string& rest) { return volume.list(rest, names); };
    if (onVolume(path, list) != 0)
        return nullptr;
    std::sort(names.begin(), names.end());
    return new DIR{std::move(names)};
}

dirent* readdir(DIR* directory)
{
    if (directory->next == directory->names.size())
        return nullptr;
    const std::string& name = directory->names[directory->next++];
    dirent& entry = directory->entry;
    entry.d_name[name.copy(entry.d_name, sizeof entry.d_name - 1)] = 0;
    return &entry;
}

int closedir(DIR* directory)
{
    delete directory;
    return 0;
}

// --- volumes ---

int volumeAdd(const char* name, std::shared_ptr<Volume> volume)
{
    return board().add({.name = name, .volume = std::move(volume)});
}

int volumeAlias(const char* name, const char* path) { return board().add({.name = name, .alias = path}); }

int volumeRemove(const char* name)
{
    const Entry* entry = board().find(name);
    if (!entry || entry->open)
        return fail(ENOENT);
    const auto volume = entry->volume;
    board().remove(name);
    if (volume)
        volume->removed();
    return 0;
}

std::string hostPath(const char* path)
{
    const Place place = placeOf(path);
    return place.volume ? place.volume->hostPath(place.path) : std::string();
}

}  // namespace io

int chkdsk(const char* volume, int, int)
{
    struct statfs found;
    return io::statfs(volume, &found);
}
