// One task at a time, of all that name the same purpose:
//
//     using AloneWithLog = Alone<struct Log>;     outside of functions: each would have a lock of its own
//
//     const AloneWithLog alone;     until the end of the block

#pragma once

#include "platform/kernel/kernel.h"

template <class Purpose>
class Alone {
public:
    Alone() { semTake(mutex(), WAIT_FOREVER); }
    ~Alone() { semGive(mutex()); }
    Alone(const Alone&) = delete;
    Alone& operator=(const Alone&) = delete;

private:
    static SEM_ID mutex()
    {
        static const SEM_ID one = semMCreate(SEM_Q_PRIORITY | SEM_DELETE_SAFE);
        return one;
    }
};
