#include "com/files/file_header.h"

#include "com/core/text.h"
#include "com/files/object_file.h"
#include "com/logs/error_log.h"

std::string GenerateHeader(const TFileHeader& header, u32 objects)
{
    std::string text = header.hwVersion + "\r\n" + header.fileType + "\r\n" + header.fileFormat + "\r\n";
    text += (header.fileVersions.empty() ? "" : header.fileVersions.back()) + "\r\n";
    if (header.isBinary) {
        const Stored<u32> count = objects;
        text += '\0';
        text.append(reinterpret_cast<const char*>(&count), sizeof count);
    }
    objectFiles().traceFrom(1, "CObjectFile::generateHeader(), size = 0x%x\n", static_cast<unsigned>(text.size()));
    return text;
}

CFileHeaderParser::Result CFileHeaderParser::ParseFileHeader(std::string_view& data)
{
    while (!data.empty() && element < ZERO) {
        if (isLineWhole && data[0] != '\r' && data[0] != '\n') {
            if (!checkLine())
                return REFUSED;
            continue;  // the same byte may begin the next line
        }
        if (!isLineWhole && !takeLine(data[0]))
            SYSTEM_ERROR("Header identification name too long!");
        data.remove_prefix(1);
    }
    if (!expected.isBinary)
        return element == ZERO ? COMPLETE : INCOMPLETE;
    for (; !data.empty() && element < END; data.remove_prefix(1)) {
        if (element == COUNT)
            objectCount |= u32{static_cast<u8>(data[0])} << 8 * countBytes++;
        if (countBytes == sizeof objectCount) {
            element = END;
            objectFiles().traceFrom(1, "      received objects = 0x%x\n", objectCount);
        } else if (data[0] == 0 && element == ZERO) {
            element = COUNT;
            objectFiles().traceFrom(1, "      Binary Header '0' found.\n");
        }
    }
    return element == END ? COMPLETE : INCOMPLETE;
}

// Signs that can't be shown are dropped, and so is all in front of a line. False when it has just become too long.
bool CFileHeaderParser::takeLine(char next)
{
    constexpr std::size_t LONGEST = 31, ROOM = 159;
    isLineWhole = !line.empty() && (next == '\r' || next == '\n');
    const bool isShown = next > ' ' && next <= '~';
    const bool isBlank = !line.empty() && (next == ' ' || next == '\t');
    if ((!isShown && !isBlank) || line.size() == ROOM)
        return true;
    line += next;
    return line.size() != LONGEST + 1;
}

bool CFileHeaderParser::checkLine()
{
    static constexpr const char* REFUSALS[] = {
        "received header HW-VERSION illegal", "received header FILE-TYPE illegal",
        "   received header FILE-FORMAT illegal", "received header FILE-VERSION illegal"};
    static constexpr const char* TAKEN[] = {"HW-Version ok", "FILE-TYPE ok", "FILE-FORMAT ok", "FILE-VERSION ok"};
    line.erase(line.find_last_not_of(" \t") + 1);
    bool isGood = false;
    if (element == FILE_VERSION) {
        versionIndex = static_cast<int>(expected.fileVersions.size()) - 1;
        while (versionIndex >= 0 && !equalIgnoringCase(line, expected.fileVersions[versionIndex]))
            --versionIndex;
        isGood = versionIndex >= 0 || expected.isAnyVersionOk;
    } else {
        const std::string* const wanted[] = {&expected.hwVersion, &expected.fileType, &expected.fileFormat};
        isGood = equalIgnoringCase(line, *wanted[element]);
    }
    if (!isGood)
        SYSTEM_ERROR("%s", REFUSALS[element]);
    else
        objectFiles().traceFrom(1, "      received %s.\n",
                                element == FILE_VERSION && expected.isAnyVersionOk ? "FILE-VERSION ignored"
                                                                                   : TAKEN[element]);
    element = static_cast<Element>(element + isGood);
    isLineWhole = false;
    line.clear();
    return isGood;
}
