// What the sources of this folder share: the name space of a board, and where a path leads in it.
#pragma once

#include "platform/io/device.h"

#include <array>
#include <cerrno>
#include <map>

namespace io {

// A name of the name space. Exactly one of `volume`, `alias` and `open` is set.
struct Entry {
    std::string name;
    std::shared_ptr<Volume> volume{};
    std::string alias{};
    std::function<std::shared_ptr<File>(const char* rest, int flags, int mode, bool create)> open{};
    std::function<int(const char* rest)> remove{};
    const Device* device = nullptr;
};

// Everything that belongs to one board of the LAN.
struct Board {
    std::vector<Entry> entries;
    std::string directory = "/flash";
    std::array<int, 3> standard{0, 1, 2};              // 0 to 2 mean the console
    std::map<int, std::array<int, 3>> standardOfTask;  // -1: the global one
    std::vector<int> logOutputs;
    std::map<std::string, s64> brokenOff;  // directories, and when their drafts were

    Entry* find(std::string_view name);
    // -1 (EEXIST) when the name is taken.
    int add(Entry entry);
    int remove(std::string_view name);
};

// The caller's board. Never destroyed: files are written until the very end of the process.
Board& board();
std::map<int, Board>& boards();

// Where a path leads: to a path on a volume, or to a device with the rest of the name.
struct Place {
    std::shared_ptr<Volume> volume;
    std::string path;
    Entry device;

    explicit operator bool() const { return volume || device.open; }
};

// No place with errno when the path leads nowhere.
Place placeOf(const char* path);

// Puts errno back when a call succeeds, whatever it tried on its way.
class Outcome {
public:
    template <class T>
    T operator()(T result) const
    {
        if (result != T(-1))
            errno = before;
        return result;
    }

private:
    const int before = errno;
};

// Lets waiting news and better tasks in. Whatever may wait does this also when it need not: otherwise a task that
// always finds something to read would shut all others out.
void pointOfChange(int ticks);

// Ends the names of files and directories that are still being written. No file that somebody names ends so.
inline constexpr const char* DRAFT_END = ".~new";
// Does it lie in a directory that is still being written?
inline bool isInDraft(std::string_view path) { return path.find(std::string(DRAFT_END) + '/') != path.npos; }

// Removes everything that is in a directory. 0 or -1.
int empty(Volume& volume, const std::string& path);

// -1 with this errno.
inline int fail(int reason)
{
    errno = reason;
    return -1;
}

// The console itself: 0 and 1 its input and output, 2 its errors.
std::shared_ptr<File> consoleFile(int number);
// True for the shell's task and one that has taken the input; all others find its end at once.
bool mayReadConsole();
// The descriptor that 0, 1 or 2 stand for in the calling task; they themselves mean the console.
int standardOf(int number);
// A closed descriptor is nobody's standard input or output any longer.
void standardForget(int fd);

}  // namespace io
