// How the board starts the panel's software and ends it.

#include "com/logs/error_log.h"
#include "panel/start/mixer.h"
#include "panel/start/supervision.h"
#include "panel/start/version.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

CMixer* public_pthePanel = nullptr;

static void startMixer()
{
    constexpr int TITLE_SWITCH = 0x02;
    if (sysTestSwitch() != 0 || (sysDilSwitchGet() & TITLE_SWITCH) != 0)
        PrintVQ70Title();
    else
        io::printf("\nEi gude wie?\n");
    SWVersion();
    InstallCheck();
    if (public_pthePanel != nullptr)
        return;
    public_pthePanel = new CMixer;
    if (!asserted(public_pthePanel != nullptr, "public_pthePanel != NULL"))
        return;
    if (public_pthePanel->isRefused())
        delete std::exchange(public_pthePanel, nullptr);
    else
        public_pthePanel->Create();
}
SHELL_COMMAND(startMixer);

static void DestroyMixer()
{
    constexpr int READING_TICKS = 100;
    SWVersion();
    io::printf("\nSo long...\n");
    taskDelay(READING_TICKS);
    DeInstallCheck();
    delete std::exchange(public_pthePanel, nullptr);
}
SHELL_COMMAND(DestroyMixer);
