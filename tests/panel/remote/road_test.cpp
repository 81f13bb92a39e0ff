// The whole road: from a key on a device at the far end of a serial line through the remote services and the panel to
// the mainframe, and back to the lamp.

#include "com/core/tasks.h"
#include "com/model/crossbar.h"
#include "com/remote/aux_panel.h"
#include "com/remote/monitor_displays.h"
#include "panel/remote/satellite_panel.h"
#include "peers/devices/bus.h"
#include "peers/devices/device.h"
#include "tests/frameworkStep2/line.h"
#include "tests/panel/story.h"

namespace {

constexpr Address PROGRAM_KEY = 0x1016, ME1_AUTO = 0x1110;

class SerialRoad : public PanelStory {
protected:
    static constexpr int READY_TICKS = 4500;  // until the services have shown twice that they live

    SerialRoad() : PanelStory(16)
    {
        for (const char* const file : {"appli/devices.1", "drv/line.1"}) {
            const std::filesystem::path installed = folder + "/flash1/" + file;
            std::filesystem::create_directories(installed.parent_path());
            std::filesystem::copy_file(std::filesystem::path(PROTOCOL_MODULES) / file, installed);
        }
    }

    void workWithServices(const std::function<void(peer::Mainframe&)>& story)
    {
        work([&](peer::Mainframe& mainframe) {
            EXPECT_EQ(shellCall("RseStart 0"), OK);
            taskDelay(READY_TICKS);
            mainframe.takeCommands();
            story(mainframe);
        });
    }

    static void set(TCmdDestObj object, u8 kw, const std::vector<u8>& data)
    {
        const ModelLock model;
        CCommandSender sender;
        sender.New(AC_SET_ABSOLUTE, object, kw);
        sender.Append(std::span<const u8>(data));
        sender.DoSend(TO_SELF);
    }
    static std::vector<u8> named(const std::string& protocol)
    {
        std::vector<u8> data{0, 0, static_cast<u8>(protocol.size())};
        data.insert(data.end(), protocol.begin(), protocol.end());
        return data;
    }

    // On the polled bus of the second port, in use.
    static constexpr TCmdDestObj PANEL{CD_AUX_PANEL, 0x21};
    struct AuxPanel {
        AuxPanel()
        {
            set(PANEL, CAuxCp::MpkAddr, {0, 4, 3, 2, 1});
            set(PANEL, CAuxCp::Type, named("bus"));
            set(PANEL, CAuxCp::Port, {2});
            taskDelay(600);
            set(PANEL, CAuxCp::Enable, {1});
        }
        device::BusPanel& plug() { return bus.plug(0x01020304, 24, 2); }

        device::Bus bus;
        device::BusPanel& keys = plug();
        Line<device::Bus> line{2, bus};
    };
};

}  // namespace

TEST_F(SerialRoad, AKeyOfTheSatelliteTakesItsSourceToAir)
{
    workWithServices([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj SATELLITE{CD_SATELLITE_PANEL, 1};
        constexpr u8 LEARN_1 = 22, LEARN_2 = 23;
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        set(SATELLITE, CSatPanel::Type, named("serial"));
        set(SATELLITE, CSatPanel::Port, {1});
        taskDelay(600);
        const auto toggleLearnMode = [&] {
            for (const u8 key : {LEARN_1, LEARN_2})
                satellite.press(0, key);
            for (const u8 key : {LEARN_1, LEARN_2})
                satellite.release(0, key);
            taskDelay(50);
        };
        toggleLearnMode();
        EXPECT_GT(satellite.beeps, 0);
        satellite.press(0, 3);
        taskDelay(50);
        press(PROGRAM_KEY);
        const std::string wanted = mainframe.takeCommands();
        satellite.release(0, 3);
        toggleLearnMode();
        press(PROGRAM_KEY + 1);
        taskDelay(50);
        mainframe.takeCommands();
        EXPECT_EQ(satellite.lamp(0, 3), 0);

        const u32 pressed = tickGet();
        satellite.press(0, 3);
        while (!satellite.lamp(0, 3) && tickGet() - pressed < 100)
            taskDelay(1);
        EXPECT_LT(tickGet() - pressed, 60u);
        EXPECT_NE(mainframe.takeCommands(), "");
        EXPECT_TRUE(isLit(PROGRAM_KEY));
        satellite.release(0, 3);
        EXPECT_EQ(shellCall("SatPanelSaveLearned \"user001.sat\", \"Studio 1\""), OK);
        taskDelay(60);
    });
    workWithServices([](peer::Mainframe& mainframe) {
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        press(PROGRAM_KEY + 1);
        taskDelay(600);
        mainframe.takeCommands();
        satellite.press(0, 3);
        taskDelay(60);
        EXPECT_NE(mainframe.takeCommands(), "") << "what it has learned survives a restart";
        EXPECT_TRUE(isLit(PROGRAM_KEY));
        EXPECT_TRUE(satellite.lamp(0, 3));
    });
}

