#include "platform/net/nfs.h"

#include <cerrno>

namespace net::nfs {
namespace {

enum Kind { FILE_KIND = 1, DIRECTORY_KIND = 2 };

struct Status {
    u32 status;
    int error;
};

// clang-format off
constexpr Status table[] = {
    { 0, 0},            { 1, EPERM},  { 2, ENOENT}, { 5, EIO},    { 6, ENXIO},  {13, EACCES},
    {17, EEXIST},       {19, ENODEV}, {20, ENOTDIR}, {21, EISDIR}, {27, EFBIG},  {28, ENOSPC},
    {30, EROFS},        {63, ENAMETOOLONG},         {66, ENOTEMPTY}, {69, EDQUOT}, {70, ESTALE},
};
// clang-format on

}  // namespace

u32 statusOf(int error)
{
    for (const Status& row : table)
        if (row.error == error)
            return row.status;
    return 5;
}

int errorOf(u32 status)
{
    for (const Status& row : table)
        if (row.status == status)
            return row.error;
    return EIO;
}

void attributesWrite(rpc::Writer& to, const struct stat& of, u32 number)
{
    const auto size = static_cast<u32>(of.st_size);
    const auto time = static_cast<u32>(of.st_mtime);
    to.number(S_ISDIR(of.st_mode) ? DIRECTORY_KIND : FILE_KIND).number(of.st_mode).number(1).number(0).number(0);
    to.number(size).number(MOST_DATA).number(0).number((size + 511) / 512).number(1).number(number);
    for (int each = 0; each < 3; ++each)
        to.number(time).number(0);
}

struct stat attributesRead(rpc::Reader& from)
{
    u32 values[17];
    for (u32& value : values)
        value = from.number();
    struct stat read = {};
    read.st_mode = (values[0] == DIRECTORY_KIND ? S_IFDIR : S_IFREG) | (values[1] & 07777);
    read.st_nlink = 1;
    read.st_size = values[5];
    read.st_blksize = MOST_DATA;
    read.st_blocks = values[8];
    read.st_ino = values[10];
    read.st_atime = read.st_mtime = read.st_ctime = values[13];
    return read;
}

void wishesWrite(rpc::Writer& to, u32 mode, u32 size)
{
    to.number(mode).number(UNCHANGED).number(UNCHANGED).number(size);
    for (int time = 0; time < 4; ++time)
        to.number(UNCHANGED);
}

u32 wishedSize(rpc::Reader& from)
{
    for (int each = 0; each < 3; ++each)
        from.number();
    const u32 size = from.number();
    from.fixed(16);
    return size;
}

}  // namespace net::nfs
