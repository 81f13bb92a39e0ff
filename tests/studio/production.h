// The productions on the panel's stick: applications that are saved and loaded whole.

#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace production {

// An empty stick below the board's folder, and the servers through which a mainframe brings its part of an application.
void plugStick(const std::string& folder);

// What the network loses on the way to the mainframe is asked for again. Answers what is wrong in the end, or nothing.
std::string save(std::string_view name);
std::string load(std::string_view name);

std::vector<std::string> all();

// The mainframe's settings of the installation, which lie beside the productions.
void storeInstallation();
void loadInstallation();

}  // namespace production
