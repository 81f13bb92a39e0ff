/*
 * Lists the clips and stills on a file server, and renames and deletes them there. Reading happens
 * in a task of its own: ask() notes in s_wanted what is needed and wakes readServer(), which
 * builds a new Listing and puts it into s_read. The menu's questions first go through takeNews(),
 * which arranges a new listing into s_shown. There each file has a line number that stays with it
 * through later readings and sortings, so a selection can be kept by line. Renaming and deleting
 * work on the disk at once and then ask for another reading.
 */
#include "menu/pages/ramrec/server_files.h"

#include "com/core/tasks.h"
#include "installation/master/config_master.h"
#include "menu/device_control/slave_events.h"
#include "menu/pages/home/mainframe_disk.h"
#include "platform/io/device.h"
#include "platform/io/listing.h"
#include "platform/toolkit/files.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <optional>
#include <tuple>

// Answers false and leaves the file as it was when the header isn't one of these. Otherwise it
// changes only the values that the header mentions.
bool ParsePixHeader(std::string_view header, ServerFile& file)
{
    constexpr std::string_view MAGIC = "device:VQ70\r\nREZODARIV_MF\r\nBIN_PIX";
    // Two texts, each with a zero behind it, and four bytes between them.
    const std::size_t first = header.find('\0');
    // The 5 are the zero and the four bytes: with the first zero at 40, the second text begins at
    // 45.
    const std::size_t last = first == header.npos ? first : header.find('\0', first + 5);
    if (last == header.npos || !header.starts_with(MAGIC))
        return false;

    // A copy, because sscanf needs a zero at the end and a string_view promises none.
    const std::string text(header.substr(first + 5, last - first - 5));
    const auto has = [&](const char* word) { return text.find(word) != text.npos; };
    const auto number = [&](const char* word, int& value) {
        if (const std::size_t at = text.find(word); at != text.npos)
            std::sscanf(&text[at + std::strlen(word)], "=%d", &value);
    };
    // The search minds capitals, so it doesn't stop at "kNumframes".
    number("numframes", file.frames);
    number("ID", file.id);
    int lines;
    char standard[64];  // "1080x50i" or the name alone
    // "standard=1080x50i" matches the first pattern and leaves "50i"; a name without lines fails
    // at the %d, and the second pattern takes it whole. The 63 leaves room for the closing zero.
    if (const std::size_t at = text.find("standard"); at != text.npos)
        if (std::sscanf(&text[at], "standard=%dx%63s", &lines, standard) == 2 ||
            std::sscanf(&text[at], "standard=%63s", standard) == 1)
            file.standard = standard;
    file.hasKey = has("kNumframes");
    const char* const groups[]{"aAGroup", "aBGroup", "aCGroup", "aDGroup"};
    // Group A is bit 0: a header with the groups A and C sets 1 + 4 = 5.
    for (int bit = 0; bit < 4; ++bit)
        file.audioGroups |= static_cast<u8>(has(groups[bit]) << bit);
    return true;
}

