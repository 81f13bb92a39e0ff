#include "frameworkStep2/trace.h"

#include "platform/io/io.h"

CMsgTrace::CMsgTrace(int entryCount, int dataSize, int mostBytes)
    : data(std::size_t(dataSize)), entries(std::size_t(entryCount)), bytesPerEntry(std::size_t(mostBytes))
{
    InfoFormat(0, nullptr, nullptr);
}

void CMsgTrace::InfoFormat(int column, const char* title, const char* format)
{
    if (column < 0 || column >= COLUMNS)
        return;
    Column& changed = columns[std::size_t(column)];
    std::snprintf(changed.title, TEXT, "%s", title ? title : " info ");
    std::snprintf(changed.format, TEXT, "%s", format ? format : "  %02X  ");
    changed.enabled = true;
}

void CMsgTrace::Clear()
{
    for (Entry& entry : entries)
        entry.used = false;
}

RetVal CMsgTrace::Write(const char* text, const Info& info, std::span<const u8> message)
{
    if (!enabled)
        return RV_FAILED;
    message = message.first(std::min(message.size(), bytesPerEntry));
    Entry& entry = entries[current];
    entry = {.used = true, .offset = u32(dataEnd), .length = u32(message.size()), .info = info, .tick = tickGet()};
    std::snprintf(entry.text, TEXT, "%s", text ? text : "");
    for (const u8 byte : message) {
        data[dataEnd] = byte;
        dataEnd = (dataEnd + 1) % data.size();
    }
    current = (current + 1) % entries.size();
    return RV_OK;
}

// False when newer messages have begun to take the place of its bytes, as then of those of all older entries.
bool CMsgTrace::showEntry(int number, const Entry& entry) const
{
    char part[40];
    std::snprintf(part, sizeof part, "\n%3d  %5d  %-9s", number, int(entry.tick), entry.text);
    std::string line = part;
    for (std::size_t column = 0; column < COLUMNS; column++) {
        if (!columns[column].enabled)
            continue;
        std::snprintf(part, sizeof part, columns[column].format, entry.info[column]);
        line += part;
    }
    bool isWhole = true;
    for (std::size_t at = 0; at < entry.length; at++) {
        const std::size_t place = (entry.offset + at) % data.size();
        std::snprintf(part, sizeof part, "%02X", data[place]);
        line += part;
        isWhole = isWhole && place != dataEnd;
    }
    io::printf("%s", line.c_str());
    return isWhole;
}

RetVal CMsgTrace::Show()
{
    const bool wasEnabled = enabled;
    enabled = false;
    if (!wasEnabled)
        io::printf("\n Trace is disabled !!!");
    std::string titles;
    for (const Column& column : columns)
        titles += column.enabled ? column.title : "";
    io::printf("\n\n no  tick             %s message", titles.c_str());
    const std::size_t count = entries.size();
    for (std::size_t back = 0; back < count; back++) {
        const Entry& entry = entries[(current + count - 1 - back) % count];
        if (!entry.used || !showEntry(int(back), entry))
            break;
    }
    enabled = wasEnabled;
    io::printf("\n **** end of trace **** \n");
    return RV_OK;
}
