// The client of NFS: a directory of another host as a volume of the board. A path is looked up name by name at every
// call and nothing is kept, so what the server changes is seen at once.
#include "platform/net/transfer.h"

#include "platform/io/file_set.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/nfs.h"
#include "platform/net/socket.h"

#include <algorithm>
#include <cerrno>
#include <sys/vfs.h>

namespace net {
namespace {

using rpc::Reader;
using rpc::Writer;

std::pair<std::string, std::string> parentAndName(const std::string& path)
{
    const std::size_t slash = path.rfind('/');
    return slash == std::string::npos ? std::pair{std::string(), path}
                                      : std::pair{path.substr(0, slash), path.substr(slash + 1)};
}

// What the server says of a file.
struct Node {
    std::string handle;
    struct stat info = {};
};

class Remote {
public:
    Remote(u32 host, int nfsPort, std::string rootHandle) : address(host), port(nfsPort), root(std::move(rootHandle)) {}

    // The results that follow a good status.
    std::optional<std::string> ask(nfs::Procedure procedure, const Writer& arguments) const
    {
        if (gone) {
            errno = ENXIO;
            return {};
        }
        auto answer = rpc::call(address, port, rpc::NFS, nfs::VERSION, procedure, arguments);
        if (!answer)
            return {};
        Reader reader(*answer);
        const u32 status = reader.number();
        if (reader.good && status == 0)
            return answer->substr(4);
        errno = reader.good ? nfs::errorOf(status) : EIO;
        return {};
    }

    bool done(nfs::Procedure procedure, const Writer& arguments) const { return ask(procedure, arguments).has_value(); }

    std::optional<Node> node(nfs::Procedure procedure, const Writer& arguments) const
    {
        const auto answer = ask(procedure, arguments);
        if (!answer)
            return {};
        Reader reader(*answer);
        const std::string handle(reader.fixed(nfs::HANDLE_SIZE));
        const Node found{handle, nfs::attributesRead(reader)};
        if (reader.good)
            return found;
        errno = EIO;
        return {};
    }

    std::optional<struct stat> attributes(const std::string& handle) const
    {
        const auto answer = ask(nfs::GET_ATTRIBUTES, Writer().fixed(handle));
        if (!answer)
            return {};
        Reader reader(*answer);
        return nfs::attributesRead(reader);
    }

    bool names(const std::string& directory, std::vector<std::string>& found) const
    {
        constexpr int MOST_ANSWERS = 1000;  // of hundreds of names each; a server may never come to the end
        std::string cookie(4, 0);
        bool more = true;
        for (int answers = 0; more && answers < MOST_ANSWERS; ++answers) {
            const auto answer =
                ask(nfs::READ_DIRECTORY, Writer().fixed(directory).fixed(cookie).number(nfs::MOST_DATA));
            if (!answer)
                return false;
            Reader reader(*answer);
            bool any = false;
            while (reader.number() == 1 && reader.good) {
                reader.number();
                const std::string name(reader.text());
                cookie = reader.fixed(4);
                any = true;
                if (reader.good && io::nameOk(name))
                    found.push_back(name);
            }
            more = reader.number() == 0 && any;
            if (!reader.good) {
                errno = EIO;  // the rest of the names is missing
                return false;
            }
        }
        if (more)
            errno = EFBIG;
        return !more;
    }

    // The file of that name, or of one that differs only in the case of A-Z.
    std::optional<Node> child(const std::string& directory, std::string& name) const
    {
        auto found = node(nfs::LOOK_UP, Writer().fixed(directory).text(name));
        if (found || errno != ENOENT)
            return found;
        std::vector<std::string> all;
        if (!names(directory, all))
            return {};
        const auto same = std::ranges::find_if(all, [&](const std::string& each) { return io::sameName(each, name); });
        if (same != all.end()) {
            name = *same;
            return node(nfs::LOOK_UP, Writer().fixed(directory).text(name));
        }
        errno = ENOENT;
        return {};
    }

    std::optional<Node> find(const std::string& path) const
    {
        if (path.empty()) {
            const auto info = attributes(root);
            return info ? std::optional(Node{root, *info}) : std::nullopt;
        }
        auto [parent, name] = parentAndName(path);
        const auto directory = parent.empty() ? std::optional(root) : handleOf(parent);
        return directory ? child(*directory, name) : std::nullopt;
    }

    std::optional<std::string> handleOf(const std::string& path) const
    {
        if (path.empty())
            return root;
        const auto found = find(path);
        return found ? std::optional(found->handle) : std::nullopt;
    }

