// Sections of the application's files: text made from records, and read back into them. A line is a row. It shows the
// line as it stands in the file, with a place for each value, and says where the values lie:
//
//     {"TitleLeft = %i",                   AT(TAuxBusApplication, titleLeft), signed12},        TitleLeft = -12
//     {"PvwAssignment = %i",               AT(TMeMiscApplication, pvwAssignment)},              PvwAssignment = 0,1
//     {"Name = \"%s\"",                    TEXT(TGPIApplication, name)},                        Name = "Tape 1"
//     {"Start# = \"%02i:%02i:%02i:%02i\"", bytesOf(AT(TAppSetDve, effects[0].start)), {.repeated = EFFECTS}},
//
// The last place serves all values that follow: after commas, between quotation marks after blanks. A '#' in the key
// is the number of the line, "##" one with two digits. Lines with numbers that stand together alternate in the file.

#pragma once

#include "com/settings/settings.h"

#include <string>

extern int public_sparserError;  // shell: not 0, and whatever is refused in a file is shown on the console

// What a value between no quotation marks may be. Any other is refused, and the record stays as it is; one that is too
// large for a byteOrZero counts as 0.
enum Accepted : u8 { whatFits, flag, unsigned8, signed12, unsigned12, meSection, byteOrZero };

struct TextLine;

struct TextRepeat {  // lines with numbers
    u16 count = 0, distance = 0;
    u8 first = 1;
    constexpr bool alternatesWith(TextRepeat other) const { return count == other.count && first == other.first; }
};

struct TextSpecial {
    TextRepeat repeated = {};
    std::span<const Choice> choices = {};  // the text stands for a value; the first one for any other
    // Reads what stands between quotation marks, in place of the common way.
    void (*take)(const TextLine& line, std::string_view text, std::span<u8> record) = nullptr;
    // Whether there is anything to write. Without it, the line always stands in the file.
    bool (*isWritten)(std::span<const u8> record) = nullptr;
    bool isTerminated = false;      // the text in the record ends with a zero, and has no length in front
    const char* tooMany = nullptr;  // the system error when there are more values than places
};

struct TextLine {
    std::string_view form;
    Field field;
    std::span<const Field> fields = {};  // when the values don't lie in a row
    Accepted accepted = whatFits;
    TextSpecial special = {};

    constexpr TextLine(std::string_view newForm, Field newField, Accepted newAccepted = whatFits,
                       TextSpecial newSpecial = {})
        : form(newForm), field(newField), accepted(newAccepted), special(newSpecial)
    {
    }
    constexpr TextLine(std::string_view newForm, Field newField, TextSpecial newSpecial)
        : form(newForm), field(newField), special(newSpecial)
    {
    }
    constexpr TextLine(std::string_view newForm, std::span<const Field> newFields, TextSpecial newSpecial = {})
        : form(newForm), fields(newFields), special(newSpecial)
    {
    }

    std::string_view key() const;
    Field place(std::size_t value) const;  // with the size 0 after the last one
};

// A longer number as its bytes.
constexpr Field bytesOf(Field whole)
{
    return {whole.offset, static_cast<u16>(whole.count * whole.size), 1, whole.state, 1, false};
}

// Numbers between quotation marks, into the places of a line. Those that the text lacks stay. False: one was too large
// for its place and was cut, or there were too many.
bool readNumbers(const TextLine& line, std::string_view text, std::span<u8> record);

// All lines of a section, without its heading.
std::string textOf(std::span<const TextLine> lines, std::span<const u8> record);

// What a section is read into.
struct TextSection {
    std::span<const TextLine> lines = {};  // none: there is no such section
    std::span<u8> record = {};
};

// Reads a file line by line. What it can't use is reported and left out, the rest is taken.
class CParser {
public:
    virtual ~CParser() = default;

    void ParseLine(std::string_view line);
    void Error(const char* text) const;

protected:
    virtual TextSection DetectSectionKey(std::string_view name) = 0;

    // One value that the line accepts, and its place in the line. The number is that of the key, if it has one.
    virtual void OnEntryInt(const TextLine& line, int number, int index, int value);
    virtual void OnEntryString(const TextLine& line, int number, int index, std::string_view text);

private:
    void detectEntryKey(std::string_view name);
    void takeValues(std::string_view text, const char* unseparated);
    bool takeInt(int value);  // false: the rest of a range has no place
    void takeString(std::string_view text);
    std::span<u8> recordOf(const TextLine& line, int number) const;

    int lineNumber = 0;
    bool isSeparated = false;  // a value may follow
    TextSection section;
    const TextLine* entry = nullptr;
    int keyNumber = 0, valueCount = 0;
};