namespace {

// The visit and the reading are copied from the request, so the menu can tell which request a
// listing answers.
struct Listing {
    FileServer server;
    std::vector<ServerFile> files[2] = {};  // clips and stills
    std::optional<double> megabytes = {};   // that are left
    int visit = 0;                          // of the operator, who finds all files sorted when he comes
    int reading = 0;                        // of all files
};

// --- reading, beside the menu ----------------------------------------------------------------------------------------

bool endsIn(std::string_view name, std::string_view end)
{
    // A name that is nothing but the ending doesn't count, so no file gets an empty name.
    return name.size() > end.size() && io::sameName(name.substr(name.size() - end.size()), end);
}

// The head of a file that has not changed is known.
ServerFile readFile(const std::string& path, const std::string& name, const std::vector<ServerFile>& known)
{
    struct stat info {};
    ServerFile file{.name = name};
    // A file that can't be examined is still listed, by its name alone.
    if (io::stat(path.c_str(), &info) != OK)
        return file;
    file.size = info.st_size;
    file.date = info.st_mtime;
    // Name, size and date must all agree. Then the earlier result is taken over, and the file
    // needn't be opened.
    const auto found = std::ranges::find(known, name, &ServerFile::name);
    if (found != known.end() && found->size == file.size && found->date == file.date)
        return *found;
    std::array<char, 1024> header;
    ZafDiskFile contents(path.c_str(), 0x21);
    // An error while opening or reading becomes a length of 0. The parser refuses that, and the
    // file keeps its size and date.
    const int count = contents.Error() ? 0 : contents.Read(header.data(), static_cast<int>(header.size()));
    ParsePixHeader({header.data(), static_cast<std::size_t>(std::max(count, 0))}, file);
    // On an SD mainframe the header has no say in this; readDirectory() decides it from the key
    // files.
    file.hasKey &= isHDMainframe();
    return file;
}

std::vector<ServerFile> readDirectory(const FileServer& server, Images images, const std::vector<ServerFile>& known)
{
    std::vector<ServerFile> files;
    std::vector<std::string> keys;
    const std::string path = server.directory(images);
    for (const std::string& whole : io::namesIn(path)) {
        if (!endsIn(whole, PICTURE_END))
            continue;
        const std::string name = whole.substr(0, whole.size() - std::string_view(PICTURE_END).size());
        // A still's key is no entry of its own, on either mainframe.
        if (images.areStills && endsIn(name, KEY_END))
            keys.push_back(name.substr(0, name.size() - std::string_view(KEY_END).size()));
        else
            files.push_back(readFile(path + "/" + whole, name, known));
    }
    // A second pass, because the directory may name a key after its still.
    for (ServerFile& file : files)  // the SD mainframe has keys in files of their own
        if (isSDMainframe())
            file.hasKey =
                std::ranges::any_of(keys, [&](const std::string& key) { return io::sameName(key, file.name); });
    return files;
}

struct {
    SEM_ID wake = nullptr;
    bool all = false;
    FileServer server;
    int visit = 0, reading = 0;
} s_wanted;
std::shared_ptr<const Listing> s_read;  // last

void readServer()
{
    while (semTake(s_wanted.wake, WAIT_FOREVER) == OK) {
        // Cleared before the work begins, so a request that comes during the reading sets it again
        // and gets a round of its own.
        const bool isAll = std::exchange(s_wanted.all, false);
        const std::shared_ptr<const Listing> before = s_read;
        const FileServer server = s_wanted.server;
        const int visit = s_wanted.visit, reading = s_wanted.reading;
        // For the same server it starts from the last result, so asking for the space alone keeps
        // the files. Another server starts empty.
        const auto fresh = std::make_shared<Listing>(before && before->server == server ? *before : Listing{server});
        fresh->visit = visit;
        fresh->reading = reading;
        // The disk has to be mounted before its space or its directories are asked for.
        if (server.isRemote)
            mountMainframeDisk(false);
        fresh->megabytes = spaceOn(server);
        // Each old list serves as the known files for its own successor.
        for (const Images images : {clips, stills})
            if (auto& files = fresh->files[images.areStills]; isAll)
                files = readDirectory(server, images, files);
        // Handed over only when it is complete. An older listing lives on as long as s_shown
        // refers to it.
        s_read = fresh;
        semGive(semBSignalMenu);
    }
}

// A stick has come or gone.
class Watch : public CYMSubscriber {
public:
    Watch() { CYMSlaveEventDispatcher::GetInstance()->subscribe(this, MASTER_MASS_STORAGE, 0); }
    void receiveAd(EPublisherType, unsigned) override { serverFiles::read(); }
};

void ask(bool all)
{
    constexpr int PRIORITY = 215, STACK = 60000;
    // The first request sets everything up. The semaphore must exist before the task, which waits
    // for it at once.
    if (!s_wanted.wake) {
        s_wanted.wake = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
        taskSpawn("tRRFiles", PRIORITY, 0, STACK, readServer);
        new Watch;  // for as long as the menu runs
    }
    s_wanted.server = CYMRamTransferHandler::GetInstance()->server;
    // Added to what is waiting, so a request for the space doesn't cancel a full reading that
    // hasn't begun.
    s_wanted.all |= all;
    // Counts full readings only; areRead() waits for this number to come back in a listing.
    s_wanted.reading += all;
    semGive(s_wanted.wake);
}

// --- what the menu shows ---------------------------------------------------------------------------------------------

struct {
    // The listing itself is const. The lists beside it are copies that the menu may sort and
    // rename in.
    std::shared_ptr<const Listing> from;
    std::vector<ServerFile> files[2];
} s_shown;
ESortMode s_sortMode = SORT_BY_NAME;

void takeNews()
{
    // Static, so that it is the same pointer each time: otherwise the comparison below would find
    // news at every call.
    static const auto nothing = std::make_shared<const Listing>();
    const bool isWanted = s_read && s_read->server == CYMRamTransferHandler::GetInstance()->server;
    const std::shared_ptr<const Listing> news = isWanted ? s_read : nothing;
    if (s_shown.from == news)
        return;
    // On the same server the files keep their lines. Their order is kept too as long as the visit
    // is the same, so rows don't jump under the operator's finger.
    const bool isSameServer = s_shown.from && s_shown.from->server == news->server,
               goesOn = isSameServer && s_shown.from->visit == news->visit;
    s_shown.from = news;
    for (const int kind : {0, 1}) {
        const std::vector<ServerFile> before =
            isSameServer ? std::move(s_shown.files[kind]) : std::vector<ServerFile>();
        s_shown.files[kind] = arranged(news->files[kind], before, s_sortMode, goesOn ? KEEP_ORDER : SORT_ALL);
    }
}

}  // namespace

