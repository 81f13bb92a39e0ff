// Boards on the machine's own network. One thread waits for all sockets of the machine and only tells which has news;
// what there is to read is read at interrupt level, so everything but the waiting belongs to whoever holds the
// processor.
//
// A socket that hears datagrams on "any" address consists of several of the machine's: one at the board's own address
// and port, from which it also sends, one for broadcasts and one for each group. So several boards share a machine,
// each with an address of its own, and all hear broadcasts.
#include "platform/net/socket.h"

#include "platform/kernel/host.h"

#include <algorithm>
#include <cerrno>
#include <ifaddrs.h>
#include <map>
#include <net/if.h>
#include <netinet/tcp.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <thread>
#include <unistd.h>

namespace net {
namespace {

constexpr int MOST_AT_ONCE = 64;  // datagrams that one piece of news brings, so that tasks get their turn
constexpr int LONGEST_READ = 65536;

// A wire spreads what somebody sends at once, and the receiver reads meanwhile. On one machine all of it is there
// before a task has had its turn. A mainframe that tells all its values sends some 200 kB.
constexpr int LEAST_ROOM = 4 << 20;

class HostSocket;

// The thread, and who waits for what. Never destroyed: sockets may be closed at the very end of the process.
class Watcher {
public:
    static Watcher& get()
    {
        static Watcher& one = *new Watcher;
        static const Thread thread(one);
        return one;
    }

    u64 add(int fd, HostSocket* owner)
    {
        const u64 id = ++lastId;
        owners[id] = owner;
        epoll_event event{0, {.u64 = id}};
        epoll_ctl(epoll, EPOLL_CTL_ADD, fd, &event);
        return id;
    }

    // The next of these events is told once.
    void arm(int fd, u64 id, u32 events) const
    {
        epoll_event event{events | EPOLLONESHOT, {.u64 = id}};
        epoll_ctl(epoll, EPOLL_CTL_MOD, fd, &event);
    }

    // For a caller who can't be let in now. He stays in the queue, so the news of him would come again at once.
    void armLater(int fd, u64 id)
    {
        constexpr itimerspec SECOND{{}, {1, 0}};
        resting.emplace_back(fd, id);
        timerfd_settime(pause, 0, &SECOND, nullptr);
    }

    void remove(u64 id) { owners.erase(id); }

private:
    struct Thread {
        explicit Thread(Watcher& which) : watcher(which), thread(kernel::hostThread([&which] { which.watch(); })) {}
        ~Thread()
        {
            const u64 one = 1;
            if (write(watcher.end, &one, sizeof one) == sizeof one)
                thread.join();
        }

        Watcher& watcher;
        std::thread thread;
    };

    Watcher()
        : epoll(epoll_create1(EPOLL_CLOEXEC)),
          end(eventfd(0, EFD_CLOEXEC)),
          pause(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC))
    {
        epoll_event ended{EPOLLIN, {.u64 = END}}, rested{EPOLLIN | EPOLLET, {.u64 = PAUSE}};
        epoll_ctl(epoll, EPOLL_CTL_ADD, end, &ended);
        epoll_ctl(epoll, EPOLL_CTL_ADD, pause, &rested);
    }

    void watch()
    {
        for (;;) {
            epoll_event events[MOST_AT_ONCE];
            const int count = epoll_wait(epoll, events, MOST_AT_ONCE, -1);
            if (std::any_of(events, events + std::max(count, 0),
                            [](const auto& event) { return event.data.u64 == END; }))
                return;
            if (count > 0)
                kernel::interrupt([this, news = std::vector<epoll_event>(events, events + count)] { tell(news); });
        }
    }

    void tell(const std::vector<epoll_event>& news);

    enum : u64 { END, PAUSE };  // the other ids are those of sockets

