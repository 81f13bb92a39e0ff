#include "frameworkStep2/contents.h"

std::vector<u8> contentsOf(const CsmMsg& msg)
{
    std::vector<u8> contents(msg.GetContentsLen());
    auto size = u32(contents.size());
    msg.GetContents(contents.data(), size);
    return contents;
}

std::string takeText(Reader& reader)
{
    std::string text;
    for (u8 character = 0; reader.take(character) && character;)
        text += char(character);
    return text;
}

std::vector<u8> readHex(const char* text)
{
    std::vector<u8> bytes;
    unsigned byte;
    for (int length; std::sscanf(text, " %x%n", &byte, &length) == 1;) {
        bytes.push_back(u8(byte));
        text += length;
        text += *text == ',';
    }
    return bytes;
}

void appendText(std::vector<u8>& contents, std::string_view text)
{
    contents.insert(contents.end(), text.begin(), text.end());
    contents.push_back(0);
}
