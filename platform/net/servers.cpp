#include "platform/net/servers.h"

#include "platform/net/lan.h"

#include <cstring>

namespace net {

bool serverBind(Socket& socket, const char* service)
{
    const int port = servicePort(service);
    const int refused = socket.bind(port);
    if (refused)
        io::printf("%s: port %d cannot be used (%s), the server stays off\n", service, port, std::strerror(refused));
    return refused == 0;
}

void serversStart(const char* ftpPassword, const char* ftpUser)
{
    tftpServerStart();
    if (ftpPassword && *ftpPassword)
        ftpServerStart(ftpUser, ftpPassword);
}

}  // namespace net
