// What an operator does on the touch screen during a programme.
#include "com/devices/router.h"
#include "com/model/bus_correction.h"
#include "com/model/color_background.h"
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/model/transition.h"
#include "com/model/wipe.h"
#include "com/system/system.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"

namespace {

// The expected texts name an element as destination/element in hexadecimal, followed by the
// function and the data: TRANSITION appears as 1/8, WIPE_1 as 1/10, WIPE_2 as 1/11 and KEY_2 as
// 1/21.
constexpr TCmdDestObj TRANSITION{CD_ME1, 8}, WIPE_1{CD_ME1, 16}, WIPE_2{CD_ME1, 17}, KEY_2{CD_ME1, 33};

// Runs a story on a panel that is attached to an HD mainframe and works on M/E 1, which the titles
// in these stories begin with. A story that needs another mainframe calls onPanel() itself and
// attaches to it.
void onSwitcher(const std::function<void(PanelMenu&)>& story)
{
    onPanel([&](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        workOn(Last::ME, CD_ME1);
        story(menu);
    });
}

int isLit(const PanelMenu& menu, std::string_view text)
{
    // The cast gives null both for a missing element and for one that isn't a Shown. The result is
    // then -1, so a comparison with false fails too instead of taking a missing button for a dark
    // one.
    const auto* const button = dynamic_cast<const Shown*>(menu.find(text));
    return button ? button->look.lit : -1;
}
bool isPressed(const PanelMenu& menu, std::string_view text)
{
    // Unlike isLit(), this returns false for a missing button, so it suits checks that a button is
    // pressed.
    const auto* const button = dynamic_cast<const Shown*>(menu.find(text));
    return button && button->look.pressed;
}

}  // namespace

TEST(Stories, ChromaKeyFromNothing)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_KEYERS);
        menu.tap("Delegation");
        menu.touch("Key 2");
        EXPECT_EQ(menu.title(), "ME1 Key 2 - Mode - Luminance Key");
        menu.tap("Key Mode");
        menu.touch("Chroma");
        EXPECT_EQ(menu.sent(), "21/1.21(1) 01 01 21 00 00 | 1/21.1(1) 01") << "the panel's keyer section follows";
        // What the keyer does is reported by the mainframe, here played by the test. The page
        // takes its title and its controls from this report, whoever caused the change.
        menu.report(KEY_2, CKey::KeyModeDisplay, {0x10});
        EXPECT_EQ(menu.title(), "ME1 Key 2 - Mode - Chroma Key");

        menu.tap(10 + 67 + 30, 111 + 21 + 70 + 20);  // the group with hue and selectivity
        menu.tap(580, 200);                          // the second digipot: hue
        menu.dial("-120");
        // The full circle is 4095 units: -120 degrees are -1365, which is fa ab in two's
        // complement and is sent with the low byte first.
        EXPECT_EQ(menu.done(), "1/21.20(1) ab fa");
        EXPECT_TRUE(hand::sees("-120.0"));
        menu.tap(158 + 67 + 30, 256 + 21 + 4 + 20);  // the shadow
        menu.tap("Shadow");
        EXPECT_EQ(menu.done(), "1/21.5a(1) 01");
        EXPECT_TRUE(isPressed(menu, "Shadow"));

        menu.report(KEY_2, CKey::KeyModeDisplay, {0x20});  // somebody at the panel wants a luminance key
        EXPECT_EQ(menu.title(), "ME1 Key 2 - Mode - Luminance Key");
        // The shadow belongs to the chroma key, so its button has to go when the mode changes
        // under the open page.
        EXPECT_EQ(menu.find("Shadow"), nullptr);
    });
}

TEST(Stories, LiveModeShowsOnePageForKeys)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_KEY_MASK);
        // The mask page is replaced by the one page that live mode has for keys. The key chosen
        // there is kept when live mode ends, so the mask page comes back for key 3 and not for key
        // 1.
        menu.home().ToggleLiveMode();
        settle(menu.application);
        EXPECT_EQ(menu.title(), "ME1 Key 1");
        EXPECT_LOOK("key_operation");
        menu.tap("Key 3");
        EXPECT_EQ(menu.title(), "ME1 Key 3");
        menu.home().ToggleLiveMode();
        settle(menu.application);
        EXPECT_EQ(menu.title(), "ME1 Key 3 - Mask") << "as before";
    });
}

