#pragma once

// What the tasks of the environment share: their priorities, the LED test word, and semaphores that are called by name.

#include "frameworkStep2/types.h"
#include "platform/kernel/kernel.h"

int GetTaskPrioHigh();
int GetTaskPrioNormal();
int GetTaskPrioLow();

// A service that has nothing more to do keeps its task.
[[noreturn]] void stayForever();

// The board's LEDs show the word while a test mode is set.
extern u16 LedStat;
extern u8 LEDTestOutMode;
void LEDTestOut(int clear, int set);
void SetLEDTestOutMode(int mode);
int GetLEDTestOutMode();
void DebugReport();

class BinSemaphore {
public:
    BinSemaphore() : id(semBCreate(SEM_Q_FIFO, SEM_FULL)) {}
    ~BinSemaphore() { semDelete(id); }
    BinSemaphore(const BinSemaphore&) = delete;
    BinSemaphore& operator=(const BinSemaphore&) = delete;

    RetVal Take() { return take(WAIT_FOREVER); }
    RetVal Take(u32 ticks) { return take(ticks ? int(ticks) : WAIT_FOREVER); }
    RetVal Give();
    bool IsTaken() const { return taken; }
    SEM_ID GetSemRef() const { return id; }

private:
    RetVal take(int ticks);

    const SEM_ID id;
    bool taken = false;
};

class CountingSemaphore {
public:
    CountingSemaphore() : id(semCCreate(SEM_Q_FIFO, 1)) {}
    ~CountingSemaphore() { semDelete(id); }
    CountingSemaphore(const CountingSemaphore&) = delete;
    CountingSemaphore& operator=(const CountingSemaphore&) = delete;

    void Init();  // nothing is left of what was given
    RetVal Take() { return semTake(id, WAIT_FOREVER) == OK ? RV_OK : RV_FAILED; }
    RetVal Take(u32 ticks) { return semTake(id, int(ticks)) == OK ? RV_OK : RV_FAILED; }  // 0: without waiting
    RetVal Give();
    SEM_ID GetSemRef() const { return id; }

private:
    const SEM_ID id;
};
