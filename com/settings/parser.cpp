/*
 * Turns records into the text of settings files and such text back into records, both by the same
 * rows, so a row's form decides what is written and what is accepted. Writing goes from textOf
 * over the rows to valueText for each field. Reading goes line by line through ParseLine: a
 * heading picks the section, a key picks the row, and takeValues hands each value to takeInt or
 * takeString, which check it and pass it on to be stored. The section, the row, the number of
 * values so far and whether a comma came last outlive a line, because values may go on in the next
 * one. Lines must therefore come in their order, and a heading before its keys.
 */
#include "com/settings/parser.h"

#include "com/core/text.h"
#include "com/logs/error_log.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>

// Other than 0, the parser prints what it objects to. Reading goes the same way with either value.
int public_sparserError = 0;
SHELL_VARIABLE(public_sparserError);

// --- rows --------------------------------------------------------------------------------------------------------

static constexpr std::string_view BLANKS = " \t";

// Line ends are removed in front only, blanks on both sides. Text of nothing but blanks becomes
// empty, as npos + 1 is 0.
static std::string_view trimmed(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n"), text.size()));
    return text.substr(0, text.find_last_not_of(BLANKS) + 1);
}

std::string_view TextLine::key() const { return trimmed(form.substr(0, form.find('='))); }

// The places are either listed one by one in fields or are field repeated at a distance: with
// offset 10 and distance 2, value 3 lies at 16. A field of size 0 means that there are no more,
// which ends the loops over the places.
Field TextLine::place(std::size_t value) const
{
    if (!fields.empty())
        return value < fields.size() ? fields[value] : Field{};
    if (value >= field.count)
        return {};
    Field one = field;
    one.offset = static_cast<u16>(field.offset + value * field.distance);
    one.count = 1;
    return one;
}

// The next place for a value in a form, as printf writes it: "%02x".
static std::string_view conversionIn(std::string_view form)
{
    // Only i, s, x and f end a conversion. A form with %d would run on to the next of these
    // letters, so whole numbers are written as %i or %x.
    const auto start = form.find('%');
    return start == form.npos ? std::string_view() : form.substr(start, form.find_first_of("isxf", start) - start + 1);
}

// Gives the bytes of a field, or nothing if it has no size or does not lie wholly in the record.
// Readers and writers go through this, so a row that is longer than the record does no harm
// outside it.
template <class Byte>
static std::span<Byte> at(std::span<Byte> record, const Field& field)
{
    const bool isInside = field.size != 0 && field.offset + std::size_t{field.size} <= record.size();
    return isInside ? record.subspan(field.offset, field.size) : std::span<Byte>();
}

// Copies the lowest bytes, which come first in memory on a little-endian processor, and drops the
// rest: 300 in one byte becomes 44. A field may have 8 bytes at most.
static void store(std::span<u8> to, s64 number) { std::memcpy(to.data(), &number, to.size()); }

// --- text from records -------------------------------------------------------------------------------------------

static s64 numberAt(std::span<const u8> bytes, bool isSigned)
{
    u64 bits = 0;
    std::memcpy(&bits, bytes.data(), bytes.size());
    // Shifting up and back down spreads the sign: the byte 0xFF moves up by 56 bits and comes back
    // as -1. There must be at least one byte, since a shift by 64 is undefined; valueText has
    // returned by then if there is none.
    const auto unused = 64 - 8 * bytes.size();
    return isSigned ? static_cast<s64>(bits << unused) >> unused : static_cast<s64>(bits);
}

