// The polled bus: its frames, its devices and the passes in which they are asked.
#include "frameworkStep2/mpk/supervisor.h"
#include "frameworkStep2/protocol_driver.h"
#include "peers/devices/bus.h"
#include "tests/frameworkStep2/services.h"

namespace {

// Plays both far ends of the polled bus: a bus with panels plugged into it, and a bare wire on
// which frames are compared byte by byte. The scenes start with running services, and liveWithBus
// also opens a session so that the driver is loaded before the supervisor is asked for. A scene
// sends something, lets ticks pass, then looks at what Wire, Told or Noting has gathered: frames,
// reports on a session, calls to a device. The waits belong to the expectations, so changing one
// may change which frames are seen.
class PolledBus : public RemoteServices {
protected:
    // With the driver of the bus loaded, as an application does it.
    void liveWithBus(const std::function<void(PanelEnd&, CMpkSupvis&)>& scene)
    {
        liveWithServices([&](PanelEnd& panel) {
            ASSERT_EQ(panel.open(19, "/auxcp/bus", {2}), 0);
            scene(panel, *CMpkSupvis::GetInstance());
        });
    }
};

// A report is kept as object, code, length and extra, without its payload. With code 1 the tests
// read extra 1 as found and extra 0 as lost.
struct Told final : CCallback {
    void OnSessionMsg(s32 objectId, u8 code, u8*, u8 length, u8 extra) override
    {
        messages.push_back({objectId, code, length, extra});
    }
    void ShowStatus() override {}
    std::vector<std::array<int, 4>> messages;
};

// Once AssignDevice has accepted it, the supervisor owns it and deletes it in DeassignDevice or
// KillApplication, so a test must look into it before that.
struct Noting : CMpkDevice {
    // One step of the cycle is four ticks, as KeepsItsCycleWhenItIsFull measures. With 1000 a
    // device is due after 4000 ticks, which keeps repeated polls out of scenes that compare exact
    // frames.
    explicit Noting(int cycle) { param.pCycle = param.uCycle = cycle; }
    ~Noting() override { ++released; }
    void OnResponse(TMpkMessage*) override { ++responses; }
    void OnCommand(TMpkCommand* command) override { commands.push_back(command->command); }
    void OnHostMsg(u8*) override {}
    void OnUpdate() override { ++updates; }
    void OnInit() override
    {
        ++inits;
        // Empty unless a scene sets it, and calling an empty std::function throws.
        if (atInit)
            atInit();
    }
    void ShowStatus() override {}

    int responses = 0, updates = 0, inits = 0;
    std::vector<int> commands;
    std::function<void()> atInit;
    // Nothing here sets it back, so the tests that compare it with an exact number rely on
    // starting at zero.
    static inline int released = 0;
};

// A driver whose answer tells nothing of what it has sent.
struct Quiet : CProtocolDrv {
    using CProtocolDrv::CProtocolDrv;
    // The new driver is not stored here; its constructor has to make it known to the port.
    int AddPlugIn(u32 itsPort) override
    {
        new Quiet(itsPort, name);
        return 0;
    }
    u16 TxMessage(u8*, u8) override { return 0; }
};

// What the supervisor sends, frame by frame, to a device that may answer.
class Wire {
public:
    // Cables are numbered from 1, the supervisor's ports from 0: Wire(3) hears port 2.
    explicit Wire(int port) : cable(board::serial(port)) {}

    std::vector<std::string> take()
    {
        std::vector<std::string> frames;
        const std::string arrived = cable.take();
        unframer.take({reinterpret_cast<const u8*>(arrived.data()), arrived.size()},
                      [&](std::span<const u8> frame) { frames.emplace_back(frame.begin(), frame.end()); });
        return frames;
    }
    void send(const std::string& message)
    {
        const auto framed = line::frame({reinterpret_cast<const u8*>(message.data()), message.size()});
        cable.send(std::string(framed.begin(), framed.end()));
    }

private:
    board::Cable& cable;
    // Shared by successive calls of take, so that a frame can end in a later call than it began.
    line::Unframer unframer;
};

}  // namespace

