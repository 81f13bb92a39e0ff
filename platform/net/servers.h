// The servers of a board, and what they have in common.
#pragma once

#include "platform/net/socket.h"

#include <string>

namespace net {

// Takes the port of a service; prints one line when that is refused, and the server stays off.
bool serverBind(Socket& socket, const char* service);

// For a service or client whose other end is a process on this machine, and does the same: where the usual port needs a
// right that the process lacks, both take the one that is 10000 higher.
void servicePortForMachine(const char* service);

void tftpServerStart();
void ftpServerStart(const std::string& password);

}  // namespace net
