#include "platform/board/settings.h"

#include "platform/board/release.h"
#include "platform/io/host_files.h"
#include "platform/kernel/kernel.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <stdexcept>

namespace board {

namespace {

enum class Kind { text, number, numberOrNone, numbers, address, mac };

struct Key {
    const char* name;
    Kind kind;
    const char* otherwise;
    std::size_t longest = 255;  // text that all who ask have room for
};

// clang-format off
constexpr Key KEYS[] = {
    {"type",           Kind::number,  "0"},
    {"group",          Kind::number,  "2"},
    {"rack",           Kind::number,  "0"},
    {"serial",         Kind::number,  "1"},
    {"model",          Kind::text,    "panel board"},
    {"name",           Kind::text,    "",         31},
    {"application",    Kind::number,  "4410"},

    {"interface",      Kind::text,    "eth0"},
    {"mac",            Kind::mac,     "02:00:00:00:00:01"},
    {"address",        Kind::address, "127.0.0.2"},
    {"mask",           Kind::address, "255.0.0.0"},
    {"gateway",        Kind::address, "0.0.0.0"},
    {"second.mac",     Kind::mac,     ""},
    {"second.group",   Kind::number,  "0"},
    {"second.type",    Kind::number,  "0"},
    {"second.address", Kind::address, "0.0.0.0"},
    {"second.mask",    Kind::address, "0.0.0.0"},
    {"second.gateway", Kind::address, "0.0.0.0"},

    {"dil",            Kind::number,  "0"},
    {"lock",           Kind::number,  "9164"},     // locks and unlocks the panel, typed on its keypad
    {"test",           Kind::number,  "0"},
    {"switchboards",   Kind::numbers, ""},
    {"partition",      Kind::text,    "/flash1"},
    {"minimum",        Kind::number,  "0"},
    {"touch",          Kind::numbers, ""},
    {"date",           Kind::number,  "0"},        // seconds that the board's date is ahead
    {"flash0.status",  Kind::number,  "0"},
    {"flash1.status",  Kind::number,  "2"},         // a new board has its own software there
    {"flash2.status",  Kind::number,  "0"},
    {"flash0.version", Kind::numbers, ""},         // version and patch
    {"flash1.version", Kind::numbers, PANEL_RELEASE " 0"},
    {"flash2.version", Kind::numbers, ""},

    {"contact",        Kind::text,    "",         127},
    {"location",       Kind::text,    "",         127},
    {"port1",          Kind::text,    ""},
    {"port2",          Kind::text,    ""},
    {"port3",          Kind::text,    ""},
    {"port4",          Kind::text,    ""},
    {"port5",          Kind::text,    ""},
    {"port6",          Kind::text,    ""},
    {"usb",            Kind::text,    "",         3071},
    {"password",       Kind::text,    ""},
    {"install.nfs",    Kind::number,  "0"},        // 1: software may also come by NFS, without the password
    {"files.user",     Kind::text,    "ram",      127},
    {"files.password", Kind::text,    "",         127},
    {"mainframe",      Kind::numberOrNone, ""},    // what the stand-in for it is; none: what the panel is made for
};
// clang-format on

const Key* find(std::string_view name)
{
    const auto key = std::ranges::find(KEYS, name, &Key::name);
    return key == std::end(KEYS) ? nullptr : key;
}

const Key& keyOf(std::string_view name)
{
    const Key* const key = find(name);
    if (key == nullptr)
        throw std::runtime_error("unknown setting \"" + std::string(name) + '"');
    return *key;
}

// Decimal or 0x; the text must hold nothing else.
bool toNumber(std::string_view text, s64& number)
{
    const std::string digits(text);
    const bool hexadecimal = digits.starts_with("0x") || digits.starts_with("0X");
    char* end = nullptr;
    number = std::strtoll(digits.c_str(), &end, hexadecimal ? 16 : 10);
    return !digits.empty() && !*end;
}

std::vector<std::string> wordsOf(std::string_view text)
{
    std::vector<std::string> words;
    for (std::size_t at = 0; (at = text.find_first_not_of(" \t,", at)) != text.npos;) {
        const std::size_t end = std::min(text.find_first_of(" \t,", at), text.size());
        words.emplace_back(text.substr(at, end - at));
        at = end;
    }
    return words;
}

bool fits(const Key& key, std::string_view value)
{
    const std::string text(value);
    s64 number;
    in_addr address;
    unsigned byte[6];
    char rest;
    switch (key.kind) {
    case Kind::text:
        return text.size() <= key.longest && text.find_first_of(std::string_view("\r\n\0", 3)) == text.npos;
    case Kind::number:
        return toNumber(text, number);
    case Kind::numberOrNone:
        return text.empty() || toNumber(text, number);
    case Kind::numbers:
        for (const std::string& word : wordsOf(text))
            if (!toNumber(word, number))
                return false;
        return true;
    case Kind::address:
        return inet_pton(AF_INET, text.c_str(), &address) == 1;
    case Kind::mac:
        return text.empty() || std::sscanf(text.c_str(), "%2x:%2x:%2x:%2x:%2x:%2x%c", byte, byte + 1, byte + 2,
                                           byte + 3, byte + 4, byte + 5, &rest) == 6;
    }
    return false;
}

std::string_view trimmed(std::string_view text)
{
    const auto first = text.find_first_not_of(" \t\r");
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(" \t\r") - first + 1);
}

// The file of a new board: all keys with their defaults, as comments.
std::vector<std::string> newFile()
{
    std::vector<std::string> lines{"# What this board is. A key without its # holds; numbers are decimal or 0x...", ""};
    for (const Key& key : KEYS)
        lines.push_back(std::string("# ") + key.name + " = " + key.otherwise);
    return lines;
}

struct Entry {
    std::string key, value;
    bool isWhole;  // has a "=" between them
};

// An empty line and a comment have an empty key.
Entry entryIn(std::string_view line)
{
    line = trimmed(line);
    if (line.starts_with('#') || line.starts_with(';'))
        line = {};
    const auto equals = std::min(line.find('='), line.size());
    return {.key = std::string(trimmed(line.substr(0, equals))),
            .value = std::string(trimmed(line.substr(std::min(equals + 1, line.size())))),
            .isWhole = equals < line.size()};
}

// What is wrong with an entry: "" when it can be used.
std::string faultOf(const Entry& entry)
{
    if (!entry.isWhole)
        return '"' + entry.key + "\" is not \"key = value\"";
    const Key* const known = find(entry.key);
    if (known == nullptr)
        return "unknown setting \"" + entry.key + '"';
    if (fits(*known, entry.value))
        return "";
    const bool isLong = known->kind == Kind::text && entry.value.size() > known->longest;
    return "setting \"" + entry.key + "\" can't be \"" + entry.value + '"' +
           (isLong ? ", which has more than " + std::to_string(known->longest) + " characters" : "");
}

void check(const Entry& entry)
{
    if (const std::string fault = faultOf(entry); !fault.empty())
        throw std::runtime_error(fault);
}

// The line that holds the key, else the comment that keeps its place, else a new one.
std::string& lineOf(std::vector<std::string>& lines, std::string_view key)
{
    const std::string comment = "# " + std::string(key) + " =";
    const auto holds = [&](const std::string& line) { return entryIn(line).key == key; };
    const auto keeps = [&](const std::string& line) { return line.starts_with(comment); };
    if (const auto last = std::find_if(lines.rbegin(), lines.rend(), holds); last != lines.rend())
        return *last;
    const auto place = std::find_if(lines.begin(), lines.end(), keeps);
    return place != lines.end() ? *place : lines.emplace_back();
}

}  // namespace

