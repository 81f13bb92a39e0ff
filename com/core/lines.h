// Texts in files, and files line by line.

#pragma once

#include <algorithm>
#include <string_view>

// Do records and settings files keep each character of a text? In a file it stands between marks, and there is no sign for
// the mark itself.
inline bool isPlain(std::string_view text)
{
    return std::ranges::all_of(text, [](char each) { return each >= ' ' && each <= '~' && each != '"'; });
}

// Off the front, without the line feed or the zero that ends it. Some editors put a mark in front of the first one.
inline std::string_view takeLine(std::string_view& text)
{
    constexpr std::string_view MARK = "\xEF\xBB\xBF";
    text.remove_prefix(text.starts_with(MARK) ? MARK.size() : 0);
    constexpr std::string_view ENDS("\n\0", 2);
    const std::string_view line = text.substr(0, text.find_first_of(ENDS));
    text.remove_prefix(line.size() == text.size() ? line.size() : line.size() + 1);
    return line;
}
