// Re-initialisation: the master names components of the device, and each is cleared, checked or formatted. The first
// that fails ends it.

#include "installation/slave/slave.h"
#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/command.h"

namespace {

constexpr int MAINFRAME = 1, PANEL = 2;
int deviceGroup() { return sysDeviceGroupGet() & 0xFF; }
bool hasDisk() { return sysRackTypeGet() == 0x10 || sysRackTypeGet() == 0x11; }
bool isAny() { return true; }
bool isMainframe() { return deviceGroup() == MAINFRAME; }

int repair(const char* volume) { return chkdsk(volume, 2, 0xff00); }
int format(const char* volume) { return dosFsVolFormat(volume, 5); }

// The master sees by the restart that it has worked.
int thenRestart(int result)
{
    if (result != OK)
        return ERROR;
    taskDelay(3 * sysClkRateGet());
    sysHWReset(0);
    return OK;
}

// The switcher's software clears its own state, and on a panel that of the panel as well.
int clearState(char kind, char kindOfPanel)
{
    if (commandCall("ClearState", {kind}) != OK)
        return ERROR;
    return deviceGroup() == PANEL ? commandCall("ClearState", {kindOfPanel}) : OK;
}

int clearAll()
{
    taskLock();
    sysSRAMClearAll(0);
    sysSRAMInit(1, 0);
    if (dosFsVolFormat("/flash3", 5) != OK)
        io::printf("formating /flash3 failed.\n");
    if (io::removeMatching("/flash/envir*.*") != OK)
        io::printf("removing envir*.* failed.\n");
    taskUnlock();
    commandCall("OnFactoryClear");  // only the switcher's software has it
    taskDelay(sysClkRateGet());
    sysHWReset(1);
    return OK;
}

struct Component {
    u32 bit;
    bool (*isThere)();
    int (*initialise)();
    const char* failure;
};

// In the order in which they are initialised.
// clang-format off
constexpr Component COMPONENTS[] = {
    {0x4,      isMainframe, [] { return sysSRAMStateClear(0); },           "sysSRAMStateClear() failed"},
    {0x1,      isAny,       [] { return sysSRAMRamdiskFormat(); },         "sysSRAMRamdiskFormat() failed"},
    {0x2,      isAny,       [] { return sysSRAMAppdiskFormat(); },         "sysSRAMAppdiskFormat() failed"},
    {0x10,     isAny,       [] { return repair("/flash0"); },              "checking flash0 failed"},
    {0x20,     isAny,       [] { return repair("/flash1"); },              "checking flash1 failed"},
    {0x40,     isAny,       [] { return repair("/flash2"); },              "checking flash2 failed"},
    {0x80,     isAny,       [] { return repair("/flash3"); },              "checking flash3 failed"},
    {0x10000,  isAny,       [] { return format("/flash3"); },              "formating flash3 failed"},
    {0x100000, hasDisk,     [] { return thenRestart(format("/hd0")); },    "formating /hd0 failed"},
    {0x200000, hasDisk,     [] { return thenRestart(repair("/hd0")); },    "checking /hd0 failed"},
    {0x100,    isAny,       [] { return clearState('A', 'a'); },           "no application running"},
    {0x200,    isAny,       [] { return clearState('O', 'o'); },           "no application running"},
    {0x2000,   isAny,       [] { return clearAll(); },                     ""},
};
// clang-format on

}  // namespace

Fault CSlave::reinitialise(u32 components)
{
    for (const Component& component : COMPONENTS)
        if ((components & component.bit) != 0 && component.isThere() && component.initialise() != OK)
            return error(ERR_COMMON, "%s", component.failure);
    return {};
}
