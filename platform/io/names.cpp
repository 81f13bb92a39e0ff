/*
 * Judges names by their characters alone, without asking a disk: pathOk cuts a path at its
 * separators and holds each component to the test that nameOk uses, and sameName compares two
 * names regardless of the case of ASCII letters.
 */
#include "platform/io/device.h"

#include <cstring>

namespace io {
namespace {

bool componentOk(std::string_view name, std::size_t longest)
{
    if (name.empty() || name.size() > longest || name == "." || name == "..")
        return false;
    for (const unsigned char character : name) {
        // Bytes from 0x80 on pass, so UTF-8 names are allowed. A zero is caught by the first
        // comparison.
        if (character < 0x20 || character == 0x7F || std::strchr("/\\*?", character))
            return false;
    }
    return true;
}

char lower(char character) { return character >= 'A' && character <= 'Z' ? char(character + 'a' - 'A') : character; }

}  // namespace

bool nameOk(std::string_view name, int longest) { return componentOk(name, std::size_t(longest)); }

bool pathOk(std::string_view rest)
{
    if (rest.starts_with('/') || rest.starts_with('\\'))
        rest.remove_prefix(1);
    while (true) {
        const std::size_t length = rest.find_first_of("/\\");
        // An empty component fails, so "a//b" and "a/" are refused, as is "/" alone.
        if (!componentOk(rest.substr(0, length), 255))
            return false;
        if (length == rest.npos)
            return true;
        rest.remove_prefix(length + 1);
    }
}

bool sameName(std::string_view a, std::string_view b)
{
    if (a.size() != b.size())
        return false;
    for (std::size_t place = 0; place < a.size(); ++place) {
        if (lower(a[place]) != lower(b[place]))
            return false;
    }
    return true;
}

}  // namespace io
