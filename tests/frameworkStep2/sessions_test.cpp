// The whole road of a session: from the panel's queue through protocol modules and a serial line to a device, and back.
#include "peers/devices/device.h"
#include "platform/kernel/shell.h"
#include "tests/frameworkStep2/services.h"

TEST_F(RemoteServices, StartQuietlyAndAskThePanelUntilItAnswers)
{
    live([this] {
        install();
        PanelEnd panel;
        panel.grants = false;
        ASSERT_EQ(shellCall("RseStart 0"), OK);
        // next() hands out neither requests nor tickles, so an empty result means that nothing
        // else came in 1000 ticks, while take() counted the requests that it left unanswered.
        EXPECT_FALSE(panel.next(1000));
        EXPECT_GE(panel.requests, 6);
        EXPECT_EQ(takePrinted().find("setup complete"), std::string::npos);
        panel.grants = true;
        EXPECT_FALSE(panel.next(5000));
        EXPECT_GE(panel.tickles, 2) << "so the panel knows that it is ready";
        const auto list = panel.ask(2, 64, 1);
        ASSERT_TRUE(list);
        EXPECT_EQ(list->code, 65);
        EXPECT_EQ(list->segment, 1);
        // The first byte counts the four names, which take 17 + 14 + 11 + 11 = 53 bytes with their
        // zeros. The length is given because the string would otherwise end at the first zero,
        // after 16 characters.
        EXPECT_EQ(list->params, "\x04" + std::string("/satpanel/serial\0/auxcp/serial\0/auxcp/bus\0/umd/umd3a\0", 53));
    });
}

TEST_F(RemoteServices, CarryAPressToThePanelAndItsLampBack)
{
    liveWithServices([](PanelEnd& panel) {
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        // The name is written with capitals here and in small letters in the other tests; both
        // must open the same protocol.
        EXPECT_EQ(panel.open(3, "/SatPanel/Serial", {1}), 0);
        EXPECT_TRUE(panel.activate(3));
        EXPECT_EQ(panel.nextData(3, 1000), "*");
        satellite.press(0, 5);
        const u32 pressed = tickGet();
        EXPECT_EQ(panel.nextData(3, 100), bytes({'P', 0, 5}));
        EXPECT_LE(tickGet() - pressed, 10u);
        panel.sendData(3, bytes({'L', 0, 5, 1}));
        panel.sendData(3, bytes({'t', 0, 2, 'C', 'A', 'M', '1', 0}));
        panel.sendData(3, bytes({'g', 0}));
        // sendData() doesn't wait for the device. The answer to the last of the three messages is
        // awaited first, so that the lamp and the text are looked at after the device has had
        // them.
        EXPECT_EQ(panel.nextData(3, 100), bytes({'g', 1, 1}));
        EXPECT_EQ(satellite.lamp(0, 5), 1);
        EXPECT_EQ(satellite.text(0, 2), "CAM1");

        EXPECT_TRUE(panel.terminate(3));
        // The device goes on sending after the end of its session, but its key must not reach the
        // panel any more.
        satellite.press(0, 6);
        EXPECT_EQ(panel.nextData(3, 400), "");
        EXPECT_FALSE(panel.activate(3)) << "there is no such session";
    });
}

TEST_F(RemoteServices, ABadLineLosesNothing)
{
    liveWithServices([](PanelEnd& panel) {
        device::Satellite satellite({}, 7);
        Line line(2, satellite);
        ASSERT_EQ(panel.open(1, "/satpanel/serial", {2}), 0);
        ASSERT_TRUE(panel.activate(1));
        EXPECT_EQ(panel.nextData(1, 1000), "*");
        line.worst = 20;
        // Each round waits for its own key before the next one is pressed, so a key that is lost,
        // doubled or out of order fails in the round where it shows. The lamp takes the number of
        // the round, and its last value must be 100.
        for (u8 round = 1; round <= 100; round++) {
            satellite.press(0, round);
            panel.sendData(1, bytes({'L', 0, 5, round}));
            ASSERT_EQ(panel.nextData(1, 2000), bytes({'P', 0, round}));
        }
        // The last key may arrive before the last lamp message has reached the device, so the line
        // gets another 400 ticks.
        panel.next(400);
        EXPECT_EQ(satellite.lamp(0, 5), 100);

        line.worst = 0;
        line.isCut = true;
        // Nothing is read between these 50 messages; they fit into the queue of 64 even if the
        // board takes none of them meanwhile.
        for (u8 round = 1; round <= 50; round++)
            panel.sendData(1, bytes({'L', 0, 5, round}));
        satellite.press(0, 9);
        // Neither the key nor a sign of the device may come while the line is cut. Once it is
        // whole again, the first data must be the device's greeting.
        EXPECT_EQ(panel.nextData(1, 4000), "");
        line.isCut = false;
        EXPECT_EQ(panel.nextData(1, 1000), "*") << "and not the key that was pressed long ago";
    });
}

