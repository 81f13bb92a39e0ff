/*
 * Reads a text file of named commands into sections for a menu to offer. The text is taken line by
 * line: a bracket line opens a section, and a line beginning with a letter is parsed into a
 * command and added to the section opened last. A command remembers where its open byte lies, so
 * that the same place can later be looked up in a stored command.
 */
#include "menu/pages/config/gpi_commands.h"

#include "com/core/lines.h"
#include "menu/widgets/text.h"
#include "platform/io/io.h"

#include <algorithm>
#include <cctype>
#include <sstream>

namespace {

// Gives nothing when one of the four head numbers is missing or unreadable, so such a line adds no
// command.
std::optional<GpiCommand> commandIn(const std::string& line)
{
    std::istringstream words(line);
    GpiCommand made;
    std::array<u8, 4> head{};
    words >> made.name;
    for (u8& byte : head) {
        std::string word;
        words >> word;
        const auto number = numberIn(word, Digits::HEXADECIMAL);
        if (!number) {
            io::printf("error 1 in GPI cmd list\n");
            return {};
        }
        byte = static_cast<u8>(*number);
    }
    const auto& [cd, co, kw, argumentClass] = head;
    // Only the low three bits of the argument class count, so 9 would be taken as 1.
    made.command = CYMCommand(static_cast<EArgClass>(argumentClass & 7), {cd, co}, kw);
    for (std::string word; words >> word;) {
        const bool isOpen = word[0] == '%';
        // The length before the byte is put is the byte's own place, so this must come before
        // put().
        if (isOpen)
            made.command.SetVarParmStart(made.command.getParmLength());
        // isOpen counts as 1 or 0 here and skips just the "%".
        const auto number = numberIn(std::string_view(word).substr(isOpen), Digits::HEXADECIMAL);
        if (!number) {
            io::printf("error 2 in GPI cmd list\n");
            // A remark ends the bytes. Without one that was mistyped they would be another command.
            const bool isMistyped = isOpen || std::isxdigit(static_cast<unsigned char>(word[0])) != 0;
            // The first character decides: "12x" or "cut" drops the whole command, while "to"
            // merely ends it.
            return isMistyped ? std::nullopt : std::optional(std::move(made));
        }
        made.command.put(static_cast<u8>(*number));
    }
    return made;
}

// Gives -1 for a place outside the bytes, which no byte can be mistaken for.
int byteAt(const CYMCommand& command, int place)
{
    Reader data = command.read();
    const auto bytes = data.rest();
    return 0 <= place && place < static_cast<int>(bytes.size()) ? bytes[static_cast<std::size_t>(place)] : -1;
}

}  // namespace

int GpiCommand::open() const { return std::max(byteAt(command, command.GetVarParmStart()), 0); }
// The place comes from this command and the byte from the stored one; -1 if that is too short.
int GpiCommand::chosenIn(const CYMCommand& stored) const { return byteAt(stored, command.GetVarParmStart()); }

int GpiSection::find(const CYMCommand& stored) const
{
    const auto found = std::ranges::find_if(commands, [&](const GpiCommand& each) { return each.command == stored; });
    return found == commands.end() ? -1 : static_cast<int>(found - commands.begin());
}

std::vector<GpiSection> gpiCommandsIn(std::string_view text)
{
    std::vector<GpiSection> sections;
    while (!text.empty()) {
        std::string line(takeLine(text));
        if (line.ends_with('\r'))
            line.pop_back();
        // For "[Transitions]" the bracket is found at 12, so 11 characters are taken from 1.
        // Without a closing bracket the rest of the line is the name.
        if (line.starts_with('['))
            sections.push_back({line.substr(1, line.find(']') - 1), {}});
        else if (!line.empty() && std::isalpha(static_cast<unsigned char>(line[0])) != 0 && !sections.empty())
            if (auto command = commandIn(line))
                sections.back().commands.push_back(std::move(*command));
    }
    return sections;
}

std::vector<GpiSection> readGpiCommands()
{
    std::string text;
    if (io::readWhole("GpiCmdMf.txt", text) != OK)    // where the panel works,
        io::readWhole("/flash3/GpiCmdMf.txt", text);  // or where an installation leaves it
    return gpiCommandsIn(text);
}

// An empty text gives an empty list, which is not the same as nothing.
std::optional<std::vector<unsigned>> hexadecimal(std::string_view text)
{
    std::istringstream words{std::string(text)};
    std::vector<unsigned> numbers;
    for (std::string word; words >> word;) {
        const auto number = numberIn(word, Digits::HEXADECIMAL);
        if (!number)
            return {};
        numbers.push_back(*number);
    }
    return numbers;
}
