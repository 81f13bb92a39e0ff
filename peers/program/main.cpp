// The stand-in for the mainframe as a process of its own, on an address of this machine.

#include "com/core/tasks.h"
#include "com/system/system.h"
#include "panel/start/mixer.h"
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
    setup.type = 0x84;  // four M/Es, and all that the panel's keys and pages can work
    setup.report = [](const std::string& fault) { std::fprintf(stderr, "%s\n", fault.c_str()); };
    for (int i = 1; i + 1 < count; i += 2)
        if (std::strcmp(arguments[i], "--address") == 0)
            setup.address = arguments[i + 1];
    std::signal(SIGPIPE, SIG_IGN);
    net::servicePortForMachine("tftpd");
    return kernel::run({}, [&] {
        createSemaphores();
        installEventManagers();
        createObjects();
        for (const auto& entry : CDataBase::GetInstance()->GetEntries())
            entry.entry->CDataBaseEntry::Init(entry.address);
        // Its objects ask here what it is, as those of a panel do.
        const auto hardware = peer::Mainframe::hardwareOf(setup.type);
        CVideoObjectMsg options;
        options.argumentClass = AC_ANSWER;
        options.kw = CSystem::HWOptions;
        options.bfd.actuate = true;
        options.data = hardware;
        CSystem::GetInstance()->ParseMessage(options);
        const peer::Mainframe mainframe(setup);
        semTake(semBCreate(SEM_Q_FIFO, SEM_EMPTY), WAIT_FOREVER);
        return 0;
    });
}
