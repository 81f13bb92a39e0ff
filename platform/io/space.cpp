// How a path finds its place. The longest name that begins it wins; a device's name matches by characters and a
// volume's by whole components, so that "/fr_meta1.bin" is the object "1.bin" of "/fr_meta", but "/flash" has nothing
// to do with "/flash1/x".
#include "platform/io/space.h"

#include "platform/kernel/kernel.h"

#include <algorithm>

namespace io {
namespace {

bool begins(const Entry& entry, std::string_view path)
{
    if (!path.starts_with(entry.name))
        return false;
    return entry.open || entry.name == "/" || path.size() == entry.name.size() || path[entry.name.size()] == '/';
}

// "a//./b/../c/" becomes "a/c". False when it would lead above its top.
bool tidy(std::string_view path, std::string& result)
{
    std::vector<std::string_view> components;
    while (!path.empty()) {
        const std::size_t length = std::min(path.find('/'), path.size());
        const std::string_view component = path.substr(0, length);
        path.remove_prefix(std::min(length + 1, path.size()));
        if (component.empty() || component == ".")
            continue;
        if (component != "..") {
            components.push_back(component);
        } else if (components.empty()) {
            return false;
        } else {
            components.pop_back();
        }
    }
    for (std::string_view component : components) {
        if (!result.empty())
            result += '/';
        result += component;
    }
    return true;
}

const Entry* longest(const std::vector<Entry>& entries, std::string_view path)
{
    const Entry* best = nullptr;
    for (const Entry& entry : entries) {
        if (begins(entry, path) && (!best || entry.name.size() > best->name.size()))
            best = &entry;
    }
    return best;
}

Place nowhere(int reason)
{
    errno = reason;
    return {};
}

}  // namespace

std::map<int, Board>& boards()
{
    static auto* all = new std::map<int, Board>;
    return *all;
}

Board& board() { return boards()[taskHostGet()]; }

Entry* Board::find(std::string_view name)
{
    auto found = std::find_if(entries.begin(), entries.end(), [&](const Entry& entry) { return entry.name == name; });
    return found == entries.end() ? nullptr : &*found;
}

int Board::add(Entry entry)
{
    if (entry.name.empty())
        return fail(EINVAL);
    if (find(entry.name))
        return fail(EEXIST);
    entries.push_back(std::move(entry));
    return 0;
}

int Board::remove(std::string_view name)
{
    Entry* entry = find(name);
    if (!entry)
        return fail(ENOENT);
    entries.erase(entries.begin() + (entry - entries.data()));
    return 0;
}

Place placeOf(const char* path)
{
    if (!path || !*path)
        return nowhere(ENOENT);
    const Board& own = board();
    std::string absolute = path;
    const Entry* entry = longest(own.entries, absolute);
    if (!entry && absolute[0] != '/') {
        absolute = own.directory + "/" + absolute;
        entry = longest(own.entries, absolute);
    }
    // A second name leads to a path that may begin with another one; a ring of them leads nowhere.
    for (int names = 0; entry && !entry->alias.empty(); ++names) {
        if (names == 8)
            return nowhere(ELOOP);
        std::string rest;
        if (!tidy(std::string_view(absolute).substr(entry->name.size()), rest))
            return nowhere(EACCES);
        absolute = entry->alias + "/" + rest;
        entry = longest(own.entries, absolute);
    }
    if (!entry)
        return nowhere(ENOENT);
    if (entry->open)
        return {nullptr, absolute.substr(entry->name.size()), *entry};
    Place place{entry->volume, {}, {}};
    if (!tidy(std::string_view(absolute).substr(entry->name.size()), place.path))
        return nowhere(EACCES);
    return place;
}

}  // namespace io

int cd(const char* path)
{
    struct stat found;
    if (io::stat(path, &found) != 0)
        return -1;
    if (!S_ISDIR(found.st_mode))
        return io::fail(ENOTDIR);
    std::string& directory = io::board().directory;
    directory = path[0] == '/' ? path : directory + "/" + path;
    return 0;
}
