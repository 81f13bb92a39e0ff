#include "com/core/file_driver.h"

#include "com/logs/error_log.h"

#include <algorithm>

int CFileDriver::Read(char* block, int room)
{
    const auto count = contents.copy(block, static_cast<std::size_t>(std::max(room, 0)), position);
    position += count;
    return static_cast<int>(count);
}

int CFileDriver::Write(const char* block, int length)
{
    if (static_cast<std::size_t>(length) > most - contents.size()) {
        SYSTEM_ERROR("%s", tooLong);
        return -1;
    }
    contents.append(block, static_cast<std::size_t>(length));
    return length;
}
