// What a power failure or a pulled stick may not leave half done: files that belong together, a directory with all that
// is in it, and files that were still being written.
#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

namespace io {

struct NamedContents {
    std::string name;
    std::string_view contents;
};

// Replaces files of one directory as a set. When the power goes meanwhile, the directory has all of the old files
// after the next start, or all of the new ones. 0 or -1: then none is replaced, or one could not take the place of
// what is there.
enum class Others : bool { stay, go };  // the files that are not in the set; directories always stay
int writeSet(const std::string& directory, std::span<const NamedContents> files, Others others = Others::stay);

// A directory that is there whole or not at all, with all that is in it: beginDirectory() makes an empty draft of it
// that others fill, and placeDirectory() puts that in its place once it is whole and the disk has kept it. Until then,
// or when this answers -1, the one before stays. What is withdrawn is a draft again, which its owner removes.
std::string draftOf(const std::string& directory);
int beginDirectory(const std::string& directory);
int placeDirectory(const std::string& directory);
int withdrawDirectory(const std::string& directory);
// Removes the draft of one that won't become whole. Those who fill it may not know that yet.
void breakOffDirectory(const std::string& directory);
// Where others write a file that belongs in such a directory: in the draft while there is one, and readers have the one
// before. Empty for two minutes after it was broken off: what comes late would spoil the one before.
std::string inDraft(const std::string& file);

// Removes a file, or a directory with all that is in it. `tell` gets the name of each entry before.
void removeTree(const std::string& path, const std::function<void(const std::string&)>& tell = {});

// Copies what is in a directory, its version record last: a copy that breaks off is not taken for the new version. With
// a prefix only names that begin with it count. 0 or -1.
int copyTree(const std::string& from, const std::string& to, const std::string& prefix = "");

// No list shows names that stand for something unfinished, and nobody gives them.
inline bool isUnfinished(std::string_view name) { return name.find(".~") != name.npos; }

// What a start or a plug does with each volume before anybody writes: puts the rest of a set in place, brings back a
// directory that was being replaced, and removes drafts.
void settleDrafts(const std::string& directory);

// On a disk that others write to as well nobody may do so. Beside a file that was just made, this removes those drafts
// that have been left alone for a day.
void removeForgottenDrafts(const std::string& justMade);

}  // namespace io
