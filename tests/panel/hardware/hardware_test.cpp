// What lies between the wires and the sections: keys that bounce, steps that grow, faders that are adjusted, lamps that
// blink, and the modes in which the panel tests itself.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/network/attach.h"
#include "panel/areas/on_air.h"
#include "panel/hardware/hardware.h"
#include "panel/hardware/option_poller.h"
#include "panel/hardware/router.h"
#include "panel/memory/macro_attachments.h"
#include "panel/settings/environment.h"
#include "panel/state/panel_state.h"
#include "platform/net/net.h"
#include "tests/panel/hardware/ears.h"
#include "tests/panel/running_panel.h"

#include <fstream>

using electronics::frontPanel;

class PanelHardware : public RunningPanel {
protected:
    void setBoard(const std::string& lines) const { std::ofstream(folder + "/board.ini") << lines; }

    static void hold(unsigned key, bool isHeld = true)
    {
        ASSERT_TRUE(frontPanel().key(static_cast<electronics::Address>(key), isHeld));
        taskDelay(3);
    }
    static void press(unsigned key)
    {
        hold(key);
        taskDelay(7);
        hold(key, false);
        taskDelay(7);
    }
    static bool isLit(unsigned lamp) { return bool(frontPanel().lamp(static_cast<electronics::Address>(lamp))); }
    static std::string text(unsigned display) { return frontPanel().text(static_cast<electronics::Address>(display)); }
};

TEST_F(PanelHardware, TakesABouncingKeyOnce)
{
    live([](peer::Mainframe&) {
        constexpr unsigned KEY = 0x0005;
        Ears ears;
        const auto heard = [&] {
            std::string values;
            for (const auto& one : ears.take())
                values += std::to_string(one.value);
            return values;
        };
        const auto event = [](bool isPressed, int ticksAfter) {
            panelRouter().EvaluateButton(KEY, isPressed);
            taskDelay(ticksAfter);
        };
        event(true, 40);
        EXPECT_TRUE(panelRouter().IsButtonPressed(KEY));
        event(false, 3);
        EXPECT_EQ(heard(), "10");
        event(true, 17);  // bounces
        event(false, 4);
        EXPECT_EQ(heard(), "") << "the release of a press that was refused is refused too";
        event(true, 10);
        EXPECT_EQ(heard(), "") << "every event counts";
        event(false, 10);
        event(true, 10);
        EXPECT_EQ(heard(), "1");

        constexpr int HOLD_TICKS = 410;
        int holds = 0;
        panelRouter().whenHeld({KEY}, [&] { ++holds; });
        taskDelay(HOLD_TICKS);
        EXPECT_EQ(holds, 1);
        panelRouter().whenHeld({KEY}, [&] { ++holds; });
        event(false, 10);
        event(true, HOLD_TICKS);
        EXPECT_EQ(holds, 1) << "it was let go meanwhile";
        event(false, 10);
        EXPECT_EQ(heard(), "010");

        // A satellite panel says what its key works on, and leaves this panel's key as it is.
        const TDelegation object{1, 8, 3};
        panelRouter().EvaluateButton(KEY, true, &object);
        EXPECT_EQ(heard(), "1");
        EXPECT_FALSE(panelRouter().IsButtonPressed(KEY));
        event(true, 0);
        EXPECT_EQ(heard(), "1") << "two fingers on two panels are no bouncing contact";
    });
}

TEST_F(PanelHardware, CountsStepsMoreTheFasterItIsTurned)
{
    live([](peer::Mainframe&) {
        Ears ears;
        struct Case {
            int gain, steps, scale, heard;
        };
        constexpr Case CASES[] = {{0x800, 1, 1, 1},   {0x800, 6, 1, 32}, {0x800, -6, 1, -32},     {0x800, 6, 2, 64},
                                  {0x800, -1, 2, -1}, {74, 5, 1, 0},     {0xFFF, 3000, 9, 0x7FFF}};
        for (const auto& [gain, steps, scale, expected] : CASES) {
            panelState().personal->digipotGain = static_cast<s16>(gain);
            panelRouter().EvaluateDigipot(0x5600, steps, scale);
            const auto heard = ears.take();
            ASSERT_EQ(heard.size(), 1u);
            EXPECT_EQ(heard[0].value, expected) << gain << ", " << steps << " x " << scale;
        }
    });
}

