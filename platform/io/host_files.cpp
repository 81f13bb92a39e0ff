/*
 * Wraps the machine's own file calls so that a failure comes back as a result and is not thrown.
 * The std::filesystem calls get an error_code, which is turned into errno where callers are to
 * learn the reason and is dropped elsewhere. Nothing is remembered between calls, so each answer
 * holds only for the moment it was given.
 */
#include "platform/io/host_files.h"

#include "platform/io/space.h"

#include <cstdio>
#include <cstring>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace io {

bool hostExists(const std::string& path) { return access(path.c_str(), F_OK) == 0; }

std::string hostFolderFault(const std::string& folder)
{
    // The "/." makes a plain file fail with ENOTDIR, where its own permissions might have passed.
    const std::string inside =
        folder.empty() ? "" : folder + "/.";  // of no folder at all that would be the machine's top
    return access(inside.c_str(), R_OK | X_OK) == 0 ? "" : std::strerror(errno);
}

bool hostNames(const std::string& folder, std::vector<std::string>& names)
{
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        names.push_back(entry->path().filename());
    if (error)
        errno = error.value();
    return !error;
}

int hostMakeFolder(const std::string& folder)
{
    std::error_code error;
    fs::create_directories(folder, error);
    return error ? fail(error.value()) : 0;
}

int hostReplace(const std::string& file, std::string_view contents)
{
    const std::string beside = file + ".new";
    FILE* const stream = std::fopen(beside.c_str(), "we");
    if (!stream)
        return -1;
    fchmod(fileno(stream), S_IRUSR | S_IWUSR);
    // The contents must be on the disk before the rename; otherwise a power failure could leave
    // the file's name on an empty or partial one.
    const bool isWritten = std::fwrite(contents.data(), 1, contents.size(), stream) == contents.size() &&
                           std::fflush(stream) == 0 && fdatasync(fileno(stream)) == 0;
    if (std::fclose(stream) == 0 && isWritten && std::rename(beside.c_str(), file.c_str()) == 0)
        return 0;
    unlink(beside.c_str());
    return -1;
}

void hostRemove(const std::string& path)
{
    std::error_code ignored;
    fs::remove_all(path, ignored);
}

std::string hostWhole(const std::string& path)
{
    std::error_code error;
    std::string whole = fs::absolute(path, error).lexically_normal();
    // "/a/b/../c/" has become "/a/c/" and loses its last slash here; "/" alone stays.
    while (whole.size() > 1 && whole.ends_with('/'))
        whole.pop_back();
    return error ? path : whole;
}

std::string hostLinked(const std::string& link)
{
    std::error_code error;
    return fs::read_symlink(link, error);
}

std::string hostBesideProgram(const std::string& path)
{
    return hostWhole(fs::path(hostLinked("/proc/self/exe")).parent_path() / path);
}

}  // namespace io
