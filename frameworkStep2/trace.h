#pragma once

// A trace of messages: the newest ones, each with its tick, a short text, five numbers and its first bytes. It records
// while it is enabled, and prints on request.

#include "frameworkStep2/types.h"

#include <array>
#include <span>
#include <vector>

class CMsgTrace {
public:
    static constexpr int COLUMNS = 5;
    using Info = std::array<s32, COLUMNS>;

    CMsgTrace(int entryCount, int dataSize, int mostBytes);

    // The title of a column and how it prints its number, 9 characters each; null for plain ones.
    void InfoFormat(int column, const char* title, const char* format);
    bool IsEnabled() const { return enabled; }
    void Enable() { enabled = true; }
    void Disable() { enabled = false; }
    void Clear();
    RetVal Write(const char* text, const Info& info, std::span<const u8> message);
    RetVal Show();  // the newest first

private:
    static constexpr int TEXT = 10;
    struct Column {
        bool enabled = false;
        char title[TEXT] = "", format[TEXT] = "";
    };
    struct Entry {
        bool used = false;
        u32 offset = 0, length = 0;  // of its bytes in the ring
        char text[TEXT] = "";
        Info info{};
        u32 tick = 0;
    };

    bool showEntry(int number, const Entry& entry) const;

    std::vector<u8> data;  // the bytes of all entries, as a ring
    std::vector<Entry> entries;
    std::array<Column, COLUMNS> columns;
    std::size_t current = 0, dataEnd = 0;  // what is written next
    const std::size_t bytesPerEntry;
    bool enabled = false;
};