// Held for two seconds, a macro's key attaches the macro to the other one. A key that is let go meanwhile does nothing.
TEST_F(PanelHardware, AttachesMacrosToKeys)
{
    setBoard("type = 0x1F\n");
    live([](peer::Mainframe&) {
        using Attachments = CMaKEMemoAttachment;
        constexpr unsigned KEY = 0x2010, FIRST_KEYPAD = 0x0329, THIRD_KEYPAD = 0x2329, ROW = 0x0085, DELETE = 0x00A2;
        constexpr int NONE = Attachments::NO_MACRO;
        Attachments& attachments = *Attachments::GetInstance();
        Ears ears;
        using Macros = std::pair<int, int>;  // before and after what the key does
        const auto holdBoth = [&](unsigned first, unsigned second, int ticks = 410) {
            hold(first);
            hold(second);
            taskDelay(ticks);
            hold(first, false);
            hold(second, false);
            taskDelay(500);
            return Macros{attachments.GetAttachment(KEY, ears.object, Attachments::BEFORE),
                          attachments.GetAttachment(KEY, ears.object, Attachments::AFTER)};
        };
        EXPECT_EQ(holdBoth(KEY, FIRST_KEYPAD, 300), Macros(NONE, NONE));
        EXPECT_EQ(holdBoth(KEY, FIRST_KEYPAD), Macros(NONE, 0));
        EXPECT_EQ(holdBoth(THIRD_KEYPAD, KEY), Macros(0, 0));
        attachments.ClearAllAttachments();
        EXPECT_EQ(holdBoth(ROW, KEY), Macros(NONE, NONE)) << "the row plays no macros now";
        ears.object = TDelegation{CD_PANEL, 2}.onLevel(1);
        EXPECT_EQ(holdBoth(ROW, KEY), Macros(37, NONE)) << "on its second level";
        EXPECT_EQ(holdBoth(DELETE, KEY), Macros(NONE, NONE));
    });
}

// The operator moves all levers to their ends: from then on a lever that doesn't get quite so far ends there as well. One
// that he forgets keeps its ends, and he hears of it. At the next start they all begin anew.
TEST_F(PanelHardware, AdjustsItsFaders)
{
    live([](peer::Mainframe&) {
        Ears ears;
        const auto moveAll = [](int position) {
            for (const auto fader : frontPanel().fitted(electronics::Kind::fader))
                frontPanel().move(fader, position);
            taskDelay(3);
        };
        constexpr int TOP = 3500, BOTTOM = 300;
        CEvaluateHwDevice& router = panelRouter();
        EXPECT_EQ(router.NextStepOfFaderAdjust(0), 0);
        moveAll(TOP);
        EXPECT_EQ(ears.take().size(), 0u) << "nothing moves on air meanwhile";
        EXPECT_EQ(router.NextStepOfFaderAdjust(2), 2);
        moveAll(BOTTOM);
        EXPECT_EQ(router.NextStepOfFaderAdjust(3), 4);
        EXPECT_EQ(panelState().now.faderAdjustState, 4);

        moveAll(TOP);
        const auto atTop = ears.take();
        EXPECT_EQ(atTop.size(), 5u);
        for (const auto& heard : atTop)
            EXPECT_EQ(heard.value, 0x7FFF);
        moveAll(BOTTOM);
        for (const auto& heard : ears.take())
            EXPECT_EQ(heard.value, 0);
        EXPECT_EQ(router.NextStepOfFaderAdjust(9), 4) << "nothing was begun";

        const auto levers = frontPanel().fitted(electronics::Kind::fader);
        const TCpEnvironment& adjusted = *panelState().environment;
        const auto before = std::to_array(adjusted.faderAdjust);
        router.NextStepOfFaderAdjust(0);
        moveAll(TOP - 100);
        router.NextStepOfFaderAdjust(2);
        for (const auto lever : levers)
            frontPanel().move(lever, lever == levers.front() ? TOP - 100 : BOTTOM);
        taskDelay(3);
        EXPECT_EQ(router.NextStepOfFaderAdjust(3), 1);
        CMpCpEnvironment* const environment = CDataBase::GetInstance()->GetEntry(CMpCpEnvironment::ADDRESS);
        int kept = 0;
        for (std::size_t i = 0; i < before.size(); ++i) {
            const bool isOld = adjusted.faderAdjust[i].adjusted == 0;
            kept += isOld;
            EXPECT_EQ(adjusted.faderAdjust[i].upper, before[i].upper - (isOld ? 0 : 100)) << i;
        }
        EXPECT_EQ(kept, 1);
        environment->DriveEnvirAndAppli();  // as at the next start
        EXPECT_EQ(panelState().now.faderAdjustState, 1);
        for (const TCpEnvironment::Fader& lever : adjusted.faderAdjust)
            EXPECT_EQ(std::tuple(lever.lower + 0, lever.upper + 0, lever.adjusted), std::tuple(0x200, 0xE00, 0));
        router.NextStepOfFaderAdjust(0);
        moveAll(TOP);
        router.NextStepOfFaderAdjust(2);
        moveAll(BOTTOM);
        EXPECT_EQ(router.NextStepOfFaderAdjust(3), 4);
        const auto readState = [] {
            panelState().now.faderAdjustState = 2;
            CCommandSender().Send(TO_SELF, AC_READ, {CD_PANEL, 3}, CMpCpEnvironment::FaderAdjust);
            return panelState().now.faderAdjustState;
        };
        EXPECT_EQ(readState(), 4) << "who reads hears of the levers, not of the last step";

        panelState().environment->faderAdjust[1].checksum = 5;  // kept memory has suffered
        router.CheckFaderAdjustValues();
        EXPECT_EQ(readState(), 1);
        EXPECT_EQ(panelState().environment->faderAdjust[0].adjusted, 1);
        EXPECT_EQ(panelState().environment->faderAdjust[1].upper, 0xE00);
        EXPECT_EQ(panelState().environment->faderAdjust[4].adjusted, 0);
    });
}

