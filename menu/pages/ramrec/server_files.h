// What lies on the file server: clips and stills, each a file. A task of its own reads them, because a stick is slow and
// a mainframe that is gone doesn't answer; the menu shows what was read last.
#pragma once

#include "menu/pages/ramrec/transfer_queue.h"
#include "platform/io/device.h"

#include <optional>
#include <vector>

struct ServerFile {
    std::string name;         // without its ending; the recorder takes up to 31 characters of it
    int frames = 0, id = -1;  // the number that it had in its recorder; -1: none
    std::string standard = "unknown";
    bool hasKey = false;
    u8 audioGroups = 0;  // a bit for each
    s64 size = 0, date = 0;
    int line = 0;  // stands for it in tables as long as it is there
};

// Takes what the first bytes of a file tell about the clip or still in it. False: there is none.
bool ParsePixHeader(std::string_view header, ServerFile& file);

enum ESortMode { SORT_BY_NAME, SORT_BY_POSITION };
// Names that are equal then mean the same file.
std::string lowerCase(std::string name);
// Those that were there before keep their lines, and where the order is kept, new ones come before them.
enum EOrder { KEEP_ORDER, SORT_ALL };
std::vector<ServerFile> arranged(std::vector<ServerFile> files, const std::vector<ServerFile>& before, ESortMode mode,
                                 EOrder order);

// In megabytes, negative when the server doesn't know it. Nothing: it isn't there. This waits for it.
std::optional<double> spaceOn(const FileServer& server);

namespace serverFiles {

void visit();      // reads all of them soon, and sorts them anew
void read();       // all of them again: what is new comes first
void readSpace();  // only how much room is left

const std::vector<ServerFile>& of(Images images);
bool areRead();                                   // false: the list may still be another one
int lineAt(Images images, int row);               // -1: the list is shorter now
const ServerFile* find(Images images, int line);  // null: it is gone
std::string space();                              // as text

ESortMode sortMode();
void sortBy(ESortMode mode);

// These wait for the server. False: it refuses. A still's key goes with it.
bool rename(Images images, int line, const std::string& name);
void remove(Images images, const std::string& name);

}  // namespace serverFiles
