// The panel's environment file: the settings of the installation, as "key=value" in a section for each object.

#pragma once

#include <string>
#include <string_view>

// The value of a key, without its quotation marks; empty when there is none. The file is read once and kept until it is
// dropped: all objects read their settings at the start.
std::string GetEnvironmentProfile(std::string_view section, std::string_view key);
void CacheEnvironmentProfile();
void InvalidateEnvironmentCache();

// Puts a finished file into flash, where the present one becomes the older one. 0 or -1.
int CopyEnvironmentToFlash(const char* source);

extern int profileDebug;  // shell: above 0 the file traces what is done with it