    const int epoll;
    const int end;
    const int pause;
    u64 lastId = PAUSE;
    std::map<u64, HostSocket*> owners;
    std::vector<std::pair<int, u64>> resting;
};

int interfaceOf(u32 address)
{
    ifaddrs* all = nullptr;
    if (getifaddrs(&all) != 0)
        return 0;
    int found = 0;
    for (const ifaddrs* each = all; each && !found; each = each->ifa_next) {
        if (!each->ifa_addr || each->ifa_addr->sa_family != AF_INET)
            continue;
        const u32 its = reinterpret_cast<const sockaddr_in*>(each->ifa_addr)->sin_addr.s_addr;
        const u32 mask = each->ifa_flags & IFF_LOOPBACK
                             ? reinterpret_cast<const sockaddr_in*>(each->ifa_netmask)->sin_addr.s_addr
                             : BROADCAST;
        if (((its ^ address) & mask) == 0)
            found = static_cast<int>(if_nametoindex(each->ifa_name));
    }
    freeifaddrs(all);
    return found;
}

template <class T>
bool hostOption(int fd, int level, int option, T value)
{
    return ::setsockopt(fd, level, option, &value, sizeof value) == 0;
}

int interfaceIn(const msghdr& message)
{
    for (const cmsghdr* each = CMSG_FIRSTHDR(&message); each;
         each = CMSG_NXTHDR(const_cast<msghdr*>(&message), const_cast<cmsghdr*>(each)))
        if (each->cmsg_level == IPPROTO_IP && each->cmsg_type == IP_PKTINFO)
            return reinterpret_cast<const in_pktinfo*>(CMSG_DATA(each))->ipi_ifindex;
    return 0;
}

class HostSocket final : public Socket {
public:
    using Socket::Socket;
    ~HostSocket() override { shutdown(); }

    void news(u64 id, u32 events)
    {
        const auto ear = std::ranges::find(ears, id, &Ear::id);
        if (ear == ears.end())
            return;
        if (type == SOCK_DGRAM) {
            hear(*ear);
            Watcher::get().arm(ear->fd, id, EPOLLIN);
        } else if (state == LISTENING) {
            if (welcome(ear->fd))
                Watcher::get().arm(ear->fd, id, EPOLLIN);
            else
                Watcher::get().armLater(ear->fd, id);
        } else {
            armed = 0;
            if (state == CONNECTING)
                connectEnds(ear->fd);
            else if (events & ~EPOLLOUT)
                readStream(ear->fd);
            if (events & ~EPOLLIN) {
                blocked = false;
                lookAgain();
            }
            rearm();
        }
    }

protected:
    int attach(int wantedPort) override
    {
        const int fd = ::socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        if (fd < 0)
            return errno;
        if (type == SOCK_STREAM) {
            constexpr int SILENT_SECONDS = 30, LOST_MS = 60000;
            hostOption(fd, SOL_SOCKET, SO_REUSEADDR, 1);  // a server starts again while old connections die away
            hostOption(fd, SOL_SOCKET, SO_KEEPALIVE, 1);  // the other end may lose its power
            hostOption(fd, IPPROTO_TCP, TCP_KEEPIDLE, SILENT_SECONDS);
            hostOption(fd, IPPROTO_TCP, TCP_USER_TIMEOUT, LOST_MS);
        }
        sockaddr_in own = socketAddress(owner.address, wantedPort);
        socklen_t size = sizeof own;
        if (::bind(fd, reinterpret_cast<sockaddr*>(&own), size) != 0 ||
            ::getsockname(fd, reinterpret_cast<sockaddr*>(&own), &size) != 0) {
            const int refused = errno;
            ::close(fd);
            return refused;
        }
        port = ntohs(own.sin_port);
        earAdd(fd, 0);
        if (type == SOCK_STREAM)
            return 0;
        interface = interfaceOf(owner.address);
        Watcher::get().arm(fd, ears[0].id, EPOLLIN);
        return optionsChanged();
    }

    void detach() override
    {
        while (!ears.empty())
            earRemove(ears.size() - 1);
        armed = 0;
    }

