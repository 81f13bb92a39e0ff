// Text files line by line.

#pragma once

#include <string_view>

inline std::string_view takeLine(std::string_view& text)  // off the front, without the line feed that ends it
{
    const std::string_view line = text.substr(0, text.find('\n'));
    text.remove_prefix(line.size() == text.size() ? line.size() : line.size() + 1);
    return line;
}
