// Remote procedure calls over datagrams, as NFS uses them: numbers of four bytes, texts with their length, everything
// padded to four.
#pragma once

#include "platform/kernel/numbers.h"

#include <optional>
#include <string>
#include <string_view>

namespace net::rpc {

enum Program : u32 { PORT_MAPPER = 100000, NFS = 100003, MOUNT = 100005 };

class Writer {
public:
    Writer& number(u32 value);
    Writer& text(std::string_view value);   // with its length
    Writer& fixed(std::string_view value);  // without

    std::string bytes;
};

// Reads what is there; beyond the end everything is 0 or empty, and `good` tells it.
class Reader {
public:
    explicit Reader(std::string_view of) : rest(of) {}

    u32 number();
    std::string_view text();
    std::string_view fixed(std::size_t size);

    bool good = true;

private:
    std::string_view rest;
};

// Calls a procedure and answers its results. Nothing, with errno, when it is refused or the server is silent for three
// seconds.
std::optional<std::string> call(u32 address, int port, Program program, int version, int procedure,
                                const Writer& arguments);

// What a server reads from a call and what it answers.
struct Call {
    explicit Call(std::string_view datagram);

    bool valid = false;
    u32 id = 0;
    u32 program = 0;
    u32 version = 0;
    u32 procedure = 0;
    Reader arguments{{}};
};

enum Acceptance : u32 { SUCCESS = 0, NO_PROGRAM = 1, NO_VERSION = 2, NO_PROCEDURE = 3, GARBAGE = 4 };
Writer reply(const Call& call, Acceptance acceptance);

}  // namespace net::rpc
