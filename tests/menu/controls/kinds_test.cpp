/*
 * Taps the controls of menu pages and compares the commands that go out with the expected bytes.
 * PanelMenu shows a page and collects what it sends, while report and feedBack play the answers of
 * the devices. The local pages CHANGING and DEVICES take their rows from data in this file, and
 * their behaviours append to loaded and played. Tests call sent() before a step when earlier
 * commands are not to count in the next comparison.
 */
#include "com/model/input.h"
#include "com/model/keyer.h"
#include "com/model/wipe.h"
#include "com/tally/gpo.h"
#include "menu/controls/timecode_pad.h"
#include "menu/params/inputs.h"
#include "menu/widgets/popup.h"
#include "tests/menu/controls/sample.h"
#include "tests/menu/device_control/master.h"
#include "tests/menu/hand.h"
#include "tests/menu/pages/panel_menu.h"

#include <gtest/gtest.h>

namespace {

// The text must belong to a control on the page that is a Shown; a cast to a reference throws for
// another type.
bool isPressed(const PanelMenu& menu, std::string_view text)
{
    return dynamic_cast<Shown&>(*menu.find(text)).look.pressed;
}

// In whatever window stands in front.
void touch(PanelMenu& menu, std::string_view text)
{
    const ZafWindowObject* const found = hand::find(text);
    // A failed ASSERT leaves this helper but not the test that called it.
    ASSERT_NE(found, nullptr) << "there is no '" << text << "' but\n" << hand::screen();
    const ZafPositionStruct place = found->ConvertToScreenPosition({10, 10});
    menu.tap(place.column, place.line);
}

// Clips that come and go. The operator chooses one to load, and one to play.
std::vector<int> clips;
// Both are appended to, so an unwanted second choice shows as a longer text. They outlive a test,
// so one that needs an empty text has to clear it.
std::string loaded, played;
std::string nameOf(int clip) { return "Clip " + std::to_string(clip); }
// The clips are replaced before the feedback goes out, so that a page that reads them in response
// finds the new ones.
void change(std::vector<int> now)
{
    clips = std::move(now);
    PanelMenu::feedBack({CD_GPO, 1}, CGPO::PulseDuration, {static_cast<u8>(clips.size())});
}
Choices clipsNow(const Control&)
{
    Choices all;
    for (const int clip : clips)
        all.Add(nameOf(clip), "", clip);
    return all;
}
// A line's value is the clip and not the row, so a choice can follow its clip: clip 3 stands in
// row 2 of {1, 2, 3, 4, 5} and in row 3 of {0, 1, 2, 3}.
constexpr Lines CLIPS{[] { return static_cast<int>(clips.size()); },
                      [](int row) { return Line{.value = clips[static_cast<std::size_t>(row)]}; }};
constexpr Behaviour name{.show = [](Look& cell, const Control& control) { cell.text = nameOf(control.line); }};
// The value shown is clip 5 throughout, even when the clips no longer contain it. That lets a test
// see whether a vanished value leads to a choice nobody made.
constexpr Behaviour loads{
    .show = [](Look& look, const Control&) { look.value = 5; },
    .choose = [](const Control&, int clip) { loaded += nameOf(clip); },
};
constexpr Behaviour plays{.press = [](const Control& control) { played += nameOf(control.line); }};
// The left table shows the value of loads and the right one has just a chosen line, which Play
// uses through ofLine. Load offers the same clips in a window.
const Page CHANGING{
    .title = "Clips",
    .controls =
        {
            {table({10, 50, 220, 304}, CLIPS).as(loads), {label({0, 0, 140}, "").as(name)}},
            {table({240, 50, 220, 304}, CLIPS), {label({0, 0, 140}, "").as(name)}},
            event({480, 50}, "Play", {}).ofLine().as(plays),
            list({480, 130}, "Load", "Load Clip", {}).offers(clipsNow).as(loads),
        },
};

// Devices, by their addresses.
constexpr int CHOSEN_DEVICE = static_cast<int>(0xC800A8C0);  // 192.168.0.200
// The second value is -939480896 as an int, so a table must not take a negative value to mean that
// no line is chosen.
constexpr Lines ADDRESSES{[] { return 2; }, [](int row) { return Line{.value = row == 0 ? 7 : CHOSEN_DEVICE}; }};
constexpr Behaviour choosesDevice{.show = [](Look& look, const Control&) { look.value = CHOSEN_DEVICE; }};
const Page DEVICES{
    .controls =
        {
            {table({10, 50, 220, 304}, ADDRESSES).as(choosesDevice), {label({0, 0, 140}, "").as(name)}},
            event({480, 50}, "Play", {}).ofLine().as(plays),
        },
};

}  // namespace

