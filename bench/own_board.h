// Runs `body` as the first task of a board of its own, in simulated time, where nobody hears what is printed. For
// programs that measure or try out many inputs.

#pragma once

#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

template <class Body>
int runOnOwnBoard(Body body, const std::vector<std::string>& settings = {})
{
    char folder[] = "/tmp/board.XXXXXX";
    board::start(mkdtemp(folder), settings);
    const int result = kernel::run({.simulated = true, .patienceMs = 1 << 30}, [&] {
        io::consoleWatch([](std::string_view) {});
        return body();
    });
    std::filesystem::remove_all(folder);
    return result;
}