TEST_F(SerialRoad, DisplaysFollowTheProgramme)
{
    workWithServices([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj DISPLAYS{CD_UMD, 0x21};
        constexpr u8 ON_ME1_PROGRAM = 0xA9;
        device::Displays displays(7);
        Line line(2, displays);
        set(DISPLAYS, CUmd::Assign, {4, ON_ME1_PROGRAM});
        set(DISPLAYS, CUmd::Port, {2});
        taskDelay(600);
        const auto ticksToFollow = [&](Address key) {
            const std::string before = displays.displays[4].text;
            const u32 taken = tickGet();
            frontPanel().key(key, true);
            while (displays.displays[4].text == before && tickGet() - taken < 100)
                taskDelay(1);
            const u32 ticks = tickGet() - taken;
            release(key);
            return ticks;
        };
        press(PROGRAM_KEY);
        taskDelay(50);
        for (const int other : {1, 2, 0})
            EXPECT_LE(ticksToFollow(Address(PROGRAM_KEY + other)), 13u) << "from the finger to the display";

        const auto ticksAfterChange = [&](u32 source) {
            const std::string before = displays.displays[4].text;
            const u32 changed = tickGet();
            mainframe.set({CD_ME1, 1}, CCrossbar::SetProgram, source);
            while (displays.displays[4].text == before && tickGet() - changed < 100)
                taskDelay(1);
            return tickGet() - changed;
        };
        for (const u32 source : {5u, 6u, 7u})
            EXPECT_LE(ticksAfterChange(source), 8u);
        press(ME1_AUTO);
        taskDelay(20);
        for (const u32 source : {8u, 5u, 6u})
            EXPECT_LE(ticksAfterChange(source), 24u) << "while it mixes";
    });
}

TEST_F(SerialRoad, AnAuxPanelOnThePolledBusSelectsItsSource)
{
    workWithServices([](peer::Mainframe& mainframe) {
        AuxPanel auxPanel;
        device::BusPanel& keys = auxPanel.keys;
        set(PANEL, CAuxCp::DelegationFunct, {0, TO_BUS, 16, 1, 1});
        taskDelay(100);
        mainframe.takeCommands();
        keys.press(5);
        taskDelay(100);
        EXPECT_NE(mainframe.takeCommands(), "");
        EXPECT_TRUE(keys.lamp(5));
        EXPECT_TRUE(keys.delegationLamp(0));
        keys.press(5, false);

        // Another device in its place goes on where the operator was.
        set(PANEL, CAuxCp::DelegationFunct, {1, TO_BUS, 16, 2, 1});
        keys.choose(1);
        taskDelay(100);
        EXPECT_TRUE(keys.delegationLamp(1));
        keys.isOff = true;
        device::BusPanel& spare = auxPanel.plug();
        taskDelay(5000);
        EXPECT_TRUE(spare.delegationLamp(1) && !spare.delegationLamp(0));

        // In another application both delegation keys choose pages. The sources are those of the third one then.
        const auto load = [&](std::initializer_list<TAuxPanelDelegation> delegations) {
            const ModelLock lock;
            CVideoObject* const panel = CDataBase::GetInstance()->GetEntryVideoObject(PANEL);
            TAuxPanelApplication application = panel->record<TAuxPanelApplication>();
            std::ranges::copy(delegations, application.delegations);
            panel->takeSettings({reinterpret_cast<const u8*>(&application), sizeof application});
        };
        load({{TO_PAGE_1, 0, 0, 0, {}}, {TO_PAGE_2, 0, 0, 0, {}}, {TO_BUS, 16, 2, 1, {}}});
        taskDelay(100);
        mainframe.takeCommands();
        spare.press(6);
        taskDelay(100);
        EXPECT_NE(mainframe.takeCommands(), "");
    });
}

// Values that came with the mainframe's files are told by nobody.
TEST_F(SerialRoad, AnAuxPanelShowsTheSourceOfAMainframeThatComesBack)
{
    workWithServices([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj CROSSBAR{CD_ME1, CCrossbar::INSTANCE};
        AuxPanel auxPanel;
        device::BusPanel& keys = auxPanel.keys;
        set(PANEL, CAuxCp::DelegationFunct, {0, TO_BUS, CROSSBAR.cd, CROSSBAR.co, CCrossbar::SetProgram});
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, u32{5});
        taskDelay(100);
        EXPECT_TRUE(keys.lamp(5));

        mainframe.plug(false);
        ASSERT_TRUE(waitFor(6000, [] { return operationPhase != OP_NORMAL; }));
        mainframe.set(CROSSBAR, CCrossbar::SetProgram, u32{6});
        mainframe.plug(true);
        ASSERT_TRUE(waitFor(6000, [] { return operationPhase == OP_NORMAL; }));
        taskDelay(100);
        EXPECT_TRUE(keys.lamp(6) && !keys.lamp(5));
    });
}
