// What the LAN is made of, for those who lay out a board: the program, stand-ins for peers, and tests.
//
// A LAN joins boards. The board of a task is the number of taskHostGet(): 0 the panel, others its peers in a test. Each
// has an address, a host table, sockets and servers of its own.
#pragma once

#include "platform/kernel/numbers.h"

#include <functional>
#include <netinet/in.h>
#include <string>
#include <vector>

namespace net {

// How the LAN in memory treats datagrams. The same seed gives the same fate to the same datagrams. Streams are delayed,
// never harmed; what a board sends to itself is neither.
struct LanRules {
    u32 seed = 1;
    int leastDelayTicks = 1;
    int mostDelayTicks = 1;  // datagrams between two boards still arrive in order, unless they are swapped
    int lostOf1000 = 0;
    int doubledOf1000 = 0;
    int swappedOf1000 = 0;  // how many are late, so that those sent meanwhile overtake them
    int sparedBoard = -1;   // what is sent there arrives, once and in order
    std::function<bool(const sockaddr_in& from, const sockaddr_in& to)> loses{};  // just these, beside the others
    std::vector<std::string> unreachable{};  // networks as "10.1.0.0/16": sending there fails with ENETUNREACH
};

// Boards talk over a LAN in memory from now on, and nothing of the machine's network is touched. To be called before
// the first socket; called again it changes the rules and draws from the new seed.
void lanSimulate(const LanRules& rules);

// The address of the caller's board, whose open sockets move along. On Linux sockets it must be one the machine has,
// such as any of 127.0.0.0/8; 127.0.0.1 means every board itself, so a board that is given it lives at 127.0.0.2.
int boardAddressSet(const char* address);

// Unplugged, nothing leaves or reaches the caller's board and nobody sees an error; 127.0.0.1 goes on.
void cableSet(bool plugged);

// Starts the TFTP server of the caller's board, and its FTP server when there is a password for it. A server that
// cannot have its port prints one line and stays off.
void serversStart(const char* ftpPassword, const char* ftpUser = "target");

// The ports of the services "tftpd", "ftpd", "portmapd" and "nfsd", and of the clients "tftp", "ftp", "portmap" and
// "nfs". On Linux a port below 1024 needs a right that the process may lack. The LAN in memory always uses the standard
// numbers. 0 for an unknown service.
void servicePortSet(const char* service, int port);
int servicePort(const char* service);

}  // namespace net
