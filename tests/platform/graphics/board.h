// A board for each test, and its time: simulated, so that nothing waits.
#pragma once

#include "platform/board/outside.h"
#include "platform/graphics/config.h"
#include "platform/kernel/host.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

// As "100,200:1/1 ": the place, the buttons that are down, and those that have changed.
inline std::string textOf(const ugl_event& event)
{
    char text[60];
    std::snprintf(text, sizeof text, "%d,%d:%d/%d ", event.x, event.y, event.buttonState, event.buttonChange);
    return text;
}

// Runs `body` as the test's task on a fresh board.
inline void onBoard(std::function<void()> body, const std::vector<std::string>& settings = {})
{
    char folder[] = "/tmp/graphics.XXXXXX";
    ASSERT_NE(mkdtemp(folder), nullptr);
    board::start(folder, settings);
    EXPECT_EQ(kernel::run({.simulated = true}, [&] { return body(), 0; }), 0);
    std::filesystem::remove_all(folder);
}

// The same with the graphics layer up and the touch screen uncalibrated, as both menus set it then.
inline void onScreen(std::function<void(ugl_device*, ugl_input_service*)> body,
                     const std::vector<std::string>& settings = {})
{
    const auto withGraphics = [&] {
        uglInitialize();
        ps2ts_cal.minX = ps2ts_cal.minY = 50;
        ps2ts_cal.maxX = ps2ts_cal.maxY = 950;
        ugl_input_service* service = nullptr;
        EXPECT_EQ(uglDriverFind(UGL_INPUT_SERVICE, 0, &service), 0);
        body(static_cast<ugl_device*>(uglRegistryFind(UGL_DISPLAY_DEVICE, 0, 0, 0)->device), service);
        uglDeinitialize();
    };
    onBoard(withGraphics, settings);
}