// An axis that was only moved to one side would do nothing on the other one.
TEST_F(PanelHardware, AdjustsAJoystickThatWasMovedToBothSides)
{
    setBoard("type = 0x0E\ndil = 128");
    live([](peer::Mainframe&) {
        for (const auto& [end, result] : {std::pair{2000, 1}, {3500, 5}, {2000, 1}}) {
            u8 reached = 0;
            for (const auto& [step, position] : {std::pair{0, 300}, {2, 300}, {3, 2000}, {4, end}}) {
                for (const unsigned axis : {electronics::JOYSTICK_X, electronics::JOYSTICK_Y, electronics::JOYSTICK_Z})
                    frontPanel().move(static_cast<electronics::Address>(axis), position);
                taskDelay(3);
                reached = panelRouter().NextStepOfJoystickAdjust(static_cast<u8>(step));
            }
            EXPECT_EQ(reached, result) << end;
        }
    });
}

// The operator may leave a calibration while the panel looks for its mainframe.
TEST_F(PanelHardware, GivesItsLeversBackWithoutAMainframe)
{
    setBoard("type = 0x0E\ndil = 128");
    live([](peer::Mainframe&) {
        constexpr u8 BEGIN = 0, GIVE_UP = 1;
        const auto calibrate = [](u8 step) {
            const ModelLock lock;
            for (const u8 kw : {CMpCpEnvironment::FaderAdjust, CMpCpEnvironment::JoystickAdjust})
                CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, CMpCpEnvironment::ADDRESS, kw, step);
        };
        calibrate(BEGIN);
        {
            const ModelLock lock;
            CInitPhase::GetInstance()->RestartPanelRequest();
        }
        taskDelay(10);
        ASSERT_NE(operationPhase, OP_NORMAL);
        calibrate(GIVE_UP);
        ASSERT_TRUE(waitFor(2000, [] { return operationPhase == OP_NORMAL; }));
        Ears ears;
        for (const auto fader : frontPanel().fitted(electronics::Kind::fader)) {
            frontPanel().move(fader, 3500);
            taskDelay(3);
            EXPECT_EQ(ears.take().size(), 1u) << fader;
        }
    });
}

