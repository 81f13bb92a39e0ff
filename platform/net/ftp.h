// What both ends of an FTP control connection need.
#pragma once

#include "platform/net/socket.h"

#include <string>

namespace net::ftp {

// The next line without its end. False when the connection ends, stays silent for longer, or sends no sensible line.
bool lineRead(Socket& control, std::string& line, int seconds);

// An address and port as six numbers with commas: "127,0,0,2,200,13". Reads the first such group in a text.
std::string placeText(const sockaddr_in& place);
bool placeRead(const std::string& text, sockaddr_in& place);

}  // namespace net::ftp
