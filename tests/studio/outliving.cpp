#include "tests/studio/outliving.h"

#include "peers/mainframe/applications.h"
#include "peers/mainframe/archive.h"

#include <filesystem>
#include <fstream>
#include <sstream>

// What it would store of its application, and the rest of the values.
static void pass(peer::Mainframe& mainframe, peer::Archive& archive)
{
    const std::string stored = archive.isReading ? "" : stateOf(mainframe);
    peer::Bytes state(stored.begin(), stored.end());
    archive.pass(state);
    if (archive.isReading)
        takeState(mainframe, {reinterpret_cast<const char*>(state.data()), state.size()});
    std::vector<TCmdDestObj> objects = mainframe.objects();
    archive.passAll(objects, [&](TCmdDestObj& object) {
        archive.pass(object);
        for (const State kind : {State::operational, State::application, State::environment, State::own}) {
            const auto record = mainframe.unit(object).record(kind);
            peer::Bytes bytes(record.begin(), record.end());
            archive.pass(bytes);
            std::ranges::copy(bytes, record.begin());
        }
    });
    peer::passProduction(mainframe, archive);
}

void keep(peer::Mainframe& mainframe, const std::string& file)
{
    peer::Archive archive;
    pass(mainframe, archive);
    std::ofstream(file).write(reinterpret_cast<const char*>(archive.written().data()),
                              static_cast<std::streamsize>(archive.written().size()));
}

void goOn(peer::Mainframe& mainframe, const std::string& file)
{
    std::stringstream stored;
    stored << std::ifstream(file).rdbuf();
    const std::string state = stored.str();
    peer::Archive archive({reinterpret_cast<const u8*>(state.data()), state.size()});
    pass(mainframe, archive);
}

void replacePanel(const std::string& folder)
{
    for (const char* const disk : {"flash0", "flash1", "flash2", "flash3", "ramdisk", "appdisk"})
        std::filesystem::remove_all(folder + '/' + disk);
    const std::filesystem::directory_iterator files(folder);
    for (const std::filesystem::path& file : std::vector<std::filesystem::path>(begin(files), end(files)))
        if (file.filename().string().starts_with("kept."))  // the memory with a battery
            std::filesystem::remove(file);
}
