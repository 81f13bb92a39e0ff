// What an operator does on a panel, told with his own means: he touches keys, levers and digipots, and looks at lamps
// and displays. The mainframe at the other end of the cable tells what has reached it.
//
//     TEST_P(BusRows, TakeASource)
//     {
//         work([&](peer::Mainframe& mainframe) {
//             press(programKey(5));
//             EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_1 1 = 6\n");
//             EXPECT_TRUE(isLit(programKey(5)));
//         });
//     }

#pragma once

#include "panel/hardware/displays.h"
#include "tests/panel/running_panel.h"

#include <fstream>

using electronics::Address;
using electronics::frontPanel;

class PanelStory : public RunningPanel {
protected:
    enum Switch {
        STANDARD_AUX = 0,
        MIXED_AUX = 1 << 6,
        JOYSTICK = 1 << 7,
        EXTENDED_AUX = 1 << 8,
        ON_AIR_STRIPS = 1 << 9
    };

    // 16 to 31, as the panel's software counts them.
    explicit PanelStory(int newModel, int switches = JOYSTICK | EXTENDED_AUX) : model(newModel)
    {
        build(model, switches);
    }
    void build(int newModel, int switches) const  // for the next start
    {
        constexpr int LAST = 31, TYPE_OF_LAST = 0x1F;
        std::ofstream(folder + "/board.ini")
            << "type = " << (newModel == LAST ? TYPE_OF_LAST : newModel - 16) << "\ndil = " << switches << '\n';
    }

    // The panel is on air. Whatever isn't fitted can't be touched: that fails the story.
    void work(const std::function<void(peer::Mainframe&)>& story)
    {
        live([&](peer::Mainframe& mainframe) {
            look();
            mainframe.takeCommands();
            story(mainframe);
        });
    }

    // --- hands ---

    static constexpr int TOUCH_TICKS = 10;  // 50 ms, short for a finger and long enough for a bouncing contact

    static void hold(Address key)
    {
        EXPECT_TRUE(frontPanel().key(key, true)) << "there is no key 0x" << std::hex << key;
        taskDelay(TOUCH_TICKS);
    }
    static void release(Address key)
    {
        frontPanel().key(key, false);
        taskDelay(TOUCH_TICKS);
    }
    static void press(Address key)
    {
        hold(key);
        release(key);
    }
    static void turn(Address digipot, int clicks)
    {
        constexpr int SCAN_TICKS = 15;  // digipots are read less often than keys
        EXPECT_TRUE(frontPanel().turn(digipot, clicks)) << "there is no digipot 0x" << std::hex << digipot;
        taskDelay(SCAN_TICKS);
    }
    static void move(Address fader, int position)  // 0 to 4095
    {
        EXPECT_TRUE(frontPanel().move(fader, position)) << "there is no fader 0x" << std::hex << fader;
        taskDelay(TOUCH_TICKS);
    }

    static constexpr Address SPLIT_KEY = 0x020E;  // of the first row's keyer section

    static constexpr Address programKey(int place) { return static_cast<Address>(0x0010 + place); }  // of the first row

    // The keypad of the first row has ten digits, function keys, and lines of four displays.
    static constexpr Address padKey(int number) { return static_cast<Address>(0x0300 + number); }
    static void type(std::initializer_list<int> keys)
    {
        for (const int each : keys)
            press(padKey(each));
    }

    // --- eyes ---

    static constexpr int LOOK_TICKS = 45;  // the displays of some panels are drawn only every 100 ms

    static void look() { taskDelay(LOOK_TICKS); }
    static bool isLit(Address lamp) { return bool(frontPanel().lamp(lamp)); }
    static std::string text(Address display) { return frontPanel().text(display); }
    static std::string line(Address first = padKey(0))  // without the blanks at its end
    {
        look();
        std::string all;
        for (Address display = first; display < first + 4; ++display)
            all += text(display);
        return all.substr(0, all.find_last_not_of(' ') + 1);
    }
    static bool blinks(Address lamp)
    {
        const bool first = isLit(lamp);
        return waitFor(sysClkRateGet(), [&] { return isLit(lamp) != first; });
    }

    const int model;
};
