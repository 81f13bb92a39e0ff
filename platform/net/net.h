// Addresses, hosts and sockets of the board. The calls are those of the C library and behave like them, with three
// differences: a socket belongs to the board of the task that opens it, waiting lets other tasks run, and nobody can
// tell whether real sockets or the LAN in memory lie beneath. Addresses are in network byte order; a failure answers -1
// with the C library's errno, a success leaves errno alone.
//
// Sockets share the table of descriptors with files: io::close, io::ioctl with FIONREAD and, on streams, io::read and
// io::write work on them.
#pragma once

#include "platform/kernel/numbers.h"

#include <cstddef>
#include <netinet/in.h>
#include <string>
#include <sys/select.h>
#include <sys/socket.h>
#include <sys/time.h>

namespace net {

// Datagrams are SOCK_DGRAM; SOCK_STREAM serves file transfer.
int socket(int family, int type, int protocol);

// -1 (EADDRINUSE) when the port is taken on this board. An unbound socket gets a port when it first sends.
int bind(int fd, const sockaddr* address, socklen_t size);

// SO_BROADCAST, SO_SNDBUF, SO_RCVBUF; SO_RCVTIMEO in whole seconds, for reading and writing a stream; IP_MULTICAST_TTL,
// IP_ADD_MEMBERSHIP, IP_DROP_MEMBERSHIP.
int setsockopt(int fd, int level, int option, const void* value, socklen_t size);

// The board that sends a broadcast does not hear it, but it hears its own multicasts when it is a member. 127.0.0.1 is
// the board itself, whatever its address and its cable.
int sendto(int fd, const void* data, std::size_t size, int flags, const sockaddr* to, socklen_t toSize);

// One datagram; what is longer than `size` is cut. Waits without limit, or not at all with MSG_DONTWAIT. An empty
// datagram answers 0, and FIONREAD says 0 for it too: receive whenever select() marks the socket.
int recvfrom(int fd, void* to, std::size_t size, int flags, sockaddr* from, socklen_t* fromSize);

// Also takes ports. A time is rounded down to ticks, but lasts at least one unless it is zero; null waits for ever.
int select(int highestPlusOne, fd_set* readable, fd_set* writable, fd_set* exceptional, timeval* wait);

int getsockname(int fd, sockaddr* address, socklen_t* size);

// With 2 the port is free again, for datagram sockets too, and whoever waits on the socket gets -1. The descriptor
// stays until io::close.
int shutdown(int fd, int how);

// Streams.
int connect(int fd, const sockaddr* address, socklen_t size);
int listen(int fd, int waiting);
int accept(int fd, sockaddr* from, socklen_t* fromSize);

// Four decimal numbers from 0 to 255 with points between them; 0xFFFFFFFF for any other text, which callers take for
// "no address".
u32 inet_addr(const char* text);

// 1 when the text is an address, 0 when it is not.
int inet_aton(const char* text, in_addr* address);

std::string dotted(u32 address);  // "10.0.0.7"
sockaddr_in socketAddress(u32 address, int port);

// The board's own name in its host table.
const char* ownName();

// The address of a host of the board's table or of a dotted text; 0xFFFFFFFF when there is none.
u32 hostAddress(const char* nameOrAddress);

}  // namespace net

// Dotted text without leading zeros into `text`, which holds 18 characters.
void inet_ntoa_b(in_addr address, char* text);

// The network part of a dotted address, by the class of the address: "10.0.0.0" for "10.1.2.3".
void inet_netof_string(const char* host, char* network);

// The board's own address as dotted text, whatever the interface is called.
int ifAddrGet(const char* interfaceName, char* text);

// The board's own host table, which the file transfers look names up in. Adding a name again changes its address.
int hostAdd(const char* name, const char* address);
int hostDelete(const char* name, const char* address);

// Routes and the address cache are the machine's: these change nothing.
int routeNetAdd(const char* destination, const char* gateway);
void arpFlush();
