// The header in front of a file: four lines that tell the hardware, the type, the format and the version. A binary file
// goes on with a zero and the number of objects in four bytes.

#pragma once

#include "com/core/types.h"

#include <string>
#include <string_view>
#include <vector>

struct TFileHeader {
    std::string hwVersion, fileType, fileFormat;
    std::vector<std::string> fileVersions;  // the accepted ones, the newest last, which is the one written
    bool isBinary = false;
    bool isAnyVersionOk = false;
};

std::string GenerateHeader(const TFileHeader& header, u32 objects);

class CFileHeaderParser {
public:
    explicit CFileHeaderParser(const TFileHeader& newExpected) : expected(newExpected) {}

    // Takes the header off the front of the data, which may come in pieces of any size. A header of text alone ends at
    // the first byte after it.
    enum Result { REFUSED = -1, INCOMPLETE, COMPLETE };
    Result ParseFileHeader(std::string_view& data);

    u32 objects() const { return objectCount; }
    int version() const { return versionIndex; }  // which of the accepted ones it was; -1: another one

private:
    bool takeLine(char next);
    bool checkLine();

    const TFileHeader& expected;
    std::string line;
    bool isLineWhole = false;
    enum Element { HW_VERSION, FILE_TYPE, FILE_FORMAT, FILE_VERSION, ZERO, COUNT, END } element = HW_VERSION;
    int countBytes = 0;
    u32 objectCount = 0;
    int versionIndex = -1;
};
