// A set is written into a directory of its own, which then gets another name: from this moment on the set is whole, and
// its files move into the directory around it. A start that finds the new name moves those that are left. A set that
// replaces all files has a third name before, as long as the old ones are removed.
#include "platform/io/file_set.h"

#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/io/space.h"

namespace io {
namespace {

constexpr const char *WHOLE_SET = "/set.~whole", *ONLY_SET = "/set.~only";

// With all that is in it, when it is a directory.
void removeTree(const std::string& path)
{
    if (const Place place = placeOf(path.c_str()); place.volume && isDirectory(path))
        empty(*place.volume, place.path);
    io::remove(path.c_str());
}

// Moves the files of a whole set into the directory that it stands in. One that can't replace what is there is lost.
int finishSet(const std::string& directory)
{
    const TaskKeep untilFinished;
    const std::string set = directory + WHOLE_SET;
    int result = 0;
    for (const std::string& name : namesIn(set))
        result |= replace((set + '/' + name).c_str(), (directory + '/' + name).c_str());
    removeTree(set);
    return result;
}

int removeOthers(const std::string& directory)
{
    const TaskKeep untilRemoved;
    for (const std::string& name : namesIn(directory))
        if (const std::string path = directory + '/' + name; !isDirectory(path) && io::remove(path.c_str()) != 0)
            return -1;
    return io::rename((directory + ONLY_SET).c_str(), (directory + WHOLE_SET).c_str());
}

// The directory in which a set is written. Unless it is renamed it goes with its owner.
struct SetDraft {
    explicit SetDraft(const std::string& directory) : path(directory + "/set" + DRAFT_END) {}
    SetDraft(const SetDraft&) = delete;
    SetDraft& operator=(const SetDraft&) = delete;
    ~SetDraft()
    {
        const TaskKeep untilRemoved;
        const int before = errno;
        removeTree(path);
        errno = before;
    }

    const std::string path;
};

}  // namespace

int writeSet(const std::string& directory, std::span<const NamedContents> files, Others others)
{
    const Outcome outcome;
    if (files.empty() && others == Others::stay)
        return 0;
    if (files.size() == 1 && others == Others::stay)
        return writeWhole((directory + '/' + files[0].name).c_str(), files[0].contents);
    const SetDraft draft(directory);
    if (io::mkdir(draft.path.c_str()) != 0)
        return -1;
    for (const NamedContents& file : files)
        if (writeWhole((draft.path + '/' + file.name).c_str(), file.contents) != 0)
            return -1;
    if (io::rename(draft.path.c_str(), (directory + (others == Others::go ? ONLY_SET : WHOLE_SET)).c_str()) != 0 ||
        (others == Others::go && removeOthers(directory) != 0))
        return -1;
    return outcome(finishSet(directory));
}

void settleDrafts(const std::string& directory)
{
    if (isDirectory(directory + ONLY_SET))
        removeOthers(directory);
    if (isDirectory(directory + WHOLE_SET))
        finishSet(directory);
    for (const std::string& name : namesIn(directory)) {
        const std::string path = directory + '/' + name;
        if (name.ends_with(DRAFT_END))
            removeTree(path);
        else if (isDirectory(path))
            settleDrafts(path);
    }
}

}  // namespace io
