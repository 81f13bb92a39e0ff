#include "platform/net/socket.h"

#include "platform/kernel/host.h"
#include "platform/kernel/kernel.h"
#include "platform/net/memory_lan.h"

#include <algorithm>
#include <cerrno>
#include <cstring>

namespace net {
namespace {

constexpr int LARGEST_DATAGRAM = 65507;
constexpr int DATAGRAM_HEADER = 28;  // counted for each, so that empty ones cannot fill the memory
constexpr int CONNECT_SECONDS = 5;

std::vector<Socket*>& table()
{
    static auto& open = *new std::vector<Socket*>;
    return open;
}

bool portTaken(const Socket& socket, int port)
{
    return std::ranges::any_of(table(), [&](const Socket* other) {
        return other != &socket && &other->owner == &socket.owner && other->type == socket.type &&
               other->port == port && other->remote.sin_port == 0;
    });
}

int numberIn(const void* value, socklen_t size)
{
    int number = 0;
    std::memcpy(&number, value, std::min<std::size_t>(size, sizeof number));
    return number;
}

}  // namespace

std::vector<std::shared_ptr<Socket>> sockets(const std::function<bool(const Socket&)>& wanted)
{
    std::vector<std::shared_ptr<Socket>> found;
    for (Socket* socket : table())
        if (wanted(*socket))
            if (auto alive = std::static_pointer_cast<Socket>(socket->weak_from_this().lock()))
                found.push_back(std::move(alive));
    return found;
}

Socket::Socket(Board& board, int socketType) : owner(board), type(socketType) { table().push_back(this); }

Socket::~Socket() { std::erase(table(), this); }

int Socket::bind(int wantedPort)
{
    if (state != OPEN || port)
        return EINVAL;
    if (wantedPort && portTaken(*this, wantedPort))
        return EADDRINUSE;
    explicitPort = wantedPort != 0;
    const int refused = attach(wantedPort);
    if (refused) {
        detach();
        port = 0;
    }
    return refused;
}

int Socket::optionSet(int level, int option, const void* value, socklen_t size)
{
    if (!value || size == 0)
        return EINVAL;
    const int number = numberIn(value, size);
    if (level == SOL_SOCKET) {
        switch (option) {
        case SO_BROADCAST:
            broadcasts = number != 0;
            return 0;
        case SO_REUSEADDR:
            return 0;
        case SO_RCVTIMEO:
            if (size < sizeof(timeval))
                return EINVAL;
            patienceTicks = static_cast<int>(static_cast<const timeval*>(value)->tv_sec) * sysClkRateGet();
            return 0;
        case SO_SNDBUF:
            sendSize = number;
            return optionsChanged();
        case SO_RCVBUF:
            receiveSize = number;
            return optionsChanged();
        default:
            return ENOPROTOOPT;
        }
    }
    if (level != IPPROTO_IP || type != SOCK_DGRAM)
        return ENOPROTOOPT;
    if (option == IP_MULTICAST_TTL) {
        groupHops = number & 255;
        return optionsChanged();
    }
    if (option != IP_ADD_MEMBERSHIP && option != IP_DROP_MEMBERSHIP)
        return ENOPROTOOPT;
    ip_mreq request;
    if (size < sizeof request)
        return EINVAL;
    std::memcpy(&request, value, sizeof request);
    const u32 group = request.imr_multiaddr.s_addr;
    if (!multicast(group))
        return EINVAL;
    if (option == IP_DROP_MEMBERSHIP)
        return groups.erase(group) ? optionsChanged() : EADDRNOTAVAIL;
    if (!groups.insert(group).second)
        return EADDRINUSE;
    const int refused = optionsChanged();
    if (refused)
        groups.erase(group);
    return refused;
}

int Socket::send(std::string_view bytes, const sockaddr_in& to)
{
    const u32 address = to.sin_addr.s_addr;
    if (state == SHUT)
        return EPIPE;
    if (type != SOCK_DGRAM)
        return EOPNOTSUPP;
    if (address == 0)
        return EADDRNOTAVAIL;
    if (address == BROADCAST && !broadcasts)
        return EACCES;
    if (bytes.size() > LARGEST_DATAGRAM)
        return EMSGSIZE;
    if (!port)
        if (int refused = attach(0))
            return refused;
    // A client on the same machine may have this address as well: he waits at a port where the board has no socket.
    if (address == LOOPBACK && (deliver(owner, to, socketAddress(LOOPBACK, port), bytes) || lanInMemory()))
        return 0;
    return carries(address) ? transmit(bytes, to) : 0;
}

int Socket::receive(Datagram& datagram, int flags)
{
    while (state != SHUT) {
        if (type != SOCK_DGRAM)
            return EOPNOTSUPP;
        if (!datagrams.empty()) {
            datagram = std::move(datagrams.front());
            datagrams.pop_front();
            waitingBytes -= static_cast<int>(datagram.bytes.size()) + DATAGRAM_HEADER;
            return 0;
        }
        if (flags & MSG_DONTWAIT)
            return EWOULDBLOCK;
        if (!waitReadable(WAIT_FOREVER))
            break;
    }
    return EPIPE;
}

int Socket::connect(const sockaddr_in& to)
{
    if (type != SOCK_STREAM)
        return EOPNOTSUPP;
    if (state != OPEN)
        return EISCONN;
    remote = to;
    if (remote.sin_addr.s_addr == LOOPBACK && portTaken(*this, ntohs(to.sin_port)))
        remote.sin_addr.s_addr = owner.address;
    state = CONNECTING;
    int refused = carries(remote.sin_addr.s_addr) ? reach() : 0;
    if (!refused && !waitWritable(CONNECT_SECONDS * sysClkRateGet()))
        refused = ETIMEDOUT;
    if (!refused)
        refused = state == SHUT ? EPIPE : failure;
    if (refused)
        shutdown();
    return refused;
}

int Socket::listen()
{
    if (type != SOCK_STREAM)
        return EOPNOTSUPP;
    if (state != OPEN)
        return EINVAL;
    if (!port)
        if (int refused = attach(0))
            return refused;
    const int refused = startListening();
    if (!refused)
        state = LISTENING;
    return refused;
}

int Socket::accept(std::shared_ptr<Socket>& caller)
{
    while (state == LISTENING) {
        if (!callers.empty()) {
            caller = std::move(callers.front());
            callers.pop_front();
            return 0;
        }
        if (!waitReadable(WAIT_FOREVER))
            break;
    }
    return EINVAL;
}

void Socket::shutdown()
{
    if (state == SHUT)
        return;
    state = SHUT;
    detach();
    port = 0;
    datagrams.clear();
    callers.clear();
    changed();
}

int Socket::read(void* to, int count)
{
    while (type == SOCK_STREAM && state == CONNECTED) {
        if (const std::size_t waiting = stream.size() - streamTaken) {
            const auto taken = std::min(waiting, static_cast<std::size_t>(std::max(count, 0)));
            std::memcpy(to, stream.data() + streamTaken, taken);
            streamTaken += taken;
            if (streamTaken == stream.size()) {
                stream.clear();
                streamTaken = 0;
            }
            waitingBytes -= static_cast<int>(taken);
            drained();
            return static_cast<int>(taken);
        }
        if (failure)
            return result(failure);
        if (streamEnded)
            return 0;
        if (!waitReadable(patienceTicks))
            return -1;
    }
    return result(state == SHUT ? EPIPE : ENOTCONN);
}

int Socket::write(const void* from, int count)
{
    std::string_view rest(static_cast<const char*>(from), static_cast<std::size_t>(std::max(count, 0)));
    while (type == SOCK_STREAM && state == CONNECTED) {
        if (rest.empty())
            return count;
        const int taken = carries(remote.sin_addr.s_addr) ? pass(rest) : 0;
        if (taken < 0)
            return -1;
        rest.remove_prefix(static_cast<std::size_t>(taken));
        if (taken == 0 && !waitWritable(patienceTicks))
            return -1;
    }
    return result(state == SHUT ? EPIPE : ENOTCONN);
}

int Socket::ioctl(int request, io::Argument argument)
{
    if (request != FIONREAD)
        return result(EINVAL);
    std::size_t waiting = stream.size() - streamTaken;
    if (!datagrams.empty())
        waiting = datagrams.front().bytes.size();
    *argument.to<int>() = static_cast<int>(waiting);
    return 0;
}

int Socket::close()
{
    shutdown();
    return 0;
}

bool Socket::readable() const
{
    return state == SHUT || !datagrams.empty() || !callers.empty() || stream.size() > streamTaken || streamEnded ||
           failure;
}

bool Socket::writable() const
{
    if (type == SOCK_DGRAM || state == SHUT || failure)
        return true;
    return state == CONNECTED && carries(remote.sin_addr.s_addr) && room();
}

void Socket::arrive(const sockaddr_in& from, std::string_view bytes)
{
    const int size = static_cast<int>(bytes.size()) + DATAGRAM_HEADER;
    if (state == SHUT || waitingBytes + size > std::max(receiveSize, size))
        return;
    datagrams.push_back({from, std::string(bytes)});
    waitingBytes += size;
    changed();
}

void Socket::arrive(std::string_view bytes)
{
    if (state == SHUT)
        return;
    stream.append(bytes);
    waitingBytes += static_cast<int>(bytes.size());
    changed();
}

void Socket::arrive(std::shared_ptr<Socket> caller)
{
    if (state != LISTENING)
        return;
    callers.push_back(std::move(caller));
    changed();
}

void Socket::connected(int refused)
{
    if (state == SHUT)
        return;
    failure = refused;
    state = CONNECTED;
    changed();
}

void Socket::ended(int broken)
{
    failure = broken;
    streamEnded = true;
    changed();
}

// A socket that finds its port taken there keeps the number, and has the port again when the board moves on.
int Socket::move()
{
    if (!port || state == CONNECTED)
        return 0;
    detach();
    int refused = attach(port);
    if (!refused && state == LISTENING)
        refused = startListening();
    if (refused)
        detach();
    return refused;
}

void Socket::resume()
{
    if (state == CONNECTED)
        drained();
    changed();
}

bool deliver(const Board& to, const sockaddr_in& target, const sockaddr_in& from, std::string_view bytes)
{
    const u32 address = target.sin_addr.s_addr;
    const int port = ntohs(target.sin_port);
    const auto meant = sockets([&](const Socket& socket) {
        return &socket.owner == &to && socket.type == SOCK_DGRAM && socket.port == port &&
               (!multicast(address) || socket.groups.contains(address));
    });
    for (const auto& socket : meant)
        socket->arrive(from, bytes);
    return !meant.empty();
}

int socketsMove(Board& board)
{
    int refused = 0;
    for (const auto& socket : sockets([&](const Socket& each) { return &each.owner == &board; }))
        if (int code = socket->move())
            refused = code;
    return refused;
}

void socketsResume()
{
    for (const auto& socket : sockets([](const Socket&) { return true; }))
        socket->resume();
}

std::shared_ptr<Socket> socketMake(int type)
{
    return lanInMemory() ? memorySocket(board(), type) : hostSocket(board(), type);
}

std::shared_ptr<Socket> socketOf(int fd)
{
    const std::shared_ptr<io::File> file = io::descriptorFile(fd);
    auto socket = std::dynamic_pointer_cast<Socket>(file);
    if (file && !socket)
        errno = ENOTSOCK;
    return socket;
}

// --- the calls ----------------------------------------------------------------------------------------------------

namespace {

bool readAddress(const sockaddr* address, socklen_t size, sockaddr_in& value)
{
    if (!address || size < sizeof value || address->sa_family != AF_INET)
        return false;
    std::memcpy(&value, address, sizeof value);
    return true;
}

void writeAddress(const sockaddr_in& value, sockaddr* address, socklen_t* size)
{
    if (!address || !size)
        return;
    std::memcpy(address, &value, std::min<std::size_t>(*size, sizeof value));
    *size = sizeof value;
}

}  // namespace

int socket(int family, int type, int protocol)
{
    if (family != AF_INET || (type != SOCK_DGRAM && type != SOCK_STREAM) || protocol < 0)
        return result(EAFNOSUPPORT);
    return io::descriptorAdd(socketMake(type));
}

int bind(int fd, const sockaddr* address, socklen_t size)
{
    sockaddr_in wanted;
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    return result(readAddress(address, size, wanted) ? socket->bind(ntohs(wanted.sin_port)) : EINVAL);
}

int setsockopt(int fd, int level, int option, const void* value, socklen_t size)
{
    const auto socket = socketOf(fd);
    return socket ? result(socket->optionSet(level, option, value, size)) : -1;
}

int sendto(int fd, const void* data, std::size_t size, int, const sockaddr* to, socklen_t toSize)
{
    sockaddr_in target;
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    if (!readAddress(to, toSize, target) || (!data && size))
        return result(EINVAL);
    const int refused = socket->send({static_cast<const char*>(data), size}, target);
    return refused ? result(refused) : static_cast<int>(size);
}

int recvfrom(int fd, void* to, std::size_t size, int flags, sockaddr* from, socklen_t* fromSize)
{
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    Datagram datagram;
    if (int refused = socket->receive(datagram, flags))
        return result(refused);
    const std::size_t count = std::min(size, datagram.bytes.size());
    if (count)
        std::memcpy(to, datagram.bytes.data(), count);
    writeAddress(datagram.from, from, fromSize);
    return static_cast<int>(count);
}

int select(int highestPlusOne, fd_set* readable, fd_set* writable, fd_set* exceptional, timeval* wait)
{
    const int ticks =
        !wait ? WAIT_FOREVER
              : kernel::ticksOf(std::chrono::seconds(wait->tv_sec) + std::chrono::microseconds(wait->tv_usec));
    return io::select(highestPlusOne, readable, writable, exceptional, ticks);
}

int getsockname(int fd, sockaddr* address, socklen_t* size)
{
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    writeAddress(socketAddress(socket->owner.address, socket->port), address, size);
    return 0;
}

int shutdown(int fd, int how)
{
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    if (how != SHUT_RDWR)
        return result(EOPNOTSUPP);
    socket->shutdown();
    return 0;
}

int connect(int fd, const sockaddr* address, socklen_t size)
{
    sockaddr_in target;
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    return result(readAddress(address, size, target) ? socket->connect(target) : EINVAL);
}

int listen(int fd, int)
{
    const auto socket = socketOf(fd);
    return socket ? result(socket->listen()) : -1;
}

int accept(int fd, sockaddr* from, socklen_t* fromSize)
{
    const auto socket = socketOf(fd);
    if (!socket)
        return -1;
    std::shared_ptr<Socket> caller;
    if (int refused = socket->accept(caller))
        return result(refused);
    writeAddress(caller->remote, from, fromSize);
    return io::descriptorAdd(std::move(caller));
}

}  // namespace net
