/*
 * Creates the semaphores that the tasks share and passes the model between them. A ModelLock marks
 * its request in semMVideoObjectRequest while it waits, and yieldModel, called by the holder,
 * reads those marks to decide whether to let go. createSemaphores must run before either is used.
 */
#include "com/core/tasks.h"

#include "com/logs/error_log.h"

SEM_ID semMVideoObject = nullptr;
SEM_ID semMStateBuffer = nullptr;
SEM_ID semMAppModify = nullptr;
SEM_ID semBStart = nullptr;
SEM_ID semBSignalAppLoad = nullptr;
SEM_ID semBStartNOP = nullptr;
SEM_ID semBSignalMenu = nullptr;
u32 semMVideoObjectRequest = 0;
MainTasks mainTasks;

void createSemaphores()
{
    for (SEM_ID* mutex : {&semMVideoObject, &semMStateBuffer, &semMAppModify})
        *mutex = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
    for (SEM_ID* signal : {&semBStart, &semBSignalAppLoad, &semBStartNOP, &semBSignalMenu})
        *signal = semBCreate(SEM_Q_PRIORITY, SEM_EMPTY);
}

static thread_local int patience = WAIT_FOREVER;

void ModelLock::SetPatience(int ticks) { patience = ticks; }

ModelLock::ModelLock(ModelRequest request)
{
    struct Request {
        explicit Request(ModelRequest which) : bit(which) { semMVideoObjectRequest |= bit; }
        ~Request() { semMVideoObjectRequest &= ~u32{bit}; }  // also when the task is ended while it waits
        const ModelRequest bit;
    } waiting(request);
    semTake(semMVideoObject, patience);
}

ModelLock::~ModelLock() { semGive(semMVideoObject); }

void yieldModel(ModelRequest own)
{
    taskDelay(0);  // who has just woken up says now that he waits
    // The bits compare as numbers: for Command with 0x08, a waiting 0x10 leads on, while 0x02 and
    // 0x04 together make 0x06 and return here.
    if (semMVideoObjectRequest <= own)
        return;
    if (semGive(semMVideoObject) == ERROR) {
        SYSTEM_ERROR("Give/Take error of semMVideoObject / secured state NONE");
        return;
    }
    int taken = 1;
    // Succeeds only if the caller held the mutex twice; the loop then takes it back as often as it
    // was given.
    if (semGive(semMVideoObject) == OK) {
        SYSTEM_ERROR("Give/Take error of semMVideoObject / secured state TWICE");
        ++taken;
    }
    while (taken-- > 0)
        semTake(semMVideoObject, WAIT_FOREVER);
}
