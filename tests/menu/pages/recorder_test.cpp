// What the operator records and recalls on the touch screen, and what the mainframe's recorder makes of it.
#include "com/devices/ram_recorder.h"
#include "menu/controls/menu_page.h"
#include "menu/pages/ramrec/ramrec.h"
#include "menu/params/worked_on.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/running_menu.h"

namespace {

// Plays the operator on the recorder pages and compares the commands that reach the mainframe, and
// what the pages show, with what is expected. The Recorder tests run once for each mainframe type
// against a simulated mainframe that answers, while the Recall tests feed reports to a menu by
// hand and read the bytes it sends. Commands pile up until they are taken, so a test discards the
// old ones before the touch it is about. Changes that don't come from a touch need a look() before
// the screen is checked.
class Recorder : public RunningMenu, public testing::WithParamInterface<int> {
protected:
    Recorder() : RunningMenu(static_cast<Mainframe>(GetParam())) {}
    static bool isHD() { return GetParam() == NORVEX_HD; }
};
INSTANTIATE_TEST_SUITE_P(Of, Recorder, testing::Values(0x74, 0x84));

}  // namespace

// He may overwrite a still that he hasn't seen, when a colleague's choice becomes his.
TEST_P(Recorder, RecordsTheStillThatWasTouched)
{
    operate([](peer::Mainframe& mainframe) {
        // Empties the queue first, so that the result holds only what this one touch has caused.
        const auto recorded = [&] {
            mainframe.takeCommands();
            hand::touch("Record\nStill");
            return mainframe.takeCommands();
        };
        const auto command = [](int still) {
            return "set RAMRECCHANNEL1 17 = " + std::to_string(stills.id(still)) + '\n';
        };
        hand::touch("RAM\nRecorder");
        hand::touch("Stills");
        hand::touch("5");
        // Still 0 and then 1 are loaded from elsewhere, each with time to arrive. The touched 5
        // must survive both, or the recording would overwrite still 1.
        for (const int shownByColleague : {0, 1}) {
            toChannel(CRamRecChannel::LoadStill).put(stills.id(shownByColleague)).Send(TO_MAINFRAME);
            look();
        }
        EXPECT_EQ(recorded(), command(5));
        hand::touch("Previous\nStill");
        look();
        // The step doesn't count down from the touched 5, which would give 4.
        EXPECT_EQ(recorded(), command(2)) << "he has stepped there";
    });
}

