// A name for a socket between the programs of this machine. It is no file: the machine forgets it with the last process
// that has the socket, however that ends.
#pragma once

#include <cstddef>
#include <cstring>
#include <string_view>
#include <sys/socket.h>
#include <sys/un.h>

namespace board {

class SocketName {
public:
    // What is to be found, and the network address that it belongs to.
    SocketName(std::string_view what, std::string_view networkAddress)
    {
        place.sun_family = AF_UNIX;
        append({"\0panel-", 7});
        append(what);
        append("-");
        append(networkAddress);
    }

    const sockaddr* address() const { return reinterpret_cast<const sockaddr*>(&place); }
    socklen_t size() const { return static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + length); }

private:
    void append(std::string_view text) { length += text.copy(place.sun_path + length, sizeof place.sun_path - length); }

    sockaddr_un place{};
    std::size_t length = 0;
};

}  // namespace board
