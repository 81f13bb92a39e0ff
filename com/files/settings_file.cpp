#include "com/files/settings_file.h"

#include "com/core/lines.h"
#include "com/core/tasks.h"

#include <fcntl.h>

int CSettingsFileDriver::Open(int mode, const char*)
{
    const ModelLock model;
    if (mode == O_RDONLY)
        contents = ownText() + objects.text();
    return 0;
}

int CSettingsFileDriver::Take(int)
{
    for (std::string_view left = contents; !left.empty();)
        ParseLine(takeLine(left));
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
