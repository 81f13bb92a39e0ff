// A filter for messages, as it is typed: a word for each byte of the message, argument class, class code, instance
// code, keyword and data. "* 00 10|11 >1F" takes any class, class code 0, instance code 10 or 11, keywords above 1F.

#pragma once

#include "com/messages/messages.h"

class CByteFilter {
public:
    bool Parse(std::string_view text);  // up to three rules; what is wrong is printed
    bool IsInFilter(u8 byte) const;

private:
    enum EJoin : u8 { NONE, AND, OR };
    enum EComp : u8 { EQUAL, NOT_EQUAL, LESS, GREATER };
    struct Rule {
        EJoin join = NONE;
        EComp comp = EQUAL;
        u8 byte = 0;
    };

    std::array<Rule, 3> rules;
    std::size_t count = 0;
};

class CCmdFilter {
public:
    bool Parse(std::string_view text);
    bool IsInFilter(const CVideoObjectMsg& msg) const;

private:
    static constexpr std::size_t POSITIONS = 20, MOST_FILTERS = 4;

    std::array<CByteFilter, POSITIONS> filters;  // one without rules takes every byte
};