// A guest has left: his clip is recorded and trimmed, his portrait grabbed, and both can be shown again.
TEST_P(Recorder, RecordsAndRecalls)
{
    operate([](peer::Mainframe& mainframe) {
        hand::touch("RAM\nRecorder");
        hand::touch("Stills");
        EXPECT_EQ(title(), "RAM Recorder - Stills");
        EXPECT_TRUE(hand::sees("Readout Still"));
        hand::touch("E/E");
        EXPECT_TRUE(hand::sees("Readout E/E") && isPressed("E/E"));
        hand::touch("5");
        // Nothing has been recorded at 5 yet, so there is nothing to load. The same button must be
        // free after the recording.
        EXPECT_FALSE(hand::canTouch("Load\nStill"));
        mainframe.takeCommands();
        hand::touch("Record\nStill");
        // HD stills have 0x8000 added to their number: 0x8000 + 5 = 32773. SD sends the plain 5.
        EXPECT_EQ(mainframe.takeCommands(), isHD() ? "set RAMRECCHANNEL1 17 = 32773\n" : "set RAMRECCHANNEL1 17 = 5\n");
        EXPECT_TRUE(hand::sees("Still 5") && hand::canTouch("Load\nStill")) << hand::screen();
        hand::touch("Rename\nStill");
        hand::type("Guest");
        EXPECT_TRUE(hand::sees("Guest")) << hand::screen();
        hand::touch("Next\nStill");
        EXPECT_TRUE(isPressed("Still") || hand::sees("Readout Still"));

        hand::touch("Clips\nRecord");
        hand::touch("Modify");
        hand::touch("Record\nLength");
        // 200 is two seconds. The delay of 600 ticks below has to outlast them, so that the
        // recorder has stopped by itself.
        dial("200");
        mainframe.takeCommands();
        hand::touch("Record\nNew");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 65 = 17\n");
        EXPECT_TRUE(isPressed("Record\nEdit")) << "it records";
        taskDelay(600);
        EXPECT_TRUE(isPressed("Still")) << "for two seconds";
        if (isHD()) {
            hand::touch("Modify");
            hand::touch("Audio");
            hand::touch("Group B");
            hand::touch("Close");
            EXPECT_EQ(dynamic_cast<const Shown*>(hand::find("B"))->look.color, ZAF_CLR_WHITE);
            EXPECT_EQ(dynamic_cast<const Shown*>(hand::find("C"))->look.color, ZAF_CLR_DARKGRAY);
        }
        for (const char* mark : {"Mark In", "Mark Out"}) {
            hand::touch("Modify");
            hand::touch(mark);
            // The sixth character tells the marks apart: 'I' of "Mark In" dials 100, 'O' of "Mark
            // Out" dials 200. Both lie within the recorded length.
            dial(mark[5] == 'I' ? "100" : "200");
        }
        hand::touch("Trim");
        // HD asks which part to trim before the confirmation appears; SD goes straight to it.
        if (isHD())
            hand::touch("Trim outer");
        look();
        EXPECT_TRUE(hand::sees("Do you really want to trim this clip?")) << hand::screen();
        hand::touch("OK");
        hand::touch("Clip\nSelect");
        EXPECT_TRUE(hand::sees("Clip 4") && hand::sees("25")) << hand::screen();

        // Live mode swaps the recording pages for the recall pages of the same recorder. The
        // second toggle further down leads back, to Stills because stills were recalled last.
        home().ToggleLiveMode();
        look();
        EXPECT_EQ(title(), "RAM Rec Channel 1 - Clips Recall");
        EXPECT_TRUE(isPressed("Clip 4"));
        hand::touch("Bumper");
        EXPECT_TRUE(isPressed("Bumper") && !isPressed("Clip 4"));
        hand::touch("Play");
        EXPECT_TRUE(isPressed("Play"));
        hand::touch("Stills\nRecall");
        hand::touch("Guest");
        EXPECT_TRUE(isPressed("Guest"));
        home().ToggleLiveMode();
        look();
        EXPECT_EQ(title(), "RAM Recorder - Stills");
        // Required of SD alone; with HD this passes whatever the button's state.
        EXPECT_TRUE(hand::canTouch("Delete\nStill") || isHD());
    });
}

// Who shows a still leaves the gang as soon as the others are asked for something else.
TEST_P(Recorder, RecordsOnAllChannelsOfTheGang)
{
    operate([](peer::Mainframe& mainframe) {
        const u16 still = isHD() ? 0x8001 : 1;
        open(MID_RR_STILLS);
        hand::touch("Map");
        hand::touch("Load\nStill");
        hand::touch("Clips\nRecord");
        hand::touch("RAM 1");
        hand::touch("RAM 4");
        hand::touch("OK");
        mainframe.takeCommands();
        hand::touch("Record\nNew");
        // One touch commands each member of the gang, here channels 1 and 4.
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL1 65 = 17\nset RAMRECCHANNEL4 65 = 17\n");
        EXPECT_EQ(hand::sees("Record\nID"), isHD());
        EXPECT_FALSE(hand::canTouch("Record\nID")) << "each has a clip of its own";
        // Address 0x10 is channel 1. It now shows a still, so E/E below must reach channel 4
        // alone.
        mainframe.set({CD_RECORDER, 0x10}, CRamRecChannel::LoadStill, still);
        if (!isHD())
            mainframe.set({CD_RECORDER, 0x10}, CRamRecChannel::LoadClip, u16{0xFF});
        look();
        hand::touch("E/E");
        EXPECT_EQ(mainframe.takeCommands(), "set RAMRECCHANNEL4 65 = 0\n");
    });
}

