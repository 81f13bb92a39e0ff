// Brings the environment up, one service after the other: each needs those before it.
#include "frameworkStep2/configuration.h"
#include "frameworkStep2/host_agent.h"
#include "frameworkStep2/log.h"
#include "frameworkStep2/modules.h"
#include "frameworkStep2/serial_agent.h"
#include "frameworkStep2/tasks.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

namespace {

constexpr int WAIT_TICKS = 30;

struct Service {
    const char* text;
    const char* name;
    void (*start)();
    const u8& isReady;
    int waits;
};

// clang-format off
const Service SERVICES[] = {
    {"Module/Resource Manager", "ModMgr",                [] { ModMgrStart(); },               ModMgr_is_ready_,    6},
    {"CSM system",              "CSM",                   [] { CsmStart(); InitCsmPool(); },   Csm_is_ready_,       6},
    {"TSM system",              "TSM",                   [] { TsmStart(); },                  Tsm_is_ready_,       6},
    {"Configuration Manager",   "Configuration Manager", [] { CfgMgrStart(); },               CfgMgr_is_ready_,    6},
    {"Host MTA",                "Host MTA",              [] { HostMtaStart(); },              HostMta_is_ready_,   6},
    {"Serial MTA",              "Serial MTA",            [] { SerialMtaStart(); },            SerialMta_is_ready_, 15},
};
// clang-format on

void ShowRseWelcome()
{
    const std::string frame = "\n" + std::string(64, ':'), empty = "\n::" + std::string(60, ' ') + "::";
    io::printf("\n\n\n\n\n%s%s%s\n::              VQ70 Remote Services Environment              ::%s"
               "\n::                     Version 1.0A (Alpha)                   ::%s%s%s%s\n\n\n\n\n\n\n\n\n\n",
               frame.c_str(), empty.c_str(), empty.c_str(), empty.c_str(), empty.c_str(), empty.c_str(), empty.c_str(),
               frame.c_str());
}

void ShowRseGoingAwayMsg()
{
    const std::string frame = "\n" + std::string(64, '%'), empty = "\n%%" + std::string(60, ' ') + "%%";
    const std::string warning = "\n%%       WARNING!   WARNING!    WARNING!  WARNING!            %%";
    const std::string head = frame + empty + warning + empty, foot = empty + warning + empty + frame;
    io::printf("%s\n%%%%               VQ70 RSE IS GOING AWAY !!!                   %%%%%s\n\n", head.c_str(),
               foot.c_str());
}

void start(const Service& service, int level)
{
    if (level >= 1)
        io::printf("\nStarting the %s.", service.text);
    service.start();
    for (int wait = 0; wait < service.waits && !service.isReady; wait++) {
        if (level >= 1 || &service == SERVICES)
            io::printf(" . ");
        taskDelay(WAIT_TICKS);
    }
    if (!service.isReady)
        io::printf("\nThe %s did not report setup complete.", service.name);
    else if (level >= 1)
        io::printf(" Done.");
}

void RseMain(int level)
{
    if (level >= 1)
        io::printf("\n--------------------------------------------------------\nThe RSE is initializing."
                   "\nStarting Logging task");
    if (StartLoggingTask() != RV_OK)
        io::printf("\nLogging task not started\n");
    for (const Service& service : SERVICES)
        start(service, level);
    if (level >= 2)
        ShowRseWelcome();
    taskPrioritySet(0, 250);
    stayForever();
}

}  // namespace

int RseStart(int level)
{
    if (taskSpawn("tRseMain", 9, 0, 20000, RseMain, level) == ERROR)
        io::printf("\n*****ERROR:taskspawn of RSE failed\n");
    return OK;
}

SHELL_COMMAND(RseStart);
SHELL_COMMAND(ShowRseWelcome);
SHELL_COMMAND(ShowRseGoingAwayMsg);