    // Sizes and lifetimes go to the main socket; broadcasts and groups have one each.
    int optionsChanged() override
    {
        if (ears.empty())
            return 0;
        if (type == SOCK_DGRAM)
            receiveSize = std::max(receiveSize, LEAST_ROOM);
        const int fd = ears[0].fd;
        if (!hostOption(fd, SOL_SOCKET, SO_SNDBUF, sendSize) || !hostOption(fd, SOL_SOCKET, SO_RCVBUF, receiveSize))
            return errno;
        if (type == SOCK_STREAM)
            return 0;
        if (!hostOption(fd, SOL_SOCKET, SO_BROADCAST, 1) || !hostOption(fd, IPPROTO_IP, IP_MULTICAST_TTL, groupHops) ||
            !hostOption(fd, IPPROTO_IP, IP_MULTICAST_IF, in_addr{owner.address}))
            return errno;
        std::set<u32> wanted = groups;
        if (explicitPort)
            wanted.insert(BROADCAST);
        for (std::size_t index = ears.size() - 1; index > 0; --index)
            if (!wanted.erase(ears[index].address))
                earRemove(index);
        for (const u32 address : wanted)
            if (int refused = earOpen(address))
                return refused;
        return 0;
    }

    int transmit(std::string_view bytes, const sockaddr_in& to) override
    {
        if (ears.empty())
            return ENETDOWN;  // another board has its port
        const int kept = errno;
        if (::sendto(ears[0].fd, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL,
                     reinterpret_cast<const sockaddr*>(&to), sizeof to) >= 0)
            return 0;
        const int refused = errno == EAGAIN ? ENOBUFS : errno;
        errno = kept;
        return refused;
    }

    int startListening() override
    {
        if (ears.empty() || ::listen(ears[0].fd, 8) != 0)
            return ears.empty() ? ENETDOWN : errno;
        Watcher::get().arm(ears[0].fd, ears[0].id, EPOLLIN);
        return 0;
    }

    int reach() override
    {
        if (ears.empty())
            if (int refused = attach(0))
                return refused;
        const int kept = errno;
        const int started = ::connect(ears[0].fd, reinterpret_cast<const sockaddr*>(&remote), sizeof remote);
        const int refused = started != 0 && errno != EINPROGRESS ? errno : 0;
        errno = kept;
        rearm();
        return refused;
    }

    int pass(std::string_view bytes) override
    {
        const int kept = errno;
        const auto count = ::send(ears[0].fd, bytes.data(), bytes.size(), MSG_DONTWAIT | MSG_NOSIGNAL);
        if (count >= 0)
            return static_cast<int>(count);
        if (errno != EAGAIN)
            return -1;
        errno = kept;
        blocked = true;
        rearm();
        return 0;
    }

    bool room() const override { return !blocked; }

    void drained() override { rearm(); }

private:
    struct Ear {
        u64 id;
        int fd;
        u32 address;  // 0: the board's own
    };

    void earAdd(int fd, u32 address) { ears.push_back({Watcher::get().add(fd, this), fd, address}); }

    void earRemove(std::size_t index)
    {
        Watcher::get().remove(ears[index].id);
        ::close(ears[index].fd);
        ears.erase(ears.begin() + static_cast<std::ptrdiff_t>(index));
    }

