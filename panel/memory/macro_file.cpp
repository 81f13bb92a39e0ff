#include "panel/memory/macro_file.h"

#include "com/logs/trace.h"
#include "com/messages/messages.h"
#include "platform/kernel/printed.h"

#include <algorithm>
#include <charconv>

static constexpr std::string_view MAGIC = "#UPK", NAME = "Name=", HEAD_END = "EndHeader";

std::string macroFileName(int macro) { return printed("key%02d.upk", macro); }

// --- the head --------------------------------------------------------------------------------------------------------

std::string macroHead(int macro, std::string_view name)
{
    std::string head(MAGIC);
    head += "\nBeginHeader\nFile=" + macroFileName(macro) + '\n';
    head += NAME;
    head += name.empty() ? printed("MK%02d", macro + 1) : std::string(name);
    return head += "\nVersion=1.0\nEndHeader\n";
}

std::optional<MacroHead> readMacroHead(std::string_view file)
{
    constexpr std::size_t LONGEST_NAME = 255;
    if (!file.starts_with(MAGIC))
        return {};
    std::optional<MacroHead> head;
    std::size_t next = 0;
    for (std::string_view line; next < file.size() && !line.starts_with(HEAD_END);) {
        line = file.substr(next, file.find('\n', next) - next);
        next = std::min(next + line.size() + 1, file.size());
        if (line.starts_with(NAME))
            head = {std::string(line.substr(NAME.size(), LONGEST_NAME))};
    }
    if (head)
        head->end = next;
    return head;
}

// --- commands --------------------------------------------------------------------------------------------------------

void appendCommands(std::string& file, std::span<const u8> messages)
{
    constexpr char DIGITS[] = "0123456789abcdef";
    CVideoObjectMsg msg;
    while (takeMessage(messages, msg)) {
        if (msg.argumentClass == AC_READ || isConfidential(msg.destination, msg.kw))
            continue;
        for (const u8 byte : msg.whole) {
            if (byte > 0xF)
                file += DIGITS[byte >> 4];
            file += DIGITS[byte & 0xF];
            file += ' ';
        }
        file.back() = '\n';
    }
}

// Of a larger number the low byte counts.
MacroReader::Number MacroReader::take(u8& byte)
{
    position = std::min(file.find_first_not_of(" \t\r\n", position), file.size());
    const char *const begin = file.data() + position, *const end = file.data() + file.size();
    unsigned number = 0;
    const auto [behind, failure] = std::from_chars(begin, end, number, 16);
    if (failure != std::errc())
        return begin == end ? END : NONE;
    position += static_cast<std::size_t>(behind - begin);
    byte = static_cast<u8>(number);
    return NUMBER;
}

std::span<const u8> MacroReader::next()
{
    constexpr std::size_t LONG = 31;
    const Number first = take(command[0]);
    if (first == END || (first == NUMBER && command[0] == 0))
        return {};
    std::size_t size = 1, count = command[0] & LONG;
    isBroken = first == NONE || command[0] >> 5 == AC_RESERVED;
    if (!isBroken && count == LONG) {
        isBroken = take(command[1]) != NUMBER || take(command[2]) != NUMBER;
        size = 3;
        count = command[1] | command[2] << 8;
    }
    isBroken |= count < sizeof(TCmdDestObj) + 1 || size + count > command.size();
    for (std::size_t i = 0; i < count && !isBroken; ++i)
        isBroken = take(command[size + i]) != NUMBER;
    return isBroken ? std::span<const u8>() : std::span<const u8>(command).first(size + count);
}

int MacroReader::line() const
{
    return 1 + static_cast<int>(std::count(file.begin(), file.begin() + static_cast<std::ptrdiff_t>(position), '\n'));
}
