// What an engineer does on the installation pages.
#include "com/devices/machine_port.h"
#include "com/model/input.h"
#include "com/remote/monitor_displays.h"
#include "com/settings/mainframe_environment.h"
#include "com/system/system.h"
#include "menu/pages/install/text_file.h"
#include "menu/pages/install/touch_screen.h"
#include "platform/graphics/config.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"

namespace {

// Destinations that the tests report from. In the sent text they stand before the dot; MACHINE_2,
// for example, is 1d/2.
constexpr TCmdDestObj MACHINE_2{CD_RECORDER, 2}, ENVIRONMENT{CD_MAINFRAME, 1}, DISPLAYS{CD_UMD, 1};

// Runs a story on a panel that is attached to an HD mainframe. Attaching comes first, so that the
// pages are opened with the mainframe already there.
void onSwitcher(const std::function<void(PanelMenu&)>& story)
{
    onPanel([&](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        story(menu);
    });
}

}  // namespace

TEST(InstallPages, TheFamilyComesBackWithThePageShownLast)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL);
        EXPECT_EQ(menu.title(), "Install - Calibration");
        // GPO becomes the page to come back to. Device control is opened in between and must not
        // replace it.
        menu.open(MID_INSTALL_GPO);
        menu.open(MID_DEVICE_CONTROL);
        menu.open(MID_INSTALL);
        EXPECT_EQ(menu.title(), "Install - GPO") << "device control only visits the family";
        menu.tap("System");
        menu.report({CD_SYSTEM, 1}, CSystem::SetAmericanizedKey, {1});  // another list of pages stands beside this one
        menu.touch("Diagn.");
        EXPECT_EQ(menu.title(), "Install - Diagnosis");
    });
}

TEST(InstallPages, AMachineGetsItsPortAndProtocol)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_MACHINE_CONTROL);
        // Taking the sent text also empties it, so later comparisons see only what follows. In
        // this text (3) marks a question and (1) a value that is set.
        const std::string asked = menu.sent();
        for (const char* const each : {"1d/1.23(3)", "1d/4.23(3)", "1d/2.22(3) 01"})
            EXPECT_NE(asked.find(each), std::string::npos) << each << " in " << asked;
        const std::string_view option = "Parity\todd\teven";  // its name, and those of its states
        // Option number 3 with a text of 15 bytes: the name and its two states, separated by tabs.
        // The same 3 comes back in the command below, followed by the new state 01.
        std::vector<u8> options{1, 3, static_cast<u8>(option.size())};
        options.insert(options.end(), option.begin(), option.end());
        menu.report(MACHINE_2, CVtrCtl::OptionList, options);
        // What is done in a popup is handed over before the tap that opens it, because the tap
        // itself is not finished until the popup is closed.
        menu.meanwhile([] {
            hand::touch("Modify");
            EXPECT_TRUE(hand::sees("Parity")) << hand::screen();
            PanelMenu::feedBack(MACHINE_2, CVtrCtl::SetOption, {8, 0, 0, 0});
            taskDelay(50);
            EXPECT_TRUE(hand::sees("odd")) << hand::screen();
            hand::touch("OK");
        });
        menu.tap(330 + 105 + 20, 50 + 21 + 55 + 20);  // its options
        EXPECT_EQ(menu.sent(), "1d/2.24(1) 03 01");

        menu.report(MACHINE_2, CVtrCtl::Type, {1, 2, 1, 'A', 1, 'B'});
        menu.meanwhile([] {
            hand::touch("B");
            // The list changes its order while B is already chosen. The choice must hold on to the
            // name and not to the place, and the command does carry 42, the letter B.
            PanelMenu::feedBack(MACHINE_2, CVtrCtl::Type, {1, 2, 1, 'B', 1, 'A'});
            taskDelay(50);
            hand::touch("OK");
        });
        menu.tap(330 + 205 + 20, 50 + 21 + 55 + 20);  // its protocol
        EXPECT_EQ(menu.sent(), "1d/2.22(1) 00 01 01 42") << "whichever place it has in the list now";
    });
}

TEST(InstallPages, AllColoursOfTheTallyAtOnce)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_TALLY);
        menu.tap("Tally\nIn");
        EXPECT_EQ(menu.title(), "Install - Tally - Input Assign");
        menu.tap("Copy /\nReset");
        menu.touch("Reset\nGreen\nto default");
        // The first byte is the colour: 01 for green here, 00 for red in the copy below. The
        // yellow values are reported under 2.
        EXPECT_EQ(menu.sent(), "22/1.25(1) 01 00 00");
        menu.report(ENVIRONMENT, CMfEnvironment::SerialTallyInAssign, {2, 0, 0, 7, 0});
        taskDelay(100);  // the touch that closes a popup doesn't open it again
        menu.tap("Copy /\nReset");
        menu.touch("Copy\nYellow\nto Red");
        // Only the first 25 characters are compared, which is the beginning of the command. The
        // reported 07 00 must reappear there under red.
        EXPECT_EQ(menu.sent().substr(0, 25), "22/1.25(1) 00 28 00 07 00");
    });
}