std::optional<double> spaceOn(const FileServer& server)
{
    struct statfs volume {};
    if (io::statfs(server.volume(), &volume) != OK)
        return {};
    constexpr double KILO = 1024;
    // Megabytes, as the block size and the number of blocks are each divided by 1024: 4096 bytes
    // and 262144 blocks give 4 * 256 = 1024. The cast to s64 lets a count below zero show as
    // negative.
    return static_cast<double>(volume.f_bsize) / KILO * (static_cast<double>(static_cast<s64>(volume.f_bavail)) / KILO);
}

// Only A to Z change; all other bytes stay as they are.
std::string lowerCase(std::string name)
{
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; });
    return name;
}

std::vector<ServerFile> arranged(std::vector<ServerFile> files, const std::vector<ServerFile>& before, ESortMode mode,
                                 EOrder order)
{
    // Shared by all lists and never set back, so a clip and a still can't get the same new line.
    // The first one is 1.
    static int lastLine = 0;
    // The keys point into the names of `before`, which must stay unchanged until the end. The
    // files to sort are a copy, so a list can be passed as its own predecessor.
    std::map<std::string_view, int> places;
    for (int place = 0; const ServerFile& file : before)
        places.emplace(file.name, place++);
    const auto placeOf = [&](const ServerFile& file) {
        const auto found = places.find(file.name);
        return found == places.end() ? -1 : found->second;
    };
    // With KEEP_ORDER the old place decides first, and new files, at -1, come before all others.
    // Then ids below 0 go last: 7, -1 and 3 become 3, 7 and -1. The name decides between equals.
    const auto rank = [&](const ServerFile& file) {
        const int position = mode == SORT_BY_POSITION ? file.id : 0;
        return std::tuple(order == KEEP_ORDER ? placeOf(file) : 0, position < 0, position, lowerCase(file.name));
    };
    std::ranges::stable_sort(files, {}, rank);
    for (ServerFile& file : files) {
        // A known file brings its line along, wherever it has been sorted to.
        const int place = placeOf(file);
        file.line = place >= 0 ? before[static_cast<std::size_t>(place)].line : ++lastLine;
    }
    return files;
}

void serverFiles::read() { ask(true); }
void serverFiles::visit()
{
    // The changed number makes takeNews() sort everything once the new listing arrives.
    ++s_wanted.visit;
    read();
}
void serverFiles::readSpace() { ask(false); }

