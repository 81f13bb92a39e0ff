/*
 * Answers simple questions about the board's name space through io::stat and io::opendir; a
 * failure of any kind shows only as false or as an empty list.
 */
#include "platform/io/listing.h"

#include "platform/io/io.h"

#include <memory>

bool io::exists(const std::string& path)
{
    struct stat found;
    return io::stat(path.c_str(), &found) == 0;
}

bool io::isDirectory(const std::string& path)
{
    struct stat found;
    return io::stat(path.c_str(), &found) == 0 && S_ISDIR(found.st_mode);
}

std::vector<std::string> io::namesIn(const std::string& directory)
{
    std::vector<std::string> names;
    const std::unique_ptr<DIR, Closer> entries(opendir(directory.c_str()));
    // Without an open directory the loop ends at once.
    while (const dirent* entry = entries ? readdir(entries.get()) : nullptr)
        names.emplace_back(entry->d_name);
    return names;
}
