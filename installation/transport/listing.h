// The listing of a directory tree, written to a RAM disk of its own and gone with the object. Master and slave compare
// trees by their listings, and the master copies along one.

#pragma once

#include "platform/kernel/numbers.h"

#include <string>

class TreeListing {
public:
    // `elsewhere` takes the file when there is no memory for the disk.
    TreeListing(std::string newDisk, u32 bytes, const std::string& file, const std::string& elsewhere = {});
    ~TreeListing();
    TreeListing(const TreeListing&) = delete;
    TreeListing& operator=(const TreeListing&) = delete;

    bool write(const char* directory) const;
    const char* path() const { return name.c_str(); }
    bool isOnDisk() const { return !disk.empty(); }

private:
    std::string disk, name;
};

// `caller` is named when they differ.
bool sameFiles(const char* oneList, const char* otherList, const char* caller);
