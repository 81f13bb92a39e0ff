// What the operator does with media players on the touch screen, and what the machines make of it.
#include "com/core/database.h"
#include "com/devices/machine_port.h"
#include "com/devices/pbus.h"
#include "menu/controls/menu_page.h"
#include "menu/params/worked_on.h"
#include "peers/mainframe/machines.h"
#include "tests/menu/pages/panel_menu.h"
#include "tests/menu/pages/running_menu.h"

namespace {

class Players : public RunningMenu {
protected:
    static constexpr u8 WITH_CLIPS = peer::PLAYER.co;

    static const CVtrCtl& player(u8 number)
    {
        const CVtrCtl* const player = CDataBase::GetInstance()->GetEntry({CD_RECORDER, number});
        return *player;
    }
};

}  // namespace

// They tell it only then.
TEST(PlayerPages, AskEachPlayerForItsClip)
{
    onPanel([](PanelMenu& menu) {
        taskDelay(100);
        workOn(Last::MACHINE, 1);
        menu.open(MID_MEDIA_PLAYER);
        EXPECT_EQ(menu.sent(), "1d/1.54(3) | 1d/1.55(3)");
        workOn(Last::MACHINE, 2);
        settle(menu.application);
        EXPECT_EQ(menu.sent(), "1d/2.54(3) | 1d/2.55(3)");

        menu.tap("MP 2");
        menu.touch("MP 3");
        menu.touch("OK");
        workOn(Last::MACHINE, 4);
        menu.open(MID_MP_CLIP_SELECT);
        menu.sent();
        menu.open(MID_MP_CLIPS_PLAY);
        EXPECT_TRUE(menu.sent().ends_with("1d/2.54(3) | 1d/2.55(3)")) << "it has gone back to its gang";
    });
}

TEST_F(Players, LoadTheChosenClip)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::MACHINE, 1);
        open(MID_MP_CLIP_SELECT);
        EXPECT_EQ(title(), "Media Player - Clip Select");
        mainframe.takeCommands();
        hand::touch("Load\nClip");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 83 = 00 00\n") << "none is chosen";
        EXPECT_FALSE(hand::canTouch("Clip\nSelect"));
        hand::touch("MP 1");
        mainframe.takeCommands();
        hand::touch("MP 2");
        EXPECT_EQ(commandsTo(mainframe), "");
        EXPECT_TRUE(hand::canTouch("Clip\nSelect"));
        EXPECT_TRUE(hand::sees("news")) << hand::screen();
        hand::touch("Goals");
        EXPECT_TRUE(hand::sees("00:01:30:00")) << hand::screen();
        hand::touch("Load\nClip");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 83 = 00 05 47 6f 61 6c 73\n");
        EXPECT_EQ(player(WITH_CLIPS).GetActiveFileID(), "Goals");
        hand::touch("MP 2");
        hand::touch("MP 3");
        hand::touch("Load\nClip");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL3 83 = 00 05 47 6f 61 6c 73\n") << "the same one";
        hand::touch("MP 3");
        hand::touch("MP 2");
        hand::touch("Change\nFolder");
        hand::type("archive");
        EXPECT_TRUE(hand::sees("Archive 7")) << hand::screen();
        hand::touch("Update\nClip List");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 86 = 00 00 07 61 72 63 68 69 76 65\n"
                                         "event VTRCTL2 80\n");
        open(MID_MP_CLIPS_PLAY);
        open(MID_MP_CLIP_SELECT);
        hand::touch("Load\nClip");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 83 = 00 00\n") << "the page begins anew";
    });
}