static std::string valueText(const TextLine& line, std::string_view conversion, const Field& field,
                             std::span<const u8> record)
{
    const auto bytes = at(record, field);
    if (bytes.empty())
        return {};
    if (conversion.back() == 's' && line.special.choices.empty()) {
        std::string text(line.special.isTerminated ? terminatedIn(bytes) : textIn(bytes));
        std::ranges::replace(text, '"', '\'');  // between the marks there is no sign for the mark itself
        // A line end within a text would cut the line in two, so control characters become '_'.
        // The cast keeps characters above 127 from counting as negative.
        std::ranges::replace_if(
            text, [](char character) { return static_cast<u8>(character) < ' '; }, '_');
        return text;
    }
    const auto number = numberAt(bytes, field.isSigned);
    if (conversion.back() == 's') {
        // A number that no choice has is written as the first choice. OnEntryString does the same
        // for an unknown word, so the first one serves as the default both ways.
        const auto choice = std::ranges::find(line.special.choices, number, &Choice::value);
        return std::string(choice != line.special.choices.end() ? choice->text : line.special.choices[0].text);
    }
    char text[64];
    const std::string form(conversion);
    if (conversion.back() == 'f') {
        float real;
        std::memcpy(&real, bytes.data(), sizeof real);
        std::snprintf(text, sizeof text, form.c_str(), static_cast<double>(real));
    } else {
        // The conversions %i and %x take an int, so a wider field shows only its lower 32 bits.
        std::snprintf(text, sizeof text, form.c_str(), static_cast<int>(number));
    }
    return text;
}

// The form of a repeated line with its number, before any value stands in it: a text may hold a '#' as well.
static std::string numbered(const TextLine& line, int number)
{
    std::string form(line.form);
    if (const auto mark = form.find('#'); line.special.repeated.count != 0 && mark != form.npos) {
        // For number 7, "##" becomes "07" and "#" becomes "7". Only the first mark in the form is
        // replaced.
        const bool hasTwoDigits = std::string_view(form).substr(mark).starts_with("##");
        form.replace(mark, hasTwoDigits ? 2 : 1, (hasTwoDigits && number < 10 ? "0" : "") + std::to_string(number));
    }
    return form;
}

static std::string textOf(const TextLine& line, int number, std::span<const u8> record)
{
    // A row may depend on the record; if it is not to be written, not even an empty line appears.
    if (line.special.isWritten != nullptr && !line.special.isWritten(record))
        return {};
    constexpr std::size_t LONGEST = 155;  // with comma and end 159 characters, which is what a reader has room for
    std::string text;
    std::size_t value = 0, lineStart = 0;
    const std::string form = numbered(line, number);
    std::string_view rest = form;
    for (auto conversion = conversionIn(rest); !conversion.empty();) {
        text += rest.substr(0, static_cast<std::size_t>(conversion.data() - rest.data()));
        text += valueText(line, conversion, line.place(value++), record);
        rest.remove_prefix(static_cast<std::size_t>(conversion.data() + conversion.size() - rest.data()));
        const auto next = conversionIn(rest);
        // Places left over after the last conversion are written with that conversion again:
        // "A=%i" with three places gives "A=1,2,3". Within quotation marks blanks separate them,
        // as commas do outside.
        while (next.empty() && line.place(value).size != 0) {
            const auto one = valueText(line, conversion, line.place(value++), record);
            const bool isQuoted = rest.starts_with('"');
            // A quoted text is not broken, since takeQuoted looks for both marks in one line.
            // Elsewhere the comma stays at the end of the full line, which tells the parser that
            // values follow.
            const bool isFull = !isQuoted && text.size() - lineStart + one.size() > LONGEST;
            text += isQuoted ? " " : isFull ? ",\r\n   " : ",";
            // The new line has already begun with its three blanks, and they count towards its
            // length.
            lineStart = isFull ? text.size() - 3 : lineStart;
            text += one;
        }
        conversion = next;
    }
    text += rest;
    return text + "\r\n";
}

std::string textOf(std::span<const TextLine> lines, std::span<const u8> record)
{
    std::string text;
    while (!lines.empty()) {
        // Repeated rows that alternate are written together, one round for each number: two such
        // rows A# and B# give A1, B1, A2, B2. A row that is not repeated forms a group of its own,
        // which the 1 in max ensures.
        const TextRepeat repeated = lines[0].special.repeated;
        const auto end = std::ranges::find_if(lines, [&](const TextLine& line) {
            return repeated.count == 0 || !repeated.alternatesWith(line.special.repeated);
        });
        const auto together = lines.first(std::max<std::size_t>(end - lines.begin(), 1));
        for (std::size_t i = 0; i < std::max<std::size_t>(repeated.count, 1); ++i)
            for (const TextLine& line : together)
                text += textOf(line, static_cast<int>(i) + repeated.first,
                               record.subspan(std::min(i * line.special.repeated.distance, record.size())));
        lines = lines.subspan(together.size());
    }
    return text;
}

