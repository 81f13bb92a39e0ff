// The boards of a LAN, as platform/net itself sees them. All of it belongs to whoever holds the processor.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <netinet/in.h>

namespace net {

struct Board {
    int number = 0;
    std::uint32_t address = 0;  // network byte order, like every address here
    bool plugged = true;
    std::map<std::string, std::uint32_t> hosts;
};

inline const std::uint32_t LOOPBACK = htonl(INADDR_LOOPBACK);
inline constexpr std::uint32_t BROADCAST = INADDR_BROADCAST;

// The board of the calling task, and the one with a number. They stay where they are to the end of the process.
Board& board();
Board& board(int number);
const std::map<int, Board>& boards();

std::string textOf(std::uint32_t address);
sockaddr_in socketAddress(std::uint32_t address, int port);

inline bool multicast(std::uint32_t address) { return IN_MULTICAST(ntohl(address)); }

// Sets errno unless the code is 0: the result of a call.
int result(int code);

}  // namespace net
