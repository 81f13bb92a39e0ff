// What each part of the board does when the board is switched on.
#pragma once

#include <string>

namespace board {

void identityStart();
void addressesStart();
void runningLightStart();
void dateStart();
void partitionsStart(const std::string& folder);
void pointerStart();
void serialStart();
void stickStart();
void climateStart(const std::string& folder);
void logicStart();
void snmpStart();

// A kept volume in the board's folder, and a second name for a volume or a folder of one.
void volumeStart(const std::string& folder, const char* name);
void aliasStart(const char* name, const std::string& path);

}  // namespace board
