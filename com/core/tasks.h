// What the panel's tasks share. Three of them carry the switcher's model: Command takes what the mainframe sends,
// PActivity reads keys and runs jobs every tick, DriveDemon shows what changed. Each works on the model only while it
// holds semMVideoObject, and one that holds it for long lets the more urgent in between two steps.

#pragma once

#include "platform/kernel/kernel.h"

extern SEM_ID semMVideoObject;    // the model: messages, jobs and lamps are worked on under it
extern SEM_ID semMStateBuffer;    // the buffers of a state recall
extern SEM_ID semMAppModify;      // the application's settings while they are loaded or stored
extern SEM_ID semBStart;          // a gate: given once all tasks exist, each passer gives it back
extern SEM_ID semBSignalAppLoad;  // wakes the application loader
extern SEM_ID semBStartNOP;       // normal operation was reached for the first time
extern SEM_ID semBSignalMenu;     // given with each message handled: the menu looks for changes

void createSemaphores();

// The tasks that wait for the model, a bit each: the higher, the more urgent.
extern u32 semMVideoObjectRequest;
enum ModelRequest : u32 {
    REQUEST_NONE = 0,
    REQUEST_MACRO = 0x02,  // a satellite panel starts a macro
    REQUEST_DRIVE_DEMON = 0x04,
    REQUEST_COMMAND = 0x08,
    REQUEST_PERIODIC = 0x10,
};

// Holds the model as long as it lives.
class ModelLock {
public:
    explicit ModelLock(ModelRequest request = REQUEST_NONE);
    ~ModelLock();
    ModelLock(const ModelLock&) = delete;
    ModelLock& operator=(const ModelLock&) = delete;

    // The calling task goes on without the model when it doesn't get it in so many ticks. For the one that saves what
    // it can when another task has failed, perhaps with the model in its hands.
    static void SetPatience(int ticks);
};

struct MainTasks {
    int periodic = 0, command = 0, driveDemon = 0;  // task ids, 0 until the task runs
};
extern MainTasks mainTasks;

// Lets those in who are more urgent than this request, if any waits. Between two steps of a long piece of work; the
// model may have changed after it.
void yieldModel(ModelRequest own);