    int earOpen(u32 address)
    {
        const int fd = ::socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
        const sockaddr_in place = socketAddress(address, port);
        const ip_mreq membership{{address}, {owner.address}};
        if (fd >= 0 && hostOption(fd, SOL_SOCKET, SO_REUSEADDR, 1) && hostOption(fd, IPPROTO_IP, IP_PKTINFO, 1) &&
            hostOption(fd, IPPROTO_IP, IP_MULTICAST_ALL, 0) && hostOption(fd, SOL_SOCKET, SO_RCVBUF, LEAST_ROOM) &&
            ::bind(fd, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0 &&
            (address == BROADCAST || hostOption(fd, IPPROTO_IP, IP_ADD_MEMBERSHIP, membership))) {
            earAdd(fd, address);
            Watcher::get().arm(fd, ears.back().id, EPOLLIN);
            return 0;
        }
        const int refused = errno;
        if (fd >= 0)
            ::close(fd);
        return refused;
    }

    void hear(const Ear& ear)
    {
        static char buffer[LONGEST_READ];
        for (int count = 0; count < MOST_AT_ONCE; ++count) {
            sockaddr_in from{};
            iovec place{buffer, sizeof buffer};
            alignas(cmsghdr) char control[128];
            msghdr message{&from, sizeof from, &place, 1, control, sizeof control, 0};
            const auto size = ::recvmsg(ear.fd, &message, MSG_DONTWAIT);
            if (size < 0)
                return;
            const u32 sender = from.sin_addr.s_addr;
            const bool ownBroadcast = ear.address == BROADCAST && sender == owner.address;
            const bool foreignNetwork = ear.address != 0 && interface != interfaceIn(message);
            if (carries(sender) && !ownBroadcast && !foreignNetwork)
                arrive(from, {buffer, static_cast<std::size_t>(size)});
        }
    }

    // False when somebody calls and can't be let in, as when the process has no descriptor left.
    bool welcome(int fd)
    {
        sockaddr_in from{};
        socklen_t size = sizeof from;
        for (int caller;
             (caller = ::accept4(fd, reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC)) >= 0;
             size = sizeof from) {
            const auto end = std::make_shared<HostSocket>(owner, SOCK_STREAM);
            end->port = port;
            end->remote = from;
            end->earAdd(caller, 0);
            end->connected(0);
            end->rearm();
            arrive(end);
        }
        return errno == EAGAIN || errno == ECONNABORTED;
    }

    void connectEnds(int fd)
    {
        int refused = 0;
        socklen_t size = sizeof refused;
        ::getsockopt(fd, SOL_SOCKET, SO_ERROR, &refused, &size);
        over = refused != 0;
        connected(refused);
    }

    void readStream(int fd)
    {
        static char buffer[LONGEST_READ];
        const int room = std::min(queueRoom(), LONGEST_READ);
        if (room <= 0 || !carries(remote.sin_addr.s_addr) || over)
            return;
        const auto size = ::recv(fd, buffer, static_cast<std::size_t>(room), MSG_DONTWAIT);
        if (size > 0) {
            arrive({buffer, static_cast<std::size_t>(size)});
        } else if (size == 0 || errno != EAGAIN) {
            over = true;
            ended(size == 0 ? 0 : errno);
        }
    }

    // Asks for news of what can be used now: nothing is read that has no room in the queue.
    void rearm()
    {
        if (ears.empty())
            return;
        u32 events = 0;
        if (state == CONNECTING || blocked)
            events |= EPOLLOUT;
        if (state == CONNECTED && !over && queueRoom() > 0 && carries(remote.sin_addr.s_addr))
            events |= EPOLLIN;
        if (events && events != armed)
            Watcher::get().arm(ears[0].fd, ears[0].id, events);
        armed = events;
    }

    std::vector<Ear> ears;  // the first one is the main one
    int interface = 0;
    u32 armed = 0;
    bool blocked = false;  // the machine takes no more at the moment
    bool over = false;     // nothing more to read
};

void Watcher::tell(const std::vector<epoll_event>& news)
{
    for (const epoll_event& each : news) {
        const u64 whose = each.data.u64;  // the machine's record isn't aligned
        if (whose == PAUSE)
            for (const auto& [fd, id] : std::exchange(resting, {}))
                if (owners.contains(id))
                    arm(fd, id, EPOLLIN);
        if (const auto owner = owners.find(whose); owner != owners.end())
            owner->second->news(whose, each.events);
    }
}

}  // namespace

std::shared_ptr<Socket> hostSocket(Board& owner, int type) { return std::make_shared<HostSocket>(owner, type); }

int hostAddressCheck(u32 address, int port)
{
    const int fd = ::socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    if (fd < 0)
        return errno;
    const sockaddr_in place = socketAddress(address, port);
    const int refused = ::bind(fd, reinterpret_cast<const sockaddr*>(&place), sizeof place) == 0 ? 0 : errno;
    ::close(fd);
    return refused;
}

}  // namespace net
