// The board's NFS server. For the time of an installation it opens one partition, and only to the master that asked; a
// mainframe opens its disk to all panels. It serves the mount protocol as well, and beside it a port mapper tells where
// both are.
//
// A handle names a path of a running export; it ends with the export.
#include "platform/net/servers.h"
#include "platform/net/transfer.h"

#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/nfs.h"

#include <algorithm>
#include <cerrno>
#include <deque>
#include <map>
#include <span>
#include <sys/stat.h>
#include <sys/vfs.h>

namespace net {
namespace {

using rpc::Reader;
using rpc::Writer;

constexpr std::size_t KEPT_REPLIES = 32;
constexpr u32 HANDLE_MARK = 0x504e4653;

struct Export {
    std::string directory;
    u32 client;  // 0: anybody
};

struct Reply {
    std::string key;  // the client and his call, to the last byte
    std::string bytes;
};

struct Server {
    std::vector<Export> exports;
    std::map<u32, std::string> paths;
    std::map<std::string, u32> numbers;  // the same, the other way round
    u32 lastNumber = 0;
    std::deque<Reply> replies;  // a repeated call, such as a removal, must not be carried out twice
};

Server& server()
{
    static auto& boards = *new std::map<int, Server>;
    return boards[taskHostGet()];
}

bool below(const std::string& path, const std::string& directory)
{
    return path.starts_with(directory) && (path.size() == directory.size() || path[directory.size()] == '/');
}

bool allowed(const std::string& path, u32 client)
{
    return std::ranges::any_of(server().exports, [&](const Export& each) {
        return below(path, each.directory) && (each.client == 0 || each.client == client);
    });
}

u32 numberOf(const std::string& path)
{
    const auto [entry, fresh] = server().numbers.try_emplace(path, server().lastNumber + 1);
    if (fresh)
        server().paths[++server().lastNumber] = path;
    return entry->second;
}

// Gives each handle its path anew; an empty one ends it.
void pathsChange(const std::function<std::string(const std::string&)>& newPath)
{
    server().numbers.clear();
    for (const auto& [number, path] : std::exchange(server().paths, {}))
        if (const std::string changed = newPath(path); !changed.empty()) {
            server().paths[number] = changed;
            server().numbers[changed] = number;
        }
}

// One call. What goes wrong is an errno; results are written only when nothing does.
class Service {
public:
    Service(Reader& from, u32 caller) : arguments(from), client(caller) {}

    Writer run(u32 procedure)
    {
        const int error = carryOut(procedure);
        Writer answer;
        answer.number(arguments.good ? nfs::statusOf(error) : nfs::statusOf(EIO));
        if (error == 0 && arguments.good)
            answer.bytes += results.bytes;
        return answer;
    }

    int mount()
    {
        std::string path(arguments.text());
        while (path.size() > 1 && path.ends_with('/'))
            path.pop_back();
        if (!io::pathOk(path) || !allowed(path, client))
            return EACCES;
        handle(path);
        return 0;
    }

    Writer results;

private:
    int carryOut(u32 procedure)
    {
        std::string path;
        if (int error = file(path))
            return error;
        switch (procedure) {
        case nfs::GET_ATTRIBUTES:
            return attributes(path);
        case nfs::SET_ATTRIBUTES:
            return size(path);
        case nfs::READ:
            return read(path);
        case nfs::WRITE:
            return write(path);
        case nfs::READ_DIRECTORY:
            return list(path);
        case nfs::FILE_SYSTEM:
            return space(path);
        default:
            break;
        }
        if (int error = name(path))
            return error;
        switch (procedure) {
        case nfs::LOOK_UP:
            return found(path);
        case nfs::CREATE:
            return create(path);
        case nfs::MAKE_DIRECTORY:
            return make(path);
        case nfs::REMOVE:
            return of(io::unlink(path.c_str()));
        case nfs::REMOVE_DIRECTORY:
            return of(io::rmdir(path.c_str()));
        case nfs::RENAME:
            return rename(path);
        default:
            return EPERM;
        }
    }

    static int of(int callResult) { return callResult < 0 ? errno : 0; }

    // The path that a handle stands for.
    int file(std::string& path)
    {
        Reader reader(arguments.fixed(nfs::HANDLE_SIZE));
        const bool ours = reader.number() == HANDLE_MARK;
        const auto known = server().paths.find(reader.number());
        if (!ours || known == server().paths.end() || !allowed(known->second, client))
            return ESTALE;
        path = known->second;
        return 0;
    }

    int name(std::string& path)
    {
        const std::string component(arguments.text());
        if (component == ".")
            return 0;
        if (!io::nameOk(component))
            return EACCES;
        path += "/" + component;
        return 0;
    }

    void handle(const std::string& path)
    {
        Writer made;
        made.number(HANDLE_MARK).number(numberOf(path)).bytes.resize(nfs::HANDLE_SIZE);
        results.fixed(made.bytes);
    }

