// The environment with its protocol modules, the panel at one end and devices on serial lines at the other.
#pragma once

#include "platform/kernel/shell.h"
#include "tests/frameworkStep2/environment.h"
#include "tests/frameworkStep2/line.h"
#include "tests/frameworkStep2/panel_end.h"
#include "tests/places.h"

namespace fs = std::filesystem;

// Keeps zeros inside the string, and takes values above 127 such as 0x81, which become the char
// with the same bits.
inline std::string bytes(std::initializer_list<int> values) { return {values.begin(), values.end()}; }

class RemoteServices : public EnvironmentTest {
protected:
    void liveWithServices(const std::function<void(PanelEnd&)>& scene)
    {
        live([&] {
            install();
            PanelEnd panel;
            ASSERT_EQ(shellCall("RseStart 0"), OK);
            // The result doesn't matter: the wait lets the panel answer the board's request for
            // service before the scene begins.
            panel.next(400);
            scene(panel);
        });
    }

    // Runs once per folder, before RseStart: copy_file throws when the file is already there.
    virtual void install()
    {
        for (const auto& [in, file] : {std::pair("appli", "devices.1"), {"drv", "line.1"}}) {
            fs::create_directories(path(in));
            fs::copy_file(fs::path(PROTOCOL_MODULES) / in / file, path(in) / file);
        }
    }

    fs::path path(const char* in) const { return folder / "flash1" / in; }
};
