#include "frameworkStep2/tasks.h"

#include "platform/board/sys.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"

u16 LedStat = 0;
u8 LEDTestOutMode = 0;
static u8 TaskLedsB = 0;

int GetTaskPrioHigh() { return sysDeviceGroupGet() == 1 ? 37 : 100; }
int GetTaskPrioNormal() { return 130; }
int GetTaskPrioLow() { return sysDeviceGroupGet() == 1 ? 200 : 130; }

void stayForever()
{
    const SEM_ID never = semBCreate(SEM_Q_FIFO, SEM_EMPTY);
    for (;;)
        semTake(never, WAIT_FOREVER);
}

void LEDTestOut(int clear, int set) { LedStat = u16((LedStat & ~clear) | set); }

void SetLEDTestOutMode(int mode)
{
    LedStat = 0;
    LEDTestOutMode = u8(mode);
}

int GetLEDTestOutMode() { return LEDTestOutMode; }

void DebugReport() { TaskLedsB ^= 0x1C; }

static void TaskLEDDiag(bool on)
{
    SetLEDTestOutMode(on ? 1 : 0);
    if (!on)
        return;
    constexpr std::pair<const char*, int> BITS[] = {
        {"TSM_TASK_LED_POS      ", 0x01},   {"CSM_TASK_LED_POS      ", 0x02},   {"CFG_MGR_TASK_LED_POS  ", 0x04},
        {"MRM_TASK_LED_POS      ", 0x08},   {"HOST_MTA_TASK_LED_POS ", 0x10},   {"SMPTE_MTA_TASK_LED_POS", 0x20},
        {"VSD_APP_TASK_LED_POS  ", 0x4000}, {"RSE_TASK_LED_POS      ", 0x8000},
    };
    io::printf("\n please suspend the tLauflicht task (ts tLauflicht)\n LEDTestOut 0xffff,0 to clear all LEDs\n");
    for (const auto& [name, bit] : BITS)
        io::printf("\n %s %02X", name, bit);
    io::printf("\n\n");
}

SHELL_COMMAND(TaskLEDDiag);
SHELL_COMMAND(LEDTestOut);
SHELL_COMMAND(SetLEDTestOutMode);
SHELL_COMMAND(GetLEDTestOutMode);
SHELL_VARIABLE(LedStat);
SHELL_VARIABLE(TaskLedsB);

RetVal BinSemaphore::take(int ticks)
{
    if (semTake(id, ticks) != OK)
        return RV_FAILED;
    taken = true;
    return RV_OK;
}

RetVal BinSemaphore::Give()
{
    taken = false;
    return semGive(id);
}

void CountingSemaphore::Init()
{
    while (semTake(id, NO_WAIT) == OK) {
    }
}

RetVal CountingSemaphore::Give() { return semGive(id); }
