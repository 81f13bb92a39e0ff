#include "com/files/running_application.h"

#include "com/core/database.h"
#include "com/core/lines.h"
#include "com/core/tasks.h"
#include "com/core/text.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/settings/application_settings.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"

#include <algorithm>
#include <ranges>
#include <zlib.h>

namespace running {

static constexpr TCmdDestObj SETTINGS = CAppSettings::ADDRESS;
static constexpr char MEMORY[] = "/ramdisk/lastappl.txt";  // three lines for each: directory, number and place

static void addTo(uLong& sum, const std::string& path, std::string_view beginning = "")
{
    std::string contents;
    io::readWhole(path.c_str(), contents);
    for (const std::string& name : io::namesIn(path))
        if (name.starts_with(beginning)) {
            contents += name;
            addTo(sum, path + '/' + name);
        }
    sum = crc32_z(sum, reinterpret_cast<const Bytef*>(contents.data()), contents.size());
}

Application applicationAt(const std::string& directory)
{
    uLong sum = 0;
    addTo(sum, directory, "cp");
    return {directory, std::to_string(sum)};
}

TAppSet settings()
{
    const ModelLock model;
    const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(SETTINGS);
    return settings->appSet();
}

bool isNamed(const std::string& directory)
{
    TAppSet now = settings();
    return now.serverAddress == CIPAddress::GetInstance()->MyAddress() && !storeText(now.storageLocation, directory);
}

void namePlace(u32 server, std::string_view directory)
{
    const ModelLock model;
    CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation, Stored<u32>(server),
                          directory);
}

static std::vector<Application> allNoted()
{
    std::string text;
    io::readWhole(MEMORY, text);
    std::vector<Application> all;
    for (std::string_view left = text; !left.empty();) {
        Application one{std::string(takeLine(left)), std::string(takeLine(left))};
        if (const std::string_view other = takeLine(left); !other.empty())
            one.place = other;
        all.push_back(one);
    }
    return all;
}

static void write(const std::vector<Application>& all)
{
    std::string text;
    for (const Application& one : all)
        text += one.directory + '\n' + one.number + '\n' + one.place + '\n';
    io::writeWhole(MEMORY, text);
}

void note(const Application& next)
{
    std::vector<Application> all = allNoted();
    if (!isNamed(next.place))  // yet: what was noted for it, or for places before, is over
        std::erase_if(all, [](const Application& one) { return !isNamed(one.place); });
    all.push_back(next);
    write(all);
}

void noteOnly(const Application& one) { write({one}); }

// Of several that have a place the one that was noted last runs.
template <class Condition>
static Application lastThere(Condition hasPlace)
{
    for (const Application& one : allNoted() | std::views::reverse)
        if (hasPlace(one.place) && io::isDirectory(one.directory) && applicationAt(one.directory).number == one.number)
            return one;
    return {};
}

void noteMove(const std::string& from, const std::string& to)
{
    std::vector<Application> all = allNoted();
    for (const Application& one : allNoted())
        if (one.directory == from && lastThere([&](const std::string& place) { return place == one.place; }) == one) {
            const Application moved{to, one.number, one.place};
            std::erase(all, moved);  // it had this name before
            all.push_back(moved);
        }
    write(all);
}

Application find() { return lastThere(isNamed); }

bool mayBeMisplaced() { return std::ranges::any_of(allNoted(), &Application::isMisplaced); }

std::string directoryNotedLast()
{
    for (const Application& one : allNoted() | std::views::reverse)
        if (!one.isMisplaced())
            return one.directory;
    return {};
}

}  // namespace running
