// The board's TFTP server. One task hears the requests; each transfer runs in a task of its own, because the panel
// fetches from itself.
#include "platform/net/servers.h"
#include "platform/net/transfer.h"

#include "platform/kernel/job.h"
#include "platform/net/lan.h"
#include "platform/net/tftp.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <memory>

namespace net {
namespace {

using tftp::Transfer;

constexpr int PRIORITY = 150;
constexpr std::size_t MOST_TRANSFERS = 8;
constexpr std::size_t PIECE = 4096;

// Which names are served, by their beginning.
struct Admission {
    std::string prefix;
    bool writing;
};

struct Server {
    std::vector<Admission> admitted{{"/ramdisk", false}, {"/bd", true}, {"/usb", true}, {"/flash3", true}};
    std::vector<sockaddr_in> clients;  // whose transfers run: a repeated request starts no second one
};

Server& server()
{
    static auto& boards = *new std::map<int, Server>;
    return boards[taskHostGet()];
}

thread_local u32 client = 0;

// A name without a directory means an object. As a file it would lie in the current directory, among the software that
// runs.
bool admitted(const std::string& file, bool writing)
{
    return io::pathOk(file) && (file.starts_with('/') || io::hostPath(file.c_str()).empty()) &&
           std::ranges::any_of(server().admitted, [&](const Admission& each) {
               return file.starts_with(each.prefix) && (each.writing || !writing);
           });
}

bool same(const sockaddr_in& a, const sockaddr_in& b)
{
    return a.sin_addr.s_addr == b.sin_addr.s_addr && a.sin_port == b.sin_port;
}

// Keeps a client on the list until his transfer is done, however that ends.
class Busy {
public:
    explicit Busy(const sockaddr_in& whom) : who(whom) { server().clients.push_back(who); }
    Busy(const Busy&) = delete;
    ~Busy() { done(); }

    void done()
    {
        if (std::exchange(listed, false))
            std::erase_if(server().clients, [&](const sockaddr_in& each) { return same(each, who); });
    }

    const sockaddr_in who;

private:
    bool listed = true;
};

struct Request {
    Busy from;
    std::string file;
    bool writing;
    bool ascii;

    void store(Transfer& transfer)
    {
        std::string whole;
        if (!transfer.receiveWhole(tftp::packet(tftp::ACKNOWLEDGE, 0), whole))
            return;
        if (io::hostPath(file.c_str()).empty())
            toObject(transfer, whole);
        else
            toDisk(transfer, whole);
        if (transfer.error)
            return;
        from.done();
        transfer.linger();
    }

    void toDisk(Transfer& transfer, const std::string& whole) const
    {
        io::Draft draft(file.c_str());
        io::Descriptor fd(io::open(draft.path(), O_WRONLY | O_CREAT | O_TRUNC));
        if (fd >= 0 && tftp::writeAll(fd, whole) && fd.close() == 0 && draft.place() == 0)
            transfer.acknowledgeLast();
        else
            transfer.refuse(tftp::DISK_FULL, "the file cannot be written");
    }

    // An object takes its data over at the close, which may take long: the client has its answer before.
    void toObject(Transfer& transfer, const std::string& whole) const
    {
        const io::Descriptor fd(io::open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC));
        if (fd >= 0 && tftp::writeAll(fd, whole))
            return transfer.acknowledgeLast();
        io::ioctl(fd, FIODISCARD);
        transfer.refuse(tftp::DENIED, "the object does not take it");
    }

    void fetch(Transfer& transfer) const
    {
        const io::Descriptor fd(io::open(file.c_str(), O_RDONLY));
        if (fd < 0)
            return transfer.refuse(tftp::NOT_FOUND, "there is no such file");
        transfer.send([&](std::string& piece) {
            piece.resize(PIECE);
            const int count = io::read(fd, piece.data(), PIECE);
            piece.resize(static_cast<std::size_t>(std::max(count, 0)));
            return count >= 0;
        });
    }
};

void serve(Request& request)
{
    client = request.from.who.sin_addr.s_addr;
    Transfer transfer(request.from.who, Transfer::FINAL, request.ascii);
    if (!admitted(request.file, request.writing))
        transfer.refuse(tftp::DENIED, "not served");
    else if (request.writing)
        request.store(transfer);
    else
        request.fetch(transfer);
}

// A request: its kind, the name and the mode, each text with a zero after it.
std::unique_ptr<Request> parse(const Datagram& datagram)
{
    const std::string& bytes = datagram.bytes;
    const std::size_t nameEnd = bytes.find('\0', 2);
    if (bytes.size() < 4 || bytes[0] != 0 || (bytes[1] != tftp::READ && bytes[1] != tftp::WRITE) ||
        nameEnd == std::string::npos)
        return nullptr;
    std::string name = bytes.substr(2, nameEnd - 2);
    std::ranges::replace(name, '\\', '/');
    const char first = nameEnd + 1 < bytes.size() ? bytes[nameEnd + 1] : 'o';
    return std::unique_ptr<Request>(
        new Request{Busy(datagram.from), std::move(name), bytes[1] == tftp::WRITE, first == 'n' || first == 'N'});
}

void hear()
{
    const auto socket = socketMake(SOCK_DGRAM);
    if (!serverBind(*socket, "tftpd"))
        return;
    for (Datagram datagram; socket->receive(datagram, 0) == 0;) {
        const auto& clients = server().clients;
        const bool running = std::ranges::any_of(clients, [&](const auto& each) { return same(each, datagram.from); });
        // One too many is not answered: the client asks again.
        if (running || clients.size() >= MOST_TRANSFERS)
            continue;
        if (std::unique_ptr<Request> request = parse(datagram))
            taskSpawnJob("tTftpdXfer", PRIORITY, 40000, [given = std::move(request)] { serve(*given); });
    }
}

}  // namespace

u32 tftpdClient() { return client; }

void tftpServerStart()
{
    if (taskNameToId("tTftpd") == ERROR)
        taskSpawn("tTftpd", PRIORITY - 1, 0, 20000, hear);
}

}  // namespace net

int tftpdDirectoryAdd(const char* prefix)
{
    if (!prefix || !*prefix)
        return net::result(EINVAL);
    auto& admitted = net::server().admitted;
    const auto known = std::ranges::find(admitted, prefix, &net::Admission::prefix);
    if (known == admitted.end())
        admitted.push_back({prefix, true});
    else
        known->writing = true;
    return 0;
}
