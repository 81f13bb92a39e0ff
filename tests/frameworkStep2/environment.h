// The board with what it prints, for the tests of the remote services.
#pragma once

#include "platform/io/device.h"
#include "platform/kernel/job.h"
#include "tests/platform/board/life.h"

class EnvironmentTest : public BoardTest {
protected:
    EnvironmentTest()
    {
        io::consoleWatch([this](std::string_view text) { printed += text; });
    }
    ~EnvironmentTest() override { io::consoleWatch({}); }

    std::string takePrinted() { return std::exchange(printed, {}); }

    std::string printed;
};
