#include "com/core/text.h"

#include <algorithm>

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

bool storeText(std::span<u8> field, std::string_view text, bool isNeverBlank)
{
    if (field.empty())
        return false;
    if (isNeverBlank && !hasVisible(text.substr(0, field.size() - 1)))
        text = "?";
    text = text.substr(0, std::min<std::size_t>(field.size() - 1, 255));
    std::array<u8, 256> stored{static_cast<u8>(text.size())};
    std::ranges::copy(text, stored.begin() + 1);
    const auto used = std::span(stored).first(text.size() + 1);
    repair(used.subspan(1));
    const bool changed = !std::ranges::equal(used, field.first(used.size()));
    std::ranges::copy(used, field.begin());
    return changed;
}

bool repairText(std::span<u8> field)
{
    if (field.empty())
        return false;
    const bool isWhole = field[0] < field.size();
    field[0] = static_cast<u8>(textIn(field).size());
    return repair(field.subspan(1, field[0])) && isWhole;
}

bool storeTerminated(std::span<u8> field, std::string_view text, bool isNeverBlank)
{
    if (field.empty())
        return false;
    if (isNeverBlank && !hasVisible(text.substr(0, field.size() - 1)))
        text = "?";
    text = text.substr(0, field.size() - 1);
    bool changed = field[text.size()] != 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const u8 character = isShown(static_cast<u8>(text[i])) ? static_cast<u8>(text[i]) : u8{'_'};
        changed |= field[i] != character;
        field[i] = character;
    }
    field[text.size()] = 0;
    return changed;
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
    return repair(field.first(isWhole ? length : length - 1)) && isWhole;
}
