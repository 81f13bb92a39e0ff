// Archives: the files of a directory as one stream, each after a head with its name, time and length.

#pragma once

#include "com/core/types.h"
#include "platform/io/file_set.h"

#include <string>
#include <string_view>

struct FileHead {
    u8 name[16];  // up to 15 characters, then zeros
    Stored<u32> time;
    Stored<u32> length;  // all bits set: to the end of the stream
};
static_assert(sizeof(FileHead) == 24);

// Of all files in the directory, or of one that may be an object. What can't be read is left out.
std::string packArchive(const std::string& directory, std::string_view onlyFile = {});

// The files replace those of their names as a set. False: one has no proper name, the stream ends inside of one, or
// there is no room for them. They replace all other files as well where an archive stands for the whole directory, and
// then only if nothing was wrong with it.
bool unpackArchive(std::span<const u8> stream, const std::string& directory, io::Others others = io::Others::stay);
