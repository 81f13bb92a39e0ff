// A disk that has surely kept only what it was told to keep. After a power cut each other step, of those since, may be
// there or not, in whatever order the disk has worked: cut() answers one of these outcomes.
#pragma once

#include "platform/io/device.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <memory>
#include <random>
#include <sstream>

class ForgetfulDisk final : public io::Volume, public std::enable_shared_from_this<ForgetfulDisk> {
public:
    using Files = std::map<std::string, std::shared_ptr<const std::string>>;  // by path; null for a directory

    ForgetfulDisk() = default;
    explicit ForgetfulDisk(const Files& files)
    {
        for (const auto& [path, contents] : files) {
            Node& folder = *find(parentOf(path));
            folder.names[nameOf(path)] = folder.keptNames[nameOf(path)] =
                std::make_shared<Node>(Node{.isFolder = !contents, .contents = contents, .kept = contents});
        }
    }

    s64 room = 1 << 30;                        // bytes that are free; a name takes some, too
    bool isPulled = false;                     // all fails from now on
    bool mayReplace = true;                    // by a rename
    int removalTicks = 0;                      // that a file needs to go
    std::function<void()> beforeStep = [] {};  // that changes something, or keeps it

    Files cut(std::mt19937& chance) const
    {
        Files left;
        survive(*root, "", chance, left);
        return left;
    }
    void settle() { settle(*root); }  // after a while it has kept all by itself
    Files files() const               // as they are while there is power
    {
        Files all;
        list(*root, "", all);
        return all;
    }

    std::shared_ptr<io::File> open(const std::string& path, int flags, int) override
    {
        auto node = find(path);
        if (isPulled || (!node && (flags & O_CREAT) == 0))
            return refuse(isPulled ? EIO : ENOENT), nullptr;
        if (!node) {
            node = std::make_shared<Node>(Node{.contents = std::make_shared<std::string>()});
            if (change(path, [&](Node& folder) { return put(folder, nameOf(path), node); }) != 0)
                return nullptr;
        } else if (flags & O_TRUNC) {
            beforeStep();
            room += std::ssize(*node->contents);
            node->contents = std::make_shared<std::string>();
        }
        return std::make_shared<OpenFile>(shared_from_this(), std::move(node));
    }
    int mkdir(const std::string& path) override
    {
        if (find(path))
            return refuse(EEXIST);
        return change(path, [&](Node& folder) {
            return put(folder, nameOf(path), std::make_shared<Node>(Node{.isFolder = true}));
        });
    }
    int unlink(const std::string& path) override
    {
        const int result = erase(path, false);
        taskDelay(result == 0 ? removalTicks : 0);
        return result;
    }
    int rmdir(const std::string& path) override { return erase(path, true); }
    int rename(const std::string& from, const std::string& to) override
    {
        const auto source = find(parentOf(from)), target = find(parentOf(to)), node = find(from);
        if (!node || !target)
            return refuse(ENOENT);
        if (!mayReplace && find(to))
            return refuse(EEXIST);
        return change(to, [&](Node&) {
            if (const auto replaced = find(to); replaced && replaced != node && !replaced->isFolder)
                room += std::ssize(*replaced->contents);
            if (source == target)
                return source->step({{nameOf(from), nullptr}, {nameOf(to), node}});
            target->step({{nameOf(to), node}});
            return source->step({{nameOf(from), nullptr}});
        });
    }
    int list(const std::string& path, std::vector<std::string>& names) override
    {
        const auto node = find(path);
        if (isPulled || !node || !node->isFolder)
            return refuse(isPulled ? EIO : node ? ENOTDIR : ENOENT);
        for (const auto& each : node->names)
            names.push_back(each.first);
        return 0;
    }
    int stat(const std::string& path, struct stat& result) override
    {
        const auto node = find(path);
        if (isPulled || !node)
            return refuse(isPulled ? EIO : ENOENT);
        result = {};
        result.st_mode = node->isFolder ? S_IFDIR | 0755 : S_IFREG | 0644;
        result.st_size = node->isFolder ? 0 : std::ssize(*node->contents);
        return 0;
    }
    void removed() override { isPulled = true; }
    int statfs(struct statfs& result) override
    {
        result = {};
        result.f_bsize = 1;
        result.f_bavail = static_cast<u64>(std::max<s64>(room, 0));
        return isPulled ? refuse(EIO) : 0;
    }

private:
    struct Node;
    using Names = std::map<std::string, std::shared_ptr<Node>>;
    struct Node {
        bool isFolder = false;
        std::shared_ptr<const std::string> contents{}, kept{};                            // of a file
        Names names{}, keptNames{};                                                       // of a folder
        std::vector<std::vector<std::pair<std::string, std::shared_ptr<Node>>>> steps{};  // since it was kept

