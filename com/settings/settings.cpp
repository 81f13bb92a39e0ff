#include "com/settings/settings.h"

#include "com/core/text.h"

#include <algorithm>
#include <charconv>

// --- words: in quotation marks when blanks or ends of lines are among them -----------------------------------------

static constexpr struct {
    char character, letter;
} ESCAPES[] = {{'\n', 'n'}, {'\r', 'r'}};

static std::string unescaped(std::string_view text)
{
    std::string result;
    for (std::size_t i = 0; i < text.size(); ++i) {
        result += text[i];
        for (const auto& [character, letter] : ESCAPES)
            if (text[i] == '\\' && i + 1 < text.size() && text[i + 1] == letter) {
                result.back() = character;
                ++i;
                break;
            }
    }
    return result;
}

static std::string quoted(std::string_view text)
{
    if (text.find_first_of(" \t;\"\n\r") == text.npos)
        return std::string(text);
    std::string result = "\"";
    for (const char character : text) {
        const auto escape = std::ranges::find(ESCAPES, character, [](const auto& row) { return row.character; });
        if (escape != std::end(ESCAPES))
            result += {'\\', escape->letter};
        else
            result += character == '"' ? '\'' : character;  // inside there is no sign for the mark itself
    }
    return result + '"';
}

static void readWords(std::span<u8> field, const Setting& setting, std::string_view text)
{
    std::string words = unescaped(text);
    const auto isShown = [](char character) { return character >= ' ' || character == '\n' || character == '\r'; };
    if (words.empty() || !std::ranges::all_of(words, isShown))
        words = setting.form.text;
    words.resize(std::min(words.size(), field.size() - 1));
    field[0] = static_cast<u8>(words.size());
    std::ranges::copy(words, field.begin() + 1);
}

// --- all forms ---------------------------------------------------------------------------------------------------

static s64 numberIn(std::string_view text, const TextForm& form)
{
    s64 number = form.start;
    if (form.kind == TextForm::choice) {
        const auto found = std::ranges::find(form.choices, text, &Choice::text);
        return found != form.choices.end() ? found->value : number;
    }
    const bool isHex = form.kind == TextForm::hexadecimal;
    if (isHex && (text.starts_with("0x") || text.starts_with("0X")))
        text.remove_prefix(2);
    std::from_chars(text.data(), text.data() + text.size(), number, isHex ? 16 : 10);
    return std::min(number, form.most);
}

void readSetting(CMessageTarget& object, const Setting& setting, std::string_view text)
{
    if (setting.form.kind == TextForm::words)
        readWords(object.bytes(setting.field), setting, text);
    else
        object.store(setting.field, 0, numberIn(text, setting.form));
}

std::string lineOf(const CMessageTarget& object, const Setting& setting)
{
    std::string value;
    if (setting.form.kind == TextForm::words) {
        value = quoted(textIn(object.bytes(setting.field)));
    } else {
        const Number number = object.value(setting.field);
        char digits[24];
        const int width = 2 * setting.field.size;
        const auto bits = static_cast<unsigned long long>(number) & ((1ull << 4 * width) - 1);
        const auto found = std::ranges::find(setting.form.choices, number, &Choice::value);
        if (setting.form.kind == TextForm::choice)
            value = found != setting.form.choices.end() ? found->text : "";
        else if (setting.form.kind == TextForm::decimal)
            value = std::to_string(number);
        else if (std::snprintf(digits, sizeof digits, "0x%0*llx", width, bits) > 0)
            value = digits;
    }
    return std::string(setting.key) + '=' + value + "\r\n";
}
