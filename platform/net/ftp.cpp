#include "platform/net/ftp.h"

#include "platform/kernel/kernel.h"
#include "platform/kernel/printed.h"
#include "platform/net/lan.h"
#include "platform/net/net.h"
#include "platform/net/transfer.h"

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstdio>

namespace net::ftp {
namespace {

constexpr std::size_t LONGEST_LINE = 2048;
constexpr int REPLY_SECONDS = 30;

struct Reply {
    int digit = -1;
    std::string text;
};

// A reply may have several lines: "230-welcome" up to "230 logged in". Those between may be empty, or begin with
// another number.
Reply replyRead(Socket& control)
{
    std::string line;
    if (!lineRead(control, line, REPLY_SECONDS))
        return {};
    const std::string code = line.substr(0, 3), goesOn = code + '-';
    const bool hasMore = line.starts_with(goesOn);
    while (hasMore && (!line.starts_with(code) || line.starts_with(goesOn)))
        if (!lineRead(control, line, REPLY_SECONDS))
            return {};
    return {code.size() == 3 && code[0] >= '1' && code[0] <= '5' ? code[0] - '0' : -1, line};
}

Reply command(int control, std::string line)
{
    const auto socket = socketOf(control);
    if (!socket)
        return {};
    if (line.find_first_of(std::string_view("\r\n\0", 3)) != std::string::npos)
        return {5, {}};
    line += "\r\n";
    const int size = static_cast<int>(line.size());
    return socket->write(line.data(), size) == size ? replyRead(*socket) : Reply{};
}

}  // namespace

bool lineRead(Socket& control, std::string& line, int seconds)
{
    line.clear();
    for (char next; line.size() < LONGEST_LINE; line += next) {
        if (!control.waitReadable(seconds * sysClkRateGet()) || control.read(&next, 1) != 1)
            return false;
        if (next != '\n')
            continue;
        if (line.ends_with('\r'))
            line.pop_back();
        return true;
    }
    return false;
}

std::string placeText(const sockaddr_in& place)
{
    std::string text = dotted(place.sin_addr.s_addr);
    std::ranges::replace(text, '.', ',');
    const int port = ntohs(place.sin_port);
    return text + "," + std::to_string(port >> 8) + "," + std::to_string(port & 255);
}

bool placeRead(const std::string& text, sockaddr_in& place)
{
    for (std::size_t at = 0; at < text.size(); ++at) {
        unsigned part[6];
        if (std::sscanf(text.c_str() + at, "%3u,%3u,%3u,%3u,%3u,%3u", &part[0], &part[1], &part[2], &part[3], &part[4],
                        &part[5]) != 6)
            continue;
        if (std::ranges::any_of(part, [](unsigned each) { return each > 255; }))
            return false;
        place = socketAddress(htonl(part[0] << 24 | part[1] << 16 | part[2] << 8 | part[3]),
                              static_cast<int>(part[4] << 8 | part[5]));
        return true;
    }
    return false;
}

}  // namespace net::ftp

using net::ftp::Reply;

int ftpHookup(const char* host)
{
    const u32 address = net::hostAddress(host);
    if (address == 0xFFFFFFFF)
        return net::result(EHOSTUNREACH);
    const auto socket = net::socketMake(SOCK_STREAM);
    if (int refused = socket->connect(net::socketAddress(address, net::servicePort("ftp"))))
        return net::result(refused);
    int digit;
    while ((digit = net::ftp::replyRead(*socket).digit) == 1)
        ;
    return digit == 2 ? io::descriptorAdd(socket) : net::result(ECONNREFUSED);
}

int ftpLogin(int control, const char* user, const char* password, const char* account)
{
    const std::pair<const char*, const char*> steps[] = {{"USER ", user}, {"PASS ", password}, {"ACCT ", account}};
    for (const auto& [command, value] : steps) {
        const int digit = net::ftp::command(control, command + std::string(value ? value : "")).digit;
        if (digit == 2)
            return 0;
        if (digit != 3)
            break;
    }
    return net::result(EACCES);
}

int ftpCommand(int control, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::string line = printedValues(format, arguments);
    va_end(arguments);
    return net::ftp::command(control, std::move(line)).digit;
}

int ftpReplyGet(int control, int last)
{
    const int digit = ftpReplyAfter(control, 0);
    if (const auto socket = net::socketOf(control); socket && last)
        socket->shutdown();
    return digit;
}

int ftpReplyAfter(int control, int reminders)
{
    const auto socket = net::socketOf(control);
    Reply reply;
    do
        reply = socket ? net::ftp::replyRead(*socket) : Reply{};
    while (reply.digit > 0 && reply.text[1] == '0' && reminders-- > 0);
    return reply.digit;
}

// The server is connected at the address of its control connection, whatever it names: a router may have given it another.
int ftpDataConnInitPassiveMode(int control)
{
    sockaddr_in place{};
    const auto socket = net::socketOf(control);
    const Reply reply = net::ftp::command(control, "PASV");
    if (reply.digit != 2 || !net::ftp::placeRead(reply.text.substr(3), place))
        return net::result(EPROTO);
    place.sin_addr = socket->remote.sin_addr;
    const auto data = net::socketMake(SOCK_STREAM);
    const int refused = data->connect(place);
    return refused ? net::result(refused) : io::descriptorAdd(data);
}

int ftpDataConnInit(int control)
{
    const auto data = net::socketMake(SOCK_STREAM);
    if (int refused = data->listen())
        return net::result(refused);
    const std::string place = net::ftp::placeText(net::socketAddress(data->owner.address, data->port));
    return net::ftp::command(control, "PORT " + place).digit == 2 ? io::descriptorAdd(data) : net::result(EPROTO);
}

int ftpDataConnGet(int listening)
{
    const io::Descriptor closed(listening);
    const auto socket = net::socketOf(listening);
    std::shared_ptr<net::Socket> data;
    if (!socket || !socket->waitReadable(net::ftp::REPLY_SECONDS * sysClkRateGet()))
        return -1;
    const int refused = socket->accept(data);
    return refused ? net::result(refused) : io::descriptorAdd(std::move(data));
}

int ftpXfer(const char* host, const char* user, const char* password, const char* account, const char* command,
            const char* directory, const char* file, int* control, int* data)
{
    io::Descriptor talk(ftpHookup(host));
    if (talk < 0 || ftpLogin(talk, user, password, account) != 0 || ftpCommand(talk, "TYPE I") != 2 ||
        (directory && *directory && ftpCommand(talk, "CWD %s", directory) != 2))
        return -1;
    io::Descriptor carry(ftpDataConnInitPassiveMode(talk));
    const bool passive = carry >= 0;
    if (!passive)
        carry = io::Descriptor(ftpDataConnInit(talk));
    if (carry < 0 || ftpCommand(talk, command, file) != 1)
        return -1;
    if (!passive)
        carry = io::Descriptor(ftpDataConnGet(carry.release()));
    if (carry < 0)
        return -1;
    *control = talk.release();
    *data = carry.release();
    return 0;
}