        int step(std::vector<std::pair<std::string, std::shared_ptr<Node>>> changed)
        {
            apply(names, changed);
            steps.push_back(std::move(changed));
            return 0;
        }
        static void apply(Names& to, const std::vector<std::pair<std::string, std::shared_ptr<Node>>>& changed)
        {
            for (const auto& [name, node] : changed)
                node ? void(to[name] = node) : void(to.erase(name));
        }
        void keep()
        {
            kept = contents;
            keptNames = names;
            steps.clear();
        }
    };

    class OpenFile final : public io::File {
    public:
        OpenFile(std::shared_ptr<ForgetfulDisk> on, std::shared_ptr<Node> opened)
            : owner(std::move(on)), disk(*owner), node(std::move(opened))
        {
        }

        int read(void* to, int count) override
        {
            if (disk.isPulled || node->isFolder)
                return refuse(disk.isPulled ? EIO : EISDIR);
            const auto taken = node->contents->copy(static_cast<char*>(to), static_cast<std::size_t>(count), place);
            place += taken;
            return static_cast<int>(taken);
        }
        int write(const void* from, int count) override
        {
            disk.beforeStep();
            if (disk.isPulled || (disk.room <= 0 && count > 0))
                return refuse(disk.isPulled ? EIO : ENOSPC);
            const auto taken = static_cast<std::size_t>(std::min<s64>(count, disk.room));
            std::string changed = *node->contents;
            changed.replace(std::min(place, changed.size()), taken, static_cast<const char*>(from), taken);
            disk.room -= std::ssize(changed) - std::ssize(*node->contents);
            node->contents = std::make_shared<std::string>(std::move(changed));
            place += taken;
            return static_cast<int>(taken);
        }
        long seek(long offset, int whence) override
        {
            place = static_cast<std::size_t>(offset + (whence == SEEK_SET   ? 0
                                                       : whence == SEEK_CUR ? static_cast<long>(place)
                                                                            : std::ssize(*node->contents)));
            return static_cast<long>(place);
        }
        int ioctl(int request, io::Argument) override
        {
            if (request != FIOSYNC)
                return 0;
            disk.beforeStep();
            if (disk.isPulled)
                return refuse(EIO);
            node->keep();
            return 0;
        }

    private:
        const std::shared_ptr<ForgetfulDisk> owner;
        ForgetfulDisk& disk;
        const std::shared_ptr<Node> node;
        std::size_t place = 0;
    };

    static int refuse(int reason)
    {
        errno = reason;
        return -1;
    }
    static std::string parentOf(const std::string& path)
    {
        const auto slash = path.rfind('/');
        return slash == path.npos ? "" : path.substr(0, slash);
    }
    static std::string nameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }

    std::shared_ptr<Node> find(const std::string& path) const
    {
        std::shared_ptr<Node> node = root;
        std::istringstream left(path);
        for (std::string name; node && std::getline(left, name, '/');) {
            const auto found = node->names.find(name);
            node = found != node->names.end() ? found->second : nullptr;
        }
        return node;
    }
    template <class Change>
    int change(const std::string& path, Change make)
    {
        beforeStep();
        const auto folder = find(parentOf(path));
        if (isPulled || !folder)
            return refuse(isPulled ? EIO : ENOENT);
        return make(*folder);
    }
    int put(Node& folder, const std::string& name, std::shared_ptr<Node> node)
    {
        constexpr int ENTRY = 64;
        if (room < ENTRY)
            return refuse(ENOSPC);
        room -= ENTRY;
        return folder.step({{name, std::move(node)}});
    }
    int erase(const std::string& path, bool isFolder)
    {
        const auto node = find(path);
        if (!node || node->isFolder != isFolder || !node->names.empty())
            return refuse(!node ? ENOENT : isFolder ? ENOTEMPTY : EISDIR);
        return change(path, [&](Node& folder) {
            room += 64 + (isFolder ? 0 : std::ssize(*node->contents));
            return folder.step({{nameOf(path), nullptr}});
        });
    }

    static void settle(Node& node)
    {
        node.keep();
        for (const auto& [name, below] : node.names)
            settle(*below);
    }
    static void survive(const Node& folder, const std::string& path, std::mt19937& chance, Files& left)
    {
        Names names = folder.keptNames;
        const unsigned luck = chance() % 5;  // none, few, ... or all of them
        for (const auto& step : folder.steps)
            if (chance() % 4 < luck)
                Node::apply(names, step);
        for (const auto& [name, node] : names) {
            const std::string below = path + name;
            left[below] = nullptr;
            if (node->isFolder) {
                survive(*node, below + '/', chance, left);
                continue;
            }
            const bool isKept = node->kept && (node->kept == node->contents || chance() % 2 == 0);
            const std::size_t written = chance() % (node->contents->size() + 1);
            left[below] = isKept ? node->kept : std::make_shared<std::string>(node->contents->substr(0, written));
        }
    }
    static void list(const Node& folder, const std::string& path, Files& all)
    {
        for (const auto& [name, node] : folder.names) {
            all[path + name] = node->isFolder ? nullptr : node->contents;
            list(*node, path + name + '/', all);
        }
    }

    const std::shared_ptr<Node> root = std::make_shared<Node>(Node{.isFolder = true});
};
