// A board's lives: each one a process of its own on the same folder, as after a reset or a power cut.
#pragma once

#include "platform/board/outside.h"
#include "platform/board/sys.h"
#include "platform/kernel/host.h"

#include <filesystem>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

class BoardTest : public testing::Test {
protected:
    BoardTest();
    ~BoardTest() override;

    // Starts the board in simulated time, runs the scene as its shell's task, and answers how the run ended: 0, or
    // what a reset stopped it with. What the scene finds wrong counts for the test.
    int live(const std::function<void()>& scene, const std::vector<std::string>& settings = {});

    void write(const std::string& name, const std::string& text) const;

    const std::filesystem::path folder;
};
