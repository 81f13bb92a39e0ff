// Files that are objects: what is written to one on a board is in `files` once it is closed, and can be read there.

#pragma once

#include "platform/io/device.h"
#include "platform/kernel/kernel.h"

#include <cerrno>
#include <fcntl.h>
#include <map>
#include <string>

class ObjectFiles {
public:
    static std::map<std::string, std::string>& of(int board) { return files()[board]; }

    // On the caller's board.
    static void add(std::initializer_list<const char*> names)
    {
        static const int driver = iosDrvInstall(open, nullptr, open, close, read, write, control);
        for (const char* name : names)
            iosDevAdd(new io::Device, name, driver);
    }

private:
    struct Open {
        std::string path, contents;
        std::size_t position = 0;
        bool isWritten = false;
    };
    static std::map<int, std::map<std::string, std::string>>& files()
    {
        static auto& all = *new std::map<int, std::map<std::string, std::string>>;
        return all;
    }

    static Arg open(io::Device* device, char* rest, int flags, int)
    {
        const std::string path = std::string(device->name) + rest;
        const bool isWritten = (flags & 0xFF) != O_RDONLY;
        const auto& own = of(taskHostGet());
        if (!isWritten && !own.contains(path)) {
            errno = ENOENT;
            return ERROR;
        }
        return reinterpret_cast<Arg>(new Open{path, isWritten ? "" : own.at(path), 0, isWritten});
    }
    static Arg open(io::Device* device, char* rest, int flags) { return open(device, rest, flags, 0); }
    static int close(Arg file)
    {
        const std::unique_ptr<Open> closed(reinterpret_cast<Open*>(file));
        if (closed->isWritten)
            of(taskHostGet())[closed->path] = closed->contents;
        return OK;
    }
    static int read(Arg file, char* to, int count)
    {
        Open& from = *reinterpret_cast<Open*>(file);
        const auto taken = from.contents.copy(to, static_cast<std::size_t>(count), from.position);
        from.position += taken;
        return static_cast<int>(taken);
    }
    static int write(Arg file, char* from, int count)
    {
        reinterpret_cast<Open*>(file)->contents.append(from, static_cast<std::size_t>(count));
        return count;
    }
    static int control(Arg file, int request, Arg)
    {
        if (request != FIODISCARD)
            return ERROR;
        reinterpret_cast<Open*>(file)->isWritten = false;
        return OK;
    }
};
