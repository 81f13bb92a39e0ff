// What is sent becomes interrupt code that runs some ticks later and lays it into the queues of whoever is meant.
// Chance is drawn in the order of sending, and the kernel's simulated clock makes that order the same in every run: so
// one seed gives one run.
#include "platform/net/memory_lan.h"

#include "platform/kernel/host.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <random>

namespace net {
namespace {

constexpr int SWAP_TICKS = 10;               // a swapped datagram is that late: those sent meanwhile arrive before it
constexpr std::size_t MOST_IN_TICK = 32768;  // bytes on the way from one board to another, some 50 Mbit/s
constexpr int FIRST_FREE_PORT = 49152;
constexpr int LAST_PORT = 65535;

bool simulated = false;
LanRules rules;
std::mt19937 chance;
int nextPort = FIRST_FREE_PORT;

// From one board to another: the tick of the last arrival, and the bytes that arrive in it.
struct Way {
    s64 last = 0;
    std::size_t bytes = 0;
};
std::map<std::pair<int, int>, Way> ways;

void after(int ticks, std::function<void()> what)
{
    if (ticks == 0)
        what();
    else
        kernel::interrupt(std::move(what), ticks);
}

bool happens(int of1000) { return static_cast<int>(chance() % 1000) < of1000; }

int delayTicks()
{
    const int spread = std::max(rules.mostDelayTicks - rules.leastDelayTicks, 0);
    return rules.leastDelayTicks + static_cast<int>(chance() % static_cast<unsigned>(spread + 1));
}

bool unreachable(u32 address)
{
    return std::ranges::any_of(rules.unreachable, [&](const std::string& network) {
        const std::size_t slash = network.find('/');
        const int bits = slash == std::string::npos ? 32 : std::atoi(network.c_str() + slash + 1);
        const u32 mask = bits <= 0 ? 0 : ~u32{0} << (32 - std::min(bits, 32));
        const u32 base = ntohl(inet_addr(network.substr(0, slash).c_str()));
        return ((ntohl(address) ^ base) & mask) == 0;
    });
}

// Ticks until arrival, never before what was sent earlier on the same way. A burst takes several ticks, in which the
// receiver reads what is there.
int inOrder(int from, int to, int delay, std::size_t size)
{
    Way& way = ways[{from, to}];
    s64 arrival = std::max(ticksUp() + delay, way.last);
    if (arrival == way.last && way.bytes + size > MOST_IN_TICK)
        ++arrival;
    if (arrival != way.last)
        way = {arrival, 0};
    way.bytes += size;
    return static_cast<int>(arrival - ticksUp());
}

void carry(const Board& by, const Board& to, const sockaddr_in& target, const sockaddr_in& from, std::string_view bytes)
{
    const auto suffers = [&to](int of1000) { return to.number != rules.sparedBoard && happens(of1000); };
    if (suffers(rules.lostOf1000) || (rules.loses && rules.loses(from, target)))
        return;
    for (int copies = suffers(rules.doubledOf1000) ? 2 : 1; copies > 0; --copies) {
        const int delay = delayTicks();
        const bool isLate = suffers(rules.swappedOf1000);
        const int ticks = isLate ? delay + SWAP_TICKS : inOrder(by.number, to.number, delay, bytes.size());
        after(ticks, [&to, target, from, kept = std::string(bytes)] {
            if (to.plugged)
                deliver(to, target, from, kept);
        });
    }
}

class MemorySocket final : public Socket {
public:
    using Socket::Socket;
    ~MemorySocket() override { shutdown(); }

    // Makes both ends of one stream.
    static void join(const std::shared_ptr<MemorySocket>& one, const std::shared_ptr<MemorySocket>& two, int delay)
    {
        one->peer = two;
        two->peer = one;
        one->wayTicks = two->wayTicks = delay;
    }

protected:
    int attach(int wantedPort) override
    {
        port = wantedPort ? wantedPort : freePort();
        return port ? 0 : EADDRNOTAVAIL;
    }

    void detach() override
    {
        if (const auto other = peer.lock())
            after(wayTicks, [weak = peer] {
                if (const auto end = weak.lock())
                    end->ended(0);
            });
    }

    int transmit(std::string_view bytes, const sockaddr_in& to) override
    {
        const u32 address = to.sin_addr.s_addr;
        if (unreachable(address))
            return ENETUNREACH;
        const sockaddr_in from = socketAddress(owner.address, port);
        for (const auto& [number, board] : boards()) {
            const bool own = &board == &owner;
            if (address == BROADCAST ? own : !multicast(address) && address != board.address)
                continue;
            if (own)
                deliver(board, to, from, bytes);
            else
                carry(owner, board, to, from, bytes);
        }
        return 0;
    }

