// Text files line by line.

#pragma once

#include <string_view>

// Off the front, without the line feed or the zero that ends it.
inline std::string_view takeLine(std::string_view& text)
{
    constexpr std::string_view ENDS("\n\0", 2);
    const std::string_view line = text.substr(0, text.find_first_of(ENDS));
    text.remove_prefix(line.size() == text.size() ? line.size() : line.size() + 1);
    return line;
}
