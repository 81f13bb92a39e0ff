// Which software this is. Each build has a text of its own: the panel gives up kept memory that another one has left.

#pragma once

#include <string>

// A text that only one build of a module has; `here` is an address in it.
std::string buildTag(const void* here);
const std::string& shortVersion();  // "SW4410.693-" and a tag
void GetShortSwVersion(char* buffer, unsigned long size);
void GetSwVersionDateTime(char* buffer, unsigned long size);  // with date and time of the build, if they fit

void SWVersion();  // shell
void PrintVQ70Title();
