// Work in a fixed order, as rows of tables.

#pragma once

#include <span>

struct Work {
    const char* name;
    void (*run)();
};

inline void runAll(std::span<const Work> all)
{
    for (const Work& work : all)
        work.run();
}
