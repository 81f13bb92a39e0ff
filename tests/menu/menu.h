// A board with the menus' pictures and a toolkit, in simulated time.
#pragma once

#include "menu/widgets/start.h"
#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/toolkit/application.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

// Runs `body` as the test's task, with an application whose event loop it may run pass by pass.
inline void onMenu(std::function<void(ZafApplication&)> body)
{
    char folder[] = "/tmp/menu.XXXXXX";
    ASSERT_NE(mkdtemp(folder), nullptr);
    board::start(folder);
    io::mkdir("/flash0/modules");
    std::filesystem::copy(PICTURES, io::hostPath("/flash0/modules"));
    const auto life = [&] {
        prepareMenuDisks("/flash0/modules");
        ZafApplication application;
        loadTouchCalibration();
        body(application);
        return 0;
    };
    EXPECT_EQ(kernel::run({.simulated = true}, life), 0);
    std::filesystem::remove_all(folder);
}

// What is printed on the console while it lives.
class Printed {
public:
    Printed()
    {
        io::consoleWatch([this](std::string_view part) { text += part; });
    }
    ~Printed() { io::consoleWatch({}); }

    std::string take() { return std::exchange(text, {}); }

private:
    std::string text;
};
