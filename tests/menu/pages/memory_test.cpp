// What the operator does with effects memories on the touch screen, and what the mainframe makes of it.
#include "menu/controls/kinds.h"
#include "menu/controls/menu_page.h"
#include "menu/params/worked_on.h"
#include "tests/menu/pages/running_menu.h"

namespace {

class Memories : public RunningMenu {
protected:
    static std::string title() { return home().GetPage()->GetDlgTitle(); }
    static bool isPressed(std::string_view text)
    {
        const auto* button = dynamic_cast<const Shown*>(hand::find(text));
        return button && button->look.pressed;
    }
};

}  // namespace

TEST_F(Memories, ControlWhatTheOperatorChooses)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::ME, CD_ME1);
        open(MID_HOME);
        hand::touch("Master\nE-Mem");
        EXPECT_EQ(title(), "Master E-Mem - Define Memo");
        EXPECT_TRUE(hand::canTouch("Enable\nME2"));
        mainframe.takeCommands();
        hand::touch("Enable\nME2");
        EXPECT_EQ(mainframe.takeCommands(), "set DEF_APP_MEMO 8 = 02 ff 00\n");
        hand::touch("X-Bar");
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_2 7 = 1e 00 00\n"
                                            "set CRSBAR_2 8 = 1e 00 00\n"
                                            "set DEF_APP_MEMO 8 = 02 01 01\n");
        hand::touch("Pgm");
        EXPECT_EQ(mainframe.takeCommands(), "set CRSBAR_2 7 = 1e 00 01\n");
        hand::touch("Pgm");
        EXPECT_EQ(mainframe.takeCommands(), "set DEF_APP_MEMO 8 = 02 01 01\n"
                                            "set CRSBAR_2 7 = 1e 00 00\n");
        EXPECT_TRUE(isPressed("Pgm"));
        EXPECT_TRUE(isPressed("X-Bar"));
        hand::touch("Enable\nMscInt");
        mainframe.takeCommands();
        hand::touch("Modify");
        hand::touch("Aux 3");
        hand::touch("OK");
        const std::string commands = mainframe.takeCommands();
        EXPECT_NE(commands.find("set DEF_APP_MEMO 8 = 10 02 01\nset DEF_APP_MEMO 8 = 10 03 00\n"), std::string::npos)
            << commands;
        EXPECT_NE(commands.find("set DEF_APP_MEMO 8 = 10 30 01\n"), std::string::npos) << commands;

        open(MID_HOME);
        hand::touch("M/E\nE-Mem");
        EXPECT_EQ(title(), "ME1 E-Mem - Define Memo");
        EXPECT_FALSE(hand::canTouch("Enable\nME2"));
        EXPECT_TRUE(hand::canTouch("Enable\nME1"));
        EXPECT_TRUE(hand::sees("Modify")) << "what isn't in an M/E stays";
    });
}
