#include "frameworkStep2/events.h"

RetVal EventQueue::PostEvent(TaskEvent::Type type, u16 id, u32 p1, u32 p2, const TsmTime& time)
{
    if (count == events.size())
        return RV_FAILED;
    events[(oldest + count++) % events.size()] = {type, id, p1, p2, time};
    return posted.Give();
}

RetVal EventQueue::PopNextEvent(TaskEvent::Type& type, u16& id, u32& p1, u32& p2, TsmTime& time)
{
    if (count == 0)
        return RV_FAILED;
    const TaskEvent& event = events[oldest];
    type = event.type;
    id = event.id;
    p1 = event.p1;
    p2 = event.p2;
    time = event.time;
    oldest = (oldest + 1) % events.size();
    --count;
    return RV_OK;
}

RetVal EventQueue::PopNextEvent(TaskEvent::Type& type, u16& id)
{
    u32 p1, p2;
    TsmTime time;
    return PopNextEvent(type, id, p1, p2, time);
}

void EventQueue::Flush()
{
    count = 0;
    posted.Init();
}