// The reference leads into s_shown, so a later question can change the list behind it. Don't keep
// it.
const std::vector<ServerFile>& serverFiles::of(Images images)
{
    takeNews();
    return s_shown.files[images.areStills];
}

bool serverFiles::areRead()
{
    takeNews();
    return s_shown.from->reading == s_wanted.reading;
}

int serverFiles::lineAt(Images images, int row)
{
    const auto& files = of(images);
    // No line is ever -1, so the answer can't be mistaken for a file.
    return row >= 0 && row < std::ssize(files) ? files[static_cast<std::size_t>(row)].line : -1;
}

const ServerFile* serverFiles::find(Images images, int line)
{
    const auto& files = of(images);
    const auto found = std::ranges::find(files, line, &ServerFile::line);
    return found == files.end() ? nullptr : &*found;
}

std::string serverFiles::space()
{
    constexpr double GIGABYTE = 1024;
    takeNews();
    const std::optional<double>& left = s_shown.from->megabytes;
    if (!left)
        return "n/a";
    char text[32];
    // From 1024 megabytes on it is shown in gigabytes: 1536 reads "1.50 GB".
    std::snprintf(text, sizeof text, *left >= GIGABYTE ? "%.2f GB" : "%.2f MB",
                  *left >= GIGABYTE ? *left / GIGABYTE : *left);
    return *left < 0 ? "??? MB" : text;
}

ESortMode serverFiles::sortMode() { return s_sortMode; }
void serverFiles::sortBy(ESortMode mode)
{
    s_sortMode = mode;
    // A listing that has just come is taken first, with the new mode already set.
    takeNews();
    for (auto& files : s_shown.files)
        files = arranged(files, files, mode, SORT_ALL);
}

// --- changing them ---------------------------------------------------------------------------------------------------

static void removeFile(const std::string& path)
{
    // The server can answer an empty path for a name, and then there is nothing to delete.
    if (!path.empty())
        io::unlink(path.c_str());
}

bool serverFiles::rename(Images images, int line, const std::string& name)
{
    takeNews();
    auto& files = s_shown.files[images.areStills];
    const auto file = std::ranges::find(files, line, &ServerFile::line);
    const FileServer& server = CYMRamTransferHandler::GetInstance()->server;
    const std::string target = server.file(images, name);
    // Refused when the line has gone, when the server has no path for the name, or when nothing
    // would change.
    if (file == files.end() || target.empty() || file->name == name)
        return false;
    // Another file that has the name is replaced: the operator has agreed.
    const bool isItself = io::sameName(file->name, name);
    // If both names count as the same, source and target can be one file, so it is only renamed
    // and nothing is replaced.
    if (const std::string source = server.file(images, file->name);
        (isItself ? io::rename(source.c_str(), target.c_str()) : io::replace(source.c_str(), target.c_str())) != OK)
        return false;
    // The key of the still that was replaced must go first. Otherwise a still without a key would
    // take it over.
    if (images.areStills && !isItself)
        removeFile(server.file(images, name + KEY_END));
    if (images.areStills)  // its key may lie there, whether this mainframe uses it or not
        io::rename(server.file(images, file->name + KEY_END).c_str(), server.file(images, name + KEY_END).c_str());
    // This moves the entries, so `file` is no longer valid and the line is looked up again below.
    std::erase_if(files, [&](const ServerFile& other) { return other.line != line && io::sameName(other.name, name); });
    std::ranges::find(files, line, &ServerFile::line)->name = name;  // it keeps its place
    // The new name is in s_shown already, so the coming listing finds the file's place and line by
    // it.
    read();
    return true;
}

void serverFiles::remove(Images images, const std::string& name)
{
    const FileServer& server = CYMRamTransferHandler::GetInstance()->server;
    removeFile(server.file(images, name));
    if (images.areStills)
        removeFile(server.file(images, name + KEY_END));
    // The entry stays in the list until this reading has arrived.
    read();
}
