// What lies where in the name space.
#pragma once

#include <string>
#include <vector>

namespace io {

bool exists(const std::string& path);
bool isDirectory(const std::string& path);

// All entries of a directory, sorted; none when there is no such directory.
std::vector<std::string> namesIn(const std::string& directory);

}  // namespace io
