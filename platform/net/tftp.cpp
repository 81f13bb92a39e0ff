#include "platform/net/tftp.h"

#include "platform/kernel/job.h"
#include "platform/kernel/kernel.h"

#include <algorithm>
#include <cerrno>

namespace net::tftp {
namespace {

constexpr int REPEATS_A_SECOND = 2;
constexpr int RARE_REPEAT_SECONDS = 6;  // many clients repeat after five seconds

int word(std::string_view bytes, std::size_t at)
{
    return bytes.size() < at + 2
               ? -1
               : static_cast<unsigned char>(bytes[at]) << 8 | static_cast<unsigned char>(bytes[at + 1]);
}

void refuseStranger(Socket& socket, const Datagram& datagram)
{
    if (word(datagram.bytes, 0) != FAULT)
        socket.send(packet(FAULT, UNKNOWN_TRANSFER, std::string_view("unknown transfer\0", 17)), datagram.from);
}

int errorOf(int fault)
{
    switch (fault) {
    case NOT_FOUND:
        return ENOENT;
    case DENIED:
        return EACCES;
    case DISK_FULL:
        return ENOSPC;
    case EXISTS:
        return EEXIST;
    default:
        return EIO;
    }
}

}  // namespace

std::string packet(Kind kind, int number, std::string_view rest)
{
    std::string made{0, static_cast<char>(kind), static_cast<char>(number >> 8), static_cast<char>(number)};
    return made.append(rest);
}

std::string request(Kind kind, std::string_view file, bool ascii)
{
    std::string made{0, static_cast<char>(kind)};
    made.append(file).push_back(0);
    return made.append(ascii ? "netascii" : "octet").append(1, 0);
}

bool writeAll(int fd, std::string_view bytes)
{
    constexpr std::size_t MOST_AT_ONCE = 64 * 1024;
    while (!bytes.empty()) {
        const int written = io::write(fd, bytes.data(), static_cast<int>(std::min(bytes.size(), MOST_AT_ONCE)));
        if (written <= 0)
            return false;
        bytes.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

std::string Text::toWire(std::string_view piece)
{
    if (!ascii)
        return std::string(piece);
    std::string made;
    if (piece.empty() && std::exchange(afterReturn, false))
        made.push_back(0);
    for (const char each : piece) {
        if (afterReturn && each != '\n')
            made.push_back(0);
        if (!afterReturn && each == '\n')
            made.push_back('\r');
        made.push_back(each);
        afterReturn = each == '\r';
    }
    return made;
}

std::string Text::fromWire(std::string_view piece)
{
    if (!ascii)
        return std::string(piece);
    std::string made;
    if (piece.empty() && afterReturn)
        made.push_back('\r');
    for (const char each : piece) {
        if (afterReturn && each != '\n')
            made.push_back('\r');
        if (each != '\r' && !(afterReturn && each == 0))
            made.push_back(each);
        afterReturn = each == '\r';
    }
    return made;
}

Transfer::Transfer(const sockaddr_in& to, Port isFinal, bool ascii)
    : isServer(isFinal == FINAL), socket(socketMake(SOCK_DGRAM)), other(to), port(isFinal), text(ascii)
{
}

bool Transfer::fail(int code, std::string_view why)
{
    error = code;
    reason = why;
    return false;
}

void Transfer::transmit() { socket->send(last, other); }

void Transfer::requestedAgain()
{
    if (!isAnswered && !last.empty())
        transmit();
}

void Transfer::refuse(Fault fault, std::string_view why)
{
    last = packet(FAULT, fault, why).append(1, 0);
    transmit();
    fail(errorOf(fault), why);
}

bool Transfer::ask(std::string sent, Kind wanted, int wantedNumber)
{
    last = std::move(sent);
    // Of the clients that send a file, many repeat what got lost, but begin to wait anew with whatever they hear. Others
    // repeat it only when they are asked, so the server does that last.
    const bool isLast = isServer && wanted == DATA;
    // A request is never repeated: a server may take it for another one. Then it refuses it, since the file is open, or it
    // empties the file that it has just been sent.
    const bool isRequest = port == STILL_OPEN;
    const int second = sysClkRateGet(), patienceTicks = patienceSeconds * second;
    const int repeatTicks = isRequest ? patienceTicks
                            : isLast  ? RARE_REPEAT_SECONDS * second
                                      : second / REPEATS_A_SECOND;
    for (int rest = patienceTicks; rest > 0; rest -= repeatTicks) {
        if (int refused = socket->send(last, other))
            return fail(refused, "the network does not take it");
        const int waitTicks = std::min(rest, repeatTicks);
        const s64 begin = ticksUp();
        for (int left; (left = waitTicks - static_cast<int>(ticksSince(begin))) > 0 && socket->waitReadable(left);) {
            Datagram datagram;
            if (socket->receive(datagram, MSG_DONTWAIT) == 0 && take(datagram, wanted, wantedNumber))
                return true;
            if (error)
                return false;
        }
    }
    if (!isServer)
        refuseLate();
    return fail(ETIMEDOUT, "no answer");
}

// A server that does one thing after the other comes to a request also when nobody waits for it any more. Unless it is
// told so, it asks for answers until it gives up, and keeps all others waiting.
void Transfer::refuseLate() const
{
    constexpr int PRIORITY = 150, STACK = 20000, LATE_SECONDS = 60;
    taskSpawnJob("tTftpLate", PRIORITY, STACK, [given = socket] {
        for (Datagram late; given->waitReadable(LATE_SECONDS * sysClkRateGet());)
            if (given->receive(late, MSG_DONTWAIT) == 0)
                refuseStranger(*given, late);
    });
}

// Is it the packet that is waited for?
bool Transfer::take(Datagram& datagram, Kind wanted, int wantedNumber)
{
    if (datagram.from.sin_addr.s_addr != other.sin_addr.s_addr)
        return false;
    const int kind = word(datagram.bytes, 0);
    const int its = word(datagram.bytes, 2);
    if (port == FINAL && datagram.from.sin_port != other.sin_port) {
        refuseStranger(*socket, datagram);
        return false;
    }
    if (kind == FAULT) {
        const std::string why = datagram.bytes.size() > 4 ? datagram.bytes.substr(4) : "refused";
        return fail(errorOf(its), why.c_str());
    }
    if (kind == wanted && its == (wantedNumber & 0xFFFF)) {
        other.sin_port = datagram.from.sin_port;
        port = FINAL;
        isAnswered = true;
        answer = std::move(datagram.bytes).substr(4);
        return true;
    }
    // The last block again: its acknowledgement was lost. A repeated acknowledgement is left alone, or every doubled
    // datagram would double all that follow.
    if (kind == DATA && wanted == DATA && its == ((wantedNumber - 1) & 0xFFFF))
        transmit();
    return false;
}

bool Transfer::receive(std::string first, const std::function<bool(std::string_view)>& takePiece)
{
    for (number = 1; ask(number == 1 ? first : packet(ACKNOWLEDGE, number - 1), DATA, number); ++number) {
        const bool ended = answer.size() < BLOCK;
        if (!takePiece(text.fromWire(answer) + (ended ? text.fromWire({}) : std::string()))) {
            refuse(DISK_FULL, "the file is not taken");
            return false;
        }
        if (ended)
            return true;
    }
    return false;
}

bool Transfer::receiveWhole(std::string first, std::string& file)
{
    constexpr std::size_t LARGEST_FILE = 64 << 20;
    return receive(std::move(first), [&](std::string_view piece) {
        file += piece;
        return file.size() <= LARGEST_FILE;
    });
}

void Transfer::acknowledgeLast()
{
    last = packet(ACKNOWLEDGE, number);
    transmit();
}

void Transfer::linger()
{
    while (socket->waitReadable(RARE_REPEAT_SECONDS * sysClkRateGet())) {
        Datagram datagram;
        if (socket->receive(datagram, MSG_DONTWAIT) == 0)
            take(datagram, DATA, number + 1);
    }
}

bool Transfer::send(const std::function<bool(std::string&)>& next)
{
    std::string waiting;
    bool ended = false;
    for (number = 1;; ++number) {
        for (std::string piece; !ended && waiting.size() < BLOCK; waiting += text.toWire(piece)) {
            if (!next(piece)) {
                refuse(UNDEFINED, "given up");
                return false;
            }
            ended = piece.empty();
        }
        const std::size_t size = std::min(waiting.size(), BLOCK);
        if (!ask(packet(DATA, number, std::string_view(waiting).substr(0, size)), ACKNOWLEDGE, number))
            return false;
        waiting.erase(0, size);
        if (size < BLOCK)
            return true;
    }
}

}  // namespace net::tftp
