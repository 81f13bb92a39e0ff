// The board's TFTP server. One task hears the requests; each transfer runs in a task of its own, because the panel
// fetches from itself. The transfers go first: a client may ask for the next file right after its last acknowledgement.
#include "platform/net/servers.h"
#include "platform/net/transfer.h"

#include "platform/io/file_set.h"
#include "platform/io/listing.h"
#include "platform/kernel/job.h"
#include "platform/net/tftp.h"

#include <algorithm>
#include <cerrno>
#include <list>
#include <map>
#include <memory>
#include <strings.h>

namespace net {
namespace {

using tftp::Transfer;

constexpr int PRIORITY = 150;
constexpr std::size_t MOST_TRANSFERS = 8;
constexpr std::size_t PIECE = 4096;
constexpr int ANSWER_TICKS = 30;  // in which a client answers the first packet, and nobody else gets his place

// Which names are served, by their beginning.
struct Admission {
    std::string prefix;
    bool writing;
};

struct Client {
    sockaddr_in address;
    int task = ERROR;
    std::shared_ptr<Transfer> transfer{};
    s64 askedAt = ticksUp();

    bool isSilent() const { return transfer != nullptr && !transfer->isAnswered && ticksSince(askedAt) > ANSWER_TICKS; }
};

struct Server {
    std::vector<Admission> admitted{{"/ramdisk", false}, {"/bd", true}, {"/usb", true}, {"/flash3", true}};
    std::list<Client> clients;  // whose transfers run, the oldest first: a repeated request starts no second one
    std::map<u32, std::string> filesBefore;  // of a directory, that each client has asked for last, by its address
    TftpdFollower follower;
};

Server& server()
{
    static auto& boards = *new std::map<int, Server>;
    return boards[taskHostGet()];
}

thread_local u32 client = 0;

// Devices install their software from the stick. Who has no password doesn't choose it.
bool isSoftware(const std::string& file)
{
    return std::ranges::any_of(std::array{"/bd/sw4420.", "/usb/sw4420."}, [&](std::string_view software) {
        return !strncasecmp(file.c_str(), software.data(), software.size());
    });
}

// A name without a directory means an object. As a file it would lie in the current directory, among the software that
// runs. And what looks like an unfinished set of files would be moved beside the stick's software at the next start.
bool admitted(const std::string& file, bool writing)
{
    return io::pathOk(file) && (file.starts_with('/') || io::hostPath(file.c_str()).empty()) &&
           !(writing && (isSoftware(file) || io::isUnfinished(file))) &&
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
    explicit Busy(const sockaddr_in& whom) : all(server().clients), entry(all.insert(all.end(), {whom})) {}
    Busy(const Busy&) = delete;
    ~Busy() { done(); }

    Client& client() { return *entry; }
    void done()
    {
        if (entry != all.end())
            all.erase(std::exchange(entry, all.end()));
    }

private:
    std::list<Client>& all;
    std::list<Client>::iterator entry;
};

struct Request {
    Busy from;
    std::string file;
    bool writing;
    bool ascii;

    void store(Transfer& transfer)
    {
        const bool isTaken = take(transfer);
        if (const auto follower = server().follower)
            follower(file, isTaken);
        if (!isTaken)
            return;
        from.done();
        transfer.linger();
    }

    // An object takes its data over at the close. The client hears of it only then: he may rely on it.
    bool take(Transfer& transfer) const
    {
        std::string whole;
        if (!transfer.receiveWhole(tftp::packet(tftp::ACKNOWLEDGE, 0), whole))
            return false;
        if (io::writeWhole(io::inDraft(file).c_str(), whole) != 0) {
            transfer.refuse(errno == ENOSPC   ? tftp::DISK_FULL
                            : errno == ENOENT ? tftp::NOT_FOUND
                            : errno == EEXIST ? tftp::EXISTS
                                              : tftp::DENIED,
                            "it is not taken");
            return false;
        }
        transfer.acknowledgeLast();
        return true;
    }

    void fetch(Transfer& transfer) const
    {
        if (io::isDirectory(file.substr(0, file.rfind('/'))))
            server().filesBefore[client] = file;
        if (io::hostPath(file.c_str()).empty())
            return fetchObject(transfer);
        const io::Descriptor fd(io::open(file.c_str(), O_RDONLY));
        if (fd < 0)
            return refuseMissing(transfer);
        transfer.send([&](std::string& piece) {
            piece.resize(PIECE);
            const int count = io::read(fd, piece.data(), PIECE);
            piece.resize(static_cast<std::size_t>(std::max(count, 0)));
            return count >= 0;
        });
    }

    // It is open for a moment only, since nobody else can open it meanwhile.
    void fetchObject(Transfer& transfer) const
    {
        std::string whole;
        if (io::readWhole(file.c_str(), whole) != 0)
            return errno == EACCES ? transfer.refuse(tftp::DENIED, "it can't be read now") : refuseMissing(transfer);
        transfer.send([&, sent = std::size_t{0}](std::string& piece) mutable {
            piece = whole.substr(sent, PIECE);
            sent += piece.size();
            return true;
        });
    }

    static void refuseMissing(Transfer& transfer) { transfer.refuse(tftp::NOT_FOUND, "there is no such file"); }
};

void serve(Request& request)
{
    Client& his = request.from.client();
    client = his.address.sin_addr.s_addr;
    const auto transfer = std::make_shared<Transfer>(his.address, Transfer::FINAL, request.ascii);
    his.task = taskIdSelf();
    his.transfer = transfer;
    if (!admitted(request.file, request.writing))
        transfer->refuse(tftp::DENIED, "not served");
    else if (request.writing)
        request.store(*transfer);
    else
        request.fetch(*transfer);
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

// A client that asks and never answers gives way to the next one, and can't keep others out.
bool hasPlace()
{
    auto& clients = server().clients;
    if (clients.size() < MOST_TRANSFERS)
        return true;
    const auto silent = std::ranges::find_if(clients, &Client::isSilent);
    return silent != clients.end() && taskDelete(silent->task) == OK;
}

void hear()
{
    const auto socket = socketMake(SOCK_DGRAM);
    if (!serverBind(*socket, "tftpd"))
        return;
    for (Datagram datagram; socket->receive(datagram, 0) == 0;) {
        auto& clients = server().clients;
        const auto his =
            std::ranges::find_if(clients, [&](const Client& each) { return same(each.address, datagram.from); });
        if (his != clients.end() && his->transfer)
            his->transfer->requestedAgain();
        // One too many is not answered: the client asks again.
        if (his != clients.end() || !hasPlace())
            continue;
        if (std::unique_ptr<Request> request = parse(datagram))
            taskSpawnJob("tTftpdXfer", PRIORITY, 40000, [given = std::move(request)] { serve(*given); });
    }
}

}  // namespace

u32 tftpdClient() { return client; }
const std::string& tftpdFileBefore() { return server().filesBefore[client]; }
bool tftpdTakes(const std::string& file) { return admitted(file, true); }
bool tftpdIsBusy(u32 whom)
{
    return std::ranges::count(server().clients, whom, [](const Client& each) { return each.address.sin_addr.s_addr; });
}
void tftpdFollow(TftpdFollower follower) { server().follower = std::move(follower); }

void tftpServerStart()
{
    if (taskNameToId("tTftpd") == ERROR)
        taskSpawn("tTftpd", PRIORITY + 1, 0, 20000, hear);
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
