#include "frameworkStep2/protocol_driver.h"

#include "frameworkStep2/log.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

#include <algorithm>
#include <cstring>

u8 CProtocolDrv::m_currentField = 0;

namespace {

constexpr int LOCK_TICKS = 50, PASS_TICKS = 4;

std::array<CProtocolDrv*, 50> drivers{};
SEM_ID protocolDrvLockSem = nullptr;  // null until there is a driver

}  // namespace

CProtocolDrv::CProtocolDrv(const char* itsName) : CProtocolDrv(0, itsName) {}

CProtocolDrv::CProtocolDrv(u32 itsPort, const char* itsName, u8 enable, int itsPeriod, u8 field)
    : CProtocolDrv(itsPort, itsName)
{
    TriggerEnable(enable, itsPeriod, field);
}

CProtocolDrv::CProtocolDrv(u32 itsPort, const char* itsName) : portRef(itsPort)
{
    std::snprintf(name, NAME, "%s", itsName);
    if (!protocolDrvLockSem) {
        protocolDrvLockSem = semMCreate(SEM_Q_PRIORITY);
        if (taskSpawn("tProtDrv", 75, 0, 10000, Task) == ERROR)
            io::printf("\nCProtocolDrv: can not spawn ProtDrvTask !!!\n\r");
    }
    if (portRef != 0) {
        DelPlugIn(portRef);
        port = CPortDrv::GetInstance(portRef);
        if (!port)
            logPrintf("\nCProtocolDrv constr.: no portDrv for portRef %d found", int(portRef));
    }
    const auto free = std::ranges::find(drivers, nullptr);
    if (free != drivers.end())
        *free = this;
}

CProtocolDrv::~CProtocolDrv() { std::ranges::replace(drivers, this, nullptr); }

int CProtocolDrv::RxBytes(u8*, u8) { return 0; }
int CProtocolDrv::RxBreak() { return 0; }
int CProtocolDrv::AddPlugIn(u32) { return 0; }
int CProtocolDrv::Trigger() { return 0; }
void CProtocolDrv::ShowState() { io::printf("\n no ShowState methode in derived class"); }

u16 CProtocolDrv::TxMessage(u8* msg, u8 length)
{
    if (port)
        port->OutMsgToPort(msg, length);
    return length;
}

u16 CProtocolDrv::TxMessageQueue(u8* msg, u8 length)
{
    if (port)
        port->MsgToPort(msg, length);
    return length;
}

void CProtocolDrv::TriggerEnable(u8 enable, int itsPeriod, u8 field)
{
    triggerEnable = enable;
    period = itsPeriod;
    countdown = itsPeriod ? itsPeriod : 1;
    triggerField = field;
}

int CProtocolDrv::Lock()
{
    if (!protocolDrvLockSem)
        return -1;
    if (semTake(protocolDrvLockSem, LOCK_TICKS) == OK)
        return 0;
    logPrintf("\nCProtocolDrv::Lock semaphore timeout");
    return -1;
}

int CProtocolDrv::UnLock() { return protocolDrvLockSem && semGive(protocolDrvLockSem) == OK ? 0 : -1; }

template <class Question>
static CProtocolDrv* find(Question&& isWanted)
{
    const auto found =
        std::ranges::find_if(drivers, [&](const CProtocolDrv* driver) { return driver && isWanted(*driver); });
    return found != drivers.end() ? *found : nullptr;
}

CProtocolDrv* CProtocolDrv::GetBasicInstance(const char* wanted) { return GetInstance(0, wanted); }

CProtocolDrv* CProtocolDrv::GetInstance(u32 wanted)
{
    return find([=](const CProtocolDrv& driver) { return driver.portRef == wanted; });
}

CProtocolDrv* CProtocolDrv::GetInstance(u32 itsPort, const char* wanted)
{
    return find(
        [=](const CProtocolDrv& driver) { return driver.portRef == itsPort && !std::strcmp(driver.name, wanted); });
}

const char* CProtocolDrv::GetName(u32 itsPort)
{
    const CProtocolDrv* const driver = GetInstance(itsPort);
    return driver ? driver->name : nullptr;
}

// The port finds no driver any more before this one begins to end.
int CProtocolDrv::DelPlugIn(u32 itsPort)
{
    const DriverLock lock;
    CProtocolDrv* const driver = itsPort && lock ? GetInstance(itsPort) : nullptr;
    if (!driver)
        return -1;
    std::ranges::replace(drivers, driver, nullptr);
    delete driver;
    return 0;
}

void CProtocolDrv::Task()
{
    for (;;) {
        taskDelay(PASS_TICKS);
        for (CProtocolDrv*& driver : drivers) {
            if (!driver || !driver->triggerEnable || driver->countdown <= 0 || --driver->countdown > 0)
                continue;
            driver->countdown = driver->period;
            const DriverLock lock;
            if (!lock || !driver)  // it may have been unplugged meanwhile
                continue;
            m_currentField = driver->triggerField;
            driver->Trigger();
        }
    }
}

void CProtocolDrv::ShowProtocolDrvState()
{
    io::printf("\n\nportRef portDrvPt Name");
    for (const CProtocolDrv* const driver : drivers)
        if (driver)
            io::printf("\n  %2d    %p     %s", int(driver->portRef), static_cast<void*>(driver->port), driver->name);
}

void CProtocolDrv::ShowPlugInState(u8 itsPort)
{
    io::printf("\n\nportRef portDrvPt Name");
    const DriverLock lock;
    CProtocolDrv* const driver = itsPort && lock ? GetInstance(itsPort) : nullptr;
    if (!driver)
        return;
    io::printf("\n *********** portid %02X name %s ***********", itsPort, driver->name);
    driver->ShowState();
}

SHELL_COMMAND_AS("ShowProtocolDrv", &CProtocolDrv::ShowProtocolDrvState);
SHELL_COMMAND_AS("ShowPlugIn", &CProtocolDrv::ShowPlugInState);
