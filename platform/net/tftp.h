// The protocol of both ends of a TFTP transfer: blocks of 512 bytes, each answered before the next. Whoever waits for a
// packet repeats his own until it comes; a server that takes a file lets its client do so first.
#pragma once

#include "platform/net/socket.h"

#include <functional>
#include <string>
#include <string_view>

namespace net::tftp {

enum Kind { READ = 1, WRITE = 2, DATA = 3, ACKNOWLEDGE = 4, FAULT = 5 };
enum Fault { UNDEFINED = 0, NOT_FOUND = 1, DENIED = 2, DISK_FULL = 3, ILLEGAL = 4, UNKNOWN_TRANSFER = 5, EXISTS = 6 };

inline constexpr std::size_t BLOCK = 512;

std::string request(Kind kind, std::string_view file, bool ascii);
std::string packet(Kind kind, int number, std::string_view rest = {});

// Hands all of it to a file or an object; false when that takes no more.
bool writeAll(int fd, std::string_view bytes);

// Text on the wire has its lines ended by CR LF, and CR NUL for a CR. Works on a file in pieces.
class Text {
public:
    explicit Text(bool isAscii) : ascii(isAscii) {}
    // The last piece is empty.
    std::string toWire(std::string_view piece);
    std::string fromWire(std::string_view piece);

private:
    const bool ascii;
    bool afterReturn = false;
};

// One transfer, seen from either end. A function that answers false has left the reason.
class Transfer {
public:
    // A client does not know yet from which port the server will answer.
    enum Port { FINAL, STILL_OPEN };
    Transfer(const sockaddr_in& to, Port port, bool ascii);

    // Sends a packet and waits for the block, or for the acknowledgement, of that number.
    bool ask(std::string packet, Kind wanted, int number);

    // Sends `first`, a request or an acknowledgement, and takes the blocks of the file that follow. The last one is not
    // acknowledged yet.
    bool receive(std::string first, const std::function<bool(std::string_view)>& take);
    // The same for a file of up to 64 MB that nobody sees before it is whole.
    bool receiveWhole(std::string first, std::string& file);
    void acknowledgeLast();
    // Answers repeats of the last block, whose acknowledgement may have been lost.
    void linger();

    // Sends what `next` gives in pieces of a few kilobytes, up to an empty one; false from it gives the transfer up.
    bool send(const std::function<bool(std::string&)>& next);

    // The client has not heard the server's first packet.
    void requestedAgain();

    void refuse(Fault fault, std::string_view text);

    int patienceSeconds = 12;  // with the other end's silence: long enough for two of a client's rare repeats
    std::string reason;
    int error = 0;            // the errno that fits it
    bool isAnswered = false;  // the other end has taken part

private:
    bool take(Datagram& datagram, Kind wanted, int number);
    bool fail(int code, std::string_view text);
    void refuseLate() const;
    void transmit();

    const bool isServer;
    std::shared_ptr<Socket> socket;
    sockaddr_in other;
    Port port;
    Text text;
    std::string last;    // what was sent and may have to be repeated
    std::string answer;  // the bytes of the block that came
    int number = 0;
};

}  // namespace net::tftp
