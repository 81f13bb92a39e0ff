#include "com/files/settings_file.h"

#include "com/core/tasks.h"

#include <fcntl.h>

int CSettingsFileDriver::Open(int mode, const char*)
{
    const ModelLock model;
    if (mode == O_RDONLY)
        contents = ownText() + objects.text();
    return 0;
}

int CSettingsFileDriver::Read(char* block, int room)
{
    return lines.Read(block, room, [this](std::string& to) {
        to += contents;
        return !std::exchange(contents, {}).empty();
    });
}

int CSettingsFileDriver::Write(const char* block, int length)
{
    lines.Write({block, static_cast<std::size_t>(length)}, [this](std::string_view line) { ParseLine(line); });
    return length;
}

int CSettingsFileDriver::Take(int)
{
    if (!lines.GetLastLine().empty())
        ParseLine(lines.GetLastLine());
    const ModelLock model;
    driveOwn();
    objects.drive();
    return 0;
}

TextSection CSettingsFileDriver::DetectSectionKey(std::string_view name)
{
    const TextSection own = ownSection(name);
    return own.lines.empty() ? objects.section(name) : own;
}
