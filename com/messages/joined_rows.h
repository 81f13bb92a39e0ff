// Rows that several classes share, beside a class's own.

#pragma once

#include "com/messages/keywords.h"

#include <utility>

// Sets of rows as one, in the order of their keywords. Where both have the same keyword, the first one's row counts.
template <std::size_t firsts, std::size_t seconds>
constexpr std::array<Keyword, firsts + seconds> joined(const std::array<Keyword, firsts>& first,
                                                       const std::array<Keyword, seconds>& second)
{
    const auto rowAt = [&](std::size_t place) -> const Keyword& {
        std::size_t i = 0, j = 0;
        const auto isFirst = [&] { return j == seconds || (i < firsts && first[i].kw <= second[j].kw); };
        while (i + j < place)
            isFirst() ? ++i : ++j;
        return isFirst() ? first[i] : second[j];
    };
    // clang-format off
    return [&]<std::size_t... place>(std::index_sequence<place...>) {
        return std::array<Keyword, firsts + seconds>{rowAt(place)...};
    }(std::make_index_sequence<firsts + seconds>());
    // clang-format on
}
template <std::size_t firsts, std::size_t seconds>
constexpr auto joined(const Keyword (&first)[firsts], const std::array<Keyword, seconds>& second)
{
    return joined(std::to_array(first), second);
}
template <std::size_t firsts, std::size_t seconds, class... More>
requires(sizeof...(More) > 0) constexpr auto joined(const std::array<Keyword, firsts>& first,
                                                    const std::array<Keyword, seconds>& second, const More&... more)
{
    return joined(joined(first, second), more...);
}

// The same rows with another letter: all of them, or those of these keywords.
template <std::size_t count>
constexpr auto withLetter(char letter, std::array<Keyword, count> rows, std::initializer_list<u8> keywords = {})
{
    const auto isMeant = [keywords](u8 kw) {
        for (const u8 one : keywords)
            if (one == kw)
                return true;
        return keywords.size() == 0;
    };
    for (Keyword& row : rows)
        if (isMeant(row.kw))
            row.special.letter = letter;
    return rows;
}