    int attributes(const std::string& path)
    {
        struct stat info;
        if (io::stat(path.c_str(), &info) != 0)
            return errno;
        nfs::attributesWrite(results, info, numberOf(path));
        return 0;
    }

    int found(const std::string& path)
    {
        struct stat info;
        if (io::stat(path.c_str(), &info) != 0)
            return errno;
        handle(path);
        return attributes(path);
    }

    // A file can be cut, and grows as it is written.
    int size(const std::string& path)
    {
        const u32 wished = nfs::wishedSize(arguments);
        struct stat info;
        if (io::stat(path.c_str(), &info) != 0)
            return errno;
        std::string contents;
        const bool isCut = wished != nfs::UNCHANGED && wished < info.st_size;
        if (isCut && wished != 0 && io::readWhole(path.c_str(), contents) != 0)
            return errno;
        if (isCut && io::writeWhole(path.c_str(), std::string_view(contents).substr(0, wished)) != 0)
            return errno;
        return attributes(path);
    }

    int read(const std::string& path)
    {
        const u32 offset = arguments.number();
        std::string bytes(std::min<std::size_t>(arguments.number(), nfs::MOST_DATA), 0);
        const io::Descriptor fd(io::open(path.c_str(), O_RDONLY));
        if (fd < 0 || io::lseek(fd, offset, SEEK_SET) < 0)
            return errno;
        const int count = io::read(fd, bytes.data(), static_cast<int>(bytes.size()));
        if (count < 0)
            return errno;
        bytes.resize(static_cast<std::size_t>(count));
        const int error = attributes(path);
        results.text(bytes);
        return error;
    }

    int write(const std::string& path)
    {
        arguments.number();
        const u32 offset = arguments.number();
        arguments.number();
        const std::string_view bytes = arguments.text();
        if (!arguments.good)
            return EIO;
        const int size = static_cast<int>(bytes.size());
        const io::Descriptor fd(io::open(path.c_str(), O_WRONLY));
        if (fd < 0 || io::lseek(fd, offset, SEEK_SET) < 0)
            return errno;
        if (io::write(fd, bytes.data(), size) != size)
            return ENOSPC;
        return attributes(path);
    }

    int create(const std::string& path)
    {
        const int flags = O_WRONLY | O_CREAT | (nfs::wishedSize(arguments) == 0 ? O_TRUNC : 0);
        return io::Descriptor(io::open(path.c_str(), flags)) < 0 ? errno : found(path);
    }

    int make(const std::string& path)
    {
        struct stat info;
        if (io::stat(path.c_str(), &info) == 0)
            return EEXIST;
        return io::mkdir(path.c_str()) != 0 ? errno : found(path);
    }

    // Here a rename replaces a file at its target; handles follow the file.
    int rename(const std::string& from)
    {
        std::string to;
        if (int error = file(to))
            return error;
        if (int error = name(to))
            return error;
        struct stat info;
        const bool replaces = io::stat(to.c_str(), &info) == 0;
        if ((replaces ? io::replace(from.c_str(), to.c_str()) : io::rename(from.c_str(), to.c_str())) != 0)
            return errno;
        pathsChange([&](const std::string& path) {
            return below(path, to) ? std::string() : below(path, from) ? to + path.substr(from.size()) : path;
        });
        return 0;
    }

    int list(const std::string& path)
    {
        const u32 begin = arguments.number();
        const std::size_t room = std::clamp<std::size_t>(arguments.number(), 512, nfs::MOST_DATA) - 16;
        const std::unique_ptr<io::DIR, io::Closer> directory(io::opendir(path.c_str()));
        if (!directory)
            return errno;
        u32 place = 0;
        const dirent* entry;
        while ((entry = io::readdir(directory.get()))) {
            if (place++ < begin)
                continue;
            const std::string_view name = entry->d_name;
            if (results.bytes.size() + name.size() + 20 > room)
                break;
            results.number(1).number(numberOf(path + "/" + entry->d_name)).text(name).number(place);
        }
        results.number(0).number(entry ? 0 : 1);
        return 0;
    }

    int space(const std::string& path)
    {
        struct statfs info;
        if (io::statfs(path.c_str(), &info) != 0)
            return errno;
        const auto blocks = [&](fsblkcnt_t count) {
            const unsigned long long bytes = count * static_cast<unsigned long long>(info.f_bsize);
            return static_cast<u32>(std::min<unsigned long long>(bytes / nfs::MOST_DATA, INT32_MAX));
        };
        results.number(nfs::MOST_DATA).number(nfs::MOST_DATA);
        results.number(blocks(info.f_blocks)).number(blocks(info.f_bfree)).number(blocks(info.f_bavail));
        return 0;
    }

