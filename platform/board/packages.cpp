// Software packages: sw<number>.<version> in a directory, and listings of whole trees as dirList writes them.
#include "platform/board/settings.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

#include <cctype>
#include <climits>
#include <cstdlib>
#include <memory>
#include <strings.h>

// Finds the newest version of a numbered package in a directory, and reads package listings for a
// checksum, a total size or a walk entry by entry. All three uses go through readList, which
// refuses the whole listing when one line is malformed. A walk starts with sysFileListInfoPrepare,
// which allocates this state, goes on with sysFileListInfoNext until that returns ERROR, and has
// to end with sysFileListInfoEnd, which frees it.
struct SysFileList {
    std::vector<SysFileEntry> entries;
    std::size_t next = 0;
};

namespace {

constexpr const char* OWN_LIST = "filelist.dat";  // lies in the package that it lists

// The version in a name of that package, -1 for another name.
int versionIn(const char* name, int number)
{
    char prefix[20];
    const int length = std::snprintf(prefix, sizeof prefix, "sw%04d.", number);
    if (strncasecmp(name, prefix, length))
        return -1;
    const std::string digits = name + length;
    // Nine digits at most, so that atoi can't overflow. For number 830, "SW0830.012" gives 12,
    // while "sw0830.12" is too short and gives -1.
    const bool isVersion =
        digits.size() >= 3 && digits.size() <= 9 && digits.find_first_not_of("0123456789") == digits.npos;
    return isVersion ? std::atoi(digits.c_str()) : -1;
}

// The name with the highest version; empty when there is none.
std::string newest(const char* directory, int number, int& version)
{
    version = -1;
    std::string found;
    for (const std::string& name : directory ? io::namesIn(directory) : std::vector<std::string>()) {
        const int each = versionIn(name.c_str(), number);
        // Skips foreign names, which are -1 like the start value, and keeps the first of two names
        // with equal versions.
        if (each <= version)
            continue;
        version = each;
        found = name;
    }
    return found;
}

// Reads `D <path>` or `F <size> <name>`.
bool parse(const std::string& line, SysFileEntry& entry)
{
    entry = {};
    std::size_t name = 2;
    entry.isDirectory = line.starts_with("D ");
    if (!entry.isDirectory) {
        char* end = nullptr;
        // The digit is checked first because strtoull would also accept blanks and a sign.
        if (!line.starts_with("F ") || !std::isdigit(static_cast<unsigned char>(line[2])))
            return false;
        entry.size = std::strtoull(line.c_str() + 2, &end, 10);
        if (*end != ' ')
            return false;
        // In "F 120 a.txt" the number ends at index 5, so the name starts at 6.
        name = end + 1 - line.c_str();
    }
    // The name must leave room for its terminating zero, which the cleared entry already holds.
    const std::size_t length = line.size() - name;
    if (!length || length >= sizeof entry.name)
        return false;
    line.copy(entry.name, length, name);
    return true;
}

bool readList(const char* list, std::vector<SysFileEntry>& entries)
{
    std::string text;
    if (!list || io::readWhole(list, text) != OK)
        return false;
    for (std::size_t at = 0; at < text.size();) {
        // The last line may lack its newline. An empty line is not skipped: parse refuses it, and
        // the listing with it.
        const std::size_t end = std::min(text.find('\n', at), text.size());
        std::string line = text.substr(at, end - at);
        if (line.ends_with('\r'))
            line.pop_back();
        if (!parse(line, entries.emplace_back()))
            return false;
        at = end + 1;
    }
    // The checksum relies on this: the first entry is the top that paths are made relative to, and
    // it gives the first files their directory.
    return !entries.empty() && entries.front().isDirectory;
}

// FNV-1a with 32 bits; the product is meant to wrap.
u32 hash(const std::string& text)
{
    u32 value = 2166136261u;
    for (const char character : text)
        value = (value ^ u8(character)) * 16777619u;
    return value;
}

}  // namespace

int sysFileExists(const char* path) { return path && io::exists(path) ? 0 : 1; }

int sysDSVersionFind(const char* directory, int number, int* version)
{
    int highest;
    if (newest(directory, number, highest).empty())
        return ERROR;
    if (version)
        *version = highest;
    return OK;
}

int sysDSFileFind(const char* directory, int number, char* path)
{
    int version;
    const std::string name = newest(directory, number, version);
    return name.empty() ? ERROR : board::answer(std::string(directory) + '/' + name, path, PATH_MAX);
}

int sysFileListChecksumGet(const char* list, int* checksum)
{
    std::vector<SysFileEntry> entries;
    if (!checksum || !readList(list, entries))
        return ERROR;
    const char* const top = entries.front().name;
    u32 sum = 0;
    char directory[sizeof entries.front().name];
    for (const SysFileEntry& entry : entries) {
        if (entry.isDirectory) {
            // Relative paths make the sum independent of where the package lies. Under the top
            // /ramdisk/x, the directory /ramdisk/x/bin is hashed as "D bin", and a file of 120
            // bytes after it as "F 120 bin/a.txt". Files belong to the last directory before them.
            if (sysBaseDirEtch(entry.name, top, directory, sizeof directory) != OK)
                return ERROR;
            sum += hash(std::string("D ") + directory);
        } else if (strcasecmp(entry.name, OWN_LIST)) {
            // The listing can't count itself, as its size depends on what it lists. Of other files
            // the size and name count, not the content.
            sum += hash("F " + std::to_string(entry.size) + ' ' + directory + '/' + entry.name);
        }
    }
    *checksum = int(sum);
    return OK;
}

int sysFileListSizeGet(const char* list, u64* bytes)
{
    std::vector<SysFileEntry> entries;
    if (!bytes || !readList(list, entries))
        return ERROR;
    *bytes = 0;
    // Directories add nothing, since parse leaves their size at 0.
    for (const SysFileEntry& entry : entries)
        *bytes += entry.size;
    return OK;
}

SysFileList* sysFileListInfoPrepare(const char* list)
{
    auto prepared = std::make_unique<SysFileList>();
    return readList(list, prepared->entries) ? prepared.release() : nullptr;
}

int sysFileListInfoNext(SysFileList* list, SysFileEntry* entry)
{
    if (!list || !entry || list->next == list->entries.size())
        return ERROR;
    *entry = list->entries[list->next++];
    return OK;
}

void sysFileListInfoEnd(SysFileList* list) { delete list; }

int sysBaseDirEtch(const char* path, const char* base, char* relative, int size)
{
    if (!path || !base)
        return ERROR;
    std::string_view whole(path), start(base);
    const auto trim = [](std::string_view& text) {
        while (text.size() > 1 && text.ends_with('/'))
            text.remove_suffix(1);
    };
    trim(whole);
    trim(start);
    if (whole == start)
        return board::answer(".", relative, size);
    if (!start.ends_with('/')) {
        // The slash keeps /a/bc from passing as a part of /a/b. The index is in range: whole
        // starts with start and isn't equal to it, so it is longer.
        if (!whole.starts_with(start) || whole[start.size()] != '/')
            return ERROR;
        // Drops one character for the slash, and the line after the branches drops the base's
        // length: /a/b/c under /a/b leaves "c". A base of "/" contains its slash already.
        whole.remove_prefix(1);
    } else if (!whole.starts_with(start)) {
        return ERROR;
    }
    whole.remove_prefix(start.size());
    return int(whole.size()) < size ? board::answer(whole, relative, size) : ERROR;
}
