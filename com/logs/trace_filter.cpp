#include "com/logs/trace_filter.h"

#include "platform/io/io.h"

static int digitOf(char character)
{
    if (character >= '0' && character <= '9')
        return character - '0';
    const char letter = static_cast<char>(character | 0x20);
    return letter >= 'a' && letter <= 'f' ? letter - 'a' + 10 : -1;
}

static bool refuse(std::string_view text, std::size_t position, const char* reason)
{
    const int column = static_cast<int>(position);
    io::printf("Error in '%.*s' at pos %i. %s\n", static_cast<int>(text.size()), text.data(), column, reason);
    if (column < 40)
        io::printf("%*s^\n", column + 10, "");
    return false;
}

// A rule is a sign, which may be missing, and two digits. One that isn't finished at the end doesn't count.
bool CByteFilter::Parse(std::string_view text)
{
    static constexpr std::string_view COMPARISONS = "=!<>";  // in the order of EComp
    enum { START, FIRST_DIGIT, SECOND_DIGIT, JOIN } expected = START;
    Rule rule;
    count = 0;
    for (std::size_t position = 0; position < text.size(); ++position) {
        const char character = text[position];
        const auto comparison = COMPARISONS.find(character);
        const int digit = digitOf(character);
        if (expected == START && comparison != COMPARISONS.npos) {
            rule.comp = static_cast<EComp>(comparison);
            expected = FIRST_DIGIT;
        } else if (expected <= FIRST_DIGIT && digit >= 0) {
            rule.byte = static_cast<u8>(digit << 4);
            expected = SECOND_DIGIT;
        } else if (expected == SECOND_DIGIT && digit >= 0) {
            if (count == rules.size())
                return refuse(text, position, "to many rules");
            rule.byte = static_cast<u8>(rule.byte | digit);
            rules[count++] = rule;
            expected = JOIN;
        } else if (expected == JOIN && (character == '&' || character == '|')) {
            rule = {character == '&' ? AND : OR, EQUAL, 0};
            expected = START;
        } else {
            return refuse(text, position, "unexpected symbol");
        }
    }
    return true;
}

// From left to right, without precedence.
bool CByteFilter::IsInFilter(u8 byte) const
{
    bool isIn = true;
    for (const Rule& rule : std::span(rules).first(count)) {
        const bool holds = rule.comp == EQUAL       ? byte == rule.byte
                           : rule.comp == NOT_EQUAL ? byte != rule.byte
                           : rule.comp == LESS      ? byte < rule.byte
                                                    : byte > rule.byte;
        isIn = rule.join == NONE ? holds : rule.join == AND ? isIn && holds : isIn || holds;
    }
    return isIn;
}

bool CCmdFilter::Parse(std::string_view text)
{
    filters.fill({});
    std::size_t position = 0, filterCount = 0;
    while (true) {
        text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
        if (text.empty())
            return true;
        if (filterCount == MOST_FILTERS) {
            io::printf("parse error: to many expressions!");
            return false;
        }
        if (position == POSITIONS) {
            io::printf("parse error: to many (*) expressions!");
            return false;
        }
        const std::string_view word = text.substr(0, text.find(' '));
        text.remove_prefix(word.size());
        if (word != "*") {
            if (!filters[position].Parse(word))
                return false;
            ++filterCount;
        }
        ++position;
    }
}

bool CCmdFilter::IsInFilter(const CVideoObjectMsg& msg) const
{
    const std::array<u8, 4> head{msg.argumentClass, msg.destination.cd, msg.destination.co, msg.kw};
    for (std::size_t i = 0; i < filters.size(); ++i) {
        const std::size_t behind = i - head.size();
        const u8 byte = i < head.size() ? head[i] : behind < msg.data.size() ? msg.data[behind] : u8{0};
        if (!filters[i].IsInFilter(byte))
            return false;
    }
    return true;
}
