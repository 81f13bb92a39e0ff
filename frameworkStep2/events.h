#pragma once

// How a task waits for work that is no message: a notice counts how often it was posted, a queue also keeps what for.

#include "frameworkStep2/clock.h"
#include "frameworkStep2/tasks.h"

#include <array>

class EventNotice {
public:
    EventNotice() { posted.Init(); }

    RetVal PostEvent() { return posted.Give(); }
    bool EventAvail() { return EventAvail(0); }
    bool EventAvail(u32 ticks) { return posted.Take(ticks) == RV_OK; }
    SEM_ID GetSemRef() const { return posted.GetSemRef(); }

private:
    CountingSemaphore posted;
};

struct TaskEvent {
    enum Type : u32 {};

    Type type{};
    u16 id = 0;  // of what the event concerns
    u32 p1 = 0, p2 = 0;
    TsmTime time;
};

class EventQueue {
public:
    EventQueue() { posted.Init(); }

    RetVal PostEvent(TaskEvent::Type type, u16 id) { return PostEvent(type, id, 0, 0, TsmGetCurrSysTime()); }
    RetVal PostEvent(TaskEvent::Type type, u16 id, u32 p1, u32 p2, const TsmTime& time);  // RV_FAILED: all 30 wait
    RetVal PopNextEvent(TaskEvent::Type& type, u16& id);                                  // RV_FAILED: none waits
    RetVal PopNextEvent(TaskEvent::Type& type, u16& id, u32& p1, u32& p2, TsmTime& time);
    RetVal WaitForEvent() { return posted.Take(); }
    u32 NumOfEventsAvail() const { return count; }
    void Flush();

private:
    CountingSemaphore posted;
    std::array<TaskEvent, 30> events;
    u32 count = 0, oldest = 0;
};
