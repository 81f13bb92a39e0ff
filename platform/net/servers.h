// The servers of a board, and what they have in common.
#pragma once

#include "platform/net/socket.h"

#include <string>

namespace net {

// Takes the port of a service; prints one line when that is refused, and the server stays off.
bool serverBind(Socket& socket, const char* service);

// For a process whose partners are processes on this machine, and do the same: where the usual port of a service needs
// a right that they lack, its servers and clients take the one that is 10000 higher.
void servicePortsForMachine();

void tftpServerStart();
void ftpServerStart(const std::string& user, const std::string& password);

}  // namespace net