TEST(InstallPages, ADisplayShowsAConstantText)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_UMD);
        menu.tap("Displays");
        menu.sent();
        // Two popups follow each other, first the group of sources and then the source in it, and
        // each is closed with its own OK.
        menu.meanwhile([] {
            hand::touch("ME1");
            hand::touch("OK");
            hand::touch("ME1 Preset");
            hand::touch("OK");
        });
        menu.tap("Modify\nDisplay 2");
        EXPECT_EQ(menu.sent(), "1a/1.3(1) 01 ad 00");
        // The source fe stands for a constant text. With it assigned, confirming the source leads
        // on to the keyboard, and the text goes out after the assignment with its length 06 in
        // front.
        menu.report(DISPLAYS, CUmd::Assign, {1, 0xfe, 0});
        menu.meanwhile([] { hand::touch("OK"); });  // the group that it has now
        menu.tap("Modify\nDisplay 2");
        menu.type("Studio");
        EXPECT_EQ(menu.sent(), "1a/1.3(1) 01 fe 00 | 1a/1.5(1) 01 06 53 74 75 64 69 6f");
        // The page shows the text after the mainframe has reported it.
        menu.report(DISPLAYS, CUmd::String, {1, 6, 'S', 't', 'u', 'd', 'i', 'o'});
        EXPECT_TRUE(hand::sees("\"Studio\""));
        menu.open(MID_INSTALL_PANEL_UMD);
        EXPECT_EQ(menu.title(), "Install - UMD - Displays") << "as on the page for the mainframe's displays";
    });
}

// What is typed into a column either fits its value or would mean something else.
TEST(InstallPages, TypedValuesThatDoNotFit)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_GPO);
        menu.sent();
        menu.tap("Modify\nPulse D.");
        // A pulse is a length of time, so a value above 255 can be cut to the longest one, ff. An
        // output number can't be treated that way, because the nearest number would be a different
        // output.
        menu.dial("300");
        EXPECT_EQ(menu.sent(), "16/1.12(1) ff") << "the longest pulse";

        menu.open(MID_INSTALL_ROUTER);
        menu.tap("Router\nOutputs");
        menu.sent();
        menu.tap("Modify\nOutput");
        menu.dial("300");
        EXPECT_EQ(menu.sent(), "") << "no other output";
        menu.tap("Modify\nOutput");
        // 30 fits and goes out as 1e.
        menu.dial("30");
        EXPECT_EQ(menu.sent(), "1c/1.3(1) 00 1e");

        menu.open(MID_INSTALL_UMD);
        menu.tap("Displays");
        menu.sent();
        menu.tap("Modify\nAddress");
        // The address is typed in hexadecimal. 1ff doesn't fit into a byte and is dropped as a
        // whole, while 1f below is accepted.
        menu.type("1ff");
        EXPECT_EQ(menu.sent(), "") << "ff would take the display away";
        menu.tap("Modify\nAddress");
        menu.type("1f");
        EXPECT_EQ(menu.sent(), "1a/1.2(1) 00 1f");

        menu.open(MID_INSTALL_PBUS);
        menu.tap("Trig.\nNames");
        menu.sent();
        menu.tap("Modify\nSetting");
        // The comma is left out and the rest kept: length 02 and the letters A and B.
        menu.type("A,B");
        EXPECT_EQ(menu.sent(), "44/1.a(1) 00 02 41 42") << "a comma would begin the next name";
    });
}

// The panel goes on to other M/Es all the time.
TEST(InstallPages, NobodyTakesTheKeyboardFromWhoNamesAnInput)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_INPUT);
        menu.sent();
        menu.tap("Modify\nName");
        // Another M/E is chosen while the keyboard is open, and settle() lets the application
        // react to it before the name is typed. The name must still reach input 1, with length 03
        // and the letters CAM.
        workOn(Last::ME, CD_ME1 + 1);
        settle(menu.application);
        menu.type("CAM");
        EXPECT_EQ(menu.sent(), "11/1.12(1) 03 43 41 4d");
    });
}

TEST(InstallPages, VideoStandardsAreOfferedAtATouch)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_TIMING);
        menu.sent();
        menu.tap(288 + 10 + 45, 50 + 21 + 3 + 35);
        // Arrives while the list of standards is open. The list has to stay usable, so the touch
        // that follows must still find its entry.
        menu.report({CD_SYSTEM, 1}, CSystem::SetAmericanizedKey, {1});  // another list of pages stands below it
        menu.touch("1080\n50i");
        EXPECT_EQ(menu.sent(), "22/1.2(1) 0d 00");
    });
}