TEST(Kinds, ShowAndChangeValues)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj TRANSITION{CD_PP, 8}, PULSE{CD_GPO, 1}, INPUT{CD_INPUT, 1};
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        workOn(Last::INPUT, 1);
        menu.show(SAMPLE);
        menu.report({CD_PP, 33}, CKey::DpmOn, {1});
        menu.report(PULSE, CGPO::PulseDuration, {2});
        menu.report({CD_PP, 16}, CWipe::PatternNo, {42, 0});
        EXPECT_LOOK("kinds");
        menu.sent();

        EXPECT_TRUE(isPressed(menu, "Normal") && !isPressed(menu, "Reverse"));
        menu.tap("Reverse");
        // Destination 0/8 is the transition, and 53 is hexadecimal for the command 83 that is
        // reported below.
        EXPECT_EQ(menu.sent(), "0/8.53(1) 01");
        EXPECT_TRUE(isPressed(menu, "Normal")) << "the transition has not answered";
        menu.report(TRANSITION, 83, {1});
        EXPECT_TRUE(!isPressed(menu, "Normal") && isPressed(menu, "Reverse"));

        menu.tap("Twice");
        EXPECT_EQ(menu.sent(), "16/1.12(1) 01");
        // Set up before the tap, because it has to act while the window opened by the tap is still
        // waiting.
        menu.meanwhile([] { screen::tap(550, 420); });  // Cancel
        menu.tap("Select\nSource");
        EXPECT_EQ(menu.sent(), "");

        menu.tap("Pulse");
        touch(menu, "7");
        touch(menu, ".");
        touch(menu, "9");
        touch(menu, "OK");
        // 7.9 is cut to 7, not rounded to 8.
        EXPECT_EQ(menu.sent(), "16/1.12(1) 07") << "the whole part";

        menu.tap("Modify\nName");
        EXPECT_TRUE(hand::sees("Short Name"));
        touch(menu, "Clear");
        touch(menu, "Q");
        touch(menu, "OK");
        // 71 is the ASCII code of a small q, though the key touched is labelled Q.
        EXPECT_EQ(menu.sent(), "11/1.7(1) 01 71");
        menu.report(INPUT, CVideoInput::VideoIdent, {1, 'q'});
    });
}

TEST(Kinds, LongListStaysWhileItChooses)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        workOn(Last::INPUT, 1);
        menu.show(LONG_LIST);
        // Kept to show later that choosing a line has not replaced the page.
        const CYMMOMenu* const page = menu.page();
        const ZafWindowObject* found = page->First();
        // Relies on the page holding a table, for the loop has no other end.
        while (!dynamic_cast<const CYMTable*>(found))
            found = found->Next();
        const auto& list = dynamic_cast<const CYMTable&>(*found);
        screen::touch(375, 130);  // the thumb
        // Drags the thumb from 130 to 250 in steps of ten and lets the menu settle after each, as
        // a finger would move.
        for (int y = 130; y < 260; y += 10) {
            screen::touch(375, y);
            settle(menu.application);
        }
        screen::lift();
        settle(menu.application);
        EXPECT_GT(list.TopOffset(), 2000);
        // The chosen line follows the top of the view, and the inputs repeat every eight lines: a
        // top offset of 2001 gives input 3. The tap below hits the next line, which gives 4.
        EXPECT_EQ(workedOn(Last::INPUT), 2 + list.TopOffset() % 8) << "the chosen line stays in view";
        menu.tap(60, 100);
        EXPECT_EQ(workedOn(Last::INPUT), 2 + (list.TopOffset() + 1) % 8);
        EXPECT_EQ(menu.page(), page);
        menu.report({CD_INPUT, workedOn(Last::INPUT)}, CVideoInput::VideoIdent, {1, 'q'});
        EXPECT_TRUE(hand::sees("1")) << "the answer has come to the page";
        EXPECT_FALSE(menu.page()->Outdated());
        menu.tap("Clip");
        touch(menu, "Clip 3");
        // Only the end is compared, since choosing lines may have sent commands before.
        EXPECT_TRUE(menu.sent().ends_with("16/1.12(1) 03"));
    });
}

