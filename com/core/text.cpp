/*
 * Stores, reads and repairs texts in fixed fields of two forms: with a length byte in front or a
 * zero behind. Storing cuts the text to its room, then writes it with '_' for what can't be shown
 * and compares with the old bytes. Repairing mends what is already there. Bytes behind the text
 * keep their old values.
 */
#include "com/core/text.h"

#include <algorithm>
#include <functional>
#include <utility>

static constexpr bool isShown(u8 character) { return character >= 0x20 && character < 0x7F; }

static bool repair(std::span<u8> characters)
{
    const auto wrong = std::ranges::count_if(characters, std::not_fn(isShown));
    std::ranges::replace_if(characters, std::not_fn(isShown), u8{'_'});
    return wrong == 0;
}

std::string_view textIn(std::span<const u8> field)
{
    if (field.empty())
        return {};
    // A length byte beyond the field is cut: 200 in a field of 8 bytes gives 7 characters.
    return {reinterpret_cast<const char*>(field.data()) + 1, std::min<std::size_t>(field[0], field.size() - 1)};
}

bool hasVisible(std::string_view text)
{
    return std::ranges::any_of(text, [](char character) { return character != ' ' && isShown(character); });
}

bool equalIgnoringCase(std::string_view one, std::string_view other)
{
    const auto lower = [](char character) {
        return character >= 'A' && character <= 'Z' ? static_cast<char>(character | 0x20) : character;
    };
    return std::ranges::equal(one, other, {}, lower, lower);
}

// What the field has room for.
static std::string_view fitting(std::string_view text, std::size_t room, bool isNeverBlank)
{
    // Only the part that fits is judged: eight blanks and an A in a room of 8 become "?". The
    // second cut keeps even that out of a room of 0.
    return (isNeverBlank && !hasVisible(text.substr(0, room)) ? "?" : text).substr(0, room);
}

static bool storeCharacters(std::span<u8> to, std::string_view text)
{
    bool changed = false;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const u8 character = isShown(static_cast<u8>(text[i])) ? static_cast<u8>(text[i]) : u8{'_'};
        changed |= std::exchange(to[i], character) != character;
    }
    return changed;
}

bool storeText(std::span<u8> field, std::string_view text, bool isNeverBlank)
{
    if (field.empty())
        return false;
    text = fitting(text, std::min<std::size_t>(field.size() - 1, 255), isNeverBlank);
    const bool changed = storeCharacters(field.subspan(1), text);
    // The exchange stands first, so that the length is written even when the characters have
    // changed already.
    return std::exchange(field[0], static_cast<u8>(text.size())) != text.size() || changed;
}

bool repairText(std::span<u8> field)
{
    if (field.empty())
        return false;
    // Must be read before the next line overwrites the length.
    const bool isWhole = field[0] < field.size();
    field[0] = static_cast<u8>(textIn(field).size());
    return repair(field.subspan(1, field[0])) && isWhole;
}

void putText(std::vector<u8>& data, std::string_view text)
{
    data.push_back(static_cast<u8>(text.size()));
    data.insert(data.end(), text.begin(), text.end());
}

bool storeTerminated(std::span<u8> field, std::string_view text, bool isNeverBlank)
{
    if (field.empty())
        return false;
    text = fitting(text, field.size() - 1, isNeverBlank);
    const bool changed = storeCharacters(field, text);
    // The cut left room for the zero. A shorter text shows here: AB over ABC replaces the C by 0,
    // which counts as a change.
    return std::exchange(field[text.size()], u8{0}) != 0 || changed;
}

std::string_view terminatedIn(std::span<const u8> field)
{
    const auto end = std::ranges::find(field, u8{0});
    return {reinterpret_cast<const char*>(field.data()), static_cast<std::size_t>(end - field.begin())};
}

bool repairTerminated(std::span<u8> field)
{
    if (field.empty())
        return false;
    const std::size_t length = terminatedIn(field).size();
    const bool isWhole = length < field.size();
    if (!isWhole)
        field.back() = 0;
    // Without a zero the last byte was given up for one: a full field of 8 keeps 7 characters.
    return repair(field.first(isWhole ? length : length - 1)) && isWhole;
}