    bool space(struct statfs& result) const
    {
        const auto answer = ask(nfs::FILE_SYSTEM, Writer().fixed(root));
        if (!answer)
            return false;
        Reader reader(*answer);
        reader.number();
        result = {};
        result.f_bsize = reader.number();
        result.f_blocks = reader.number();
        result.f_bfree = reader.number();
        result.f_bavail = static_cast<fsblkcnt_t>(static_cast<s32>(reader.number()));  // negative: unknown
        return reader.good;
    }

    bool gone = false;

private:
    const u32 address;
    const int port;
    const std::string root;
};

class RemoteFile final : public io::File {
public:
    RemoteFile(std::shared_ptr<const Remote> on, Node file, int flags)
        : remote(std::move(on)), node(std::move(file)), access(flags)
    {
    }

    int read(void* to, int count) override
    {
        if (S_ISDIR(node.info.st_mode))
            return result(EISDIR);
        int have = 0;
        while (have < count) {
            const std::size_t wanted = std::min<std::size_t>(nfs::MOST_DATA, static_cast<std::size_t>(count - have));
            const auto answer = remote->ask(nfs::READ, Writer()
                                                           .fixed(node.handle)
                                                           .number(static_cast<u32>(position))
                                                           .number(static_cast<u32>(wanted))
                                                           .number(0));
            if (!answer)
                return have ? have : -1;
            Reader reader(*answer);
            nfs::attributesRead(reader);
            const std::string_view bytes = reader.text();
            const std::size_t size = std::min(bytes.size(), wanted);
            bytes.copy(static_cast<char*>(to) + have, size);
            have += static_cast<int>(size);
            position += static_cast<long>(size);
            if (size < wanted)
                break;
        }
        return have;
    }

    int write(const void* from, int count) override
    {
        std::string_view rest(static_cast<const char*>(from), static_cast<std::size_t>(std::max(count, 0)));
        if (access & O_APPEND && seek(0, SEEK_END) < 0)
            return -1;
        while (!rest.empty()) {
            const std::string_view piece = rest.substr(0, nfs::MOST_DATA);
            const auto offset = static_cast<u32>(position);
            if (!remote->done(nfs::WRITE,
                              Writer().fixed(node.handle).number(offset).number(offset).number(0).text(piece)))
                return rest.size() == static_cast<std::size_t>(count) ? -1 : count - static_cast<int>(rest.size());
            position += static_cast<long>(piece.size());
            rest.remove_prefix(piece.size());
        }
        return count;
    }

    long seek(long offset, int whence) override
    {
        const long from = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? position : size();
        if (from < 0)
            return -1;
        if (from + offset < 0 || from + offset > UINT32_MAX)
            return result(EINVAL);
        return position = from + offset;
    }

    // What was written has reached the server.
    int ioctl(int request, io::Argument) override
    {
        return request == FIOSYNC || request == FIODISCARD ? 0 : result(ENOTTY);
    }

private:
    long size() const
    {
        const auto info = remote->attributes(node.handle);
        return info ? info->st_size : -1;
    }

    const std::shared_ptr<const Remote> remote;
    const Node node;
    const int access;
    long position = 0;
};

class Mount final : public io::Volume {
public:
    explicit Mount(std::shared_ptr<Remote> at) : remote(std::move(at)) {}

    std::shared_ptr<io::File> open(const std::string& path, int flags, int mode) override
    {
        auto found = remote->find(path);
        const bool writes = (flags & O_ACCMODE) != O_RDONLY;
        if (found && S_ISDIR(found->info.st_mode) && writes)
            return result(EISDIR), nullptr;
        if (!found) {
            if (errno != ENOENT || !(flags & O_CREAT))
                return nullptr;
            found = create(nfs::CREATE, path, static_cast<u32>(mode));
        } else if (flags & O_TRUNC && found->info.st_size) {
            Writer arguments;
            arguments.fixed(found->handle);
            nfs::wishesWrite(arguments, nfs::UNCHANGED, 0);
            if (!remote->done(nfs::SET_ATTRIBUTES, arguments))
                return nullptr;
        }
        return found ? std::make_shared<RemoteFile>(remote, *found, flags) : nullptr;
    }

    int unlink(const std::string& path) override { return change(nfs::REMOVE, path); }
    int rmdir(const std::string& path) override { return change(nfs::REMOVE_DIRECTORY, path); }
    int mkdir(const std::string& path) override { return create(nfs::MAKE_DIRECTORY, path, 0755) ? 0 : -1; }

