/*
 * Feeds touches, clicks and raw port bytes in at one end and compares the events that come out of
 * a queue at the other, written as text. A queue has to exist before the input it is to receive;
 * take() then lets the kernel settle and empties it, so each comparison covers just what happened
 * since the one before. The tests go from coordinates and packets through calibration to callbacks
 * and full queues, and end with shared devices and a fatal log entry.
 */
#include "platform/board/sys.h"
#include "platform/graphics/screen.h"
#include "platform/io/device.h"
#include "platform/kernel/kernel.h"
#include "tests/platform/graphics/board.h"

#include <random>

namespace {

std::string take(ugl_event_q* queue)
{
    // Reading sooner could miss events still on their way. An empty result means that none came.
    kernel::settle();
    std::string all;
    ugl_event event;
    while (uglEventGet(queue, &event))
        all += textOf(event);
    return all;
}

}  // namespace

TEST(Input, EveryTouchedPixelComesBack)
{
    onScreen([](ugl_device*, ugl_input_service* service) {
        ugl_event_q* queue = uglEventQCreate(service, 100);
        std::mt19937 random(1);
        for (int turn = 0; turn < 300; ++turn) {
            // The first two turns are the corners 0,0 and 639,479. The fixed seed makes the other
            // points the same in every run.
            const int x = turn < 2 ? turn * 639 : static_cast<int>(random() % 640);
            const int y = turn < 2 ? turn * 479 : static_cast<int>(random() % 480);
            screen::touch(x, y);
            screen::lift();
            const std::string at = std::to_string(x) + "," + std::to_string(y);
            ASSERT_EQ(take(queue), at + ":1/1 " + at + ":0/1 ");
        }
        EXPECT_EQ(lastPs2ModeAbsolute, 1);
    });
}

TEST(Input, PacketsBecomePositionsAndMotions)
{
    struct Case {
        const char* what;
        int absolute;  // ps2modeAbsolute
        const char* port;
        // Strings with a length, since packets contain zero bytes. In 0xA0 each of the two upper
        // pairs of bits is 2, so both coordinates are 2 * 256 = 512, about half of 1023: the
        // middle. Motions count upwards while y counts downwards: a mouse's 1 and 2 sum to 3 and
        // take y from 240 to 237, and a touch screen's 0xFF is -1, doubled, and takes it to 242.
        std::string bytes, events;
    };
    using namespace std::string_literals;
    // Limits 0 to 1023, as the driver has them before the menu loads its calibration. The pointer starts at 320, 240.
    const Case cases[]{
        {"middle of the screen", 1, "/pointer/0", "\xA0\x00\x00"s, "320,240:1/1 "},
        {"released, beyond the last pixel", 1, "/pointer/0", "\xF1\xFF\xFF"s, "639,479:0/0 "},
        {"a touch screen's motions count double", 1, "/pointer/0", "\x08\x05\xFF"s, "330,242:0/0 "},
        {"an incomplete packet waits", 1, "/pointer/0", "\xA0\x00"s, ""},
        {"a mouse's motions are summed", 0, "/pointer/0", "\x08\x01\x01\x08\x02\x02"s, "323,237:0/0 "},
        {"a press comes with the motion, the release by itself", 0, "/pointer/0",
         "\x08\x01\x01\x09\x02\x02\x08\x03\x00"s, "323,237:1/1 326,237:0/1 "},
        {"bytes before a packet are dropped", 0, "/pointer/0", "\x01\x02\x08\x00\x80"s, "320,112:0/0 "},
        {"a USB mouse", 1, "/usbMo/0", "\x0A\x01\x01\x08\x00\x00"s, "321,239:2/2 321,239:0/2 "},
    };
    onBoard([&] {
        for (const Case& each : cases) {
            SCOPED_TRACE(each.what);
            // Set before the layer comes up. Each case starts the layer anew, so the half packet
            // of one can't run into the next.
            ps2modeAbsolute = each.absolute;
            uglInitialize();
            ugl_input_service* service = nullptr;
            uglDriverFind(UGL_INPUT_SERVICE, 0, &service);
            // Puts the pointer in a known place. The queue is created only afterwards and doesn't
            // get this event.
            const ugl_input_msg centre{UGL_POINTER_INPUT, nullptr, 0, 1, 320, 240};
            uglInputMsgPost(service, &centre);
            ugl_event_q* queue = uglEventQCreate(service, 100);
            io::portFeed(each.port, each.bytes.data(), static_cast<int>(each.bytes.size()));
            EXPECT_EQ(take(queue), each.events);
            uglEventQDestroy(queue);
            uglDeinitialize();
        }
        ps2modeAbsolute = 1;
    });
}