    Reader& arguments;
    const u32 client;
};

Writer answerNfs(rpc::Call& call, u32 client)
{
    Writer answer = rpc::reply(call, rpc::SUCCESS);
    if (call.procedure != 0)
        answer.bytes += Service(call.arguments, client).run(call.procedure).bytes;
    return answer;
}

Writer answerMount(rpc::Call& call, u32 client)
{
    Writer answer = rpc::reply(call, rpc::SUCCESS);
    if (call.procedure != nfs::MOUNT)
        return call.procedure == 0 || call.procedure == nfs::UNMOUNT ? answer : rpc::reply(call, rpc::NO_PROCEDURE);
    Service service(call.arguments, client);
    const int error = service.mount();
    answer.number(nfs::statusOf(error)).bytes += service.results.bytes;
    return answer;
}

Writer answerPortMapper(rpc::Call& call, u32)
{
    Writer answer = rpc::reply(call, rpc::SUCCESS);
    if (call.procedure == 0)
        return answer;
    if (call.procedure != nfs::GET_PORT)
        return rpc::reply(call, rpc::NO_PROCEDURE);
    const u32 program = call.arguments.number();
    call.arguments.number();
    const bool served = (program == rpc::NFS || program == rpc::MOUNT) && call.arguments.number() == nfs::UDP;
    return answer.number(served ? static_cast<u32>(servicePort("nfsd")) : 0);
}

struct Program {
    rpc::Program number;
    int version;
    Writer (*answer)(rpc::Call& call, u32 client);
};

constexpr Program files[] = {{rpc::NFS, nfs::VERSION, answerNfs}, {rpc::MOUNT, nfs::MOUNT_VERSION, answerMount}};
constexpr Program mapper[] = {{rpc::PORT_MAPPER, nfs::PORT_MAPPER_VERSION, answerPortMapper}};

std::string answerOf(std::span<const Program> programs, const Datagram& datagram)
{
    rpc::Call call(datagram.bytes);
    if (!call.valid)
        return {};
    for (const Program& program : programs)
        if (program.number == call.program) {
            if (static_cast<u32>(program.version) != call.version)
                return rpc::reply(call, rpc::NO_VERSION).number(program.version).number(program.version).bytes;
            return program.answer(call, datagram.from.sin_addr.s_addr).bytes;
        }
    return rpc::reply(call, rpc::NO_PROGRAM).bytes;
}

void serve(const char* service, std::span<const Program> programs)
{
    const auto socket = socketMake(SOCK_DGRAM);
    if (!serverBind(*socket, service))
        return;
    auto& replies = server().replies;
    for (Datagram datagram; socket->receive(datagram, 0) == 0;) {
        const std::string key =
            dotted(datagram.from.sin_addr.s_addr) + ":" + std::to_string(datagram.from.sin_port) + datagram.bytes;
        auto known = std::ranges::find(replies, key, &Reply::key);
        if (known == replies.end()) {
            std::string answer = answerOf(programs, datagram);
            if (answer.empty())
                continue;
            if (replies.size() >= KEPT_REPLIES)
                replies.pop_front();
            replies.push_back({key, std::move(answer)});
            known = replies.end() - 1;
        }
        const std::string answer = known->bytes;
        socket->send(answer, datagram.from);
    }
}

void portMapper() { serve("portmapd", mapper); }

// The installation looks for this task by name and takes its end for a failure.
void nfsServer()
{
    serve("nfsd", files);
    semTake(semBCreate(SEM_Q_FIFO, SEM_EMPTY), WAIT_FOREVER);
}

std::string withoutSlash(const char* directory)
{
    std::string path = directory ? directory : "";
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path;
}

}  // namespace
}  // namespace net

int nfsdInit(int, int, int priority, std::intptr_t, std::intptr_t, int)
{
    if (taskNameToId("tNfsd") != ERROR)
        return 0;
    taskSpawn("tPortmapd", priority, 0, 20000, net::portMapper);
    return taskSpawn("tNfsd", priority, 0, 40000, net::nfsServer) == ERROR ? -1 : 0;
}

int nfsExport(const char* directory, u32 client)
{
    struct stat info;
    const std::string path = net::withoutSlash(directory);
    if (io::stat(path.c_str(), &info) != 0)
        return -1;
    nfsUnexport(path.c_str());
    net::server().exports.push_back({path, client});
    return 0;
}

int nfsUnexport(const char* directory)
{
    const std::string path = net::withoutSlash(directory);
    net::Server& server = net::server();
    const auto gone = std::erase_if(server.exports, [&](const net::Export& each) { return each.directory == path; });
    net::pathsChange([&](const std::string& each) { return net::below(each, path) ? std::string() : each; });
    server.replies.clear();  // a client may number its calls anew with each export
    return gone ? 0 : net::result(ENOENT);
}

int nfsdHashTableParamsSet(const char*) { return 0; }