// This model has two levers of five.
TEST_F(PanelHardware, KnowsAfterARestartWhetherItsFadersWereAdjusted)
{
    setBoard("type = 0x0E\ndil = 128");
    live([](peer::Mainframe&) {
        EXPECT_EQ(panelState().now.faderAdjustState, 1);
        for (const auto& [step, position] : {std::pair{0, 3500}, {2, 3500}, {3, 300}}) {
            for (const auto fader : frontPanel().fitted(electronics::Kind::fader))
                frontPanel().move(fader, position);
            taskDelay(3);
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_PANEL, 3}, CMpCpEnvironment::FaderAdjust, u8(step));
        }
        taskDelay(400);  // until the environment's file is written
    });
    live([](peer::Mainframe&) {
        EXPECT_EQ(panelState().now.faderAdjustState, 4);
        EXPECT_EQ(panelState().now.joystickAdjustState, 1);
    });
}

TEST_F(PanelHardware, BlinksAndFlashes)
{
    live([](peer::Mainframe&) {
        const Ears ears;  // in place of the sections, which draw as well
        constexpr unsigned SLOW = 0x0010, FAST = 0x0011, LIT = 0x0012, QUICK = 0x0013;
        panelLamps().SetLamp(SLOW, Slow);
        panelLamps().SetLamp(FAST, Fast);
        panelLamps().SetLamp(LIT, Lit);
        panelLamps().SetLamp(QUICK, Lit);
        std::string slow, fast, steady, quick;
        for (int step = 0; step < 16; ++step) {
            if (step == 4) {
                panelLamps().Flash(LIT);
                panelLamps().Flash(QUICK, Fast);
                taskDelay(2);
                EXPECT_FALSE(isLit(LIT)) << "at once the other way round";
            }
            taskDelay(step == 4 ? 23 : 25);  // an eighth of a second
            slow += isLit(SLOW) ? '#' : '.';
            fast += isLit(FAST) ? '#' : '.';
            steady += isLit(LIT) ? '#' : '.';
            quick += isLit(QUICK) ? '#' : '.';
        }
        EXPECT_NE((slow + slow).find("##..##..##..##.."), std::string::npos) << slow;
        EXPECT_NE((fast + fast).find("#.#.#.#.#.#.#.#."), std::string::npos) << fast;
        EXPECT_EQ(steady.substr(0, 4), "####");
        EXPECT_NE(steady.find("##..####"), std::string::npos) << steady;
        EXPECT_EQ(quick, "#####.##########") << "twice as fast";
    });
}

// Both test keys and a third one: the panel shows what is touched, and no section hears of it.
TEST_F(PanelHardware, TestsItself)
{
    live([](peer::Mainframe& mainframe) {
        Ears ears;
        constexpr unsigned A = 0x5600, B = 0x5601, DISPLAYS = 0x0102, LAMPS = 0x0104, CONNECTION = 0x0106;
        panelLamps().SetLamp(0x0010, Lit);
        hold(A);
        hold(B);
        ears.take();
        press(DISPLAYS);
        EXPECT_EQ(text(0x1005), "test");
        hold(0x1045);
        EXPECT_EQ(text(0x1005), "1045") << "names stand above each column";
        EXPECT_EQ(text(0x1006), "----");
        hold(0x1045, false);
        frontPanel().turn(0x0200, 5);
        taskDelay(3);
        EXPECT_EQ(text(0x0200), "FFFB");

        press(LAMPS);
        EXPECT_EQ(text(0x009B), "RedL");
        EXPECT_TRUE(isLit(0x2005));
        press(0x009F);
        EXPECT_EQ(text(0x0300), "*<CU");
        EXPECT_FALSE(isLit(0x2005));
        for (const char* const pattern : {"****", "XXXX", "TTTT", "OOOO", "HHHH", "####"}) {
            press(0x0005);
            EXPECT_EQ(text(0x0300), pattern);
        }
        press(0x0005);
        EXPECT_EQ(text(0x009F), "Disp");
        EXPECT_TRUE(ears.take().empty());

        press(LAMPS);
        EXPECT_TRUE(CControlpanelHardware::GetInstance()->IsUserMode());
        EXPECT_FALSE(isLit(0x2005));
        panelLamps().SetLamp(0x0010, Lit);
        taskDelay(3);
        EXPECT_TRUE(isLit(0x0010)) << "what the panel showed before goes out anew";

        // Another mainframe is typed on the keypad.
        press(CONNECTION);
        EXPECT_EQ(text(0x0303), "009 ");
        for (const unsigned key : {0x030A, 0x0302, 0x0305, 0x0306})
            press(key);
        EXPECT_EQ(text(0x0303), "000 ") << "256 is no address";
        press(0x030B);
        EXPECT_EQ(CIPAddress::GetInstance()->MyMFAddress(), mainframe.address) << "nor is 0";
        press(CONNECTION);
        hold(A, false);
        hold(B, false);
        press(0x030A);
        press(0x0309);
        press(0x030B);
        EXPECT_TRUE(CControlpanelHardware::GetInstance()->IsUserMode());
        EXPECT_FALSE(panelRouter().IsButtonPressed(A)) << "it was released during the test";
        EXPECT_TRUE(mainframe.waitForPanel(2000)) << "the same one";

        panelState().now.isLocked = 1;
        hold(A);
        hold(B);
        press(DISPLAYS);
        EXPECT_TRUE(CControlpanelHardware::GetInstance()->IsUserMode()) << "nobody tests a locked panel";
    });
}

