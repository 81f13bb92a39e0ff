// The files of the machine that lie around the board, by their paths there. What somebody names may be missing, closed to
// this user, or gone the next moment, so none of these throws. Others don't include <filesystem>, where most calls do.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace io {

bool hostExists(const std::string& path);
// Empty, or why nobody can work in that folder.
std::string hostFolderFault(const std::string& folder);
// False with errno when the folder can't be read to its end.
bool hostNames(const std::string& folder, std::vector<std::string>& names);

// With those above it. 0 or -1 with errno.
int hostMakeFolder(const std::string& folder);
// In one step, also when the power fails; only this user may read it, since there may be passwords in it. 0 or -1.
int hostReplace(const std::string& file, std::string_view contents);
// With all that is in it.
void hostRemove(const std::string& path);

// From the top of the machine, without "..".
std::string hostWhole(const std::string& path);
// Where a link leads; empty when there is none.
std::string hostLinked(const std::string& link);
// A file or folder beside the program that runs here.
std::string hostBesideProgram(const std::string& path);

}  // namespace io