TEST(InstallPages, KeySignalsOfAllInputs)
{
    onSwitcher([](PanelMenu& menu) {
        workOn(Last::INPUT, 3);
        menu.open(MID_INSTALL_KEYER);
        EXPECT_EQ(menu.find("Clip Hi"), nullptr);
        // The page builds its columns from what is known about the key of the selected input, so
        // this report alone makes the levels appear.
        menu.report({CD_INPUT, 3}, CVideoInput::EnvKeyKnown, {1});
        EXPECT_NE(menu.find("Clip Hi"), nullptr) << "a linear key has levels of its own";
        menu.tap("Modify\nKey input");
        menu.touch("All to\nDefault");
        const std::string sent = menu.sent();
        // The default differs from input to input: each one gets its own number as its key.
        EXPECT_NE(sent.find("11/1.14(1) 01 | 11/2.14(1) 02 | 11/3.14(1) 03"), std::string::npos) << sent;

        constexpr u8 NOWHERE = 130;
        // An input for which the page has no line. It is opened anew by way of GPO, and must then
        // work on the first line instead of sending to input 130.
        workOn(Last::INPUT, NOWHERE);
        menu.open(MID_INSTALL_GPO);
        menu.open(MID_INSTALL_KEYER);
        menu.sent();
        menu.tap(10 + 237 + 45, 42 + 282 + 35);  // "Linear"
        EXPECT_EQ(menu.sent(), "11/1.15(1) 01") << "the first line is selected";
    });
}

TEST(InstallPages, LeversWorkAgainWhenTheirCalibrationIsLeft)
{
    onSwitcher([](PanelMenu& menu) {
        constexpr u8 UPPER_ENDS = 0;
        // Starts a calibration and sets the state that the panel has while it waits for the upper
        // ends. The 00 begins it; the 01 expected below ends it.
        const auto begin = [&] {
            menu.open(MID_INSTALL_CALIBRATION);
            menu.tap(10 + 195 + 45, 50 + 15 + 35);
            EXPECT_EQ(menu.sent(), "21/3.1a(1) 00");
            panelState().now.faderAdjustState = UPPER_ENDS;
        };
        begin();
        menu.open(MID_INSTALL_GPO);
        // Only the beginning is compared, since the page opened next sends its own questions
        // afterwards.
        EXPECT_TRUE(menu.sent().starts_with("21/3.1a(1) 01"));

        begin();
        // The connection is lost while the calibration runs. That isn't leaving the page, so
        // nothing may be sent until the operator really goes elsewhere.
        operationPhase = OP_I_TRY;
        settle(menu.application);
        EXPECT_EQ(menu.sent(), "") << "the page comes back with the mainframe";
        menu.open(MID_DEVICE_CONTROL);
        EXPECT_TRUE(menu.sent().starts_with("21/3.1a(1) 01"));
    });
}

TEST(InstallPages, TheTouchScreenIsCalibratedWithThreeTouches)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_INSTALL_CALIBRATION);
        menu.open(MID_TS_CALIBRATE);
        // Upper left, lower right and upper right. The last two share a column, and the first and
        // last share a row, which is what lets the axes be told apart.
        for (const auto& [x, y] : {std::pair{40, 30}, {600, 450}, {600, 30}})
            menu.tap(x, y);
        EXPECT_EQ(menu.title(), "Install - Calibration") << "back where it came from";
        EXPECT_TRUE(isTouchScreenAdjusted());
        EXPECT_EQ(ps2ts_cal.active, 0);
    });
}

// The screen reports raw positions. Which of its axes lies along the screen depends on how it is built in.
TEST(TouchScreenCalibration, FindsLimitsAndAxes)
{
    struct Case {
        const char* name;
        ps2ts_calibration screen;
        std::array<int, 5> expected;  // both limits of columns and rows, and whether the axes are crossed
    };
    // Raw values of the three touches and the limits they give. In the straight case columns 40
    // and 600 read 100 and 900, about 1.43 per column, so the edges at 0 and 640 come to 43 and
    // 957. Rows 30 and 450 read 100 and 940, which is 2 per row, so 0 and 480 give 40 and 1000.
    // Three equal touches have no slope and yield 50 to 950.
    const Case cases[]{
        {"straight", {{100, 900, 900}, {100, 940, 100}, 0, 0, 0, 0, 0, 0, 0}, {43, 957, 40, 1000, 0}},
        {"crossed", {{100, 940, 100}, {100, 900, 900}, 0, 0, 0, 0, 0, 0, 0}, {43, 957, 40, 1000, 1}},
        {"three times the same spot", {{500, 500, 500}, {500, 500, 500}, 0, 0, 0, 0, 0, 0, 0}, {50, 950, 50, 950, 0}},
    };
    // The case is copied, because calibrate() writes its results into the structure that holds the
    // raw values.
    for (auto [name, screen, expected] : cases) {
        calibrate(screen);
        EXPECT_EQ((std::array<int, 5>{screen.minX, screen.maxX, screen.minY, screen.maxY, screen.xyswap}), expected)
            << name;
    }
}

TEST(InstallPages, ATextOfTheMainframeIsShownOrMissed)
{
    onSwitcher([](PanelMenu& menu) {
        // Has to be set up before Control(), which returns only once the dialog is closed. No file
        // arrives here, so the text shown is the failure message, and OK still ends the dialog
        // normally.
        menu.meanwhile([] {
            EXPECT_TRUE(hand::sees("Log") && hand::sees("failed to get file from E-Box")) << hand::screen();
            hand::touch("OK");
        });
        EXPECT_EQ(CYMRemoteTextFileDisplayDlg("Log", "/ramdisk/log.txt").Control(), S_DLG_OK);
    });
}
