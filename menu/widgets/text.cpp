#include "menu/widgets/text.h"

#include "platform/toolkit/data.h"
#include "platform/toolkit/display.h"

#include <algorithm>
#include <charconv>
#include <cstdio>
#include <cstring>

int WidthOf(ZafDisplay& display, std::string_view text)
{
    return text.empty() ? 0 : display.TextSize(text.data(), static_cast<int>(text.size())).Width();
}

namespace {

std::string_view textOf(const ZafStringData* text) { return text && text->Text() ? text->Text() : ""; }

// The last blank before which the text fits; 0 if there is none.
std::size_t blankThatFits(ZafDisplay& display, std::string_view text, int maxWidth)
{
    std::size_t length = text.size();
    while (length > 0 && WidthOf(display, text.substr(0, length)) > maxWidth)
        do
            --length;
        while (length > 0 && text[length] != ' ');
    return length;
}

std::size_t charactersThatFit(ZafDisplay& display, std::string_view text, int maxWidth)
{
    std::size_t length = text.size();
    while (length > 0 && WidthOf(display, text.substr(0, length)) > maxWidth)
        --length;
    return length;
}

}  // namespace

void CalcTextSize(ZafStringData* text, int& width, int& height, ZafDisplay* display)
{
    width = height = 0;
    std::string_view rest = textOf(text);
    if (rest.empty())
        return;
    for (;;) {
        const std::size_t length = std::min(rest.find('\n'), rest.size());
        // An empty line is as high as any other.
        height += display->TextSize(length ? rest.data() : " ", length ? static_cast<int>(length) : 1).Height();
        width = std::max(width, WidthOf(*display, rest.substr(0, length)));
        if (length == rest.size())
            break;
        rest.remove_prefix(length + 1);
    }
    height += 2 * display->TextSpacing();
}

bool WrapText(ZafStringData* text, int maxWidth, ZafDisplay* display, bool breakWords)
{
    const std::string whole(textOf(text));
    std::string_view rest = whole;
    int position = 0;
    bool changed = false;
    while (WidthOf(*display, rest) > maxWidth) {
        std::size_t length = blankThatFits(*display, rest, maxWidth);
        if (length > 0) {
            text->SetChar(position + static_cast<int>(length), '\n');
            rest.remove_prefix(length + 1);
        } else {
            length = breakWords ? charactersThatFit(*display, rest, maxWidth) : 0;
            if (length == 0)
                break;
            text->Insert(position + static_cast<int>(length), "\n");
            rest.remove_prefix(length);
        }
        position += static_cast<int>(length) + 1;
        changed = true;
    }
    return changed;
}

bool CutText(ZafStringData* text, int maxWidth, ZafDisplay* display)
{
    const std::string whole(textOf(text));
    std::string_view rest = whole;
    int position = 0;
    bool changed = false;
    for (;;) {
        const std::size_t length = std::min(rest.find('\n'), rest.size());
        const std::size_t fits = charactersThatFit(*display, rest.substr(0, length), maxWidth);
        if (fits < length) {
            text->Remove(position + static_cast<int>(fits), static_cast<int>(length - fits));
            changed = true;
        }
        if (length == rest.size())
            return changed;
        position += static_cast<int>(fits) + 1;
        rest.remove_prefix(length + 1);
    }
}

void DrawLines(ZafDisplay& display, ZafRegionStruct region, const char* text, ZafHzJustify justify)
{
    region.top += display.TextSpacing();
    for (std::string_view rest = text;;) {
        const std::size_t length = std::min(rest.find('\n'), rest.size());
        const int count = static_cast<int>(length);
        display.Text(region.left, region.top, region.right, region.bottom, rest.data(), count, justify, vtTop);
        if (length == rest.size())
            return;
        region.top += display.TextSize(count ? rest.data() : " ", std::max(count, 1)).Height();
        rest.remove_prefix(length + 1);
    }
}

void safe_strcpy(char* destination, const char* source, unsigned long size)
{
    if (!destination || size == 0)
        return;
    const std::size_t length = source ? strnlen(source, size - 1) : 0;
    if (length)
        std::memmove(destination, source, length);
    destination[length] = 0;
}

std::optional<unsigned> numberIn(std::string_view text, Digits digits)
{
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    text = text.substr(0, text.find_last_not_of(' ') + 1);
    if (digits == Digits::HEXADECIMAL && (text.starts_with("0x") || text.starts_with("0X")))
        text.remove_prefix(2);
    unsigned number = 0;
    const char* const end = text.data() + text.size();
    const auto [behind, error] = std::from_chars(text.data(), end, number, static_cast<int>(digits));
    return error == std::errc() && behind == end ? std::optional(number) : std::nullopt;
}

char* formatTC(unsigned timecode, unsigned char withHours, unsigned char withField)
{
    static char text[13];
    std::strcpy(text, "00:00:00:00");
    constexpr unsigned MASKS[]{0x3F, 0x7F, 0x7F, 0x3F};
    for (int part = 0; part < 4; ++part) {
        const unsigned bcd = timecode >> 8 * part & MASKS[part];
        const auto digit = [](unsigned nibble) { return static_cast<char>('0' + (nibble > 9 ? 0 : nibble)); };
        text[3 * part] = digit(bcd >> 4);
        text[3 * part + 1] = digit(bcd & 0xF);
    }
    if (withField)
        std::strcpy(text + 11, timecode >> 23 & 1 ? "*" : " ");
    return withHours ? text : text + 3;
}

unsigned scanTC(const char* text, unsigned char withHours)
{
    int parts[4]{};
    if (withHours)
        std::sscanf(text, "%d:%d:%d:%d", &parts[0], &parts[1], &parts[2], &parts[3]);
    else
        std::sscanf(text, "%d:%d:%d", &parts[1], &parts[2], &parts[3]);
    unsigned timecode = 0;
    for (int part = 0; part < 4; ++part)
        timecode |= static_cast<u8>(parts[part] / 10 * 16 + parts[part] % 10) << 8 * part;
    return timecode;
}
