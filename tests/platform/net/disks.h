// Volumes and files for scenes with transfers.
#pragma once

#include "tests/platform/net/lives.h"

#include "platform/io/device.h"
#include "platform/io/io.h"

#include <filesystem>
#include <string>

// Gives the caller's board a volume in a new and empty folder, which goes with the scene.
inline void diskAdd(const std::string& name, s64 capacity = 0)
{
    const auto folder = std::filesystem::path(sceneFolder(getpid())) / std::to_string(taskHostGet()) / name.substr(1);
    io::volumeAdd(name.c_str(), {.folder = folder, .capacity = capacity});
}

inline void fileWrite(const std::string& path, const std::string& text)
{
    const io::Descriptor fd(io::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC));
    io::write(fd, text.data(), static_cast<int>(text.size()));
}

inline std::string restOf(int fd)
{
    std::string text;
    char piece[4096];
    for (int count; (count = io::read(fd, piece, sizeof piece)) > 0;)
        text.append(piece, static_cast<std::size_t>(count));
    return text;
}

inline std::string fileRead(const std::string& path)
{
    const io::Descriptor fd(io::open(path.c_str(), O_RDONLY));
    return fd < 0 ? "missing" : restOf(fd);
}

// So many bytes that tell their place.
inline std::string pattern(std::size_t size)
{
    std::string text(size, 0);
    for (std::size_t at = 0; at < size; ++at)
        text[at] = static_cast<char>(at * 31 + at / 251);
    return text;
}