TEST(Kinds, ChangedListsChooseNothing)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        clips = {1, 2, 3, 4, 5};
        menu.show(CHANGING);
        // 260 lies in the right table, and 75 below its top is the third row. After the change the
        // clip stands in the fourth, so the next tap goes to 105.
        menu.tap(260, 50 + 75);  // clip 3
        change({0, 1, 2, 3});
        settle(menu.application);
        EXPECT_EQ(loaded, "") << "clip 5 has gone, but nobody has touched another one";
        menu.tap("Play");
        EXPECT_EQ(played, "Clip 3") << "wherever it stands now";
        menu.tap(260, 50 + 105);  // clip 3, the last one
        change({0, 1, 2});
        settle(menu.application);
        menu.tap("Play");
        // The text is still that of the first Play; a second one would have made it "Clip 3Clip
        // 3".
        EXPECT_EQ(played, "Clip 3") << "it has gone, and nobody has chosen another one";

        change({3, 5});
        // Clip 5 disappears while the window is open, and the delay lets the window notice before
        // OK is tapped. OK must then load nothing instead of the clip that is left.
        menu.meanwhile([] {
            change({3});
            taskDelay(10);
            screen::tap(450, 420);  // OK
        });
        menu.tap("Load");
        EXPECT_EQ(loaded, "") << "what was selected has gone";
        // Now the window opens with clip 3 alone, and OK takes it without a touch on its line.
        menu.meanwhile([] { screen::tap(450, 420); });
        menu.tap("Load");
        EXPECT_EQ(loaded, "Clip 3");
    });
}

TEST(Kinds, ATableBeginsWithTheChosenLine)
{
    onPanel([](PanelMenu& menu) {
        // An earlier test may have left text here.
        played.clear();
        menu.show(DEVICES);
        // No line has been touched, so Play depends on the table starting at the value of
        // choosesDevice, which is its second row.
        menu.tap("Play");
        EXPECT_EQ(played, "Clip " + std::to_string(CHOSEN_DEVICE)) << "whatever number stands for it";
    });
}

TEST(Kinds, TouchBesideAPopupOnlyClosesIt)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        menu.show(SAMPLE);
        menu.tap("Select Key");
        menu.sent();
        // The popup is open, so this touch closes it without reaching the button; the next one
        // gets through.
        menu.tap("Reverse");
        EXPECT_EQ(menu.sent(), "");
        menu.tap("Reverse");
        EXPECT_NE(menu.sent(), "");
    });
}

TEST(Kinds, BitsStayOpen)
{
    onPanel([](PanelMenu& menu) {
        constexpr TCmdDestObj APPLICATION{CD_PANEL, 4};
        taskDelay(100);
        menu.show(SAMPLE);
        // 5 has bits 0 and 2 set, low byte first. Touching ME1 adds bit 1, which makes the 07 sent
        // below; command 20 appears there as 14.
        menu.feedBack(APPLICATION, 20, {5, 0, 0, 0}, AC_SET_ABSOLUTE);
        menu.sent();
        menu.tap("M/E\nButtons");
        EXPECT_LOOK("bits");
        touch(menu, "ME1");
        EXPECT_EQ(menu.sent(), "21/4.14(1) 07 00 00 00");
        // The popup has to survive a second touch as well, and goes when Close is touched.
        touch(menu, "PP");
        EXPECT_TRUE(hand::sees("Close"));
        touch(menu, "Close");
        EXPECT_FALSE(hand::sees("Close"));
    });
}

TEST(Kinds, ChooseWhatIsWorkedOn)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        // Key 32 is shown as Key 1, so Key 2 is 33, or 21 in the hexadecimal command below.
        workOn(Last::KEY, 32);
        menu.show(SAMPLE);
        EXPECT_EQ(menu.textAt("Select Key"), "Key 1");
        menu.sent();
        menu.tap("Key 2");
        EXPECT_EQ(workedOn(Last::KEY), 33);
        EXPECT_EQ(menu.sent(), "21/1.21(1) 01 00 21 00 00") << "the panel's keyer section follows";
        menu.show(SAMPLE);
        EXPECT_TRUE(isPressed(menu, "Key 2"));
        EXPECT_EQ(menu.textAt("Select Key"), "Key 2");
    });
}

