#include "panel/settings/running_application.h"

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

std::string asKept(std::string_view text, std::size_t fieldSize)
{
    std::vector<u8> field(fieldSize);
    storeText(field, text);
    return std::string(textIn(field));
}

Place place()
{
    const ModelLock model;
    const CAppSettings* const settings = CDataBase::GetInstance()->GetEntry(SETTINGS);
    const TAppSet& now = settings->appSet();
    return {now.serverAddress, std::string(textIn(now.storageLocation))};
}

Place placeHere(const std::string& directory)
{
    return {CIPAddress::GetInstance()->MyAddress(), asKept(directory, sizeof TAppSet::storageLocation)};
}

void tell(const Place& place)
{
    const ModelLock model;
    CCommandSender().Send(TO_MAINFRAME, AC_SET_ABSOLUTE, SETTINGS, CAppSettings::StorageLocation,
                          Stored<u32>(place.server), std::string_view(place.directory));
}

Applications candidates()
{
    std::string text;
    io::readWhole(MEMORY, text);
    const Place now = place();
    Applications all;
    for (std::string_view left = text; !left.empty();) {
        Application one{std::string(takeLine(left)), std::string(takeLine(left))};
        if (const std::string_view other = takeLine(left); !other.empty())
            one.place = other;
        if (placeHere(one.place) == now)
            all.push_back(one);
    }
    return all;
}

void remember(const Applications& all)
{
    std::string text;
    for (const Application& one : all)
        text += one.directory + '\n' + one.number + '\n' + one.place + '\n';
    io::writeWhole(MEMORY, text);
}

std::optional<Application> find()
{
    for (const Application& one : candidates() | std::views::reverse)
        if (io::isDirectory(one.directory) && applicationAt(one.directory).number == one.number)
            return one;
    return {};
}

}  // namespace running
