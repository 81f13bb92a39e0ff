// Whole files and trees: copying, replacing, emptying and listing.
#include "platform/io/space.h"

#include <algorithm>
#include <set>
#include <sys/statvfs.h>

namespace io {
namespace {

// Two copies to the same target at a time get a name each.
std::set<std::string>& drafts()
{
    static std::set<std::string> names;
    return names;
}

bool matches(std::string_view pattern, std::string_view name)
{
    if (pattern.empty())
        return name.empty();
    if (pattern[0] == '*') {
        return matches(pattern.substr(1), name) || (!name.empty() && matches(pattern, name.substr(1)));
    }
    return !name.empty() && (pattern[0] == '?' || sameName(pattern.substr(0, 1), name.substr(0, 1))) &&
           matches(pattern.substr(1), name.substr(1));
}

bool writeText(int fd, const std::string& text)
{
    return io::write(fd, text.data(), int(text.size())) == int(text.size());
}

int listInto(int fd, const std::string& path, bool recursive)
{
    const std::unique_ptr<DIR, Closer> directory(opendir(path.c_str()));
    if (!directory)
        return -1;
    std::string text = "D " + path + '\n';
    std::vector<std::string> directories;
    while (const dirent* entry = readdir(directory.get())) {
        const std::string below = path + '/' + entry->d_name;
        struct stat found;
        if (io::stat(below.c_str(), &found) != 0)
            return -1;
        if (S_ISDIR(found.st_mode))
            directories.push_back(below);
        else
            text += "F " + std::to_string(found.st_size) + ' ' + entry->d_name + '\n';
    }
    if (!writeText(fd, text))
        return -1;
    if (!recursive)
        return 0;
    return std::all_of(directories.begin(), directories.end(),
                       [&](const std::string& below) { return listInto(fd, below, true) == 0; })
               ? 0
               : -1;
}

// What was written takes its target's place when it is whole. Otherwise the target stays as it was.
int finish(Draft& draft, Descriptor& file, bool isWhole)
{
    if (isWhole)
        return file.close() != 0 ? -1 : draft.place();
    const int reason = errno;
    io::ioctl(file, FIODISCARD);
    return fail(reason);
}

}  // namespace

int empty(Volume& volume, const std::string& path)
{
    std::vector<std::string> names;
    if (volume.list(path, names) != 0)
        return -1;
    int result = 0;
    for (const std::string& name : names) {
        const std::string below = path.empty() ? name : path + '/' + name;
        struct stat found;
        const bool directory = volume.stat(below, found) == 0 && S_ISDIR(found.st_mode);
        if (directory)
            result |= empty(volume, below) | volume.rmdir(below);
        else
            result |= volume.unlink(below);
    }
    return result;
}

Draft::Draft(const char* of) : target(of), name(target), direct(placeOf(of).device.open != nullptr)
{
    if (direct)
        return;
    std::string stem = name;
    while (!drafts().insert(name = stem + DRAFT_END).second)
        stem += '+';
}

Draft::~Draft()
{
    const TaskKeep untilRemoved;
    const int before = errno;
    if (!placed && !direct)
        io::unlink(name.c_str());
    drafts().erase(name);
    errno = before;
}

int Draft::place()
{
    placed = direct || replace(name.c_str(), target.c_str()) == 0;
    return placed ? 0 : -1;
}

int copyStream(int from, int to)
{
    std::vector<char> piece(64 * 1024);
    while (true) {
        const int count = io::read(from, piece.data(), int(piece.size()));
        if (count <= 0)
            return count;
        if (io::write(to, piece.data(), count) != count)
            return -1;
    }
}

int readWhole(const char* path, std::string& contents)
{
    const Outcome outcome;
    const Descriptor file(open(path, O_RDONLY));
    char piece[4096];
    int count = file == -1 ? -1 : 1;
    contents.clear();
    while (count > 0) {
        count = read(file, piece, sizeof piece);
        contents.append(piece, std::size_t(std::max(count, 0)));
    }
    return outcome(count);
}

int writeWhole(const char* path, std::string_view contents)
{
    const Outcome outcome;
    Draft draft(path);
    Descriptor file(open(draft.path(), O_WRONLY | O_CREAT | O_TRUNC));
    if (file == -1)
        return -1;
    const bool isWhole = write(file, contents.data(), int(contents.size())) == int(contents.size());
    return outcome(finish(draft, file, isWhole));
}

int removeMatching(const char* pattern)
{
    const std::string_view whole = pattern;
    const std::size_t slash = whole.rfind('/');
    const std::string directory(slash == whole.npos ? "." : whole.substr(0, std::max<std::size_t>(slash, 1)));
    const std::unique_ptr<DIR, Closer> entries(opendir(directory.c_str()));
    if (!entries)
        return -1;
    int result = 0;
    while (const dirent* entry = readdir(entries.get())) {
        const std::string path = directory + '/' + entry->d_name;
        struct stat found;
        if (matches(whole.substr(slash + 1), entry->d_name) && io::stat(path.c_str(), &found) == 0 &&
            S_ISREG(found.st_mode)) {
            result |= io::unlink(path.c_str());
        }
    }
    return result;
}

}  // namespace io

int copy(const char* source, const char* target)
{
    const io::Outcome outcome;
    const io::Descriptor from(io::open(source, O_RDONLY));
    if (from == -1)
        return -1;
    io::Draft draft(target);
    io::Descriptor to(io::open(draft.path(), O_WRONLY | O_CREAT | O_TRUNC));
    if (to == -1)
        return -1;
    const bool isWhole = io::copyStream(from, to) == 0;
    return outcome(io::finish(draft, to, isWhole));
}

int dosFsVolFormat(const char* volume, int)
{
    const io::Outcome outcome;
    const io::Place place = io::placeOf(volume);
    struct statfs state;
    if (!place || io::statfs(volume, &state) != 0)
        return -1;
    if (state.f_flags & ST_RDONLY)
        return io::fail(EROFS);
    return outcome(io::empty(*place.volume, place.path));
}

int dirList(int fd, const char* directory, int recursive, int)
{
    std::string top = directory;
    while (top.size() > 1 && top.ends_with('/'))
        top.pop_back();
    return io::listInto(fd, top, recursive != 0);
}
