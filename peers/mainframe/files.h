// The files that a panel fetches when it attaches. They are made from the mainframe's values when they are read; what
// somebody has put there, or written, comes first.

#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>

namespace peer {

using Files = std::map<std::string, std::string>;

// On the caller's host of the LAN, as long as it lives.
class FileServer {
public:
    using Make = std::function<std::string(const std::string& path)>;  // an empty text: there is no such file

    // The disk is a folder of this machine. Panels mount it by NFS, and copy to and from it by FTP.
    struct Disk {
        std::string folder, user, password;
    };
    FileServer(Files& own, Make make, const Disk& disk);
    ~FileServer();

private:
    struct Directory;
    struct Open;
    std::vector<std::unique_ptr<Directory>> directories;
    Files& own;
    const Make make;
};

}  // namespace peer
