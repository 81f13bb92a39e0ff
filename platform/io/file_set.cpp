// A set is written into a directory of its own, which then gets another name: from this moment on the set is whole, and
// its files move into the directory around it. A start that finds the new name moves those that are left. A set that
// replaces all files has a third name before, as long as the old ones are removed.
//
// A whole directory gets its name in the same way, and the one before has another name for a moment. It comes back
// unless the new one is there. The disk has kept each step before the next one begins, in whatever order it works.
#include "platform/io/file_set.h"

#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/io/space.h"
#include "platform/kernel/alone.h"

#include <cstring>
#include <strings.h>

namespace io {
namespace {

constexpr const char *WHOLE_SET = "/set.~whole", *ONLY_SET = "/set.~only", *REPLACED_END = ".~old";

int keepTree(const std::string& path)
{
    if (isDirectory(path))
        for (const std::string& name : namesIn(path))
            if (keepTree(path + '/' + name) != 0)
                return -1;
    return keep(path.c_str());
}

// A stick that is pulled and back at once is settled while somebody may still put a directory in place there.
using AloneWithDirectories = Alone<struct Directories>;

// Within one directory. The disk keeps the new name only with those of the directories above, which may be new as well.
int move(const std::string& from, const std::string& to)
{
    int result = io::rename(from.c_str(), to.c_str());
    for (std::size_t end = from.rfind('/'); result == 0 && end != 0 && end != from.npos; end = from.rfind('/', end - 1))
        result = keep(from.substr(0, end).c_str());
    return result;
}

// The directory before comes back, or goes when the new one is there. It goes by the name of a draft, so that what is
// left of it never comes back.
int settleReplaced(const std::string& directory)
{
    const std::string replaced = directory + REPLACED_END, draft = draftOf(directory);
    if (!isDirectory(replaced))
        return 0;
    if (!isDirectory(directory))
        return move(replaced, directory);
    removeTree(draft);
    if (move(replaced, draft) != 0)
        return -1;
    removeTree(draft);
    return 0;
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

void removeTree(const std::string& path, const std::function<void(const std::string&)>& tell)
{
    const TaskKeep untilRemoved;
    for (const std::string& name : namesIn(path)) {
        if (tell)
            tell(name);
        removeTree(path + '/' + name, tell);
    }
    io::remove(path.c_str());
}

int copyTree(const std::string& from, const std::string& to, const std::string& prefix)
{
    if (!isDirectory(from) || io::mkdir(to.c_str()) != OK)
        return ERROR;
    std::vector<std::string> records;
    for (const std::string& name : namesIn(from)) {
        if (strncasecmp(name.c_str(), prefix.c_str(), prefix.size()))
            continue;
        const std::string source = from + '/' + name, target = to + '/' + name;
        if (name.size() > 4 && !strcasecmp(name.c_str() + name.size() - 4, ".ver"))
            records.push_back(name);
        else if ((isDirectory(source) ? copyTree(source, target) : copy(source.c_str(), target.c_str())) != OK)
            return ERROR;
    }
    for (const std::string& name : records)
        if (copy((from + '/' + name).c_str(), (to + '/' + name).c_str()) != OK)
            return ERROR;
    return OK;
}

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
    if (!isInDraft(directory) && keepTree(draft.path) != 0)
        return -1;
    if (io::rename(draft.path.c_str(), (directory + (others == Others::go ? ONLY_SET : WHOLE_SET)).c_str()) != 0 ||
        (others == Others::go && removeOthers(directory) != 0))
        return -1;
    return outcome(finishSet(directory));
}

std::string draftOf(const std::string& directory) { return directory + DRAFT_END; }

std::string inDraft(const std::string& file)
{
    constexpr int PATIENCE_SECONDS = 120;
    for (std::size_t end = file.find('/', 1); end != file.npos; end = file.find('/', end + 1)) {
        const std::string directory = file.substr(0, end), draft = draftOf(directory);
        if (isDirectory(draft))
            return draft + file.substr(end);
        const auto broken = board().brokenOff.find(directory);
        if (broken != board().brokenOff.end() && ticksSince(broken->second) < PATIENCE_SECONDS * sysClkRateGet())
            return {};
    }
    return file;
}

void breakOffDirectory(const std::string& directory)
{
    board().brokenOff[directory] = ticksUp();
    removeTree(draftOf(directory));
}

int beginDirectory(const std::string& directory)
{
    const Outcome outcome;
    const TaskKeep untilEmpty;
    const std::string draft = draftOf(directory);
    if (settleReplaced(directory) != 0)
        return -1;
    removeTree(draft);
    board().brokenOff.erase(directory);
    return exists(draft) ? fail(EEXIST) : outcome(io::mkdir(draft.c_str()));
}

int placeDirectory(const std::string& directory)
{
    const Outcome outcome;
    const TaskKeep untilPlaced;
    const std::string draft = draftOf(directory), replaced = directory + REPLACED_END;
    const AloneWithDirectories alone;
    if (board().brokenOff.contains(directory) || keepTree(draft) != 0)
        return -1;
    if (isDirectory(directory) && move(directory, replaced) != 0)
        return settleReplaced(directory), -1;
    if (move(draft, directory) != 0) {
        move(directory, draft);
        return settleReplaced(directory), -1;
    }
    settleReplaced(directory);
    return outcome(0);
}

int withdrawDirectory(const std::string& directory)
{
    const Outcome outcome;
    const TaskKeep untilWithdrawn;
    const std::string draft = draftOf(directory);
    if (settleReplaced(directory) != 0)
        return -1;
    removeTree(draft);
    return outcome(move(directory, draft));
}

void settleDrafts(const std::string& directory)
{
    const AloneWithDirectories alone;
    if (isDirectory(directory + ONLY_SET))
        removeOthers(directory);
    if (isDirectory(directory + WHOLE_SET))
        finishSet(directory);
    for (const std::string& name : namesIn(directory)) {
        const std::string path = directory + '/' + name;
        if (name.ends_with(DRAFT_END))
            breakOffDirectory(path.substr(0, path.size() - std::strlen(DRAFT_END)));
        else if (name.ends_with(REPLACED_END))
            settleReplaced(path.substr(0, path.size() - std::strlen(REPLACED_END)));
        else if (isDirectory(path))
            settleDrafts(path);
    }
}

void removeForgottenDrafts(const std::string& justMade)
{
    constexpr time_t DAY = 24 * 60 * 60;
    struct stat now, left;  // by the disk's own clock
    if (io::stat(justMade.c_str(), &now) != 0)
        return;
    const std::string directory = justMade.substr(0, justMade.rfind('/'));
    for (const std::string& name : namesIn(directory))
        if (const std::string path = directory + '/' + name;
            name.ends_with(DRAFT_END) && io::stat(path.c_str(), &left) == 0 && left.st_mtime + DAY < now.st_mtime)
            io::unlink(path.c_str());
}

}  // namespace io
