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
#include "tests/places.h"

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

    static void startSatellite()
    {
        set(CSatPanel::ADDRESS, CSatPanel::Type, named("serial"));
        set(CSatPanel::ADDRESS, CSatPanel::Port, {1});
        taskDelay(600);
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

// The far end of a line, with a device that may be switched off.
struct Place {
    explicit Place(int port) : line(port, *this) {}

    void take(std::string_view bytes) { device ? device->take(bytes) : void(); }
    std::string give() { return device ? device->give() : ""; }
    void tick() { device ? device->tick() : void(); }

    std::unique_ptr<device::Plugged> device;
    Line<Place> line;
};

class Switching : public SerialRoad, public testing::WithParamInterface<int> {
protected:
    static constexpr TCmdDestObj SATELLITE{CD_SATELLITE_PANEL, 1}, DISPLAYS{CD_UMD, 0x21};
    static constexpr u8 LEARNED = 3, ON_AIR = 0xA0, PORT = 1;  // each object's keyword for its port
    enum Kind { SATELLITE_PANEL, KEYS, BUS, TEXTS };

    unsigned any(unsigned count) { return chance() % count; }

    std::unique_ptr<device::Plugged> make(Kind kind)
    {
        const u16 firstNumber = static_cast<u16>(chance());
        if (kind == SATELLITE_PANEL)
            return std::make_unique<device::Satellite>(device::Satellite::Size{}, firstNumber);
        if (kind == KEYS)
            return std::make_unique<device::AuxPanel>(24, 4, firstNumber);
        if (kind == TEXTS)
            return std::make_unique<device::Displays>(firstNumber);
        auto bus = std::make_unique<device::Bus>();
        bus->plug(0x01020304);
        return bus;
    }

    // Perhaps in the middle of a lesson.
    void switchOff(Place& place)
    {
        if (any(2))
            use(place, "learn", 0);
        place.device = nullptr;
    }

    // The line is cut or plugged, the device switched, the session ended or begun, or a key is held from now on.
    void disturb(Place& place, Kind kind, TCmdDestObj object, u8 port)
    {
        const unsigned what = any(4);
        if (what == 0)
            place.line.isCut = !place.line.isCut;
        else if (what == 1 && place.device)
            switchOff(place);
        else if (what == 1)
            place.device = make(kind);
        else if (what == 2)
            set(object, PORT, {any(2) ? port : u8{0}});
        else if (place.device)
            place.device->use("hold", 0, LEARNED, 0);
        taskDelay(1 << any(14));  // up to a minute
    }
    void settle(Place& place, Kind kind, TCmdDestObj object, u8 port)
    {
        place.line.isCut = false;
        if (!place.device)
            place.device = make(kind);
        if (CDataBase::GetInstance()->GetEntryVideoObject(object)->value(PORT) != port)
            set(object, PORT, {port});
    }

    static void use(Place& place, const char* control, int first, int second = 0)
    {
        place.device->use(control, first, second, 0);
        taskDelay(100);
    }
    static void teach(Place& satellite)
    {
        use(satellite, "learn", 0);
        use(satellite, "hold", 0, LEARNED);
        press(PROGRAM_KEY);
        use(satellite, "release", 0, LEARNED);
        use(satellite, "learn", 0);
        EXPECT_EQ(shellCall("SatPanelSaveLearned \"user001.sat\", \"Studio 1\""), OK);
    }

    std::mt19937 chance{static_cast<unsigned>(GetParam())};
};
INSTANTIATE_TEST_SUITE_P(Seed, Switching, testing::Range(1, 7));

}  // namespace