TEST_F(PolledBus, CarriesKeysAndLampsOfAPanel)
{
    liveWithServices([](PanelEnd& panel) {
        device::Bus bus;
        device::BusPanel& keys = bus.plug(0x01020304, 24, 4);
        Line line(2, bus);
        ASSERT_EQ(panel.open(4, "/auxcp/bus", {2}), 0);
        ASSERT_TRUE(panel.activate(4));
        // The last four bytes are the number of the device, lowest byte first: 4, 3, 2, 1 finds
        // the panel plugged in as 0x01020304. On the bus itself the highest byte goes first, as
        // FramesAreExact shows.
        panel.sendData(4, bytes({2, 1, 2, 4, 3, 2, 1}));
        EXPECT_EQ(panel.nextData(4, 1000), bytes({2, 24, 4, 24}));
        EXPECT_EQ(panel.nextData(4, 60), bytes({3, 0}) + std::string(24, '\0'));
        EXPECT_EQ(panel.nextData(4, 60), bytes({3, 1}) + std::string(4, '\0'));
        keys.press(7);
        std::string held = bytes({3, 0}) + std::string(24, '\0');
        // After two bytes of header comes one byte for each key, so key 7 is at index 9.
        held[2 + 7] = 1;
        EXPECT_EQ(panel.nextData(4, 60), held);
        std::string lamps = bytes({3, 0}) + std::string(100, '\0');
        lamps[2 + 7] = lamps[2 + 90] = 1;
        panel.sendData(4, lamps);
        panel.sendData(4, bytes({3, 1, 0, 0, 1}));
        panel.next(60);
        EXPECT_TRUE(keys.lamp(7) && keys.lamp(90) && !keys.lamp(8));
        EXPECT_TRUE(keys.delegationLamp(2));

        // The panel has to be missed before the next message is sent. The services must then keep
        // the state of the lamps until polling finds the panel again.
        keys.isOff = true;
        panel.next(1000);
        panel.sendData(4, bytes({3, 1, 1, 0, 0}));
        keys.isOff = false;
        panel.next(1000);
        EXPECT_TRUE(keys.delegationLamp(0) && !keys.delegationLamp(2)) << "shown when it is found again";
        EXPECT_TRUE(panel.terminate(4));
    });
}

TEST_F(PolledBus, FramesAreExact)
{
    liveWithBus([](PanelEnd&, CMpkSupvis& supervisor) {
        Wire wire(3);
        Told told;
        auto* const device = new Noting(1000);
        const int id = supervisor.AssignDevice(1, "TEST", 0x01020304, 2, 0, &told, device);
        EXPECT_EQ(id, 0);
        taskDelay(200);
        // The second byte counts what follows it, checksum included, here 7. The checksum brings
        // the sum of the frame to a multiple of 256: 0xFF + 7 + 0 + 1 + 2 + 3 + 4 + 0 + 0xF0 =
        // 0x200.
        EXPECT_EQ(wire.take(), std::vector{bytes({0xFF, 7, 0, 1, 2, 3, 4, 0, 0xF0})});
        taskDelay(400);
        EXPECT_EQ(wire.take(), std::vector{bytes({0, 0xFF})});
        taskDelay(10);

        // An answer that comes too late lets the next command wait longer, not this one.
        wire.send(bytes({4, 0, 0, 0}));
        taskDelay(5);
        EXPECT_TRUE(told.messages.empty());
        // Both commands are queued before an answer comes, but the second may go out only after
        // the first is answered. That answer also leads to OnInit and to the report that the
        // device is found.
        supervisor.MainReset(2, 0);
        supervisor.MainInitRespCmd(2, 0);
        taskDelay(2);
        EXPECT_EQ(wire.take(), std::vector{bytes({0, 2, 1, 0xFD})}) << "one at a time";
        wire.send(bytes({4, 0, 0, 0}));
        taskDelay(5);
        EXPECT_EQ(wire.take(), std::vector{bytes({0, 6, 4, 1, 0, 0, 0, 0xF5})});
        EXPECT_EQ(device->inits, 1);
        EXPECT_EQ(told.messages, (std::vector<std::array<int, 4>>{{id, 1, 0, 1}}));
        wire.send(bytes({2, 0, 1, 1, 9}));
        taskDelay(5);
        EXPECT_EQ(device->responses, 1);

        // The length counts a checksum that the caller does not supply: 3 stands for command,
        // argument and checksum. The array with length 19 ends after three bytes, so it must be
        // refused before its contents are read.
        const u8 low[] = {0, 3, 0x10, 5}, high[] = {0, 3, 0x11, 6}, tooLong[] = {0, 19, 0};
        EXPECT_EQ(supervisor.SendCtrlObjectMpkMsg(id, 0, tooLong), -1);
        // No tick passes between these calls, yet the first low frame is already on its way. The
        // urgent one can therefore overtake only the second.
        for (const auto& [queue, frame] : {std::pair(0, low), {0, low}, {1, high}})
            EXPECT_EQ(supervisor.SendCtrlObjectMpkMsg(id, u8(queue), frame), 0);
        std::string commands;
        for (int answered = 0; answered < 3; answered++) {
            taskDelay(3);
            for (const std::string& frame : wire.take())
                commands += frame.substr(2, 2);
            wire.send(bytes({4, 0, 0, 0}));
        }
        EXPECT_EQ(commands, bytes({0x10, 5, 0x11, 6, 0x10, 5})) << "the urgent one overtakes";

        // Three commands without an answer, and it is lost.
        for (int lost = 0; lost < 3; lost++) {
            // Looked at before each sending, so it also proves that one or two unanswered commands
            // do not yet count as a loss.
            EXPECT_EQ(told.messages.size(), 1u);
            supervisor.SendCtrlObjectMpkMsg(id, 0, low);
            taskDelay(20);
        }
        EXPECT_EQ(told.messages.back(), (std::array<int, 4>{id, 1, 0, 0}));
        EXPECT_EQ(supervisor.DeassignDevice(1, "TEST", 0x01020304, 2), 0);
        EXPECT_EQ(Noting::released, 1);
    });
}

