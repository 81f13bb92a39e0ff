#include "com/system/task_list.h"

#include "com/logs/error_log.h"
#include "platform/io/io.h"
#include "platform/kernel/kernel.h"

#include <algorithm>

CTaskList* CTaskList::GetInstance()
{
    static CTaskList* const instance = new CTaskList;
    return instance;
}

bool CTaskList::Entry::isThere() const { return !name.empty() && name == taskName(task); }

void CTaskList::Add(const char* name)
{
    const auto entry = std::ranges::find(entries, false, &Entry::isThere);
    if (entry == entries.end()) {
        io::printf("CTaskList::Add -- No free entry (taskName=\"%s\").\n", name);
        return;
    }
    const int task = taskNameToId(name);
    if (task == ERROR) {
        io::printf("CTaskList::Add -- Task does not exist (wrong task name=\"%s\").\n", name);
        return;
    }
    *entry = {name, task, 0};
    taskPriorityGet(task, &entry->priority);
}

void CTaskList::Show() const
{
    io::printf("\n\n\ntask list -- application tasks\n==============================\n\n"
               "name              id        priority  status\n------------------------------------------------\n");
    for (const Entry& entry : entries) {
        if (!entry.isThere())
            continue;
        char status[12] = "";
        taskStatusString(entry.task, status);
        io::printf("%-17.16s %-8x  %3d       %s\n", entry.name.c_str(), entry.task, entry.priority, status);
    }
    io::printf("\n\n\n");
}
