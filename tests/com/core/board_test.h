// A test that runs on a board of its own: simulated time, an empty board folder, a LAN in memory.

#pragma once

#include "platform/board/outside.h"
#include "platform/board/sys.h"
#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/kernel/host.h"
#include "platform/net/lan.h"

#include <filesystem>
#include <gtest/gtest.h>

class BoardTest : public testing::Test {
protected:
    static constexpr const char* ADDRESS = "10.1.2.3";
    static constexpr int RESET = 0x100;

    BoardTest()
    {
        char path[] = "/tmp/board.XXXXXX";
        folder = mkdtemp(path);
    }
    ~BoardTest() override { std::filesystem::remove_all(folder); }

    // The body is the first task. What it and others print is in `console`.
    void run(const std::function<void()>& body)
    {
        EXPECT_EQ(runToItsEnd(body), 0) << "a task never waits, or nothing happens any more";
    }
    int runToItsEnd(const std::function<void()>& body)  // RESET: the panel has reset itself
    {
        board::start(folder);
        return kernel::run({.simulated = true}, [&] {
            io::consoleWatch([&](std::string_view text) { console += text; });
            net::lanSimulate(lan);
            net::boardAddressSet(ADDRESS);
            body();
            io::consoleWatch({});
            return 0;
        });
    }

    std::string takeConsole() { return std::exchange(console, {}); }

    static std::string contents(const char* path)
    {
        const std::unique_ptr<FILE, io::Closer> file(io::fopen(path, "r"));
        std::string text;
        for (int character; file && (character = std::fgetc(file.get())) != EOF;)
            text += static_cast<char>(character);
        return text;
    }

    std::string folder;
    std::string console;
    net::LanRules lan;
};
