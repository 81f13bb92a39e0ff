/*
 * Finds blocks of text behind a marker and turns each readable one into a ModuleInformation.
 * readInformation cuts its view behind the marker and hands it to readBlock, which moves it past
 * what it read, so the next search starts there. This ends after a block closed by "##" or when no
 * marker is left; countBlocks looks at markers alone.
 */
#include "frameworkStep2/information.h"

#include <cctype>
#include <optional>

namespace {

constexpr std::string_view MARKER = "37re37tr91221cs6#";
constexpr std::size_t LONGEST = 199;

// The order is that of the fields in the text.
constexpr std::string ModuleInformation::*FIELDS[] = {
    &ModuleInformation::configuration, &ModuleInformation::application, &ModuleInformation::cep,
    &ModuleInformation::version,       &ModuleInformation::creation,    &ModuleInformation::driverCep,
};

bool isFieldCharacter(char character)
{
    return std::isalnum(static_cast<unsigned char>(character)) ||
           std::string_view("/-_:. ").find(character) != std::string_view::npos;
}

// From the marker's end on. Moves `text` behind what was read; a character that no field has abandons the block.
std::optional<ModuleInformation> readBlock(std::string_view& text, bool& isLast)
{
    ModuleInformation block;
    for (const auto field : FIELDS) {
        std::size_t length = 0;
        while (length < text.size() && isFieldCharacter(text[length]))
            length++;
        const char end = length < text.size() ? text[length] : '\0';
        // An empty field behind another means that the '#' before it began the end mark: in
        // "cfg#app#&" the third field is empty and ends with '&'. The very first field may be
        // empty without ending the block.
        const bool followsField = length == 0 && field != FIELDS[0];
        block.*field = text.substr(0, length);
        text.remove_prefix(std::min(length + 1, text.size()));
        if (followsField && (end == '&' || end == '#')) {
            isLast = end == '#';
            return block;
        }
        if (end != '#' || length > LONGEST)
            return std::nullopt;
    }
    // Starts with '#', since the loop above consumed the one behind the last field. Further text
    // up to "#&" or "##" is skipped.
    for (char last = '#'; !text.empty();) {
        const char next = text.front();
        text.remove_prefix(1);
        if (last == '#' && (next == '&' || next == '#')) {
            isLast = next == '#';
            return block;
        }
        last = next;
    }
    return std::nullopt;
}

}  // namespace

std::vector<ModuleInformation> readInformation(std::string_view file)
{
    std::vector<ModuleInformation> blocks;
    bool isLast = false;
    for (std::size_t marker; !isLast && (marker = file.find(MARKER)) != file.npos;) {
        file.remove_prefix(marker + MARKER.size());
        if (const auto block = readBlock(file, isLast))
            blocks.push_back(*block);
    }
    return blocks;
}

int countBlocks(std::string_view file)
{
    int count = 0;
    for (std::size_t at = 0; (at = file.find(MARKER, at)) != file.npos; at += MARKER.size())
        count++;
    return count;
}