TEST(Kinds, EnvironmentGoesToTheStickAndBack)
{
    onPanel([](PanelMenu& menu) {
        char stick[] = "/tmp/stick.XXXXXX";
        board::stick(mkdtemp(stick));
        Master master;
        // The pointer refers to a local object, so it is set back to null before the scene ends.
        s_master = &master;
        master.hasStick = false;
        menu.show(SAMPLE);
        EXPECT_FALSE(hand::canTouch("Save") || hand::canTouch("Load"));
        master.hasStick = true;
        // The page is shown again after each change of the stick, and the buttons are checked on
        // the new page.
        menu.show(SAMPLE);
        EXPECT_TRUE(hand::canTouch("Save") && !hand::canTouch("Load")) << "nothing is there to be loaded";
        menu.sent();
        // 09 is the length of the text behind it, which is /bd/envir in ASCII.
        const std::string order = "21/3.7(7) 7f 00 00 02 09 2f 62 64 2f 65 6e 76 69 72";
        menu.tap("Save");
        EXPECT_EQ(menu.sent(), order);

        // O_CREAT makes a file but no folder, so this succeeds only if Save has made /bd/envir.
        const io::Descriptor file(io::open("/bd/envir/envir_cp.ini", O_WRONLY | O_CREAT, 0644));
        ASSERT_GE(file, 0) << "the folder was made";
        menu.show(SAMPLE);
        EXPECT_TRUE(hand::canTouch("Load"));
        // With the file in place, Save asks before it overwrites: Cancel sends nothing, and OK
        // sends the same order as the first time.
        menu.meanwhile([] { screen::tap(380, 280); });  // Cancel
        menu.tap("Save");
        EXPECT_EQ(menu.sent(), "");
        menu.meanwhile([] { screen::tap(270, 280); });  // OK
        menu.tap("Save");
        EXPECT_EQ(menu.sent(), order);
        s_master = nullptr;
        std::filesystem::remove_all(stick);
    });
}

TEST(Kinds, PortsOfPanelAndMainframe)
{
    const auto ports = [](EMOType type) {
        // The array ends with an element whose text is null. The counts below have one entry more
        // than there are ports.
        int count = 0;
        for (const CYMPopupElement* port = CYMParameter({type, 1}).GetEnumTexts(); port->text; ++port)
            ++count;
        return count;
    };
    onPanel([&](PanelMenu&) {
        attachTo(NORVEX_SD_MAINFRAME);
        EXPECT_EQ(ports(MOT_UMD), 1 + 6);
        EXPECT_EQ(ports(MOT_UMD_LOCAL), 1 + 2);
        // The number of ports follows the attached mainframe, so the same question now gives two
        // more.
        attachTo(NORVEX_HD_MAINFRAME);
        EXPECT_EQ(ports(MOT_UMD), 1 + 8);
    });
}

TEST(TimecodePad, DigitsEnterFromTheRight)
{
    struct Client : CYMTCNumpadClient {
        void SetNumValue(double value) override { time = value; }
        void SetTCValue(unsigned value) override { timecode = value; }
        // Start values that differ from the results expected below, so a pad that reports nothing
        // is noticed.
        double time = -1;
        unsigned timecode = 0;
    };
    onPanel([](PanelMenu& menu) {
        Client client;
        auto* pad = new CYMTCNumpad;
        pad->InitTC(0x10000000, "Start", &client, true);
        menu.application.windowManager->Add(pad);
        settle(menu.application);
        EXPECT_LOOK("timecode_pad");
        // Seven digits fill eight places from the right, which leaves a leading 0. BS moves them
        // all back by one place and drops the 7.
        for (const char* digit : {"1", "2", "3", "4", "5", "6", "7"})
            touch(menu, digit);
        EXPECT_TRUE(hand::sees("01:23:45:67"));
        touch(menu, "BS");
        EXPECT_TRUE(hand::sees("00:12:34:56"));
        touch(menu, "OK");
        // Two digits to a byte, with the last pair shown in the highest byte: 00:12:34:56 becomes
        // 56 34 12 00.
        EXPECT_EQ(client.timecode, 0x56341200u);

        pad = new CYMTCNumpad;
        // Started with a plain number, the pad answers through SetNumValue, and OK without a digit
        // returns the 700 it was given.
        pad->Init(700, "Duration", &client, 0);
        menu.application.windowManager->Add(pad);
        settle(menu.application);
        touch(menu, "OK");
        EXPECT_EQ(client.time, 700);
    });
}
