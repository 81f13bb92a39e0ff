#include "platform/net/rpc.h"

#include "platform/kernel/kernel.h"
#include "platform/net/socket.h"

#include <cerrno>

namespace net::rpc {
namespace {

enum { CALL = 0, REPLY = 1, RPC_VERSION = 2, NO_AUTHENTICATION = 0, UNIX_AUTHENTICATION = 1 };

std::size_t padded(std::size_t size) { return (size + 3) & ~std::size_t{3}; }

std::string header(u32 id, Program program, int version, int procedure)
{
    const Writer superuser = Writer().number(0).text("panel").number(0).number(0).number(0);
    Writer made;
    made.number(id).number(CALL).number(RPC_VERSION);
    made.number(program).number(static_cast<u32>(version)).number(static_cast<u32>(procedure));
    made.number(UNIX_AUTHENTICATION).text(superuser.bytes);
    made.number(NO_AUTHENTICATION).number(0);
    return made.bytes;
}

// The results that follow a reply's header; an errno when the call was refused.
int results(std::string& datagram)
{
    Reader reader(datagram);
    reader.number();  // the id
    reader.number();  // a reply
    const u32 denied = reader.number();
    reader.number();
    const std::string_view verifier = reader.text();
    const u32 acceptance = reader.number();
    if (!reader.good || denied || acceptance)
        return denied ? EACCES : EPROTONOSUPPORT;
    datagram.erase(0, 24 + padded(verifier.size()));
    return 0;
}

}  // namespace

Writer& Writer::number(u32 value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        bytes.push_back(static_cast<char>(value >> shift));
    return *this;
}

Writer& Writer::fixed(std::string_view value)
{
    bytes.append(value).append(padded(value.size()) - value.size(), 0);
    return *this;
}

Writer& Writer::text(std::string_view value) { return number(static_cast<u32>(value.size())).fixed(value); }

u32 Reader::number()
{
    u32 value = 0;
    for (const char each : fixed(4))
        value = value << 8 | static_cast<unsigned char>(each);
    return value;
}

std::string_view Reader::text() { return fixed(number()); }

std::string_view Reader::fixed(std::size_t size)
{
    if (!good || padded(size) < size || padded(size) > rest.size()) {
        good = false;
        return {};
    }
    const std::string_view value = rest.substr(0, size);
    rest.remove_prefix(padded(size));
    return value;
}

std::optional<std::string> call(u32 address, int port, Program program, int version, int procedure,
                                const Writer& arguments)
{
    // Begins with the date, so that a server does not take a call for one from before a restart.
    static u32 lastId = static_cast<u32>(io::time());
    const u32 id = ++lastId;
    const std::string sent = header(id, program, version, procedure) + arguments.bytes;
    const sockaddr_in server = socketAddress(address, port);
    const auto socket = socketMake(SOCK_DGRAM);
    int code = ETIMEDOUT;
    // A slow server carries out each repeated call, too, before the next one. So a call is repeated quickly only when two
    // seconds have brought no answer.
    for (const int partOfSecond : {1, 1, 4, 4, 4, 4}) {
        const int repeatTicks = sysClkRateGet() / partOfSecond;
        if ((code = socket->send(sent, server)))
            break;
        code = ETIMEDOUT;
        const s64 begin = ticksUp();
        for (int left; (left = repeatTicks - static_cast<int>(ticksSince(begin))) > 0 && socket->waitReadable(left);) {
            Datagram datagram;
            if (socket->receive(datagram, MSG_DONTWAIT) != 0 || datagram.from.sin_addr.s_addr != address ||
                Reader(datagram.bytes).number() != id)
                continue;
            if ((code = results(datagram.bytes)) == 0)
                return std::move(datagram.bytes);
            errno = code;
            return {};
        }
    }
    errno = code;
    return {};
}

Call::Call(std::string_view datagram) : arguments(datagram)
{
    id = arguments.number();
    const u32 kind = arguments.number();
    const u32 rpcVersion = arguments.number();
    program = arguments.number();
    version = arguments.number();
    procedure = arguments.number();
    for (int part = 0; part < 2; ++part) {  // credentials and verifier
        arguments.number();
        arguments.text();
    }
    valid = arguments.good && kind == CALL && rpcVersion == RPC_VERSION;
}

Writer reply(const Call& call, Acceptance acceptance)
{
    return Writer().number(call.id).number(REPLY).number(0).number(NO_AUTHENTICATION).number(0).number(acceptance);
}

}  // namespace net::rpc
