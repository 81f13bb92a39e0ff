// The stand-in for the mainframe as a process of its own, on an address of this machine.

#include "panel/start/objects.h"
#include "peers/mainframe/mainframe.h"
#include "platform/kernel/host.h"
#include "platform/net/servers.h"

#include <csignal>
#include <cstdio>
#include <cstring>

int main(int count, char** arguments)
{
    peer::Mainframe::Setup setup;
    setup.host = 0;
    setup.address = "127.0.0.100";
    setup.report = [](const std::string& fault) { std::fprintf(stderr, "%s\n", fault.c_str()); };
    for (int i = 1; i + 1 < count; i += 2)
        if (std::strcmp(arguments[i], "--address") == 0)
            setup.address = arguments[i + 1];
    std::signal(SIGPIPE, SIG_IGN);
    net::servicePortForMachine("tftpd");
    return kernel::run({}, [&] {
        createObjects();
        for (const auto& entry : CDataBase::GetInstance()->GetEntries())
            entry.entry->CDataBaseEntry::Init(entry.address);
        const peer::Mainframe mainframe(setup);
        semTake(semBCreate(SEM_Q_FIFO, SEM_EMPTY), WAIT_FOREVER);
        return 0;
    });
}
