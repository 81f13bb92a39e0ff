// The application's tasks by name, for the shell: each enters itself when it starts, and is gone from here when it ends.

#pragma once

#include "com/core/objects.h"

#include <string>

class CTaskList : public CObject {
public:
    static CTaskList* GetInstance();

    void Add(const char* name);
    void Show() const;

    const char* GetName() const override { return "TASKLIST"; }

private:
    struct Entry {
        std::string name;
        int task = 0, priority = 0;

        bool isThere() const;
    };

    std::array<Entry, 100> entries;
};