TEST(Stories, AKeyerOutOfUseIsNotOffered)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_KEYERS);
        // First out of use, then in use, on the same page: the popup has to take the state that
        // holds when it is opened, not the one from when the page was opened.
        for (const u8 isInUse : {0, 1}) {
            menu.report(TRANSITION, CTransi::Key4NonReturn, {isInUse});
            taskDelay(100);  // the touch that closes a popup doesn't open it again
            menu.tap("Delegation");
            EXPECT_EQ(hand::canTouch("Key 4"), isInUse != 0);
            // Either way a key is chosen, which closes the popup before the next round. Key 2
            // stands in when key 4 can't be touched.
            menu.touch(isInUse != 0 ? "Key 4" : "Key 2");
            EXPECT_EQ(menu.title(),
                      isInUse != 0 ? "ME1 Key 4 - Mode - Luminance Key" : "ME1 Key 2 - Mode - Luminance Key");
        }
    });
}

TEST(Stories, WipeWithASoftBorderInColour)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_ME);
        EXPECT_LOOK("me_main");
        menu.tap("Wipe\nTrans");
        menu.tap("Main\nWipe 2");
        // 11 is hexadecimal for 17, the element of WIPE_2: the transition is told which wipe it
        // uses.
        EXPECT_EQ(menu.done(), "1/8.55(1) 11");
        EXPECT_LOOK("me_wipe_trans");
        menu.tap(130 + 10 + 30, 10 + 21 + 10 + 30);  // its pattern
        EXPECT_EQ(menu.title(), "ME1 Wipe 2 - Pattern Select - Basic + ...");
        menu.tap("Circle\nDiag");
        EXPECT_EQ(menu.title(), "ME1 Wipe 2 - Pattern Select - Circle + ...");
        menu.tap(305 + 10 + 10 + 30, 40 + 5 + 21 + 5 + 30);
        EXPECT_EQ(menu.done(), "1/11.1(1) 77 00");
        EXPECT_LOOK("wipe_patterns");
        // Pattern 2 isn't the one that was touched, and its report arrives while the operator is
        // still choosing, so the page has to stay where he turned it.
        menu.report(WIPE_2, CWipe::PatternNo, {2, 0});
        EXPECT_EQ(menu.title(), "ME1 Wipe 2 - Pattern Select - Circle + ...") << "nobody turns the page under a finger";
        menu.tap("Return");
        EXPECT_EQ(menu.title(), "ME1 - Wipe Trans");

        menu.tap("Border");
        menu.tap("Softness");
        EXPECT_EQ(menu.done(), "1/8.51(1) 01 | 1/8.5f(1) 01");
        menu.tap("Border\nMatte");
        EXPECT_EQ(menu.title(), "ME1 - Trans Border - Base Color");
        menu.tap(580, 120);  // the first digipot: hue
        menu.dial("90");
        // A quarter of the circle is 90 * 4095 / 360 = 1023.75, cut off to 1023 or 3ff, low byte
        // first.
        EXPECT_EQ(menu.done(), "1/8.76(1) ff 03");
        menu.report(TRANSITION, CTransi::ColorWashFloat, {17});
        EXPECT_EQ(menu.textAt("Offset"), "Offset") << "the wash has the wipe's own pattern";
        menu.report(TRANSITION, CTransi::ColorPatternSource, {16});
        EXPECT_EQ(menu.find("Offset"), nullptr);

        // Pages that the new M/E can't have must give way. An open wipe page falls back to the
        // main page, and opening the wipes leads home.
        workOn(Last::ME, CD_HALF_ME);
        settle(menu.application);
        EXPECT_EQ(menu.title(), "MEh - Main") << "it has no wipes";
        menu.open(MID_WIPES);
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_HOME);
        menu.open(MID_RGB_CORR);
        EXPECT_EQ(menu.home().GetCurrentDlgID(), MID_RGB_CORR_INPUT) << "nor corrections of its buses";
    });
}