TEST_F(PolledBus, WhatADeviceIsSentWhileItIsHeardWaitsForItsTurn)
{
    liveWithBus([](PanelEnd&, CMpkSupvis& supervisor) {
        constexpr u8 OWN = 7, CONNECTION = 1;
        Wire wire(3);
        Told told;
        auto* const device = new Noting(1000);
        const int id = supervisor.AssignDevice(1, "TEST", 0x01020304, 2, 0, &told, device);
        // Setting it after AssignDevice is early enough, because OnInit waits for the first
        // answer, which the wire sends further down.
        device->atInit = [&] {
            const u8 low[] = {0, 2, 0x10}, high[] = {0, 2, 0x11};
            supervisor.SendCtrlObjectMpkMsg(id, 0, low);
            supervisor.SendCtrlObjectMpkMsg(id, 1, high);
            supervisor.SendObjectSessionMsg(id, OWN, nullptr, 0, 0);
        };
        taskDelay(200);
        supervisor.MainReset(2, 0);
        taskDelay(2);
        // Drops the frames sent so far, so that the next take shows only what the answer sets off.
        wire.take();
        wire.send(bytes({4, 0, 0, 0}));
        taskDelay(3);
        // Here neither frame was under way when the other was queued, so the urgent one wins
        // although it was handed over second.
        EXPECT_EQ(wire.take(), std::vector{bytes({0, 2, 0x11, 0xED})}) << "the urgent one first";
        // OnInit runs before the device is reported as found, so the callback hears the device's
        // own message first.
        EXPECT_EQ(told.messages, (std::vector<std::array<int, 4>>{{id, OWN, 0, 0}, {id, CONNECTION, 0, 1}}));
    });
}

// The panel tells ten panels of each new source. They get it one after the other, and all other devices at once.
TEST_F(PolledBus, ManyPanelsLeaveMessagesForOtherDevices)
{
    liveWithServices([](PanelEnd& panel) {
        constexpr u8 PANELS = 10, SOURCES = 14, OTHER = 30;
        constexpr int TENTH_OF_A_SECOND = 20, THREE_SECONDS = 600;
        device::Bus bus;
        device::AuxPanel other(24, 4, 7);
        Line first(1, other);
        Line second(2, bus);
        std::vector<device::BusPanel*> panels;
        for (u8 session = 1; session <= PANELS; session++) {
            panels.push_back(&bus.plug(session));
            ASSERT_EQ(panel.open(session, "/auxcp/bus", {2}), 0);
            ASSERT_TRUE(panel.activate(session));
            panel.sendData(session, bytes({2, 1, 2, session, 0, 0, 0}));
        }
        ASSERT_EQ(panel.open(OTHER, "/auxcp/serial", {1}), 0);
        ASSERT_TRUE(panel.activate(OTHER));
        // Takes the messages of the start until three seconds pass without one, so that they do
        // not disturb the timing below.
        while (panel.next(THREE_SECONDS)) {
        }
        // Each source brings ten messages for the bus within 20 ticks, 140 in all. The bus may lag
        // behind until the end, but the panel on the other port must show its lamp each time.
        for (u8 source = 0; source < SOURCES; source++) {
            std::string lamps = bytes({3, 0}) + std::string(100, '\0');
            lamps[2u + source] = 1;
            for (u8 session = 1; session <= PANELS; session++)
                panel.sendData(session, lamps);
            panel.sendData(OTHER, lamps);
            taskDelay(TENTH_OF_A_SECOND);
            EXPECT_TRUE(other.lamp(source)) << int{source};
        }
        taskDelay(THREE_SECONDS);
        for (const device::BusPanel* const each : panels)
            EXPECT_TRUE(each->lamp(SOURCES - 1));
    });
}

