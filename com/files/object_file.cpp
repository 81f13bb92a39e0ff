#include "com/files/object_file.h"

#include "com/files/application_archives.h"
#include "com/files/file_header.h"
#include "com/logs/error_log.h"
#include "com/network/addresses.h"
#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/net/transfer.h"

#include <cerrno>

const CObject& objectFiles()
{
    static CShellObject files("OBJFILE");
    return files;
}

// --- who serves which files ----------------------------------------------------------------------------------------

static const ObjectFileType* types = nullptr;

ObjectFileType::ObjectFileType(const char* newType, Serve newServe, Names newNames)
    : type(newType), serve(newServe), names(newNames), next(std::exchange(types, this))
{
}

static const ObjectFileType* typeOf(const ObjectFile& file)
{
    const ObjectFileType* found = types;
    while (found != nullptr && found->type != file.type)
        found = found->next;
    return found;
}

// --- a file that is a piece of memory ------------------------------------------------------------------------------

// The memory changes all at once, or not at all. What a shorter file doesn't bring stays.
class CDefaultFiledriver : public CFileDriver {
public:
    explicit CDefaultFiledriver(const ObjectFile& file) : memory(file.memory), guard(file.guard)
    {
        most = memory.size();
    }

    int Open(int mode, const char*) override
    {
        if (mode == O_WRONLY)
            return OK;
        const Hold hold(guard, WAIT_FOREVER);
        add(memory);
        return hold ? OK : ERROR;
    }
    int Take(int) override
    {
        constexpr int PATIENCE_TICKS = 100;
        const Hold hold(guard, PATIENCE_TICKS);
        if (hold)
            std::ranges::copy(bytes(), memory.begin());
        return hold ? OK : ERROR;
    }

private:
    struct Hold {
        Hold(SEM_ID newGuard, int ticks) : guard(newGuard), isHeld(guard == nullptr || semTake(guard, ticks) == OK) {}
        ~Hold()
        {
            if (guard != nullptr && isHeld)
                semGive(guard);
        }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
        explicit operator bool() const { return isHeld; }

        SEM_ID guard;
        bool isHeld;
    };

    std::span<u8> memory;
    SEM_ID guard;
};

// --- the files in the name space -----------------------------------------------------------------------------------

struct CObjectFile::Device : io::Device, std::enable_shared_from_this<Device> {
    explicit Device(ObjectFile&& newFile) : file(std::move(newFile))
    {
        header = {file.hwVersion, file.type, file.format, {file.version}};
        header.isBinary = header.isAnyVersionOk = file.format != "ASCII";
    }

    const ObjectFile file;
    TFileHeader header;
    std::string lastName;  // for whoever opens the file without one
    bool isOpen = false;   // one at a time
};

namespace {

class Open {
public:
    explicit Open(CObjectFile::Device& newDevice) : device(newDevice.shared_from_this()), header(newDevice.header)
    {
        device->isOpen = true;
    }
    ~Open() { device->isOpen = false; }
    Open(const Open&) = delete;
    Open& operator=(const Open&) = delete;

    bool open(std::string_view name, int flags);
    int read(char* to, int room);
    int write(const char* from, int length);
    int close();
    void discard() { isGood = false; }

private:
    bool takeName(std::string_view name, const ObjectFileType* type);