// --- words of a line ---------------------------------------------------------------------------------------------

static void skipBlanks(std::string_view& text)
{
    text.remove_prefix(std::min(text.find_first_not_of(BLANKS), text.size()));
}

// The blanks are gone even if the wanted character is not there; callers that must keep the text
// work on a copy.
static bool takeCharacter(std::string_view& text, char wanted)
{
    skipBlanks(text);
    const bool isThere = text.starts_with(wanted);
    text.remove_prefix(isThere);
    return isThere;
}

static bool isEnd(std::string_view text)
{
    skipBlanks(text);
    return text.empty() || text[0] == ';' || text[0] == '\r' || text[0] == '\n';
}

// The sign counts as part of a number's length, the quotation marks do not count as part of a
// text's.
static constexpr std::size_t LONGEST_NUMBER = 20, LONGEST_TEXT = 109;
static constexpr std::string_view DIGITS = "0123456789",
                                  NAME = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789_";

static std::string_view takeSome(std::string_view& text, std::string_view characters)
{
    const auto some = text.substr(0, text.find_first_not_of(characters));
    text.remove_prefix(some.size());
    return some;
}

// A leading zero makes it octal, as everywhere in these files.
static bool takeNumber(std::string_view& text, int& number)
{
    // Works on a copy, so after a failure the text can still be tried as something else.
    auto rest = text;
    skipBlanks(rest);
    const bool isNegative = rest.starts_with('-');
    rest.remove_prefix(isNegative);
    const auto digits = takeSome(rest, DIGITS);
    if (digits.empty() || isNegative + digits.size() > LONGEST_NUMBER)
        return false;
    // "010" gives 8. Too large a number is held at the limit of an int, so 99999999999 becomes
    // 2147483647 and the later check of the range still sees it as too large.
    const auto value = std::strtoll((isNegative ? '-' + std::string(digits) : std::string(digits)).c_str(), nullptr, 0);
    number = static_cast<int>(std::clamp<long long>(value, INT32_MIN, INT32_MAX));
    text = rest;
    return true;
}

// Without a prefix.
static bool takeHexadecimal(std::string_view& text, int& number)
{
    auto rest = text;
    skipBlanks(rest);
    const auto digits = takeSome(rest, "0123456789abcdefABCDEF");
    // Seven digits are at most 0xFFFFFFF, which fits into an int. Something else behind the digits
    // means that it was no hexadecimal number.
    if (digits.empty() || digits.size() > 7 || (!isEnd(rest) && !rest.starts_with(',')))
        return false;
    number = static_cast<int>(std::strtol(std::string(digits).c_str(), nullptr, 16));
    text = rest;
    return true;
}

// One number, or all from one to another. Behind it the line ends or a comma follows.
static bool takeNumbers(std::string_view& text, int& first, int& last)
{
    auto rest = text;
    if (!takeNumber(rest, first))
        return false;
    last = first;
    // The sign of a number is taken by takeNumber, so a '-' found here stands between two: "3-6"
    // is 3 to 6, "-2--1" is -2 to -1. "6-3" is turned round below.
    if (takeCharacter(rest, '-') && !takeNumber(rest, last))
        return false;
    if (!isEnd(rest) && !rest.starts_with(','))
        return false;
    if (last < first)
        std::swap(first, last);
    text = rest;
    return true;
}

static bool takeQuoted(std::string_view& text, std::string_view& quoted)
{
    auto rest = text;
    // There is no way to write the mark itself within a text: the first one found ends it. On
    // failure the text is left as it was.
    if (!takeCharacter(rest, '"') || rest.find('"') == rest.npos || rest.find('"') > LONGEST_TEXT)
        return false;
    quoted = rest.substr(0, rest.find('"'));
    text = rest.substr(quoted.size() + 1);
    return true;
}

// Why a value that should follow is none. Null: there is nothing like a value.
static const char* tooLong(std::string_view text)
{
    // Called when neither a number nor a text could be taken. A short text without its closing
    // mark gives null, so it is skipped without a message.
    if (takeCharacter(text, '"'))
        return text.size() > LONGEST_TEXT && text.find('"') > LONGEST_TEXT ? "String too long" : nullptr;
    const std::size_t sign = takeCharacter(text, '-');
    return sign + takeSome(text, DIGITS).size() > LONGEST_NUMBER ? "Integer too long" : nullptr;
}

