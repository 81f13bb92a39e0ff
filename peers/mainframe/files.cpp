#include "peers/mainframe/files.h"

#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/transfer.h"

#include <fcntl.h>

namespace peer {

struct FileServer::Directory : io::Device {
    FileServer* owner;
};

struct FileServer::Open {
    FileServer* owner;
    std::string path, contents;
    std::size_t position = 0;
    bool isWritten = false;

    static Arg open(io::Device* device, char* rest, int flags, int)
    {
        FileServer& server = *static_cast<Directory*>(device)->owner;
        const std::string path = std::string(device->name) + rest;
        const bool isWritten = (flags & 0xFF) != O_RDONLY;
        const auto found = server.own.find(path);
        std::string contents = isWritten ? "" : found != server.own.end() ? found->second : server.make(path);
        if (!isWritten && contents.empty()) {
            errno = ENOENT;
            return ERROR;
        }
        return reinterpret_cast<Arg>(new Open{&server, path, std::move(contents), 0, isWritten});
    }
    static Arg create(io::Device* device, char* rest, int flags) { return open(device, rest, flags | O_WRONLY, 0); }
    static int close(Arg file)
    {
        const std::unique_ptr<Open> closed(reinterpret_cast<Open*>(file));
        if (closed->isWritten)
            closed->owner->own[closed->path] = closed->contents;
        return OK;
    }
    static int read(Arg file, char* to, int room)
    {
        Open& from = *reinterpret_cast<Open*>(file);
        const auto count = from.contents.copy(to, static_cast<std::size_t>(room), from.position);
        from.position += count;
        return static_cast<int>(count);
    }
    static int write(Arg file, char* from, int count)
    {
        reinterpret_cast<Open*>(file)->contents.append(from, static_cast<std::size_t>(count));
        return count;
    }
};

// Clips and stills also lie on a disk that panels may mount.
static void addDisk(const std::string& folder)
{
    constexpr int PRIORITY = 25;
    io::volumeAdd("/hd0", {.folder = folder + "/hd0", .slow = true});
    for (const char* directory : {"/hd0/clips", "/hd0/stills"})
        io::mkdir(directory);
    nfsdInit(1, 1, PRIORITY, 0, 0, 0);
    nfsExport("/hd0");
}

FileServer::FileServer(Files& newOwn, Make newMake, const Disk& disk) : own(newOwn), make(std::move(newMake))
{
    static const int driver =
        iosDrvInstall(Open::create, nullptr, Open::open, Open::close, Open::read, Open::write, nullptr);
    for (const char* name : {"/appli/", "/envir_mf", "/fr_meta", "/rr_meta", "/tl_eff", "reglst"}) {
        auto& directory = *directories.emplace_back(std::make_unique<Directory>());
        directory.owner = this;
        iosDevAdd(&directory, name, driver);
        tftpdDirectoryAdd(name);
    }
    if (!disk.folder.empty())
        addDisk(disk.folder);
    net::serversStart(disk.folder.empty() ? nullptr : disk.password.c_str(), disk.user.c_str());
}

FileServer::~FileServer()
{
    for (const auto& directory : directories)
        iosDevDelete(directory.get());
}

}  // namespace peer
