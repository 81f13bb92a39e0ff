// board.ini: what this board is and what it keeps in its settings memory. One table knows all keys with their defaults.
// A line of the file that can't be used is reported and stays as it is, since a slip of the pen must not stop the panel.
#pragma once

#include "platform/kernel/numbers.h"

#include <map>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace board {

class Settings {
public:
    // Reads `file`, and answers what is wrong with the lines that can't be used. A missing one is as a new one, which is
    // written with the first value that is stored. Throws std::runtime_error when the file can't be read.
    std::vector<std::string> open(const std::string& file);

    // The value in force, or the key's default.
    std::string text(std::string_view key) const;
    s64 number(std::string_view key) const;
    std::vector<s64> numbers(std::string_view key) const;
    // Does somebody want another value than the default, or the default itself?
    bool has(std::string_view key) const;

    // In force until the next start. Throws std::runtime_error for an unknown key or a value that does not fit it.
    void set(std::string_view key, std::string_view value);
    // In force and written down. 0 or ERROR: then nothing changes.
    int store(std::string_view key, std::string_view value);
    int store(std::string_view key, s64 value) { return store(key, std::to_string(value)); }

    // A line of the file, from outside: in force and written down, or tried for the time being. Throws
    // std::runtime_error when that fails.
    void enter(std::string_view line);
    void tryOut(std::string_view line);

private:
    int write(const std::vector<std::string>& lines) const;

    mutable std::mutex guard;  // never held across a kernel call
    std::string path;
    std::vector<std::string> written;  // the file's lines, with comments
    std::map<std::string, std::string, std::less<>> values;
};

Settings& settings();

// Copies a text into a caller's buffer and ends it there: 0 or ERROR, when there is no room at all.
int answer(std::string_view text, char* buffer, int size);

}  // namespace board
