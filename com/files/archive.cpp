#include "com/files/archive.h"

#include "com/logs/error_log.h"
#include "com/messages/messages.h"
#include "platform/io/io.h"

#include <algorithm>
#include <memory>

static constexpr u32 TO_THE_END = 0xFFFFFFFF;

ArchivePacker::ArchivePacker(std::string newDirectory, std::string_view onlyFile)
    : directory(std::move(newDirectory)), isAlone(!onlyFile.empty())
{
    if (isAlone) {
        files.emplace_back(onlyFile);
        return;
    }
    const std::unique_ptr<io::DIR, io::Closer> list(io::opendir(directory.c_str()));
    while (const dirent* entry = list ? io::readdir(list.get()) : nullptr)
        if (std::string_view(entry->d_name) != "contents.cnt")
            files.emplace_back(entry->d_name);
    std::ranges::reverse(files);
}

// What can't be read is left out: the head must tell the truth.
bool ArchivePacker::next(std::string& stream)
{
    while (!files.empty()) {
        const std::string name = std::move(files.back()), path = directory + '/' + name;
        files.pop_back();
        struct stat status {};
        std::string contents;
        if ((!isAlone && (io::stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode))) ||
            io::readWhole(path.c_str(), contents) != OK)
            continue;
        FileHead head{};
        std::copy_n(name.begin(), std::min(name.size(), sizeof head.name - 1), head.name);
        head.time = static_cast<u32>(status.st_mtime);
        head.length = isAlone ? TO_THE_END : static_cast<u32>(contents.size());
        stream.append(reinterpret_cast<const char*>(&head), sizeof head);
        stream += contents;
        return true;
    }
    return false;
}

bool unpackArchive(std::span<const u8> stream, const std::string& directory)
{
    Reader reader(stream);
    bool isGood = true;
    while (!reader.rest().empty()) {
        FileHead head;
        if (!reader.take(head))
            return false;
        const std::size_t length = head.length == TO_THE_END ? reader.rest().size() : std::size_t{head.length};
        if (length > reader.rest().size())
            return false;
        const auto contents = reader.takeBytes(length);
        const std::string_view text(reinterpret_cast<const char*>(contents.data()), contents.size());
        std::string name(head.name, std::ranges::find(head.name, 0));
        std::ranges::transform(name, name.begin(), [](char c) { return c >= 'A' && c <= 'Z' ? char(c | 0x20) : c; });
        const bool isWritten = io::nameOk(name) && io::writeWhole((directory + '/' + name).c_str(), text) == OK;
        isGood &= asserted(isWritten, "FALSE");
    }
    return isGood;
}
