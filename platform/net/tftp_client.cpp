#include "platform/net/transfer.h"

#include "platform/kernel/job.h"
#include "platform/net/lan.h"
#include "platform/net/memory_lan.h"
#include "platform/net/net.h"
#include "platform/net/tftp.h"

#include <cerrno>
#include <memory>
#include <string>

namespace net {
namespace {

using tftp::Transfer;

constexpr std::size_t PIECE = 4096;

// What the caller wants, checked.
struct Order {
    sockaddr_in server{};
    std::string file;
    bool get = false;
    bool ascii = false;

    std::string request() const { return tftp::request(get ? tftp::READ : tftp::WRITE, file, ascii); }
};

int understand(const char* host, int port, const char* file, const char* command, const char* mode, Order& order)
{
    const std::string_view what = command ? command : "";
    const std::string_view how = mode ? mode : "";
    if (!file || (what != "get" && what != "put"))
        return EINVAL;
    const u32 address = hostAddress(host);
    if (address == 0xFFFFFFFF || address == 0)
        return EHOSTUNREACH;
    order = {socketAddress(address, port ? port : servicePort("tftp")), file, what == "get", how.ends_with("ascii")};
    return 0;
}

bool store(Transfer& transfer, const Order& order, const std::function<bool(std::string&)>& next)
{
    return transfer.ask(order.request(), tftp::ACKNOWLEDGE, 0) && transfer.send(next);
}

int get(const Order& order, Transfer& transfer, int fd)
{
    std::string whole;
    if (!transfer.receiveWhole(order.request(), whole))
        return result(transfer.error);
    transfer.acknowledgeLast();
    return tftp::writeAll(fd, whole) ? 0 : -1;
}

int put(const Order& order, Transfer& transfer, int fd)
{
    const long begin = io::lseek(fd, 0, SEEK_CUR);
    std::string read;
    const auto next = [&](std::string& piece) {
        piece.resize(PIECE);
        const int count = io::read(fd, piece.data(), PIECE);
        piece.resize(static_cast<std::size_t>(std::max(count, 0)));
        if (begin < 0)
            read += piece;
        return count >= 0;
    };
    if (store(transfer, order, next))
        return 0;
    if (begin >= 0)
        io::lseek(fd, begin, SEEK_SET);
    else if (const auto file = io::descriptorFile(fd))
        file->unread(read);
    return result(transfer.error);
}

// --- beside the caller --------------------------------------------------------------------------------------------

// The descriptor that tells how a transfer ended. Reading it says that the caller has seen his data to their end;
// closing it unread gives the transfer up.
class Verdict final : public io::File {
public:
    int read(void* to, int count) override
    {
        asked = true;
        changed();
        if (!done && !waitReadable(WAIT_FOREVER))
            return -1;
        const std::size_t size = text.copy(static_cast<char*>(to), static_cast<std::size_t>(std::max(count, 0)));
        text.erase(0, size);
        return static_cast<int>(size);
    }
    bool readable() const override { return done; }
    bool writable() const override { return asked; }

    // Waits until the caller reads; false when he has closed it.
    bool wanted() { return waitWritable(WAIT_FOREVER); }

    void pass(std::string why)
    {
        text = std::move(why);
        done = true;
        changed();
    }

private:
    std::string text;
    bool asked = false;
    bool done = false;
};

struct Errand {
    Order order;
    std::shared_ptr<Socket> data;
    std::shared_ptr<Verdict> verdict;
};

void run(const Errand& errand)
{
    Socket& data = *errand.data;
    Transfer transfer(errand.order.server, Transfer::STILL_OPEN, errand.order.ascii);
    bool good;
    if (errand.order.get) {
        good = transfer.receive(errand.order.request(), [&](std::string_view piece) {
            const int size = static_cast<int>(piece.size());
            return data.write(piece.data(), size) == size;
        });
        if (good)
            transfer.acknowledgeLast();
    } else {
        good = store(transfer, errand.order, [&](std::string& piece) {
            piece.resize(PIECE);
            const int count = data.read(piece.data(), PIECE);
            piece.resize(static_cast<std::size_t>(std::max(count, 0)));
            return count > 0 || (count == 0 && errand.verdict->wanted());
        });
    }
    errand.verdict->pass(good ? "" : transfer.reason.empty() ? "failed" : transfer.reason);
    data.shutdown();
}

}  // namespace
}  // namespace net

int tftpCopy(const char* host, int port, const char* file, const char* command, const char* mode, int fd,
             int patienceSeconds)
{
    net::Order order;
    if (int refused = net::understand(host, port, file, command, mode, order))
        return net::result(refused);
    net::Transfer transfer(order.server, net::Transfer::STILL_OPEN, order.ascii);
    transfer.patienceSeconds = patienceSeconds;
    return order.get ? net::get(order, transfer, fd) : net::put(order, transfer, fd);
}

int tftpXfer(const char* host, int port, const char* file, const char* command, const char* mode, int* data, int* error)
{
    net::Errand errand;
    if (int refused = net::understand(host, port, file, command, mode, errand.order))
        return net::result(refused);
    auto [near, far] = net::pipe();
    errand.data = std::move(far);
    errand.verdict = std::make_shared<net::Verdict>();
    io::Descriptor dataEnd(io::descriptorAdd(std::move(near)));
    io::Descriptor errorEnd(io::descriptorAdd(errand.verdict));
    if (dataEnd < 0 || errorEnd < 0)
        return -1;
    int priority = 0;
    taskPriorityGet(0, &priority);
    if (taskSpawnJob("tTftpXfer", priority, 20000, [given = std::move(errand)] { net::run(given); }) == ERROR)
        return -1;
    *data = dataEnd.release();
    *error = errorEnd.release();
    return 0;
}
