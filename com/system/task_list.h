// The application's tasks by name: each enters itself when it starts, and is gone from here when it ends. From here
// they are shown, suspended and started over.

#pragma once

#include "com/core/objects.h"

#include <string>

class CTaskList : public CObject {
public:
    static CTaskList* GetInstance();

    enum Result : int { NO_SUCH_TASK = 1, NOT_IN_LIST = 2 };  // else the kernel's answer: 0, or -1

    void Add(const char* name);
    void Delete(const char* name);  // and the task itself
    int Suspend(const char* name);
    int Resume(const char* name);
    int Restart(const char* name);
    void Show() const;

    const char* GetName() const override { return "TASKLIST"; }

private:
    struct Entry {
        std::string name;
        int task = 0, priority = 0;

        bool isThere() const;
    };

    Entry* find(int task);
    int control(const char* name, int (*action)(int task));

    std::array<Entry, 100> entries;
};