TEST_F(PanelHardware, TriesTheColoursOfAGroup)
{
    setBoard("type = 10\n");
    live([](peer::Mainframe&) {
        constexpr unsigned A = 0x010C, B = 0x010E, COLOURS = 0x0170, RED = 0x0105, KEYPAD = 0x0300, GROUP = 0x0305;
        for (const unsigned key : {A, B})
            hold(key);
        press(COLOURS);
        for (const unsigned key : {A, B})
            hold(key, false);
        press(GROUP);
        press(RED);
        taskDelay(60);
        EXPECT_EQ(frontPanel().lamp(KEYPAD), (electronics::Light{.own = 255, .red = 255, .isLit = true}))
            << "the keypad's section leaves its keys alone";
    });
}

// The lamp beside the program bus follows the source that is there, and the strip follows the lamp.
TEST_F(PanelHardware, ShowsWhatIsOnAir)
{
    setBoard("type = 4\ndil = 0x200\n");
    live([](peer::Mainframe&) {
        constexpr unsigned LAMP = 0x00F0, ASYNC = 0x00F1, PRESET = 0x00F4, STRIP = 0x6300;
        EXPECT_TRUE(CCpSysConfig::GetInstance()->hasOnAirHighlight());
        onAirSource(0, 1).isOnAir = true;
        taskDelay(60);
        EXPECT_TRUE(isLit(LAMP) && isLit(STRIP) && !isLit(ASYNC) && !isLit(PRESET));
        onAirSource(0, 1) = {.isAsync = true};
        int timesLit = 0;
        for (int step = 0; step < 8; ++step) {
            taskDelay(50);
            EXPECT_FALSE(isLit(LAMP) || isLit(STRIP));
            timesLit += isLit(ASYNC);
        }
        EXPECT_EQ(timesLit, 4) << "it blinks";
        onAirSource(9, 1).isOnAir = onAirSource(0, 200).isOnAir = true;
        EXPECT_FALSE(onAirSource(9, 1).isOnAir) << "there is no such source";

        panelState().personal->lowLight = 0x0A00;
        taskDelay(5);
        EXPECT_EQ(frontPanel().lowLight(0x6000), 0) << "the strips would not be seen beside low lights";
        board::set("dil", "0");
        taskDelay(505);
        EXPECT_FALSE(CCpSysConfig::GetInstance()->hasOnAirHighlight());
        EXPECT_EQ(frontPanel().lowLight(0x6000), 10);

        onAirSource(0, 1) = {.isOnAir = true};
        taskDelay(60);
        EXPECT_TRUE(isLit(LAMP) && !isLit(STRIP)) << "strips are left alone while the option is off";
        board::set("dil", "0x200");
        taskDelay(505 + 50);
        EXPECT_TRUE(isLit(STRIP)) << "what is on air already shows at once";
        EXPECT_EQ(frontPanel().lowLight(0x6000), 0);
    });
}