TEST_F(Players, AGangPlaysTogether)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::MACHINE, 1);
        open(MID_MEDIA_PLAYER);
        EXPECT_EQ(title(), "Media Player - Clips Play");
        EXPECT_TRUE(hand::sees("10:00:00:00")) << hand::screen();
        hand::touch("MP 1");
        EXPECT_TRUE(hand::sees("Showing values for\nMedia Player 1"));
        hand::touch("MP 2");
        EXPECT_EQ(workedOn(Last::MACHINE), 1) << "not before OK";
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("MP 2\n1\xB7"
                               "2"))
            << hand::screen();
        EXPECT_TRUE(hand::sees("Opener")) << hand::screen();
        mainframe.takeCommands();

        hand::touch("Modify");
        hand::touch("Set\nMark In");
        EXPECT_EQ(commandsTo(mainframe), "") << hand::screen();
        dial("1000");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 70 = 01 00 00 10 00\n"
                                         "set VTRCTL2 70 = 01 00 00 10 00\n");
        EXPECT_TRUE(hand::sees("00:00:10:00")) << hand::screen();
        hand::touch("Modify");
        hand::touch("Go to\nMark In");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 69 = 00\n"
                                         "set VTRCTL2 69 = 00\n");
        hand::touch("Variable");
        dial("1");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 68 = 16384\n"
                                         "set VTRCTL2 68 = 16384\n");
        hand::touch("Var");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 65 = 8\n"
                                         "set VTRCTL2 65 = 8\n");
        EXPECT_GT(player(1).transport().vtrState.speed, 0);
        hand::touch(">");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL1 65 = 1\n"
                                         "set VTRCTL2 65 = 1\n");
        EXPECT_TRUE(isPressed(">"));
        EXPECT_FALSE(isPressed("Var"));
        hand::touch("Record");
        hand::touch("Cancel");
        EXPECT_EQ(commandsTo(mainframe), "");
        hand::touch("Auto\nCue");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 74 = 0\n") << "of the player that is shown";

        // Whoever chooses another player elsewhere doesn't end the gang: the page goes back to it.
        open(MID_MP_CLIP_SELECT);
        hand::touch("MP 2");
        hand::touch("MP 3");
        open(MID_MP_CLIPS_PLAY);
        hand::touch("MP 1\n1\xB7"
                    "2");
        hand::touch("MP 1");
        hand::touch("MP 2");
        hand::touch("OK");
        EXPECT_TRUE(hand::sees("MP 2"));
        hand::touch("Stop");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 65 = 0\n") << "alone again";

        workOn(Last::MACHINE, 4);
        look();
        EXPECT_TRUE(hand::sees("(not connected)"));
        EXPECT_FALSE(hand::canTouch(">"));
        EXPECT_FALSE(hand::canTouch("Modify"));
    });
}

TEST_F(Players, MachinesOnThePBusHearATrigger)
{
    operate([](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj PBUS{CD_PBUS, 1};
        mainframe.set(PBUS, CExtPBus::Activate, Stored<u32>(0b100101u));
        open(MID_PBUS);
        EXPECT_EQ(title(), "P-Bus - Trigger");
        hand::touch("Set all\nMachines");
        EXPECT_TRUE(hand::sees("Trg0")) << hand::screen();
        hand::touch("Modify");
        dial("3");
        EXPECT_TRUE(hand::sees("Trg3")) << hand::screen();
        mainframe.takeCommands();
        hand::touch("Trigger");
        EXPECT_EQ(commandsTo(mainframe), "event PBUS 6: 03 00 25 00 00 00\n");
        hand::touch("1");  // isn't active
        EXPECT_FALSE(hand::canTouch("Modify"));
        hand::touch("2");
        hand::touch("Modify");
        hand::touch("no command");
        hand::touch("OK");
        mainframe.set(PBUS, CExtPBus::Activate, Stored<u32>(0b000101u));
        look();
        hand::touch("Trigger");
        EXPECT_EQ(commandsTo(mainframe), "event PBUS 6: 03 00 01 00 00 00\n");

        hand::touch("Register");
        EXPECT_EQ(title(), "P-Bus - Register");
        hand::touch("Modify");
        dial("300");
        hand::touch("0");
        hand::touch("Modify");
        EXPECT_TRUE(hand::sees("save/recall"));
        hand::touch("Save\nRegister");
        hand::touch("Recall\nRegister");
        hand::touch("Enable\nP-Bus");
        EXPECT_EQ(commandsTo(mainframe), "event PBUS 8: 2c 01 01 00 00 00\n"
                                         "event PBUS 7: 2c 01 01 00 00 00\n"
                                         "set PBUS 9 = 0\n");
        open(MID_HOME);
        open(MID_PBUS);
        EXPECT_EQ(title(), "P-Bus - Register") << "as it was left";
        EXPECT_FALSE(hand::sees("save/recall"));
    });
}