TEST_F(RemoteServices, DisplaysComeBackWithWhatTheyShowed)
{
    liveWithServices([](PanelEnd& panel) {
        auto displays = std::make_unique<device::Displays>(u16(7));
        ASSERT_EQ(panel.open(1, "/umd/umd3a", {2}), 0);
        ASSERT_TRUE(panel.activate(1));
        // A count of 2 is followed by two entries, each with the number of a display, eight
        // characters and a zero: display 0 gets CAM1 and display 95 gets REPLAY. The next two
        // messages hold one entry each, for the LEDs and the blinking of display 95.
        panel.sendData(1, bytes({3, 0, 2, 0}) + "  CAM1  " + bytes({0, 95}) + " REPLAY " + bytes({0}));
        panel.sendData(1, bytes({3, 1, 1, 95, 1}));
        panel.sendData(1, bytes({3, 2, 1, 95, 0x81, 0xB8}));
        panel.next(2000);
        // The displays are connected only now, 2000 ticks after the data was sent. What they show
        // must therefore come from what the board has kept, as the panel doesn't send it again.
        Line line(2, *displays);
        panel.next(1000);
        EXPECT_EQ(displays->displays[0].text, "  CAM1  ");
        EXPECT_EQ(displays->displays[95].text, " REPLAY ");
        EXPECT_EQ(displays->displays[95].leds, 1);
        EXPECT_EQ(displays->displays[95].blinking, 0x81);
    });
}

TEST_F(RemoteServices, NothingIsLeftOfTenThousandSessions)
{
    liveWithServices([this](PanelEnd& panel) {
        // A fixed seed, so a failure comes back in the same round on the next run.
        std::mt19937 chance(3);
        device::Satellite satellite({}, 7);
        Line line(1, satellite);
        // One session is opened and ended before the count is taken, so that whatever the first
        // use leaves in place for good belongs to the state before as well.
        ASSERT_EQ(panel.open(1, "/satpanel/serial", {1}), 0);
        ASSERT_TRUE(panel.terminate(1));
        takePrinted();
        shellCall("ShowAllCeps");
        const std::string before = takePrinted();
        for (int round = 0; round < 10000; round++) {
            // Runs through the sessions 1 to 19 and starts again: round 18 gives 19, round 19
            // gives 1.
            const u8 session = u8(1 + round % 19);
            switch (chance() % 5) {
            case 0:
                ASSERT_EQ(panel.open(session, "/satpanel/unknown", {1}), 4);
                break;
            case 1:
                ASSERT_EQ(panel.open(session, "/satpanel/serial", {5}), 2) << "there is no such port";
                break;
            case 2:  // the panel gives it up and asks again
                ASSERT_EQ(panel.open(session, "/satpanel/serial", {1}), 0);
                // The session is still open when it is opened again, perhaps with another
                // protocol. Both must succeed, and the single terminate() has to clear away what
                // either of them took.
                ASSERT_EQ(panel.open(session, chance() % 2 ? "/umd/umd3a" : "/satpanel/serial", {1}), 0);
                ASSERT_TRUE(panel.terminate(session));
                break;
            // Takes 3 and 4, so two rounds in five are plain sessions, and about half of those end
            // without ever having been activated.
            default:
                ASSERT_EQ(panel.open(session, "/satpanel/serial", {1}), 0);
                if (chance() % 2) {
                    ASSERT_TRUE(panel.activate(session));
                }
                ASSERT_TRUE(panel.terminate(session)) << round;
            }
        }
        takePrinted();
        shellCall("ShowAllCeps");
        // The listing must be the same to the letter, so a single endpoint left over from any of
        // the rounds would show.
        EXPECT_EQ(takePrinted(), before);
        shellCall("ShowRSESessions");
        // The listing has to end with its heading: a session that was left would add a row below
        // it.
        EXPECT_TRUE(takePrinted().ends_with("subscriber\n\n"));
        shellCall("ShowCsmPoolContents");
        taskDelay(10);
        EXPECT_TRUE(takePrinted().ends_with("sourceName destName\n"));
        EXPECT_EQ(panel.open(1, "/satpanel/serial", {1}), 0);
        EXPECT_TRUE(panel.activate(1));
        satellite.press(0, 1);
        EXPECT_NE(panel.nextData(1, 1000), "") << "the device is served as ever";
    });
}
