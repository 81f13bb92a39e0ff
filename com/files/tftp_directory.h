// Whole directories to a TFTP server and back, file by file. A list of the files, "contents.cnt", goes in front. Paths
// end with their separator: "/ramdisk/", "c:\appli\".

#pragma once

#include <string>
#include <string_view>

// False when the list could not be copied. A file that could not is reported and left out.
bool GetFiles(const char* host, const std::string& from, const std::string& to);
bool PutFiles(const std::string& from, const char* host, const std::string& to);

// What a line of the list names, without the path in front of it. Empty when it names none.
std::string fileNameIn(std::string_view line);