    int reach() override
    {
        const u32 address = remote.sin_addr.s_addr;
        if (unreachable(address))
            return ENETUNREACH;
        if (!port)
            attach(0);
        const int delay = address == owner.address ? 0 : rules.mostDelayTicks;
        after(delay, [caller = weak_from_this(), delay] {
            if (const auto alive = std::static_pointer_cast<MemorySocket>(caller.lock()))
                alive->knock(delay);
        });
        return 0;
    }

    int pass(std::string_view bytes) override
    {
        const auto other = peer.lock();
        if (!other || other->state == SHUT)
            return result(EPIPE);
        const auto count = std::min(bytes.size(), static_cast<std::size_t>(std::max(other->queueRoom() - underway, 0)));
        if (count == 0)
            return 0;
        underway += static_cast<int>(count);
        after(wayTicks, [from = weak_from_this(), weak = peer, kept = std::string(bytes.substr(0, count))] {
            if (const auto sender = std::static_pointer_cast<MemorySocket>(from.lock()))
                sender->underway -= static_cast<int>(kept.size());
            if (const auto end = weak.lock())
                end->arrive(kept);
        });
        return static_cast<int>(count);
    }

    bool room() const override
    {
        const auto other = peer.lock();
        return !other || other->state == SHUT || other->queueRoom() > underway;
    }

    void drained() override
    {
        if (const auto other = peer.lock())
            other->lookAgain();
    }

private:
    int freePort() const
    {
        for (int tries = FIRST_FREE_PORT; tries <= LAST_PORT; ++tries) {
            const int candidate = nextPort;
            nextPort = nextPort == LAST_PORT ? FIRST_FREE_PORT : nextPort + 1;
            if (sockets([&](const Socket& other) { return &other.owner == &owner && other.port == candidate; }).empty())
                return candidate;
        }
        return 0;
    }

    // Arrives at the board that is called. Without such a board the caller hears nothing and gives up in time.
    void knock(int delay)
    {
        const auto& all = boards();
        const auto called = std::ranges::find_if(
            all, [&](const auto& entry) { return entry.second.address == remote.sin_addr.s_addr; });
        if (called == all.end() || !called->second.plugged)
            return;
        const auto listeners = sockets([&](const Socket& other) {
            return &other.owner == &called->second && other.listening() && other.port == ntohs(remote.sin_port);
        });
        if (!listeners.empty()) {
            const auto self = std::static_pointer_cast<MemorySocket>(shared_from_this());
            const auto end = std::make_shared<MemorySocket>(listeners[0]->owner, SOCK_STREAM);
            end->port = listeners[0]->port;
            end->remote = socketAddress(owner.address, port);
            join(self, end, delay);
            end->connected(0);
            listeners[0]->arrive(end);
        }
        after(delay, [weak = weak_from_this(), refused = listeners.empty() ? ECONNREFUSED : 0] {
            if (const auto alive = weak.lock())
                alive->connected(refused);
        });
    }

    std::weak_ptr<MemorySocket> peer;
    int wayTicks = 0;
    int underway = 0;
};

}  // namespace

void lanSimulate(const LanRules& wanted)
{
    simulated = true;
    rules = wanted;
    chance.seed(rules.seed);
    nextPort = FIRST_FREE_PORT;
    ways.clear();
}

bool lanInMemory() { return simulated; }

std::shared_ptr<Socket> memorySocket(Board& owner, int type) { return std::make_shared<MemorySocket>(owner, type); }

int memoryAddressCheck(const Board& own, u32 address)
{
    for (const auto& [number, other] : boards())
        if (&other != &own && other.address == address)
            logMsg("board %d is using my IP address %s\n", number, dotted(address).c_str());
    return 0;
}

std::pair<std::shared_ptr<Socket>, std::shared_ptr<Socket>> pipe()
{
    const auto one = std::make_shared<MemorySocket>(board(), SOCK_STREAM);
    const auto two = std::make_shared<MemorySocket>(board(), SOCK_STREAM);
    one->remote = two->remote = socketAddress(one->owner.address, 0);
    MemorySocket::join(one, two, 0);
    one->connected(0);
    two->connected(0);
    return {one, two};
}

}  // namespace net
