// Patterns chosen from the panel, on the levels where they stand.

#include "com/core/database.h"
#include "com/core/tasks.h"
#include "com/effects/dve_effects.h"
#include "com/messages/command.h"
#include "com/model/wipe.h"
#include "panel/areas/wipe/wipe_section.h"
#include "panel/hardware/router.h"
#include "panel/settings/control_panel.h"
#include "panel/state/panel_state.h"
#include "tests/panel/story.h"

namespace {

constexpr Address TRICK = 0x5800, LEVEL_1 = 0x581E, USER_LEVEL = 0x5820, DVE_1 = 0x5825, ME1_WIPE_1 = 0x5827,
                  PP_WIPE_1 = 0x582D;

class Wipes : public PanelStory, public testing::WithParamInterface<int> {
protected:
    Wipes() : PanelStory(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(On, Wipes, testing::Values(16, 20));

}  // namespace

TEST_P(Wipes, AreChosenOnFourLevels)
{
    work([&](peer::Mainframe& mainframe) {
        press(PP_WIPE_1);
        mainframe.takeCommands();
        press(TRICK + 1);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set PP_WIPE1 1 = 02 00\n");
        EXPECT_TRUE(isLit(TRICK + 1) && !isLit(TRICK) && !isLit(LEVEL_1));
        press(LEVEL_1);
        press(TRICK + 1);
        look();
        EXPECT_EQ(mainframe.takeCommands(), "set PP_WIPE1 1 = 1e 00\n");
        EXPECT_TRUE(isLit(TRICK + 1) && isLit(LEVEL_1));
        press(LEVEL_1);
        look();
        EXPECT_FALSE(isLit(TRICK + 1)) << "the pattern stands on the other level";
        press(USER_LEVEL);
        press(TRICK);
        EXPECT_TRUE(mainframe.takeCommands().starts_with("set PP_WIPE1 3 = 1\n"));
        look();
        EXPECT_TRUE(isLit(TRICK) && isLit(USER_LEVEL));

        // A plain pattern follows: the user wipe is over, also when the section comes back.
        press(USER_LEVEL);
        press(TRICK + 1);
        look();
        press(USER_LEVEL);
        look();
        EXPECT_FALSE(isLit(TRICK));
        press(ME1_WIPE_1);
        press(PP_WIPE_1);
        look();
        EXPECT_TRUE(isLit(TRICK + 1) && !isLit(USER_LEVEL));
    });
}

// Another panel chooses a pattern: the keys show the level on which it stands.
TEST_P(Wipes, AreFollowedToTheirLevel)
{
    work([&](peer::Mainframe& mainframe) {
        press(ME1_WIPE_1);
        look();
        EXPECT_TRUE(isLit(ME1_WIPE_1) && !isLit(PP_WIPE_1));
        mainframe.set({CD_ME1, 0x10}, CWipe::PatternNo, u16{194});
        look();
        EXPECT_TRUE(isLit(LEVEL_1));
        EXPECT_TRUE(isLit(TRICK + 5));
        mainframe.set({CD_PP, 0x10}, CWipe::PatternNo, u16{210});
        look();
        EXPECT_TRUE(isLit(LEVEL_1)) << "that generator isn't shown";

        // The generator remembers the user wipe that was chosen before.
        mainframe.set({CD_ME1, 0x10}, CWipe::PatternNoUser, u8{3});
        look();
        EXPECT_FALSE(isLit(LEVEL_1));
        mainframe.set({CD_ME1, 0x10}, CWipe::PatternNo, u16{194});
        look();
        EXPECT_TRUE(isLit(LEVEL_1) && isLit(TRICK + 5));
    });
}

TEST_P(Wipes, AreFoundAgainWhenThePanelConnects)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr int MINUTE = 12'000;
        press(PP_WIPE_1);
        press(LEVEL_1);
        look();
        EXPECT_TRUE(isLit(LEVEL_1) && !isLit(TRICK));
        mainframe.plug(false);
        EXPECT_TRUE(waitFor(MINUTE, [&] { return !mainframe.waitForPanel(0); }));
        mainframe.plug(true);
        EXPECT_TRUE(mainframe.waitForPanel(MINUTE));
        look();
        EXPECT_TRUE(isLit(TRICK) && !isLit(LEVEL_1));
    });
}

// The mainframe goes on while the panel starts anew. It still has the number of the last user wipe.
TEST_P(Wipes, AreOverAfterARestartToo)
{
    work([&](peer::Mainframe&) {
        press(PP_WIPE_1);
        press(USER_LEVEL);
        press(TRICK);
        look();
        EXPECT_TRUE(isLit(TRICK) && isLit(USER_LEVEL));
        press(USER_LEVEL);
        press(TRICK + 1);
        look();
    });
    start([&](peer::Mainframe& mainframe) {
        mainframe.set({CD_PP, 0x10}, CWipe::PatternNoUser, u8{1});
        mainframe.set({CD_PP, 0x10}, CWipe::PatternNo, u16{2});
        ASSERT_TRUE(mainframe.waitForPanel(2000));
        look();
        EXPECT_TRUE(isLit(TRICK + 1) && !isLit(USER_LEVEL));
        press(USER_LEVEL);
        look();
        EXPECT_TRUE(isLit(USER_LEVEL) && !isLit(TRICK));
    });
}

// Each channel of the internal DVE runs an effect of its own, whichever was loaded last.
TEST_P(Wipes, ShowTheEffectOfAChannel)
{
    work([&](peer::Mainframe& mainframe) {
        constexpr TCmdDestObj SECOND{CD_DVE, 0x11};
        CWipeGroup* const section = dynamic_cast<CWipeGroup*>(panelRouter().GetGroupFromLogAddr(TRICK));
        section->SetDelegation({SECOND.cd, SECOND.co});
        press(TRICK + 5);
        look();
        EXPECT_TRUE(isLit(TRICK + 5));
        mainframe.set(CDVxCommon::ADDRESS, CDVxCommon::CurrentEffects, std::array<u8, 5>{2, 31, 2, 2, 2});
        look();
        EXPECT_TRUE(isLit(LEVEL_1) && isLit(TRICK + 5)) << "effect 31 stands on the next level";
        mainframe.set(CDVxCommon::ADDRESS, CDVxCommon::CurrentEffects, std::array<u8, 5>{2, 36, 2, 2, 2});
        look();
        EXPECT_TRUE(isLit(TRICK + 1) && !isLit(TRICK + 5));
    });
}

// Whoever works on a DVE by its key goes on with the one that is assigned to the key now.
TEST_P(Wipes, FollowTheDveOfTheirKey)
{
    work([&](peer::Mainframe&) {
        press(DVE_1);
        look();
        EXPECT_TRUE(isLit(DVE_1));
        {
            const ModelLock lock;
            CCommandSender().Send(TO_SELF, AC_SET_ABSOLUTE, {CD_PANEL, 1}, CMpControlPanel::MappingDve, u8{0},
                                  u8{0x11});
        }
        look();
        EXPECT_TRUE(isLit(DVE_1));
        EXPECT_EQ(CWipeGroup::objectOf(panelState().chosen.wipeDelegation), (TCmdDestObj{CD_DVE, 0x11}));
    });
}
