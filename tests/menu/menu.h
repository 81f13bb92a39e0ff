// A board with the menus' pictures and a toolkit, in simulated time.
#pragma once

#include "menu/widgets/start.h"
#include "platform/board/outside.h"
#include "platform/io/device.h"
#include "platform/kernel/host.h"
#include "platform/toolkit/application.h"
#include "tests/places.h"

#include <cstdlib>
#include <fcntl.h>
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

// What is printed while it lives, in place of the console: a menu that traces its commands prints so much that nobody
// would find what has failed. A test that fails shows the last of it.
class Printed {
public:
    Printed()
    {
        static int number = 0;
        const std::string port = "/printed" + std::to_string(++number);
        io::portAdd(port.c_str(), [this](std::string_view part) { print(part); });
        to = io::Descriptor(io::open(port.c_str(), O_WRONLY, 0));
        ioGlobalStdSet(1, to);
        ioGlobalStdSet(2, to);
    }
    ~Printed()
    {
        ioGlobalStdSet(1, output);
        ioGlobalStdSet(2, errors);
        if (testing::Test::HasFailure())
            io::printf("\nThe last that was printed:%s\n", last.c_str());
    }
    Printed(const Printed&) = delete;
    Printed& operator=(const Printed&) = delete;

    std::string take() { return std::exchange(text, {}); }

private:
    void print(std::string_view part)
    {
        constexpr std::size_t SHOWN = 1000;
        text += part;
        last += part;
        last.erase(0, last.size() - std::min(last.size(), SHOWN));
    }

    const int output = ioGlobalStdGet(1), errors = ioGlobalStdGet(2);
    io::Descriptor to;
    std::string text, last;
};
