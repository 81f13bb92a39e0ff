/*
 * Stores and loads applications and the mainframe's settings by sending commands as a panel would
 * and watching what comes back. plugStick() has to come first, since it starts the servers and
 * gives the board its stick. save() and load() share carryOut(), which repeats a command until
 * both sides report success and then returns an empty string, or else a message. The settings go
 * another way: they are asked for by an event to the mainframe and get a fixed time instead of an
 * answer.
 */
#include "tests/studio/production.h"

#include "com/core/database.h"
#include "com/core/phases.h"
#include "com/core/tasks.h"
#include "com/files/application_control.h"
#include "com/messages/command.h"
#include "com/network/addresses.h"
#include "com/settings/mainframe_environment.h"
#include "panel/settings/application_store.h"
#include "platform/board/outside.h"
#include "platform/net/lan.h"
#include "tests/ticks.h"

#include <filesystem>

namespace production {

using Store = CAppArchiveCPStoreSupport;

static CAppControl& control()
{
    CAppControl* const found = CDataBase::GetInstance()->GetEntry(CAppControl::ADDRESS);
    return *found;
}

void plugStick(const std::string& folder)
{
    net::serversStart(nullptr);
    std::filesystem::create_directories(folder + "/stick/appli");
    std::filesystem::create_directories(folder + "/stick/envir");
    board::stick(folder + "/stick");
}

static void send(Store::Kw kw, std::string_view text)
{
    // One lock covers both calls, so the list of reports is empty when the command goes out.
    const ModelLock lock;
    control().ClearAppLoadMessages();
    CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, Store::ADDRESS, kw, text);
}

static bool isTold(const std::string& report)
{
    int age = 0;
    while (age < control().GetAppLoadMessageCount() && control().GetAppLoadMessage(age) != report)
        ++age;
    return age < control().GetAppLoadMessageCount();
}

static std::string carryOut(Store::Kw kw, std::string_view name)
{
    constexpr int TRIES = 5;
    const std::string end = kw == Store::StoreApplication ? ": storing done." : ": loading done.";
    send(Store::SetApplicationBase, "/bd/appli");
    for (int left = TRIES; left > 0; --left) {
        // A try gets one minute, looked at once per tick, before the command is sent anew, at most
        // five times in all. As send() clears the reports, those of an earlier try don't count.
        send(kw, name);
        for (int ticks = 0; ticks < MINUTE; ++ticks, taskDelay(1))
            if (isTold("IP9" + end) && isTold("IP3" + end) && control().HasEnded() && operationPhase == OP_NORMAL)
                return {};  // the mainframe and the panel are ready
    }
    return std::string(name) + ": " + control().GetAppLoadMessage(0);
}

std::string save(std::string_view name) { return carryOut(Store::StoreApplication, name); }
std::string load(std::string_view name) { return carryOut(Store::LoadApplication, name); }

std::vector<std::string> all()
{
    const Store* const store = CDataBase::GetInstance()->GetEntry(Store::ADDRESS);
    const auto found = store->storedApplications();
    return {found.begin(), found.end()};
}

static void copyInstallation(CMfEnvironment::Kw kw)
{
    CCommandSender().Send(TO_MAINFRAME, AC_EVENT, CMfEnvironment::ADDRESS, kw,
                          u32(CIPAddress::GetInstance()->MyAddress()), std::string_view("/bd/envir"));
    taskDelay(5 * SECOND);
}

void storeInstallation() { copyInstallation(CMfEnvironment::StoreEnvironment); }
void loadInstallation() { copyInstallation(CMfEnvironment::LoadEnvironment); }

}  // namespace production