    // Not every server lets a rename replace a file: then that steps aside. It goes last, since a large one may need longer
    // than anybody waits for an answer. Whoever answers late may have done it already.
    int rename(const std::string& from, const std::string& to) override
    {
        if (move(from, to) == 0)
            return 0;
        if (errno != EEXIST || io::sameName(from, to) || !remote->find(from))
            return -1;
        // A name of its own, since another panel may be at it, too. If it stays, it is a forgotten draft.
        const std::string aside = io::draftOf(to + ".~" + std::to_string(ticksUp()));
        move(to, aside);
        const bool isThere = move(from, to) == 0 || (!remote->find(from) && errno == ENOENT);
        isThere ? unlink(aside) : move(aside, to);
        return isThere ? 0 : -1;
    }

    int list(const std::string& path, std::vector<std::string>& names) override
    {
        const auto directory = remote->handleOf(path);
        return directory && remote->names(*directory, names) ? 0 : -1;
    }

    int stat(const std::string& path, struct stat& info) override
    {
        const auto found = remote->find(path);
        if (found)
            info = found->info;
        return found ? 0 : -1;
    }

    int statfs(struct statfs& info) override { return remote->space(info) ? 0 : -1; }

    void removed() override { remote->gone = true; }

private:
    int move(const std::string& from, const std::string& to) const
    {
        Writer arguments;
        if (!place(from, arguments))
            return -1;
        const auto [parent, name] = parentAndName(to);
        const auto directory = remote->handleOf(parent);
        return directory && remote->done(nfs::RENAME, arguments.fixed(*directory).text(name)) ? 0 : -1;
    }

    // Directory and name of an existing file, as its server writes it.
    bool place(const std::string& path, Writer& arguments) const
    {
        auto [parent, name] = parentAndName(path);
        const auto directory = remote->handleOf(parent);
        if (!directory || !remote->child(*directory, name))
            return false;
        arguments.fixed(*directory).text(name);
        return true;
    }

    int change(nfs::Procedure procedure, const std::string& path) const
    {
        Writer arguments;
        return place(path, arguments) && remote->done(procedure, arguments) ? 0 : -1;
    }

    std::optional<Node> create(nfs::Procedure procedure, const std::string& path, u32 mode) const
    {
        const auto [parent, name] = parentAndName(path);
        const auto directory = remote->handleOf(parent);
        if (!directory)
            return {};
        Writer arguments;
        nfs::wishesWrite(arguments.fixed(*directory).text(name), mode, procedure == nfs::CREATE ? 0 : nfs::UNCHANGED);
        return remote->node(procedure, arguments);
    }

    const std::shared_ptr<Remote> remote;
};

// The port of a program, 0 when the host does not serve it.
int portOf(u32 host, rpc::Program program, int version)
{
    const auto answer =
        rpc::call(host, servicePort("portmap"), rpc::PORT_MAPPER, nfs::PORT_MAPPER_VERSION, nfs::GET_PORT,
                  Writer().number(program).number(static_cast<u32>(version)).number(nfs::UDP).number(0));
    if (!answer)
        return 0;
    const auto port = static_cast<int>(Reader(*answer).number());
    if (!port)
        errno = EPROTONOSUPPORT;
    return port;
}

}  // namespace
}  // namespace net

int nfs2Mount(const char* host, const char* directory, const char* local)
{
    const u32 address = net::hostAddress(host);
    if (address == 0xFFFFFFFF || !directory || !local)
        return net::result(address == 0xFFFFFFFF ? EHOSTUNREACH : EINVAL);
    const int mountPort = net::portOf(address, net::rpc::MOUNT, net::nfs::MOUNT_VERSION);
    if (!mountPort)
        return -1;
    const auto answer = net::rpc::call(address, mountPort, net::rpc::MOUNT, net::nfs::MOUNT_VERSION, net::nfs::MOUNT,
                                       net::rpc::Writer().text(directory));
    if (!answer)
        return -1;
    net::rpc::Reader reader(*answer);
    const u32 status = reader.number();
    const std::string root(reader.fixed(net::nfs::HANDLE_SIZE));
    if (status || !reader.good)
        return net::result(status ? net::nfs::errorOf(status) : EIO);
    const auto remote = std::make_shared<net::Remote>(address, net::servicePort("nfs"), root);
    return io::volumeAdd(local, std::make_shared<net::Mount>(remote));
}

int nfsUnmount(const char* local) { return io::volumeRemove(local); }