// Behind the next comma that is in no quotation marks.
static void skipValue(std::string_view& text)
{
    bool isQuoted = false;
    std::size_t i = 0;
    // A ';' ends the search even within quotation marks. The text always gets shorter here,
    // without which takeValues would meet the same value again and never end.
    for (; i < text.size() && text[i] != ';' && (isQuoted || text[i] != ','); ++i)
        isQuoted ^= text[i] == '"';
    const bool isComma = i < text.size() && text[i] == ',';
    text.remove_prefix(isComma ? i + 1 : text.size());
}

// A row takes texts if its form has a quotation mark right behind the '='.
static bool isQuoted(const TextLine& line)
{
    return trimmed(line.form.substr(line.form.find('=') + 1)).starts_with('"');
}

// --- a line ------------------------------------------------------------------------------------------------------

void CParser::Error(const char* text) const
{
    if (public_sparserError != 0)
        io::printf("%s in line %i\n", text, lineNumber);
}

static constexpr char GOES_ON[] = "unexpected parameter, missing ','";

void CParser::ParseLine(std::string_view line)
{
    constexpr std::size_t LONGEST_NAME = 40;
    // Empty lines and comments count as well, so that the number in a message is that of the line
    // in the file.
    ++lineNumber;
    line = line.substr(0, line.find('\0'));
    auto rest = line;
    const bool isHeading = takeCharacter(rest, '[');
    skipBlanks(rest);
    const auto name = takeSome(rest, NAME);
    const bool isKey = !name.empty() && takeCharacter(rest, isHeading ? ']' : '=');
    if (name.size() > LONGEST_NAME) {
        if (!isHeading)
            Error("Token too long");  // as a key, and then as a value
        return Error("Token too long");
    }
    // The whole line is passed, since rest has already lost its first word: in "1,2,3" the 1 was
    // taken as a name before the missing '=' showed that it is none.
    if (!isKey)
        return takeValues(line, GOES_ON);  // of the key before

    // A comma at the end of the line before, or a key without a value, promised a value that never
    // came.
    if (isSeparated)
        Error("warning, parameter expected");
    if (isHeading) {
        section = DetectSectionKey(name);
        // Without an entry, values that follow the heading directly are dropped instead of going
        // to the last key of the section before.
        entry = nullptr;
        isSeparated = false;
        if (section.lines.empty())
            Error(("Error, illegal section key name:" + std::string(name)).c_str());
    } else {
        detectEntryKey(name);
        // The '=' does the work of a comma for the first value.
        isSeparated = true;
    }
    takeValues(rest, isHeading ? GOES_ON : "warning, unexpected parameter, missing ','");
}

// A key that ends with digits may be one of several alike.
void CParser::detectEntryKey(std::string_view name)
{
    const auto find = [this](std::string_view key) {
        const auto found = std::ranges::find(section.lines, key, &TextLine::key);
        return found != section.lines.end() ? &*found : nullptr;
    };
    valueCount = keyNumber = 0;
    // The exact name goes first, so a key that ends with digits of its own is not taken for a
    // numbered one. After that "Key12" is tried as "Key##" and then as "Key#", both with the
    // number 12.
    entry = find(name);
    const auto base = name.substr(0, name.find_last_not_of(DIGITS) + 1);
    auto digits = name.substr(base.size());
    if (entry == nullptr && !base.empty() && digits.size() == 2) {
        entry = find(std::string(base) + "##");
        // Worked out by hand because takeNumber would read a leading zero as octal: "08" has to
        // give 8 here.
        keyNumber = 10 * (digits[0] - '0') + (digits[1] - '0');
    }
    if (entry == nullptr && !base.empty() && !digits.empty())
        entry = takeNumber(digits, keyNumber) ? find(std::string(base) + '#') : nullptr;
    if (entry == nullptr)
        Error("Error, illegal entry key name");
}