// Only channels of the recorder work together.
TEST(Stories, MiscellaneousFunctions)
{
    onSwitcher([](PanelMenu& menu) {
        // Plays the mainframe's answer: six functions for each of the two elements, the first ones
        // as given and the rest filled up with zeros.
        const auto report = [&](std::vector<u8> functions) {
            functions.resize(12);  // of both elements
            menu.report(TRANSITION, CTransi::CompMiscFuncExt, functions);
        };
        menu.open(MID_ME_MAIN);
        menu.tap("Select Misc 1 Func");
        menu.touch("RAM 3");
        // After the number of the element come its six functions. RAM 3 is 12, the 0c here, and
        // the report below confirms it before the next touch.
        EXPECT_EQ(menu.sent(), "1/8.20(1) 00 0c 00 00 00 00 00");
        report({12});
        menu.touch("RAM 5");
        // RAM 5 joins RAM 3, so the command carries the whole set, 12 and 14, and not just the new
        // one.
        EXPECT_EQ(menu.sent(), "1/8.20(1) 00 0c 0e 00 00 00 00");
        report({12, 14});
        EXPECT_LOOK("misc_functions");
        menu.touch("DPM 2");
        // DPM 2 can't work together with the channels, so it replaces both of them.
        EXPECT_EQ(menu.sent(), "1/8.20(1) 00 04 00 00 00 00 00");
        EXPECT_FALSE(hand::sees("RAM 1")) << "it can't be combined, so the popup has closed";
        report({4});
        menu.tap("Select Misc 2 Func");
        // A function that the first place has taken isn't offered for the second.
        EXPECT_FALSE(hand::canTouch("DPM 2"));
        EXPECT_TRUE(hand::canTouch("DPM 1"));
        // The popup is still open when the report comes, and its choices have to change at once:
        // DPM 2 is free again and DPM 1 is taken.
        report({3});  // meanwhile somebody else changes the first one
        EXPECT_TRUE(hand::canTouch("DPM 2"));
        EXPECT_FALSE(hand::canTouch("DPM 1"));
    });
}