TEST_P(Switching, WhateverHappenedTheDevicesWorkFortySecondsLater)
{
    workWithServices([this](peer::Mainframe&) {
        constexpr int FORTY_SECONDS = 8000, ROUNDS = 8;
        const Kind kind = std::array{KEYS, BUS, TEXTS}[GetParam() % 3];
        const TCmdDestObj object = kind == TEXTS ? DISPLAYS : PANEL;
        set(SATELLITE, CSatPanel::Type, named("serial"));
        set(PANEL, CAuxCp::MpkAddr, {0, 4, 3, 2, 1});
        set(PANEL, CAuxCp::Type, named(kind == BUS ? "bus" : "serial"));
        set(PANEL, CAuxCp::Enable, {1});
        set(PANEL, CAuxCp::DelegationFunct, {0, TO_BUS, CD_AUX_BUS, 1, 1});
        set(DISPLAYS, CUmd::Assign, {0, ON_AIR});
        Place first(1), second(2);
        for (int round = 0; round < ROUNDS && !HasFailure(); ++round) {
            SCOPED_TRACE("round " + std::to_string(round));
            for (unsigned left = 1 + any(5); left > 0; --left)
                any(2) ? disturb(first, SATELLITE_PANEL, SATELLITE, 1) : disturb(second, kind, object, 2);
            settle(first, SATELLITE_PANEL, SATELLITE, 1);
            settle(second, kind, object, 2);
            taskDelay(FORTY_SECONDS);

            if (CSatPanel::find()->map().IsLearnMode())  // as before it was switched off
                use(first, "learn", 0);
            if (round == 0)
                teach(first);
            press(PROGRAM_KEY + 1);
            look();
            EXPECT_EQ(first.device->look().substr(0, 6), "lamps,");
            use(first, "press", 0, LEARNED);
            EXPECT_TRUE(isLit(PROGRAM_KEY));
            EXPECT_EQ(first.device->look().substr(0, 9), "lamps 0/3");

            const int source = 5 + round;
            use(second, "press", kind == BUS ? 0 : source, source);
            const std::string shown = second.device->look(), lit = "lamps " + std::to_string(source);
            if (kind != TEXTS) {
                EXPECT_TRUE(shown.ends_with(lit + (kind == BUS ? " delegations 0" : ", delegations 0"))) << shown;
                continue;
            }
            const CUmd* const displays = CDataBase::GetInstance()->GetEntry(DISPLAYS);
            const auto& text = displays->contentOf(0).text;
            EXPECT_NE(shown.find('"' + std::string(text.data(), text.size()) + '"'), shown.npos) << shown;
        }
    });
}

TEST_F(SerialRoad, AKeyOfTheSatelliteTakesItsSourceToAir)
{
    workWithServices([](peer::Mainframe& mainframe) {
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        startSatellite();
        satellite.toggleLearning();
        taskDelay(50);
        EXPECT_GT(satellite.beeps, 0);
        satellite.press(0, 3);
        taskDelay(50);
        press(PROGRAM_KEY);
        const std::string wanted = mainframe.takeCommands();
        satellite.release(0, 3);
        satellite.toggleLearning();
        taskDelay(50);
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

TEST_F(SerialRoad, ALeverOfTheSatelliteLeadsThePicture)
{
    workWithServices([](peer::Mainframe&) {
        constexpr Address LEVER = 0x1100, NEXT_ON_PRESET = 0x1057, NEXT_ON_PROGRAM = PROGRAM_KEY + 1;
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        startSatellite();
        satellite.toggleLearning();
        satellite.move(0, 0, satellite.FADER_END / 2);
        taskDelay(50);
        move(LEVER, electronics::FADER_MIDDLE);
        move(LEVER, 0);
        satellite.toggleLearning();
        satellite.move(0, 0, 0);
        taskDelay(50);

        press(PROGRAM_KEY);
        press(NEXT_ON_PRESET);
        satellite.move(0, 0, satellite.FADER_END);
        taskDelay(50);
        look();
        EXPECT_TRUE(isLit(NEXT_ON_PROGRAM));
        EXPECT_FALSE(isLit(PROGRAM_KEY));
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
            EXPECT_LE(ticksToFollow(Address(PROGRAM_KEY + other)), 15u) << "from the finger to the display";

        const auto ticksAfterChange = [&](u32 source) {
            const std::string before = displays.displays[4].text;
            const u32 changed = tickGet();
            mainframe.set({CD_ME1, 1}, CCrossbar::SetProgram, source);
            while (displays.displays[4].text == before && tickGet() - changed < 100)
                taskDelay(1);
            return tickGet() - changed;
        };
        for (const u32 source : {5u, 6u, 7u})
            EXPECT_LE(ticksAfterChange(source), 14u);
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

        // The panel goes while its key is held. When it is back, the key works at once.
        keys.isOff = true;
        taskDelay(1000);
        keys.isOff = false;
        taskDelay(1500);
        mainframe.takeCommands();
        keys.press(5);
        taskDelay(100);
        EXPECT_NE(mainframe.takeCommands(), "");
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

        // A key that chooses a page becomes one without a function.
        for (const u8 function : {TO_PAGE_1, NOT_DELEGATED}) {
            set(PANEL, CAuxCp::DelegationFunct, {1, function});
            spare.choose(1);
            taskDelay(100);
            EXPECT_EQ(spare.delegationLamp(1), function == TO_PAGE_1);
        }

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