std::vector<std::string> Settings::open(const std::string& file)
{
    const std::lock_guard lock(guard);
    path = file;
    written.clear();
    values.clear();
    FILE* const stream = std::fopen(file.c_str(), "re");
    if (!stream && errno == ENOENT) {
        written = newFile();
        return {};
    }
    if (!stream)
        throw std::runtime_error("can't open " + file + ": " + std::strerror(errno));
    std::string text;
    for (char part[4096]; const std::size_t count = std::fread(part, 1, sizeof part, stream);)
        text.append(part, count);
    std::fclose(stream);
    std::vector<std::string> faults;
    for (std::size_t at = text.starts_with("\xEF\xBB\xBF") ? 3 : 0; at < text.size();) {  // some editors' mark
        const std::size_t end = std::min(text.find('\n', at), text.size());
        written.push_back(text.substr(at, end - at));
        at = end + 1;
        const Entry entry = entryIn(written.back());
        if (entry.key.empty() && !entry.isWhole)
            continue;
        if (const std::string fault = faultOf(entry); fault.empty())
            values[entry.key] = entry.value;
        else
            faults.push_back(file + ':' + std::to_string(written.size()) + ": " + fault);
    }
    return faults;
}

std::string Settings::text(std::string_view key) const
{
    const std::lock_guard lock(guard);
    const auto found = values.find(key);
    return found != values.end() ? found->second : keyOf(key).otherwise;
}

s64 Settings::number(std::string_view key) const
{
    s64 number = 0;
    toNumber(text(key), number);
    return number;
}

std::vector<s64> Settings::numbers(std::string_view key) const
{
    std::vector<s64> numbers;
    for (const std::string& word : wordsOf(text(key)))
        toNumber(word, numbers.emplace_back());
    return numbers;
}

bool Settings::has(std::string_view key) const
{
    const std::lock_guard lock(guard);
    return values.find(key) != values.end();
}

void Settings::set(std::string_view key, std::string_view value)
{
    check({std::string(key), std::string(value), true});
    const std::lock_guard lock(guard);
    values.insert_or_assign(std::string(key), std::string(value));
}

int Settings::store(std::string_view key, std::string_view value)
{
    const std::string text(trimmed(value));
    if (!fits(keyOf(key), text))
        return ERROR;
    const std::lock_guard lock(guard);
    std::vector<std::string> lines = written;
    lineOf(lines, key) = std::string(key) + " = " + text;
    if (lines != written && write(lines) != OK)
        return ERROR;
    written = std::move(lines);
    values.insert_or_assign(std::string(key), text);
    return OK;
}

void Settings::enter(std::string_view line)
{
    const Entry entry = entryIn(line);
    check(entry);
    // A line of the machine leads to one port: with two, each device would hear only a part.
    const auto isPort = [](std::string_view name) { return name.starts_with("port"); };
    for (const Key& other : KEYS)
        if (isPort(entry.key) && isPort(other.name) && other.name != entry.key && !entry.value.empty() &&
            text(other.name) == entry.value)
            store(other.name, "");
    if (store(entry.key, entry.value) != OK)
        throw std::runtime_error("can't write " + path + ": " + std::strerror(errno));
}

void Settings::tryOut(std::string_view line)
{
    const Entry entry = entryIn(line);
    check(entry);
    set(entry.key, entry.value);
}

int Settings::write(const std::vector<std::string>& lines) const
{
    std::string text;
    for (const std::string& line : lines)
        text += line + '\n';
    return io::hostReplace(path, text);
}

Settings& settings()
{
    static Settings instance;
    return instance;
}

int answer(std::string_view text, char* buffer, int size)
{
    if (!buffer || size < 1)
        return ERROR;
    const std::size_t count = std::min<std::size_t>(text.size(), size - 1);
    std::memcpy(buffer, text.data(), count);
    buffer[count] = 0;
    return OK;
}

}  // namespace board
