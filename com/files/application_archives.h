// An application has more than its settings: memories, wipes, effects, macros. Each kind of these files lies in a
// directory, and a whole directory travels as one archive. The panel's own archives are files below "/appfiles/"; those
// of applications that the panel keeps for the mainframe lie below "/cpStore/".

#pragma once

#include <span>
#include <string>
#include <string_view>

struct ApplicationFileType {
    std::string_view name;          // of the archive
    std::string_view directory;     // below that of the unit in a stored application
    std::string_view ownDirectory;  // where the panel has such files itself; empty: they are the mainframe's
    std::string_view onlyFile;      // in place of all files of the directory
};
extern const std::span<const ApplicationFileType> applicationFileTypes;

inline constexpr char OWN_ARCHIVES[] = "/appfiles/", STORE_ARCHIVES[] = "/cpStore/";

// Where the parts of an application go that this panel saves: what others write to "/cpStore/", and the list of its
// devices. Empty when none is saved: who still stores his part of another one must not write into what is there.
void SetApplicationDir(std::string directory);

// Does the path lead to an application that a panel keeps? Otherwise the server may be one that the panels don't know.
bool isKeptByPanel(std::string_view path);
// A transfer with it has failed: has that panel left the network? If so, that is known a few seconds later.
bool hasKeeperGone(std::string_view path, const char* host);

// One of the panel's own archives, to a server and back. The path is the unit's directory there, with a separator
// at its end: the archive lies beside it, "...\app3\upk.cp1" for "...\app3\cp1\".
int saveArchive(std::string_view type, std::string_view unitPath, const char* host);  // 0 or -1
// An open file or -1. What has come takes the place of what was there when that is closed.
int loadArchive(std::string_view type, std::string_view unitPath, const char* host);
