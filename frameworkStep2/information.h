#pragma once

// What a protocol module says of itself: blocks of text anywhere in its file. A block follows a marker; each field ends
// with '#'. "#&" ends a block, "##" the last one, and what a block leaves out is empty.

#include <string>
#include <string_view>
#include <vector>

struct ModuleInformation {
    std::string configuration, application;
    std::string cep;  // that the module registers
    std::string version, creation;
    std::string driverCep;  // of the driver module that an application module needs

    bool operator==(const ModuleInformation&) const = default;
};

std::vector<ModuleInformation> readInformation(std::string_view file);
int countBlocks(std::string_view file);  // also those that are not read, since they have a slip or follow the last one
