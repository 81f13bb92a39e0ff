// Work in a fixed order, as rows of tables. A row without a function is still to come: it is left out, and the shell's
// MissingShow names it.

#pragma once

#include "platform/io/io.h"

#include <span>

struct Work {
    const char* name;
    void (*run)();
};

inline void runAll(std::span<const Work> all)
{
    for (const Work& work : all)
        if (work.run != nullptr)
            work.run();
}

template <class Row, std::size_t count>
void showMissing(const char* kind, const Row (&rows)[count])
{
    for (const Row& row : rows)
        if (row.run == nullptr)
            io::printf("%-6s %s\n", kind, row.name);
}

// Each for its own tables.
void showMissingTools();
void showMissingPhases();
void showMissingTasks();
