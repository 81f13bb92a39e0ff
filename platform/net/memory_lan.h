// The LAN in memory: boards, datagrams and streams without any socket of the machine.
#pragma once

#include "platform/net/socket.h"

#include <utility>

namespace net {

bool lanInMemory();
std::shared_ptr<Socket> memorySocket(Board& owner, int type);
// Logs it when another board has the address; 0.
int memoryAddressCheck(const Board& own, u32 address);

// Two ends of a stream between tasks of one board, on either LAN.
std::pair<std::shared_ptr<Socket>, std::shared_ptr<Socket>> pipe();

}  // namespace net