TEST_F(PanelHardware, TellsHowItIs)
{
    live([](peer::Mainframe&) {
        constexpr unsigned DIAGNOSIS = 0x5A00, CONNECTION = 0x5A01;
        EXPECT_FALSE(isLit(DIAGNOSIS) || isLit(CONNECTION));
        board::battery(false);
        EXPECT_TRUE(waitFor(2100, [] { return isLit(DIAGNOSIS); })) << "it is looked at every ten seconds";
        constexpr int NO_SIDE_PANEL = 3;
        sysErrorBitSet(NO_SIDE_PANEL, 1);
        EXPECT_TRUE(waitFor(30, [] { return isLit(CONNECTION); }));
        shellCall("DiagLampTest 0,0");
        taskDelay(150);
        EXPECT_FALSE(isLit(DIAGNOSIS) || isLit(CONNECTION)) << "long enough to be seen";
        taskDelay(100);
        EXPECT_TRUE(isLit(DIAGNOSIS));
    });
}

TEST_F(PanelHardware, StartsDarkWithoutItsLogic)
{
    setBoard("type = 0x1F\nflash1.status = 2\n");  // with a package that has no logic
    live([&](peer::Mainframe&) {
        EXPECT_NE(console.find("control panel hardware initialized with errors !"), std::string::npos);
        Ears ears;
        panelLamps().SetLamp(0x0010, Lit);
        hold(0x0010);
        frontPanel().move(0x0100, 4095);
        taskDelay(20);
        EXPECT_TRUE(ears.take().empty());
        EXPECT_FALSE(isLit(0x0010));
    });
}

// A test program on another computer works the panel. The first one that connects is shown lamps and displays, until
// somebody disconnects.
TEST_F(PanelHardware, IsWorkedFromTheNetwork)
{
    live([](peer::Mainframe&) {
        constexpr u16 PORT = 55000;
        struct TestProgram {
            TestProgram(int host, const char* own)
            {
                taskHostSet(host);
                net::boardAddressSet(own);
                socket = io::Descriptor(net::socket(AF_INET, SOCK_DGRAM, 0));
                const sockaddr_in local = net::socketAddress(0, PORT);
                net::bind(socket, reinterpret_cast<const sockaddr*>(&local), sizeof local);
                taskHostSet(0);
            }
            void say(std::initializer_list<std::vector<u8>> messages) const
            {
                const sockaddr_in panel = net::socketAddress(net::inet_addr(ADDRESS), PORT);
                for (const auto& message : messages) {
                    net::sendto(socket, message.data(), message.size(), 0, reinterpret_cast<const sockaddr*>(&panel),
                                sizeof panel);
                    taskDelay(10);
                }
                taskDelay(50);
            }
            std::string heard() const
            {
                std::string messages;
                char buffer[1100];
                for (int length;
                     (length = net::recvfrom(socket, buffer, sizeof buffer, MSG_DONTWAIT, nullptr, nullptr)) > 0;)
                    messages += std::to_string(int(u8(buffer[0]))) + ":" + std::to_string(length) + " ";
                return messages;
            }
            io::Descriptor socket;
        };
        const TestProgram first(5, "10.1.2.55"), second(6, "10.1.2.66");
        const std::string allLamps = "27:1029 27:1029 27:1029 ";
        Ears ears;
        shellCall("startCpTestD");
        first.say({{0x12, 0x00, 0x05}, {0x13, 0x00, 0x05}, {0x12, 0x00}, {0x14, 0x11, 0x00, 0x0F, 0xFF}, {0x19}});
        EXPECT_EQ(ears.take(), (std::vector<Ears::Heard>{{electronics::Kind::key, 0x0005, 1},
                                                         {electronics::Kind::key, 0x0005, 0},
                                                         {electronics::Kind::fader, 0x1100, 0x7FFF}}));
        EXPECT_EQ(first.heard(), "") << "nobody has connected";
        first.say({{0x10}, {0x19}});
        EXPECT_EQ(first.heard(), allLamps);
        second.say({{0x10}, {0x19}});
        EXPECT_EQ(first.heard() + "|" + second.heard(), allLamps + "|");
        second.say({{0x11}, {0x10}, {0x19}});
        EXPECT_EQ(first.heard() + "|" + second.heard(), "|" + allLamps);
    });
}