    const std::shared_ptr<CObjectFile::Device> device;
    CFileHeaderParser header;
    std::unique_ptr<CFileDriver> driver;
    std::string headerText;  // that is still to be read
    int mode = O_RDONLY;
    bool isHeaderWhole = false;
    bool isGood = true;
};

int refuse(int reason)
{
    errno = reason;
    return ERROR;
}

bool Open::takeName(std::string_view name, const ObjectFileType* type)
{
    constexpr std::size_t LONGEST = 31;
    const bool isUnit = name.starts_with(".mf") || name.starts_with(".cp");
    if (name.empty() || name == "-APP_LOAD-")  // who loads an application may say so
        return true;
    if (!isUnit && (type == nullptr || type->names != ObjectFileType::ANY_NAME))
        return false;
    if (name.size() <= LONGEST)
        device->lastName = name;
    else if (!isUnit)
        objectFiles().traceFrom(1, ": file extension is too long");
    return true;
}

bool Open::open(std::string_view name, int flags)
{
    const ObjectFile& file = device->file;
    const ObjectFileType* const type = typeOf(file);
    mode = flags & 0xFF;
    if (!takeName(name, type)) {
        errno = ENAMETOOLONG;
        return false;
    }
    errno = EACCES;
    if (mode != O_RDONLY && mode != O_WRONLY) {
        CErrorBox::GetInstance()->WriteToLogFile("%s: illegal access mode 0x%x\n", file.path.c_str(), mode);
        return false;
    }
    if (type != nullptr)
        driver = type->serve(file);
    else if (!file.memory.empty())
        driver = std::make_unique<CDefaultFiledriver>(file);
    if (!asserted(driver != nullptr, "FALSE"))
        return false;
    const bool isInStore = file.path.starts_with(STORE_ARCHIVES);
    const std::string kind = isInStore ? "CArchiveCPStoreFileDriver( " + file.type + " )" : file.type;
    objectFiles().traceFrom(1, "\tOpen:%s filedriver installed %p\n", kind.c_str(),
                            static_cast<const void*>(driver.get()));
    if (driver->Open(mode, device->lastName.c_str()) != OK) {
        const bool isOk = driver->OpenFailedIsOk();
        if (!isOk)
            SYSTEM_ERROR("spec. filedriver Open() failure!");
        errno = !isOk ? EACCES : mode == O_RDONLY ? ENOENT : EEXIST;
        return false;
    }
    isHeaderWhole = !file.hasHeader;
    if (file.hasHeader && mode == O_RDONLY)
        headerText = GenerateHeader(device->header, static_cast<u32>(file.objects));
    return true;
}

// The header comes alone: the next read begins with the contents.
int Open::read(char* to, int room)
{
    objectFiles().traceFrom(1, "CObjectFile::Read request 0x%x Bytes.\n", static_cast<unsigned>(room));
    if (mode != O_RDONLY)
        return refuse(EACCES);
    if (headerText.empty())
        return driver->Read(to, room);
    const auto count = headerText.copy(to, static_cast<std::size_t>(std::max(room, 0)));
    headerText.erase(0, count);
    return static_cast<int>(count);
}

int Open::write(const char* from, int length)
{
    std::string_view data(from, static_cast<std::size_t>(std::max(length, 0)));
    if (mode != O_WRONLY)
        return refuse(EACCES);
    if (!isHeaderWhole && isGood) {
        const auto result = header.ParseFileHeader(data);
        isHeaderWhole = result == CFileHeaderParser::COMPLETE;
        isGood = result != CFileHeaderParser::REFUSED;
        if (!isGood)
            objectFiles().traceFrom(1, "CObjectFile::LocObjWrite: Error in received header!\n");
    }
    if (isGood && !data.empty())
        isGood = driver->Write(data.data(), static_cast<int>(data.size())) != ERROR;
    return isGood ? length : refuse(EACCES);
}

// A file that breaks off changes nothing, and whoever wrote it learns so.
int Open::close()
{
    objectFiles().traceFrom(1, "CObjectFile::CLOSE '%s'\n", device->file.path.c_str());
    if (mode == O_RDONLY)
        return OK;
    const bool isTaken = isGood && isHeaderWhole && driver->Take(static_cast<int>(header.objects())) == OK;
    return isTaken ? OK : refuse(EIO);
}

// --- calls of the I/O system ---------------------------------------------------------------------------------------

// Everybody on the network may read the panel's files. What changes the panel comes from itself or from its mainframe.
bool mayWrite(const ObjectFile& file)
{
    const CIPAddress& addresses = *CIPAddress::GetInstance();
    const u32 client = net::tftpdClient();
    return file.isForAll || client == 0 || client == htonl(INADDR_LOOPBACK) || client == addresses.MyAddress() ||
           client == addresses.MyMFAddress();
}

Arg openFile(io::Device* entry, char* name, int flags, int)
{
    auto& device = *static_cast<CObjectFile::Device*>(entry);
    objectFiles().traceFrom(1, "CObjectFile::OPEN '%s'", device.file.path.c_str());
    if (device.isOpen)
        objectFiles().traceFrom(1, "\nOpen Object File blocked / already opened!\n");
    if (device.isOpen || ((flags & 0xFF) != O_RDONLY && !mayWrite(device.file)))
        return refuse(EACCES);
    auto file = std::make_unique<Open>(device);
    const bool isGood = file->open(name, flags);
    const int reason = errno;
    objectFiles().traceFrom(1, isGood ? "Open Object File: ok!\n" : "Open Object File failed\n");
    return isGood ? reinterpret_cast<Arg>(file.release()) : refuse(reason);
}
Arg createFile(io::Device* entry, char* name, int flags) { return openFile(entry, name, flags, 0); }

Open& fileOf(Arg file) { return *reinterpret_cast<Open*>(file); }
int readFile(Arg file, char* to, int room) { return fileOf(file).read(to, room); }
int writeFile(Arg file, char* from, int length) { return fileOf(file).write(from, length); }
int closeFile(Arg file) { return std::unique_ptr<Open>(&fileOf(file))->close(); }
int controlFile(Arg file, int request, Arg)
{
    if (request != FIODISCARD)
        return refuse(ENOTTY);
    fileOf(file).discard();
    return OK;
}

}  // namespace

CObjectFile::CObjectFile(ObjectFile file) : device(std::make_shared<Device>(std::move(file)))
{
    static const int driver = iosDrvInstall(createFile, nullptr, openFile, closeFile, readFile, writeFile, controlFile);
    objectFiles();  // is there as soon as the first file
    isThere = iosDevAdd(device.get(), device->file.path.c_str(), driver) == OK;
    if (!isThere)
        SYSTEM_ERROR("iosDevAdd() failed! (%s)", device->file.path.c_str());
}

CObjectFile::~CObjectFile()
{
    if (isThere)
        iosDevDelete(device.get());
}
