#include "installation/transport/listing.h"

#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/io/io.h"

TreeListing::TreeListing(std::string newDisk, u32 bytes, const std::string& file, const std::string& elsewhere)
    : disk(std::move(newDisk)), name(disk + '/' + file)
{
    if (sysRAMDiskCreate(disk.c_str(), bytes, 0) == OK)
        return;
    disk.clear();
    name = elsewhere;
}

TreeListing::~TreeListing()
{
    if (!disk.empty())
        sysRAMDiskDelete(disk.c_str());
    else if (!name.empty())
        io::remove(name.c_str());
}

// The stick may be write protected: reading it must not note the time of the access there.
bool TreeListing::write(const char* directory) const
{
    io::Descriptor file(io::creat(name.c_str(), O_WRONLY));
    if (file < 0)
        return false;
    sysUSBIgnoreWriteProtection(1);
    const bool isListed = dirList(file, directory, 1, 1) == OK;
    sysUSBIgnoreWriteProtection(0);
    return file.close() == OK && isListed;
}

bool sameFiles(const char* oneList, const char* otherList, const char* caller)
{
    int one = 0, other = 0;
    if (sysFileListChecksumGet(oneList, &one) == OK && sysFileListChecksumGet(otherList, &other) == OK && one == other)
        return true;
    io::printf("(%s) ERROR: src and dest checksum are different %d %d\n", caller, one, other);
    return false;
}
