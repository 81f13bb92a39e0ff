/*
 * Opens files through io::fopen and reads them with the C stream functions; without an open file,
 * Length and Read answer 0 and Seek answers -1.
 */
#include "platform/toolkit/files.h"

#include "platform/io/io.h"

#include <strings.h>

ZafDiskFile::ZafDiskFile(const char* name, int) : m_file(ZafFOpen(name, "r")), m_error(m_file ? 0 : errno) {}

ZafDiskFile::~ZafDiskFile()
{
    if (m_file)
        fclose(m_file);
}

long ZafDiskFile::Length()
{
    if (!m_file)
        return 0;
    // The position is put back afterwards, so the length may be asked between two reads.
    const long position = ftell(m_file);
    fseek(m_file, 0, SEEK_END);
    const long length = ftell(m_file);
    fseek(m_file, position, SEEK_SET);
    return length;
}

int ZafDiskFile::Seek(long offset, int from) { return m_file ? fseek(m_file, offset, from) : -1; }

int ZafDiskFile::Read(void* bytes, int count)
{
    return m_file && count > 0 ? static_cast<int>(fread(bytes, 1, static_cast<std::size_t>(count), m_file)) : 0;
}

FILE* ZafFOpen(const char* name, const char* mode) { return name ? io::fopen(name, mode) : nullptr; }
