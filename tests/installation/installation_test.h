// The board with its installation network, in simulated time.
#pragma once

#include "installation/master/config_master.h"
#include "tests/installation/peer.h"
#include "tests/installation/stick.h"
#include "tests/platform/board/life.h"

#include "platform/io/device.h"
#include "platform/io/io.h"
#include "platform/kernel/shell.h"
#include "platform/net/lan.h"

class InstallationTest : public BoardTest {
protected:
    // A life of the board, 127.0.0.2, on a LAN in memory.
    int liveOnLan(const std::function<void()>& scene, std::vector<std::string> settings = {})
    {
        // These go in front, so a test's own settings come last. For a SlaveTest the order is the
        // password and type, then the slave's address and flash1 entries, then those of the test.
        settings.insert(settings.begin(), {"password=key", "type=0x0e"});
        return live(
            [&] {
                // The network must be simulated before the servers start on it, and both are ready
                // when the scene begins.
                net::lanSimulate({});
                net::serversStart("key");
                scene();
            },
            settings);
    }

    void plug()
    {
        board::stick(stick.string());
        // Gives the other tasks a tick to notice the stick.
        taskDelay(1);
    }

    // Waits for something; false when it doesn't come.
    static bool comes(const std::function<bool()>& isThere, int seconds = 60)
    {
        // Looks once per tick of simulated time. The condition is asked again for the result, even
        // after it has just been true, so it must not use up what it looks for.
        for (int ticks = 0; ticks < seconds * SECOND && !isThere(); ++ticks)
            taskDelay(1);
        return isThere();
    }

    const std::filesystem::path stick = folder / "stick";
};

class SlaveTest : public InstallationTest {
protected:
    // The master exists before the slave is created, so that it can hear the slave's first
    // messages.
    int liveWithMaster(const std::function<void(Master&)>& scene, std::vector<std::string> settings = {})
    {
        settings.insert(settings.begin(), {"address=" + DEVICE, "flash1.status=2", "flash1.version=11 0"});
        return liveOnLan(
            [&] {
                Master master;
                shellCall("CreateConfigSlave");
                scene(master);
            },
            settings);
    }
};

// The interface as the menu uses it, with what it was told.
class Menu {
public:
    // The master's events go to the task that creates the menu, so isTold() has to be called from
    // that same task.
    Menu() : master(*CConfigMasterIfc::GetInstance()) { master.Connect(taskIdSelf()); }

    // Waits until a slot tells this; false when it doesn't.
    bool isTold(int slot, u32 event, int seconds = 60)
    {
        // Collects the bits instead of replacing them: if 1 and 4 come while 1 is awaited, 4 stays
        // in told and a later call for it returns at once. When several bits are asked for, one is
        // enough, and all of them are cleared.
        const auto look = [&] { return ((told[slot] |= master.GetSlaveEvents(slot)) & event) != 0; };
        for (u32 events; !look();)
            if (eventReceive(0xFFFFFFFF, EVENTS_ANY, seconds * SECOND, &events) != OK)
                return false;
            else
                taskEvents |= events;
        told[slot] &= ~event;
        return true;
    }

    std::string errorOf(int slot) const
    {
        char text[128] = "";
        u32 code = 0;
        master.GetSlaveError(slot, &code, text);
        return text;
    }
    std::string masterError() const
    {
        char text[256] = "";
        u32 code = 0;
        master.GetMasterError(&code, text);
        // The text counts only with a code other than 0.
        return code != 0 ? text : "";
    }
    int progress(int slot) const
    {
        char text[64];
        // No real percentage, so it shows when the call hasn't set one.
        int percent = -100;
        master.GetInstallationProgress(slot, text, &percent);
        return percent;
    }

    CConfigMasterIfc& master;
    u32 taskEvents = 0;
    u32 told[CConfigMasterIfc::SLOTS]{};
};