TEST(Stories, UserWipe)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_WIPES);
        menu.tap("User\nWipes");
        EXPECT_FALSE(hand::canTouch("Store")) << "in which slot?";
        // A touch by position, as a slot without a name has no text to find it by.
        const auto touchTheSeventh = [&] { menu.tap(305 + 10 + 160 + 30, 40 + 5 + 21 + 80 + 30); };
        touchTheSeventh();
        EXPECT_TRUE(hand::canTouch("Store"));
        menu.tap("User\nWipes");
        EXPECT_FALSE(hand::canTouch("Store")) << "he begins again with what the wipe works with";
        touchTheSeventh();
        // Choosing a slot is a matter of this panel alone. The mainframe hears of it when the
        // operator stores, recalls, renames or deletes.
        EXPECT_EQ(menu.sent(), "");
        menu.tap("Store");
        EXPECT_EQ(hand::sees("Store User Wipe 7"), true);
        menu.type("Iris");
        // The slot is stored first and then named. The name follows its slot and its length: 07,
        // 04 and the four letters of Iris.
        EXPECT_EQ(menu.done(), "1/10.3e(1) 07 | 1/10.3d(1) 07 04 49 72 69 73");
        EXPECT_LOOK("user_wipes");
        menu.tap("Recall");
        EXPECT_EQ(menu.done(), "1/10.3(1) 07");
        // The answer is arranged before the touch on Delete that raises the question. Cancelled,
        // the question may leave nothing to send.
        menu.meanwhile([] { hand::touch("Cancel"); });
        menu.tap("Delete");
        EXPECT_EQ(menu.sent(), "");
        menu.meanwhile([] {
            // The recalled wipe changes to 3 while the question is open, but the OK still has to
            // mean slot 7.
            PanelMenu::feedBack(WIPE_1, CWipe::PatternNoUser, {3});  // another panel recalls a wipe
            taskDelay(50);
            hand::touch("OK");
        });
        menu.tap("Delete");
        EXPECT_EQ(menu.sent(), "1/10.3f(1) 07") << "the one that the operator was asked about";
        // The operator's own choice of the second slot gives way to each report. The second round
        // reports 7 when it is already 7, so comparing with the old value wouldn't be enough to
        // notice it.
        for (const u8 slot : {7, 7}) {
            menu.tap(305 + 10 + 85 + 30, 40 + 5 + 21 + 5 + 30);  // the second
            menu.report(WIPE_1, CWipe::PatternNoUser, {slot});
            menu.tap("Recall");
            EXPECT_EQ(menu.sent(), "1/10.3(1) 07") << "another panel has recalled it, if only once more";
        }
        menu.tap("Rename");
        EXPECT_TRUE(hand::sees("Rename User Wipe 7"));
        // The report has the form of the command: slot 7, length 3 and the name. Only the popup is
        // closed by it, so Rename can be touched again and then sends the name without storing.
        menu.report(WIPE_1, CWipe::UserWipeName, {7, 3, 'S', 'k', 'y'});
        EXPECT_FALSE(hand::sees("Rename User Wipe 7")) << "a colleague has stored another one there";
        menu.tap("Rename");
        menu.type("Iris");
        EXPECT_EQ(menu.done(), "1/10.3d(1) 07 04 49 72 69 73");

        // Several changes in a row, of which the last one, 3, holds when Delete is touched.
        menu.report(WIPE_1, CWipe::PatternNoUser, {3});
        menu.report(WIPE_1, CWipe::PatternNoUser, {7});
        menu.report(WIPE_1, CWipe::PatternNoUser, {3});
        menu.meanwhile([] { hand::touch("OK"); });
        screen::touch(270 + 270 + 20, 390 + 10 + 20);  // Delete
        taskDelay(10);
        screen::lift();
        taskDelay(10);
        settle(menu.application);
        // A touch that comes so soon after the change was probably meant for the wipe shown
        // before. It may delete neither 7 nor 3, while the later touch deletes 3.
        ASSERT_EQ(menu.sent(), "") << "a colleague has recalled another one just now";
        menu.tap("Delete");
        EXPECT_EQ(menu.sent(), "1/10.3f(1) 03");
        menu.report(WIPE_1, CWipe::PatternNoUser, {7});

        menu.home().ToggleLiveMode();
        settle(menu.application);
        EXPECT_LOOK("live_wipes");
        menu.tap("Key 1");
        menu.tap("Iris");
        // 18 is the element of key 1's wipe. In live mode a touch on the name recalls the slot
        // without a separate Recall.
        EXPECT_EQ(menu.sent(), "1/18.3(1) 07") << "one touch is enough";
        menu.home().ToggleLiveMode();
    });
}

TEST(Stories, CorrectedCamera)
{
    onSwitcher([](PanelMenu& menu) {
        constexpr TCmdDestObj CAMERA{CD_INPUT, 3};
        menu.open(MID_YUV_CORR);
        EXPECT_EQ(menu.title(), "YUV Bus Correction - ME1 Program");
        // Since isLit() returns -1 for a missing button, this also makes sure that the button is
        // there. It lights up below when an input is corrected, even though the page shows a bus.
        EXPECT_EQ(isLit(menu, "Input"), false);
        menu.report(CAMERA, CVideoInput::Uncalibrate, {1});
        EXPECT_EQ(isLit(menu, "Input"), true);
        menu.tap("Input");
        // The third row of the list, two rows of 30 below the first. It makes input 3 the one
        // worked on, which the RGB page opened later takes over.
        menu.tap(60, 42 + 8 + 2 * 30 + 10);
        EXPECT_EQ(workedOn(Last::INPUT), 3);
        EXPECT_LOOK("yuv_input");
        menu.tap(580, 120);  // brightness
        menu.dial("50");
        EXPECT_EQ(menu.done(), "11/3.1(1) ff 03");
        menu.tap("Reset");
        menu.touch("Reset\nInput");
        // The reset of an input names no value, so no data follow.
        EXPECT_EQ(menu.sent(), "11/3.6(7)");

        menu.open(MID_RGB_CORR_INPUT);
        EXPECT_EQ(menu.title(), "RGB Input Correction - IN03") << "the same camera";
        menu.tap(100 + 20, 115 + 115 + 20);  // green
        EXPECT_EQ(menu.done(), "11/3.39(1) 00") << "alone";
        // Neither touch is compared by itself: done() below has to return the switch for the
        // correction together with the link to red.
        menu.tap("Corr.\nOn");
        menu.tap("White /\nBlack");
        menu.tap(200 + 10 + 15 + 20, 40 + 255 + 21 + 4 + 20);  // changes apply to red as well
        EXPECT_EQ(menu.done(), "11/3.2a(1) 01 | 11/3.39(1) 01");
        EXPECT_LOOK("rgb_input");
    });
}

