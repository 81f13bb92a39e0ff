#include "com/files/archive.h"

#include "com/logs/error_log.h"
#include "com/messages/messages.h"
#include "platform/io/io.h"
#include "platform/io/listing.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstdarg>
#include <optional>

static constexpr u32 TO_THE_END = 0xFFFFFFFF;

static int nFileArchiveDebug = 0;
SHELL_VARIABLE(nFileArchiveDebug);

[[gnu::format(printf, 1, 2)]] static void trace(const char* format, ...)
{
    std::va_list values;
    va_start(values, format);
    if (nFileArchiveDebug != 0)
        DebugPrintList(format, values);
    va_end(values);
}
static const char* outcome(bool isGood) { return isGood ? "OK" : "failed"; }

std::string packArchive(const std::string& directory, std::string_view onlyFile)
{
    const bool isAlone = !onlyFile.empty();
    std::vector<std::string> names{std::string(onlyFile)};
    if (!isAlone) {
        trace("Dir: open Directory %s for serializing %s\n", directory.c_str(), outcome(io::isDirectory(directory)));
        names = io::namesIn(directory);
        std::erase(names, "contents.cnt");
    }
    std::string stream;
    for (const std::string& name : names) {
        const std::string path = directory + '/' + name;
        struct stat status {};
        std::string contents;
        if ((!isAlone && (io::stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode))) ||
            io::readWhole(path.c_str(), contents) != OK)
            continue;
        const int size = static_cast<int>(contents.size());
        trace("Dir: found file %s size %d\nArchive: write fileheader %s\n", name.c_str(), size, name.c_str());
        FileHead head{};
        std::copy_n(name.begin(), std::min(name.size(), sizeof head.name - 1), head.name);
        head.time = static_cast<u32>(status.st_mtime);
        head.length = isAlone ? TO_THE_END : static_cast<u32>(contents.size());
        stream.append(reinterpret_cast<const char*>(&head), sizeof head);
        stream += contents;
        trace("Archive: serialize %d bytes\n", static_cast<int>(sizeof head) + size);
    }
    return stream;
}

// Nothing when the stream ends inside of the file.
static std::optional<io::NamedContents> takeFile(Reader& reader)
{
    FileHead head;
    if (!reader.take(head))
        return {};
    const std::size_t length = head.length == TO_THE_END ? reader.rest().size() : std::size_t{head.length};
    if (length > reader.rest().size())
        return {};
    const auto contents = reader.takeBytes(length);
    std::string name(head.name, std::ranges::find(head.name, 0));
    std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
    return io::NamedContents{std::move(name), {reinterpret_cast<const char*>(contents.data()), contents.size()}};
}

bool unpackArchive(std::span<const u8> stream, const std::string& directory, io::Others others)
{
    trace("Archive: Open Archive for deserializing into %s\nArchive: deserialize %d bytes\n", directory.c_str(),
          static_cast<int>(stream.size()));
    Reader reader(stream);
    std::vector<io::NamedContents> files;
    bool isGood = true;
    while (!reader.rest().empty()) {
        auto file = takeFile(reader);
        if (!file) {
            isGood = false;
            break;
        }
        trace("Archive: deserialize %s\n", file->name.c_str());
        if (asserted(io::nameOk(file->name), "FALSE"))
            files.push_back(std::move(*file));
        else
            isGood = false;
    }
    if (!isGood && others == io::Others::go)
        return false;
    const bool isWritten = io::writeSet(directory, files, others) == OK;
    for (const io::NamedContents& file : files)
        trace("Dir: open file %s %s\n", file.name.c_str(), outcome(isWritten));
    return asserted(isWritten, "FALSE") && isGood;
}
