// What stands in a panel's error log and isn't explained by a start: each one is told, and the first found nothing of an
// earlier life.

#pragma once

#include <fstream>
#include <regex>
#include <string>

inline std::string riddlesIn(const std::string& errorLog)
{
    static const std::regex known(
        "|[0-9]{2}-[0-9]{2}-[0-9]{4}  [0-9:]{8}( created\\.)?|Reset Ident => POWER_ON .*"
        "|Current SoftwareVersion: .*|    CacheEnvironmentProfile: open failed"
        "|    CMixer :: CheckVideoObjects: new SW-Version detected, |\tclear VideoObjects, .*");
    std::ifstream log(errorLog);
    std::string riddles;
    for (std::string line; std::getline(log, line);)
        if (!std::regex_match(line, known))
            riddles += line + '\n';
    return riddles;
}
