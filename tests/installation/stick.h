// A USB stick with software for the devices of the installation network.
#pragma once

#include <filesystem>
#include <string>

struct Package {
    int release = 12;
    int application = 4410;
    int version = 3;
    int patch = 7;
};

// Writes a package with its list of files, and answers its folder.
std::filesystem::path packageWrite(const std::filesystem::path& stick, const Package& package = {});
// Makes the list say what the folder holds.
void packageList(const std::filesystem::path& package);

void fileWrite(const std::filesystem::path& file, const std::string& text);
std::string fileRead(const std::filesystem::path& file);

// Every file below, with its path and contents: two trees are the same when these texts are.
std::string treeRead(const std::filesystem::path& folder);
