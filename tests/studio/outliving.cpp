#include "tests/studio/outliving.h"

#include "peers/mainframe/applications.h"
#include "peers/mainframe/archive.h"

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