void CParser::takeValues(std::string_view text, const char* unseparated)
{
    while (!isEnd(text)) {
        int first = 0, last = 0;
        std::string_view quoted;
        // A comma without a value before it only brings a warning. The values are not counted on,
        // so in "1,,2" the 2 is the second value.
        if (takeCharacter(text, ',')) {
            if (isSeparated)
                Error("warning, unexpected ','");
            isSeparated = true;
            unseparated = GOES_ON;
            continue;
        }
        // The last conversion letter is needed here, so the form of a row that takes numbers must
        // hold a conversion. Hexadecimal values have no ranges.
        const bool isHex = entry != nullptr && !isQuoted(*entry) && conversionIn(entry->form).back() == 'x';
        const bool isNumber = isHex ? takeHexadecimal(text, first) : takeNumbers(text, first, last);
        if (isHex)
            last = first;
        if (!isNumber && !takeQuoted(text, quoted)) {
            if (const char* const reason = tooLong(text))
                Error(reason);
            skipValue(text);
            unseparated = GOES_ON;
            continue;
        }
        // A missing comma is reported, yet the value is still used.
        if (!isSeparated)
            Error(unseparated);
        isSeparated = takeCharacter(text, ',');
        if (!isNumber)
            takeString(quoted);
        // "3-5" brings three values. The counter is wider than an int, so it can pass the largest
        // one, and the first value refused ends the range, however long it is.
        for (s64 value = first; isNumber && value <= last && takeInt(static_cast<int>(value));)
            ++value;
        // With no row for them, the other values of the line are dropped.
        if (entry == nullptr)
            return;
    }
}

// --- a value -----------------------------------------------------------------------------------------------------

struct Limits {
    s64 low, high;
    const char *outside, *otherType;
};

static Limits limitsOf(Accepted accepted, const Field& field)
{
    constexpr const char* NO_INT = "Error, int parameter expected";
    constexpr const char* NO_BYTE = "Error, byte parameter expected";
    constexpr Limits BYTE{0, 255, "Error, byte parameter out of range", NO_BYTE},
        SIGNED{-32768, 32767, "Error, signed int parameter out of range", NO_INT},
        UNSIGNED{0, 65535, "Error, unsigned int parameter out of range", NO_INT}, ANY{INT32_MIN, INT32_MAX, "", NO_INT},
        BY_ACCEPTED[] = {{},
                         {0, 1, "Error, bool parameter out of range", "Error, bool parameter expected"},
                         BYTE,
                         {-2048, 2047, "Error, signed 12bit parameter out of range", "Error, 12bit parameter expected"},
                         {0, 4095, "Error, unsigned 12bit parameter out of range", "Error, 12bit parameter expected"},
                         {0, 3, "Error, resource not in [PP,ME1-ME4]", NO_BYTE},
                         SIGNED};
    // The table is indexed by the enumeration, so both must keep the same order. Its first element
    // is empty because whatFits goes by the field instead.
    if (accepted != whatFits)
        return BY_ACCEPTED[accepted];
    // One byte accepts 0 to 255 even if the field is signed, and so does a field without a size.
    return field.size == 2 ? (field.isSigned ? SIGNED : UNSIGNED) : field.size == 4 ? ANY : BYTE;
}

bool CParser::takeInt(int value)
{
    if (entry == nullptr)
        return false;
    const int index = valueCount++;
    // Listed fields may differ in size, so each value is measured by its own. Fields that are
    // alike are measured by the first, which still gives limits for a value beyond the last place.
    const Limits limits = limitsOf(entry->accepted, entry->place(entry->fields.empty() ? 0 : index));
    const bool isInside = value >= limits.low && value <= limits.high;
    if (isQuoted(*entry) || !isInside) {
        Error(isInside ? "Error, illegal type, string expected" : limits.outside);
        return false;
    }
    OnEntryInt(*entry, keyNumber, index, value);
    // A row without any place takes any number of values; one that has places ends a range as soon
    // as they are used up.
    const bool hasPlace = entry->place(0).size == 0 || entry->place(index).size != 0;
    if (!hasPlace && entry->special.tooMany != nullptr)
        SYSTEM_ERROR("%s", entry->special.tooMany);
    return hasPlace;
}

