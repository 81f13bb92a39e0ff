// Volumes and files for scenes with transfers.
#pragma once

#include "platform/io/device.h"
#include "platform/io/io.h"

#include <filesystem>
#include <string>

// Gives the caller's board a volume in a folder of this process that is new and empty.
inline void diskAdd(const std::string& name, std::int64_t capacity = 0)
{
    const auto folder = std::filesystem::temp_directory_path() /
                        ("net_test_" + std::to_string(getpid()) + "_" + std::to_string(taskHostGet())) / name.substr(1);
    std::filesystem::remove_all(folder);
    io::volumeAdd(name.c_str(), {.folder = folder, .capacity = capacity});
}

inline void disksRemove()
{
    for (int board = 0; board < 4; ++board)
        std::filesystem::remove_all(std::filesystem::temp_directory_path() /
                                    ("net_test_" + std::to_string(getpid()) + "_" + std::to_string(board)));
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
