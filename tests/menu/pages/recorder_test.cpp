// What the operator records and recalls on the touch screen, and what the mainframe's recorder makes of it.
#include "com/devices/ram_recorder.h"
#include "menu/controls/menu_page.h"
#include "menu/params/worked_on.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/running_menu.h"

namespace {

class Recorder : public RunningMenu, public testing::WithParamInterface<int> {
protected:
    Recorder() : RunningMenu(static_cast<Mainframe>(GetParam())) {}
    static bool isHD() { return GetParam() == NORVEX_HD; }
    static std::string title() { return home().GetPage()->GetDlgTitle(); }
    static bool isPressed(std::string_view text)
    {
        const auto* const button = dynamic_cast<const Shown*>(hand::find(text));
        return button && button->look.pressed;
    }
};
INSTANTIATE_TEST_SUITE_P(Of, Recorder, testing::Values(0x74, 0x84));

}  // namespace

// A guest has left, but his portrait can be shown again.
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
        EXPECT_FALSE(hand::canTouch("Load\nStill"));
        mainframe.takeCommands();
        hand::touch("Record\nStill");
        EXPECT_EQ(mainframe.takeCommands(), isHD() ? "set RAMRECCHANNEL1 17 = 32773\n" : "set RAMRECCHANNEL1 17 = 5\n");
        EXPECT_TRUE(hand::sees("Still 5") && hand::canTouch("Load\nStill")) << hand::screen();
        hand::touch("Rename\nStill");
        hand::type("Guest");
        EXPECT_TRUE(hand::sees("Guest")) << hand::screen();
        hand::touch("Next\nStill");
        EXPECT_TRUE(isPressed("Still") || hand::sees("Readout Still"));

        home().ToggleLiveMode();
        look();
        hand::touch("Clips\nRecall");
        EXPECT_EQ(title(), "RAM Rec Channel 1 - Clips Recall");
        hand::touch("Bumper");
        EXPECT_TRUE(isPressed("Bumper"));
        hand::touch("Play");
        EXPECT_TRUE(isPressed("Play"));
        hand::touch("Stills\nRecall");
        hand::touch("Guest");
        EXPECT_TRUE(isPressed("Guest"));
        home().ToggleLiveMode();
        look();
        EXPECT_EQ(title(), "RAM Recorder - Stills");
        EXPECT_TRUE(hand::canTouch("Delete\nStill") || isHD());
    });
}

// An HD mainframe has 24 banks of them. Their numbers go out as the recorder counts.
TEST(Recall, FindsClipsAndStillsInTheirBanks)
{
    onPanel([](PanelMenu& menu) {
        const auto lit = [&](std::string_view text) { return dynamic_cast<const Shown*>(hand::find(text))->look.lit; };
        taskDelay(100);
        attachTo(NORVEX_HD_MAINFRAME);
        std::vector<u8> list(6 + 2 * sizeof(TClip));
        Writer writer(list);
        writer.put(u16{0});
        writer.put(Stored<s32>(2));
        for (const auto& [id, name] : {std::pair{1342, 'G'}, {0x8000 + 225, 'S'}}) {
            TClip image{};
            image.id = id;
            image.name[0] = static_cast<u8>(name);
            writer.put(image);
        }
        menu.home().ToggleLiveMode();
        menu.open(MID_RAM_RECORDER);
        menu.report(CRamRecCommon::ADDRESS, CRamRecCommon::GetListYhd, list);
        EXPECT_EQ(menu.title(), "RAM Rec Channel 1 - Clips Recall") << "whatever was open before";
        EXPECT_FALSE(lit("0 - 19"));
        menu.tap("Select Bank");
        EXPECT_TRUE(hand::canTouch("Bank 23"));
        menu.touch("Bank 13");
        EXPECT_TRUE(lit("1340 - 1359") && !lit("1300 - 1319"));
        menu.touch("1340 - 1359");
        menu.touch("G");
        EXPECT_EQ(menu.sent(), "1d/10.f(1) 3e 05");

        menu.touch("Stills\nRecall");
        EXPECT_FALSE(lit("1340 - 1359"));
        menu.tap("Select Bank");
        menu.touch("Bank 2");
        EXPECT_TRUE(lit("220 - 239"));
        menu.touch("220 - 239");
        menu.touch("S");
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
        workOn(Last::RECORDER_CHANNEL, RAM_2);
        menu.home().ToggleLiveMode();
        menu.open(MID_RR_STILLS);
        EXPECT_EQ(menu.title(), "RAM Rec Channel 2 - Stills Recall");
        menu.report(CRamRecCommon::ADDRESS, CRamRecCommon::SetVideoKeyMode1, {KEY_ONLY});
        EXPECT_EQ(menu.title(), "RAM Rec Channel 1 - Stills Recall");
        EXPECT_FALSE(hand::canTouch("RAM 2"));
        EXPECT_TRUE(hand::canTouch("RAM 4"));
        menu.touch("Clips\nRecall");
        EXPECT_TRUE(hand::canTouch("RAM 2"));
        menu.home().ToggleLiveMode();
    });
}