// An HD mainframe has 24 banks of them. Their numbers go out as the recorder counts.
TEST(Recall, FindsClipsAndStillsInTheirBanks)
{
    onPanel([](PanelMenu& menu) {
        const auto lit = [&](std::string_view text) { return dynamic_cast<const Shown*>(hand::find(text))->look.lit; };
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        // The header takes 6 bytes, a u16 and a stored s32 with the number of entries, followed by
        // the two clips.
        std::vector<u8> list(6 + 2 * sizeof(TClip));
        Writer writer(list);
        writer.put(u16{0});
        writer.put(Stored<s32>(2));
        for (const auto& [id, name] : {std::pair{1342, 'G'}, {0x8000 + 225, 'S'}}) {
            // Zeroed first, so the single letter put into the name is followed by a terminator.
            TClip image{};
            image.id = id;
            image.name[0] = static_cast<u8>(name);
            writer.put(image);
        }
        menu.home().ToggleLiveMode();
        menu.open(MID_RAM_RECORDER);
        menu.report(CRamRecCommon::ADDRESS, CRamRecCommon::GetListYhd, list);
        EXPECT_EQ(menu.title(), "RAM Rec Channel 1 - Clips Recall") << "whatever was open before";
        menu.open(MID_RR_STILLS_USB_TO_RAM);
        EXPECT_EQ(menu.title(), "RAM Rec Channel 1 - Stills Recall");
        menu.open(MID_RR_CLIPS_USB_TO_RAM);
        EXPECT_FALSE(lit("0 - 19"));
        menu.tap("Select Bank");
        EXPECT_TRUE(hand::canTouch("Bank 23"));
        menu.touch("Bank 13");
        // A bank holds 100 numbers in ranges of 20. Clip 1342 is in bank 13 and there in 1340 -
        // 1359; ranges without an entry stay unlit.
        EXPECT_TRUE(lit("1340 - 1359") && !lit("1300 - 1319"));
        menu.touch("1340 - 1359");
        menu.touch("G");
        // The low byte goes first: 1342 is 0x053E and leaves as 3e 05.
        EXPECT_EQ(menu.sent(), "1d/10.f(1) 3e 05");

        menu.touch("Stills\nRecall");
        // The list holds a clip in this range but no still, so it goes dark when the page changes
        // to stills.
        EXPECT_FALSE(lit("1340 - 1359"));
        menu.tap("Select Bank");
        menu.touch("Bank 2");
        EXPECT_TRUE(lit("220 - 239"));
        menu.touch("220 - 239");
        menu.touch("S");
        // The bank and range come from 225 alone, but the number sent keeps its 0x8000: 0x80E1
        // leaves as e1 80.
        EXPECT_EQ(menu.sent(), "1d/10.10(1) e1 80");
        menu.home().ToggleLiveMode();
    });
}

// The second channel of an SD mainframe's pair has only the key of the first one.
TEST(Recall, StillsKeepToTheFirstChannelOfAPair)
{
    onPanel([](PanelMenu& menu) {
        constexpr u8 KEY_ONLY = 2, RAM_2 = 0x11;
        taskDelay(100);
        attachTo(NORVEX_SD_MAINFRAME);
        // Has to come before the page is opened, which starts on the channel last worked on.
        workOn(Last::RECORDER_CHANNEL, RAM_2);
        menu.home().ToggleLiveMode();
        menu.open(MID_RR_STILLS);
        EXPECT_EQ(menu.title(), "RAM Rec Channel 2 - Stills Recall");
        menu.report(CRamRecCommon::ADDRESS, CRamRecCommon::SetVideoKeyMode1, {KEY_ONLY});
        // The report alone moves the open page from channel 2 to channel 1. RAM 4 belongs to the
        // other pair and stays available, and clips may still use RAM 2.
        EXPECT_EQ(menu.title(), "RAM Rec Channel 1 - Stills Recall");
        EXPECT_FALSE(hand::canTouch("RAM 2"));
        EXPECT_TRUE(hand::canTouch("RAM 4"));
        menu.touch("Clips\nRecall");
        EXPECT_TRUE(hand::canTouch("RAM 2"));
        menu.home().ToggleLiveMode();
    });
}
