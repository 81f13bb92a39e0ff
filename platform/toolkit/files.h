// Files as the menus read them, on the board's name space.
#pragma once

#include <cstdio>

// Reads a file; a bare name is taken in the task's current directory.
class ZafDiskFile {
public:
    // Flags 0x21: read, raw bytes.
    ZafDiskFile(const char* name, int flags);
    ~ZafDiskFile();
    ZafDiskFile(const ZafDiskFile&) = delete;
    ZafDiskFile& operator=(const ZafDiskFile&) = delete;

    int Error() const { return m_error; }  // 0: open
    long Length();
    // `from` as for fseek.
    int Seek(long offset, int from);
    // The number of bytes read, fewer at the end of the file.
    int Read(void* bytes, int count);

private:
    FILE* m_file;
    int m_error;
};

// Null on failure.
FILE* ZafFOpen(const char* name, const char* mode);
