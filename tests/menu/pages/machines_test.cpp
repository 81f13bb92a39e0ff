// What the operator does with media players on the touch screen, and what the machines make of it.
#include "com/core/database.h"
#include "com/devices/machine_port.h"
#include "menu/controls/kinds.h"
#include "menu/params/worked_on.h"
#include "peers/mainframe/machines.h"
#include "tests/menu/pages/running_menu.h"

#include <sstream>

namespace {

class Players : public RunningMenu {
protected:
    static constexpr u8 WITH_CLIPS = peer::PLAYER.co;

    static const CVtrCtl& player(u8 number)
    {
        const CVtrCtl* const player = CDataBase::GetInstance()->GetEntry({CD_RECORDER, number});
        return *player;
    }
    static std::string title() { return home().GetPage()->GetDlgTitle(); }
    static std::string commandsTo(peer::Mainframe& mainframe)
    {
        std::istringstream all(mainframe.takeCommands());
        std::string commands;
        for (std::string line; std::getline(all, line);)
            if (!line.starts_with("answer"))
                commands += line + '\n';
        return commands;
    }
};

}  // namespace

TEST_F(Players, LoadTheChosenClip)
{
    operate([](peer::Mainframe& mainframe) {
        workOn(Last::MACHINE, 1);
        open(MID_MP_CLIP_SELECT);
        EXPECT_EQ(title(), "Media Player - Clip Select");
        EXPECT_FALSE(hand::canTouch("Load\nClip")) << "a tape has no clips";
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
        hand::touch("Change\nFolder");
        hand::type("archive");
        EXPECT_TRUE(hand::sees("Archive 7")) << hand::screen();
        EXPECT_FALSE(hand::canTouch("Load\nClip")) << "the clip lies in the other folder";
        hand::touch("Update\nClip List");
        EXPECT_EQ(commandsTo(mainframe), "set VTRCTL2 86 = 00 00 07 61 72 63 68 69 76 65\n"
                                         "event VTRCTL2 80\n");
    });
}
