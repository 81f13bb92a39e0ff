// The boards of a LAN, as platform/net itself sees them. All of it belongs to whoever holds the processor.
#pragma once

#include "platform/net/net.h"

#include <map>
#include <string>

namespace net {

struct Board {
    int number = 0;
    u32 address = 0;  // network byte order, like every address here
    bool plugged = true;
    std::map<std::string, u32> hosts;
};

inline const u32 LOOPBACK = htonl(INADDR_LOOPBACK);
inline constexpr u32 BROADCAST = INADDR_BROADCAST;

// The board of the calling task, and the one with a number. They stay where they are to the end of the process.
Board& board();
Board& board(int number);
const std::map<int, Board>& boards();

inline bool multicast(u32 address) { return IN_MULTICAST(ntohl(address)); }

// Sets errno unless the code is 0: the result of a call.
int result(int code);

}  // namespace net
