// Plain tar: blocks of 512 bytes, a header before each file. Archives come from outside, so a member is taken only when
// it stays below the folder it is unpacked into.
#include "platform/io/space.h"

#include <algorithm>
#include <cstring>

namespace io {
namespace {

constexpr int BLOCK = 512;

struct Header {
    char name[100], mode[8], owner[8], group[8], size[12], time[12], sum[8], type, link[100];
    char magic[8], ownerName[32], groupName[32], deviceMajor[8], deviceMinor[8], prefix[155], unused[12];
};
static_assert(sizeof(Header) == BLOCK);

template <std::size_t SIZE>
std::string_view text(const char (&field)[SIZE])
{
    return {field, strnlen(field, SIZE)};
}

// Octal digits between blanks; -1 for anything else.
template <std::size_t SIZE>
s64 number(const char (&field)[SIZE])
{
    std::string_view digits = text(field);
    while (digits.starts_with(' '))
        digits.remove_prefix(1);
    while (digits.ends_with(' '))
        digits.remove_suffix(1);
    s64 value = 0;
    for (const char digit : digits) {
        if (digit < '0' || digit > '7')
            return -1;
        value = value * 8 + (digit - '0');
    }
    return value;
}

bool isWhole(const Header& header)
{
    Header blank = header;
    std::fill(std::begin(blank.sum), std::end(blank.sum), ' ');
    unsigned char bytes[BLOCK];
    std::memcpy(bytes, &blank, BLOCK);
    s64 sum = 0;
    for (const unsigned char byte : bytes)
        sum += byte;
    return sum == number(header.sum);
}

// The member's path without "./", empty when it may not be used.
std::string safeName(const Header& header)
{
    std::string name(text(header.name));
    if (text(header.magic).starts_with("ustar") && header.prefix[0])
        name = std::string(text(header.prefix)) + '/' + name;
    while (name.starts_with("./"))
        name.erase(0, 2);
    while (name.ends_with('/'))
        name.pop_back();
    return !name.starts_with('/') && pathOk(name) ? name : std::string();
}

class Archive {
public:
    Archive(FILE* from, std::string folder) : archive(from), into(std::move(folder)) {}

    int extract(bool verbose)
    {
        int result = 0;
        Header header;
        while (readBlock(&header)) {
            if (std::all_of(header.name, header.name + sizeof header.name, [](char byte) { return byte == 0; })) {
                return result;
            }
            const s64 size = number(header.size);
            if (size < 0 || !isWhole(header))
                return fail(EINVAL);
            if (verbose)
                io::printf("%.*s\n", int(sizeof header.name), header.name);
            if (!member(header, size))
                result = -1;
            if (broken)
                return fail(EINVAL);
        }
        return fail(EINVAL);  // it ends without its two blocks of zeros
    }

private:
    bool readBlock(void* to) { return std::fread(to, BLOCK, 1, archive) == 1; }

    bool member(const Header& header, s64 size)
    {
        const bool topItself = header.type == '5' && (text(header.name) == "./" || text(header.name) == ".");
        const std::string name = safeName(header);
        if (header.type == '5')
            return topItself || (!name.empty() && makeDirectories(name + '/'));
        const bool plain = (header.type == '0' || header.type == 0) && !name.empty() && makeDirectories(name);
        const std::string path = into + '/' + name;
        std::unique_ptr<FILE, Closer> to(plain ? io::fopen(path.c_str(), "w") : nullptr);
        bool good = to != nullptr;
        char block[BLOCK];
        for (s64 left = size; left > 0; left -= BLOCK) {
            if (!readBlock(block))
                return broken = true, false;
            good = good && std::fwrite(block, std::min<s64>(left, BLOCK), 1, to.get()) == 1;
        }
        return to && std::fclose(to.release()) == 0 && good;
    }

    // Makes all directories in front of the last slash.
    bool makeDirectories(const std::string& name) const
    {
        for (std::size_t slash = name.find('/'); slash != name.npos; slash = name.find('/', slash + 1)) {
            if (io::mkdir((into + '/' + name.substr(0, slash)).c_str()) != 0)
                return false;
        }
        return true;
    }

    FILE* const archive;
    const std::string into;
    bool broken = false;
};

}  // namespace
}  // namespace io

int tarExtract(const char* archive, int, int verbose, const char* into)
{
    const io::Outcome outcome;
    const std::unique_ptr<FILE, io::Closer> from(io::fopen(archive, "r"));
    if (!from)
        return -1;
    return outcome(io::Archive(from.get(), into ? into : io::board().directory).extract(verbose != 0));
}