TEST(Input, CalibrationCapturesRawPointsAndSurvivesEqualLimits)
{
    onScreen([](ugl_device*, ugl_input_service* service) {
        ugl_event_q* queue = uglEventQCreate(service, 100);
        ps2ts_cal.active = 1;
        ps2ts_cal.xyswap = 1;
        ps2ts_cal.state = 1;
        io::portFeed("/pointer/0", "\x50\x0A\x14", 3);  // 266, 276
        // The axes are swapped for the position: x is (276 - 50) * 640 / 900 = 160 and y is (266 -
        // 50) * 480 / 900 = 115. The captured point stays as it was read, under the index in
        // `state`.
        EXPECT_EQ(take(queue), "160,115:1/1 ");
        EXPECT_EQ(ps2ts_cal.calX[1], 266);
        EXPECT_EQ(ps2ts_cal.calY[1], 276);

        ps2ts_cal.state = 3;  // no such point
        // This leaves no range to scale by. The pointer then keeps both its coordinates, though
        // the packet has others.
        ps2ts_cal.maxX = ps2ts_cal.minX;
        io::portFeed("/pointer/0", "\x50\x00\x00", 3);
        EXPECT_EQ(take(queue), "160,115:1/0 ");
    });
}

TEST(Input, CallbacksSeeEventsFirstAndQueuesKeepPresses)
{
    static int rightClicks;
    rightClicks = 0;
    onScreen([](ugl_device*, ugl_input_service* service) {
        ugl_event_handler* handler = nullptr;
        uglEventHandlerGet(service, &handler);
        // Has no captures, so that it can be passed as a plain function; hence the static counter.
        // `consume` is the pointer given when chaining, and a result of 1 keeps the event from the
        // queue. A release has the button in buttonChange but not in buttonState, and isn't
        // counted.
        const auto rightClick = [](void* consume, ugl_event* event, unsigned*) {
            rightClicks += (event->buttonState & event->buttonChange & UGL_RIGHT) != 0;
            return consume && event->x == 0 ? 1 : 0;
        };
        uglEventCallbackChain(handler, 2, 1, rightClick, &rightClicks);
        ugl_event_q* queue = uglEventQCreate(service, 3);
        screen::touch(10, 10);
        screen::rightClick();  // doesn't lift the finger
        EXPECT_EQ(take(queue), "10,10:1/1 10,10:3/2 10,10:1/2 ");
        EXPECT_EQ(rightClicks, 1);

        // The finger is still down from 10,10, so these are 89 moves. With the release they are
        // far more than the three events that fit, and the oldest moves give way.
        for (int x = 11; x < 100; ++x)
            screen::touch(x, 10);
        screen::lift();
        EXPECT_EQ(take(queue), "98,10:1/0 99,10:1/0 99,10:0/1 ");
        // Six events for three places, none of them a move.
        for (int x = 1; x < 4; ++x)
            screen::touch(x, 10), screen::lift();
        EXPECT_EQ(take(queue), "2,10:0/1 3,10:1/1 3,10:0/1 ") << "without moves the oldest goes";
        screen::touch(0, 10);
        EXPECT_EQ(take(queue), "") << "taken by the callback";
        EXPECT_FALSE(uglEventWait(queue, 3));
    });
}

TEST(Devices, UsersShareThemAndAMissingOneStopsTheTask)
{
    onScreen([](ugl_device* device, ugl_input_service* service) {
        // A second user comes and goes; the service of the first must survive that.
        uglInitialize();
        uglDeinitialize();
        ugl_input_service* found = nullptr;
        EXPECT_EQ(uglDriverFind(UGL_INPUT_SERVICE, 0, &found), 0);
        EXPECT_EQ(found, service);
        const ugl_mode tooLarge{800, 600, 16, 60, 1, 1};
        EXPECT_EQ(uglModeSet(device, &tooLarge), -1);
        EXPECT_EQ(uglFreeMemoryPool(), -1);

        // A task of its own, because the fatal entry suspends its caller, which would otherwise be
        // the test.
        const int task = taskSpawn(
            "menu", 141, 0, 20000, +[] { uglLog(UGL_FATAL | 4, "%s", "/pointer/0"); });
        kernel::settle();
        TASK_DESC state;
        ASSERT_EQ(taskInfoGet(task, &state), OK);
        EXPECT_EQ(state.status, TASK_SUSPENDED);
    });
}