void CParser::takeString(std::string_view text)
{
    if (entry == nullptr)
        return;
    const int index = valueCount++;
    // The message names what the row expects in place of a text.
    if (!isQuoted(*entry))
        return Error(limitsOf(entry->accepted, entry->place(0)).otherType);
    OnEntryString(*entry, keyNumber, index, text);
}

std::span<u8> CParser::recordOf(const TextLine& line, int number) const
{
    const TextRepeat repeated = line.special.repeated;
    if (repeated.count == 0)
        return section.record;
    // Numbers in the file start at first: with first 1 and a distance of 20, number 3 begins at
    // byte 40. A number out of range gives an empty record, so nothing is stored.
    const int index = number - repeated.first;
    const std::size_t place = static_cast<std::size_t>(index) * repeated.distance;
    const bool isThere = index >= 0 && index < repeated.count && place < section.record.size();
    return isThere ? section.record.subspan(place) : std::span<u8>();
}

void CParser::OnEntryInt(const TextLine& line, int number, int index, int value)
{
    if (const auto to = at(recordOf(line, number), line.place(index)); !to.empty())
        store(to, line.accepted == byteOrZero && (value < 0 || value > 255) ? 0 : value);
}

void CParser::OnEntryString(const TextLine& line, int number, int, std::string_view text)
{
    const auto record = recordOf(line, number);
    const auto to = at(record, line.place(0));
    if (to.empty())
        return;
    // A row with its own function gets the whole record from its number on, but only if its first
    // place lies within the record.
    if (line.special.take != nullptr)
        return line.special.take(line, text, record);

    const char letter = conversionIn(line.form).back();
    if (letter == 's' && !line.special.choices.empty()) {
        const auto choice = std::ranges::find_if(line.special.choices,
                                                 [&](const Choice& one) { return equalIgnoringCase(one.text, text); });
        store(to, choice != line.special.choices.end() ? choice->value : line.special.choices[0].value);
    } else if (letter == 's') {
        line.special.isTerminated ? storeTerminated(to, text) : storeText(to, text);
    } else if (float real; letter == 'f') {
        // What is no number leaves the old value in place.
        if (std::sscanf(std::string(text).c_str(), "%f", &real) == 1)
            std::memcpy(to.data(), &real, sizeof real);
    } else {
        // All places are cleared first, so a text with fewer numbers than places leaves 0 in the
        // others and nothing of the old value.
        for (std::size_t i = 0; line.place(i).size != 0; ++i)
            std::ranges::fill(at(record, line.place(i)), u8{0});
        readNumbers(line, text, record);
    }
}

bool readNumbers(const TextLine& line, std::string_view text, std::span<u8> record)
{
    const auto conversion = conversionIn(line.form);
    const auto tail =
        line.form.substr(static_cast<std::size_t>(conversion.data() + conversion.size() - line.form.data()));
    // The character behind the first conversion separates the numbers: '.' for "%i.%i", and a
    // blank if the closing mark follows at once.
    const char separator = !tail.empty() && tail[0] != '"' ? tail[0] : ' ';
    const bool isHex = conversion.back() == 'x';
    bool fits = true;
    for (std::size_t i = 0;; ++i) {
        skipBlanks(text);
        auto digits = text;
        if (isHex && (digits.starts_with("0x") || digits.starts_with("0X")))
            digits.remove_prefix(2);
        digits = takeSome(digits, isHex ? "0123456789abcdefABCDEF" : DIGITS);
        if (digits.empty())
            return fits;
        // Without a prefix these are decimal even with a leading zero: "010" gives 10 here, unlike
        // in takeNumber.
        const auto number = std::strtoull(std::string(digits).c_str(), nullptr, isHex ? 16 : 10);
        const auto to = at(record, line.place(i));
        // More numbers than places make the result false; those stored before stay.
        if (to.empty())
            return false;
        store(to, static_cast<s64>(number));
        // 300 in one byte leaves 1 after the shift by 8, so the result is false, though the lowest
        // byte has been stored and the reading goes on.
        fits &= number >> 8 * to.size() == 0;
        text.remove_prefix(static_cast<std::size_t>(digits.data() + digits.size() - text.data()));
        // If the separator is missing, reading ends here, and what follows does not change the
        // result.
        if (separator != ' ' && !takeCharacter(text, separator))
            return fits;
    }
}
