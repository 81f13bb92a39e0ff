// Each scene is a life of its own: a process in which the LAN, real or in memory, begins anew.
#pragma once

#include "platform/kernel/host.h"
#include "platform/kernel/kernel.h"
#include "platform/net/lan.h"

#include <functional>
#include <string>

enum Lan { IN_MEMORY, ON_THE_MACHINE };

// Runs the scene as the shell's task of board 0, and answers what it tells. In memory time is simulated. What a scene
// finds wrong counts for the test.
std::string live(Lan lan, const net::LanRules& rules, const std::function<std::string()>& scene);
void live(Lan lan, const std::function<void()>& scene);

// Gives the calling process, and those that it starts, a loopback of their own, where the machine allows that: nothing
// else that runs here is heard or in the way. Otherwise an open panel would be, and the test is skipped.
void networkSeparate();

// Where the process of a scene may keep files. It is gone when the scene ends.
std::string sceneFolder(int process);

// Does something as another board of the LAN.
template <class F>
auto on(int board, F&& what)
{
    struct Back {
        int own = taskHostGet();
        ~Back() { taskHostSet(own); }
    } back;
    taskHostSet(board);
    return what();
}
