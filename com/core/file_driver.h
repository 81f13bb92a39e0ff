// Files without a place on a disk: a driver makes the contents when somebody opens one to read it, and takes them over
// when somebody has written one. It lives as long as the file is open.

#pragma once

#include "com/core/types.h"

#include <string>

class CFileDriver {
public:
    virtual ~CFileDriver() = default;

    // For reading (O_RDONLY), or for writing (O_WRONLY). The name is what follows the path of the file. 0 or -1.
    virtual int Open(int mode, const char* name) = 0;
    virtual bool OpenFailedIsOk() const { return false; }  // then the error log doesn't tell of it

    virtual int Read(char* block, int room);           // the bytes placed there, 0 at the end
    virtual int Write(const char* block, int length);  // -1: the file has no room for them

    // The contents were written wholly, and hold from now on. 0 or -1.
    virtual int Take(int objects) = 0;  // that the header announced

protected:
    std::span<u8> bytes() { return {reinterpret_cast<u8*>(contents.data()), contents.size()}; }
    void add(std::span<const u8> more) { contents.append(reinterpret_cast<const char*>(more.data()), more.size()); }

    std::string contents;
    std::size_t most = SIZE_MAX;  // bytes that can be written
    const char* tooLong = "illegal file size!";

private:
    std::size_t position = 0;  // of the reader
};