TEST(Stories, AFingerKeepsItsHold)
{
    onSwitcher([](PanelMenu& menu) {
        constexpr int BAR = 370, TOP = 150, BOTTOM = 300;
        // Touches without lifting, so that the second call moves the finger that is already down,
        // as when a scroll bar is dragged.
        const auto hold = [&](int y) {
            screen::touch(BAR, y);
            taskDelay(5);
            settle(menu.application);
        };
        menu.open(MID_YUV_CORR_INPUT);
        EXPECT_TRUE(hand::sees("IN01"));
        hold(TOP);
        // The change of M/E and the report of an input arrive in the middle of the drag. The list
        // still has to follow the finger down until IN01 is out of sight.
        workOn(Last::ME, CD_ME2);
        menu.report({CD_INPUT, 7}, CVideoInput::Uncalibrate, {1});
        hold(BOTTOM);
        EXPECT_FALSE(hand::sees("IN01"));
        screen::lift();
        settle(menu.application);
    });
}

// The keys change places while the operator looks for the layers of the clean feed.
TEST(Stories, APopupTellsWhatCanBeChosenNow)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        attachTo(NORVEX_SD_MAINFRAME);
        // Entry i is the rank of key i + 1, and lower ranks lie further down. With {2, 0, 1, 3}
        // keys 2 and 3 are the lowest, so layer 2 is the background with these two, BG+23.
        const auto order = [&](std::array<u8, 4> priorities) {
            for (u8 key = 0; key < 4; ++key)
                menu.report({CD_PP, 8}, CTransi::KeyPriority, {key, priorities[key]});
        };
        order({0, 1, 2, 3});
        menu.open(MID_CONFIG_ME);
        menu.tap("Select Cleanfeed");
        EXPECT_TRUE(hand::sees("Layer 2:\nBG+12")) << hand::screen();
        order({2, 0, 1, 3});
        EXPECT_TRUE(hand::sees("Layer 2:\nBG+23")) << hand::screen();
        // Drops what was sent so far, so that the comparison sees the touch alone.
        menu.sent();
        menu.touch("Layer 2:\nBG+23");
        EXPECT_EQ(menu.sent(), "0/40.1e(1) 02 07");
        EXPECT_FALSE(hand::sees("Cancel")) << "it has closed";

        taskDelay(100);  // the touch that closes a popup doesn't open it again
        // Gives M/E 1 the opposite order while the page still shows the other M/E. The cast is
        // needed because the difference is an int, which a braced list of bytes doesn't accept.
        for (u8 key = 0; key < 4; ++key)
            menu.report({CD_ME1, 8}, CTransi::KeyPriority, {key, static_cast<u8>(3 - key)});
        menu.tap("Select Cleanfeed");
        EXPECT_TRUE(hand::sees("Cancel"));
        // The popup was opened for the M/E shown before, so it has to close and not turn into one
        // for M/E 1.
        workOn(Last::ME, CD_ME1);
        settle(menu.application);
        EXPECT_FALSE(hand::sees("Cancel")) << "nobody has asked for the layers of this one";
    });
}

TEST(Stories, BusCorrectionFollowsItsBus)
{
    onSwitcher([](PanelMenu& menu) {
        constexpr TCmdDestObj CORRECTION{CD_ME1, 4};
        menu.open(MID_RGB_CORR);
        EXPECT_EQ(menu.title(), "RGB Bus Correction - ME1 Program");
        // Corrects one colour of key 3's bus while the page shows program, so the popup has a
        // corrected bus to mark.
        menu.report(CORRECTION, CRgbBusCorrection::BlueUncalibrate, {BUS_FILL3, 1});
        menu.tap("Select Bus");
        EXPECT_LOOK("rgb_buses");
        menu.touch("Key 3");
        EXPECT_EQ(menu.title(), "RGB Bus Correction - ME1 Key 3");
        menu.tap("Reset");
        menu.touch("Reset\nBus");
        // Three commands, each for the bus 04, so that no part of its correction is left over.
        EXPECT_EQ(menu.sent(), "1/4.1(7) 04 | 1/4.9(7) 04 | 1/4.11(7) 04");
        EXPECT_EQ(panelState().now.digipots.fifth[0], BUS_FILL3) << "the digipots turn this bus";
    });
}