TEST_F(PolledBus, AnswersAForeignController)
{
    liveWithBus([](PanelEnd&, CMpkSupvis& supervisor) {
        Wire wire(1);
        Told told;
        auto* const device = new Noting(10);
        EXPECT_EQ(supervisor.AssignDevice(1, "TEST", 0x01020304, 0, 1, &told, device), -1) << "the port's mode differs";
        EXPECT_EQ(supervisor.SetTributaryMode(0, 1, nullptr), 0);
        // The refused call has left the device with the caller, so the same one can be offered
        // again.
        const int id = supervisor.AssignDevice(1, "TEST", 0x01020304, 0, 1, &told, device);
        ASSERT_GE(id, 0);
        taskDelay(200);
        const auto hear = [&](const std::string& frame) {
            wire.send(frame);
            taskDelay(5);
        };
        // Address 5 means nothing to the device yet. The second frame gives 5 to another device,
        // 9, 9, 9, 9, and only the third names this one, after which the same command is taken.
        hear(bytes({5, 3, 0x20, 1, 0}));
        hear(bytes({0xFF, 7, 0, 9, 9, 9, 9, 5, 0}));
        EXPECT_TRUE(device->commands.empty());
        hear(bytes({0xFF, 7, 0, 1, 2, 3, 4, 5, 0}));
        hear(bytes({5, 3, 0x20, 1, 0}));
        // The frame that gives the address is itself passed on, as command 0.
        EXPECT_EQ(device->commands, (std::vector{0, 0x20}));
        EXPECT_EQ(device->inits, 1);
        // The second and last bytes are filled in on sending: the address 5 and the checksum. The
        // leading 2 is not part of the sum: 5 + 7 + 0xF4 = 0x100.
        const u8 answer[] = {2, 0, 7, 0};
        EXPECT_EQ(supervisor.SendTribObjectMpkMsg(id, answer, 4), 0);
        taskDelay(5);
        EXPECT_EQ(wire.take(), std::vector{bytes({2, 5, 7, 0xF4})});
        // The pointer is dropped, since the constructor enrols the driver under the name by which
        // SetTributaryMode looks for it.
        new Quiet("QUIET");
        EXPECT_EQ(supervisor.SetTributaryMode(0, 1, "QUIET"), 0);
        EXPECT_EQ(supervisor.SendTribObjectMpkMsg(id, answer, 4), 0);
        taskDelay(5);
        EXPECT_EQ(wire.take().size(), 1u) << "the port keeps its driver until it is set up again";
        // With the controller silent the device is reported lost and no longer listens to address
        // 5, so the next command leaves the count at 2.
        taskDelay(620);
        EXPECT_EQ(told.messages, (std::vector<std::array<int, 4>>{{id, 1, 0, 1}, {id, 1, 0, 0}}));
        hear(bytes({5, 3, 0x21, 1, 0}));
        EXPECT_EQ(device->commands.size(), 2u);
        supervisor.SetTributaryMode(0, 2, "QUIET");
        taskDelay(5);
        // TxMessage of this driver returns 0, and the call must succeed all the same.
        EXPECT_EQ(supervisor.SendTribObjectMpkMsg(id, answer, 4), 0);
    });
}

TEST_F(PolledBus, KeepsItsCycleWhenItIsFull)
{
    liveWithBus([](PanelEnd&, CMpkSupvis& supervisor) {
        constexpr int CYCLE = 60, ROUNDS = 20;
        Told told;
        device::Bus buses[3];
        std::vector<device::BusPanel*> panels;
        for (u8 port = 0; port < 3; port++)
            for (u32 device = 0; device < CMpkSupvis::SLOTS; device++) {
                // Gives each device its own number, none of them 0: device 3 on port 2 becomes
                // 0x2004.
                const u32 physical = 0x1000u * port + device + 1;
                panels.push_back(&buses[port].plug(physical));
                ASSERT_GE(supervisor.AssignDevice(7, "TEST", physical, port, 0, &told, new Noting(CYCLE)), 0);
            }
        EXPECT_EQ(supervisor.AssignDevice(7, "TEST", 0x9999, 0, 0, &told, new Noting(CYCLE)), -1) << "the port is full";
        Line first(1, buses[0]), second(2, buses[1]), third(3, buses[2]);
        taskDelay(2000);
        EXPECT_EQ(told.messages.size(), panels.size());
        // Leaves out the polls made while the devices were being found.
        for (device::BusPanel* const panel : panels)
            panel->polls = 0;
        // These are 60 * 4 * 20 = 4800 ticks, in which a device due every 240 ticks is polled 20
        // times. One more or less depends on where its cycle stands at the start.
        taskDelay(CYCLE * 4 * ROUNDS);
        for (const device::BusPanel* const panel : panels)
            EXPECT_NEAR(panel->polls, ROUNDS, 1);
        EXPECT_EQ(supervisor.KillApplication(7), 0);
        // The first call has removed the devices of application 7, so the second finds none.
        EXPECT_EQ(supervisor.KillApplication(7), -1);
        EXPECT_EQ(Noting::released, int(panels.size()));
    });
}
