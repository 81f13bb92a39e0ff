// A socket as its board sees it: what has arrived, and who waits for it. What lies beneath is a socket of the machine
// (host_lan.cpp) or the LAN in memory (memory_lan.cpp); both derive from it, and blocking, select(), time-outs and the
// end of a waiting task are the same code for both.
//
// Everything here belongs to whoever holds the processor: a task or a handler at interrupt level. Functions answer 0 or
// an errno.
#pragma once

#include "platform/io/device.h"
#include "platform/net/boards.h"

#include <deque>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace net {

struct Datagram {
    sockaddr_in from{};
    std::string bytes;
};

class Socket : public io::File, public std::enable_shared_from_this<Socket> {
public:
    Socket(Board& owner, int type);
    ~Socket() override;

    int bind(int wantedPort);
    int optionSet(int level, int option, const void* value, socklen_t size);
    int send(std::string_view bytes, const sockaddr_in& to);
    int receive(Datagram& datagram, int flags);
    int connect(const sockaddr_in& to);
    int listen();
    int accept(std::shared_ptr<Socket>& caller);
    void shutdown();

    int read(void* to, int count) override;
    int write(const void* from, int count) override;
    int ioctl(int request, io::Argument argument) override;
    int close() override;
    bool readable() const override;
    bool writable() const override;

    // What the LAN brings: a datagram, bytes of a stream, a caller at a listening socket, the connection standing or
    // refused, and its end (0) or breakdown.
    void arrive(const sockaddr_in& from, std::string_view bytes);
    void arrive(std::string_view bytes);
    void arrive(std::shared_ptr<Socket> caller);
    void connected(int refused);
    void ended(int broken);

    // The LAN takes more, or nothing any longer: writable() may answer something else.
    void lookAgain() { changed(); }
    // The board has another address, or its cable is plugged again.
    int move();
    void resume();

    bool carries(u32 address) const { return owner.plugged || address == owner.address; }
    bool listening() const { return state == LISTENING; }

    Board& owner;
    const int type;
    int port = 0;          // 0 while it has none
    sockaddr_in remote{};  // of a stream
    // How long a read or write of a stream waits for the other end. A server waits for no client for ever.
    int patienceTicks = WAIT_FOREVER;
    std::set<u32> groups;

protected:
    enum State { OPEN, LISTENING, CONNECTING, CONNECTED, SHUT };

    // Takes a port, any when it is 0, and leaves it.
    virtual int attach(int wantedPort) = 0;
    virtual void detach() = 0;
    virtual int transmit(std::string_view bytes, const sockaddr_in& to) = 0;
    virtual int optionsChanged() { return 0; }
    // Begins to connect to `remote`; connected() tells the end.
    virtual int reach() = 0;
    virtual int startListening() { return 0; }
    // How many bytes of the stream it takes, 0 when there is no room; -1 with errno when the connection is broken.
    virtual int pass(std::string_view bytes) = 0;
    virtual bool room() const = 0;
    // The reader has taken something out of the queue.
    virtual void drained() {}

    int queueRoom() const { return receiveSize - waitingBytes; }

    State state = OPEN;
    int sendSize = 65536;
    int receiveSize = 65536;
    int groupHops = 1;
    bool explicitPort = false;  // the owner has named it, so broadcasts are for this socket too

private:
    bool broadcasts = false;
    std::deque<Datagram> datagrams;
    std::deque<std::shared_ptr<Socket>> callers;
    std::string stream;
    std::size_t streamTaken = 0;
    int waitingBytes = 0;
    bool streamEnded = false;
    int failure = 0;
};

// All sockets that are wanted, in the order they were opened. The list keeps them alive: what one of them is told may
// wake a task that closes another.
std::vector<std::shared_ptr<Socket>> sockets(const std::function<bool(const Socket&)>& wanted);

// Hands a datagram to the board's sockets that are meant: those with the port, and for a group its members.
// False: there are none.
bool deliver(const Board& to, const sockaddr_in& target, const sockaddr_in& from, std::string_view bytes);

int socketsMove(Board& board);
void socketsResume();

std::shared_ptr<Socket> hostSocket(Board& owner, int type);
// 0 when the machine has the address, and the process may have that port.
int hostAddressCheck(u32 address, int port = 0);

// A socket of the caller's board without a descriptor: it ends with its last owner.
std::shared_ptr<Socket> socketMake(int type);

// The socket behind a descriptor, or null with errno.
std::shared_ptr<Socket> socketOf(int fd);

}  // namespace net