TEST(Stories, ColourBackground)
{
    onSwitcher([](PanelMenu& menu) {
        constexpr TCmdDestObj BACKGROUND{CD_COLOR_BACKGROUND, 1};
        menu.open(MID_BGND_MATTES);
        menu.tap("Select Color Output");
        menu.touch("Flat\nMatte 2");
        EXPECT_EQ(menu.done(), "12/1.62(1) 03");
        // The touch alone turns the page to the chosen matte, before a report of the mainframe has
        // come.
        EXPECT_EQ(menu.title(), "Color BGD 1 - Matte 2") << "to be adjusted next";
        menu.report(BACKGROUND, CColorBackground::ColGenFloat, {1});
        EXPECT_EQ(menu.title(), "Color BGD 1 - Wash");
        menu.tap(115, 210);  // the first matte
        EXPECT_EQ(menu.title(), "Color BGD 1 - Matte 1");
        // The same value as before. A menu that acted on differences alone would stay at matte 1.
        menu.report(BACKGROUND, CColorBackground::ColGenFloat, {1});
        EXPECT_EQ(menu.title(), "Color BGD 1 - Wash") << "also when the output is chosen once more";
        menu.report(BACKGROUND, CColorBackground::ColGenFloat, {2});
        EXPECT_EQ(menu.title(), "Color BGD 1 - Wash") << "a special one";
        menu.tap("Reset");
        EXPECT_EQ(menu.done(), "12/1.63(1) 00 00 | 12/1.64(1) 00 00 | 12/1.65(1) 00 00");
        menu.tap("Select Color BGD");
        menu.touch("Test\nPattern");
        EXPECT_EQ(menu.title(), "Test Pattern");
        menu.tap("HTiming Pulse");
        // The test pattern is set at an input, 11/99, and not at the colour background, although
        // it is reached by the same selection.
        EXPECT_EQ(menu.done(), "11/99.19(1) 02");
        EXPECT_LOOK("test_pattern");
    });
}

TEST(Stories, Scaler)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_SCALARS);
        menu.meanwhile([] {
            // Runs while the list of scalers is open: five rows of 30 below the first is the
            // sixth. Nothing is chosen until OK is touched.
            screen::tap(100, 58 + 5 * 30 + 20);  // the sixth
            EXPECT_LOOK("scalers");
            hand::touch("OK");
        });
        menu.tap("Select Scalar");
        EXPECT_EQ(menu.title(), "Fitvane Scalar 6 - BGD Matte");
        EXPECT_EQ(menu.textAt("Select Scalar"), "Scalar 6\nInput 46");
        menu.tap("Set to\nDefault");
        // The 6 after the slash is the scaler chosen in the list, so the default is set for this
        // one and not for the first.
        EXPECT_EQ(menu.sent(), "4a/6.62(7) ff 00");
    });
}

TEST(Stories, RouterBus)
{
    onSwitcher([](PanelMenu& menu) {
        menu.open(MID_ROUTER);
        // The second bus takes its signal from router input 12.
        menu.report({CD_AUX_BUS, FIRST_ROUTER_BUS + 1}, CExtAuxBusCom::SetRouter, {12});
        // Name reports have the number, the length and the letters: input 11 is called Cam5.
        menu.report(CExtAuxBusName::ADDRESS, CExtAuxBusName::Name, {11, 4, 'C', 'a', 'm', '5'});
        menu.tap(100, 42 + 33 + 45);  // the second one
        menu.meanwhile([] {
            EXPECT_LOOK("router_inputs");
            hand::touch("11");
            hand::touch("OK");
        });
        menu.tap("Modify");
        // 0b is the 11 that was touched, and it goes to the bus selected in the second row, whose
        // input was 12 until now.
        EXPECT_EQ(menu.done(), "10/92.1(1) 0b");
        EXPECT_LOOK("router");
    });
}
