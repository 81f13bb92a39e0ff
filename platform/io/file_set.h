// What a power failure may not leave half done: files that belong together, and files that were still being written.
#pragma once

#include <span>
#include <string>
#include <string_view>

namespace io {

struct NamedContents {
    std::string name;
    std::string_view contents;
};

// Replaces files of one directory as a set. When the power goes meanwhile, the directory has all of the old files
// after the next start, or all of the new ones. 0 or -1: then none is replaced, or one could not take the place of
// what is there.
enum class Others : bool { stay, go };  // the files that are not in the set; directories always stay
int writeSet(const std::string& directory, std::span<const NamedContents> files, Others others = Others::stay);

// What a start does with each volume before anybody writes: puts the rest of a set in place, and removes drafts.
void settleDrafts(const std::string& directory);

}  // namespace io
