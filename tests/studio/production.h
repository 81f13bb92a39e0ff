// The productions on the panel's stick: applications that are saved and loaded whole.

#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace production {

// What the network loses on the way to the mainframe is asked for again. Answers what is wrong in the end, or nothing.
std::string save(std::string_view name);
std::string load(std::string_view name);

std::vector<std::string> all();

}  // namespace production
